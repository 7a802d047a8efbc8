#include "driversupport/devices/analysers/tariff_analyser.h"
#include "plugins/bosk/quantities.h"
#include "plugins/common/analyser_rows.h"
#include "plugins/common/documents_three_columns.h"

using namespace analyser_rows;
using namespace screen;
using bosk::ByTariff, bosk::Energy, bosk::kTariffs;

namespace {

constexpr ScreenBox kPhaseBoxes[] = {kLeftBoxes[0], kLeftBoxes[1], kRightBoxes[0]};

// These have a bar for the three-phase value too.
constexpr ScreenRow kAllVoltageBars[] = {{kVoltage, 342_text, kVpn},
                                         {kLineVoltage, 343_text, kVpp},
                                         {kVoltageDistortion, 346_text, kDv}};
constexpr ScreenRow kAllCurrentBars[] = {{kCurrent, 126_text, kA},
                                         {kNeutralCurrent, 169_text, kAn, 3, 3, L"N"},
                                         {kCurrentDistortion, 347_text, kDa, 0, 2}};

QDText Signed(int text, const Energy& energy) {
  return energy.generated ? TextId(text) + L" -" : TextId(text);
}

// Dunmar's too, as is the selection.
class QDViewXmlCreatorBosk : public QDAnalyserScreen {
 public:
  using QDAnalyserScreen::QDAnalyserScreen;

 private:
  bool HasExtremes() const override { return false; }

  Piece CreateTextView() override {
    QDDriverControlTab tabs;
    tabs.AddTab(CreateValuesTable(), 138, TextId(138_text));
    return CreateTabbedView(tabs);
  }

  Piece CreateValuesTable() {
    Pieces boxes;
    for (const ScreenBox& box : kPhaseBoxes) boxes.push_back(CreateTextBox(box, kInstant));
    const Piece left = CreateBoxColumn(PhaseHeadings(4, 16), boxes);
    const Piece right = CreateBoxColumn(
        Headings({TextId(622_text, 1), TextId(622_text, 2), TextId(622_text, 3)}, 21),
        {CreateEnergyBox(), CreateMaxDemandBox()}, true);
    return Horizontal{kGap, {50, left}, kGap, {50, right}, kGap};
  }

  Piece CreateEnergyBox() {
    Pieces rows;
    for (const Energy& energy : bosk::kEnergies) {
      rows.push_back(CreateValuesRow(Signed(energy.row, energy), ByTariff(energy.code), {}));
    }
    return CreateBoxLayout(TextId(181_text), rows);
  }

  Piece CreateMaxDemandBox() {
    return CreateBoxLayout(TextId(271_text),
                           {CreateValuesRow(TextId(623_text), ByTariff(L"MDI"), kMd),
                            CreateValuesRow(TextId(271_text), ByTariff(L"MDMX"), kMd)});
  }

  Piece CreateAnalogView() override {
    constexpr int kBars = 4;
    return CreateLinesView({
        BarLine(kAllVoltageBars, kBars),
        BarLine(kAllCurrentBars, kBars),
        BarLine({CreateBarBox(kFrequencyBar), CreateMaxDemandBarBox()}, kBars),
        BarLine(kPowerBars, kBars),
        BarLine(kFactorBars, kBars),
        TariffsLine(std::span(bosk::kEnergies).first(3)),
        TariffsLine(std::span(bosk::kEnergies).last(3)),
    });
  }

  Piece CreateMaxDemandBarBox() const {
    const std::vector<QDWString> present = ByTariff(L"MDI"), maxima = ByTariff(L"MDMX");
    Pieces bars;
    QDText title;
    for (int i = 0; i < kTariffs; ++i) {
      const std::optional<FoundVariable> demand = Find(present[i]);
      if (!demand) continue;
      if (bars.empty()) title = WithUnitPieces(TextId(271_text), *demand);
      bars.push_back(Bar(*demand, QDFormat(L"T%d", i + 1), LimitsOf(kMd), maxima[i]));
    }
    if (bars.empty()) return {};
    return Box(std::move(title), Vertical().AddEqually(bars, kHalfGap));
  }

  Line TariffsLine(std::span<const Energy> energies) const {
    Pieces boxes;
    for (const Energy& energy : energies) boxes.push_back(CreateEnergyBarBox(energy));
    return {TextHeight(7, 6), LayoutAnalogBoxes(boxes)};
  }

  Piece CreateEnergyBarBox(const Energy& energy) const {
    const std::vector<QDWString> codes = ByTariff(energy.code);
    Vertical column;
    QDText title;
    for (int i = 0; i < kTariffs; ++i) {
      const std::optional<FoundVariable> counter = Find(codes[i]);
      if (!counter) continue;
      const Label label(TextId(622_text, i + 1), kLabelFont);
      column.Add({title.IsEmpty() ? 50 : kGap,
                  {kLabelLine, Horizontal{kGap, {50, label}, kGap, {50, Value(*counter)}, kGap}}});
      title = WithUnit(Signed(energy.title, energy), *counter);
    }
    if (title.IsEmpty()) return {};
    return Box(std::move(title), column.Add({50}));
  }
};

class QDSelectionXmlCreatorBosk : public QDThreeColumnSelection {
 public:
  using QDThreeColumnSelection::QDThreeColumnSelection;

 private:
  Piece CreateSelection() override {
    EmbedCheckPictures();
    const Pieces panels = Present({CreateInstantPanel(), CreateEnergyPanel()});
    if (panels.empty()) return WithTariffNote(Horizontal{100});
    return WithTariffNote(panels.size() == 1 ? Horizontal{10, {80, panels[0]}, 10}
                                             : Halves(panels[0], panels[1]));
  }

  Piece CreateInstantPanel() const {
    constexpr size_t kMeasured = 12;
    const Grid grid = CreateGrid(
        {138_text}, 4, GroupsOf(std::span(kSelection).first(kMeasured), kInstant, kInstant));
    return grid.lines == 0 ? Piece() : Halves(grid.columns[0], grid.columns[1]);
  }

  // The user's tariff splits the totals: they then stand in place of the instrument's tariffs.
  Piece CreateEnergyPanel() const {
    const bool totals = Asks(kFlagDiscriminable);
    Lines lines;
    const auto add = [&](const QDText& label, const wchar_t* total) {
      AddLine(lines, label, totals ? Names{total} : ByTariff(total));
    };
    for (const Energy& energy : bosk::kEnergies) {
      add(TextId(energy.choice) + (energy.generated ? L" (-)" : L" (+)"), energy.code);
    }
    add(TextId(623_text), L"MDI");
    add(TextId(271_text), L"MDMX");
    if (lines.labels.empty()) return {};

    Pieces rows;
    for (const Pieces& cells : lines.cells) {
      rows.push_back(totals ? PaddedAcross(cells[0]) : PaddedThirds(cells));
    }
    const Pieces heads{PaddedAcross(AllCheck(lines.All())),
                       totals ? Piece() : CreateTariffChecks(lines)};
    return Halves(Unframed(GridColumn(Pieces(heads.size()), lines.labels)),
                  Framed(138_text, GridColumn(heads, rows)));
  }

  static Piece CreateTariffChecks(const Lines& lines) {
    Pieces checks = ColumnChecks(lines, L'T');
    for (int i = 0; i < kTariffs; ++i) {
      if (lines.columns[i].empty()) checks[i] = {};
    }
    return PaddedThirds(checks);
  }
};

constexpr Documents kDocuments{.screen = Screen<QDViewXmlCreatorBosk>,
                               .selection = Selection<QDSelectionXmlCreatorBosk>};
const PluginDocuments kOfBosk(QDDriverDeviceBosk::GetThisClass(), kDocuments);
const PluginDocuments kOfDunmar(QDDriverDeviceDunmar::GetThisClass(), kDocuments);

}  // namespace
