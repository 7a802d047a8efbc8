#include "testing/simulated_unit.h"

namespace {

constexpr uint8_t kExceptionBit = 0x80;
enum ExceptionCode : uint8_t { kIllegalFunction = 1, kIllegalAddress = 2, kIllegalValue = 3 };

int Word(const Bytes& bytes, size_t at) { return bytes[at] << 8 | bytes[at + 1]; }
void AddWord(Bytes& bytes, int value) {
  bytes.push_back(static_cast<uint8_t>(value >> 8));
  bytes.push_back(static_cast<uint8_t>(value));
}
Bytes Refuse(const Bytes& request, ExceptionCode code) {
  return {static_cast<uint8_t>(request[0] | kExceptionBit), code};
}

}  // namespace

void SimulatedUnit::Misbehave(Fault fault, int value, int times) {
  std::lock_guard lock(mutex_);
  behaviour_.fault = fault;
  behaviour_.value = value;
  behaviour_.times = times;
  choose_ = nullptr;
}

void SimulatedUnit::Misbehave(std::function<std::pair<Fault, int>()> choose) {
  std::lock_guard lock(mutex_);
  behaviour_.times = -1;
  choose_ = std::move(choose);
}

void SimulatedUnit::SetDelay(int milliseconds) {
  std::lock_guard lock(mutex_);
  behaviour_.delay = milliseconds;
}

int SimulatedUnit::Requests() const {
  std::lock_guard lock(mutex_);
  return requests_;
}

bool SimulatedUnit::WaitForRequests(int count) const {
  std::unique_lock lock(mutex_);
  return asked_.wait_for(lock, std::chrono::seconds(10), [&] { return requests_ >= count; });
}

SimulatedUnit::Behaviour SimulatedUnit::NextRequest() {
  std::lock_guard lock(mutex_);
  ++requests_;
  asked_.notify_all();
  if (choose_) std::tie(behaviour_.fault, behaviour_.value) = choose_();
  if (behaviour_.times == 0) behaviour_.fault = kHealthy;
  if (behaviour_.times > 0) --behaviour_.times;
  return behaviour_;
}

void SimulatedModbusUnit::Set(Table table, int address, int value) {
  std::lock_guard lock(mutex_);
  values_[{table, address}] = value & 0xFFFF;
}

void SimulatedModbusUnit::Set32(Table table, int address, uint32_t value) {
  Set(table, address, static_cast<int>(value >> 16));
  Set(table, address + 1, static_cast<int>(value & 0xFFFF));
}

void SimulatedModbusUnit::Compute(Table table, int first, int count, Source source) {
  std::lock_guard lock(mutex_);
  computed_.push_back({table, first, count, std::move(source)});
}

int SimulatedModbusUnit::Get(Table table, int address) const {
  std::lock_guard lock(mutex_);
  return Read(table, address);
}

int SimulatedModbusUnit::Read(Table table, int address) const {
  for (const Computed& range : computed_) {
    if (range.table == table && address >= range.first && address < range.first + range.count) {
      return range.source(address) & 0xFFFF;
    }
  }
  const auto found = values_.find({table, address});
  return found == values_.end() ? 0 : found->second;
}

void SimulatedModbusUnit::SetFileRecord(int file, int record, const std::vector<uint16_t>& words) {
  std::lock_guard lock(mutex_);
  for (const uint16_t word : words) records_[{file, record++}] = word;
}

Bytes SimulatedModbusUnit::Answer(const Bytes& request) {
  std::lock_guard lock(mutex_);
  const int function = request[0];
  const bool known =
      (function >= 1 && function <= 6) || function == 15 || function == 16 || function == 20;
  if (!known) return Refuse(request, kIllegalFunction);
  if (request.size() < 5) return Refuse(request, kIllegalValue);

  const int first = Word(request, 1);
  const int count = Word(request, 3);
  const bool covers_range = function != 5 && function != 6 && function != 20;
  if (covers_range && first + count > 0x10000) return Refuse(request, kIllegalAddress);
  const Bytes echo(request.begin(), request.begin() + 5);

  switch (function) {
    case kCoils:
    case kInputs: {
      if (count < 1 || count > 2000) return Refuse(request, kIllegalValue);
      Bytes answer(2 + (count + 7) / 8);
      answer[0] = request[0];
      answer[1] = static_cast<uint8_t>(answer.size() - 2);
      for (int i = 0; i < count; ++i) {
        if (Read(Table(function), first + i) != 0) answer[2 + i / 8] |= 1 << i % 8;
      }
      return answer;
    }
    case kHoldingRegisters:
    case kInputRegisters: {
      if (count < 1 || count > 125) return Refuse(request, kIllegalValue);
      Bytes answer{request[0], static_cast<uint8_t>(2 * count)};
      for (int i = 0; i < count; ++i) AddWord(answer, Read(Table(function), first + i));
      return answer;
    }
    case 5:
      if (count != 0 && count != 0xFF00) return Refuse(request, kIllegalValue);
      values_[{kCoils, first}] = count != 0;
      return echo;
    case 6:
      values_[{kHoldingRegisters, first}] = count;
      return echo;
    case 15:
      if (request.size() < 6u + (count + 7) / 8) return Refuse(request, kIllegalValue);
      for (int i = 0; i < count; ++i) {
        values_[{kCoils, first + i}] = request[6 + i / 8] >> i % 8 & 1;
      }
      return echo;
    case 16:
      if (request.size() < 6u + 2 * count) return Refuse(request, kIllegalValue);
      for (int i = 0; i < count; ++i) {
        values_[{kHoldingRegisters, first + i}] = Word(request, 6 + 2 * i);
      }
      return echo;
    default: {  // one sub-request for a file's records
      if (request.size() < 9) return Refuse(request, kIllegalValue);
      const int file = Word(request, 3);
      const int record = Word(request, 5);
      const int words = Word(request, 7);
      if (words > 120) return Refuse(request, kIllegalValue);
      Bytes answer{request[0], static_cast<uint8_t>(2 * words + 2),
                   static_cast<uint8_t>(2 * words + 1), request[2]};
      for (int i = 0; i < words; ++i) {
        const auto found = records_.find({file, record + i});
        if (found == records_.end()) return Refuse(request, kIllegalAddress);
        AddWord(answer, found->second);
      }
      return answer;
    }
  }
}
