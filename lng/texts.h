#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

// The texts of one language as people write them: every *.txt file of a folder, one line a text.
struct LanguageTexts {
  std::map<uint16_t, std::string> texts;  // by number, in UTF-8
  std::vector<std::string> faults;        // each with its file and line
};
LanguageTexts ReadTexts(const std::string& folder);

// The language table file of these texts, as the program reads it.
std::string MakeTable(const std::map<uint16_t, std::string>& texts);
