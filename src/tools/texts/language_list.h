#pragma once

#include <string>
#include <vector>

// The languages of this installation. The list "..\lng\merdan.lng" has four words for each: its
// code, one that means nothing, its name in code page 1252, and its number.
struct LanguageEntry {
  std::string code;
  std::string name;
  int id;
};

// Those of the list that have a language table, in its order; none without a list.
std::vector<LanguageEntry> InstalledLanguages();
std::wstring LanguageTablePath(std::wstring_view code);
