#include "driversupport/devices/analysers/gorran_tables.h"

#include "support/driver_types.h"

namespace {

using namespace analyser;
using namespace quantity;
using enum Phases;
using enum Raw;
using enum ValueKind;

constexpr VariableRow kSet[] = {
    kVoltage.Of(kL1),     kCurrent.Of(kL1),           kApparentPower.Of(kL1),
    kActivePower.Of(kL1), kCapacitivePower.Of(kL1),   kInductivePower.Of(kL1),
    kPowerFactor.Of(kL1), kVoltageDistortion.Of(kL1), kCurrentDistortion.Of(kL1),
    kFrequency,
};
constexpr VariableRow kDemand[] = {kPresentDemand.Of(kL1), kStoredMaximumDemand.Of(kL1)};
constexpr VariableGroup kVariables[] = {
    {kSet},      {kSet, kMaximum},          {kSet, kMinimum},
    {kEnergies}, AtEnd(kEnergies, kBegin),  AtEnd(kEnergies, kEnd),
    {kDemand},   Run<kDigitalOutput>(1, 2), {kTimeAndStatus},
};

// at, variable, raw, scale, sign at, zero with
constexpr Field kNetwork[] = {{12, L"HZ$", kU32, 0.1},
                              {14, L"DV$1", kU32, 0.1},
                              {16, L"DA$1", kU32, 0.1, 0, L"A$1"},
                              {24, L"VA$1", kSplitS32, 0.001}};
constexpr Field kEnergyRegisters[] = {
    {18, L"AE", kU32, 0.001}, {20, L"IE", kU32, 0.001}, {22, L"CE", kU32, 0.001}};

constexpr Block PhaseBlock(ValueKind kind) {
  return SetBlock(kind, 0, 12, {kPhaseFields, 0, kind, 1});
}
constexpr Block kBlocks[] = {
    PhaseBlock(kInstant), SetBlock(kInstant, 12, 16, {kNetwork}, {kEnergyRegisters}),
    PhaseBlock(kMaximum), SetBlock(kMaximum, 12, 16, {kNetwork}),
    PhaseBlock(kMinimum), SetBlock(kMinimum, 12, 16, {kNetwork}),
    OutputsBlock(),
};

constexpr int kAllRates[] = {1200, 2400, 4800, 9600, 19200, 38400};
constexpr auto kUnits = Joined(kUsualUnits, {kCurrentUnits});

constexpr DeviceModel kDevice = {
    .type = driver_type::kGorran,
    .flags = 0x7F,
    .rates = kAllRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .resets = std::span(kResets, 1),
    .outputs = kOutputs,
    .file_tag = "DrvGorran",
    .header = kUsualHeader,
    .counters = kCounters,
    .computed = std::span(kComputed).first(1),
    .units = kUnits,
};
constexpr uint32_t kCodes[] = {306};
constexpr AnalyserModel kModel = {.device = kDevice,
                                  .codes = kCodes,
                                  .demands = std::span(kDemands, 1),
                                  .phases = 1,
                                  .demand_at = 26,
                                  .sums_phases = false,
                                  .apparent_from_voltage = false,
                                  .shows_fixed_window = false,
                                  .chooses_window = false};

}  // namespace

const AnalyserTables& GorranTables() {
  static const AnalyserTables tables(kModel);
  return tables;
}
