#include "xmlsupport/input_controls.h"

#include "xmlsupport/password_form.h"

namespace {

void WriteEntries(QDScreenWriter& out, std::string_view tag,
                  const std::vector<QDDriverControlDependency::Entry>& entries) {
  for (const auto& one : entries) {
    const auto entry = out.Open(tag);
    out.Text("id", one.id);
    out.Text("value", one.value);
    out.Flag("enabled", one.enabled);
  }
}

}  // namespace

void QDDriverControlCheck::WriteLast(QDScreenWriter& out) const {
  if (!id.IsEmpty()) out.Text("id", id);
  out.Aligns(horizontal_align, vertical_align);
  if (state) out.Word("state", *state ? "CHECKED" : "UNCHECKED");
  for (const QDWString& variable : variables) {
    if (multi_check) {
      out.Text("check", variable);
    } else {
      &variable == &variables.front() ? out.Text("id", variable) : out.Variable(variable);
    }
  }
  out.Image(checked, screen::kCenter, screen::kCenter, "checked");
  out.Image(unchecked, screen::kCenter, screen::kCenter, "unchecked");
}

void QDDriverControlRadioButton::WriteLast(QDScreenWriter& out) const {
  out.Text("id", id);
  for (const STagOption& one : options) {
    const auto option = out.Open("option");
    out.Real("value", one.value, 2);
    if (one.selected) out.Flag("selected", true);
    out.Texts(one.text);
    if (!one.text.IsEmpty()) out.Font(one.font);
  }
}

void QDDriverControlComboBox::WriteLast(QDScreenWriter& out) const {
  out.Text("id", id);
  for (const STagOption& one : options) {
    const auto option = out.Open("option");
    if (one.value) out.Real("value", *one.value, 3);
    out.Texts(one.text);
    if (one.selected) out.Flag("selected", true);
    out.Append(one.data.View());
  }
}

void QDDriverControlEdit::SetupNumeric(int its_decimals, double its_minimum, double its_maximum) {
  numeric = true;
  decimals = its_decimals;
  minimum = its_minimum;
  maximum = its_maximum;
}

void QDDriverControlEdit::WriteLast(QDScreenWriter& out) const {
  out.Text("id", id);
  out.Word("type", numeric ? "NUMERIC" : "TEXT");
  if (read_only) out.Flag("readOnly", true);
  if (password) out.Flag("password", true);
  password ? out.Word("value", EncodedPassword(value).View()) : out.Text("value", value);
  if (text_limit > 0) out.Number("limitText", text_limit);
  if (!numeric) return;
  out.Number("decimals", decimals);
  out.Real("maxValue", maximum, 3);
  out.Real("minValue", minimum, 3);
}

void QDDriverControlCfgGroup::WriteLast(QDScreenWriter& out) const {
  out.Text("id", id);
  WriteBounds(out);
  screen::WriteOutermost(out, layout);
}

void QDDriverControlCfgTransformationRelation::WriteBounds(QDScreenWriter& out) const {
  out.Real("firstFormuleMaxValue", first_formula_max, 3);
  out.Real("secondFormuleMaxValue", second_formula_max, 3);
}

void QDDriverControlCfgVarLimit::WriteLast(QDScreenWriter& out) const {
  out.Text("id", id);
  out.Number("type", limits.kinds);
  {
    const auto nominal = out.Open("nominal");
    out.Real("value", limits.nominal, 3);
    out.Real("maxValue", nominal_maximum, 3);
    out.Real("minValue", nominal_minimum, 3);
  }
  if (limits.kinds & screen::kUpperLimits) {
    out.Real("maxWarning", limits.max_warning, 3);
    out.Real("maxDanger", limits.max_danger, 3);
  }
  if (limits.kinds & screen::kLowerLimits) {
    out.Real("minWarning", limits.min_warning, 3);
    out.Real("minDanger", limits.min_danger, 3);
  }
}

void QDDriverControlDependency::CreateXmlDocument(QDScreenWriter& out) const {
  for (const STagDependency& one : dependencies) {
    if (one.from.empty() || one.to.empty()) continue;
    const auto dependency = out.Open("dependency");
    WriteEntries(out, "from", one.from);
    WriteEntries(out, "to", one.to);
  }
}
