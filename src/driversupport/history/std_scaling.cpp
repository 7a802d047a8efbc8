#include "driversupport/history/std_scaling.h"

#include <cmath>

#include "driversupport/history/std_format.h"

namespace {

// Header variables that hold the exponent of a factor.
constexpr uint16_t kNone = 0;
constexpr uint16_t kVoltage = 320;
constexpr uint16_t kCurrent = 321;
constexpr uint16_t kPower = 322;
constexpr uint16_t kCounters = 394;  // and those after it: one a counter
constexpr uint16_t kFrequency = 475;
constexpr uint16_t kHarmonics = 493;
constexpr uint16_t kDistortion = 494;
constexpr uint16_t kPowerFactor = 495;

constexpr uint16_t kCurrentKind = 391;

struct Range {
  uint16_t first, last;
  uint16_t exponent;
  double inverse = 0;  // without an exponent: stored numbers are so many times larger
};

constexpr Range kRanges[] = {
    {0, 7, kVoltage},          {8, 11, kCurrent},
    {12, 35, kPower},          {36, 43, kPowerFactor},
    {44, 44, kFrequency},      {45, 51, kPower},
    {52, 54, kDistortion},     {55, 55, kFrequency},
    {56, 58, kVoltage},        {59, 59, 393},
    {63, 80, kNone, 100},      {500, 799, kHarmonics},
    {800, 802, kVoltage},      {825, 840, kNone, 100},
    {844, 846, kNone, 100},    {847, 847, kNone, 1000},
    {848, 850, kDistortion},   {851, 866, kNone, 100},
    {870, 872, kNone, 100},    {873, 873, kNone, 1000},
    {874, 876, kDistortion},   {879, 880, kDistortion},
    {890, 895, kPower},        {905, 964, kNone, 100},
    {976, 977, kNone, 1000},   {1003, 1004, kPower},
    {1005, 1005, kCurrent},    {1006, 1008, kVoltage},
    {1009, 1011, kPower},      {1012, 1014, kDistortion},
    {1015, 1015, 466},         {1016, 1016, 480},
    {1017, 1028, kPower},      {1030, 1037, kPowerFactor},
    {1039, 1040, kDistortion}, {1139, 1140, kDistortion},
    {1239, 1240, kDistortion}, {1300, 1599, kNone, 10},
    {1750, 1781, kCounters},   {1782, 1790, 479},
};

// What closure files have instead; an inverse of 1 leaves the numbers as they are.
constexpr Range kClosureRanges[] = {
    {36, 43, kNone, 100},   {136, 143, kNone, 100}, {236, 243, kNone, 100}, {976, 977, kNone, 1},
    {1039, 1040, kNone, 1}, {1139, 1140, kNone, 1}, {1239, 1240, kNone, 1}, {1045, 1060, kPower},
    {1145, 1160, kPower},   {1245, 1260, kPower},   {1061, 1063, kCurrent}, {1064, 1065, kPower},
    {1066, 1069, kCurrent}, {1070, 1071, kPower},   {1072, 1075, kCurrent}, {1750, 1773, kNone, 1},
    {1800, 1823, kNone, 1}, {1850, 1873, kNone, 1}, {2108, 2115, kPower},   {2218, 2219, kPower},
    {2224, 2225, kPower},   {2230, 2231, kPower},   {2318, 2319, kPower},   {2324, 2331, kPower},
    {2418, 2419, kPower},   {2424, 2431, kPower},   {2080, 2431, kNone, 1},
};

// Codes that repeat others, once a phase or a tariff.
struct Copy {
  uint16_t first, last, distance;
};
constexpr Copy kCopies[] = {
    {100, 159, 100},  {200, 259, 200},   {1103, 1137, 100}, {1203, 1237, 200},
    {1800, 1840, 50}, {1850, 1890, 100}, {2180, 2233, 100}, {2280, 2333, 200},
};
constexpr Copy kClosureCopies[] = {{1161, 1175, 100}, {1261, 1275, 200}};

template <size_t count>
uint16_t Original(const Copy (&copies)[count], uint16_t code) {
  for (const Copy& copy : copies) {
    if (code >= copy.first && code <= copy.last) return code - copy.distance;
  }
  return code;
}

template <size_t count>
const Range* Find(const Range (&ranges)[count], uint16_t code) {
  for (const Range& range : ranges) {
    if (code >= range.first && code <= range.last) return &range;
  }
  return nullptr;
}

// 10 to the power that the header gives.
double ExponentFactor(const StdLayout& layout, uint16_t exponent) {
  const double factor = std::pow(10, layout.HeaderNumber(exponent, UsualStdExponent(exponent)));
  return exponent == kPower ? factor * 0.001 : factor;
}

bool IsDemand(uint16_t code) {
  return (code >= 817 && code <= 823) || (code >= 897 && code <= 900);
}

// The exponent of the codes that no range describes.
uint16_t OtherExponent(uint16_t code, const StdLayout& layout) {
  if (IsDemand(code)) {
    return layout.HeaderNumber(kCurrentKind, 0) == 11 ? kCurrent : kPower;
  }
  // Groups of six: two powers, four currents.
  if (code >= 2080 && code <= 2133) return (code - 2080) % 6 < 2 ? kPower : kCurrent;
  return kNone;
}

// The header variable of the range, or of the codes that none describes.
uint16_t ExponentOf(const Range* range, uint16_t code, const StdLayout& layout) {
  const uint16_t exponent = range ? range->exponent : OtherExponent(code, layout);
  // A code of its own a counter.
  return range && exponent == kCounters ? static_cast<uint16_t>(kCounters + code - range->first)
                                        : exponent;
}

}  // namespace

StdScale StdScaleOf(uint16_t code, const StdLayout& layout, bool closures) {
  const bool closure_date = closures && (code == 3010 || code == 3020);
  if (code == kStdDate || closure_date) return {StdScale::kDate, 1, 0};

  const Range* range = nullptr;
  if (closures) {
    code = Original(kClosureCopies, code);
    range = Find(kClosureRanges, code);
  }
  if (!range) {
    code = Original(kCopies, code);
    range = Find(kRanges, code);
  }
  if (range && range->inverse > 0) return {StdScale::kFactor, 1 / range->inverse, range->inverse};
  const uint16_t exponent = ExponentOf(range, code, layout);
  if (exponent == kNone) return {};
  const bool folded = exponent == kPowerFactor && !closures;
  return {folded ? StdScale::kFoldedFactor : StdScale::kFactor, ExponentFactor(layout, exponent),
          0};
}

uint16_t StdExponentOf(uint16_t code, const StdLayout& layout) {
  code = Original(kCopies, code);
  return ExponentOf(Find(kRanges, code), code, layout);
}

int UsualStdExponent(uint16_t exponent) {
  switch (exponent) {
    case kFrequency:
    case kHarmonics:
    case kDistortion:
      return -1;
    case kPowerFactor:
      return -2;
    case 480:
      return -3;
  }
  return 0;
}

std::span<const uint16_t> StdMeaningOf(uint16_t word, const StdLayout& layout) {
  static constexpr uint16_t kKindOfDistortion[] = {307}, kQuantity[] = {kCurrentKind};
  static constexpr uint16_t kTransformers[] = {316, 317, 377};
  static constexpr uint16_t kSamples[] = {302, 316, 317, 318, 319, kVoltage, kCurrent,
                                          367, 368, 369, 370, 371, 372,      373,
                                          374, 375, 376, 377, 467, 468,      kStdSampleCount};
  if ((word & kStdTypeMask) == kStdSamples) return kSamples;
  const uint16_t code = word & kStdCodeMask;
  if (IsDemand(code)) return kQuantity;
  if ((code >= 56 && code <= 58) || (code >= 1006 && code <= 1008)) return kTransformers;
  if (StdExponentOf(code, layout) == kDistortion) return kKindOfDistortion;
  return {};
}
