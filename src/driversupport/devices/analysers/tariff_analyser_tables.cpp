#include "driversupport/devices/analysers/tariff_analyser_tables.h"

#include "driversupport/devices/common/analyser_tables.h"
#include "driversupport/devices/common/korvex_station.h"
#include "support/driver_types.h"

namespace {

using namespace quantity;
using enum Phases;
using enum Raw;
using enum ValueKind;

constexpr VariableRow kValues[] = {
    kVoltage.Of(kL123Total).PhasesStored(),
    kLineVoltage,
    kVoltage.Of(kNone).Named(L"VI123", "157 934").Unstored(),
    kCurrent.PhasesStored(),
    kApparentPower.TotalStored().StoredAs(0x0000),
    kActivePower.PhasesStored().StoredAs(0x0000),
    kCapacitivePower.PhasesStored().StoredAs(0x0000),
    kInductivePower.PhasesStored().StoredAs(0x0000),
    kPowerFactor,
    kFrequency,
};

constexpr Row OfTariff(const Row& energy, const wchar_t* name, const char* title) {
  return energy.Named(name, title).CodeStep(100).Flags(kLogged);
}
constexpr VariableRow kTariffEnergies[] = {
    OfTariff(kActiveEnergy, L"AET#", "166 t"),
    OfTariff(kInductiveEnergy, L"IET#", "167 t"),
    OfTariff(kCapacitiveEnergy, L"CET#", "168 t"),
    OfTariff(kGeneratedActiveEnergy, L"NAET#", "207 t"),
    OfTariff(kGeneratedInductiveEnergy, L"NIET#", "210 t"),
    OfTariff(kGeneratedCapacitiveEnergy, L"NCET#", "213 t"),
};
constexpr Row kDemand = kPresentDemand.Of(kNone);
constexpr VariableRow kTariffDemands[] = {
    kDemand.Named(L"MDIT#", "32329 t"),
    kStoredDemand.Of(kNone).Named(L"MDMXT#", "271 t").StoredAs(0x0000),
};
constexpr VariableRow kExtended[] = {kVoltageDistortion, kCurrentDistortion, kNeutralCurrent};

constexpr Row OverTariffs(const Row& energy) { return energy.Unstored().Flags(kStoredByTariff); }
constexpr VariableRow kTotalEnergies[] = {
    OverTariffs(kActiveEnergy),
    OverTariffs(kInductiveEnergy),
    OverTariffs(kCapacitiveEnergy),
    OverTariffs(kGeneratedActiveEnergy),
    OverTariffs(kGeneratedInductiveEnergy),
    OverTariffs(kGeneratedCapacitiveEnergy),
};
constexpr Row kLargestDemand = kDemand.Named(L"MDMX", "271").Flags(kStoredOnly);

constexpr VariableGroup kVariables[] = {
    {kValues},
    {kTariffEnergies, kInstant, 1, kAnalyserTariffs},
    AtEnd(kTariffEnergies, kBegin, kAnalyserTariffs),
    AtEnd(kTariffEnergies, kEnd, kAnalyserTariffs),
    {kTariffDemands, kInstant, 1, kAnalyserTariffs},
    {kExtended},
    {kTotalEnergies},
    AtEnd(kTotalEnergies, kBegin),
    AtEnd(kTotalEnergies, kEnd),
    Run<kLargestDemand>(),
    {kTimeAndStatus},
};

// at, variable, raw, scale
constexpr Field kPhase[] = {{0, L"VI#", kU32},
                            {2, L"AI#", kU32, 0.001},
                            {4, L"API#", kS32, kOwnScale},
                            {6, L"IPI#", kS32, kOwnScale},
                            {8, L"CPI#", kS32, kOwnScale},
                            {10, L"PFI#", kS32, 0.01}};
constexpr Field kNetwork[] = {{48, L"PFI", kS32, 0.01},  {50, L"HZI", kU32, 0.1},
                              {52, L"VAI", kU32, 0.001}, {54, L"VI12", kU32},
                              {56, L"VI23", kU32},       {58, L"VI31", kU32}};
constexpr Field kTariff[] = {{0, L"AET#", kU32, kOwnScale},  {2, L"IET#", kU32, kOwnScale},
                             {4, L"CET#", kU32, kOwnScale},  {6, L"NAET#", kU32, kOwnScale},
                             {8, L"NIET#", kU32, kOwnScale}, {10, L"NCET#", kU32, kOwnScale}};
constexpr Field kNeutral[] = {{82, L"ANI", kU32, 0.001}};
constexpr Field kDistortion[] = {{84, L"DVI#", kU32, 0.1}, {90, L"DAI#", kU32, 0.1}};

constexpr Block kBlocks[] = {
    {4, 0, 62, {{{kPhase, 2, kInstant, 1, 3, 12}, {kNetwork}}}},
    {4,
     kTariffRegistersAt,
     kAnalyserTariffs* kTariffRegisters,
     {{{kTariff, kTariffRegistersAt, kInstant, 1, kAnalyserTariffs, kTariffRegisters}}},
     0,
     kDemandReset},
    // Every model with a neutral current also tells the distortion.
    {4, 82, 14, {{{kNeutral}, {kDistortion, 0, kInstant, 1, 3, 2}}}, 0, 0, L"DVI1"},
};
constexpr Reset kResets[] = {{kDemandReset, {}}};

constexpr CounterRange kCounters[] = {NineDigits(L"AET# IET# CET# NAET# NIET# NCET#")};

#define OVER_TARIFFS(energy)                                                                     \
  {energy, Rule::kIncreases, {energy L"T#"}}, {energy L"B", Rule::kSumBefore, {energy L"T#"}}, { \
    energy L"E", Rule::kSum, { energy L"T#" }                                                    \
  }
constexpr Computed kComputed[] = {
    {L"VI", Rule::kMean, {L"VI#"}},
    {L"AI", Rule::kMean, {L"AI#"}},
    {L"VI123", Rule::kMean, {L"VI12", L"VI23", L"VI31"}},
    kApparentPowers,
    {L"API", Rule::kSum, {L"API#"}},
    {L"CPI", Rule::kSum, {L"CPI#"}},
    {L"IPI", Rule::kSum, {L"IPI#"}},
    OVER_TARIFFS(L"AE"),
    OVER_TARIFFS(L"IE"),
    OVER_TARIFFS(L"CE"),
    OVER_TARIFFS(L"NAE"),
    OVER_TARIFFS(L"NIE"),
    OVER_TARIFFS(L"NCE"),
    {L"MDMX", Rule::kLargest, {L"MDMXT#"}},
};
constexpr auto kUnits = Joined(analyser::kUsualUnits, {analyser::kCurrentUnits});

constexpr DeviceModel Model(const wchar_t* type, const char* file_tag) {
  return {.type = type,
          .flags = 0x76,
          .rates = KorvexStation::kRates,
          .variables = kVariables,
          .blocks = kBlocks,
          .resets = kResets,
          .file_tag = file_tag,
          .header = kThdHeader,
          .counters = kCounters,
          .computed = kComputed,
          .units = kUnits};
}
constexpr DeviceModel kDunmar = Model(driver_type::kDunmar, "DrvDunmar");
constexpr DeviceModel kBosk = Model(driver_type::kBosk, "DrvBosk");

}  // namespace

const ModelTables& DunmarTables() {
  static const ModelTables tables(kDunmar);
  return tables;
}

const ModelTables& BoskTables() {
  static const ModelTables tables(kBosk);
  return tables;
}
