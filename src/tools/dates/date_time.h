#pragma once

#include <compare>
#include <cstdint>
#include <ctime>

#include "platform/system/time/time.h"

// A signed duration of up to 68 years. Whole seconds are rounded down: minus half a second is -1 s
// and 500000 us.
class QDDateTimeSpan {
 public:
  constexpr QDDateTimeSpan() = default;
  constexpr QDDateTimeSpan(int days, int hours, int minutes, int seconds, int milliseconds,
                           int microseconds) {
    SetDateTimeSpan(days, hours, minutes, seconds, milliseconds, microseconds);
  }
  // Any part may be negative or beyond its usual range.
  constexpr void SetDateTimeSpan(int days, int hours, int minutes, int seconds, int milliseconds,
                                 int microseconds) {
    Set(((days * int64_t{24} + hours) * 60 + minutes) * 60 + seconds,
        milliseconds * int64_t{1000} + microseconds);
  }

  // Whole units, cut off towards zero.
  constexpr int TotalDays() const { return seconds_ / 86400; }
  constexpr int Days() const { return TotalDays(); }
  constexpr int TotalHours() const { return seconds_ / 3600; }
  constexpr int TotalMinutes() const { return seconds_ / 60; }
  // The whole seconds as stored, thus rounded down.
  constexpr int TotalSeconds() const { return seconds_; }
  constexpr int64_t TotalMSeconds() const {
    return seconds_ * int64_t{1000} + microseconds_ / 1000;
  }
  constexpr int64_t TotalUSeconds() const { return seconds_ * int64_t{1000000} + microseconds_; }

  constexpr QDDateTimeSpan operator-() const {
    QDDateTimeSpan negative;
    negative.Set(-int64_t{seconds_}, -int64_t{microseconds_});
    return negative;
  }
  constexpr QDDateTimeSpan Abs() const { return seconds_ >= 0 ? *this : -*this; }

  constexpr auto operator<=>(const QDDateTimeSpan&) const = default;

 private:
  friend class QDDateTime;

  constexpr void Set(int64_t seconds, int64_t microseconds) {
    int64_t whole = microseconds / 1000000;
    if (microseconds % 1000000 < 0) --whole;
    seconds_ = static_cast<int32_t>(seconds + whole);
    microseconds_ = static_cast<int32_t>(microseconds - whole * 1000000);
  }

  int32_t seconds_ = 0;
  int32_t microseconds_ = 0;  // 0 to 999999, added to the seconds
};

// A time stamp: whole seconds since 1999-01-01 00:00:00 and microseconds. It carries no zone:
// whoever holds it says whether it is UTC or local time. It reaches to 2135-02-06, counting every
// fourth year as a leap year, 2100 included. An invalid time sorts after every valid one;
// arithmetic does not look at validity.
class QDDateTime {
 public:
  static constexpr uint32_t kInvalid = 0xFFFFFFFF;
  static constexpr int64_t kEpoch = 915148800;  // 1999-01-01 in seconds since 1970

  constexpr QDDateTime() = default;
  QDDateTime(int year, int month, int day, int hour, int minute, int second, int millisecond,
             int microsecond) {
    SetDateTime(year, month, day, hour, minute, second, millisecond, microsecond);
  }
  explicit QDDateTime(const std::tm& time) { *this = time; }
  explicit QDDateTime(double time) { *this = time; }
  explicit QDDateTime(const COleDateTime& time) { *this = time; }
  // The calendar fields as they stand, without a zone.
  QDDateTime& operator=(const std::tm& time);
  // Seconds since 1970 in UTC, which become local time; a value that would fall before the year
  // 2000 is an OLE date instead.
  QDDateTime& operator=(double time);
  QDDateTime& operator=(const COleDateTime& time);
  static constexpr QDDateTime FromSeconds(uint32_t seconds, int microseconds = 0) {
    QDDateTime time;
    time.seconds_ = seconds;
    time.microseconds_ = microseconds;
    return time;
  }

  constexpr void Invalidate() { seconds_ = kInvalid; }
  constexpr bool Valid() const { return seconds_ != kInvalid; }

  // Invalid when the year is outside 1999 to 2135, the month outside 1 to 12 or the day outside
  // 1 to 31. What exceeds a month, a day, an hour and so on runs on into the next.
  void SetDateTime(int year, int month, int day, int hour, int minute, int second, int millisecond,
                   int microsecond);
  // Midnight of that day.
  void SetDate(int year, int month, int day) { SetDateTime(year, month, day, 0, 0, 0, 0, 0); }
  // That time of day on 1999-01-01.
  void SetTime(int hour, int minute, int second, int millisecond, int microsecond) {
    SetDateTime(1999, 1, 1, hour, minute, second, millisecond, microsecond);
  }

  constexpr uint32_t Seconds() const { return seconds_; }
  int Year() const;
  int Month() const;
  int Day() const;
  constexpr int Hour() const { return seconds_ / 3600 % 24; }
  constexpr int Minute() const { return seconds_ / 60 % 60; }
  constexpr int Second() const { return seconds_ % 60; }
  constexpr int MSecond() const { return microseconds_ / 1000; }
  // The microseconds within the millisecond, and within the second.
  constexpr int USecond() const { return microseconds_ % 1000; }
  constexpr int USecondInS() const { return microseconds_; }
  // 1 is Sunday, 7 Saturday.
  constexpr int DayOfWeek() const { return (seconds_ / 86400 + 5) % 7 + 1; }
  // 1 is Monday, 7 Sunday.
  constexpr int DayOfWeekISO8601() const { return (seconds_ / 86400 + 4) % 7 + 1; }
  int DayOfYear() const;
  // Counts from January 1, whatever weekday it is.
  int WeekOfYear() const { return (DayOfYear() - 1) / 7 + 1; }
  // Weeks begin on Monday; the first holds the year's first Thursday.
  int WeekOfYearISO8601() const;
  int DaysInMonth() const { return DaysInMonth(Month(), Year()); }
  static int DaysInMonth(int month, int year);
  // Splits seconds since 1999 into day, month and whole years since 1999; with `only_year` the day
  // and the month stay as they are.
  static void DateTime2DMY(uint32_t seconds, int& day, int& month, int& years,
                           bool only_year = false);

  constexpr auto operator<=>(const QDDateTime&) const = default;

  constexpr QDDateTime& operator+=(const QDDateTimeSpan& span) {
    seconds_ += static_cast<uint32_t>(span.seconds_);
    microseconds_ += span.microseconds_;
    if (microseconds_ >= 1000000) {
      microseconds_ -= 1000000;
      ++seconds_;
    }
    return *this;
  }
  constexpr QDDateTime& operator-=(const QDDateTimeSpan& span) {
    seconds_ -= static_cast<uint32_t>(span.seconds_);
    microseconds_ -= span.microseconds_;
    if (microseconds_ < 0) {
      microseconds_ += 1000000;
      --seconds_;
    }
    return *this;
  }
  constexpr QDDateTime operator+(const QDDateTimeSpan& span) const {
    return QDDateTime(*this) += span;
  }
  constexpr QDDateTime operator-(const QDDateTimeSpan& span) const {
    return QDDateTime(*this) -= span;
  }
  constexpr QDDateTimeSpan operator-(const QDDateTime& earlier) const {
    QDDateTimeSpan span;
    span.Set(static_cast<int32_t>(seconds_ - earlier.seconds_),
             int64_t{microseconds_} - earlier.microseconds_);
    return span;
  }

  // The present time in UTC and in local time, to the second.
  static QDDateTime UTC();
  static QDDateTime LTC() { return UTC().UTC2LTC(); }
  // UTC to the computer's local time. Microseconds stay.
  QDDateTime UTC2LTC() const;
  // Local time to UTC. The hour that comes twice in autumn is taken as standard time. Milliseconds
  // stay, what is below them is dropped.
  QDDateTime LTC2UTC() const;
  // This local time in seconds since 1970 in UTC, without the microseconds.
  double toDouble() const;
  COleDateTime OleDateTime() const;

  // Moves this UTC time back to the start of the period that holds it. Spans of a day, 7 days, 31
  // days (a month), 91 to 364 days (a quarter) and 365 days or more (a year) begin at local
  // midnight. Others are whole multiples of the span, counted from `origin` if that is not later,
  // else from 1999-01-01. A span of 0 or less changes nothing, and an invalid time stays invalid.
  void AdjustToPeriod(const QDDateTimeSpan& span, const QDDateTime* origin = nullptr);
  // Where the period ends that begins at this UTC time.
  QDDateTime PeriodEnd(const QDDateTimeSpan& span) const;
  // Moves on to the start of the next period, unless a period starts here. The same spans, but in
  // the fields as they are stored, without a change of zone.
  void AdjustToEndPeriod(const QDDateTimeSpan& span);

 private:
  uint32_t seconds_ = kInvalid;
  int32_t microseconds_ = 0;
};
