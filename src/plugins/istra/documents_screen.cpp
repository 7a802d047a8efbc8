#include "plugins/istra/documents.h"
#include "plugins/istra/quantities.h"

using namespace istra;
using screen::Box, screen::Horizontal, screen::kGap, screen::kHalfGap, screen::kLabelLine,
    screen::Label, screen::Piece, screen::Vertical;

namespace {

constexpr const wchar_t* kGeneratedKey = L"N";
constexpr int kConsumedText = 32271_text, kGeneratedText = 32270_text;
constexpr LimitData kTemperatureLimits{L"AI1", kBothLimits};
constexpr QDAnalyserScreen::Harmonics kOfVoltage{kVoltageHarmonic, kOrders, L"ARM%dV", 808_text};
constexpr QDAnalyserScreen::Harmonics kOfCurrent{kCurrentHarmonic, kOrders, L"ARM%dA", 809_text};

Horizontal Pair(Piece consumed, Piece generated) {
  return {kGap, {50, std::move(consumed)}, kGap, {50, std::move(generated)}, kGap};
}

}  // namespace

Piece QDViewXmlCreatorIstra::CreateTextView() {
  QDDriverControlTab tabs;
  tabs.AddTab(CreateTextPage(kInstant), 138, TextId(138_text));
  tabs.AddTab(CreateTextPage(kMaximum), 136, TextId(136_text));
  tabs.AddTab(CreateTextPage(kMinimum), 137, TextId(137_text));
  tabs.AddTab(SideBySide(CreateHarmonicColumn(kOfVoltage, 1), CreateHarmonicColumn(kOfCurrent, 1)),
              140, TextId(562_text));
  return CreateTabbedView(tabs);
}

Piece QDViewXmlCreatorIstra::CreateTextPage(int kind) {
  const Piece left = CreateColumn({{CreateTextBox({122_text, kMinimum, kVoltages}, kind), 2},
                                   {CreateTextBox({126_text, kMinimum, kCurrents}, kind), 2},
                                   {kind == kInstant ? CreateEnergyBox(L"+", L"-") : Piece(), 2},
                                   {CreateTextBox(kOutputBox, kind), 1}});
  const Piece temperature =
      CreateOneVariableLayout({kAnalogInput, kind, 1, 1, TextId(32750_text), kTemperatureLimits});
  const std::vector<Weighted> right = {
      {CreateTextBox({32269_text, kMinimum, kPowers}, kind), 3},
      {CreateGeneratedBox(32268_text, kPowers, kind, kGeneratedKey), 3},
      {CreateTextBox({32342_text, kMaximum, kDemands}, kind), 1},
      {kind == kMinimum ? Piece() : CreateGeneratedBox(32343_text, kDemands, kind, kGeneratedKey),
       1},
      {CreateBoxLayout(TextId(32750_text), {temperature}), 1},
  };
  const auto boxes =
      std::ranges::count_if(right, [](const Weighted& one) { return bool(one.box); });
  return SideBySide(left, CreateColumn(right, kind == kInstant && boxes == 2 ? 1 : 0));
}

Piece QDViewXmlCreatorIstra::CreateAnalogView() {
  constexpr bool kWide = true;
  const int four_bars = BarLine(Pieces(), 4).size;
  const auto powers = [&](const ScreenRow& left, const ScreenRow& right) {
    return Line(four_bars, LayoutAnalogBoxes(
                               {CreatePowerAnalogBox(left), CreatePowerAnalogBox(right)}, kWide));
  };
  const Pieces single_bars = {
      CreateOneVariableAnalogBox(
          {kFrequency, kNoKind, kThreePhase, kThreePhase, TextId(135_text), kHz}, L"L1", kWide),
      CreateOneVariableAnalogBox(
          {kAnalogInput, kNoKind, 1, 1, TextId(32750_text), kTemperatureLimits}, L"  ", kWide)};
  const Piece demand = CreatePowerAnalogBox(kDemands[0]);
  return CreateLinesView({
      BarLine(kVoltageBars, 3),
      BarLine(kCurrentBars, 3),
      {TextHeight(5, 0) + 2 * screen::HeightOfSize(metrics_, screen::kBarLine),
       LayoutAnalogBoxes(single_bars)},
      powers(kPowerBars[0], kPowerBars[1]),
      powers(kPowerBars[2], kFactorBars[0]),
      powers(kFactorBars[1], kFactorBars[2]),
      {four_bars, demand ? Horizontal{25, {50, demand}, 25} : Piece()},
      ArmonicLine(kOfVoltage, L"VI1"),
      ArmonicLine(kOfCurrent, L"AI1"),
      {TextHeight(4, 3), LayoutAnalogBoxes({CreateEnergyAnalogBox(kActiveEnergy, 401_text),
                                            CreateEnergyAnalogBox(kCapacitiveEnergy, 520_text),
                                            CreateEnergyAnalogBox(kInductiveEnergy, 521_text)})},
      {TextHeight(4, 3), LayoutAnalogBoxes({CreateEnergyAnalogBox(kApparentEnergy, 32235_text),
                                            CreateTextBox(kOutputBox, kInstant)})},
  });
}

// The first bar of a box gives it its title.
Piece QDViewXmlCreatorIstra::CreatePowerBar(const ScreenRow& row, int phase, bool generated,
                                            QDText& title) {
  constexpr const wchar_t* kPhaseNames[] = {L"L1", L"L2", L"L3", L"III"};
  const int quantity = generated ? Generated(row.magnitude) : row.magnitude;
  const auto variable = Find(VariableCode(quantity, kInstant, phase));
  if (!variable) return {};
  if (title.IsEmpty()) title = WithUnitPieces(TextId(row.label), *variable);
  const QDWString key = QDWString(generated ? kGeneratedKey : L"") += row.limits.key;
  return Bar(*variable, kPhaseNames[phase],
             LimitsOf({key, row.limits.kinds, row.limits.triple_last}, phase == kThreePhase),
             VariableCode(quantity, kMaximum, phase), VariableCode(quantity, kMinimum, phase));
}

// For each phase the consumed beside the generated.
Piece QDViewXmlCreatorIstra::CreatePowerAnalogBox(const ScreenRow& row) {
  QDText title;
  Pieces lines;
  for (int phase = 0; phase <= kThreePhase; ++phase) {
    const Piece consumed = CreatePowerBar(row, phase, false, title);
    const Piece generated = CreatePowerBar(row, phase, true, title);
    if (consumed || generated) lines.push_back(Pair(consumed, generated));
  }
  if (lines.empty()) return {};
  const int count = static_cast<int>(lines.size()), rest = 100 % count;
  const Piece headings = Pair(Label(TextId(kConsumedText), screen::kCentredFont),
                              Label(TextId(kGeneratedText), screen::kCentredFont));
  Vertical column{{kLabelLine, headings}, kHalfGap};
  column.AddRemainder(rest / 2);
  for (const Piece& line : lines) column.Add({kHalfGap, {100 / count, line}});
  return Box(title, column.Add({kHalfGap}).AddRemainder(rest - rest / 2));
}

Piece QDViewXmlCreatorIstra::CreateEnergyAnalogBox(int magnitude, int title) const {
  const auto consumed = Find(VariableCode(magnitude, kNoKind, kNoPhase));
  const auto generated = Find(VariableCode(Generated(magnitude), kNoKind, kNoPhase));
  const auto line = [this](int label, const std::optional<FoundVariable>& energy) {
    return energy ? Line(kLabelLine, Pair(Label(TextId(label), screen::kLabelFont), Value(*energy)))
                  : Line(kHalfGap);
  };
  const auto& first = consumed ? consumed : generated;
  return Box(first ? WithUnit(TextId(title), *first) : TextId(title),
             Vertical{34, line(kConsumedText, consumed), 33, line(kGeneratedText, generated), 33});
}
