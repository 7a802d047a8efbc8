#include "testing/simulated_plant.h"

#include <charconv>
#include <cmath>
#include <filesystem>
#include <numbers>
#include <sstream>

#include "platform/system/files.h"

namespace {

using Clock = std::chrono::steady_clock;
using Numbers = std::vector<double>;

template <typename Number>
bool ReadNumber(std::string_view text, Number& number) {
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size();
}

// How a value moves: from its numbers and the seconds since the plant began.
struct Movement {
  const char* word;
  size_t least_numbers;
  double (*value)(const Numbers& numbers, double seconds);
};

const Movement kMovements[] = {
    {"is", 1, [](const Numbers& n, double) { return n[0]; }},
    {"wave", 3,
     [](const Numbers& n, double seconds) {
       const double shift = n.size() > 3 ? n[3] : 0;
       return n[0] + n[1] * std::sin(2 * std::numbers::pi * (seconds - shift) / n[2]);
     }},
    {"count", 2, [](const Numbers& n, double seconds) { return n[0] + n[1] * seconds; }},
    {"steps", 2,
     [](const Numbers& n, double seconds) {
       return n[1 + static_cast<size_t>(seconds / n[0]) % (n.size() - 1)];
     }},
};

struct Table {
  const char* word;
  SimulatedModbusUnit::Table table;
};
constexpr Table kTables[] = {{"coil", SimulatedModbusUnit::kCoils},
                             {"discrete", SimulatedModbusUnit::kInputs},
                             {"holding", SimulatedModbusUnit::kHoldingRegisters},
                             {"input", SimulatedModbusUnit::kInputRegisters}};

template <typename Row, size_t n>
const Row* Find(const Row (&rows)[n], const std::string& word) {
  for (const Row& row : rows) {
    if (row.word == word) return &row;
  }
  return nullptr;
}

}  // namespace

bool SimulatedPlant::Start(std::string_view text, std::string& error) {
  std::istringstream stream{std::string(text)};
  std::string entry;
  for (int number = 1; std::getline(stream, entry); ++number) {
    std::istringstream parts(entry.substr(0, entry.find('#')));
    std::vector<std::string> words;
    for (std::string word; parts >> word;) words.push_back(word);
    if (!words.empty() && !Read(words)) {
      error = "line " + std::to_string(number) + " is not understood: " + entry;
      return false;
    }
  }
  for (Line& line : lines_) {
    if (!Open(line)) {
      error = "cannot open " + line.kind + " " + line.place;
      return false;
    }
  }
  return true;
}

bool SimulatedPlant::Read(const std::vector<std::string>& words) {
  const std::string& kind = words[0];
  if (kind == "tcp" || kind == "udp" || kind == "terminal") {
    if (words.size() != 3 || (words[2] != "modbus-tcp" && words[2] != "modbus-rtu")) return false;
    const SimulatedFraming& framing = words[2] == "modbus-tcp" ? kModbusTcp : kModbusRtu;
    lines_.push_back({kind, words[1], {}, std::make_unique<SimulatedLine>(framing)});
    return true;
  }
  if (lines_.empty()) return false;
  Line& line = lines_.back();
  if (kind != "unit") return !line.units.empty() && ReadValue(words);
  int station = 0;
  if (words.size() != 2 || !ReadNumber(words[1], station)) return false;
  line.units.push_back(std::make_unique<SimulatedModbusUnit>(station));
  line.line->Add(*line.units.back());
  return true;
}

bool SimulatedPlant::ReadValue(const std::vector<std::string>& words) {
  if (words.size() < 4) return false;
  const Table* table = Find(kTables, words[0]);
  const Movement* movement = Find(kMovements, words[2]);
  const size_t star = words[1].find('*');
  int address = 0;
  int registers = 1;
  if (!table || !movement || !ReadNumber(words[1].substr(0, star), address) ||
      (star != std::string::npos && !ReadNumber(words[1].substr(star + 1), registers)) ||
      registers < 1 || registers > 4) {
    return false;
  }
  Numbers numbers(words.size() - 3);
  for (size_t i = 0; i < numbers.size(); ++i) {
    if (!ReadNumber(words[i + 3], numbers[i])) return false;
  }
  if (numbers.size() < movement->least_numbers) return false;

  SimulatedModbusUnit& unit = *lines_.back().units.back();
  if (movement == kMovements && registers == 1) {
    unit.Set(table->table, address, static_cast<int>(numbers[0]));  // which a client may change
    return true;
  }
  const auto begin = Clock::now();
  unit.Compute(table->table, address, registers, [=, value = movement->value](int asked) {
    const double seconds = std::chrono::duration<double>(Clock::now() - begin).count();
    const auto whole = static_cast<int64_t>(std::llround(value(numbers, seconds)));
    return static_cast<int>(whole >> 16 * (registers - 1 - (asked - address)) & 0xFFFF);
  });
  return true;
}

bool SimulatedPlant::Open(Line& line) {
  if (line.kind == "terminal") {
    const std::string folder = RootFolder() + "/serial";
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    return line.line->OpenTerminal(folder + "/" + line.place);
  }
  int port = 0;
  if (!ReadNumber(line.place, port)) return false;
  return line.kind == "tcp" ? line.line->OpenTcp(port) : line.line->OpenUdp(port);
}
