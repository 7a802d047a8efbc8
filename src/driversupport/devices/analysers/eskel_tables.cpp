#include "driversupport/devices/analysers/eskel_tables.h"

#include "support/driver_types.h"

namespace {

using namespace analyser;
using namespace quantity;
using enum ValueKind;

constexpr VariableRow kSet[] = {
    kVoltage,
    kLineVoltage,
    kCurrent.Of(Phases::kL123),
    kApparentPower.TotalStored(),
    kActivePower.PhasesStored(),
    kCapacitivePower.PhasesStored(),
    kInductivePower.PhasesStored(),
    kPowerFactor,
    kVoltageDistortion,
    kCurrentDistortion,
    kFrequency,
    kNeutralCurrent,
    kCosine.Total(),
};
constexpr VariableGroup kVariables[] = {
    {kSet},
    {kSet, kMaximum},
    {kSet, kMinimum},
    {kEnergies},
    AtEnd(kEnergies, kBegin),
    AtEnd(kEnergies, kEnd),
    {kDemandsStoringPresent},
    Run<kFundamental>(),
    Run<kHarmonic>(2, 31),
    Run<kDigitalOutput>(1, 2),
    Run<kCurrentSpectrum>(),
    {kTimeAndStatus},
};

// The orders 16 to 31.
constexpr Block HighHarmonicsBlock(int phase) {
  const int start = 590 + 32 * phase;
  return {.function = 4,
          .start = start,
          .count = 32,
          .groups = {{{std::span(kCurrentHarmonics + phase, 1), start, kInstant, 16, 16, 2}}},
          .only_with = L"ARM16A1"};
}
constexpr Block kBlocks[] = {
    PhasesBlock(kInstant),       NetworkBlock(kInstant, 34),  PhasesBlock(kMaximum),
    NetworkBlock(kMaximum, 34),  PhasesBlock(kMinimum),       NetworkBlock(kMinimum, 34),
    PhaseDemandsBlock(kInstant), PhaseDemandsBlock(kMaximum), OutputsBlock(L"DO1"),
    CurrentHarmonicsBlock(0),    CurrentHarmonicsBlock(1),    CurrentHarmonicsBlock(2),
    HighHarmonicsBlock(0),       HighHarmonicsBlock(1),       HighHarmonicsBlock(2),
};

constexpr Spectrum kSpectra[] = {{L"ARMA*", L"ARM#A*", 31}};
constexpr auto kUnits = Joined(
    kUsualUnits,
    {kCurrentUnits,
     {L"ARM", false, 0,
      L"ARM2A* ARM3A* ARM4A* ARM5A* ARM6A* ARM7A* ARM8A* ARM9A* ARM10A* ARM11A* ARM12A* ARM13A* "
      L"ARM14A* ARM15A*"}});

constexpr DeviceModel kDevice = {
    .type = driver_type::kEskel,
    .flags = 0xFF,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .resets = kResets,
    .outputs = kOutputs,
    .file_tag = "DrvEskel",
    .header = kUsualHeader,
    .counters = kCounters,
    .computed = kComputed,
    .units = kUnits,
    .spectra = kSpectra,
};
constexpr uint32_t kCodes[] = {297, 315, 332, 353};
constexpr AnalyserModel kModel = {
    .device = kDevice, .codes = kCodes, .demands = kConsumedDemands, .resets_fixed_demand = true};

}  // namespace

const AnalyserTables& EskelTables() {
  static const AnalyserTables tables(kModel);
  return tables;
}
