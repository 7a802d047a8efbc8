#include "tools/dates/date_format.h"

#include <algorithm>
#include <array>
#include <string>

#include "tools/format.h"

namespace {

using Locale = QDLocaleInformation<QDWString>;

std::wstring Number(int value, unsigned pattern) {
  return Format(pattern & kDateFixedWidth ? L"%02d" : L"%d", value);
}

void Append(std::wstring& text, const wchar_t* separator, const std::wstring& part) {
  if (!text.empty() && !part.empty()) text += separator;
  text += part;
}

std::wstring Year(const QDDateTime& time, unsigned pattern) {
  if (pattern & kDateShortYear) return Number(time.Year() % 100, pattern);
  return pattern & kDateYear ? Format(L"%04d", time.Year()) : L"";
}

std::wstring Month(const QDDateTime& time, const Locale& locale, unsigned pattern) {
  if (pattern & kDateMonthName) return locale.MonthName(time.Month()).Text();
  return pattern & kDateMonth ? Number(time.Month(), pattern) : L"";
}

std::wstring Day(const QDDateTime& time, const Locale& locale, unsigned pattern) {
  std::wstring day;
  if (pattern & kDateDayName) {
    const QDWString& name = locale.DayName(time);
    if (pattern & kDateFixedWidth) {
      day.assign(std::max(locale.dayNameLength - name.GetLength(), 0), L' ');
    }
    day += name.View();
  }
  if (pattern & kDateDay) Append(day, L" ", Number(time.Day(), pattern));
  return day;
}

std::wstring Date(const QDDateTime& time, const Locale& locale, unsigned pattern) {
  const bool is_long = pattern & (kDateDayName | kDateMonthName);
  const int order = is_long ? locale.longDateOrder : locale.dateOrder;
  const std::wstring day = Day(time, locale, pattern);
  const std::wstring month = Month(time, locale, pattern);
  const std::wstring year = Year(time, pattern);
  std::wstring date;
  for (const std::wstring* part : order == 0   ? std::array{&month, &day, &year}
                                  : order == 2 ? std::array{&year, &month, &day}
                                               : std::array{&day, &month, &year}) {
    Append(date, is_long ? L" " : locale.dateSeparator.Text(), *part);
  }
  return date;
}

}  // namespace

QDWString& FormatDateTime(QDWString& out, const QDDateTime& time, const Locale& locale,
                          unsigned pattern) {
  if (!time.Valid()) return out = L"";
  if (pattern & kDateCompact) {
    return out = QDFormat(L"%02d%02d%04d%02d%02d%02d", time.Day(), time.Month(), time.Year(),
                          time.Hour(), time.Minute(), time.Second());
  }
  // A part has its own separator only right behind the one that it belongs to.
  const struct {
    unsigned bit, behind;
    const wchar_t* separator;
    std::wstring text;
  } parts[] = {
      {kDateHour, 0, L" ", Number(time.Hour(), pattern)},
      {kDateMinutes, kDateHour, locale.timeSeparator, Format(L"%02d", time.Minute())},
      {kDateSeconds, kDateMinutes, locale.timeSeparator, Format(L"%02d", time.Second())},
      {kDateMilliseconds, kDateSeconds, L".", Format(L"%03d", time.MSecond())},
      {kDateMicroseconds, kDateSeconds, L".", Format(L"%06d", time.USecondInS())},
  };
  std::wstring text = Date(time, locale, pattern);
  unsigned last = 0;
  for (const auto& part : parts) {
    if (!(pattern & part.bit)) continue;
    Append(text, last == part.behind ? part.separator : L" ", part.text);
    last = part.bit;
  }
  return out.Assign(text);
}
