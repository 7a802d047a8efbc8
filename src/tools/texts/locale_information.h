#pragma once

#include "tools/dates/date_time.h"
#include "tools/string.h"

// How numbers and dates are written for the user, with the names of months and days in the language
// of the user interface. Filled at start-up, and only read from then on.
template <typename String>
struct QDLocaleInformation {
  String thousandSeparator;
  String decimalSeparator;
  String timeSeparator;
  String dateSeparator;
  String monthNames[12];  // January first
  String dayNames[7];     // Sunday first, as DayOfWeek() counts
  int dateOrder = 0;      // short dates: 0 month-day-year, 1 day-month-year, 2 year-month-day
  int longDateOrder = 0;
  int firstDayOfWeek = 2;  // 1 is Sunday, 7 Saturday
  int dayNameLength = 0;   // of the longest name that a day has had

  const String& MonthName(int month) const { return monthNames[month - 1]; }
  const String& DayName(const QDDateTime& time) const { return dayNames[time.DayOfWeek() - 1]; }
  // 1 for the first day of the user's week.
  int WeekPosition(const QDDateTime& time) const {
    return (time.DayOfWeek() - firstDayOfWeek + 7) % 7 + 1;
  }
};

extern QDLocaleInformation<QDWString> localeInformationWide;
extern QDLocaleInformation<QDString> localeInformation;

inline const QDLocaleInformation<QDWString>& LocaleInformationWide() {
  return localeInformationWide;
}

// Fills both records from the user's regional settings, with English names. Once, at start-up.
void SetupLocalize();
// Takes the name of month 1 to 12, or of day 1 (Sunday) to 7, from the language table; the name is
// empty when the table lacks the text.
void SetLocalizeMonthName(int month, unsigned stringId);
void SetLocalizeDayOfWeekName(int day, unsigned stringId);
