#pragma once

#include "driversupport/devices/common/model_device.h"
#include "driversupport/devices/morvath/morvath_frames.h"

// The billing meter's own kinds of monthly files: Zab for its load curve, Vop for its closures.
namespace morvath {

enum FileCode : uint16_t {
  kCodeFormat = 392,    // of the header
  kCodeEnergies = 890,  // the six totals
  kCodeContract = 3000,
  kCodePeriod = 3001,
  kCodeClosureEnergies = 3002,  // absolute and increase: active, inductive, capacitive
  kCodeDemand = 3008,
  kCodeExcess = 3009,
  kCodeDemandTime = 3010,
  kCodeClosureReserves = 3011,   // two; then the qualities
  kCodeEnergyQualities = 3013,   // three
  kCodeReserveQualities = 3016,  // two
  kCodeDemandQuality = 3018,
  kCodeExcessQuality = 3019,
  kCodeClosureEnd = 3020,
  kCodeCurveReserves = 3021,   // two
  kCodeCurveQualities = 3023,  // eight
};

// Make a file without records; an existing one is moved aside.
bool CreateZab(const wchar_t* path, const QDDateTimeSpan& period);
bool CreateVop(const wchar_t* path);

// Store the records in their order, each in the device's file of its month, until one fails. They
// answer how many are on disk; one that its file has already counts.
size_t StoreCurve(QDModelDevice& device, std::span<const MorvathCurveRecord> curve,
                  const QDDateTimeSpan& period);
size_t StoreBills(const QDDriverDevice& device, std::span<const MorvathBillRecord> bills);

// Where the stored history ends, by the files of the last three and twelve months; without one,
// how far back the meter is asked. The curve has intervals of that period.
QDDateTime StoredCurveEnd(const QDDriverDevice& device, const QDDateTime& now,
                          const QDDateTimeSpan& period);
QDDateTime StoredBillsEnd(const QDDriverDevice& device, const QDDateTime& now);

}  // namespace morvath
