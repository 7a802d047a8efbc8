#pragma once

#include <cstdint>

#include "support/data_bytes.h"
#include "support/value.h"

// How the history files of devices store values. A variable word holds the type in its top 4 bits
// and the storage code in the others; tagSVariableInfo gives both.
enum StdType : uint16_t {
  kStdSigned32 = 0x0000,
  kStdUnsigned32 = 0x1000,
  kStdSigned8 = 0x2000,
  kStdUnsigned8 = 0x3000,
  kStdSigned16 = 0x4000,
  kStdUnsigned16 = 0x5000,
  kStdWrapped32 = 0x6000,
  kStdDouble = 0x7000,
  kStdThousandths = 0x8000,
  kStdSamples = 0xE000,
  kStdText = 0xF000,
};
constexpr uint16_t kStdTypeMask = 0xF000;
constexpr uint16_t kStdCodeMask = 0x0FFF;

// The storage codes with a fixed role.
enum StdCode : uint16_t {
  kStdBaseYear = 300,
  kStdPeriod = 310,
  kStdDate = 313,
  kStdEvent = 342,
  kStdSampleCount = 426,
  kStdMilliseconds = 474,
  kStdExtraKind = 489,
  kStdExtraLength = 896,
  kStdMicroseconds = 976,
  // This code and those after it have the bits of 32 storage codes each, set where a counter begins
  // anew.
  kStdCountersAnew = 4000,
  kStdLacking = 4090,
};

// The bytes that a value takes; 0 for a type that is not stored. Waveforms without a size of their
// own have `sample_count` samples.
int StdValueSize(uint16_t word, int sample_count);
// False for a type that is not stored. Numbers lose their fraction, texts what exceeds their room.
bool EncodeStdValue(const QDValue& value, uint8_t* bytes, uint16_t word, int sample_count);
bool DecodeStdValue(const uint8_t* bytes, uint16_t word, QDValue& value, int sample_count);
// Gives a stored number; 0 for other types.
inline double DecodeStdNumber(const uint8_t* bytes, uint16_t word) {
  switch (word & kStdTypeMask) {
    case kStdSigned32:
    case kStdWrapped32:
      return static_cast<int32_t>(GetBig32(bytes));
    case kStdUnsigned32:
      return GetBig32(bytes);
    case kStdSigned8:
      return static_cast<int8_t>(*bytes);
    case kStdUnsigned8:
      return *bytes;
    case kStdSigned16:
      return static_cast<int16_t>(GetBig16(bytes));
    case kStdUnsigned16:
      return GetBig16(bytes);
    case kStdDouble:
      return GetLittleDouble(bytes);
    case kStdThousandths:
      return static_cast<int32_t>(GetBig32(bytes)) +
             static_cast<int32_t>(GetBig32(bytes + 4)) / 1000.0;
  }
  return 0;
}
