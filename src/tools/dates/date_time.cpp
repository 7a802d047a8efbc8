#include "tools/dates/date_time.h"

#include "tools/dates/local_days.h"
#include "tools/dates/machine_clock.h"
#include "tools/texts/locale_information.h"

namespace {

constexpr int kFirstYear = 1999;
constexpr int kSecondsADay = 86400;
constexpr int kMonth = 31 * kSecondsADay;
constexpr int kWeek = 7 * kSecondsADay;
constexpr int kMonthDays[12] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
// The days of a common year before each month.
constexpr int kDaysBefore[12] = {0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334};

// Days since 1999-01-01 of the first day of a year, which is counted from 1999.
constexpr int FirstDayOfYear(int years) { return 365 * years + (years + 2) / 4; }

// The periods that follow the calendar rather than a number of seconds.
enum Period { kSeconds, kDays, kWeeks, kMonths, kQuarters, kYears };

Period PeriodOf(const QDDateTimeSpan& span) {
  const int seconds = span.TotalSeconds();
  if (seconds == kMonth) return kMonths;
  if (seconds == kWeek) return kWeeks;
  const int days = seconds / kSecondsADay;
  if (days >= 365) return kYears;
  if (days >= 91) return kQuarters;
  return days == 1 ? kDays : kSeconds;
}

constexpr int QuarterMonth(int month) { return (month - 1) / 3 * 3 + 1; }

// Midnight at the start of the calendar period that holds the time.
QDDateTime PeriodStart(const QDDateTime& time, Period period) {
  QDDateTime start;
  switch (period) {
    case kMonths:
      start.SetDate(time.Year(), time.Month(), 1);
      break;
    case kQuarters:
      start.SetDate(time.Year(), QuarterMonth(time.Month()), 1);
      break;
    case kYears:
      start.SetDate(time.Year(), 1, 1);
      break;
    default: {
      const uint32_t day = time.Seconds() / kSecondsADay;
      const int back = period == kWeeks ? LocaleInformationWide().WeekPosition(time) - 1 : 0;
      // The week that 1999 begins in starts before all time.
      start = QDDateTime::FromSeconds(day < uint32_t(back) ? 0 : (day - back) * kSecondsADay);
    }
  }
  return start;
}

QDDateTime NextPeriodStart(const QDDateTime& start, Period period) {
  QDDateTime next;
  const int year = start.Year();
  const int month = start.Month() + (period == kMonths ? 1 : period == kQuarters ? 3 : 12);
  if (period == kDays || period == kWeeks) {
    next = start + QDDateTimeSpan(period == kWeeks ? 7 : 1, 0, 0, 0, 0, 0);
  } else if (month > 12) {
    next.SetDate(year + 1, month - 12, 1);
  } else {
    next.SetDate(year, month, 1);
  }
  return next;
}

}  // namespace

QDDateTime& QDDateTime::operator=(const std::tm& time) {
  SetDateTime(time.tm_year + 1900, time.tm_mon + 1, time.tm_mday, time.tm_hour, time.tm_min,
              time.tm_sec, 0, 0);
  return *this;
}

QDDateTime& QDDateTime::operator=(double time) {
  constexpr int64_t kYear2000 = 946684800;
  constexpr double kYear3000 = 32503680000;
  Invalidate();
  if (!(time >= 0 && time < kYear3000)) return *this;
  const int64_t local = UtcToLocalTime(static_cast<int64_t>(time));
  if (local < kYear2000) return *this = COleDateTime(time);
  if (local - kEpoch < kInvalid) *this = FromSeconds(static_cast<uint32_t>(local - kEpoch));
  return *this;
}

QDDateTime& QDDateTime::operator=(const COleDateTime& time) {
  SYSTEMTIME fields;
  if (time.GetStatus() != COleDateTime::valid || !VariantTimeToSystemTime(time, &fields)) {
    Invalidate();
  } else {
    SetDateTime(fields.wYear, fields.wMonth, fields.wDay, fields.wHour, fields.wMinute,
                fields.wSecond, 0, 0);
  }
  return *this;
}

void QDDateTime::SetDateTime(int year, int month, int day, int hour, int minute, int second,
                             int millisecond, int microsecond) {
  Invalidate();
  if (year < kFirstYear || year > 2135 || month < 1 || month > 12 || day < 1 || day > 31) return;
  const int leap_day = month > 2 && year % 4 == 0 ? 1 : 0;
  const int64_t days =
      FirstDayOfYear(year - kFirstYear) + kDaysBefore[month - 1] + leap_day + day - 1;
  QDDateTimeSpan fraction(0, 0, 0, 0, millisecond, microsecond);
  const int64_t seconds =
      ((days * 24 + hour) * 60 + minute) * 60 + second + int64_t{fraction.seconds_};
  if (seconds < 0 || seconds >= kInvalid) return;
  *this = FromSeconds(static_cast<uint32_t>(seconds), fraction.microseconds_);
}

void QDDateTime::DateTime2DMY(uint32_t seconds, int& day, int& month, int& years, bool only_year) {
  int days = static_cast<int>(seconds / kSecondsADay);
  years = days / 365;
  if (days < FirstDayOfYear(years)) --years;
  if (only_year) return;
  days -= FirstDayOfYear(years);
  for (month = 1; days >= DaysInMonth(month, kFirstYear + years); ++month) {
    days -= DaysInMonth(month, kFirstYear + years);
  }
  day = days + 1;
}

int QDDateTime::Year() const {
  int day, month, years;
  DateTime2DMY(seconds_, day, month, years, true);
  return kFirstYear + years;
}

int QDDateTime::Month() const {
  int day, month, years;
  DateTime2DMY(seconds_, day, month, years);
  return month;
}

int QDDateTime::Day() const {
  int day, month, years;
  DateTime2DMY(seconds_, day, month, years);
  return day;
}

int QDDateTime::DayOfYear() const {
  return static_cast<int>(seconds_ / kSecondsADay) - FirstDayOfYear(Year() - kFirstYear) + 1;
}

int QDDateTime::WeekOfYearISO8601() const {
  // The week belongs to the year of its Thursday.
  const int thursday = static_cast<int>(seconds_ / kSecondsADay) + 4 - DayOfWeekISO8601();
  if (thursday < 0) return 53;  // 1999-01-01 to 03 belong to the last week of 1998
  return (FromSeconds(static_cast<uint32_t>(thursday) * kSecondsADay).DayOfYear() - 1) / 7 + 1;
}

int QDDateTime::DaysInMonth(int month, int year) {
  return kMonthDays[month - 1] + (month == 2 && year % 4 == 0 ? 1 : 0);
}

QDDateTime TimeOfClock(std::time_t clock) {
  constexpr int64_t kYear2001 = 978307200;
  const int64_t since_1970 = clock < QDDateTime::kEpoch ? clock + kYear2001 : clock;
  return QDDateTime::FromSeconds(static_cast<uint32_t>(since_1970 - QDDateTime::kEpoch));
}

QDDateTime QDDateTime::UTC() { return TimeOfClock(std::time(nullptr)); }

QDDateTime QDDateTime::UTC2LTC() const {
  const int64_t local = UtcToLocalTime(seconds_ + kEpoch) - kEpoch;
  if (!Valid() || local < 0 || local >= kInvalid) return *this;
  return FromSeconds(static_cast<uint32_t>(local), microseconds_);
}

QDDateTime QDDateTime::LTC2UTC() const {
  const int64_t utc = LocalToUtcTime(seconds_ + kEpoch) - kEpoch;
  if (!Valid() || utc < 0 || utc >= kInvalid) return *this;
  return FromSeconds(static_cast<uint32_t>(utc), microseconds_ / 1000 * 1000);
}

double QDDateTime::toDouble() const {
  return static_cast<double>(LocalToUtcTime(seconds_ + kEpoch));
}

COleDateTime QDDateTime::OleDateTime() const {
  int day, month, years;
  DateTime2DMY(seconds_, day, month, years);
  SYSTEMTIME fields;
  fields.wYear = static_cast<WORD>(kFirstYear + years);
  fields.wMonth = static_cast<WORD>(month);
  fields.wDay = static_cast<WORD>(day);
  fields.wHour = static_cast<WORD>(Hour());
  fields.wMinute = static_cast<WORD>(Minute());
  fields.wSecond = static_cast<WORD>(Second());
  COleDateTime date;
  if (!SystemTimeToVariantTime(&fields, &date.m_dt)) date.SetStatus(COleDateTime::invalid);
  return date;
}

void QDDateTime::AdjustToPeriod(const QDDateTimeSpan& span, const QDDateTime* origin) {
  if (!Valid() || span.TotalSeconds() <= 0) return;
  const Period period = PeriodOf(span);
  if (period != kSeconds) {
    *this = FromDayClock(PeriodStart(UTC2LTC(), period));
    return;
  }
  const uint32_t length = static_cast<uint32_t>(span.TotalSeconds());
  const bool counts = origin && origin->Valid() && origin->seconds_ <= seconds_;
  seconds_ -= (seconds_ - (counts ? origin->seconds_ : 0)) % length;
  microseconds_ = 0;
}

QDDateTime QDDateTime::PeriodEnd(const QDDateTimeSpan& span) const {
  const Period period = PeriodOf(span);
  if (period == kSeconds) return *this + span;
  return FromDayClock(NextPeriodStart(PeriodStart(UTC2LTC(), period), period));
}

void QDDateTime::AdjustToEndPeriod(const QDDateTimeSpan& span) {
  if (!Valid() || span.TotalSeconds() <= 0) return;
  const Period period = PeriodOf(span);
  if (period != kSeconds) {
    const QDDateTime start = PeriodStart(*this, period);
    if (*this != start) *this = NextPeriodStart(start, period);
    return;
  }
  const uint32_t length = static_cast<uint32_t>(span.TotalSeconds());
  if (seconds_ % length != 0) *this = FromSeconds((seconds_ / length + 1) * length);
}
