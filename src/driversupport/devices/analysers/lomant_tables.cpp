#include "driversupport/devices/analysers/lomant_tables.h"

#include "driversupport/devices/common/quantities.h"
#include "driversupport/history/std_format.h"
#include "support/driver_types.h"

namespace {

using namespace quantity;
using enum Phases;
using enum Raw;
using enum ValueKind;

// It counts in milliamperes and watts, whose thousandths do not fit into 32 bits.
constexpr Row InMilliamperes(const Row& current) {
  return current.Factor(-3).Decimals(1, 1).StoredAs(kStdDouble);
}
constexpr Row InWatts(const Row& power, int decimals = 1, int shown = 1) {
  return power.Factor(0).Decimals(decimals, shown).StoredAs(kStdDouble);
}

constexpr Row kGeneratedApparent = InWatts(kGeneratedApparentPower, 1, 0);

constexpr auto Set(ValueKind kind) {
  const bool maxima = kind == kMaximum;
  const int volts = maxima ? 1 : 2;
  const auto phases_stored = [maxima](Row row) { return maxima ? row : row.PhasesStored(); };
  return std::to_array<VariableRow>({
      kVoltage.Decimals(volts, 2),
      kVoltage.Total().Decimals(volts, 2),
      kLineVoltage.Of(kLinesTotal).Decimals(volts, 2),
      InMilliamperes(kCurrent),
      InWatts(kApparentPower),
      InWatts(kActivePower),
      InWatts(kCapacitivePower),
      InWatts(kInductivePower),
      kPowerFactor.Decimals(3, 3),
      kCosine.Decimals(3, 3),
      maxima ? kGeneratedApparent.Of(kL123) : kGeneratedApparent.Of(kL123).Unstored().Flags(kLive),
      kGeneratedApparent.Total(),
      InWatts(phases_stored(kGeneratedActivePower), 3, 0),
      InWatts(phases_stored(kGeneratedCapacitivePower), 1, 0),
      InWatts(phases_stored(kGeneratedInductivePower), 1, 0),
      kGeneratedPowerFactor.Decimals(3, 3),
      kGeneratedCosine.Of(kL123).Decimals(3, 3).Samples({kSamplePfAverage, kSampleMax, 0}),
      kGeneratedCosine.Total().Decimals(maxima ? 2 : 3, 3),
      kVoltageDistortion,
      kCurrentDistortion,
      maxima ? kFrequency.Decimals(1, 0) : kFrequency.Decimals(2, 2),
      InMilliamperes(kNeutralCurrent),
      InWatts(kCapacitivePower).Named(L"ACP$*", "34742/34743 p").Unstored().Flags(kLive),
  });
}
constexpr auto kValues = Set(kInstant), kMaxima = Set(kMaximum);
constexpr VariableRow kMinima[] = {kPowerFactor.Decimals(3, 3), kCosine.Decimals(3, 3)};

constexpr Row Whole(const Row& energy, uint16_t code) {
  return energy.Codes({code}).Decimals(3, 0);
}
constexpr VariableRow kAllEnergies[] = {
    Whole(kActiveEnergy, 2072),
    Whole(kCapacitiveEnergy, 2074),
    Whole(kInductiveEnergy, 2073),
    Whole(kGeneratedActiveEnergy, 2076),
    Whole(kGeneratedCapacitiveEnergy, 2078),
    Whole(kGeneratedInductiveEnergy, 2077),
};

constexpr Row kFirstOfVoltage = kFundamentalVoltage.Decimals(2, 1);
constexpr Row kOrderOfVoltage = kVoltageHarmonic.Decimals(1, 1);
constexpr Row kFirstOfCurrent = InMilliamperes(kFundamentalCurrent);
constexpr Row kOrderOfCurrent = kCurrentHarmonic.Decimals(1, 1);
// Those of the capacitors' currents keep their places, and are disabled.
constexpr Row kFirstOfCapacitors = kFirstOfCurrent.Named(L"ARM1AC*", "34725 p").Codes({});
constexpr Row kOrderOfCapacitors =
    kOrderOfCurrent.Named(L"ARM#AC*", "34726# p").Codes({}).CodeStep(0);
constexpr Row kCapacitorsSpectrum = kCurrentSpectrum.Named(L"ARMAC*", "34727 p");

// The driver gives the values that have none their units.
constexpr VariableRow kMeasuredAlarms[] = {
    State(L"ALARM_TEMP_VALUE", "34503"),
    State(L"ALARM_TEMP_OUT", "34504"),
    State(L"ALARM_TEMP_RELAY", "34662"),
    State(L"ALARM_VOLTAGE_VALUE", "34747", kUnitsVolt),
    State(L"ALARM_VOLTAGE_OUT", "34666"),
    State(L"ALARM_VOLTAGE_RELAY", "34667"),
    State(L"ALARM_THDV_VALUE", "34509").Decimals(1, 1),
    State(L"ALARM_THDV_OUT", "34510"),
    State(L"ALARM_THDV_RELAY", "34671"),
    State(L"ALARM_THDIXI_VALUE", "34748"),
    State(L"ALARM_THDIXI_OUT", "34675"),
    State(L"ALARM_THDIXI_RELAY", "34676"),
    State(L"ALARM_THDISTEP_VALUE", "34677").Decimals(1, 1),
    State(L"ALARM_THDISTEP_OUT", "34680"),
    State(L"ALARM_THDISTEP_RELAY", "34681"),
    State(L"ALARM_THDIC_VALUE", "34749").Decimals(1, 1),
    State(L"ALARM_THDIC_OUT", "34685"),
    State(L"ALARM_THDIC_RELAY", "34686"),
    State(L"ALARM_KVARNC_VALUE", "34750", kUnitsVarCapacitive).Factor(3),
    State(L"ALARM_KVARNC_OUT", "34690"),
    State(L"ALARM_KVARNC_RELAY", "34691"),
    State(L"ALARM_COS_VALUE", "34751").Decimals(0, 2),
    State(L"ALARM_COS_OUT", "34695"),
    State(L"ALARM_COS_RELAY", "34696"),
    State(L"ALARM_UNDERCURRENT_VALUE", "34513", kUnitsAmpere),
    State(L"ALARM_UNDERCURRENT_OUT", "34514"),
    State(L"ALARM_UNDERCURRENT_RELAY", "34700"),
};
constexpr VariableRow kLeakage[] = {State(L"ALARM_LEAKAGE_C#_OUT", "34761#"),
                                    State(L"ALARM_LEAKAGE_C#_SHUT", nullptr)};
constexpr Row kLeakageRelay = State(L"ALARM_LEAKAGE_RELAY", "34763");
constexpr VariableRow kLostCurrent[] = {State(L"ALARM_LOSTIC_C#_OUT", "34762#"),
                                        State(L"ALARM_LOSTIC_C#_SHUT", nullptr)};

constexpr Row Date(const wchar_t* name) {
  return State(name, nullptr, kUnitsDateTime).Decimals(6, 0);
}
constexpr VariableRow kRelaysAndDates[] = {
    State(L"ALARM_LOSTIC_RELAY", "34764"),
    State(L"ALARM_RELAY", "34767"),
    Date(L"ALARM_TEMP_DT"),
    Date(L"ALARM_VOLTAGE_DT"),
    Date(L"ALARM_THDV_DT"),
    Date(L"ALARM_THDIXI_DT"),
    Date(L"ALARM_THDISTEP_DT"),
    Date(L"ALARM_THDIC_DT"),
    Date(L"ALARM_KVARNC_DT"),
    Date(L"ALARM_COS_DT"),
    Date(L"ALARM_UNDERCURRENT_DT"),
};
constexpr Row kStep = State(L"C#", "34728#");

constexpr VariableGroup kVariables[] = {
    {kValues},
    {kMaxima, kMaximum},
    {kMinima, kMinimum},
    {kAllEnergies},
    AtEnd(kAllEnergies, kBegin, 0, 0),
    AtEnd(kAllEnergies, kEnd, 0, 0),
    Run<kFirstOfVoltage>(),
    Run<kOrderOfVoltage>(2, 32),
    Run<kFirstOfCurrent>(),
    Run<kOrderOfCurrent>(2, 32),
    Run<kFirstOfCapacitors>(),
    Run<kOrderOfCapacitors>(2, 32),
    {kMeasuredAlarms},
    {kLeakage, kInstant, 1, kLomantSteps},
    Run<kLeakageRelay>(),
    {kLostCurrent, kInstant, 1, kLomantSteps},
    {kRelaysAndDates},
    Run<kStep>(1, kLomantSteps),
    Run<kVoltageSpectrum>(),
    Run<kCurrentSpectrum>(),
    Run<kCapacitorsSpectrum>(),
    {.rows = kTimeAndStatus, .user_decimals = 0},
};

// at, variable, raw, scale, sign at, zero with. The places are those of the values of the moment,
// two registers each.
constexpr Field kPhase[] = {{0, L"V$#", kU32, 0.01}, {4, L"A$#", kU32, 0.1}};
constexpr Field kLineVoltages[] = {
    {2, L"V$12", kU32, 0.01}, {20, L"V$23", kU32, 0.01}, {38, L"V$31", kU32, 0.01}};
constexpr Field kPowers[] = {
    {0, L"AP$#", kSplitS32, 0.1},          {2, L"IP$#", kS32NegatedByPower, 0.1},
    {4, L"CP$#", kS32NegatedByPower, 0.1}, {6, L"VA$#", kS32NegatedByPower, 0.1},
    {8, L"PF$#", kS32ByPower, 0.001},      {10, L"COS$#", kS32ByPower, 0.001},
};
constexpr Field kNetwork[] = {
    {0, L"HZ$", kU32, 0.01},
    {2, L"AN$", kU32, 0.1},
    {4, L"V$", kU32, 0.01},
    {6, L"V$123", kU32, 0.01},
    {8, L"A$", kU32, 0.1},
    {22, L"DV$1", kU32, 0.1},
    {24, L"DV$2", kU32, 0.1},
    {26, L"DV$3", kU32, 0.1},
    {28, L"DA$1", kU32, 0.1, 0, L"A$1"},
    {30, L"DA$2", kU32, 0.1, 0, L"A$2"},
    {32, L"DA$3", kU32, 0.1, 0, L"A$3"},
};
constexpr Field kBankPowers[] = {{0, L"ACP$1", kU32, 0.01},
                                 {2, L"ACP$2", kU32, 0.01},
                                 {4, L"ACP$3", kU32, 0.01},
                                 {6, L"ACP$", kU32, 0.01}};

// The same fields among the maxima, each of which takes four registers.
template <const auto& fields>
constexpr auto kSpread = [] {
  auto spread = std::to_array(fields);
  for (Field& field : spread) field.at *= 2;
  return spread;
}();

constexpr Field kFactorMinima[] = {
    {0, L"PFMN1", kS32, 0.001},   {4, L"COSMN1", kS32, 0.001}, {8, L"PFMN2", kS32, 0.001},
    {12, L"COSMN2", kS32, 0.001}, {16, L"PFMN3", kS32, 0.001}, {20, L"COSMN3", kS32, 0.001},
    {24, L"PFMN", kS32, 0.001},   {28, L"COSMN", kS32, 0.001},
};
// One channel a block: the voltages, then the currents.
constexpr Field kFundamentals[] = {
    {0, L"ARM1V1", kU32, 0.01}, {0, L"ARM1V2", kU32, 0.01}, {0, L"ARM1V3", kU32, 0.01},
    {0, L"ARM1A1", kU32, 0.1},  {0, L"ARM1A2", kU32, 0.1},  {0, L"ARM1A3", kU32, 0.1},
};
constexpr Field kHarmonics[] = {
    {0, L"ARM#V1", kU16, 0.1}, {0, L"ARM#V2", kU16, 0.1}, {0, L"ARM#V3", kU16, 0.1},
    {0, L"ARM#A1", kU16, 0.1}, {0, L"ARM#A2", kU16, 0.1}, {0, L"ARM#A3", kU16, 0.1},
};
constexpr Field kEnergyFields[] = {{0, L"AE", kU32},  {2, L"CE", kU32},  {4, L"IE", kU32},
                                   {6, L"NAE", kU32}, {8, L"NCE", kU32}, {10, L"NIE", kU32}};
constexpr Field kStepField[] = {{0, L"C#", kU16}};
constexpr Field kRelayField[] = {{0, L"ALARM_RELAY", kU16}};

constexpr int ChannelAt(int channel) {
  return 0x0A00 + 0x100 * (channel / 3) + 0x40 * (channel % 3);
}
constexpr Block Plain(int start, int count, std::span<const Field> fields,
                      ValueKind kind = kInstant) {
  return {4, start, count, {{{fields, start, kind}}}};
}
constexpr Block Fundamental(int channel) {
  return Plain(ChannelAt(channel), 2, std::span(kFundamentals + channel, 1));
}
constexpr Block Harmonics(int channel) {
  const int start = ChannelAt(channel) + 2;
  return {4, start, 31, {{{std::span(kHarmonics + channel, 1), start, kInstant, 2, 31, 1}}}};
}
// The driver decodes these.
constexpr Block Alarm(int alarm) {
  return WithId(kLomantAlarmBlock + alarm, {4, 0x1800 + 16 * alarm, 10});
}
constexpr Block StepAlarm(int alarm, int start) {
  return WithId(kLomantAlarmBlock + alarm, {4, start, 2 * kLomantSteps + 1});
}
constexpr Block AlarmDate(int alarm) {
  return WithId(kLomantDateBlock + alarm, {4, 0x1900 + 16 * alarm, 4});
}

constexpr uint32_t kNoMaxima = 0x80000001, kNoMinima = 0x7FFFFFFF;

// clang-format off
constexpr Block kBlocks[] = {
    {4, 0, 54, {{{kPhase, 0, kInstant, 1, 3, 18}, {kPowers, 6, kInstant, 1, 3, 18}, {kLineVoltages}}}},
    {4, 0x0036, 34, {{{kNetwork, 0x0036}, {kPowers, 0x0036 + 10}}}},
    {4, 0x0200, 108, {{{kSpread<kPhase>, 0x0200, kMaximum, 1, 3, 36},
                       {kSpread<kPowers>, 0x0200 + 12, kMaximum, 1, 3, 36},
                       {kSpread<kLineVoltages>, 0x0200, kMaximum}}}, kNoMaxima, kLomantExtremes},
    {4, 0x026C, 68, {{{kSpread<kNetwork>, 0x026C, kMaximum},
                      {kSpread<kPowers>, 0x026C + 20, kMaximum}}}, kNoMaxima, kLomantExtremes},
    {4, 0x0400, 32, {{{kFactorMinima, 0x0400}}}, kNoMinima, kLomantExtremes},
    Fundamental(0), Fundamental(1), Fundamental(2), Fundamental(3), Fundamental(4), Fundamental(5),
    Harmonics(0), Harmonics(1), Harmonics(2), Harmonics(3), Harmonics(4), Harmonics(5),
    Plain(0x0600, 12, kEnergyFields),
    Alarm(0), Alarm(1), Alarm(2), Alarm(3), Alarm(4), Alarm(5), Alarm(6), Alarm(7), Alarm(8),
    StepAlarm(9, 0x1890), StepAlarm(10, 0x18C0),
    {4, 0x1730, 16, {{{kStepField, 0x1730, kInstant, 1, kLomantSteps, 1}}}},
    Plain(0x1700, 8, kBankPowers),
    Plain(0x1708, 16, kSpread<kBankPowers>, kMaximum),
    AlarmDate(0), AlarmDate(1), AlarmDate(2), AlarmDate(3), AlarmDate(4), AlarmDate(5),
    AlarmDate(6), AlarmDate(7), AlarmDate(8),
    Plain(0x18F8, 1, kRelayField),
};
// clang-format on

constexpr Reset kResets[] = {{.which = kLomantExtremes, .coils = {0x3010}, .function = 15}};
constexpr int kRates[] = {9600, 19200, 38400, 57600};

// Voltages and frequencies in hundredths, power factors in thousandths.
constexpr StdHeader kHeader[] = {{0x5000, 310, kSavePeriod}, {0x2000, 320, -2}, {0x2000, 321, -3},
                                 {0x2000, 475, -2},          {0x2000, 495, -3}, {0x2000, 392, 1},
                                 {0x2000, 393, -3}};
constexpr CounterRange kCounters[] = {NineDigits(L"AE CE IE NAE NCE NIE")};
constexpr Computed kComputed[] = {{L"NAP$", Rule::kSum, {L"NAP$#"}},
                                  {L"NCP$", Rule::kSum, {L"NCP$#"}},
                                  {L"NIP$", Rule::kSum, {L"NIP$#"}}};
constexpr Spectrum kSpectra[] = {{L"ARMV*", L"ARM#V*", 31}, {L"ARMA*", L"ARM#A*", 31}};
constexpr UnitGroup kUnits[] = {
    {L"D", false, 1, L"DVI* DAI*"},
    {L"V", true, 1, L"V$* ARM1V*"},
    {L"A", true, 1, L"A$* AN$ ARM1A*"},
    {L"HZ", false, 1, L"HZ$"},
    {L"AP-VA", true, 1, L"VA$* AP$* NVA$* NAP$*"},
    {L"CP-IP", true, 1, L"CP$* IP$* NCP$* NIP$*"},
    {L"AE-VAE", true, 1, L"AE NAE AEB NAEB AEE NAEE"},
    {L"CE-IE", true, 1, L"CE IE NCE NIE CEB IEB NCEB NIEB CEE IEE NCEE NIEE"},
    {L"ARM", false, 1, L"ARM+V* ARM+A* ARM+AC*"},
    {L"PF", false, 1, L"PF$* NPF$*"},
    {L"COS", false, 1, L"COS$* NCOS$*"},
};

constexpr DeviceModel kModel = {
    .type = driver_type::kLomant,
    .flags = 0xF7,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .resets = kResets,
    .file_tag = "DrvLomant",
    .header = kHeader,
    .counters = kCounters,
    .computed = kComputed,
    .units = kUnits,
    .spectra = kSpectra,
};

}  // namespace

const ModelTables& LomantTables() {
  static const ModelTables tables(kModel);
  return tables;
}
