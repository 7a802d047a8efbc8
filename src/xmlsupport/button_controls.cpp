#include "xmlsupport/button_controls.h"

namespace {

constexpr std::string_view kPeriods[] = {"AUTO", "FILE", "300",  "600",   "900",
                                         "1200", "1800", "3600", "86400", "2678400"};
constexpr std::string_view kGroupings[] = {"DAY", "WEEK", "MONTH", "3MONTH", "YEAR"};

std::string_view WordOf(std::span<const std::string_view> words, int code) {
  return code >= 0 && code < std::ssize(words) ? words[code] : "";
}

void WriteConditions(QDScreenWriter& out,
                     const std::vector<QDDriverControlForceValues::Condition>& conditions) {
  for (const auto& one : conditions) {
    if (one.variable.IsEmpty()) continue;
    const auto condition = out.Open("condition");
    screen::WriteRange(out, one.variable, one.begin, one.end);
  }
}

}  // namespace

void QDDriverControlForceValues::WriteLast(QDScreenWriter& out) const {
  out.Flag("button", true);
  out.Image(picture);
  for (const STagVariable& one : variables) {
    if (one.name.IsEmpty()) continue;
    const auto variable = out.Open("variable");
    out.Text("id", one.name);
    out.Real("value", one.value, 2);
    out.Word("type", one.direct ? "DIRECT" : "USER");
    WriteConditions(out, one.conditions);
  }
  WriteConditions(out, conditions);
  out.Texts(request_message, "requestMsg");
}

void QDDriverControlShowHistory::WriteRequest(QDScreenWriter& out, std::string_view period) const {
  out.Flag("button", is_button);
  out.Image(picture);
  if (!period.empty()) out.Word("period", period);
  const std::string_view grouping = WordOf(kGroupings, group_by);
  if (!grouping.empty()) out.Word("groupBy", grouping);
  if (!begin.Valid() || !end.Valid() || !(end > begin)) return;
  out.Date("begin", begin);
  out.Date("end", end);
}

void QDDriverControlShowLogger::WriteLast(QDScreenWriter& out) const {
  WriteRequest(out, WordOf(kPeriods, period));
  for (const QDWString& variable : variables) out.Variable(variable);
}

void QDDriverControlShowDeviceEvents::WriteLast(QDScreenWriter& out) const {
  WriteRequest(out, {});
  for (const QDWString& device : devices) out.Text("device", device);
}

void QDDriverControlResetMaxMin::WriteLast(QDScreenWriter& out) const {
  out.Text("device", device);
  out.Image(picture);
}

void QDDriverControlResetMaximeter::WriteFirst(QDScreenWriter& out) const {
  out.Text("id", id);
  out.Text("device", device);
}

void QDDriverControlSetupDialog::WriteLast(QDScreenWriter& out) const {
  out.Image(picture);
  for (const Parameter& one : parameters) {
    const auto parameter = out.Open("parameter");
    out.Text("id", one.name);
    out.Text("value", one.value);
  }
}
