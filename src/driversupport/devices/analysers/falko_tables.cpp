#include "driversupport/devices/analysers/falko_tables.h"

#include "support/driver_types.h"

namespace {

using namespace analyser;
using namespace quantity;
using enum Raw;
using enum ValueKind;

constexpr VariableRow kSet[] = {
    kVoltage,
    kLineVoltage,
    kCurrent.Of(Phases::kL123),
    kApparentPower.TotalStored().StoredAs(0x0000),
    kActivePower.PhasesStored(),
    kCapacitivePower.PhasesStored(),
    kInductivePower.PhasesStored(),
    kPowerFactor,
    kVoltageDistortion,
    kCurrentDistortion,
    kFrequency,
    kNeutralCurrent,
    kNeutralCurrent.Named(L"AEL$", "574/575/577").Codes({1790}).ExtremeCodeStep(50),
    kCosine.Total(),
};
constexpr VariableRow kAnalogInputs[] = {
    Measured(L"AI$#", Phases::kNone, "565#/576#/578#", kUnitsVolt, 0, 3, {1774})
        .Decimals(3, 3)
        .StoredAs(0x0000)
        .ExtremeCodeStep(0),
};
constexpr VariableGroup kVariables[] = {
    {kSet},
    {kAnalogInputs, kInstant, 1, 3},
    {kSet, kMaximum},
    {kAnalogInputs, kMaximum, 1, 3},
    {kSet, kMinimum},
    {kAnalogInputs, kMinimum, 1, 3},
    {kEnergies},
    AtEnd(kEnergies, kBegin),
    AtEnd(kEnergies, kEnd),
    {kDemandsStoringPresent},
    Run<kFundamental>(),
    Run<kHarmonic>(2, 15),
    Run<kDigitalInput>(1, 4),
    Run<kDigitalOutput>(1, 2),
    Run<kCurrentSpectrum>(),
    {kTimeAndStatus},
};

constexpr Field kLeakage[] = {{80, L"AEL$", kU32, 0.001}};
constexpr Field kInput[] = {{0, L"DI#", kCoil}};

constexpr Block CardBlock(ValueKind kind) {
  return SetBlock(kind, kFalkoCardAt, 12, {kLeakage}, {}, L"AII# AELI MDI2");
}
constexpr Block kBlocks[] = {
    PhasesBlock(kInstant),
    NetworkBlock(kInstant, 34),
    PhasesBlock(kMaximum),
    NetworkBlock(kMaximum, 34),
    PhasesBlock(kMinimum),
    NetworkBlock(kMinimum, 34),
    CardBlock(kInstant),
    CardBlock(kMaximum),
    CardBlock(kMinimum),
    CurrentHarmonicsBlock(0),
    CurrentHarmonicsBlock(1),
    CurrentHarmonicsBlock(2),
    {1, 16, 4, {{{kInput, 16, kInstant, 1, 4, 1}}}, 0, 0, L"DI1"},
    OutputsBlock(L"DO1"),
};

constexpr Spectrum kSpectra[] = {{L"ARMA*", L"ARM#A*", 15}};
constexpr auto kUnits = Joined(kUsualUnits, {kCurrentUnits,
                                             {L"AI1", false, 0, L"AI$1"},
                                             {L"AI2", false, 0, L"AI$2"},
                                             {L"AI3", false, 0, L"AI$3"},
                                             {L"ARM", false, 0, L"ARM+A*"}});

constexpr DeviceModel kDevice = {
    .type = driver_type::kFalko,
    .flags = 0xFF,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .resets = kResets,
    .outputs = kOutputs,
    .file_tag = "DrvFalko",
    .header = kUsualHeader,
    .counters = kCounters,
    .computed = kComputed,
    .units = kUnits,
    .spectra = kSpectra,
    .switches = L"DI#",
};
constexpr uint32_t kCodes[] = {343};
constexpr AnalyserModel kModel = {
    .device = kDevice, .codes = kCodes, .demands = kConsumedDemands, .resets_fixed_demand = true};

}  // namespace

const AnalyserTables& FalkoTables() {
  static const AnalyserTables tables(kModel);
  return tables;
}
