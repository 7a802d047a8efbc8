#include "driversupport/devices/analysers/istrel_tables.h"

#include "support/driver_types.h"

namespace {

using namespace analyser;
using namespace quantity;
using enum Raw;
using enum ValueKind;

// --- Variables --------------------------------------------------------------------------------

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

// --- Registers --------------------------------------------------------------------------------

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
constexpr Block kBlocks[] = {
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
    OutputsBlock(),
};

// --- History and units ------------------------------------------------------------------------

constexpr Counter kAllCounters[] = {WattHours(L"AE CE IE VAE"),
                                    WattHours(L"NAE NCE NIE NVAE", 99'999.999)};
constexpr Computed kAllComputed[] = {
    APPARENT_POWERS(L"VA$", L"AP$"), APPARENT_POWERS(L"NVA$", L"NAP$"),
    SUM_OF_PHASES(L"AP$"),           SUM_OF_PHASES(L"CP$"),
    SUM_OF_PHASES(L"IP$"),           SUM_OF_PHASES(L"NAP$"),
    SUM_OF_PHASES(L"NCP$"),          SUM_OF_PHASES(L"NIP$"),
};
constexpr Spectrum kSpectra[] = {{L"ARMA*", L"ARM#A*", 15}, {L"ARMV*", L"ARM#V*", 15}};
constexpr UnitGroup kUnits[] = {
    USUAL_UNITS,
    kCurrentUnits,
    {L"AI1", false, 1, L"AI$1"},
    {L"VAE", true, 1, L"VAE NVAE"},
    {L"ARM", false, 1, L"ARM+A* ARM+V*"},
};

constexpr DeviceModel kDevice = {
    .type = driver_type::kIstrel,
    .flags = 0xFF,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .resets = kResets,
    .outputs = kOutputs,
    .file_tag = "DrvIstra",
    .header = kUsualHeader,
    .counters = kAllCounters,
    .computed = kAllComputed,
    .units = kUnits,
    .spectra = kSpectra,
};
constexpr uint32_t kCodes[] = {kIstrelCode, kMorquelCode};
constexpr AnalyserModel kModel = {.device = kDevice,
                                  .divisor = 10'000'000,
                                  .codes = kCodes,
                                  .demands = kDemands,
                                  .demand_is_option = false};

}  // namespace

const AnalyserTables& IstrelTables() {
  static const AnalyserTables tables(kModel);
  return tables;
}
