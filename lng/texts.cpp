#include "lng/texts.h"

#include <charconv>
#include <filesystem>
#include <fstream>
#include <set>

#include "tools/crc16.h"

namespace {

// "\n" and the like; false for a backslash before anything else.
bool Unescape(std::string_view written, std::string& text) {
  for (size_t i = 0; i < written.size(); ++i) {
    if (written[i] != '\\') {
      text += written[i];
      continue;
    }
    const char escaped = ++i < written.size() ? written[i] : '\0';
    const std::string_view kWritten = "nts\\";
    const size_t kind = kWritten.find(escaped);
    if (kind == std::string_view::npos) return false;
    text += "\n\t \\"[kind];
  }
  return true;
}

// "355 Name" into its two parts; false when the line has another form.
bool ReadLine(std::string_view line, uint16_t& id, std::string& text) {
  const char* end = line.data() + line.size();
  const auto [behind, error] = std::from_chars(line.data(), end, id);
  if (error != std::errc() || behind == end || *behind != ' ') return false;
  return Unescape({behind + 1, end}, text) && !text.empty() && text.size() <= 0xFFFF;
}

void AppendBigEndian(std::string& out, size_t value, int bytes) {
  for (int i = bytes - 1; i >= 0; --i) out += static_cast<char>(value >> (8 * i));
}

}  // namespace

LanguageTexts ReadTexts(const std::string& folder) {
  LanguageTexts language;
  std::set<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    if (entry.path().extension() == ".txt") files.insert(entry.path());
  }
  std::map<uint16_t, std::string> places;
  for (const auto& path : files) {
    std::ifstream file(path);
    std::string line;
    for (int number = 1; std::getline(file, line); ++number) {
      if (line.empty() || line[0] == '#') continue;
      const std::string place = path.string() + ":" + std::to_string(number);
      uint16_t id = 0;
      std::string text;
      if (!ReadLine(line, id, text)) {
        language.faults.push_back(place + ": expected a number, a blank and a text");
      } else if (!language.texts.try_emplace(id, text).second) {
        language.faults.push_back(place + ": " + std::to_string(id) + " stands in " + places[id]);
      } else {
        places[id] = place;
      }
    }
  }
  return language;
}

std::string MakeTable(const std::map<uint16_t, std::string>& texts) {
  std::string table;
  AppendBigEndian(table, texts.size(), 2);
  size_t offset = 2 + 8 * texts.size() + 2;
  for (const auto& [id, text] : texts) {
    AppendBigEndian(table, id, 2);
    AppendBigEndian(table, offset, 4);
    AppendBigEndian(table, text.size(), 2);
    offset += text.size();
  }
  QDCRC16 crc;
  crc.Add(table.data(), table.size());
  AppendBigEndian(table, static_cast<size_t>(crc.Value()), 2);
  for (const auto& [id, text] : texts) table += text;
  return table;
}
