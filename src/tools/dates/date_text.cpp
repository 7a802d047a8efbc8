#include "tools/dates/date_text.h"

#include <algorithm>
#include <cmath>

#include "tools/format.h"

namespace {

template <typename Ch>
void AppendNumber(QDBasicString<Ch>& out, int value, int digits) {
  int unit = 1;
  while (--digits > 0) unit *= 10;
  for (; unit > 0; unit /= 10) out += static_cast<Ch>('0' + value / unit % 10);
}

template <typename Ch>
bool WriteCompact(QDBasicString<Ch>& out, const QDDateTime& time, bool milliseconds,
                  bool microseconds) {
  out.Empty();
  out.SetGrowPolicy(kGrowBy255);
  if (!time.Valid()) return false;
  int day, month, years;
  QDDateTime::DateTime2DMY(time.Seconds(), day, month, years);
  AppendNumber(out, day, 2);
  AppendNumber(out, month, 2);
  AppendNumber(out, 1999 + years, 4);
  AppendNumber(out, time.Hour(), 2);
  AppendNumber(out, time.Minute(), 2);
  AppendNumber(out, time.Second(), 2);
  const bool micro = time.USecond() > 0 || microseconds;
  if (micro || time.MSecond() > 0 || milliseconds) AppendNumber(out, time.MSecond(), 3);
  if (micro) AppendNumber(out, time.USecond(), 3);
  return true;
}

template <typename Ch>
bool ReadCompact(QDDateTime& time, const Ch* text) {
  time.Invalidate();
  const std::basic_string_view<Ch> digits(text);
  const auto is_digit = [](Ch unit) { return unit >= '0' && unit <= '9'; };
  if (digits.size() != 14 || !std::all_of(digits.begin(), digits.end(), is_digit)) return false;
  const auto number = [&digits](int at, int count) {
    int value = 0;
    for (const Ch digit : digits.substr(at, count)) value = value * 10 + (digit - '0');
    return value;
  };
  const int day = number(0, 2), month = number(2, 2), year = number(4, 4);
  const int hour = number(8, 2), minute = number(10, 2), second = number(12, 2);
  if (month < 1 || month > 12 || day < 1 || day > QDDateTime::DaysInMonth(month, year) ||
      hour > 23 || minute > 59 || second > 59) {
    return false;
  }
  time.SetDateTime(year, month, day, hour, minute, second, 0, 0);
  return time.Valid();
}

}  // namespace

bool DateTime2String(QDWString& out, const QDDateTime& time, bool withMilliseconds,
                     bool withMicroseconds) {
  return WriteCompact(out, time, withMilliseconds, withMicroseconds);
}

bool DateTime2String(QDString& out, const QDDateTime& time, bool withMilliseconds,
                     bool withMicroseconds) {
  return WriteCompact(out, time, withMilliseconds, withMicroseconds);
}

std::string DateText(const QDDateTime& time) {
  QDString text;
  DateTime2String(text, time, false, false);
  return std::string(text.View());
}

bool String2DateTime(QDDateTime& time, const wchar_t* text) { return ReadCompact(time, text); }
bool String2DateTime(QDDateTime& time, const char* text) { return ReadCompact(time, text); }

QDWString DateTime2RFC822(const QDDateTime& time, bool fourDigitYear) {
  static constexpr const wchar_t* kDays[] = {L"Mon", L"Tue", L"Wed", L"Thu",
                                             L"Fri", L"Sat", L"Sun"};
  static constexpr const wchar_t* kMonths[] = {L"Jan", L"Feb", L"Mar", L"Apr", L"May", L"Jun",
                                               L"Jul", L"Aug", L"Sep", L"Oct", L"Nov", L"Dec"};
  return QDFormat(fourDigitYear ? L"%s, %02d %s %04d %02d:%02d:%02d GMT"
                                : L"%s, %02d %s %02d %02d:%02d:%02d GMT",
                  kDays[time.DayOfWeekISO8601() - 1], time.Day(), kMonths[time.Month() - 1],
                  fourDigitYear ? time.Year() : time.Year() % 100, time.Hour(), time.Minute(),
                  time.Second());
}

const QDDateTime& NearestDateTime(const QDDateTime& reference, const QDDateTime& a,
                                  const QDDateTime& b) {
  const auto& [earlier, later] = std::minmax(a, b);
  if (reference <= earlier) return earlier;
  if (reference >= later) return later;
  return later - reference < reference - earlier ? later : earlier;
}

int DaysOfMonth(const QDDateTime& time) {
  const int year = time.Year();
  const bool common_century = year % 100 == 0 && year % 400 != 0;
  return common_century && time.Month() == 2 ? 28 : time.DaysInMonth();
}

double AdjustToSamplePeriod(double time, double period) {
  if (period == 31.0) {
    QDDateTime month;
    month = time;
    month.SetDate(month.Year(), month.Month(), 1);
    return month.toDouble();
  }
  // What a computed time lacks to the next period by rounding alone belongs to that period.
  constexpr double kAlmostOne = 0.999999;
  double whole;
  const double fraction = std::modf(time / period, &whole);
  return period * (fraction > kAlmostOne ? whole + 1 : whole);
}
