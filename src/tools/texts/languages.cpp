#include "tools/texts/languages.h"

#include "platform/system/text/text.h"

namespace {

constexpr struct Language {
  int id;
  const char* code;
  const char* name;
} kLanguages[] = {
    {1, "ar", "العربية"},      {2, "bg", "Български"},   {3, "ca", "Català"},
    {4, "zh", "中文"},         {5, "cs", "čeština"},     {6, "da", "Dansk"},
    {7, "de", "Deutsch"},      {8, "el", "Ελληνικά"},    {9, "en", "English"},
    {10, "es", "Español"},     {11, "fi", "suomi"},      {12, "fr", "français"},
    {13, "he", "עברית"},       {14, "hu", "Magyar"},     {15, "is", "Íslenska"},
    {16, "it", "italiano"},    {17, "ja", "日本語"},     {19, "nl", "Nederlands"},
    {20, "no", "Norsk"},       {21, "pl", "Polski"},     {22, "pt", "português"},
    {24, "ro", "Română"},      {25, "ru", "Pyccĸий"},    {26, "hr", "Hrvatski"},
    {27, "sk", "Slovenčina"},  {34, "uk", "Українська"}, {35, "be", "Беларуская"},
    {36, "sl", "Slovenščina"}, {37, "et", "Eesti"},      {38, "lv", "Latviešu"},
    {39, "lt", "Lietuviškai"}, {26, "sr", "Hrvatski"},  // shares its number; the first row of a
                                                        // number is the one it gives
};

const Language* Find(int id) {
  for (const Language& language : kLanguages) {
    if (language.id == (id & 0x3FF)) return &language;
  }
  return nullptr;
}

}  // namespace

const char* Win32LanguageIdToLanguageCode(int id) {
  const Language* language = Find(id);
  return language ? language->code : "??";
}

const char* Win32LanguageIdToLanguageName(int id) {
  const Language* language = Find(id);
  return language ? language->name : "??";
}

int Win32LanguageCodeToLanguageId(const char* code) {
  for (const Language& language : kLanguages) {
    if (CompareNoCase(code, language.code, 2) == 0) return language.id;
  }
  return -1;
}
