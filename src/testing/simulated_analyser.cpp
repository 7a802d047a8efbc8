#include "testing/simulated_analyser.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <numbers>
#include <numeric>

// Written from the analysers' description and sharing nothing with the program's own code, so that
// both cannot be wrong together.

namespace {

constexpr char kAcknowledged[] = "ACK", kRefused[] = "NAK";
constexpr char kSetupName[] = "STD-PROG.SET";
constexpr int kBaseYear = 1992;

std::string Big(int64_t number, int bytes) {
  std::string out;
  while (bytes-- > 0) out += static_cast<char>(number >> 8 * bytes);
  return out;
}

char CheckByte(std::string_view bytes) {
  return static_cast<char>(~std::accumulate(bytes.begin(), bytes.end(), 0u));
}
// Filled up to an even length, which the check byte ends.
std::string Sealed(std::string bytes) {
  if (bytes.size() % 2 == 0) bytes += '\0';
  return bytes + CheckByte(bytes);
}

std::tm Fields(int64_t time) {
  const auto seconds = static_cast<time_t>(time);
  std::tm fields{};
  gmtime_r(&seconds, &fields);
  return fields;
}

int64_t Packed(int64_t time) {
  const std::tm at = Fields(time);
  return int64_t{at.tm_year + 1900 - kBaseYear} << 26 | (at.tm_mon + 1) << 22 | at.tm_mday << 17 |
         at.tm_hour << 12 | at.tm_min << 6 | at.tm_sec;
}

std::string TimeText(int64_t time) {
  const std::tm at = Fields(time);
  char text[80];
  snprintf(text, sizeof text, "%02d/%02d/%02d %02d:%02d:%02d", at.tm_mday, at.tm_mon + 1,
           at.tm_year % 100, at.tm_hour, at.tm_min, at.tm_sec);
  return text;
}

// With a year of two digits or four.
int64_t ReadTime(const std::string& text) {
  std::tm at{};
  sscanf(text.c_str(), "%d/%d/%d %d:%d:%2d", &at.tm_mday, &at.tm_mon, &at.tm_year, &at.tm_hour,
         &at.tm_min, &at.tm_sec);
  at.tm_mon -= 1;
  at.tm_year = at.tm_year % 100 + 100;
  return timegm(&at);
}

std::string Stored(uint16_t word, double number) {
  constexpr int kSizes[] = {4, 4, 1, 1, 2, 2, 4};
  const auto whole = static_cast<int64_t>(number);
  if (word >> 12 < std::ssize(kSizes)) return Big(whole, kSizes[word >> 12]);
  return Big(whole, 4) + Big(std::llround((number - std::trunc(number)) * 1000), 4);
}

}  // namespace

AnalyserFile::AnalyserFile()
    : header_(Sealed("PQ12345678V2.10 STD-PROG.EVE" + Big(0, 2) + Big(kBaseYear, 2))),
      columns_{0x3000} {}

AnalyserFile::AnalyserFile(const std::vector<Variable>& header, std::vector<uint16_t> columns)
    : columns_(std::move(columns)) {
  std::string words = Big(std::ssize(header), 2), values;
  for (const auto& [word, number] : header) {
    words += Big(word, 2);
    values += Stored(word, number);
    if ((word & 0xFFF) == 426) samples_ = static_cast<int>(number);
  }
  words += Big(std::ssize(columns_) + 1, 2) + Big(0x0139, 2);
  for (const uint16_t word : columns_) words += Big(word, 2);

  Add(0, {});
  const auto record_length = std::ssize(std::exchange(records_, {}).front().second);
  const auto with_length = [&](int64_t length) {
    return Sealed("PQ12345678V2.10 " + Big(0, 2) + Big(length, 2) + Big(record_length, 2) + words +
                  values);
  };
  header_ = with_length(std::ssize(with_length(0)));
}

void AnalyserFile::Add(int64_t time, const std::vector<double>& numbers, const std::string& block) {
  size_t used = 0;
  const auto next = [&] { return used < numbers.size() ? numbers[used++] : 0; };
  std::string record = Big(Packed(time), 4);
  for (const uint16_t word : columns_) {
    const bool waveform = word >> 12 == 0xE;
    for (int i = 0; i < (waveform ? samples_ : 1); ++i) {
      record += Stored(waveform ? 0x4000 : word, next());
    }
  }
  records_.emplace_back(time, Sealed(record) + block);
}

std::string AnalyserFile::VoltageBlock(const std::vector<int>& words) {
  std::string block;
  for (const int word : words) block += Big(word, 2);
  return Sealed(block + '\x1E');
}

std::string AnalyserFile::SampleBlock(double before_event, double recorded,
                                      const std::vector<std::vector<int>>& channels) {
  std::string head = Big(std::ssize(channels), 2), samples;
  for (int i = 0; i < std::ssize(channels); ++i) {
    head += Big(i + 1, 2);
    std::string channel;
    for (const int sample : channels[i]) channel += Big(sample, 2);
    samples += Sealed(channel);
  }
  // What it has, and then what it has room for.
  const std::string extent = Big(std::llround(before_event * 10), 2) +
                             Big(std::ssize(channels[0]), 4) + Big(std::llround(recorded * 10), 2);
  return Sealed(head + extent + extent) + samples;
}

std::string AnalyserFile::Image(int64_t from, int64_t to) const {
  std::string image = header_;
  for (const auto& [time, record] : records_) {
    if (time >= from && time <= to) image += record;
  }
  return image;
}

void SimulatedAnalyser::State::SetValue(size_t at, int digits, int64_t number) {
  while (digits-- > 0) values[at++] = "0123456789ABCDEF"[number >> 4 * digits & 15];
}

void SimulatedAnalyser::State::SetSetup(size_t at, int bytes, int64_t number) {
  setup.replace(at, bytes, Big(number, bytes));
  for (const auto& [first, check] : {std::pair(0, 25), {32, 67}, {68, 105}, {106, 153}}) {
    setup[check] = CheckByte(std::string_view(setup).substr(first, check - first));
  }
}

int64_t SimulatedAnalyser::State::SetupField(size_t at, int bytes) const {
  int64_t number = 0;
  for (const char byte : setup.substr(at, bytes)) number = number << 8 | static_cast<uint8_t>(byte);
  return number;
}

int SimulatedAnalyser::State::Count(std::string_view beginning) const {
  return static_cast<int>(std::ranges::count_if(
      commands, [&](const std::string& command) { return command.starts_with(beginning); }));
}

std::string SimulatedAnalyser::UnprogrammedSetup(Model model, int capacity) {
  State state;
  state.setup = "PQ12345678V2.10";
  state.setup.resize(154);
  state.setup.replace(16, 6, "000022").replace(80, 24, "FEEDER 1Main busbar     ");
  const int fields[][3] = {
      {28, 2, capacity}, {32, 4, 1},     {36, 4, 10},  {40, 4, 100}, {44, 4, 5},    {48, 4, 50},
      {52, 4, 5},        {56, 4, 23000}, {60, 2, 500}, {64, 2, 1},   {68, 2, 1100}, {70, 2, 900},
      {72, 2, 100},      {74, 2, 20},    {76, 2, 20},  {78, 2, 20},  {142, 2, 600}};
  for (const auto& [at, bytes, number] : fields) state.SetSetup(at, bytes, number);

  const std::string list = Sealed(std::string(2 * capacity + 2, '\0'));
  std::string file =
      state.setup + list + Sealed(std::string(198, 'x')) + Sealed(Big(900, 2)) + Sealed(Big(0, 1));
  if (model != kKestrom) return file;
  return file + Sealed("y") +
         Sealed(Big(4750, 2) + Big(5150, 2) + Big(2'000'000, 4) + Big(100'000, 4));
}

SimulatedAnalyser::SimulatedAnalyser(Model model, int station) : SimulatedUnit(0) {
  state_.station = station;
  state_.options = model == kJandoral   ? "0311000100"
                   : model == kJandorin ? "0311000000"
                                        : "0311200104";

  // With room for the date alone.
  state_.setup = UnprogrammedSetup(model, 1);
  state_.setup.replace(154, 6, Sealed(Big(1, 2) + Big(0x0139, 2)));
  state_.SetSetup(144, 4, 0x01010101);

  state_.values.assign(475, '0');
  for (int phase = 0; phase < 3; ++phase) {
    state_.SetValue(26 + 8 * phase, 8, 23010 + 10 * phase);
    state_.SetValue(50 + 8 * phase, 8, 10'000 * (phase + 1));
    state_.SetValue(74 + 8 * phase, 8, 2000 * (phase + 1));
    state_.SetValue(146 + 8 * phase, 8, 87);
  }
  const int fields[][3] = {{170, 8, 5000}, {178, 8, 13'800}, {314, 2, -2}, {316, 2, -3},
                           {322, 2, -1},   {324, 2, -1},     {326, 2, -2}, {348, 8, 1'234'567}};
  for (const auto& [at, digits, number] : fields) state_.SetValue(at, digits, number);
}

namespace {

constexpr int kDay = 86400;
constexpr double kRadiansASecond = 2 * std::numbers::pi / kDay, kSwing = 0.6;

// 1 is the mean, of 12 kW; at its highest around noon.
double LoadAt(int64_t time) {
  return 1 - kSwing * std::cos(static_cast<double>(time % kDay) * kRadiansASecond);
}

// Watt hours. The counter begins anew every few years, before it would overflow.
double EnergyAt(int64_t time) {
  constexpr int64_t kLife = int64_t{4000} * kDay;
  const auto seconds = static_cast<double>(time % kLife);
  return (seconds - kSwing * std::sin(seconds * kRadiansASecond) / kRadiansASecond) * 12'000 / 3600;
}

// Hundredths of a volt.
double Voltage(int phase, double load) { return 23200 + 30 * phase - (150 + 20 * phase) * load; }

void ShowMoment(SimulatedAnalyser::State& state, int64_t time) {
  const double load = LoadAt(time) + 0.02 * std::sin(static_cast<double>(time) / 7);
  const auto set = [&](int at, double value) { state.SetValue(at, 8, std::llround(value)); };
  for (int phase = 0; phase < 3; ++phase) {
    const double share = load * (phase + 1);
    set(26 + 8 * phase, Voltage(phase, load));
    set(50 + 8 * phase, 10'000 * share);
    set(74 + 8 * phase, 2000 * share);
    set(98 + 8 * phase, 1130 * share);
  }
  set(178, 13'800 * load);
  set(348, EnergyAt(time));
}

}  // namespace

void SimulatedAnalyser::KeepRecording(int days) {
  constexpr int kPeriod = 600;
  const std::lock_guard lock(state_mutex_);
  AnalyserFile& file = state_.files["STD"] =
      AnalyserFile({{0x5000 + 310, kPeriod}, {0x2000 + 320, -2}, {0x2000 + 321, -3}},
                   {4, 5, 6, 8, 9, 10, 0x8000 + 46});
  const int64_t first = (time(nullptr) - int64_t{days} * kDay) / kPeriod * kPeriod;
  state_.ignores = [this, &file, next = first](const std::string&) mutable {
    for (; next <= time(nullptr); next += kPeriod) {
      const double load = LoadAt(next);
      file.Add(next, {Voltage(0, load), Voltage(1, load), Voltage(2, load), 10'000 * load,
                      20'000 * load, 30'000 * load, EnergyAt(next)});
    }
    ShowMoment(state_, time(nullptr));
    return false;
  };
}

Bytes SimulatedAnalyser::Answer(const Bytes& bytes) {
  const std::lock_guard lock(state_mutex_);
  received_.append(bytes.begin(), bytes.end());
  if (state_.transfer && received_.find("\x18\x18\x18\x18\x18") != received_.npos) {
    state_.transfer.reset();
    ++state_.given_up;
  }
  std::string answer;
  for (;;) {
    received_.erase(0, received_.find_first_of(state_.transfer ? "$*" : "$"));
    if (received_.starts_with('$')) {
      const size_t end = received_.find('\n');
      if (end == received_.npos) break;
      state_.transfer.reset();
      answer += AnswerLine(received_.substr(0, end + 1));
      received_.erase(0, end + 1);
      continue;
    }
    std::optional<std::string> frames;
    if (!received_.empty()) frames = state_.transfer->Take(received_);
    if (!frames) break;
    if (state_.spoil_frames) state_.spoil_frames(*frames);
    answer += *frames;
    if (!state_.transfer->Sends() && state_.transfer->IsWhole()) {
      state_.sent_setup = state_.transfer->File();
    }
  }
  return ToBytes(answer);
}

std::string SimulatedAnalyser::AnswerLine(const std::string& line) {
  constexpr size_t kPassword = 4;
  Bytes frame = ToBytes(line);
  const auto request = kKorvex.Take(frame);
  if (!request || request->station != state_.station || request->body.size() < kPassword) return "";
  const std::string body(request->body.begin(), request->body.end());
  const std::string password = body.substr(0, kPassword), command = body.substr(kPassword);
  state_.commands.push_back(command);
  if (state_.ignores && state_.ignores(command)) return "";

  const bool writes = command.starts_with('W') || command == "AST";
  const std::string& wanted = command == "PAS" ? state_.access_code
                              : writes         ? state_.write_password
                                               : state_.read_password;
  const std::string answer = password != wanted ? kRefused : writes ? Obey(command) : Tell(command);
  frame = kKorvex.Wrap(*request, request->station, ToBytes(answer));
  return {frame.begin(), frame.end()};
}

std::string SimulatedAnalyser::Tell(const std::string& command) {
  constexpr size_t kLetters = 12, kFrom = 15, kTo = 32;  // in commands that name a file
  const int64_t clock = time(nullptr) + state_.clock_ahead;
  if (command == "PAS") {
    std::string answer;
    for (const char character : state_.read_password + state_.write_password) {
      char digits[4];
      snprintf(digits, sizeof digits, " %02X", static_cast<uint8_t>(character));
      answer += digits;
    }
    return answer.substr(1);
  }
  if (command == "TAR") return state_.options;
  if (command == "RCD" || command == "RCA") return state_.captures;
  if (command == "RCL") return TimeText(clock);
  if (command == "RRS") return "01081" + state_.rate + state_.rate;
  if (command == "VPS") {
    state_.SetValue(18, 8, Packed(clock));
    return state_.values.substr(3);
  }
  if (command == std::string("SZC") + kSetupName) return Offer(kSetupName, state_.setup);
  if (command == std::string("RZC") + kSetupName) {
    state_.transfer.emplace();
    return kAcknowledged;
  }
  if (command.starts_with("DIFSTD-PROG.")) return TellSpan(command.substr(kLetters));
  if (!command.starts_with("SZPSTD-PROG.") || command.size() <= kTo) return kRefused;

  const auto file = state_.files.find(command.substr(kLetters, 3));
  if (file == state_.files.end()) return kRefused;
  const std::string image =
      file->second.Image(ReadTime(command.substr(kFrom)), ReadTime(command.substr(kTo)));
  const bool nothing = state_.empty_files && image == file->second.Image(0, 0);
  return Offer("STD-PROG." + file->first, nothing ? "" : image);
}

std::string SimulatedAnalyser::TellSpan(const std::string& letters) const {
  const std::string name = "STD-PROG." + letters;
  const auto file = state_.files.find(letters);
  if (file == state_.files.end() || file->second.IsEmpty()) {
    return name + "00/00/00 00:00:0000/00/00 00:00:00";
  }
  return name + TimeText(file->second.First()) + TimeText(file->second.Last());
}

std::string SimulatedAnalyser::Offer(const std::string& name, std::string file) {
  if (state_.spoil_file) state_.spoil_file(file);
  state_.transfer.emplace(name, std::move(file));
  return kAcknowledged;
}

std::string SimulatedAnalyser::Obey(const std::string& command) {
  const std::string verb = command.substr(0, 3), data = command.substr(verb.size());
  if (verb == "WCL") {
    state_.clock_ahead = ReadTime(data) - time(nullptr);
  } else if (verb == "WCD" || verb == "WCA") {
    if (verb == "WCA") state_.captures = data;
  } else if (verb == "WPS" && data.size() == 8) {
    state_.read_password = data.substr(0, 4);
    state_.write_password = data.substr(4);
  } else if (verb == "WRS" && data.size() == 13) {
    state_.station = atoi(data.substr(0, 2).c_str());
    state_.rate = data.substr(5, 4);
  } else if (verb == "AST" && !state_.sent_setup.empty()) {
    state_.setup = state_.sent_setup;
  } else if (verb != "WUT") {
    return kRefused;
  }
  return kAcknowledged;
}
