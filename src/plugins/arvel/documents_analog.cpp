#include "plugins/arvel/documents.h"
#include "plugins/arvel/quantities.h"
#include "plugins/common/documents_spread.h"

using namespace screen;
using namespace arvel;

namespace {

using Creator = QDViewXmlCreatorArvel;
using ScreenRow = Creator::ScreenRow;

constexpr int kLastPhase = 2;
constexpr int kOrdersWithBars = 15;

constexpr ScreenRow kPhaseVoltages{kVoltage, 342_text, {L"VPN", kBothLimits}, 0, kLastPhase};
constexpr ScreenRow kLineVoltages{kLineVoltage, 343_text, {L"VPP", kBothLimits}, 0, kLastPhase};
constexpr ScreenRow kNeutral{kNeutralVoltage, 32929_text, {L"VN", kBothLimits}, kThreePhase};
constexpr ScreenRow kDistortion{kVoltageDistortion, 346_text, {L"DV", kUpperLimits}, 0, kLastPhase};
constexpr ScreenRow kNeutralDistortion{
    kNeutralVoltageDistortion, 34381_text, {L"DV", kUpperLimits}, kThreePhase};
constexpr ScreenRow kCurrents{kCurrent, 126_text, {L"A", kUpperLimits}, 0, kLastPhase};
constexpr ScreenRow kMoreCurrents[] = {
    {kNeutralCurrent, 169_text, {L"AN", kUpperLimits}, kThreePhase, kThreePhase, L"N"},
    {kCurrentDistortion, 347_text, {L"DA", kUpperLimits}, 0, kLastPhase},
    {kNeutralCurrentDistortion, 34382_text, {L"DA", kUpperLimits}, kThreePhase},
};

}  // namespace

int Creator::BarsHeight(int half_gaps, int bars) const {
  return TextHeight(half_gaps, 0) + bars * HeightOfSize(metrics_, kBarLine);
}

Piece Creator::CreateAnalogView() {
  const auto phases = [this](int magnitude, const QDText& label) {
    return CreateAnalogBox({magnitude, kNoKind, 0, kLastPhase, label});
  };
  const auto single = [this](int magnitude, int label, const wchar_t* key, const wchar_t* text) {
    return CreateOneVariableAnalogBox(
        {magnitude, kNoKind, kThreePhase, kThreePhase, TextId(label), {key, kBothLimits}}, text,
        true);
  };
  const Piece neutral = CreateBarBox(kNeutral), distortion = CreateBarBox(kDistortion);
  std::vector<Line> lines{
      BarLine({CreateBarBox(kPhaseVoltages), CreateBarBox(kLineVoltages),
               neutral ? neutral : distortion},
              3),
      BarLine({neutral ? distortion : Piece(), CreateBarBox(kNeutralDistortion),
               CreateBarBox(kCurrents)},
              3),
      BarLine(kMoreCurrents, 3),
      {BarsHeight(6, 3), LayoutAnalogBoxes({single(kFrequency, 135_text, L"HZ", L"L1"),
                                            single(kTemperature, 32750_text, L"T", L"T"),
                                            phases(kKFactor, TextId(34327_text))})},
      {BarsHeight(6, 3),
       LayoutAnalogBoxes({phases(kWeightedFlicker, TextId(34333_text)), phases(kFlicker, L"PST"),
                          phases(kCrestFactor, TextId(34330_text))})},
  };
  for (size_t i = 0; i < kPowerRows.size(); i += 2) {
    const Pieces boxes{CreatePowerPairBox(i), CreatePowerPairBox(i + 1)};
    lines.push_back({BarsHeight(6, 4), LayoutAnalogBoxes(boxes, true)});
  }
  for (Harmonics harmonics : {kVoltageHarmonics, kCurrentHarmonics}) {
    harmonics.orders = kOrdersWithBars;
    lines.push_back(ArmonicLine(harmonics));
  }
  lines.push_back(
      {TextHeight(4, 3), LayoutAnalogBoxes({CreateEnergyPairBox(kActiveEnergy, 401_text),
                                            CreateEnergyPairBox(kCapacitiveEnergy, 520_text),
                                            CreateEnergyPairBox(kInductiveEnergy, 521_text)})});
  lines.push_back(
      {TextHeight(4, 3), LayoutAnalogBoxes({CreateEnergyPairBox(kApparentEnergy, 32235_text)})});

  if (const Piece inputs = CreateAnalogInputs(true)) {
    lines.push_back({BarsHeight(analog_rows_ + 2, analog_rows_),
                     PaddedAcross(Box(TextId(540_text), inputs, kLabelFont))});
  }
  const Piece inputs = CreateInputs();
  lines.push_back({TextHeight(input_rows_ + 1, input_rows_), inputs});
  QDDriverControlTab tabs;
  tabs.AddTab(CreateEnergyTab(), 1005, TextId(181_text));
  tabs.AddTab(CreateMaxDemandTab(), 1006, TextId(271_text));
  if (!tabs.tabs.empty()) lines.push_back({TextHeight(16, 14), PaddedAcross(tabs)});
  return CreateLinesView(lines);
}

// What is consumed beside what is generated.
Piece Creator::CreatePowerPairBox(size_t index) const {
  const ScreenRow& power = kPowerRows[index];
  const QDWString keys[] = {power.limits.key, QDFormat(L"N%s", power.limits.key)};
  QDText title;
  Pieces rows;
  for (int phase = 0; phase <= kThreePhase; ++phase) {
    Piece bars[2];
    for (const int side : {0, 1}) {
      const auto code = [&](int kind) { return VariableCode(power.magnitude + side, kind, phase); };
      const auto variable = Find(code(kInstant));
      if (!variable) continue;
      if (title.IsEmpty()) title = WithUnit(TextId(kPowers[index].label), *variable);
      const Limits limits = LimitsOf({keys[side], power.limits.kinds, power.limits.triple_last},
                                     phase == kThreePhase);
      bars[side] = Bar(*variable, kPhaseNames[phase], limits, code(kMaximum), code(kMinimum));
    }
    if (bars[0] || bars[1]) rows.push_back(Beside(bars[0], 50, bars[1]));
  }
  if (rows.empty()) return {};

  const Piece headings =
      Beside(Label(TextId(32271_text), kCentredFont), 50, Label(TextId(32270_text), kCentredFont));
  Vertical column{{kLabelLine, headings}, kHalfGap};
  return Box(title, column.AddEqually(rows, kHalfGap));
}
