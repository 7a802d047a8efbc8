#include "driversupport/devices/analysers/novrel_tables.h"

#include "support/driver_types.h"

namespace {

using namespace analyser;
using namespace quantity;
using enum Raw;
using enum ValueKind;

// Of the minima only those of voltages, power factors and frequency are stored.
constexpr auto Set(ValueKind kind) {
  const auto unless_minimum = [kind](Row row) { return kind == kMinimum ? row.Unstored() : row; };
  return std::to_array<VariableRow>({
      kVoltage,
      kLineVoltage,
      unless_minimum(kCurrent),
      unless_minimum(kApparentPower.Total().Decimals(3, kind == kMinimum ? 3 : 1)),
      unless_minimum(kActivePower.Of(Phases::kL123)),
      unless_minimum(kActivePower.Total().StoredAs(kind == kInstant ? 0x0000 : 0x1000)),
      unless_minimum(kCapacitivePower),
      unless_minimum(kInductivePower),
      kPowerFactor,
      unless_minimum(kVoltageDistortion),
      unless_minimum(kCurrentDistortion),
      kFrequency,
  });
}
constexpr auto kValues = Set(kInstant), kMaxima = Set(kMaximum), kMinima = Set(kMinimum);
constexpr VariableRow kDemand[] = {kPresentDemand, kStoredMaximumDemand};
constexpr VariableGroup kVariables[] = {
    {kValues},   {kMaxima, kMaximum},      {kMinima, kMinimum},
    {kEnergies}, AtEnd(kEnergies, kBegin), AtEnd(kEnergies, kEnd),
    {kDemand},   {kTimeAndStatus},
};

// at, variable, raw, scale
constexpr Field kTotals[] = {
    {30, L"AP$", kSplitS32, 0.001}, {32, L"IP$", kSplitS32, 0.001}, {34, L"CP$", kSplitS32, 0.001}};
constexpr Field kApparent[] = {{66, L"VA$", kSplitS32, 0.001}};

constexpr Block kBlocks[] = {
    PhasesBlock(kInstant, kTotals), NetworkBlock(kInstant, 32, kApparent),
    PhasesBlock(kMaximum, kTotals), NetworkBlock(kMaximum, 32, kApparent),
    PhasesBlock(kMinimum, kTotals), NetworkBlock(kMinimum, 32, kApparent),
    PhaseDemandsBlock(kInstant),    WithId(kNovrelSlidingDemands, PhaseDemandsBlock(kMaximum)),
};

constexpr auto kUnits = Joined(kUsualUnits, {kCurrentUnits});

constexpr DeviceModel kDevice = {
    .type = driver_type::kNovrel,
    .flags = 0x77,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .resets = kResets,
    .outputs = {},
    .file_tag = "DrvNovrel",
    .header = kUsualHeader,
    .counters = kCounters,
    .computed = {},
    .units = kUnits,
};
constexpr uint32_t kCodes[] = {386};
constexpr AnalyserModel kModel = {.device = kDevice,
                                  .codes = kCodes,
                                  .demands = kConsumedDemands,
                                  .sums_phases = false,
                                  .apparent_from_voltage = false,
                                  .demand_is_option = false,
                                  .shows_fixed_window = false};

}  // namespace

const AnalyserTables& NovrelTables() {
  static const AnalyserTables tables(kModel);
  return tables;
}
