#pragma once

#include <cstdint>

#include "tools/dates/date_time.h"

// A date packed into 32 bits, year first and seconds last, so that packed dates sort by time. A
// file covers 64 years from its base year; what is outside packs to 0 or to 0xFFFFFFFF, which are
// no dates.
uint32_t PackStdDate(const QDDateTime& time, int base_year);
// Whether it is a date at all.
inline bool IsStdDate(uint32_t packed) {
  const uint32_t month = packed >> 22 & 0x0F, day = packed >> 17 & 0x1F;
  return month >= 1 && month <= 12 && day >= 1 && (packed >> 12 & 0x1F) < 24 &&
         (packed >> 6 & 0x3F) < 60 && (packed & 0x3F) < 60;
}
QDDateTime UnpackStdDate(uint32_t packed, int base_year);
// Convert OLE dates.
uint32_t EncodeStdDate(double date, int base_year);
double DecodeStdDate(uint32_t packed, int base_year);
