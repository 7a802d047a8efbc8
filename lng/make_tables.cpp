// make_tables FROM TO: writes TO/Merdan.<code>.stc for every folder FROM/<code>. What a language
// lacks, it takes from English. Faults are told and left out: the tests refuse them.

#include <filesystem>
#include <fstream>
#include <iostream>

#include "lng/texts.h"

int main(int argc, char** argv) {
  if (argc != 3) {
    std::cerr << "usage: make_tables FROM TO\n";
    return 2;
  }
  const std::filesystem::path from(argv[1]);
  const std::filesystem::path to(argv[2]);
  std::filesystem::create_directories(to);
  const std::map<uint16_t, std::string> english = ReadTexts(from / "en").texts;
  for (const auto& entry : std::filesystem::directory_iterator(from)) {
    if (!entry.is_directory()) continue;
    LanguageTexts language = ReadTexts(entry.path());
    for (const std::string& fault : language.faults) std::cerr << fault << '\n';
    language.texts.insert(english.begin(), english.end());
    const std::string name = "Merdan." + entry.path().filename().string() + ".stc";
    std::ofstream file(to / name, std::ios::binary);
    if (!(file << MakeTable(language.texts)).flush()) {
      std::cerr << "cannot write " << (to / name) << '\n';
      return 1;
    }
  }
}
