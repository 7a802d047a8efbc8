#pragma once

#include "driversupport/devices/common/model_tables.h"

namespace morvath {

inline constexpr char kFileTag[] = "DrvMorvath";

constexpr int kContracts = 3;
constexpr int kTariffs = 9;

// Where the runs of variables begin. Those of phases hold L1, L2, L3 and the three together.
enum Index : int {
  kVoltages = 0,
  kLineVoltages = 4,
  kCurrents = 8,
  kActivePowers = 16,
  kCapacitivePowers = 20,
  kInductivePowers = 24,
  kPowerFactors = 28,
  kFrequency = 32,
  kEnergies = 33,         // six quantities; then all of them at the begin, and at the end
  kTariffEnergies = 105,  // a family a quantity
  kQuadrant = 292,
  kDemand = 293,
  kCurveDetails = 294,
  kClosureFamilies = 304,
  kClosureBegins = 1054,
  kClosureValue = 1057,
  kContractedPowers = 1058,  // contract by contract, without totals
  kExcesses = 1085,          // the same
  kAfterExcesses = 1112,
};
constexpr int kThreePhases = 3, kPhaseRun = 4;
// Active imported and exported, then reactive in the quadrants 1 to 4.
constexpr int kEnergyQuantities = 6;
// A family holds, contract by contract, the nine tariffs and their total.
constexpr int kContractRun = kTariffs + 1, kFamilyRun = kContracts * kContractRun;

// The closure families that have a history, in their order.
enum ClosureFamily {
  kActiveAbsolute,
  kActiveIncrease,
  kInductiveAbsolute,
  kInductiveIncrease,
  kCapacitiveAbsolute,
  kCapacitiveIncrease,
  kActiveBegin,
  kInductiveBegin,
  kCapacitiveBegin,
  kActiveEnd,
  kInductiveEnd,
  kCapacitiveEnd,
  kMaximumDemand,
  kExcess = 14,
  kPowerFactor,
};

// The blocks of the polling cycle; from the last one on, one a contract.
enum Step { kMainBlock, kLineVoltageBlock, kOutputBlock, kTariffBlock, kContractBlocks };

constexpr Counter kEnergyRange = {L"AE* NAE* IE1Q* CE2Q* IE3Q* CE4Q*", 999'999'999, 979'999'999.02};

// A three-phase energy, or its reading at the begin or the end of a period.
constexpr bool IsEnergyTotal(int index) {
  return index >= kEnergies && index < kTariffEnergies &&
         (index - kEnergies) % kPhaseRun == kThreePhases;
}

const ModelTables& Tables();

}  // namespace morvath
