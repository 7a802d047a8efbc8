#include "tools/texts/locale_information.h"

#include "platform/system/text/locale.h"
#include "platform/system/text/text.h"
#include "tools/texts/string_table.h"

QDLocaleInformation<QDWString> localeInformationWide;
QDLocaleInformation<QDString> localeInformation;

namespace {

constexpr const char* kMonths[] = {"January",   "February", "March",    "April",
                                   "May",       "June",     "July",     "August",
                                   "September", "October",  "November", "December"};
constexpr const char* kDays[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                 "Thursday", "Friday", "Saturday"};

template <typename String>
void SetDayName(QDLocaleInformation<String>& information, int day, const String& name) {
  information.dayNames[day - 1] = name;
  information.dayNameLength = std::max(information.dayNameLength, name.GetLength());
}

// Both records under the same English name.
void SetNames() {
  QDWString wide;
  for (int month = 1; month <= 12; ++month) {
    const QDString name(kMonths[month - 1]);
    wide.AssignWidened(name);
    localeInformation.monthNames[month - 1] = name;
    localeInformationWide.monthNames[month - 1] = wide;
  }
  for (int day = 1; day <= 7; ++day) {
    const QDString name(kDays[day - 1]);
    wide.AssignWidened(name);
    SetDayName(localeInformation, day, name);
    SetDayName(localeInformationWide, day, wide);
  }
}

void SetSeparator(LocaleField field, QDWString QDLocaleInformation<QDWString>::*wide,
                  QDString QDLocaleInformation<QDString>::*narrow) {
  localeInformationWide.*wide = GetLocaleInfoW(field).c_str();
  (localeInformation.*narrow).AssignNarrow(localeInformationWide.*wide);
}

}  // namespace

void SetupLocalize() {
  SetNames();
  using Wide = QDLocaleInformation<QDWString>;
  using Narrow = QDLocaleInformation<QDString>;
  SetSeparator(LOCALE_STHOUSAND, &Wide::thousandSeparator, &Narrow::thousandSeparator);
  SetSeparator(LOCALE_SDECIMAL, &Wide::decimalSeparator, &Narrow::decimalSeparator);
  SetSeparator(LOCALE_STIME, &Wide::timeSeparator, &Narrow::timeSeparator);
  SetSeparator(LOCALE_SDATE, &Wide::dateSeparator, &Narrow::dateSeparator);
  // The system counts from Monday as 0, the program from Sunday as 1.
  const int first_day = ReadInt(GetLocaleInfoW(LOCALE_IFIRSTDAYOFWEEK).c_str());
  localeInformationWide.firstDayOfWeek =
      first_day >= 0 && first_day <= 6 ? (first_day + 1) % 7 + 1 : 2;
  localeInformationWide.dateOrder = ReadInt(GetLocaleInfoW(LOCALE_IDATE).c_str());
  localeInformationWide.longDateOrder = ReadInt(GetLocaleInfoW(LOCALE_ILDATE).c_str());
  localeInformation.firstDayOfWeek = localeInformationWide.firstDayOfWeek;
  localeInformation.dateOrder = localeInformationWide.dateOrder;
  localeInformation.longDateOrder = localeInformationWide.longDateOrder;
}

void SetLocalizeMonthName(int month, unsigned stringId) {
  QDString narrow;
  localeInformationWide.monthNames[month - 1] = QDLoadString(stringId);
  localeInformation.monthNames[month - 1] = QDLoadString(stringId, narrow);
}

void SetLocalizeDayOfWeekName(int day, unsigned stringId) {
  QDString narrow;
  SetDayName(localeInformationWide, day, QDLoadString(stringId));
  SetDayName(localeInformation, day, QDLoadString(stringId, narrow));
}
