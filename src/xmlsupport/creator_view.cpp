#include "xmlsupport/creator_view.h"

#include "core/main_cfg.h"
#include "driversupport/locked_driver.h"
#include "driversupport/variable_names.h"
#include "support/variable_codes.h"
#include "tools/format.h"
#include "tools/guid.h"

using namespace screen;
using magnitude::kThreePhase;

QDWString VariableCode(int magnitude, int kind, int phase) {
  QDWString code;
  if (magnitude == magnitude::kCurrentHarmonic || magnitude == magnitude::kVoltageHarmonic ||
      magnitude == magnitude::kCapacitorHarmonic) {
    JoinArmonicVarName(code, magnitude, kind, phase);
  } else {
    JoinVarName(code, magnitude, kind, phase, false);
  }
  return code;
}

QDWString FoundVariable::Unit() const {
  QDWString unit;
  QDDriver::MeasureUnitsText(unit, info.measure_units, info.user_unit_factor);
  return unit;
}

std::optional<FoundVariable> FindVariable(QDDriver& driver, const wchar_t* code) {
  std::optional<FoundVariable> found;
  WithVariable(driver, code, [&](unsigned, const tagSVariableInfo& info) {
    found = {{{}, info.flags, info.units_factor - info.user_unit_factor, info.user_decimals}, info};
    found->shown.name = JoinDriverVariable(driver.Name(), code);
  });
  return found;
}

QDXmlCreator::QDXmlCreator(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
    : driver_(driver), metrics_(metrics), configuration_(QDMainCfg::Get().Snapshot()) {}

QDWString QDXmlCreator::FullName(const wchar_t* code) const {
  return JoinDriverVariable(driver_.Name(), code);
}

const XmlNode* QDXmlCreator::DeviceNode() const {
  return QDMainCfg::DeviceNode(*configuration_, driver_.Id());
}

void QDXmlCreator::WriteDocument(QDString& xml, std::string_view root,
                                 const std::function<void(QDScreenWriter&)>& content) const {
  QDScreenWriter out(metrics_);
  {
    const auto document = out.Open(root);
    out.Text("id", guidtow(driver_.DriverGUID()));
    out.Text("device", driver_.Name());
    content(out);
  }
  xml.Assign(out.Xml());
}

QDXmlCreatorView::QDXmlCreatorView(QDDriver& driver, const QDDriverLayoutMetrics& metrics)
    : QDXmlCreator(driver, metrics),
      view_setup_(configuration_->IsOK() ? configuration_->Root()->NodeV(
                                               L"ViewSetups/ViewSetup?DriverId=%s?", driver.Id())
                                         : nullptr) {}

Limits QDXmlCreatorView::LimitsOf(const SVariableLimitData& data, bool three_phase) const {
  const XmlNode* check =
      view_setup_ && *data.key ? view_setup_->NodeV(L"Check?Var=%s?", data.key) : nullptr;
  if (!check) return {data.kinds};
  const auto limit = [check](const wchar_t* name) { return ReadDouble(check->Value(name, L"1")); };
  const double nominal = ReadDouble(check->Value(L"Nominal", L"0"));
  return {data.kinds & kPowerFactor ? data.kinds : data.kinds | kInPercent,
          three_phase && data.triple_last ? 3 * nominal : nominal,
          limit(L"MaxW"),
          limit(L"MaxD"),
          limit(L"MinW"),
          limit(L"MinD")};
}

QDDriverControlValue QDXmlCreatorView::Value(const FoundVariable& variable, const Limits& limits,
                                             const STagFont& font) const {
  QDDriverControlValue value;
  value.mode = limits.kinds == kPowerFactor ? kPowerFactor : 0;
  value.font = font;
  value.AddVariable(variable.shown);
  value.SetLimits(limits);
  return value;
}

QDDriverControlBar QDXmlCreatorView::Bar(const FoundVariable& variable, QDText text,
                                         const Limits& limits, const wchar_t* maximum,
                                         const wchar_t* minimum) const {
  QDDriverControlBar bar;
  bar.mode = limits.kinds == kPowerFactor ? kPowerFactor : 0;
  bar.font = kValueFont;
  bar.text = std::move(text);
  bar.AddVariable(variable.shown, kTop, kCenter);
  for (const auto& [code, align] : {std::pair(maximum, kRight), std::pair(minimum, kLeft)}) {
    const std::optional<FoundVariable> extreme = *code ? Find(code) : std::nullopt;
    if (!extreme) continue;
    Shown shown = variable.shown;
    shown.name = extreme->shown.name;
    bar.AddVariable(shown, kBottom, align);
  }
  bar.SetLimits(limits);
  return bar;
}

QDText QDXmlCreatorView::WithUnit(QDText label, const FoundVariable& variable) {
  const QDWString unit = variable.Unit();
  if (!unit.IsEmpty()) label += QDFormat(L" (%s)", unit.Text());
  return label;
}

QDText QDXmlCreatorView::WithUnitPieces(QDText label, const FoundVariable& variable) {
  const QDWString unit = variable.Unit();
  if (!unit.IsEmpty()) label += QDText(L" (") + unit + L")";
  return label;
}

Piece QDXmlCreatorView::CreateVariableLayout(const SVariableData& data) {
  constexpr int kLabelPlaces = 2, kPlacesAfterFrequency = 3;
  Pieces places;
  QDText label;
  bool any = false;
  Limits limits;
  for (int phase = data.first_phase; phase <= data.last_phase; ++phase) {
    const auto variable = Find(VariableCode(data.magnitude, data.kind, phase));
    if (variable && !any) label = WithUnit(data.label, *variable);
    if (variable && (!any || phase == kThreePhase)) {
      limits = LimitsOf(data.limits, phase == kThreePhase);
    }
    any |= variable.has_value();
    places.push_back(variable ? Value(*variable, limits) : Piece());
  }
  if (!any) return {};
  if (data.magnitude == magnitude::kFrequency) places.resize(places.size() + kPlacesAfterFrequency);

  const int count = static_cast<int>(places.size());
  const int share = 100 / (count + kLabelPlaces);
  Horizontal row{kGap, {100 - share * count, Label(std::move(label), kLabelFont)}};
  for (const Piece& place : places) row.Add({kHalfGap, {share, place}});
  return row.Add({kGap});
}

Piece QDXmlCreatorView::CreateOneVariableLayout(const SVariableData& data, int label_share) {
  const auto variable = Find(VariableCode(data.magnitude, data.kind, data.first_phase));
  if (!variable) return {};
  const Label label(WithUnit(data.label, *variable), kLabelFont);
  return Horizontal{kGap,
                    {label_share, label},
                    kGap,
                    {100 - label_share, Value(*variable, LimitsOf(data.limits))},
                    kGap};
}

Piece QDXmlCreatorView::CreateBoxLayout(const QDText& title, const Pieces& all_rows) {
  const Pieces rows = Present(all_rows);
  if (rows.empty()) return {};
  const int count = static_cast<int>(rows.size());
  const int between = 100 / count, rest = 100 - count * between;
  Vertical column;
  column.AddRemainder(rest / 2);
  for (const Piece& row : rows) {
    column.Add({&row == &rows.front() ? between / 2 : between, {kLabelLine, row}});
  }
  column.Add({between - between / 2}).AddRemainder(rest - rest / 2);
  return Box(title, std::move(column), kLabelFont);
}

QDDriverControlBar QDXmlCreatorView::PhaseBar(const SVariableData& data, int phase,
                                              const FoundVariable& variable, const wchar_t* text,
                                              bool three_phase) const {
  return Bar(variable, text, LimitsOf(data.limits, three_phase),
             VariableCode(data.magnitude, magnitude::kMaximum, phase),
             VariableCode(data.magnitude, magnitude::kMinimum, phase));
}

Piece QDXmlCreatorView::CreateOneVariableAnalogBox(const SVariableData& data,
                                                   const wchar_t* bar_text, bool centred) {
  const auto variable = Find(VariableCode(data.magnitude, magnitude::kInstant, data.first_phase));
  if (!variable) return {};
  const Piece bar = PhaseBar(data, data.first_phase, *variable, bar_text, true);
  return Box(WithUnit(data.label, *variable),
             centred ? PaddedDown(bar) : Vertical{34, {33, bar}, 33});
}

Piece QDXmlCreatorView::CreateAnalogBox(const SVariableData& data) {
  constexpr const wchar_t* kPhaseNames[] = {L"L1", L"L2", L"L3", L"III"};
  const bool has_kinds =
      data.magnitude != magnitude::kFlicker && data.magnitude != magnitude::kWeightedFlicker;
  Pieces bars;
  QDText title;
  for (int phase = std::max(data.first_phase, 0); phase <= data.last_phase; ++phase) {
    const auto variable = Find(
        VariableCode(data.magnitude, has_kinds ? magnitude::kInstant : magnitude::kNoKind, phase));
    if (!variable) continue;
    if (bars.empty()) title = WithUnitPieces(data.label, *variable);
    bars.push_back(PhaseBar(data, phase, *variable, kPhaseNames[phase], phase == kThreePhase));
  }
  if (bars.empty()) return {};
  return Box(std::move(title), Vertical().AddEqually(bars));
}

Piece QDXmlCreatorView::LayoutAnalogBoxes(const Pieces& all_boxes, bool stretch) {
  const Pieces boxes = Present(all_boxes);
  switch (boxes.size()) {
    case 1:
      if (stretch) return PaddedAcross(boxes[0]);
      return Horizontal{kGap, 33, kGap, {34, boxes[0]}, kGap, 33, kGap};
    case 2:
      if (stretch) return Horizontal{kGap, {50, boxes[0]}, kGap, {50, boxes[1]}, kGap};
      return Horizontal{kGap,     17, kHalfGap, {33, boxes[0]}, kGap, {33, boxes[1]},
                        kHalfGap, 17, kGap};
    case 3:
      return PaddedThirds(boxes);
    default:
      return {};
  }
}

Piece QDXmlCreatorView::AdjustBoxsLayout(const Pieces& boxes, const std::vector<int>& weights) {
  int sum = 0;
  for (const int weight : weights) sum += weight;
  if (sum == 0) return Vertical{100};
  const int unit = 100 / sum;
  Vertical column;
  for (size_t i = 0; i < boxes.size(); ++i) {
    if (i > 0) column.Add({kGap});
    const bool last = i + 1 == boxes.size();
    column.Add({{last ? 100 - unit * (sum - weights[i]) : unit * weights[i], boxes[i]}});
  }
  return column;
}

Piece QDXmlCreatorLimits::CreateBandaBox(const QDText&, const wchar_t*, const wchar_t*, double,
                                         double, bool) {
  return {};
}
Piece QDXmlCreatorLimits::CreateTopBox(const QDText&, const wchar_t*, const wchar_t*, double,
                                       double) {
  return {};
}
Piece QDXmlCreatorLimits::CreateArmonicLayout(int, bool, double, double) { return {}; }
Piece QDXmlCreatorUnits::CreateBox(const QDText&, const wchar_t*, const std::vector<Option>&,
                                   const wchar_t*, int, const wchar_t*) {
  return {};
}
