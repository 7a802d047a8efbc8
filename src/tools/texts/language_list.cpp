#include "tools/texts/language_list.h"

#include <sstream>

#include "platform/system/storage/files.h"
#include "platform/system/text/text.h"

std::wstring LanguageTablePath(std::wstring_view code) {
  return L"..\\lng\\merdan." + std::wstring(code) + L".stc";
}

std::vector<LanguageEntry> InstalledLanguages() {
  std::string list;
  ReadFileBytes(L"..\\lng\\merdan.lng", list);
  std::istringstream words(list);
  std::vector<LanguageEntry> languages;
  for (std::string code, unused, name, id; words >> code >> unused >> name >> id;) {
    if (_waccess(LanguageTablePath(Utf8ToWide(code)).c_str(), 0) != 0) continue;
    languages.push_back({code, name, ReadInt(id.c_str())});
  }
  return languages;
}
