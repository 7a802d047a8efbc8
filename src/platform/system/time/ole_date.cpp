#include <chrono>
#include <cmath>

#include "platform/system/time/time.h"

namespace {

using std::chrono::days;
using std::chrono::sys_days;

constexpr int kSecondsADay = 86400;
constexpr sys_days kDayZero{std::chrono::year(1899) / 12 / 30};

}  // namespace

bool VariantTimeToSystemTime(double date, SYSTEMTIME* time) {
  constexpr double kYear100 = -657434;
  constexpr double kYear10000 = 2958466;
  if (!(date > kYear100 - 1 && date < kYear10000)) return false;
  double whole;
  // Before 1899-12-30 too, the fraction counts from midnight onwards.
  const double fraction = std::fabs(std::modf(date, &whole));
  int seconds = static_cast<int>(std::lround(fraction * kSecondsADay));
  sys_days day = kDayZero + days(static_cast<int>(whole));
  if (seconds == kSecondsADay) {
    seconds = 0;
    day += days(1);
  }
  const std::chrono::year_month_day fields(day);
  if (int(fields.year()) < 100 || int(fields.year()) > 9999) return false;
  *time = {};
  time->wYear = static_cast<WORD>(int(fields.year()));
  time->wMonth = static_cast<WORD>(unsigned(fields.month()));
  time->wDay = static_cast<WORD>(unsigned(fields.day()));
  time->wDayOfWeek = static_cast<WORD>(std::chrono::weekday(day).c_encoding());
  time->wHour = static_cast<WORD>(seconds / 3600);
  time->wMinute = static_cast<WORD>(seconds / 60 % 60);
  time->wSecond = static_cast<WORD>(seconds % 60);
  return true;
}

bool SystemTimeToVariantTime(const SYSTEMTIME* time, double* date) {
  const std::chrono::year_month_day day =
      std::chrono::year(time->wYear) / time->wMonth / time->wDay;
  if (!day.ok() || time->wYear < 100 || time->wYear > 9999 || time->wHour > 23 ||
      time->wMinute > 59 || time->wSecond > 59) {
    return false;
  }
  const int whole = (sys_days(day) - kDayZero).count();
  const double fraction =
      (time->wHour * 3600 + time->wMinute * 60 + time->wSecond) / double{kSecondsADay};
  *date = whole < 0 ? whole - fraction : whole + fraction;
  return true;
}
