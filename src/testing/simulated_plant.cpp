#include "testing/simulated_plant.h"

#include <charconv>
#include <cmath>
#include <ctime>
#include <filesystem>
#include <numbers>
#include <span>
#include <sstream>

#include "platform/system/storage/files.h"
#include "testing/simulated_recorder.h"

namespace {

using Numbers = std::vector<double>;

template <typename Number, typename... Base>
bool ReadNumber(std::string_view text, Number& number, Base... base) {
  const auto [end, error] =
      std::from_chars(text.data(), text.data() + text.size(), number, base...);
  return error == std::errc() && end == text.data() + text.size();
}

// How a value moves: from its numbers and the seconds that the plant has run.
struct Movement {
  const char* word;
  size_t least_numbers;
  double (*value)(const Numbers& numbers, double seconds);
};

constexpr double kDay = 86400;

// Even spread over the day, and blended.
double OfTheDay(const Numbers& values, double seconds) {
  const double place = seconds / kDay * static_cast<double>(values.size());
  const double before = std::floor(place);
  const auto at = [&](double index) {
    const auto size = static_cast<int64_t>(values.size());
    return values[static_cast<size_t>((static_cast<int64_t>(index) % size + size) % size)];
  };
  return std::lerp(at(before), at(before + 1), place - before);
}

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
       const double step = std::floor(seconds / n[0]);
       const auto count = static_cast<double>(n.size() - 1);
       return n[1 + static_cast<size_t>(step - std::floor(step / count) * count)];
     }},
    {"day", 1, &OfTheDay},
};

// Movements that are added up.
struct MovingValue {
  std::vector<std::pair<const Movement*, Numbers>> parts;

  double At(double seconds) const {
    double sum = 0;
    for (const auto& [movement, numbers] : parts) sum += movement->value(numbers, seconds);
    return sum;
  }
};

int ClockField(double seconds, int field) {
  const auto now = static_cast<time_t>(seconds);
  std::tm date{};
  gmtime_r(&now, &date);
  const int fields[] = {date.tm_mday, date.tm_mon + 1, date.tm_year + 1900,
                        date.tm_hour, date.tm_min,     date.tm_sec};
  return fields[field];
}

struct Table {
  const char* word;
  SimulatedModbusUnit::Table table;
};
constexpr Table kTables[] = {{"coil", SimulatedModbusUnit::kCoils},
                             {"discrete", SimulatedModbusUnit::kInputs},
                             {"holding", SimulatedModbusUnit::kHoldingRegisters},
                             {"input", SimulatedModbusUnit::kInputRegisters}};

struct AnalyserModel {
  const char* word;
  SimulatedAnalyser::Model model;
};
constexpr AnalyserModel kAnalyserModels[] = {{"jandoral", SimulatedAnalyser::kJandoral},
                                             {"jandorin", SimulatedAnalyser::kJandorin},
                                             {"kestrom", SimulatedAnalyser::kKestrom}};

template <typename Row, size_t n>
const Row* Find(const Row (&rows)[n], const std::string& word) {
  for (const Row& row : rows) {
    if (row.word == word) return &row;
  }
  return nullptr;
}

// The movements of a value; none when a word is not understood.
MovingValue ReadMovements(std::span<const std::string> words) {
  MovingValue moving;
  while (!words.empty()) {
    const auto end = std::find(words.begin(), words.end(), "+");
    const Movement* movement = Find(kMovements, words[0]);
    Numbers numbers(static_cast<size_t>(end - words.begin()) - 1);
    for (size_t i = 0; i < numbers.size(); ++i) {
      if (!ReadNumber(words[i + 1], numbers[i])) return {};
    }
    if (!movement || numbers.size() < movement->least_numbers) return {};
    moving.parts.emplace_back(movement, std::move(numbers));
    const bool is_last = end == words.end();
    words = words.subspan(static_cast<size_t>(end - words.begin()) + (is_last ? 0 : 1));
    if (!is_last && words.empty()) return {};
  }
  return moving;
}

}  // namespace

SimulatedPlant::SimulatedPlant(Clock clock) : clock_(std::move(clock)), since_(clock_()) {}

double SimulatedPlant::Now() {
  return std::chrono::duration<double>(std::chrono::system_clock::now().time_since_epoch()).count();
}

bool SimulatedPlant::Start(std::string_view text, std::string& error) {
  if (!Load(text, error)) return false;
  for (Line& line : lines_) {
    if (!Open(line)) {
      error = "cannot open " + line.kind + " " + line.place;
      return false;
    }
  }
  return true;
}

bool SimulatedPlant::Load(std::string_view text, std::string& error) {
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
  return true;
}

Bytes SimulatedPlant::Ask(const std::string& place, Bytes request) const {
  const auto asked = kModbusRtu.Take(request);
  for (const Line& line : lines_) {
    for (const auto& unit : line.units) {
      if (asked && line.place == place && unit->Station() == asked->station) {
        return kModbusRtu.Wrap(*asked, asked->station, unit->Answer(asked->body));
      }
    }
  }
  return {};
}

bool SimulatedPlant::HasUnits(const std::string& place) const {
  return std::ranges::any_of(
      lines_, [&](const Line& line) { return line.place == place && !line.units.empty(); });
}

bool SimulatedPlant::Read(const std::vector<std::string>& words) {
  const std::string& kind = words[0];
  if (kind == "tcp" || kind == "udp" || kind == "terminal") return ReadLine(words);
  if (kind == "since") return words.size() == 2 && ReadNumber(words[1], since_);
  if (lines_.empty()) return false;
  if (lines_.back().car_park) return ReadBusDevice(words);
  if (kind == "unit") return ReadUnit(words);
  if (kind == "analyser") return ReadAnalyser(words);
  return !lines_.back().units.empty() && (kind == "record" ? ReadRecord(words) : ReadValue(words));
}

bool SimulatedPlant::ReadLine(const std::vector<std::string>& words) {
  const struct {
    const char* word;
    const SimulatedFraming& framing;
  } framings[] = {{"modbus-tcp", kModbusTcp},
                  {"modbus-rtu", kModbusRtu},
                  {"quality", kUnframed},
                  {"car-park", kUnframed}};
  const auto* const row = words.size() == 3 ? Find(framings, words[2]) : nullptr;
  if (!row) return false;
  lines_.push_back({words[0], words[1], {}, {}, {}, std::make_unique<SimulatedLine>(row->framing)});
  if (words[2] == "car-park") {
    Line& line = lines_.back();
    line.car_park = std::make_unique<SimulatedParkingBus>();
    line.line->Add(*line.car_park);
  }
  return true;
}

bool SimulatedPlant::ReadBusDevice(const std::vector<std::string>& words) {
  using Bus = SimulatedParkingBus;
  constexpr struct {
    const char* word;
    Bus::Kind kind;
    size_t value_at;  // among the words; 0: it has none
  } kKinds[] = {{"sensor", Bus::kSensor, 2},
                {"display", Bus::kDisplay, 0},
                {"multi-display", Bus::kMultiDisplay, 0},
                {"module", Bus::kModule, 3}};
  const auto* const row = Find(kKinds, words[0]);
  int address = 0;
  if (!row || words.size() < std::max<size_t>(2, row->value_at) || !ReadNumber(words[1], address)) {
    return false;
  }
  Bus& bus = *lines_.back().car_park;
  bus.Add(row->kind, address);
  if (row->value_at == 0) return words.size() == 2;

  const MovingValue value = ReadMovements(std::span(words).subspan(row->value_at));
  const auto now = [this, value] { return std::llround(value.At(clock_() - since_)); };
  size_t channel = 0;
  if (row->kind == Bus::kSensor) {
    bus.AddTraffic([=, &bus] { bus.Sensor(address)->occupied = now() != 0; });
  } else if (ReadNumber(words[2], channel) && channel >= 1 && channel <= 8) {
    bus.AddTraffic(
        [=, &bus] { bus.Module(address)->pulses[channel - 1] = static_cast<uint32_t>(now()); });
  } else {
    return false;
  }
  return !value.parts.empty();
}

bool SimulatedPlant::ReadUnit(const std::vector<std::string>& words) {
  int station = 0, days = 0;
  const bool has_card = words.size() == 4 && words[2] == "card" && ReadNumber(words[3], days);
  if ((words.size() != 2 && !has_card) || !ReadNumber(words[1], station)) return false;
  inputs_.clear();
  recorded_ = std::make_shared<std::map<int, Curve>>();
  const auto now = [this] { return static_cast<int64_t>(clock_()); };
  const auto reading = [this, recorded = recorded_](int word, int64_t time) {
    const auto found = recorded->find(word);
    return found == recorded->end() ? 0 : found->second(static_cast<double>(time) - since_);
  };
  Line& line = lines_.back();
  line.units.push_back(has_card ? std::make_unique<SimulatedRecorder>(station, now, days, reading)
                                : std::make_unique<SimulatedModbusUnit>(station));
  line.line->Add(*line.units.back());
  return true;
}

bool SimulatedPlant::ReadAnalyser(const std::vector<std::string>& words) {
  const AnalyserModel* found = words.size() == 3 ? Find(kAnalyserModels, words[1]) : nullptr;
  Line& line = lines_.back();
  int days = 0;
  if (!found || !ReadNumber(words[2], days) || line.analyser) return false;
  line.analyser = std::make_unique<SimulatedAnalyser>(found->model);
  line.analyser->KeepRecording(days);
  line.line->Add(*line.analyser);
  return true;
}

bool SimulatedPlant::ReadRecord(const std::vector<std::string>& words) {
  auto* recorder = dynamic_cast<SimulatedRecorder*>(lines_.back().units.back().get());
  uint16_t word = 0;
  int input = 0;
  double factor = 0;
  if (!recorder || words.size() != 4 || !ReadNumber(words[1], word, 16) ||
      !ReadNumber(words[2], input) || !inputs_.contains(input) || !ReadNumber(words[3], factor)) {
    return false;
  }
  recorder->Record(word);
  (*recorded_)[word] = [curve = inputs_[input], factor](double at) { return curve(at) * factor; };
  return true;
}

bool SimulatedPlant::ReadValue(const std::vector<std::string>& words) {
  if (words.size() < 3) return false;
  const Table* table = Find(kTables, words[0]);
  const size_t star = words[1].find('*');
  int address = 0;
  int registers = 1;
  if (!table || !ReadNumber(words[1].substr(0, star), address) ||
      (star != std::string::npos && !ReadNumber(words[1].substr(star + 1), registers)) ||
      registers < 1 || registers > 4) {
    return false;
  }
  if (words[2] == "are") return ReadConstants(words, address, registers);
  SimulatedModbusUnit& unit = *lines_.back().units.back();
  if (words[2] == "clock") {
    if (words.size() != 3) return false;
    unit.Compute(table->table, address, 6,
                 [=, this](int asked) { return ClockField(clock_(), asked - address); });
    return true;
  }
  MovingValue value = ReadMovements(std::span(words).subspan(2));
  if (value.parts.empty()) return false;
  if (table->table == SimulatedModbusUnit::kInputRegisters) {
    inputs_[address] = [value](double seconds) { return value.At(seconds); };
  }
  if (words[2] == "is" && value.parts.size() == 1 && registers == 1) {
    // A client may change it.
    unit.Set(table->table, address, static_cast<int>(value.At(0)));
    return true;
  }
  unit.Compute(table->table, address, registers, [=, this, value = std::move(value)](int asked) {
    const auto whole = static_cast<int64_t>(std::llround(value.At(clock_() - since_)));
    return static_cast<int>(whole >> 16 * (registers - 1 - (asked - address)) & 0xFFFF);
  });
  return true;
}

bool SimulatedPlant::ReadConstants(const std::vector<std::string>& words, int address,
                                   int registers) {
  for (const std::string& number : std::span(words).subspan(3)) {
    const std::string place = std::to_string(address) + "*" + std::to_string(registers);
    if (!ReadValue({words[0], place, "is", number})) return false;
    address += registers;
  }
  return words.size() > 3;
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
