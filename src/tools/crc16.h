#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

// The checksum of the Modbus protocol, held with its two bytes swapped: stored high byte first, it
// has the order in which Modbus sends it.
class QDCRC16 {
 public:
  void Reset() { value_ = 0xFFFF; }
  void Add(uint8_t byte) {
    value_ = static_cast<uint16_t>((value_ << 8) ^ kTable[(value_ >> 8) ^ byte]);
  }
  void Add(const void* data, size_t count) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    for (size_t i = 0; i < count; ++i) Add(bytes[i]);
  }
  int Value() const { return value_; }
  operator int() const { return value_; }

 private:
  // The remainders of each byte for the reflected polynomial 0xA001, their bytes swapped.
  static constexpr std::array<uint16_t, 256> kTable = [] {
    std::array<uint16_t, 256> table{};
    for (int byte = 0; byte < 256; ++byte) {
      int remainder = byte;
      for (int bit = 0; bit < 8; ++bit) {
        remainder = (remainder & 1) ? (remainder >> 1) ^ 0xA001 : remainder >> 1;
      }
      table[byte] = static_cast<uint16_t>((remainder << 8) | (remainder >> 8));
    }
    return table;
  }();

  uint16_t value_ = 0xFFFF;
};
