#include "driversupport/devices/arvel/arvel.h"
#include "plugins/arvel/documents.h"
#include "plugins/arvel/quantities.h"
#include "plugins/common/documents_spread.h"

using namespace screen;
using namespace arvel;

namespace arvel {

const QDAnalyserScreen::Harmonics kVoltageHarmonics{kVoltageHarmonic, kOrders, L"ARM%dV", 808_text};
const QDAnalyserScreen::Harmonics kCurrentHarmonics{kCurrentHarmonic, kOrders, L"ARM%dA", 809_text};
const std::array<QDAnalyserScreen::ScreenRow, 6> kPowerRows{{
    {kActivePower, 129_text, {L"AP", kUpperLimits, true}},
    {kCapacitivePower, 130_text, {L"CP", kUpperLimits, true}},
    {kInductivePower, 131_text, {L"IP", kUpperLimits, true}},
    {kApparentPower, 132_text, {L"VA", kUpperLimits, true}},
    {magnitude::kPowerFactor, 133_text, {L"PF", screen::kPowerFactor}},
    {kCosPhi, 32961_text, {L"COS", screen::kPowerFactor}},
}};

}  // namespace arvel

namespace {

using Creator = QDViewXmlCreatorArvel;
using ScreenRow = Creator::ScreenRow;

constexpr int kConsumed = 32271_text, kGenerated = 32270_text;

constexpr ScreenRow kVoltageRows[] = {
    {kVoltage, 123_text, {L"VPN", kBothLimits}},
    {kLineVoltage, 124_text, {L"VPP", kBothLimits}},
    {kNeutralVoltage, 32929_text, {L"VN", kBothLimits}},
    {kVoltageDistortion, 125_text, {L"DV", kUpperLimits}},
    {kNeutralVoltageDistortion, 34381_text, {L"DV", kUpperLimits}, kThreePhase},
    {kFrequency, 135_text, {L"HZ", kBothLimits}, kThreePhase},
};
constexpr ScreenRow kCurrentRows[] = {
    {kCurrent, 126_text, {L"A", kUpperLimits}},
    {kNeutralCurrent, 169_text, {L"AN", kUpperLimits}},
    {kCurrentDistortion, 127_text, {L"DA", kUpperLimits}},
    {kNeutralCurrentDistortion, 34382_text, {L"DA", kUpperLimits}, kThreePhase},
    {kKFactor, 34327_text},
};
constexpr ScreenRow kTemperatureRows[] = {
    {kTemperature, 32750_text, {L"T", kBothLimits}, kThreePhase}};

Horizontal LabelAndPair(Piece label, Piece left, Piece right) {
  return {kGap, {34, label}, kGap, {33, left}, kGap, {33, right}, kGap};
}

Horizontal PairHeadings(const QDText& left, const QDText& right) {
  return LabelAndPair({}, Label(left, kHeadingFont), Label(right, kHeadingFont));
}

Horizontal TariffLine(Piece label, const Pieces& cells) {
  Horizontal line{kHalfGap, {4, label}};
  for (const Piece& cell : cells) line.Add({LAYOUT_GAP_SMALL_QUARTER, {12, cell}});
  line.Add({kHalfGap});
  return line;
}

Label TitleOf(const FoundVariable& variable) {
  const QDWString unit = variable.Unit();
  QDText title = QDText::FromUtf8(variable.info.title_xml);
  if (!unit.IsEmpty()) title += QDFormat(L" (%s)", unit.Text());
  return Label(title, kLabelFont);
}

const PluginDocuments kDocuments(QDDriverDeviceArvel::GetThisClass(),
                                 {.screen = Screen<Creator>,
                                  .selection = WriteSelection,
                                  .max_min = WriteMaxMinSelection});

}  // namespace

Piece Creator::CreateTextView() {
  QDDriverControlTab tabs;
  tabs.AddTab(CreateGeneralTab(kInstant), 138, TextId(138_text));
  tabs.AddTab(CreateGeneralTab(kMaximum), 136, TextId(136_text));
  tabs.AddTab(CreateGeneralTab(kMinimum), 137, TextId(137_text));
  tabs.AddTab(CreateEnergyTab(), 1005, TextId(181_text));
  tabs.AddTab(CreateMaxDemandTab(), 1006, TextId(271_text));
  tabs.AddTab(CreateArmonicTab(kVoltageHarmonics), 142, TextId(808_text));
  tabs.AddTab(CreateArmonicTab(kCurrentHarmonics), 143, TextId(809_text));
  if (const Piece inputs = CreateInputs()) {
    tabs.AddTab(PaddedDown(inputs), 412, TextId(570_text) + L" / " + TextId(487_text));
  }
  tabs.AddTab(CreateAnalogInputs(false), 141, TextId(540_text));
  return CreateTabbedView(tabs);
}

Piece Creator::CreateGeneralTab(int kind) {
  const auto column = [](const Pieces& boxes, const std::vector<int>& all_weights) {
    std::vector<int> weights;
    for (size_t i = 0; i < boxes.size(); ++i) {
      if (boxes[i]) weights.push_back(all_weights[i]);
    }
    return Vertical{kGap,
                    {kLabelLine, HiddenBox(PhaseHeadings(4, 16))},
                    {100, AdjustBoxsLayout(Present(boxes), weights)},
                    kGap};
  };
  const Pieces left{CreateVoltageBox(kind), CreatePhasesBox(126_text, kCurrentRows, kind),
                    CreateKFactorBox(kind), CreateEnergyBox(kind)};
  const Pieces right{CreatePowerBox(kind, false), CreatePowerBox(kind, true),
                     CreatePhasesBox(32750_text, kTemperatureRows, kind)};
  return Horizontal{
      kGap, {50, column(left, {5, 3, 3, 3})}, kGap, {50, column(right, {6, 6, 2})}, kGap};
}

Piece Creator::CreatePhasesBox(int title, std::span<const ScreenRow> rows, int kind) {
  return CreateTextBox({title, kMinimum, rows}, kind);
}

Piece Creator::CreateVoltageBox(int kind) {
  Pieces rows;
  for (const ScreenRow& row : kVoltageRows) {
    rows.push_back(CreateVariableLayout(
        {row.magnitude, kind, row.first_phase, row.last_phase, TextId(row.label), row.limits}));
  }
  if (kind == kInstant) {
    rows.push_back(
        CreateVariableLayout({kWeightedFlicker, kNoKind, 0, kThreePhase, TextId(34333_text)}));
    rows.push_back(CreateVariableLayout({kFlicker, kNoKind, 0, kThreePhase, L"PST"}));
  }
  rows.push_back(CreateVariableLayout({kCrestFactor, kind, 0, kThreePhase, TextId(34330_text)}));
  return CreateBoxLayout(TextId(122_text), rows);
}

Piece Creator::CreatePowerBox(int kind, bool generated) {
  Pieces rows;
  for (ScreenRow row : kPowerRows) {
    const QDWString key = QDFormat(L"%s%s", generated ? L"N" : L"", row.limits.key);
    row.limits.key = key;
    rows.push_back(CreateVariableLayout({generated ? Generated(row.magnitude) : row.magnitude, kind,
                                         0, kThreePhase, TextId(row.label), row.limits}));
  }
  return CreateBoxLayout(TextId(generated ? 32268_text : 32269_text), rows);
}

Piece Creator::CreatePairRow(const QDText& label, const QDWString& left,
                             const QDWString& right) const {
  const auto first = Find(left), second = Find(right);
  if (!first && !second) return {};
  return LabelAndPair(Label(WithUnit(label, first ? *first : *second), kLabelFont),
                      first ? Value(*first) : Piece(), second ? Value(*second) : Piece());
}

Piece Creator::CreateKFactorBox(int kind) {
  const auto code = [kind](int magnitude) { return VariableCode(magnitude, kind, kNoPhase); };
  const Piece voltage =
      CreatePairRow(TextId(122_text), code(kVoltageUnbalance), code(kVoltageAsymmetry));
  const Piece current =
      CreatePairRow(TextId(126_text), code(kCurrentUnbalance), code(kCurrentAsymmetry));
  if (!voltage && !current) return {};
  return CreateBoxLayout(TextId(33089_text), {PairHeadings(L"Kd", L"Ka"), voltage, current});
}

Piece Creator::CreateEnergyBox(int kind) {
  constexpr SingleRow kRows[] = {{kActiveEnergy, 129_text},
                                 {kCapacitiveEnergy, 130_text},
                                 {kInductiveEnergy, 131_text},
                                 {kApparentEnergy, 132_text}};
  if (kind != kInstant) return {};
  Pieces rows{PairHeadings(TextId(kConsumed), TextId(kGenerated))};
  for (const SingleRow& row : kRows) {
    rows.push_back(CreatePairRow(TextId(row.label), VariableCode(row.magnitude, kNoKind, kNoPhase),
                                 VariableCode(Generated(row.magnitude), kNoKind, kNoPhase)));
  }
  return CreateBoxLayout(TextId(181_text), rows);
}

Piece Creator::CreateArmonicRow(const Harmonics& harmonics, int order) const {
  const Limits limits = LimitsOf({QDFormat(harmonics.limits_key, order), kUpperLimits});
  Piece label;
  Pieces values;
  for (const QDWString& code : HarmonicCodes(harmonics.magnitude, order)) {
    const auto variable = Find(code);
    values.push_back(variable ? Value(*variable, limits) : Piece());
    if (!variable || label) continue;
    label = Label(WithUnit(order == 1 ? TextId(816_text) : TextId(564_text, order), *variable),
                  kLabelFont);
  }
  if (!label) return {};
  Horizontal row{kGap, {36, label}};
  for (const Piece& value : values) row.Add({kHalfGap, {16, value}});
  return row.Add({kGap});
}

Piece Creator::CreateArmonicTab(const Harmonics& harmonics) {
  Horizontal headings{kGap, 40};
  for (const wchar_t* name : kChannelNames)
    headings.Add({{15, Label(name, kHeadingFont)}, kHalfGap});
  headings.Add({kGap});
  Pieces columns;
  for (const int first : {1, kOrders / 2 + 1}) {
    Pieces rows;
    for (int i = 0; i < kOrders / 2; ++i) rows.push_back(CreateArmonicRow(harmonics, first + i));
    if (const Piece box = CreateBoxLayout(TextId(harmonics.title), rows)) {
      columns.push_back(Vertical{kGap, {kLabelLine, HiddenBox(headings)}, {100, box}, kGap});
    }
  }
  return LayoutAnalogBoxes(columns, true);
}

Piece Creator::CreateEnergyTab() const {
  constexpr TariffColumn kColumns[] = {
      {kActiveEnergy, kNoPhase, 166_text, kConsumed},
      {kInductiveEnergy, kNoPhase, 167_text, kConsumed},
      {kCapacitiveEnergy, kNoPhase, 168_text, kConsumed},
      {kApparentEnergy, kNoPhase, 32234_text, kConsumed},
      {Generated(kActiveEnergy), kNoPhase, 166_text, kGenerated},
      {Generated(kInductiveEnergy), kNoPhase, 167_text, kGenerated},
      {Generated(kCapacitiveEnergy), kNoPhase, 168_text, kGenerated},
      {Generated(kApparentEnergy), kNoPhase, 32234_text, kGenerated},
  };
  return CreateTariffPage(kColumns, kNoKind);
}

Piece Creator::CreateMaxDemandTab() const {
  constexpr TariffColumn kColumns[] = {
      {kActiveDemand, kNoPhase, 148_text, kConsumed, L"MD_AP"},
      {Generated(kActiveDemand), kNoPhase, 148_text, kGenerated, L"NMD_AP"},
      {kApparentDemand, kNoPhase, 139_text, kConsumed, L"MD_VA"},
      {Generated(kApparentDemand), kNoPhase, 139_text, kGenerated, L"NMD_VA"},
      {kCurrentDemand, kThreePhase, 126_text, 156_text, L"MD_A"},
      {kCurrentDemand, 0, 126_text, 153_text, L"MD_A"},
      {kCurrentDemand, 1, 126_text, 154_text, L"MD_A"},
      {kCurrentDemand, 2, 126_text, 155_text, L"MD_A"},
  };
  QDDriverControlTab tabs;
  tabs.AddTab(CreateTariffPage(kColumns, kInstant), 138, TextId(138_text));
  tabs.AddTab(CreateTariffPage(kColumns, kMaximum), 136, TextId(136_text));
  return tabs.tabs.empty() ? Piece() : PaddedAcross(PaddedDown(tabs));
}

// There is one when its first column has a variable.
Piece Creator::CreateTariffRow(std::span<const TariffColumn> columns, int kind, int tariff) const {
  Pieces cells;
  for (const TariffColumn& column : columns) {
    const auto variable = Find(TariffCode(column.magnitude, kind, column.phase, tariff));
    if (!variable && cells.empty()) return {};
    const Limits limits = *column.limits ? LimitsOf({column.limits, kUpperLimits}) : Limits();
    cells.push_back(variable ? Value(*variable, limits) : Piece());
  }
  const QDText label = tariff == 0 ? TextId(32312_text) : QDText(QDFormat(L"T%d", tariff));
  return TariffLine(Label(label, kLabelFont), cells);
}

// Energies have no kind, and a total below their tariffs.
Piece Creator::CreateTariffPage(std::span<const TariffColumn> columns, int kind) const {
  const bool energies = kind == kNoKind;
  Pieces rows;
  for (int t = 1; t <= kArvelTariffs; ++t) rows.push_back(CreateTariffRow(columns, kind, t));
  if (energies) rows.push_back(CreateTariffRow(columns, kind, 0));
  rows = Present(std::move(rows));
  if (rows.empty()) return {};

  const int gaps = static_cast<int>(rows.size()) - 1;
  const int between = 100 / std::max(gaps, 1), rest = 100 - gaps * between;
  Vertical table{kGap};
  table.AddRemainder(rest / 2).Add({{kLabelLine, rows[0]}});
  for (int i = 1; i <= gaps; ++i) table.Add({between, {kLabelLine, rows[i]}});
  table.AddRemainder(rest - rest / 2).Add({kGap});

  Pieces headings[3];
  for (const TariffColumn& column : columns) {
    const auto variable = Find(TariffCode(column.magnitude, energies ? kNoKind : kInstant,
                                          column.phase, energies ? 0 : 1));
    headings[0].push_back(Label(TextId(column.heading), kHeadingFont));
    headings[1].push_back(Label(TextId(column.subheading), kHeadingFont));
    headings[2].push_back(variable ? Label(QDText(L"(") + variable->Unit() + L")", kHeadingFont)
                                   : Piece());
  }
  Vertical page{kGap};
  for (const Pieces& line : headings) page.Add({{kLabelLine, TariffLine({}, line)}});
  return Horizontal{{100, page.Add({kHalfGap, {100, table}, kGap})}};
}

// The boxes of the digital inputs and of the counters.
Piece Creator::CreateInputs() {
  Pieces inputs, counters;
  for (int n = 1; n <= kArvelInputs; ++n) {
    if (const auto input = Find(ChannelCode(kDigitalInput, n))) {
      inputs.push_back(CreateOneVariableLayout(
          {kDigitalInput, kNoKind, n, n, QDText::FromUtf8(input->info.title_xml)}));
    }
    if (const auto counter = Find(ChannelCode(kCounter, n))) {
      counters.push_back(
          Horizontal{kHalfGap, {55, TitleOf(*counter)}, kHalfGap, {45, Value(*counter)}, kHalfGap});
    }
  }
  input_rows_ = static_cast<int>(std::max(inputs.size(), counters.size()));
  Pieces boxes;
  if (!inputs.empty()) boxes.push_back(Box(TextId(570_text), Spread(inputs), kLabelFont));
  if (!counters.empty()) boxes.push_back(Box(TextId(487_text), Spread(counters), kLabelFont));
  return boxes.size() == 1 ? Horizontal{25, {50, boxes[0]}, 25} : LayoutAnalogBoxes(boxes, true);
}

Piece Creator::CreateAnalogInputs(bool bars) {
  constexpr int kMostInOneColumn = 12;
  Pieces rows;
  for (int n = 1; n <= kArvelInputs; ++n) {
    const auto input = Find(ChannelCode(kAnalogInput, n));
    if (!input) continue;
    const Limits limits = LimitsOf({QDFormat(L"AI%d", n), kBothLimits});
    const Piece control = bars ? Piece(Bar(*input, {}, limits)) : Value(*input, limits);
    rows.push_back(Horizontal{kHalfGap, {50, TitleOf(*input)}, kHalfGap, {50, control}, kHalfGap});
  }
  if (rows.empty()) return {};
  const auto stack = [bars](const Pieces& lines) {
    return bars ? Piece(Vertical().AddEqually(lines)) : Piece(Spread(lines));
  };
  analog_rows_ = static_cast<int>(rows.size());
  if (analog_rows_ <= kMostInOneColumn) return Horizontal{25, {50, stack(rows)}, 25};

  analog_rows_ = (analog_rows_ + 1) / 2;
  rows.resize(2 * analog_rows_);
  Pieces lines;
  for (int i = 0; i < analog_rows_; ++i) {
    lines.push_back(Horizontal{{50, rows[i]}, kGap, {50, rows[analog_rows_ + i]}});
  }
  return PaddedAcross(stack(lines));
}
