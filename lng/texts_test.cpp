#include "lng/texts.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>

namespace {

const std::filesystem::path kSources = MERIDANE_SOURCES;

std::string ReadAll(const std::filesystem::path& path) {
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

// Every text that the sources name, with a file that does. README.md tells the forms.
std::map<int, std::string> UsedTexts() {
  static const std::regex kForms(
      R"(\bIDS_(\d{5})\b|\b(\d+)_text\b|\b(?:QDLoadString|StringId2String|Text)\((\d+)\b(?!, \w+\)))");
  std::map<int, std::string> used;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(kSources / "src")) {
    const std::string name = entry.path().filename().string();
    const std::string extension = entry.path().extension().string();
    if ((extension != ".cpp" && extension != ".h") || name.ends_with("_test.cpp")) continue;
    std::istringstream lines(ReadAll(entry.path()));
    for (std::string line; std::getline(lines, line);) {
      const std::string code = line.substr(0, line.find("//"));
      for (std::sregex_iterator at(code.begin(), code.end(), kForms), end; at != end; ++at) {
        const std::smatch& match = *at;
        for (size_t form = 1; form < match.size(); ++form) {
          if (match[form].matched) used.emplace(std::stoi(match[form]), entry.path().string());
        }
      }
    }
  }
  return used;
}

// The kinds of the values that a text takes as a format: "sd".
std::string Placeholders(const std::string& text) {
  static const std::regex kPlaceholder(R"(%0?\d*(?:\.\d+)?l?([sduxXfc%]))");
  std::string kinds;
  for (std::sregex_iterator at(text.begin(), text.end(), kPlaceholder), end; at != end; ++at) {
    if ((*at)[1] != "%") kinds += (*at)[1];
  }
  return kinds;
}

TEST(Texts, StandOnceInLinesOfTheRightForm) {
  for (const char* language : {"en", "es"}) {
    for (const std::string& fault : ReadTexts(kSources / "lng" / language).faults) {
      ADD_FAILURE() << fault;
    }
  }
}

TEST(Texts, AreThereForEveryNumberThatTheSourcesUse) {
  const auto english = ReadTexts(kSources / "lng/en").texts;
  for (const auto& [id, file] : UsedTexts()) {
    EXPECT_TRUE(english.contains(static_cast<uint16_t>(id))) << id << " is used in " << file;
  }
}

TEST(Texts, TakeTheSameValuesInEveryLanguage) {
  const auto spanish = ReadTexts(kSources / "lng/es").texts;
  for (const auto& [id, text] : ReadTexts(kSources / "lng/en").texts) {
    const auto other = spanish.find(id);
    if (other == spanish.end()) {
      ADD_FAILURE() << id << " (" << text << ") has no Spanish text";
    } else {
      EXPECT_EQ(Placeholders(text), Placeholders(other->second)) << id;
    }
  }
}

}  // namespace
