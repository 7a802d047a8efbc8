#include "driversupport/devices/gmodbus.h"

#include <cmath>

#include "support/driver_types.h"
#include "support/value.h"

namespace {

// What register contents can be, with a sign or without one.
bool FitsRegisters(double number, int count) {
  const double end = std::ldexp(1.0, 16 * count);
  return std::trunc(number) >= -end / 2 && std::trunc(number) < end;
}

}  // namespace

QDDriverDeviceGMODBUS::QDDriverDeviceGMODBUS() {
  maps_.push_back(std::make_unique<RegisterMap>());
  map_ = maps_.back().get();
}

const wchar_t* QDDriverDeviceGMODBUS::Class() const { return driver_type::kGenericModbus; }

bool QDDriverDeviceGMODBUS::LoadCfg(const XmlNode& node) {
  auto map = std::make_unique<const RegisterMap>(node);
  auto table = NewTable(map->Variables().size());
  int index = kFirst;
  for (const RegisterVariable& variable : map->Variables()) {
    table->Set(index++, variable.Make(variable.IsWritten() && variable.IsSound()));
  }
  {
    CSingleLock lock(&mutex_, TRUE);
    TakeTable(std::move(table));
    map_ = map.get();
    maps_.push_back(std::move(map));
  }
  return QDUserVariablesDevice::LoadCfg(node);
}

const RegisterVariable* QDDriverDeviceGMODBUS::Definition(unsigned index) const {
  const std::vector<RegisterVariable>& variables = map_.load()->Variables();
  return index >= kFirst && index - kFirst < variables.size() ? &variables[index - kFirst]
                                                              : nullptr;
}

bool QDDriverDeviceGMODBUS::isNumeric(unsigned index) const {
  const RegisterVariable* variable = Definition(index);
  return variable && !variable->binary;
}

CounterRange QDDriverDeviceGMODBUS::CounterOf(const UserVariable& user_variable) const {
  const auto& variable = static_cast<const RegisterVariable&>(user_variable);
  return CounterOfBits(16 * variable.count, variable.decimals);
}

std::wstring QDDriverDeviceGMODBUS::HowRead(const UserVariable& variable) const {
  return map_.load()->HowRead(static_cast<const RegisterVariable&>(variable));
}

bool QDDriverDeviceGMODBUS::GetDeviceCfg(CDeviceCfg& cfg, bool) {
  cfg.variables_ = map_.load()->Variables();
  cfg.id_ = Name();
  cfg.valid_ = true;
  return true;
}

bool QDDriverDeviceGMODBUS::SetDeviceCfg(const CDeviceCfg&) {
  version_pending_ = true;
  return true;
}

bool QDDriverDeviceGMODBUS::Start() {
  SetStatus(kStatusStarting);
  starting_ = true;
  return true;
}

void QDDriverDeviceGMODBUS::DoOneHzCall(const QDDateTime& now) {
  if (!starting_) QDUserVariablesDevice::DoOneHzCall(now);
}

int QDDriverDeviceGMODBUS::Work(QDDriverConnection& connection) {
  if (starting_.exchange(false)) QDDriverDevice::Start();
  if (const std::optional<int> answer = PrepareWork(connection)) return *answer;
  // A silent one is told or asked one thing a pass: its line waits for each, and longer for another
  // than for the same again. One that leaves a read unanswered may still be told something.
  constexpr int kPasses = 10;
  if (Answers()) passes_to_ask_ = 0;
  if (passes_to_ask_ > 0) {
    --passes_to_ask_;
  } else if (!WriteForcedValues(connection)) {
    passes_to_ask_ = kPasses;
    return CountFailure();
  }
  return ReadBlock(connection);
}

bool QDDriverDeviceGMODBUS::ReadVersion(QDDriverConnection& connection, bool probe) {
  ModbusStation station(connection, StNum());
  return probe ? LearnedMap::IsThere(station, *map_) : learned_.Identify(station, *map_);
}

int QDDriverDeviceGMODBUS::ReadBlock(QDDriverConnection& connection) {
  const RegisterMap* const map = map_;
  if (map->Blocks().empty()) return kTurnOver;
  ModbusStation station(connection, StNum());
  if (!learned_.IsOf(*map)) step_ = 0;
  if (step_ == 0) {
    learned_.BeginPass(station, *map);
    says_nothing_ = 0;
    says_something_ = false;
  }
  const LearnedMap::Answer answer = learned_.Read(station, step_);
  if (answer == LearnedMap::kSilent) return CountFailure();
  if (!is_off_) silence_.NoteValues();
  if (answer == LearnedMap::kLearned) return kCallAgain;
  {
    CSingleLock lock(&mutex_, TRUE);
    // The map was replaced while the reply was awaited.
    if (map != map_) return kCallAgain;
    const LearnedMap::Block& block = learned_.Blocks()[step_];
    const bool was_read = answer == LearnedMap::kRead,
               has_registers = was_read && block.function != kReadCoils,
               says_nothing = has_registers && station.SaysNothing(),
               has_no_counts = has_registers && station.SaysNothing(0),
               sets_all_bits = has_no_counts && station.Register(block.start) == 0xFFFF;
    if (sets_all_bits) says_nothing_ += block.count;
    says_something_ |= has_registers && !sets_all_bits;
    // Coils come last: all registers have been read by then.
    is_off_ =
        !says_something_ &&
        (block.function == kReadCoils ? says_nothing_ > ModbusStation::kFewRegisters : is_off_);
    for (int place : block.variables) {
      // As with one that is silent, they keep their states until it counts as lost.
      if (is_off_ && block.function == kReadCoils) break;
      CVariable& variable = *Variable(static_cast<int>(kFirst) + place);
      const RegisterVariable& definition = map->Variables()[place];
      // What is the lowest number of two registers may be a power of -0, or the states of two.
      const bool is_whole = definition.count > 1 && !definition.ieee754,
                 is_none = is_off_ || (says_nothing && (sets_all_bits || is_whole)) ||
                           (has_no_counts && definition.incremental);
      // A few registers may be states that are all on, but no counter gets there.
      if (sets_all_bits && definition.count > 1 && definition.incremental)
        says_nothing_ += ModbusStation::kFewRegisters;
      const double value = was_read && !is_none ? map->Decode(definition, station) : NAN;
      // Instruments say "no number" when they have no reading.
      std::isfinite(value) ? variable.SetValue(value) : variable.invalidateInstantaneousValue();
    }
  }
  if (static_cast<size_t>(++step_) < learned_.Blocks().size()) return kCallAgain;
  is_off_ = says_nothing_ > ModbusStation::kFewRegisters && !says_something_;
  if (is_off_) {
    step_ = 0;
    return CountFailure();
  }
  silence_.NoteValues();
  CompleteCycle();
  SetStatus(kStatusCommunicating);
  return kTurnOver;
}

std::optional<double> QDDriverDeviceGMODBUS::RawNumber(unsigned index, double shown) const {
  const RegisterVariable& variable = *Definition(index);
  if (variable.binary) return shown;
  const std::vector<uint16_t> registers = map_.load()->Encode(variable, shown);
  if (registers.empty()) return {};
  uint64_t bits = 0;
  for (const uint16_t word : registers) bits = bits << 16 | word;
  const int unused = 64 - 16 * variable.count;
  const int64_t number = variable.has_sign ? static_cast<int64_t>(bits << unused) >> unused
                                           : static_cast<int64_t>(bits);
  // Some contents of four registers are no number that a user could enter.
  constexpr int64_t kExact = int64_t{1} << std::numeric_limits<double>::digits;
  return number > -kExact && number < kExact ? std::optional<double>(number) : std::nullopt;
}

bool QDDriverDeviceGMODBUS::VariableValueInfo(unsigned index, tagSVariableValueInfo& info) {
  if (!QDUserVariablesDevice::VariableValueInfo(index, info)) return false;
  if (!info.forcing || !(info.flags & kFlagForcible)) return true;
  const RegisterVariable& variable = *Definition(index);
  std::tie(info.minimum, info.maximum) = variable.ForcedRange(IsForcedAsShown());
  if (!IsForcedAsShown()) {
    info.user_decimals = 0;
  } else if (QDValue value; ReadValue(index, value)) {
    info.user_decimals = map_.load()->ExactDecimals(variable, value.Numeric(), info.user_decimals);
  }
  return true;
}

bool QDDriverDeviceGMODBUS::SetValue(unsigned index, const QDValue& value) {
  const RegisterVariable* const variable = Definition(index);
  const bool fits = !variable || variable->binary || IsForcedAsShown() ||
                    FitsRegisters(value.Numeric(), variable->count);
  return fits && QDUserVariablesDevice::SetValue(index, value);
}

// False when it is silent still.
bool QDDriverDeviceGMODBUS::WriteForcedValues(QDDriverConnection& connection) {
  if (!ForcePending()) return true;
  CSingleLock lock(&mutex_, TRUE);
  const RegisterMap* const map = map_;
  const auto taken = TakeForcedValues();
  lock.Unlock();
  ModbusStation station(connection, StNum());
  bool is_silent = false;
  for (const ForcedValue& forced : taken) {
    const bool written =
        !is_silent && Write(station, *map, map->Variables()[forced.index - kFirst], forced.value);
    is_silent = !written && !station.Lacks() && !Answers();
    lock.Lock();
    // The index means another variable in another map.
    if (map == map_) written ? NoteForced(forced.index) : NotForced(forced, station.Lacks());
    lock.Unlock();
  }
  return !is_silent;
}

bool QDDriverDeviceGMODBUS::Write(ModbusStation& station, const RegisterMap& map,
                                  const RegisterVariable& variable, double value) {
  if (variable.binary) return station.WriteCoil(variable.address, value > 0);
  std::vector<uint16_t> registers;
  if (IsForcedAsShown()) {
    registers = map.Encode(variable, value);
    return registers.empty() || station.WriteRegisters(variable.address, registers);
  }
  // The registers as they are, the high word first: what the instrument's manual says.
  if (!FitsRegisters(value, variable.count)) return true;  // it was meant for another map
  const auto number = value < 0 ? static_cast<int64_t>(value) : static_cast<uint64_t>(value);
  for (int shift = 16 * (variable.count - 1); shift >= 0; shift -= 16) {
    registers.push_back(static_cast<uint16_t>(number >> shift));
  }
  return station.WriteRegisters(variable.address, registers);
}
