#pragma once

#include <string>
#include <string_view>

#include "platform/system/types.h"

// How the user writes numbers and dates: what the user's registry key "Control Panel\International"
// says, else what is usual for the language of the environment, else as in the United States. The
// machine itself may have no locale but "C", though the signs of numbers follow it where it has.

enum LocaleField {
  LOCALE_SDECIMAL = 0x0E,          // separator of decimals
  LOCALE_STHOUSAND = 0x0F,         // separator of digit groups
  LOCALE_SCURRENCY = 0x14,         // symbol of the currency
  LOCALE_SDATE = 0x1D,             // separator of a date's parts
  LOCALE_STIME = 0x1E,             // separator of a time's parts
  LOCALE_IDATE = 0x21,             // short dates: 0 month-day-year, 1 day-month-year, 2 year first
  LOCALE_ILDATE = 0x22,            // the same of long dates
  LOCALE_IFIRSTDAYOFWEEK = 0x100C  // 0 Monday to 6 Sunday
};

// Read anew at each call.
std::wstring GetLocaleInfoW(LocaleField field);

// Text that a program on Windows has stored in the code page of the system's language: that of
// Western Europe, 1252, or of Central or Eastern Europe, Greece or Turkey. Bytes without a
// character become the control character of the same number.
std::wstring SystemAnsiToWide(std::string_view text);

// The language of the system: primary language in the low 10 bits, its variant above them.
WORD GetSystemDefaultLangID();
