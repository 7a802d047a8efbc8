#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>

// The bytes that all history files have in common: big-endian numbers, and blocks that end in a
// check byte. They are the same on every machine.

inline uint16_t GetBig16(const uint8_t* bytes) {
  return static_cast<uint16_t>(bytes[0] << 8 | bytes[1]);
}
inline uint32_t GetBig32(const uint8_t* bytes) {
  return uint32_t{GetBig16(bytes)} << 16 | GetBig16(bytes + 2);
}
inline void PutBig16(uint8_t* bytes, uint32_t value) {
  bytes[0] = static_cast<uint8_t>(value >> 8);
  bytes[1] = static_cast<uint8_t>(value);
}
inline void PutBig32(uint8_t* bytes, uint32_t value) {
  PutBig16(bytes, value >> 16);
  PutBig16(bytes + 2, value);
}

// The few numbers that are stored with their last byte first.
inline void PutLittle32(uint8_t* bytes, uint32_t value) {
  for (int i = 0; i < 4; ++i) bytes[i] = static_cast<uint8_t>(value >> 8 * i);
}
inline uint32_t GetLittle32(const uint8_t* bytes) {
  return uint32_t{bytes[3]} << 24 | bytes[2] << 16 | bytes[1] << 8 | bytes[0];
}
inline void PutLittleDouble(uint8_t* bytes, double value) {
  const uint64_t bits = std::bit_cast<uint64_t>(value);
  for (int i = 0; i < 8; ++i) bytes[i] = static_cast<uint8_t>(bits >> 8 * i);
}
inline double GetLittleDouble(const uint8_t* bytes) {
  uint64_t bits = 0;
  for (int i = 8; i-- > 0;) bits = bits << 8 | bytes[i];
  return std::bit_cast<double>(bits);
}

// The check byte of the bytes before it: their sum and this one make 0xFF.
inline uint8_t CheckByte(const uint8_t* bytes, size_t count) {
  uint32_t sum = 0;
  for (size_t i = 0; i < count; ++i) sum += bytes[i];
  return static_cast<uint8_t>(~sum);
}
// Sets the last byte of the block to the check byte of the others.
inline void SealBlock(uint8_t* block, size_t size) { block[size - 1] = CheckByte(block, size - 1); }
inline bool IsSoundBlock(const uint8_t* block, size_t size) {
  return size > 0 && CheckByte(block, size) == 0;
}
