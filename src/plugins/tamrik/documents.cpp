#include "driversupport/devices/meters/tamrik.h"
#include "tools/texts/text_id.h"
#include "usrsupport/documents/device_screen.h"
#include "usrsupport/documents/selection_creator.h"

using namespace screen;

namespace {

struct Measure {
  const wchar_t *instant, *maximum;
  int text_label, label;
  QDXmlCreatorView::SVariableLimitData limits;
};
constexpr Measure kMeasures[] = {
    {L"VI1", L"VMX1", 157_text, 342_text, {L"VPN", kBothLimits}},
    {L"HZI", L"HZMX", 135_text, 135_text, {L"HZ", kBothLimits}},
    {L"AI1", L"AMX1", 126_text, 126_text, {L"A", kUpperLimits}},
    {L"API1", L"APMX1", 240_text, 240_text, {L"AP", kUpperLimits}},
};

QDText OutputLabel() { return TextId(573_text, 1); }

class QDViewXmlCreatorTamrik : public QDDeviceScreen {
 public:
  using QDDeviceScreen::QDDeviceScreen;

 private:
  // Energies keep three decimals in every unit.
  std::optional<FoundVariable> FindEnergy(const wchar_t* code) const {
    std::optional<FoundVariable> energy = Find(code);
    if (energy) energy->shown.decimals = 3;
    return energy;
  }

  Piece CreateMeasureRow(const Measure& measure) const {
    const auto instant = Find(measure.instant), maximum = Find(measure.maximum);
    if (!instant && !maximum) return {};
    const Label label(WithUnitPieces(TextId(measure.text_label), instant ? *instant : *maximum),
                      kLabelFont);
    Horizontal row{kGap, {40, label}};
    for (const auto& variable : {instant, maximum}) {
      row.Add({kHalfGap, {30, variable ? Value(*variable, LimitsOf(measure.limits)) : Piece()}});
    }
    return row.Add({kGap});
  }

  Piece CreateEnergyRow(const wchar_t* code, int text) const {
    const auto energy = FindEnergy(code);
    if (!energy) return {};
    const Label label(WithUnitPieces(TextId(text), *energy), kLabelFont);
    return Horizontal{kGap, {40, label}, kGap, {30, Value(*energy)}, kGap, 30, kGap};
  }

  Piece CreateTextVariables() {
    Pieces rows;
    for (const Measure& measure : kMeasures) rows.push_back(CreateMeasureRow(measure));
    rows.push_back(CreateEnergyRow(L"AE", 129_text));
    rows.push_back(CreateEnergyRow(L"PAE", 32247_text));
    const Piece measures = CreateBoxLayout(TextId(3329_text), rows);
    const Piece output = CreateOneVariableLayout(
        {magnitude::kDigitalOutput, magnitude::kNoKind, 1, 1, OutputLabel()});
    const Piece boxes =
        output ? AdjustBoxsLayout({measures, CreateBoxLayout(TextId(571_text), {output})}, {3, 1})
               : AdjustBoxsLayout({measures}, {3});

    Horizontal headings{kGap, 40};
    for (const int text : {138_text, 136_text}) {
      headings.Add({kHalfGap, {30, Label(TextId(text), kHeadingFont)}});
    }
    return Vertical{{kLabelLine, HiddenBox(headings.Add({kGap}))}, {100, boxes}};
  }

  Piece CreateTextView() override {
    const Horizontal content{kGap, 15, {70, CreateTextVariables()}, 15, kGap};
    const Horizontal reset{kGap, 15, kGap, {35, ResetButton()}, 50, kGap};
    Vertical view{kGap, {kLabelLine, StatusRow()}, kGap};
    return PaddedAcross(view.Add({15, {70, content}, kGap, {kEditLine, reset}, 15, kGap}));
  }

  Piece CreateBarBox(const Measure& measure) const {
    const auto instant = Find(measure.instant);
    if (!instant) return {};
    const Piece bar = Bar(*instant, L"  ", LimitsOf(measure.limits), measure.maximum);
    return Box(WithUnitPieces(TextId(measure.label), *instant), Vertical{50, {kBarLine, bar}, 50});
  }

  Piece CreateEnergyBox(const wchar_t* code, int title) const {
    const auto energy = FindEnergy(code);
    return energy ? BigValueBox(WithUnitPieces(TextId(title), *energy), *energy) : Piece();
  }

  Piece CreateAnalogView() override {
    const auto output = Find(L"DO1");
    const Pieces lines[] = {
        {CreateBarBox(kMeasures[0]), CreateBarBox(kMeasures[1])},
        {CreateBarBox(kMeasures[2]), CreateBarBox(kMeasures[3])},
        {CreateEnergyBox(L"AE", 401_text), CreateEnergyBox(L"PAE", 32247_text)},
        {output ? BigValueBox(OutputLabel(), *output) : Piece()},
    };
    Vertical view{kGap, {kLabelLine, StatusRow()}};
    for (const Pieces& boxes : lines) view.Add({kGap, {25, LayoutAnalogBoxes(boxes)}});
    return view.Add({kGap, {kEditLine, ResetRow()}, kGap});
  }
};

class QDSelectionXmlCreatorTamrik : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  Piece CreateSelection() override {
    std::vector<GridLine> lines;
    for (const Measure& measure : kMeasures) {
      lines.push_back({TextId(measure.label), {measure.instant, measure.maximum}});
    }
    lines.push_back({TextId(566_text), {L"AE"}});
    lines.push_back({TextId(32247_text), {L"PAE"}});
    lines.push_back({OutputLabel(), {L"DO1"}});
    const Pieces columns = CreateColumns({138_text, 184_text}, lines);
    return WithTariffNote(
        Horizontal{kGap, {34, columns[0]}, kGap, {33, columns[1]}, kGap, {33, columns[2]}, kGap});
  }
};

class QDSelectionXmlCreatorMaxMinTamrik : public QDSelectionCreator {
 public:
  using QDSelectionCreator::QDSelectionCreator;

 private:
  Piece CreateSelection() override {
    std::vector<GridLine> lines;
    for (const Measure& one : kMeasures) lines.push_back({TextId(one.label), {one.maximum}});
    const Pieces columns = CreateColumns({184_text}, lines);
    return PaddedDown(Horizontal{10, {40, columns[0]}, kGap, {40, columns[1]}, 10});
  }
};

const PluginDocuments kDocuments(QDDriverDeviceTamrik::GetThisClass(),
                                 {.screen = Screen<QDViewXmlCreatorTamrik>,
                                  .selection = Selection<QDSelectionXmlCreatorTamrik>,
                                  .max_min = Selection<QDSelectionXmlCreatorMaxMinTamrik>});

}  // namespace
