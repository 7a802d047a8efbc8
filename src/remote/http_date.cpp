#include "remote/http_date.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <iterator>

#include "platform/system/text/text.h"

namespace {

constexpr const char* kDays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
constexpr std::string_view kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                        "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
constexpr std::string_view kBetweenFields = " -:";

std::string_view TakeField(std::string_view& rest) {
  rest.remove_prefix(std::min(rest.find_first_not_of(kBetweenFields), rest.size()));
  const std::string_view field = rest.substr(0, rest.find_first_of(kBetweenFields));
  rest.remove_prefix(field.size());
  return field;
}

int TakeNumber(std::string_view& rest) {
  const std::string_view field = TakeField(rest);
  int number = 0;
  std::from_chars(field.data(), field.data() + field.size(), number);
  return number;
}

}  // namespace

std::string HttpDate(const QDDateTime& time) {
  return Format("%s, %d %s %d %d:%d:%d GMT", kDays[time.DayOfWeek() - 1], time.Day(),
                kMonths[time.Month() - 1], time.Year(), time.Hour(), time.Minute(), time.Second());
}

bool ReadHttpDate(std::string_view text, QDDateTime& time) {
  const size_t comma = text.find(',');
  if (comma == text.npos || !text.substr(comma + 1).starts_with(' ')) return false;
  std::string_view rest = text.substr(comma + 1);
  const int day = TakeNumber(rest);
  const auto* month = std::find(std::begin(kMonths), std::end(kMonths), TakeField(rest));
  if (month == std::end(kMonths)) return false;
  const int year = TakeNumber(rest);
  const int hour = TakeNumber(rest);
  const int minute = TakeNumber(rest);
  const int second = TakeNumber(rest);
  if (hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 60) return false;
  time.SetDateTime(year, static_cast<int>(month - kMonths) + 1, day, hour, minute, second, 0, 0);
  return true;
}
