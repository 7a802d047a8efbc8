#pragma once

#include "tools/dates/date_time.h"
#include "tools/string.h"
#include "tools/texts/locale_information.h"

// Which parts of a time are written, and how. Reports store these numbers.
enum DatePattern : unsigned {
  kDateFixedWidth = 0x0001,  // zeros before single digits, blanks before short names of days
  kDateShortYear = 0x0002,   // wins over the whole year
  kDateYear = 0x0004,
  kDateMonth = 0x0008,
  kDateMonthName = 0x0010,  // wins over the number
  kDateDay = 0x0020,
  kDateDayName = 0x0040,
  kDateHour = 0x0080,
  kDateMinutes = 0x0100,
  kDateSeconds = 0x0200,
  kDateMilliseconds = 0x0400,
  kDateMicroseconds = 0x0800,
  kDateCompact = 0x1000,  // DDMMYYYYhhmmss, whatever else is asked
};

// `out` becomes the time as people of that locale write it, in the zone in which it is given; empty
// for an invalid time.
QDWString& FormatDateTime(QDWString& out, const QDDateTime& time,
                          const QDLocaleInformation<QDWString>& locale, unsigned pattern);
inline QDWString& FormatDateTime(QDWString& out, const QDDateTime& time, unsigned pattern) {
  return FormatDateTime(out, time, LocaleInformationWide(), pattern);
}
