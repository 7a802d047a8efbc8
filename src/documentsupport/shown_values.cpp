#include "documentsupport/shown_values.h"

#include <charconv>

#include "driversupport/variable_names.h"
#include "tools/numbers.h"

ShownUnit::ShownUnit(const tagSVariableInfo& info)
    : is_larger_(info.user_unit_factor > info.units_factor),
      power_(std::pow(10.0, std::abs(info.units_factor - info.user_unit_factor))),
      decimals_(info.user_decimals) {}

double ShownUnit::Rounded(double stored) const { return FormatNumber(Scaled(stored), decimals_); }

std::string UnitText(int measure_units, int power) {
  QDWString text;
  QDDriver::MeasureUnitsText(text, measure_units, power);
  return WideToUtf8(text.View());
}

void AppendReal(std::string& out, double value) {
  constexpr int64_t kMillion = 1'000'000;
  // Below 1e15 the product is wrong by an eighth at most, which leaves no doubt about these.
  const double millionths = std::fabs(value) * kMillion;
  // NOLINTNEXTLINE(bugprone-incorrect-roundings): the next line turns away what is near a half.
  const int64_t whole = millionths < 1e15 ? static_cast<int64_t>(millionths + 0.5) : -1;
  if (whole < 0 || std::fabs(millionths - whole) > 0.25) return AppendFormat(out, "%f", value);
  char text[24] = "-";
  char* point = std::to_chars(text + 1, std::end(text), whole / kMillion).ptr;
  char* end = std::to_chars(point, std::end(text), kMillion + whole % kMillion).ptr;
  *point = '.';  // over the leading 1
  out.append(std::signbit(value) ? text : text + 1, end);
}

bool DescribeVariable(const QDWString& name, tagSVariableInfo& info) {
  QDWString filter, parameter, device, code;
  SplitFilterDriverVariable(name, filter, parameter, device, code);
  QDDriverVariable variable(JoinDriverVariable(device, code));
  return variable.Lock() && variable.Info(info);
}

std::vector<std::string> FilterNote(const QDWString& name) {
  QDWString filter, parameter, device, code;
  SplitFilterDriverVariable(name, filter, parameter, device, code);
  if (filter.IsEmpty() && parameter.IsEmpty()) return {};
  std::vector<std::string> pieces{" ["};
  if (const std::wstring_view file = filter.View(); !file.empty()) {
    pieces.push_back(WideToUtf8(file.substr(0, file.rfind(L'.'))) + ":");
  }
  if (!parameter.IsEmpty()) pieces.push_back(WideToUtf8(parameter.View()));
  pieces.emplace_back("]");
  return pieces;
}
