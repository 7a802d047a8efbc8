#include "plugins/istra/documents.h"
#include "plugins/istra/quantities.h"

using namespace istra;
using screen::Horizontal, screen::Piece;

namespace {

constexpr const wchar_t* kGeneratedKey = L"N";
constexpr LimitData kTemperatureLimits{L"AI1", kBothLimits};
constexpr QDAnalyserScreen::Harmonics kOfVoltage{kVoltageHarmonic, kOrders, L"ARM%dV", 808_text};
constexpr QDAnalyserScreen::Harmonics kOfCurrent{kCurrentHarmonic, kOrders, L"ARM%dA", 809_text};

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
    return Line(four_bars,
                LayoutAnalogBoxes({CreatePowerPairBox(left), CreatePowerPairBox(right)}, kWide));
  };
  const Pieces single_bars = {
      CreateOneVariableAnalogBox(
          {kFrequency, kNoKind, kThreePhase, kThreePhase, TextId(135_text), kHz}, L"L1", kWide),
      CreateOneVariableAnalogBox(
          {kAnalogInput, kNoKind, 1, 1, TextId(32750_text), kTemperatureLimits}, L"  ", kWide)};
  const Piece demand = CreatePowerPairBox(kDemands[0]);
  return CreateLinesView({
      BarLine(kVoltageBars, 3),
      BarLine(kCurrentBars, 3),
      {TextHeight(5, 0) + 2 * screen::HeightOfSize(metrics_, screen::kBarLine),
       LayoutAnalogBoxes(single_bars)},
      powers(kPowerBars[0], kPowerBars[1]),
      powers(kPowerBars[2], kFactorBars[0]),
      powers(kFactorBars[1], kFactorBars[2]),
      {four_bars, demand ? Horizontal{25, {50, demand}, 25} : Piece()},
      ArmonicLine(kOfVoltage),
      ArmonicLine(kOfCurrent),
      {TextHeight(4, 3), LayoutAnalogBoxes({CreateEnergyPairBox(kActiveEnergy, 401_text),
                                            CreateEnergyPairBox(kCapacitiveEnergy, 520_text),
                                            CreateEnergyPairBox(kInductiveEnergy, 521_text)})},
      {TextHeight(4, 3), LayoutAnalogBoxes({CreateEnergyPairBox(kApparentEnergy, 32235_text),
                                            CreateTextBox(kOutputBox, kInstant)})},
  });
}
