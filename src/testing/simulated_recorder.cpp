#include "testing/simulated_recorder.h"

#include <algorithm>
#include <cmath>
#include <ctime>
#include <numeric>

namespace {

constexpr int kDay = 86400;
constexpr int kPeriod = 11120, kCount = 18000, kList = 18001, kDays = 18500, kChosen = 18506;
constexpr int kDayFile = 18512, kEventFiles[] = {18521, 11202};
constexpr int kBeginEventsAnew = 18001, kFirstInputDecimals = 20401;
constexpr int kDateWord = 0x1139;
const std::vector<int> kEventWords = {kDateWord, 0x5000 | 474, 0x5000 | 342};

using Header = std::vector<std::pair<int, int>>;  // words and their values

int SizeOf(int word) {
  constexpr int kSizes[16] = {4, 4, 1, 1, 2, 2, 4, 8, 8};
  return kSizes[word >> 12];
}

void Put(Bytes& bytes, int64_t value, int size) {
  while (size-- > 0) bytes.push_back(static_cast<uint8_t>(value >> 8 * size));
}

// To an even length, with the check byte at its end.
Bytes Sealed(Bytes block) {
  block.resize(block.size() | 1);
  block.push_back(static_cast<uint8_t>(~std::accumulate(block.begin(), block.end(), 0)));
  return block;
}

std::tm DateOf(time_t time) {
  std::tm date{};
  gmtime_r(&time, &date);
  return date;
}

Bytes RecordBytes(const std::vector<int>& words, int64_t time,
                  const std::function<double(int word)>& value) {
  const std::tm date = DateOf(time);
  Bytes bytes;
  for (int word : words) {
    if (word == kDateWord) {
      Put(bytes,
          int64_t{date.tm_year - 100} << 26 | (date.tm_mon + 1) << 22 | date.tm_mday << 17 |
              date.tm_hour << 12 | date.tm_min << 6 | date.tm_sec,
          4);
    } else if (word >> 12 == 8) {  // a whole number and thousandths
      const int64_t thousandths = std::llround(value(word) * 1000);
      Put(bytes, thousandths / 1000 << 32 | thousandths % 1000, 8);
    } else {
      Put(bytes, std::llround(value(word)), SizeOf(word));
    }
  }
  return Sealed(bytes);
}

Bytes HeaderBytes(const Header& header, const std::vector<int>& words) {
  Bytes tail;
  Put(tail, std::ssize(RecordBytes(words, 0, [](int) { return 0; })), 2);
  Put(tail, std::ssize(header), 2);
  for (const auto& [word, value] : header) Put(tail, word, 2);
  Put(tail, std::ssize(words), 2);
  for (int word : words) Put(tail, word, 2);
  for (const auto& [word, value] : header) Put(tail, value, SizeOf(word));

  Bytes bytes = ToBytes("0430000001");
  bytes.resize(18);  // the format's name, and its kind of check
  Put(bytes, ((std::ssize(bytes) + 2 + std::ssize(tail)) | 1) + 1, 2);
  bytes.insert(bytes.end(), tail.begin(), tail.end());
  return Sealed(bytes);
}

}  // namespace

SimulatedRecorder::SimulatedRecorder(int station, Clock clock, int days, Reading reading)
    : SimulatedModbusUnit(station),
      clock_(std::move(clock)),
      days_(days),
      reading_(std::move(reading)) {
  Set(kInputRegisters, kPeriod, 15);
  Record(kDateWord);
}

void SimulatedRecorder::Record(int word) {
  Set(kInputRegisters, kList + Input(kCount), word);
  Set(kInputRegisters, kCount, Input(kCount) + 1);
}

void SimulatedRecorder::AddEvent(int64_t time, int milliseconds, int phase) {
  const Bytes record = RecordBytes(kEventWords, time, [&](int word) {
    return word == kEventWords[1] ? milliseconds : phase << 12;
  });
  const std::lock_guard lock(events_mutex_);
  events_.insert(events_.end(), record.begin(), record.end());
  events_are_offered_ = false;
}

Bytes SimulatedRecorder::Answer(const Bytes& request) {
  if (request.size() < 5) return SimulatedModbusUnit::Answer(request);
  const int function = request[0], first = request[1] << 8 | request[2];
  if (function == kInputRegisters && first == kDays && days != kNone) {
    SetDay(kDays, clock_() + int64_t{days == kFirstIsAhead ? 1000 : -days_} * kDay);
    SetDay(kDays + 3, clock_());
  }
  if (function == kInputRegisters && std::ranges::count(kEventFiles, first)) OfferEvents();
  if (function == 5 && first == kBeginEventsAnew) {
    const std::lock_guard lock(events_mutex_);
    events_.clear();
    events_are_offered_ = false;
  }
  Bytes answer = SimulatedModbusUnit::Answer(request);
  if (function == 16) {
    for (int at = first; at < first + request[4]; ++at) {
      Set(kInputRegisters, at, Get(kHoldingRegisters, at));
    }
    if (first == kChosen) ChooseDay();
  }
  return answer;
}

void SimulatedRecorder::SetDay(int address, int64_t time) {
  const std::tm date = DateOf(time);
  for (int field : {date.tm_mday, date.tm_mon + 1, date.tm_year + 1900}) {
    Set(kInputRegisters, address++, field);
  }
}

void SimulatedRecorder::ChooseDay() {
  std::tm date{};
  date.tm_mday = Input(kChosen);
  date.tm_mon = Input(kChosen + 1) - 1;
  date.tm_year = Input(kChosen + 2) - 1900;
  const int64_t midnight = timegm(&date), end = std::min(midnight + kDay - 1, clock_());
  const int period = 60 * std::max(Input(kPeriod), 1);
  std::vector<int> words;
  for (int i = 0; i < Input(kCount); ++i) words.push_back(Input(kList + i));

  // Tenths of a volt, milliamperes, power factors in thousandths, and the first counter in the
  // scale of its input.
  const Header header = {{0x5000 | 300, 2000},
                         {0x1000 | 310, period},
                         {0x2000 | 320, -1},
                         {0x2000 | 321, -3},
                         {0x2000 | 393, -3},
                         {0x2000 | 495, -3},
                         {0x2000 | 394, -Input(kFirstInputDecimals)}};
  Bytes bytes = HeaderBytes(header, words);
  for (int64_t time = midnight; time <= end; time += period) {
    const Bytes record = RecordBytes(words, time, [&](int word) { return reading_(word, time); });
    bytes.insert(bytes.end(), record.begin(), record.end());
  }
  Offer(100, bytes, kDayFile);
}

void SimulatedRecorder::OfferEvents() {
  const std::lock_guard lock(events_mutex_);
  if (std::exchange(events_are_offered_, true)) return;
  Bytes bytes = HeaderBytes({{0x5000 | 300, 2000}}, kEventWords);
  bytes.insert(bytes.end(), events_.begin(), events_.end());
  for (int address : kEventFiles) Offer(200, bytes, address);
}

void SimulatedRecorder::Offer(int file, const Bytes& bytes, int info_address) {
  constexpr int kWordsOfFile = 10'000;
  const int words = static_cast<int>(bytes.size() / 2);
  for (int i = 0; i < words; ++i) {
    SetFileRecord(file + i / kWordsOfFile, i % kWordsOfFile,
                  {static_cast<uint16_t>(bytes[2 * i] << 8 | bytes[2 * i + 1])});
  }
  Set(kInputRegisters, info_address, file);
  Set32(kInputRegisters, info_address + 1, words);
}
