#include "driversupport/devices/analysers/istrel_tables.h"

#include "support/driver_types.h"

namespace {

using namespace analyser;
using namespace quantity;
using enum Raw;
using enum ValueKind;

constexpr VariableRow kSet[] = {
    kVoltage,
    kLineVoltage,
    kCurrent,
    kApparentPower.TotalStored().StoredAs(0x0000),
    kActivePower.PhasesStored(),
    kCapacitivePower.PhasesStored(),
    kInductivePower.PhasesStored(),
    kPowerFactor,
    kCosine.Total(),
    kGeneratedApparentPower.TotalStored().StoredAs(0x0000),
    kGeneratedActivePower.PhasesStored(),
    kGeneratedCapacitivePower.PhasesStored(),
    kGeneratedInductivePower.PhasesStored(),
    kGeneratedPowerFactor,
    kGeneratedCosine.Total(),
    kVoltageDistortion,
    kCurrentDistortion,
    kFrequency,
    kNeutralCurrent,
    // A temperature: the driver gives it its units.
    Measured(L"AI$1", Phases::kNone, "32750/32751/32752", kUnitsNone, 0, 3, {1774})
        .Decimals(3, 3)
        .StoredAs(0x0000)
        .ExtremeCodeStep(50),
};
constexpr VariableRow kAllEnergies[] = {
    kActiveEnergy,
    kCapacitiveEnergy,
    kInductiveEnergy,
    Energy(L"VAE", "32234", kUnitsVoltAmpereHour, 1017),
    kGeneratedActiveEnergy,
    kGeneratedCapacitiveEnergy,
    kGeneratedInductiveEnergy,
    Energy(L"NVAE", "32245", kUnitsVoltAmpereHour, 1018),
};
constexpr VariableRow kGeneratedDemands[] = {
    kStoredDemand.Named(L"NMDI*", "32329 p -")
        .Codes({897, 898, 899, 900})
        .Class(VariableClass::kMaxDemand),
    kLiveDemand.Named(L"NMDMX*", "271 p -"),
};
constexpr Row kWholeCurrentHarmonic = kCurrentHarmonic.Decimals(0, 1);
constexpr Row kWholeVoltageHarmonic = kVoltageHarmonic.Decimals(0, 1);
constexpr Row kFirstVoltageHarmonic = kFundamentalVoltage.Decimals(1, 1);

constexpr VariableGroup kVariables[] = {
    {kSet},
    {kSet, kMaximum},
    {kSet, kMinimum},
    {kAllEnergies},
    AtEnd(kAllEnergies, kBegin),
    AtEnd(kAllEnergies, kEnd),
    {kDemandsStoringPresent},
    {kGeneratedDemands},
    Run<kFundamentalCurrent>(),
    Run<kWholeCurrentHarmonic>(2, 15),
    Run<kFirstVoltageHarmonic>(),
    Run<kWholeVoltageHarmonic>(2, 15),
    Run<kDigitalOutput>(1, 2),
    Run<kCurrentSpectrum>(),
    Run<kVoltageSpectrum>(),
    {kTimeAndStatus},
};

// at, variable, raw, scale, sign at
constexpr Field kTotals[] = {{36, L"COS$", kS32ByPower, 0.01, 30},
                             {38, L"PF$", kS32ByPower, 0.01, 30}};
constexpr Field kApparent[] = {{66, L"VA$", kSplitS32, 0.001}};
constexpr Field kTemperature[] = {{80, L"AI$1", kS32, 0.1}};
constexpr Field kMoreEnergies[] = {{86, L"VAE", kU32, 0.001},
                                   {88, L"NAE", kU32, 0.001},
                                   {90, L"NIE", kU32, 0.001},
                                   {92, L"NCE", kU32, 0.001},
                                   {94, L"NVAE", kU32, 0.001}};
constexpr Field kVoltageFundamentals[] = {
    {0, L"ARM1V1", kU32, 0.1}, {0, L"ARM1V2", kU32, 0.1}, {0, L"ARM1V3", kU32, 0.1}};
constexpr Field kVoltageHarmonics[] = {
    {0, L"ARM#V1", kU32}, {0, L"ARM#V2", kU32}, {0, L"ARM#V3", kU32}};

constexpr Block VoltageHarmonicsBlock(int phase) {
  return HarmonicsBlock(686 + 30 * phase, kVoltageFundamentals[phase], kVoltageHarmonics[phase]);
}
constexpr auto Blocks(int coils) {
  return std::to_array<Block>({
      PhasesBlock(kInstant, kTotals),
      NetworkBlock(kInstant, 34, kApparent),
      PhasesBlock(kMaximum, kTotals),
      NetworkBlock(kMaximum, 34, kApparent),
      PhasesBlock(kMinimum, kTotals),
      NetworkBlock(kMinimum, 34, kApparent),
      SetBlock(kInstant, kIstrelPhasePowersAt, 22, {kTemperature}, {kMoreEnergies}),
      SetBlock(kMaximum, kIstrelPhasePowersAt, 12, {kTemperature}),
      SetBlock(kMinimum, kIstrelPhasePowersAt, 12, {kTemperature}),
      CurrentHarmonicsBlock(0),
      CurrentHarmonicsBlock(1),
      CurrentHarmonicsBlock(2),
      VoltageHarmonicsBlock(0),
      VoltageHarmonicsBlock(1),
      VoltageHarmonicsBlock(2),
      OutputsBlock(L"", coils),
  });
}
constexpr auto kIstrelBlocks = Blocks(5), kMorquelBlocks = Blocks(8);

constexpr CounterRange kAllCounters[] = {WattHours(L"AE CE IE VAE"),
                                         WattHours(L"NAE NCE NIE NVAE", 99'999.999)};
constexpr auto kAllComputed = Joined(
    kComputed, {{L"NVA$#", Rule::kApparent, {L"V$#", L"A$#", L"NAP$#"}, {L"NCP$#", L"NIP$#"}},
                {L"NAP$", Rule::kSum, {L"NAP$#"}},
                {L"NCP$", Rule::kSum, {L"NCP$#"}},
                {L"NIP$", Rule::kSum, {L"NIP$#"}}});
constexpr Spectrum kSpectra[] = {{L"ARMA*", L"ARM#A*", 15}, {L"ARMV*", L"ARM#V*", 15}};
constexpr auto kUnits = Joined(kUsualUnits, {kCurrentUnits,
                                             {L"AI1", false, 1, L"AI$1"},
                                             {L"VAE", true, 1, L"VAE NVAE"},
                                             {L"ARM", false, 1, L"ARM+A* ARM+V*"}});

constexpr DeviceModel Device(const wchar_t* type, std::span<const Block> blocks) {
  return {.type = type,
          .flags = 0xFF,
          .rates = kRates,
          .variables = kVariables,
          .blocks = blocks,
          .resets = kResets,
          .outputs = kOutputs,
          .file_tag = "DrvIstra",
          .header = kUsualHeader,
          .counters = kAllCounters,
          .computed = kAllComputed,
          .units = kUnits,
          .spectra = kSpectra};
}
constexpr DeviceModel kIstrel = Device(driver_type::kIstrel, kIstrelBlocks),
                      kMorquel = Device(driver_type::kMorquel, kMorquelBlocks);

// Both codes are known to both models, so that identification goes on to TakeOptions, which refuses
// the other model.
constexpr uint32_t kCodes[] = {kIstrelCode, kMorquelCode};
constexpr AnalyserModel Analyser(const DeviceModel& device, bool apparent_from_voltage) {
  return {.device = device,
          .divisor = 10'000'000,
          .codes = kCodes,
          .demands = kDemands,
          .apparent_from_voltage = apparent_from_voltage,
          .demand_is_option = false};
}
constexpr AnalyserModel kIstrelModel = Analyser(kIstrel, true),
                        kMorquelModel = Analyser(kMorquel, false);

}  // namespace

const AnalyserTables& IstrelTables() {
  static const AnalyserTables tables(kIstrelModel);
  return tables;
}

const AnalyserTables& MorquelTables() {
  static const AnalyserTables tables(kMorquelModel);
  return tables;
}
