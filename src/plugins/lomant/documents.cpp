#include "plugins/lomant/documents.h"

#include "plugins/lomant/quantities.h"

using namespace lomant;
using screen::Horizontal, screen::kGap, screen::Vertical;

namespace {

// Its values, or else its spectra.
class QDSelectionXmlCreatorLomant : public QDAnalyserSelection {
 public:
  using QDAnalyserSelection::QDAnalyserSelection;

 private:
  Piece CreateSelection() override {
    EmbedCheckPictures();
    QDDriverControlTab tabs;
    if (Asks(kValueKinds)) {
      tabs.AddTab(CreateNetworkLayout(), 139, TextId(3329_text));
      tabs.AddTab(CreateGeneralLayout(kSignedPowers), kPowerPicture, TextId(128_text));
      tabs.AddTab(CreateEnergyLayout(), kEnergyPicture, TextId(181_text));
      tabs.AddTab(CreateHarmonicsLayout(kVoltageHarmonic, kOrders), 142, TextId(808_text));
      tabs.AddTab(CreateHarmonicsLayout(kCurrentHarmonic, kOrders), 143, TextId(809_text));
    } else {
      tabs.AddTab(CreateSpectrumLayout(kBothSpectra), 140, TextId(562_text));
    }
    return WithTariffNote(tabs);
  }

  // Without minima.
  Piece CreateNetworkLayout() const {
    const Grid grid =
        CreateGrid({138_text, 184_text}, 4, GroupsOf(NetworkRows(), kInstant, kMaximum));
    if (grid.lines == 0) return {};
    const Pieces& columns = grid.columns;
    return Horizontal{kGap, {34, columns[0]}, kGap, {33, columns[1]}, kGap, {33, columns[2]}, kGap};
  }

  Piece CreateEnergyLayout() const {
    const auto line = [this](Piece label, Piece box) {
      return QDDriverLayout::CObject(row_height_,
                                     Horizontal{{20, label}, LAYOUT_GAP_SMALL_QUARTER, {80, box}});
    };
    Names all;
    std::vector<QDDriverLayout::CObject> lines;
    for (const SelectionRow& row : kSignedEnergies) {
      const auto offered = Offer(VariableCode(row.magnitude, kNoKind, kNoPhase));
      if (!offered) continue;
      all.push_back(offered->name);
      lines.push_back(line(
          MultiCheck(offered->HasVariants() ? LabelOf(row) + L"*" : LabelOf(row), {offered->name}),
          Horizontal{50, {row_height_, offered->check}, 50}));
    }
    if (all.empty()) return {};
    Vertical page{50, line({}, MultiCheck(TextId(32312_text), all))};
    for (const auto& one : lines) page.Add({screen::kHalfGap, one});
    return screen::PaddedAcross(page.Add({50}));
  }
};

class QDSelectionXmlCreatorMaxMinLomant : public QDAnalyserSelection {
 public:
  using QDAnalyserSelection::QDAnalyserSelection;

 private:
  Piece CreateSelection() override {
    constexpr SelectionRow kBank[] = {{kCapacitorBankPower, 34744_text}};
    return CreateMaxMinLayout(Joined({NetworkRows(), kSignedPowers, kBank}));
  }
};

const PluginDocuments kDocuments(QDDriverDeviceLomant::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorLomant>,
                                  .selection = Selection<QDSelectionXmlCreatorLomant>,
                                  .max_min = Selection<QDSelectionXmlCreatorMaxMinLomant>,
                                  .support_values = LomantSupportValues});

}  // namespace
