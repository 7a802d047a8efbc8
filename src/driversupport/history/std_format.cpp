#include "driversupport/history/std_format.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <list>

#include "platform/system/text/text.h"
#include "support/data_bytes.h"

namespace {

// Bits 8 to 11 of waveforms and texts hold their size as a power of 2.
int OwnSize(uint16_t word) { return 1 << (word >> 8 & 0x0F); }

// Without its fraction; 0 when it is no number that fits.
int64_t Truncate(double value) {
  constexpr double kLimit = 9223372036854775808.0;
  return value > -kLimit && value < kLimit ? static_cast<int64_t>(value) : 0;
}

// Takes a number that a calculation's rounding has moved off a whole one for that whole number.
double WithoutRounding(double value) {
  constexpr double kNearly = 1e-6;
  const double whole = std::round(value);
  return std::abs(value - whole) < kNearly ? whole : value;
}

void PutSamples(uint8_t* bytes, int size, const QDValue& value) {
  std::fill_n(bytes, size, 0);
  const QDValueComplex* complex = value.Complex();
  if (!complex || complex->Type() != QDValueComplex::kWaveform) return;
  const auto& wave = static_cast<const QDValueComplexFO&>(*complex);
  for (int i = 0; i < std::min(size / 2, wave.Size()); ++i) {
    PutBig16(bytes + 2 * i, static_cast<uint32_t>(Truncate(wave.Value(i))));
  }
}

QDValueComplexFO GetSamples(const uint8_t* bytes, int size) {
  QDValueComplexFO wave;
  for (int i = 0; i < size / 2; ++i) {
    wave.AddValue(static_cast<int16_t>(GetBig16(bytes + 2 * i)), i + 1);
  }
  return wave;
}

void PutText(uint8_t* bytes, int size, const QDValue& value) {
  const std::string text = WideToUtf8(value.String().View());
  const size_t length = std::min<size_t>(text.size(), size);
  std::fill_n(std::copy_n(text.data(), length, bytes), size - length, 0);
}

}  // namespace

int StdValueSize(uint16_t word, int sample_count) {
  switch (word & kStdTypeMask) {
    case kStdSigned32:
    case kStdUnsigned32:
    case kStdWrapped32:
      return 4;
    case kStdSigned8:
    case kStdUnsigned8:
      return 1;
    case kStdSigned16:
    case kStdUnsigned16:
      return 2;
    case kStdDouble:
    case kStdThousandths:
      return 8;
    case kStdSamples:
      return OwnSize(word) > 1 ? OwnSize(word) : 2 * sample_count;
    case kStdText:
      return OwnSize(word);
  }
  return 0;
}

bool EncodeStdValue(const QDValue& value, uint8_t* bytes, uint16_t word, int sample_count) {
  const double number = value.Numeric();
  const int64_t integer = Truncate(WithoutRounding(number));
  const uint32_t whole = static_cast<uint32_t>(integer);
  switch (word & kStdTypeMask) {
    case kStdSigned32:
    case kStdUnsigned32:
    case kStdWrapped32:
      PutBig32(bytes, whole);
      return true;
    case kStdSigned8:
    case kStdUnsigned8:
      *bytes = static_cast<uint8_t>(whole);
      return true;
    case kStdSigned16:
    case kStdUnsigned16:
      PutBig16(bytes, whole);
      return true;
    case kStdDouble:
      PutLittleDouble(bytes, number);
      return true;
    case kStdThousandths:
      PutBig32(bytes, whole);
      PutBig32(bytes + 4, static_cast<uint32_t>(Truncate(
                              WithoutRounding((number - static_cast<double>(integer)) * 1000))));
      return true;
    case kStdSamples:
      PutSamples(bytes, StdValueSize(word, sample_count), value);
      return true;
    case kStdText:
      PutText(bytes, StdValueSize(word, sample_count), value);
      return true;
  }
  return false;
}

bool DecodeStdValue(const uint8_t* bytes, uint16_t word, QDValue& value, int sample_count) {
  const int size = StdValueSize(word, sample_count);
  value.Reset();
  switch (word & kStdTypeMask) {
    case kStdSamples:
      value.SetComplex(GetSamples(bytes, size));
      return true;
    case kStdText: {
      const char* text = reinterpret_cast<const char*>(bytes);
      value.SetString(Utf8ToWide({text, strnlen(text, size)}).c_str());
      return true;
    }
  }
  if (size == 0) return false;
  value.SetNumeric(DecodeStdNumber(bytes, word));
  return true;
}
