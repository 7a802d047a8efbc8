#include "platform/system/text/locale.h"

#include <iconv.h>
#include <langinfo.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "platform/system/storage/registry.h"
#include "platform/system/text/text.h"

namespace {

struct Customs {
  const char* language;  // as LANG begins; the longer names stand first
  WORD id;
  const wchar_t* decimal;
  const wchar_t* thousand;
  const wchar_t* date;
  int date_order;
  int first_day;
  const wchar_t* currency;
};

constexpr int kMonthFirst = 0, kDayFirst = 1, kYearFirst = 2;
constexpr int kMonday = 0, kSunday = 6;

// The last row is for every other language, and for none.
constexpr Customs kCustoms[] = {
    {"en_GB", 0x0809, L".", L",", L"/", kDayFirst, kMonday, L"\u00A3"},
    {"en_IE", 0x1809, L".", L",", L"/", kDayFirst, kMonday, L"\u20AC"},
    {"es_MX", 0x080A, L".", L",", L"/", kDayFirst, kSunday, L"$"},
    {"pt_BR", 0x0416, L",", L".", L"/", kDayFirst, kSunday, L"R$"},
    {"es", 0x0C0A, L",", L".", L"/", kDayFirst, kMonday, L"\u20AC"},
    {"ca", 0x0403, L",", L".", L"/", kDayFirst, kMonday, L"\u20AC"},
    {"eu", 0x042D, L",", L".", L"/", kYearFirst, kMonday, L"\u20AC"},
    {"gl", 0x0456, L",", L".", L"/", kDayFirst, kMonday, L"\u20AC"},
    {"fr", 0x040C, L",", L"\u00A0", L"/", kDayFirst, kMonday, L"\u20AC"},
    {"de", 0x0407, L",", L".", L".", kDayFirst, kMonday, L"\u20AC"},
    {"it", 0x0410, L",", L".", L"/", kDayFirst, kMonday, L"\u20AC"},
    {"pt", 0x0816, L",", L".", L"-", kDayFirst, kMonday, L"\u20AC"},
    {"nl", 0x0413, L",", L".", L"-", kDayFirst, kMonday, L"\u20AC"},
    {"pl", 0x0415, L",", L"\u00A0", L"-", kYearFirst, kMonday, L"z\u0142"},
    {"cs", 0x0405, L",", L"\u00A0", L".", kDayFirst, kMonday, L"K\u010D"},
    {"hu", 0x040E, L",", L"\u00A0", L".", kYearFirst, kMonday, L"Ft"},
    {"ro", 0x0418, L",", L".", L".", kDayFirst, kMonday, L"lei"},
    {"tr", 0x041F, L",", L".", L".", kDayFirst, kMonday, L"\u20BA"},
    {"ru", 0x0419, L",", L"\u00A0", L".", kDayFirst, kMonday, L"\u20BD"},
    {"sv", 0x041D, L",", L"\u00A0", L"-", kYearFirst, kMonday, L"kr"},
    {"en_US", 0x0409, L".", L",", L"/", kMonthFirst, kSunday, L"$"},
    {"", 0x0409, L".", L",", L"/", kDayFirst, kMonday, L"$"},
};

// The language of a category of the environment, the way the C library chooses it.
const char* LanguageOf(const char* category) {
  for (const char* name : {"LC_ALL", category, "LANG"}) {
    if (const char* value = std::getenv(name); value && *value) return value;
  }
  return "";
}

const Customs& CustomsOf(const char* category) {
  const char* const language = LanguageOf(category);
  const Customs* customs = kCustoms;
  while (std::strncmp(language, customs->language, std::strlen(customs->language)) != 0) ++customs;
  return *customs;
}

// What Windows used in other languages than those of Western Europe.
constexpr struct {
  std::string_view languages;
  const char* name;
} kCodePages[] = {{"bs cs hr hu pl ro sk sl sq", "CP1250"},
                  {"be bg kk mk ru sr uk", "CP1251"},
                  {"el", "CP1253"},
                  {"az tr", "CP1254"},
                  {"et lt lv", "CP1257"}};

struct NumberSigns {
  std::wstring decimal, thousand;
};

// As the machine's own programs write numbers. The table serves where the environment's language is
// not installed.
NumberSigns NumberSignsOfUser() {
  const locale_t locale = newlocale(LC_NUMERIC_MASK, "", nullptr);
  if (!locale) return {CustomsOf("LC_NUMERIC").decimal, CustomsOf("LC_NUMERIC").thousand};
  const auto sign = [locale](nl_item item) {  // a character in place of the pointer
    return static_cast<wchar_t>(reinterpret_cast<uintptr_t>(nl_langinfo_l(item, locale)));
  };
  const wchar_t decimal = sign(_NL_NUMERIC_DECIMAL_POINT_WC);
  wchar_t thousand = sign(_NL_NUMERIC_THOUSANDS_SEP_WC);
  freelocale(locale);
  // Some languages have none, as has "C".
  if (!thousand) thousand = decimal == L'.' ? L',' : L'.';
  return {{decimal}, {thousand}};
}

// What is usual for the environment's language.
std::wstring UsualInfo(LocaleField field) {
  switch (field) {
    case LOCALE_SDECIMAL:
      return NumberSignsOfUser().decimal;
    case LOCALE_STHOUSAND:
      return NumberSignsOfUser().thousand;
    case LOCALE_SCURRENCY:
      return CustomsOf("LC_MONETARY").currency;
    case LOCALE_SDATE:
      return CustomsOf("LC_TIME").date;
    case LOCALE_STIME:
      return L":";
    case LOCALE_IDATE:
    case LOCALE_ILDATE:
      return Format(L"%d", CustomsOf("LC_TIME").date_order);
    case LOCALE_IFIRSTDAYOFWEEK:
      return Format(L"%d", CustomsOf("LC_TIME").first_day);
  }
  return {};
}

const wchar_t* RegistryName(LocaleField field) {
  switch (field) {
    case LOCALE_SDECIMAL:
      return L"sDecimal";
    case LOCALE_STHOUSAND:
      return L"sThousand";
    case LOCALE_SCURRENCY:
      return L"sCurrency";
    case LOCALE_SDATE:
      return L"sDate";
    case LOCALE_STIME:
      return L"sTime";
    case LOCALE_IDATE:
      return L"iDate";
    case LOCALE_ILDATE:
      return L"iLDate";
    case LOCALE_IFIRSTDAYOFWEEK:
      return L"iFirstDayOfWeek";
  }
  return L"";
}

}  // namespace

std::wstring GetLocaleInfoW(LocaleField field) {
  constexpr size_t kLongestText = 127;
  const RegistryKey international(HKEY_CURRENT_USER, L"Control Panel\\International");
  const auto chosen = international.ReadString(RegistryName(field), kLongestText);
  return chosen ? *chosen : UsualInfo(field);
}

std::wstring SystemAnsiToWide(std::string_view text) {
  std::wstring wide = AnsiToWide(text);  // a unit a byte
  const std::string language = std::string(LanguageOf("LC_CTYPE")).substr(0, 2);
  const auto page = std::ranges::find_if(kCodePages, [&](const auto& one) {
    return language.size() == 2 && one.languages.find(language) != std::string_view::npos;
  });
  if (page == std::end(kCodePages)) return wide;
  const iconv_t converter = iconv_open("UTF-16LE", page->name);
  if (converter == reinterpret_cast<iconv_t>(-1)) return wide;
  for (size_t i = 0; i < text.size(); ++i) {
    char byte = text[i], unit[2];
    char *from = &byte, *to = unit;
    size_t from_left = sizeof(byte), to_left = sizeof(unit);
    iconv(converter, &from, &from_left, &to, &to_left);
    if (to_left == 0) wide[i] = static_cast<uint8_t>(unit[0]) | static_cast<uint8_t>(unit[1]) << 8;
  }
  iconv_close(converter);
  return wide;
}

WORD GetSystemDefaultLangID() { return CustomsOf("LC_MESSAGES").id; }
