#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>

#include "driversupport/transactions/modbus_transaction.h"

class QDDriverConnection;

// An instrument at a station of a connection, for the length of one piece of work on the polling
// thread. Each call is one exchange; false when the instrument did not answer as asked.
class ModbusStation {
 public:
  ModbusStation(QDDriverConnection& connection, int station)
      : connection_(connection), station_(station) {}

  bool ReadRegisters(int start, int count, int function = 4);
  bool ReadCoils(int start, int count);
  bool WriteRegisters(int start, std::span<const uint16_t> values);
  bool WriteRegisters(int start, std::initializer_list<uint16_t> values) {
    return WriteRegisters(start, std::span(values.begin(), values.size()));
  }
  bool WriteCoil(int address, bool on = true);

  // What the last read has brought, by its addresses.
  uint16_t Register(int address) const { return reply_.RegisterValue(address); }
  // Two registers, the high word first.
  uint32_t Pair(int address) const {
    return static_cast<uint32_t>(Register(address)) << 16 | Register(address + 1);
  }
  // The coil at that address.
  bool Coil(int address) const { return reply_.CoilValue(address); }
  // The bytes as they came, from 0 on.
  uint8_t Byte(int index) const { return reply_.ByteValue(start_ + index); }

 private:
  bool Exchange();

  QDDriverConnection& connection_;
  const int station_;
  int start_ = 0;
  QDModBusTransaction reply_;
};

// Does it up to `times` times, until it succeeds.
template <typename Action>
bool Attempt(int times, Action action) {
  for (int i = 0; i < times; ++i) {
    if (action()) return true;
  }
  return false;
}
