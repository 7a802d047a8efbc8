#include "plugins/quality/documents_phasors.h"
#include "plugins/quality/documents_screen.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "xmlsupport/button_controls.h"

using namespace screen;
using Creator = QDViewXmlCreatorQuality;

namespace {

// Of the columns of the text form.
constexpr int kLabelShare = 36, kPhaseShare = 16;

Vertical EvenlySpread(const std::vector<QDDriverLayout::CObject>& rows) {
  const int between = 100 / static_cast<int>(rows.size() + 1);
  Vertical column{between};
  for (const auto& row : rows) column.Add({row, between});
  return column;
}

Piece InputsRow(std::span<const Piece> inputs) { return Horizontal().AddEqually(inputs, kGap); }

QDDriverControlShowLogger LoggerButton(int text, std::vector<QDWString> variables) {
  QDDriverControlShowLogger button;
  button.text = TextId(text);
  button.font = kLabelFont;
  button.variables = std::move(variables);
  return button;
}

}  // namespace

void Creator::EmbedLamps() {
  constexpr int kLampPixels = 22;  // with a margin
  grey_lamp_ = EmbedPicture(2061);
  red_lamp_ = EmbedPicture(2062);
  green_lamp_ = EmbedPicture(2064);
  // Millimetres are below 0: the lesser is the larger.
  const int line = HeightOfSize(metrics_, kLabelLine);
  const QDDriverLayoutMetrics::Lengths lamp = metrics_.Pixels2Size(kLampPixels);
  lamp_cell_ = {std::min(line, lamp.cx), std::min(line, lamp.cy)};
}

Horizontal Creator::Lamp(const wchar_t* code, const QDWString& otherwise, int gap_before) const {
  QDDriverControlCondition lamp;
  lamp.NewCondition(FullName(code), 1, 1, {{.picture = red_lamp_}});
  if (otherwise != grey_lamp_) {
    lamp.NewCondition(FullName(code), 0, 0, {{.picture = otherwise}});
  }
  lamp.default_objects = {{.picture = grey_lamp_}};
  Horizontal cell{gap_before, {lamp_cell_.cx, lamp}};
  cell.AddRemainder(100 - gap_before);
  return cell;
}

Horizontal Creator::EventLampsRow(const quality::VariableRow& row, int label_share,
                                  int share) const {
  Horizontal line{kGap, {label_share, Label(TextId(row.label.front().text), kLabelFont)}};
  for (const QDWString& code : row.codes) {
    line.Add({kHalfGap, {share, Find(code) ? Lamp(code, grey_lamp_, 100) : Piece()}});
  }
  return line;
}

Piece Creator::CreateEventLampsBox() const {
  std::vector<Line> rows;
  for (const quality::VariableRow& row : quality::EventRows()) {
    Horizontal line = EventLampsRow(row, kLabelShare, kPhaseShare);
    line.Add({kHalfGap, kPhaseShare, kGap});
    rows.emplace_back(lamp_cell_.cy, line);
  }
  return Box(QDLoadString(32680_text), EvenlySpread(rows), kLabelFont);
}

Piece Creator::CreateEventLampsGridBox() const {
  constexpr int kShare = 20;
  std::vector<Line> rows{{kLabelLine, PhaseHeadings(quality::kPhaseCount, kShare)}};
  for (const quality::VariableRow& row : quality::EventRows()) {
    Horizontal line = EventLampsRow(row, 100 - quality::kPhaseCount * kShare, kShare);
    line.Add({kGap});
    rows.emplace_back(lamp_cell_.cy, line);
  }
  return Box(TextId(32680_text), EvenlySpread(rows), kLabelFont);
}

Piece Creator::CreateDigitalInputsBox() const {
  constexpr size_t kMostInOneRow = 10;
  Pieces inputs;
  for (int n = 1; n <= quality::kDigitalInputs; ++n) {
    const QDWString code = QDFormat(L"DI%d", n);
    if (!Find(code)) continue;
    const Label number(QDFormat(L"%d", n), SansSerif(kNormal, kCenter, 60));
    inputs.push_back(
        Vertical{50, {lamp_cell_.cy, Lamp(code, green_lamp_, 50)}, {kLabelLine, number}, 50});
  }
  if (inputs.empty()) return {};
  const QDText title = QDLoadString(570_text);
  if (inputs.size() <= kMostInOneRow) return Box(title, InputsRow(inputs), kLabelFont);
  const size_t half = (inputs.size() + 1) / 2;
  inputs.resize(2 * half);
  const std::span all(inputs);
  return Box(title, Vertical{{50, InputsRow(all.first(half))}, {50, InputsRow(all.last(half))}},
             kLabelFont);
}

Piece Creator::CreateAnglesRow(const wchar_t* label,
                               std::initializer_list<const wchar_t*> codes) const {
  std::optional<QDWString> unit;
  Pieces cells;
  for (const wchar_t* code : codes) {
    const std::optional<FoundVariable> angle = code ? Find(code) : std::nullopt;
    if (angle && !unit) unit = angle->Unit();
    cells.push_back(angle ? Value(*angle) : code ? Piece() : Label(L"0", kValueFont));
  }
  if (!unit) return {};
  const QDText text = unit->IsEmpty() ? QDText(label) : QDText(label) + *unit;
  Horizontal row{kGap, {kLabelShare, Label(text, kLabelFont)}};
  for (const Piece& cell : cells) row.Add({kHalfGap, {kPhaseShare, cell}});
  return row.Add({kHalfGap, kPhaseShare, kGap});
}

Piece Creator::CreatePhasorBox() const {
  Vertical column;
  for (const Piece& row : Present({CreateAnglesRow(L"V", {nullptr, L"FDV12", L"FDV13"}),
                                   CreateAnglesRow(L"V ^ I", {L"FDVI1", L"FDVI2", L"FDVI3"})})) {
    column.Add({{kLabelLine, row}, kHalfGap});
  }
  if (const Piece graph = CreatePhasorGraph(driver_)) column.Add({kHalfGap, {100, graph}, kGap});
  return column.Objects().empty() ? Piece() : Box(QDLoadString(33034_text), column, kLabelFont);
}

Piece Creator::CreateGraphButton(int text, std::initializer_list<const wchar_t*> stems) const {
  std::vector<QDWString> names;
  for (int phase = 1; phase <= quality::kPhaseCount; ++phase) {
    for (const wchar_t* stem : stems) {
      if (const auto found = Find(QDFormat(L"%s%d", stem, phase)))
        names.push_back(found->shown.name);
    }
  }
  return names.empty() ? Piece() : LoggerButton(text, names);
}

Piece Creator::CreateLoggerBox() const {
  QDDriverControlShowLogger events = LoggerButton(32680_text, {FullName(L"TEVE")});
  events.table = true;
  const Pieces buttons = Present({
      CreateGraphButton(562_text, {L"ARMV", L"ARMA"}),
      CreateGraphButton(33078_text, {model_.voltage_waveform, model_.current_waveform}),
      CreateGraphButton(33801_text, {L"DEVQ"}),
      CreateGraphButton(33121_text, {L"VEVQ"}),
      events,
  });
  Vertical column{50};
  for (size_t i = 0; i < buttons.size(); i += 2) {
    if (i > 0) column.Add({kGap});
    column.Add({{kEditLine, i + 1 < buttons.size() ? SideBySide(buttons[i], buttons[i + 1])
                                                   : InTheMiddle(buttons[i])}});
  }
  return Box(TextId(217_text), column.Add({50}), kLabelFont);
}
