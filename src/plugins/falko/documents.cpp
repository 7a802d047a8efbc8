#include "driversupport/devices/analysers/falko.h"
#include "plugins/falko/quantities.h"

using namespace analyser_rows;
using screen::Horizontal, screen::kGap;

namespace {

constexpr int kAnalogInputs = QDDriverDeviceFalko::kAnalogInputs;

// The name that the user gave it, if any; from 1 on.
QDText InputTitle(QDDriver& driver, int number) {
  const wchar_t* name = static_cast<QDDriverDeviceFalko&>(driver).AnalogInputVar(number - 1);
  return *name ? QDText(name) : TextId(565_text, number);
}

constexpr int kNarrowBoxLabel = 67;  // per cent; inputs and outputs stand side by side

constexpr ScreenRow kAllCurrents[] = {
    kCurrents[0], kCurrents[1], {kLeakage, 546_text}, kCurrents[2]};
constexpr ScreenBox kLeft[] = {kLeftBoxes[0], {126_text, kMinimum, kAllCurrents}, kLeftBoxes[2]};
constexpr SingleRow kInputRows[] = {{kDigitalInput, 572_text, 1},
                                    {kDigitalInput, 572_text, 2},
                                    {kDigitalInput, 572_text, 3},
                                    {kDigitalInput, 572_text, 4}};
constexpr ScreenRow kLeakageBar{kLeakage, 546_text, {}, kThreePhase, kThreePhase, L"III"};
constexpr QDAnalyserScreen::Harmonics kOwnHarmonics{kCurrentHarmonic, falko::kOrders, L"ARM%dA",
                                                    569_text};

class QDViewXmlCreatorFalko : public QDAnalyserScreen {
 public:
  using QDAnalyserScreen::QDAnalyserScreen;

 private:
  Piece CreateTextView() override {
    QDDriverControlTab tabs;
    tabs.AddTab(CreatePage(kInstant), 138, TextId(138_text));
    tabs.AddTab(CreatePage(kMaximum), 136, TextId(136_text));
    tabs.AddTab(CreatePage(kMinimum), 137, TextId(137_text));
    tabs.AddTab(CreateArmonicPage(kOwnHarmonics), 140, TextId(562_text));
    return CreateTabbedView(tabs);
  }

  Piece CreatePage(int kind) {
    Pieces left;
    for (const ScreenBox& box : kLeft) left.push_back(CreateTextBox(box, kind));
    const Piece inputs = CreateInputsBox(kind);
    const Piece outputs =
        CreateTextBox(kOutputBox, kind, inputs ? kNarrowBoxLabel : kUsualLabelShare);
    Piece channels = inputs ? inputs : outputs;
    if (inputs && outputs) channels = Horizontal{{50, inputs}, kGap, {50, outputs}};
    const Pieces right{CreateTextBox(kRightBoxes[0], kind), CreateTextBox(kRightBoxes[1], kind),
                       channels};
    const Piece headings = PhaseHeadings(4, 16);
    return Horizontal{kGap,
                      {50, CreateBoxColumn(headings, left)},
                      kGap,
                      {50, CreateBoxColumn(headings, right, kind == kInstant)},
                      kGap};
  }

  // A card has analog inputs or digital ones.
  Piece CreateInputsBox(int kind) {
    Pieces rows;
    for (int n = 1; n <= kAnalogInputs; ++n) {
      rows.push_back(CreateOneVariableLayout({kAnalogInput, kind, n, n, InputTitle(driver_, n)},
                                             kNarrowBoxLabel));
    }
    const Piece analog = CreateBoxLayout(TextId(540_text), rows);
    return analog ? analog
                  : CreateTextBox({570_text, kInstant, {}, kInputRows}, kind, kNarrowBoxLabel);
  }

  Piece CreateAnalogView() override {
    return CreateLinesView({
        BarLine(kVoltageBars, 3),
        BarLine(kCurrentBars, 3),
        BarLine({CreateBarBox(kFrequencyBar), CreateMaxDemandAnalogBox(271_text, kMd),
                 CreateBarBox(kLeakageBar)},
                3),
        BarLine(kPowerBars, 4),
        BarLine(kFactorBars, 4),
        ArmonicLine(kOwnHarmonics),
        EnergyLine(kEnergyBoxes),
        {TextHeight(7, 6),
         LayoutAnalogBoxes({CreateInputsBox(kInstant), CreateTextBox(kOutputBox, kInstant)})},
    });
  }
};

// That of extremes too.
class QDSelectionXmlCreatorFalko : public QDAnalyserSelection {
 public:
  using QDAnalyserSelection::QDAnalyserSelection;

 private:
  Piece CreateSelection() override {
    EmbedCheckPictures();
    if (max_min_) return CreateColumns({184_text, 185_text}, kMaximum);
    QDDriverControlTab tabs;
    tabs.AddTab(CreateColumns({138_text, 184_text, 185_text}, kInstant), 139, TextId(3329_text));
    tabs.AddTab(CreateHarmonicsLayout(kCurrentHarmonic, falko::kOrders), 140, TextId(562_text));
    tabs.AddTab(CreateOutputsLayout(falko::kOutputs), 464, TextId(32260_text));
    tabs.AddTab(CreateSpectrumLayout(kCurrentHarmonic, 809_text), 140, TextId(562_text));
    return WithTariffNote(tabs);
  }

  Piece CreateColumns(const std::vector<int>& titles, int first_kind) const {
    std::vector<Group> groups = GroupsOf(kSelection, first_kind);
    for (const SelectionRow& row : falko::kCardRows) {
      groups.push_back(GroupsOf({&row, 1}, first_kind).front());
      if (row.magnitude == kAnalogInput) groups.back().label = InputTitle(driver_, row.number);
    }
    const Grid grid = CreateGrid(titles, 4, groups);
    if (grid.lines == 0) return {};
    const int count = static_cast<int>(grid.columns.size());
    Horizontal layout{kGap};
    layout.AddRemainder(100 % count);
    for (const Piece& column : grid.columns) layout.Add({{100 / count, column}, kGap});
    return layout;
  }
};

const PluginDocuments kDocuments(QDDriverDeviceFalko::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorFalko>,
                                  .selection = Selection<QDSelectionXmlCreatorFalko>,
                                  .max_min = Selection<QDSelectionXmlCreatorFalko>});

}  // namespace
