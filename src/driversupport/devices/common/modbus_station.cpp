#include "driversupport/devices/common/modbus_station.h"

#include <vector>

#include "driversupport/connections/driver_connection.h"
#include "driversupport/counters/counter_readings.h"

bool ModbusStation::Exchange() {
  connection_.DoTransaction(reply_, true);
  return reply_.State() == QDDeviceTransaction::kComplete;
}

bool ModbusStation::ReadRegisters(int start, int count, int function) {
  start_ = start;
  count_ = count;
  reply_.ReadRegisters(station_, start, count, function);
  return Exchange();
}

bool ModbusStation::SaysNothing(int few) const {
  if (count_ <= few) return false;
  for (int i = 2; i < count_; ++i) {
    if (Register(start_ + i) != Register(start_ + i % 2)) return false;
  }
  // A single register has all bits set.
  return count_ == 1 ? Register(start_) == 0xFFFF : IsNoReading(Pair(start_), 32);
}

bool ModbusStation::ReadToWriteBack(int start, int count, int function, int pace) {
  const bool coils = function == kReadCoils;
  return ReadAlikeTwice([&]() -> std::optional<std::vector<uint8_t>> {
    if (pace > 0) Pause(pace);
    if (!(coils ? ReadCoils(start, count) : ReadRegisters(start, count, function))) {
      return std::nullopt;
    }
    std::vector<uint8_t> bytes;
    for (int i = 0; i < (coils ? (count + 7) / 8 : 2 * count); ++i) bytes.push_back(Byte(i));
    return bytes;
  });
}

bool ModbusStation::ReadCoils(int start, int count) {
  start_ = start;
  count_ = count;
  reply_.ReadCoils(station_, start, count);
  return Exchange();
}

bool ModbusStation::WriteRegisters(int start, std::span<const uint16_t> values) {
  std::vector<BYTE> bytes;
  for (uint16_t value : values) {
    bytes.push_back(static_cast<BYTE>(value >> 8));
    bytes.push_back(static_cast<BYTE>(value));
  }
  reply_.WriteRegisters(station_, start, static_cast<int>(values.size()), bytes.data(), 16);
  return Exchange();
}

bool ModbusStation::WriteRegister(int address, uint16_t value) {
  reply_.WriteSingleRegister(station_, address, value, 6);
  return Exchange();
}

bool ModbusStation::WriteCoil(int address, bool on, int function) {
  if (function == 15) {
    const BYTE one_coil[] = {0, 1, 1, on};  // how many, in how many bytes, and its state
    reply_.WriteRegisters(station_, address, 2, one_coil, function);
  } else {
    reply_.WriteCoil(station_, address, on, function);
  }
  return Exchange();
}

bool ModbusStation::ApplySettings() {
  constexpr int kTries = 3, kApply = 2000, kPatience = 500;
  constexpr int kIllegalValue = 3, kDeviceFailure = 4, kDeviceBusy = 6;
  int refusals = 0;
  for (int i = 0; i < kTries; ++i) {
    if (WriteCoil(kApply)) return true;
    const int code = reply_.ExceptionCode();
    if (code != kIllegalValue && code != kDeviceFailure && code != kDeviceBusy) continue;
    ++refusals;
    Pause(kPatience);  // it may still be storing them
  }
  return refusals < kTries;
}

bool ModbusStation::ReadFileRecord(int file, int record, int words, std::string& bytes) {
  constexpr int kBeforeData = 2;  // the length of the record's reply, and its kind
  start_ = record;
  count_ = 0;
  reply_.ReadFileRecord(station_, file, record, words);
  if (!Exchange()) return false;
  for (int i = 0; i < 2 * words; ++i) bytes += static_cast<char>(Byte(kBeforeData + i));
  return true;
}

void ModbusStation::Pause(int milliseconds) { connection_.Pause(milliseconds); }

int ModbusStation::Digits(int bytes) const {
  int number = 0;
  for (int i = 0; i < bytes; ++i) {
    if (Byte(i) >= '0' && Byte(i) <= '9') number = number * 10 + Byte(i) - '0';
  }
  return number;
}
