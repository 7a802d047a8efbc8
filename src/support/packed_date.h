#pragma once

#include <cstdint>

#include "tools/date_time.h"

// A date packed into 32 bits, year first and seconds last, so that packed dates sort by time. A
// file covers 64 years from its base year; what is outside packs to 0 or to 0xFFFFFFFF, which are
// no dates.
uint32_t PackStdDate(const QDDateTime& time, int base_year);
QDDateTime UnpackStdDate(uint32_t packed, int base_year);
// The same with OLE dates.
uint32_t EncodeStdDate(double date, int base_year);
double DecodeStdDate(uint32_t packed, int base_year);
