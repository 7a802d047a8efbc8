#include <charconv>
#include <cmath>

#include "platform/system/text/text.h"

namespace {

thread_local wchar_t decimal_sign = L'.';

// A decimal number taken apart: digits, and where the point stands among them.
struct Decimal {
  bool negative = false;
  std::string digits;  // without leading zeros
  int exponent = 0;    // of ten, for the digits read as a whole number
};

template <typename Ch>
const Ch* SkipBlanksAndSign(const Ch* text, bool& negative) {
  while (IsSpaceUnit(*text)) ++text;
  negative = *text == '-';
  return *text == '-' || *text == '+' ? text + 1 : text;
}

// Reads "e-12" behind a number; the place before it when no digits follow.
template <typename Ch>
const Ch* ReadExponent(const Ch* text, int& exponent) {
  if (*text != 'e' && *text != 'E') return text;
  const Ch* at = text + 1;
  const bool negative = *at == '-';
  if (*at == '-' || *at == '+') ++at;
  if (!IsDigitUnit(*at)) return text;
  int value = 0;
  // Far beyond what a double holds, and far from what an int overflows.
  for (; IsDigitUnit(*at); ++at) value = std::min(value * 10 + (*at - '0'), 100000);
  exponent += negative ? -value : value;
  return at;
}

// The place behind the number, or null when there is none.
template <typename Ch>
const Ch* Split(const Ch* text, Decimal& number) {
  const Ch* at = SkipBlanksAndSign(text, number.negative);
  bool any = false;
  bool fraction = false;
  for (;; ++at) {
    if (IsDigitUnit(*at)) {
      any = true;
      if (*at != '0' || !number.digits.empty()) number.digits += static_cast<char>(*at);
      if (fraction) --number.exponent;
    } else if (!fraction && static_cast<wchar_t>(*at) == decimal_sign) {
      fraction = true;
    } else {
      break;
    }
  }
  return any ? ReadExponent(at, number.exponent) : nullptr;
}

double Join(const Decimal& number) {
  if (number.digits.empty()) return number.negative ? -0.0 : 0.0;
  // Exact in one step: both factors are whole numbers that a double holds.
  static constexpr double kPowers[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                       1e8,  1e9,  1e10, 1e11, 1e12, 1e13, 1e14, 1e15,
                                       1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
  double value = 0;
  const int power = std::abs(number.exponent);
  if (number.digits.size() <= 15 && power <= 22) {
    for (const char digit : number.digits) value = value * 10 + (digit - '0');
    value = number.exponent < 0 ? value / kPowers[power] : value * kPowers[power];
  } else {
    const std::string text = number.digits + 'e' + std::to_string(number.exponent);
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
    if (result.ec == std::errc::result_out_of_range) {
      value = static_cast<int>(number.digits.size()) + number.exponent > 0 ? HUGE_VAL : 0;
    }
  }
  return number.negative ? -value : value;
}

template <typename Ch>
double ReadReal(const Ch* text, const Ch** end) {
  Decimal number;
  const Ch* behind = Split(text, number);
  if (end) *end = behind ? behind : text;
  return behind ? Join(number) : 0;
}

template <typename Ch>
uint64_t ReadWhole(const Ch* text, const Ch** end) {
  bool negative = false;
  const Ch* at = SkipBlanksAndSign(text, negative);
  const Ch* first = at;
  uint64_t value = 0;
  for (; IsDigitUnit(*at); ++at) value = value * 10 + static_cast<uint64_t>(*at - '0');
  if (end) *end = at == first ? text : at;
  return negative ? 0 - value : value;
}

}  // namespace

double ReadDouble(const wchar_t* text, const wchar_t** end) { return ReadReal(text, end); }
double ReadDouble(const char* text, const char** end) { return ReadReal(text, end); }
int32_t ReadInt(const wchar_t* text, const wchar_t** end) {
  return static_cast<int32_t>(ReadWhole(text, end));
}
int32_t ReadInt(const char* text, const char** end) {
  return static_cast<int32_t>(ReadWhole(text, end));
}
int64_t ReadInt64(const wchar_t* text, const wchar_t** end) {
  return static_cast<int64_t>(ReadWhole(text, end));
}
int64_t ReadInt64(const char* text, const char** end) {
  return static_cast<int64_t>(ReadWhole(text, end));
}

UserDecimalSign::UserDecimalSign(wchar_t sign) : previous_(decimal_sign) { decimal_sign = sign; }
UserDecimalSign::~UserDecimalSign() { decimal_sign = previous_; }
