#include "plugins/quality/documents_screen.h"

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

// Consumed, then generated.
constexpr int kDirectionTexts[] = {32271_text, 32270_text};

Horizontal Halves(const Piece& left, const Piece& right) {
  return {kGap, {50, left}, kGap, {50, right}, kGap};
}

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
  return Horizontal{{100, Vertical{{kLabelLine, StatusRow()}, {100, Halves(left, right)}, kGap}}};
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
  for (const SingleRow& row : kEnergyBoxes) energies.push_back(CreateEnergyPairBox(row));
  const Piece phasors = CreatePhasorBox();
  return CreateLinesView({
      CreateVoltagesLine(),
      BarLine(kCurrentBars, 3),
      {TextHeight(5, 0) + 2 * bar, LayoutAnalogBoxes({frequency})},
      PowerBarsLine(active, capacitive),
      PowerBarsLine(inductive, factor),
      {TextHeight(4, 0) + 2 * bar, InTheMiddle(CreatePowerBarsBox(apparent))},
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
          LayoutAnalogBoxes({CreatePowerBarsBox(left), CreatePowerBarsBox(right)}, true)};
}

// For each phase what is consumed beside what is generated.
Piece QDViewXmlCreatorQuality::CreatePowerBarsBox(const ScreenRow& row) const {
  constexpr const wchar_t* kPhaseNames[] = {L"L1", L"L2", L"L3", L"III"};
  QDText title;
  const auto bar = [&](int magnitude, const QDWString& key, int phase) -> Piece {
    const auto variable = Find(VariableCode(magnitude, kInstant, phase));
    if (!variable) return {};
    if (title.IsEmpty()) title = WithUnitPieces(TextId(row.label), *variable);
    return Bar(*variable, kPhaseNames[phase],
               LimitsOf({key, row.limits.kinds, row.limits.triple_last}, phase == kThreePhase));
  };
  Pieces lines;
  for (int phase = row.first_phase; phase <= row.last_phase; ++phase) {
    const Piece consumed = bar(row.magnitude, row.limits.key, phase);
    const Piece generated = bar(Generated(row.magnitude), QDWString(L"N") += row.limits.key, phase);
    if (consumed || generated) lines.push_back(Halves(consumed, generated));
  }
  if (lines.empty()) return {};

  const auto heading = [](int i) { return Label(TextId(kDirectionTexts[i]), kCentredFont); };
  const int count = static_cast<int>(lines.size()), rest = 100 % count;
  Vertical column{{kLabelLine, Halves(heading(0), heading(1))}, kHalfGap};
  column.AddRemainder(rest / 2);
  for (const Piece& line : lines) column.Add({kHalfGap, {100 / count, line}});
  column.Add({kHalfGap}).AddRemainder(rest - rest / 2);
  return Box(title, column);
}

Piece QDViewXmlCreatorQuality::CreateEnergyPairBox(const SingleRow& row) const {
  QDText title;
  const auto line = [&](int magnitude, int label) -> Line {
    const auto energy = Find(VariableCode(magnitude, kNoKind, kNoPhase));
    if (!energy) return kHalfGap;
    if (title.IsEmpty()) title = WithUnit(TextId(row.label), *energy);
    return {kLabelLine, Halves(Label(TextId(label), kLabelFont), Value(*energy))};
  };
  const Vertical column{34, line(row.magnitude, kDirectionTexts[0]), 33,
                        line(Generated(row.magnitude), kDirectionTexts[1]), 33};
  return title.IsEmpty() ? Piece() : Box(title, column);
}

QDViewXmlCreatorQuality::Line QDViewXmlCreatorQuality::CreateLampsLine() const {
  const Piece events = CreateEventLampsGridBox(), inputs = CreateDigitalInputsBox();
  return {TextHeight(5, 1) + 5 * lamp_cell_.cy,
          inputs ? Halves(events, inputs) : InTheMiddle(events)};
}
