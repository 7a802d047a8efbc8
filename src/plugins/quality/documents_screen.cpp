#include "plugins/quality/documents_screen.h"

#include "plugins/common/documents_spread.h"

using namespace screen;
using namespace analyser_rows;

namespace {

constexpr int kNeutralVoltage = 2;  // a magnitude
constexpr LimitData kVn{L"VN", kBothLimits};

constexpr ScreenRow kVoltageRows[] = {{kVoltage, 123_text, kVpn},
                                      {kLineVoltage, 124_text, kVpp},
                                      {kNeutralVoltage, 32929_text, kVn},
                                      {kVoltageDistortion, 125_text, kDv},
                                      {kFrequency, 135_text, kHz, kThreePhase}};
constexpr ScreenRow kNeutralVoltageBar{kNeutralVoltage, 32929_text,  {L"VN", kUpperLimits},
                                       kThreePhase,     kThreePhase, L"N"};

}  // namespace

QDViewXmlCreatorQuality::QDViewXmlCreatorQuality(const quality::Model& model, QDDriver& driver,
                                                 const QDDriverLayoutMetrics& metrics)
    : QDFourQuadrantScreen(driver, metrics), model_(model) {}

Piece QDViewXmlCreatorQuality::InTheMiddle(const Piece& piece) {
  return piece ? Horizontal{kGap, 25, {50, piece}, 25, kGap} : Piece();
}

Piece QDViewXmlCreatorQuality::CreateTextView() {
  EmbedLamps();
  const Piece left = CreateTextColumn({
      {CreateTextBox({122_text, kInstant, kVoltageRows}, kInstant), 3},
      {CreateTextBox({126_text, kInstant, kCurrents}, kInstant), 3},
      {CreateEventLampsBox(), 2},
      {CreateEnergyCountersBox(), 2},
      {CreateDigitalInputsBox(), 2},
  });
  const Piece right = CreateTextColumn({
      {CreateTextBox({32269_text, kInstant, kPowers}, kInstant), 6},
      {CreateGeneratedBox(32268_text, kPowers, kInstant, L"N"), 6},
      {CreatePhasorBox(), 7},
      {CreateLoggerBox(), 6},
  });
  return Horizontal{
      {100, Vertical{{kLabelLine, StatusRow()}, {100, Beside(left, 50, right)}, kGap}}};
}

Piece QDViewXmlCreatorQuality::CreateTextColumn(const std::vector<Weighted>& boxes) {
  Pieces present;
  std::vector<int> weights;
  for (const Weighted& one : boxes) {
    if (!one.box) continue;
    present.push_back(one.box);
    weights.push_back(one.weight);
  }
  return Vertical{{kLabelLine, HiddenBox(PhaseHeadings(4, 16))},
                  {100, AdjustBoxsLayout(present, weights)}};
}

// An analyser counts all energies, or none.
Piece QDViewXmlCreatorQuality::CreateEnergyCountersBox() {
  return Find(L"AE") ? CreateEnergyBox(L"+", L"-") : Piece();
}

Piece QDViewXmlCreatorQuality::CreateAnalogView() {
  EmbedLamps();
  const int bar = HeightOfSize(metrics_, kBarLine);
  const auto& [active, capacitive, inductive] = kPowerBars;
  const ScreenRow &apparent = kFactorBars[0], &factor = kFactorBars[1];
  const Piece frequency = CreateOneVariableAnalogBox(
      {kFrequency, kNoKind, kThreePhase, kThreePhase, TextId(135_text), kHz}, L"L1", true);
  Pieces energies;
  for (const SingleRow& row : kEnergyBoxes) {
    if (Find(L"AE")) energies.push_back(CreateEnergyPairBox(row.magnitude, row.label));
  }
  const Piece phasors = CreatePhasorBox();
  return CreateLinesView({
      CreateVoltagesLine(),
      BarLine(kCurrentBars, 3),
      {TextHeight(5, 0) + 2 * bar, LayoutAnalogBoxes({frequency})},
      PowerBarsLine(active, capacitive),
      PowerBarsLine(inductive, factor),
      {TextHeight(4, 0) + 2 * bar, InTheMiddle(CreatePowerPairBox(apparent))},
      {TextHeight(5, 4), LayoutAnalogBoxes(energies)},
      CreateLampsLine(),
      {6 * bar, phasors ? PaddedAcross(phasors) : Piece()},
      {3 * bar, Horizontal{25, {50, CreateLoggerBox()}, 25}},
  });
}

// Until the analyser has told how it is connected, it has both phase and line voltages.
QDViewXmlCreatorQuality::Line QDViewXmlCreatorQuality::CreateVoltagesLine() {
  const auto& [phases, lines, distortion] = kVoltageBars;
  const Pieces boxes = Present({CreateBarBox(phases), CreateBarBox(lines),
                                CreateBarBox(kNeutralVoltageBar), CreateBarBox(distortion)});
  Line line = BarLine(boxes, 3);
  if (boxes.size() == 4) {
    Horizontal quarters{kGap};
    for (const Piece& box : boxes) quarters.Add({{25, box}, kGap});
    line.piece = quarters;
  }
  return line;
}

QDViewXmlCreatorQuality::Line QDViewXmlCreatorQuality::PowerBarsLine(const ScreenRow& left,
                                                                     const ScreenRow& right) const {
  return {BarLine(Pieces(), 4).size,
          LayoutAnalogBoxes({CreatePowerPairBox(left), CreatePowerPairBox(right)}, true)};
}

QDViewXmlCreatorQuality::Line QDViewXmlCreatorQuality::CreateLampsLine() const {
  const Piece events = CreateEventLampsGridBox(), inputs = CreateDigitalInputsBox();
  return {TextHeight(5, 1) + 5 * lamp_cell_.cy,
          inputs ? Beside(events, 50, inputs) : InTheMiddle(events)};
}
