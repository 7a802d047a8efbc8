#include "xmlsupport/driver_control.h"

#include "tools/texts/text_id.h"

namespace {

struct ControlType {
  int code;
  std::string_view element;
  bool has_font = true;
  std::string_view other_element = {};
};
constexpr ControlType kTypes[] = {
    {1, "label"},
    {2, "value", true, "digitalValue"},
    {3, "bar"},
    {4, "resetMaxMin"},
    {5, "box"},
    {6, "tab", false},
    {7, "status"},
    {8, "check", true, "multiCheck"},
    {9, "valueCondition", false},
    {10, "forceValues"},
    {11, "showGraph", true, "showTable"},
    {12, "showDeviceEvents"},
    {13, "staticImage", false},
    {14, "radioButton", false},
    {15, "edit"},
    {16, "comboBox"},
    {17, "resetMaximeter"},
    {18, "setupDialog"},
    {19, "fasorGraph"},
    {20, "parkingSensor", false},
    {21, "parkingDisplay", false},
    {22, "parkingTalvery", false},
    {23, "dynamicImage", false},
    {50, "cfgVarLimit"},
    {51, "cfgAlarm"},
    {52, "cfgAnalogOutput"},
    {53, "cfgAnalogInput"},
    {54, "cfgQuorvInput"},
    {55, "cfgMaximeter"},
    {56, "cfgTransformationRelation"},
    {57, "cfgPassword"},
};
const ControlType& TypeOf(int code) { return *std::ranges::find(kTypes, code, &ControlType::code); }

constexpr struct {
  int status;
  int text;
  bool is_fault = true;
} kStates[] = {
    {17, 33066_text, false}, {129, 34440_text, false}, {4, 33067_text, false}, {2, 190_text},
    {18, 186_text},          {34, 187_text},           {66, 188_text},         {130, 189_text},
    {258, 33068_text},       {514, 34658_text},
};

void WriteObjects(QDScreenWriter& out, const QDDriverControlCondition::Objects& objects) {
  for (const auto& object : objects) {
    if (object.text.IsEmpty()) {
      out.Image(object.picture, object.horizontal_align, object.vertical_align);
      continue;
    }
    out.Texts(object.text);
    out.Font(object.font);
    out.Texts(object.tooltip, "tooltip");
  }
}

}  // namespace

bool QDDriverControl::WritesFont() const { return TypeOf(type_).has_font; }

void QDDriverControl::CreateXmlDocument(QDScreenWriter& out, int size) const {
  const ControlType& type = TypeOf(type_);
  const auto control = out.Open(HasOtherElement() ? type.other_element : type.element);
  WriteFirst(out);
  out.Number("size", size);
  out.Flag("enabled", enabled);
  out.Texts(text);
  out.Texts(tooltip, "tooltip");
  if (WritesFont()) out.Font(font);
  if (border) {
    const auto around = out.Open("border");
    out.Number("width", border->width);
    out.Colour("color", border->colour);
  }
  WriteLast(out);
}

QDDriverControlLabel::QDDriverControlLabel(QDText its_text, const STagFont& its_font)
    : QDDriverControl(1) {
  text = std::move(its_text);
  font = its_font;
}

void QDDriverControlLabel::WriteFirst(QDScreenWriter& out) const {
  if (!id.IsEmpty()) out.Text("id", id);
}

void QDDriverControlStatus::WriteLast(QDScreenWriter& out) const {
  for (const auto& row : kStates) {
    const auto state = out.Open("state");
    out.Number("value", row.status);
    out.Texts(TextId(row.text));
    if (!row.is_fault) continue;
    out.Colour("backgroundColor", background_colour);
    out.Colour("textColor", text_colour);
  }
}

QDDriverControlBox::QDDriverControlBox(QDText title, screen::Piece its_layout,
                                       const STagFont& its_font)
    : QDDriverControl(5), layout(std::move(its_layout)) {
  text = std::move(title);
  font = its_font;
}

QDDriverLayoutMetrics::Lengths QDDriverControlBox::FixedSize(QDScreenWriter& out) const {
  QDDriverLayoutMetrics::Lengths size;
  if (layout) size = layout.Get()->FixedSize(out);
  if (!text.IsEmpty()) size.cy += out.Length(screen::kLabelLine, false, true);
  return size;
}

void QDDriverControlBox::WriteLast(QDScreenWriter& out) const {
  if (hidden) out.Flag("hide", true);
  screen::WriteOutermost(out, layout);
}

void QDDriverControlTab::AddTab(screen::Piece layout, int picture, QDText caption) {
  if (layout) tabs.push_back({std::move(layout), picture, std::move(caption), screen::kValueFont});
}

void QDDriverControlTab::WriteLast(QDScreenWriter& out) const {
  out.Number("defaultSheet", 0);
  for (const STagTab& tab : tabs) {
    const auto sheet = out.Open("sheet");
    out.Texts(tab.text);
    if (!tab.text.IsEmpty()) out.Font(tab.font);
    out.Image(tab.picture);
    screen::WriteOutermost(out, tab.layout);
  }
}

bool QDDriverControlCondition::NewCondition(const QDWString& variable, double begin, double end,
                                            Objects objects) {
  if (variable.IsEmpty() || begin > end) return false;
  if (!objects.empty()) conditions_.push_back({variable, begin, end, std::move(objects)});
  return true;
}

void QDDriverControlCondition::WriteLast(QDScreenWriter& out) const {
  for (const STagCondition& one : conditions_) {
    const auto condition = out.Open("condition");
    screen::WriteRange(out, one.variable, one.begin, one.end);
    WriteObjects(out, one.objects);
  }
  if (default_objects.empty()) return;
  const auto condition = out.Open("condition");
  WriteObjects(out, default_objects);
}

namespace screen {

Box HiddenBox(Piece layout, QDText title) {
  Box box(std::move(title), std::move(layout));
  box.hidden = true;
  return box;
}

void WriteRange(QDScreenWriter& out, const QDWString& variable, std::optional<double> begin,
                std::optional<double> end) {
  out.Variable(variable);
  if (begin) out.Real("begin", *begin, 2);
  if (end) out.Real("end", *end, 2);
}

}  // namespace screen
