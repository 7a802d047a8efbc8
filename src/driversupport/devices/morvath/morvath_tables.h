#pragma once

#include "driversupport/devices/common/model_tables.h"

namespace morvath {

inline constexpr char kFileTag[] = "DrvMorvath";

constexpr int kContracts = 3;
constexpr int kTariffs = 9;

const ModelTables& Tables();

// Where the runs of variables begin. Those of phases hold L1, L2, L3 and the three together.
struct Places {
  int voltages = Tables().Place(L"VI1");
  int line_voltages = Tables().Place(L"VI12");
  int currents = Tables().Place(L"AI1");
  int active_powers = Tables().Place(L"API1");
  int capacitive_powers = Tables().Place(L"CPI1");
  int inductive_powers = Tables().Place(L"IPI1");
  int power_factors = Tables().Place(L"PFI1");
  int frequency = Tables().Place(L"HZI");
  int energies = Tables().Place(L"AE1");  // six quantities; then all at the begin, and at the end
  int tariff_energies = Tables().Place(L"AEC1T1");  // a family a quantity
  int quadrant = Tables().Place(L"QUAD");
  int demand = Tables().Place(L"MD");
  int curve_details = Tables().Place(L"AEP_Q");
  int closure_families = Tables().Place(L"AEABSC1T1");
  int closure_begins = Tables().Place(L"DT_BEGINC1");
  int closure_value = Tables().Place(L"TKVT");
  int contracted_powers = Tables().Place(L"CPWC1T1");  // contract by contract, without totals
  int excesses = Tables().Place(L"REXCC1T1");          // the same
  int after_excesses = Tables().Place(L"VDTTM");
};
inline const Places& At() {
  static const Places places;
  return places;
}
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

// As Block::id; from the last one on, one a contract.
enum BlockId { kMainBlock = 1, kLineVoltageBlock, kTariffBlock, kContractBlocks };

// The meter of a supplier may be that of a large plant.
constexpr CounterRange kEnergyRange = {L"AE* NAE* IE1Q* CE2Q* IE3Q* CE4Q*", 999'999'999,
                                       979'999'999.02, 1, 10 * kEnergyAnHour};

// A three-phase energy, or its reading at the begin or the end of a period.
inline bool IsEnergyTotal(int index) {
  return index >= At().energies && index < At().tariff_energies &&
         (index - At().energies) % kPhaseRun == kThreePhases;
}

}  // namespace morvath
