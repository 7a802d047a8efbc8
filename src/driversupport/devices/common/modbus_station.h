#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <utility>

#include "driversupport/transactions/modbus_transaction.h"

class QDDriverConnection;

// The functions that read.
enum : int { kReadCoils = 1, kReadHoldingRegisters = 3, kReadInputRegisters = 4 };

// An instrument at a station of a connection, for the length of one piece of work on the polling
// thread. Each call is one exchange; false when the instrument did not answer as asked.
class ModbusStation {
 public:
  ModbusStation(QDDriverConnection& connection, int station)
      : connection_(connection), station_(station) {}

  bool ReadRegisters(int start, int count, int function = kReadInputRegisters);
  // Reads what tells which instrument it is. False also where a gateway answers for one that is
  // off.
  bool ReadIdentity(int start, int count, int function = kReadInputRegisters) {
    return ReadRegisters(start, count, function) && !SaysNothing(0);
  }
  // Reads what is written back, decides what is written, or is read once and kept, and does
  // not change by itself: no late reply to another request may become a command or a scale. See
  // ReadAlikeTwice. An instrument may need `pace` milliseconds before each request.
  bool ReadToWriteBack(int start, int count, int function = kReadInputRegisters, int pace = 0);
  bool ReadCoils(int start, int count);
  bool WriteRegisters(int start, std::span<const uint16_t> values);
  bool WriteRegisters(int start, std::initializer_list<uint16_t> values) {
    return WriteRegisters(start, std::span(values.begin(), values.size()));
  }
  // With function 6.
  bool WriteRegister(int address, uint16_t value);
  // With function 5, or with 15 as a run of one.
  bool WriteCoil(int address, bool on = true, int function = 5);
  // Has the instrument take over the settings that were written. It may restart before it answers,
  // so that nobody knows whether this has arrived: without an answer it is sent again, and silence
  // is no failure. Nor is it one that the instrument lacks the command: then it needs none. False
  // when it has refused each time.
  bool ApplySettings();

  // Whether the instrument has answered the last request with an exception. One that comes from a
  // gateway, or asks for patience, is none of its own.
  bool AnsweredWithError() const {
    constexpr int kDeviceFailure = 4;
    return reply_.ExceptionCode() > 0 && reply_.ExceptionCode() <= kDeviceFailure;
  }

  // Appends so many words of a file's record to `bytes`, which a failure leaves alone.
  bool ReadFileRecord(int file, int record, int words, std::string& bytes);
  // Leaves the instrument time; ends early when the connection stops.
  void Pause(int milliseconds);

  // The instrument has not what was asked for.
  bool Lacks() const { return reply_.IsRefused(); }
  // It knows the function, but not that address or number of registers.
  bool LacksAddress() const {
    constexpr int kIllegalFunction = 1;
    return Lacks() && reply_.ExceptionCode() != kIllegalFunction;
  }

  // What the last read has brought, by its addresses.
  bool Has(int address, int count = 1) const {
    return address >= start_ && address + count <= start_ + count_;
  }
  uint16_t Register(int address) const { return reply_.RegisterValue(address); }
  // Whether all bits of its registers are set, or each pair is the highest or the lowest number, as
  // a gateway answers for an instrument that is off. A few may be states that are all on.
  static constexpr int kFewRegisters = 4;
  bool SaysNothing(int few = kFewRegisters) const;
  uint8_t HighByte(int address) const { return static_cast<uint8_t>(Register(address) >> 8); }
  uint8_t LowByte(int address) const { return static_cast<uint8_t>(Register(address)); }
  // Two registers, the high word first.
  uint32_t Pair(int address) const {
    return static_cast<uint32_t>(Register(address)) << 16 | Register(address + 1);
  }
  int32_t SignedPair(int address) const { return static_cast<int32_t>(Pair(address)); }
  // Options that an instrument packs into coils count from the highest bit of each byte; several
  // make a number whose first bit is the highest.
  bool Option(int address) const { return reply_.BitValue(address); }
  int Options(int address, int count) const { return reply_.BitsValue(address, count); }
  // The coil at that address.
  bool Coil(int address) const { return reply_.CoilValue(address); }
  // The bytes as they came, from 0 on.
  uint8_t Byte(int index) const { return reply_.ByteValue(start_ + index); }
  // The number that the ASCII digits among the first bytes make; other bytes are passed over.
  int Digits(int bytes) const;

 private:
  bool Exchange();

  QDDriverConnection& connection_;
  const int station_;
  int start_ = 0;
  int count_ = 0;
  QDModBusTransaction reply_;
};

// The registers of a number, and the register of two bytes.
constexpr uint16_t HighWord(int64_t value) { return static_cast<uint16_t>(value >> 16); }
constexpr uint16_t LowWord(int64_t value) { return static_cast<uint16_t>(value); }
constexpr uint16_t TwoBytes(int high, int low) { return LowWord(high << 8 | (low & 0xFF)); }

// Reads until two replies in a row are the same, at most four times. One lost reply is no silence.
// `read` gives a std::optional.
template <typename Read>
bool ReadAlikeTwice(Read read) {
  constexpr int kReads = 4;
  decltype(read()) last;
  bool has_lost = false;
  for (int i = 0; i < kReads; ++i) {
    auto next = read();
    if (next && next == last) return true;
    if (!next && std::exchange(has_lost, true)) return false;
    last = std::move(next);
  }
  return false;
}

// Does it up to `times` times, until it succeeds.
template <typename Action>
bool Attempt(int times, Action action) {
  for (int i = 0; i < times; ++i) {
    if (action()) return true;
  }
  return false;
}
// Such tries, and whether the station has refused each of them: one that was silent in between
// may have started anew.
template <typename Action>
bool Attempt(int times, const ModbusStation& station, bool& refused, Action action) {
  refused = true;
  return Attempt(times, [&] {
    const bool done = action();
    refused = refused && station.Lacks();
    return done;
  });
}
