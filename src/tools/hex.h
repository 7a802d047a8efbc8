#pragma once

#include <cstdint>

// The fixed-width digit fields of device protocols and configurations. Only 0-9 and A-F are
// digits; other characters are not refused and give a number without meaning. A text that ends
// early gives the number of the digits it has.

template <typename Ch>
constexpr uint32_t HexDigitValue(Ch digit) {
  return static_cast<uint32_t>(digit <= 0x40 ? digit - 0x30 : digit - 55);
}

template <typename Ch>
constexpr int32_t HtoL(const Ch* digits, int count) {
  uint32_t value = 0;
  for (int i = 0; i < count && digits[i]; ++i) value = value * 16 + HexDigitValue(digits[i]);
  return static_cast<int32_t>(value);
}
template <typename Ch>
constexpr int32_t DtoL(const Ch* digits, int count) {
  uint32_t value = 0;
  for (int i = 0; i < count && digits[i]; ++i) value = value * 10 + HexDigitValue(digits[i]);
  return static_cast<int32_t>(value);
}
// The byte of two digits.
template <typename Ch>
constexpr uint8_t HtoB(const Ch* digits) {
  return static_cast<uint8_t>(HtoL(digits, 2));
}

// Two upper-case digits, without a terminating zero.
template <typename Ch>
constexpr void BtoH(uint8_t value, Ch* out) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  out[0] = static_cast<Ch>(kDigits[value >> 4]);
  out[1] = static_cast<Ch>(kDigits[value & 0xF]);
}
// Eight upper-case digits and a terminating zero.
template <typename Ch>
constexpr void LtoH(Ch* out, uint32_t value) {
  for (int i = 0; i < 4; ++i) BtoH(static_cast<uint8_t>(value >> (24 - 8 * i)), out + 2 * i);
  out[8] = 0;
}
