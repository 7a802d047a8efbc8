#include "plugins/istra/documents.h"

#include "driversupport/devices/analysers/istrel.h"
#include "plugins/istra/quantities.h"

using namespace istra;
using screen::Horizontal, screen::kGap;

namespace {

class QDSelectionXmlCreatorIstra : public QDAnalyserSelection {
 public:
  using QDAnalyserSelection::QDAnalyserSelection;

 private:
  Piece CreateSelection() override {
    EmbedCheckPictures();
    const auto outputs = std::span(kOutputs).first(Asks(kLiveKinds) ? std::size(kOutputs) : 0);
    QDDriverControlTab tabs;
    tabs.AddTab(CreateGeneralLayout(Joined({NetworkRows(), kSignedDemands, kTemperature, outputs})),
                kGeneralPicture, TextId(825_text));
    tabs.AddTab(CreateGeneralLayout(kSignedPowers), kPowerPicture, TextId(128_text));
    tabs.AddTab(CreateEnergyLayout(), kEnergyPicture, TextId(181_text));
    tabs.AddTab(CreateArmonicLayout(kVoltageHarmonic), 142, TextId(808_text));
    tabs.AddTab(CreateArmonicLayout(kCurrentHarmonic), 143, TextId(809_text));
    tabs.AddTab(CreateSpectrumLayout(kBothSpectra), 140, TextId(562_text));
    return WithTariffNote(tabs);
  }

  // As wide as the first two columns of the other pages.
  static Piece InLeftHalf(Piece labels, Piece boxes) {
    return Horizontal{
        kGap, {25, std::move(labels)}, kGap, {25, std::move(boxes)}, kGap, 25, kGap, 25, kGap};
  }

  Piece CreateArmonicLayout(int magnitude) const {
    const Grid grid = CreateGrid({138_text}, 3, HarmonicGroups(magnitude, 1, kOrders));
    return grid.lines > 0 ? InLeftHalf(grid.columns[0], grid.columns[1]) : Piece();
  }

  Piece CreateEnergyLayout() const {
    Names all;
    Pieces labels, lines;
    for (const SelectionRow& row : kSignedEnergies) {
      const auto offered = Offer(VariableCode(row.magnitude, kNoKind, kNoPhase));
      if (!offered) continue;
      all.push_back(offered->name);
      labels.push_back(
          MultiCheck(offered->HasVariants() ? LabelOf(row) + L"*" : LabelOf(row), {offered->name}));
      lines.push_back(Horizontal{50, {row_height_, offered->check}, 50});
    }
    if (all.empty()) return {};
    // The lines of both columns are alike, so that each box stands beside its label.
    const Piece boxes = GridColumn({screen::PaddedAcross(AllCheck(all)), {}}, lines);
    return InLeftHalf(Unframed(GridColumn(Pieces(2), labels)), Framed(138_text, boxes));
  }
};

class QDSelectionXmlCreatorMaxMinIstra : public QDAnalyserSelection {
 public:
  using QDAnalyserSelection::QDAnalyserSelection;

 private:
  Piece CreateSelection() override {
    return CreateMaxMinLayout(Joined({NetworkRows(), kSignedPowers, kSignedDemands, kTemperature}));
  }
};

const PluginDocuments kDocuments(QDDriverDeviceIstrel::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorIstra>,
                                  .selection = Selection<QDSelectionXmlCreatorIstra>,
                                  .max_min = Selection<QDSelectionXmlCreatorMaxMinIstra>});

}  // namespace
