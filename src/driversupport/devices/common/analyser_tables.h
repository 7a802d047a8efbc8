#pragma once

#include "driversupport/devices/common/demand_device.h"
#include "driversupport/devices/common/quantities.h"

// The family of panel analysers keeps three sets of registers of one layout: the values of the
// moment, their maxima and their minima.
constexpr int kSetSize = 96;

// What a model of the family says beyond the tables of any device.
struct AnalyserModel {
  const DeviceModel& device;
  // The number at register 10000, divided, is one of the codes.
  uint32_t divisor = 1'000'000;
  std::span<const uint32_t> codes;
  // Of the phases, then of the three together; then the same of generated power.
  std::span<const QDDemandDevice::DemandNames> demands;
  int phases = 3;
  int demand_at = 68;
  // It tells no sums of the phases' powers: the driver works them out.
  bool sums_phases = true;
  // Nor a phase's apparent power: that is its voltage times its current.
  bool apparent_from_voltage = true;
  bool demand_is_option = true;
  // The demand of a fixed window is shown while it grows; else only when it ends, at a save.
  bool shows_fixed_window = true;
  bool chooses_window = true;
  // Without a sliding window its demand is reset together with the extremes.
  bool resets_fixed_demand = false;
};

// Those tables with every name looked up.
class AnalyserTables : public ModelTables {
 public:
  enum Quantity {
    kVoltage,
    kCurrent,
    kApparent,
    kActive,
    kCapacitive,
    kInductive,
    kFactor,
    kCosine
  };
  static constexpr int kTotal = 3;  // as a phase

  explicit AnalyserTables(const AnalyserModel& model);

  const AnalyserModel& Analyser() const { return model_; }
  // The variable of a phase, from 0 on; -1 when the model has none.
  int Index(Quantity quantity, bool generated, ValueKind kind, int phase) const {
    return indexes_[quantity][generated][static_cast<int>(kind)][phase];
  }

 private:
  const AnalyserModel& model_;
  int indexes_[kCosine + 1][2][3][kTotal + 1];
};

// Rows that several of the models have.
namespace analyser {

constexpr ValueKind kKinds[] = {ValueKind::kInstant, ValueKind::kMaximum, ValueKind::kMinimum};

// A block of one set, by its place there.
constexpr Block SetBlock(ValueKind kind, int offset, int count, FieldGroup first = {},
                         FieldGroup second = {}, const wchar_t* only_with = L"") {
  const int base = kSetSize * static_cast<int>(kind);
  for (FieldGroup* group : {&first, &second}) {
    group->offset += base;
    group->kind = kind;
  }
  const bool extremes = kind != ValueKind::kInstant, maxima = kind == ValueKind::kMaximum;
  const uint32_t none_yet = maxima ? 0x80000001 : 0x7FFFFFFF;
  // The largest demand lies among the maxima.
  const uint32_t stale_after = maxima ? kExtremesReset | kDemandReset : kExtremesReset;
  return {4,
          base + offset,
          count,
          {first, second},
          extremes ? none_yet : 0,
          extremes ? stale_after : 0,
          only_with};
}

// The powers that follow them depend on a sign; the driver sorts them out.
inline constexpr Field kPhaseFields[] = {{0, L"V$#", Raw::kU32, 0.1},
                                         {2, L"A$#", Raw::kU32, 0.001}};
constexpr Block PhasesBlock(ValueKind kind, std::span<const Field> totals = {}) {
  return SetBlock(kind, 0, 40, {kPhaseFields, 0, kind, 1, 3, 10}, {totals});
}

// at, variable, raw, scale, sign at, zero with. Only the first set has the energies.
inline constexpr Field kNetworkFields[] = {
    {40, L"HZ$", Raw::kU32, 0.1},
    {42, L"V$12", Raw::kU32, 0.1},
    {44, L"V$23", Raw::kU32, 0.1},
    {46, L"V$31", Raw::kU32, 0.1},
    {48, L"DV$1", Raw::kU32, 0.1},
    {50, L"DV$2", Raw::kU32, 0.1},
    {52, L"DV$3", Raw::kU32, 0.1},
    {54, L"DA$1", Raw::kU32, 0.1, 0, L"A$1"},
    {56, L"DA$2", Raw::kU32, 0.1, 0, L"A$2"},
    {58, L"DA$3", Raw::kU32, 0.1, 0, L"A$3"},
    IfThere({70, L"A$", Raw::kU32, 0.001}),
    IfThere({72, L"AN$", Raw::kU32, 0.001}),
};
inline constexpr Field kEnergyFields[] = {
    {60, L"AE", Raw::kU32, 0.001}, {62, L"IE", Raw::kU32, 0.001}, {64, L"CE", Raw::kU32, 0.001}};
constexpr Block NetworkBlock(ValueKind kind, int count, std::span<const Field> more = {}) {
  Block block = SetBlock(kind, 40, count, {kNetworkFields}, {more});
  if (kind == ValueKind::kInstant) block.groups[2] = {kEnergyFields};
  return block;
}

// Of the second and third phase.
constexpr Block PhaseDemandsBlock(ValueKind kind) { return SetBlock(kind, 82, 4, {}, {}, L"MDI2"); }

// One phase's fundamental, and its orders 2 to 15 in whole per cent.
inline constexpr Field kCurrentFundamentals[] = {{0, L"ARM1A1", Raw::kU32, 0.001},
                                                 {0, L"ARM1A2", Raw::kU32, 0.001},
                                                 {0, L"ARM1A3", Raw::kU32, 0.001}};
inline constexpr Field kCurrentHarmonics[] = {
    {0, L"ARM#A1", Raw::kU32}, {0, L"ARM#A2", Raw::kU32}, {0, L"ARM#A3", Raw::kU32}};
constexpr Block HarmonicsBlock(int start, const Field& fundamental, const Field& harmonic) {
  return {.function = 4,
          .start = start,
          .count = 30,
          .groups = {{{std::span(&fundamental, 1), start},
                      {std::span(&harmonic, 1), start + 2, ValueKind::kInstant, 2, 14, 2}}},
          .only_with = fundamental.variable};
}
constexpr Block CurrentHarmonicsBlock(int phase) {
  return HarmonicsBlock(500 + 30 * phase, kCurrentFundamentals[phase], kCurrentHarmonics[phase]);
}
constexpr quantity::Row kFundamental = quantity::kFundamentalCurrent.Named(L"ARM1A*", "816 p");
constexpr quantity::Row kHarmonic = quantity::kCurrentHarmonic.Named(L"ARM#A*", "564# p");

inline constexpr Field kOutputFields[] = {{0, L"DO1", Raw::kCoil}, {1, L"DO2", Raw::kCoil}};
constexpr Block OutputsBlock(const wchar_t* only_with = L"", int coils = 8) {
  return {1, 0, coils, {{{kOutputFields}}}, 0, 0, only_with};
}
inline constexpr Output kOutputs[] = {{L"DO1", 0}, {L"DO2", 1}};

// Some extremes are worked out from several blocks: after a reset all are read again.
inline constexpr Reset kResets[] = {{kExtremesReset, {2102}, true}, {kDemandReset, {2104}}};
inline constexpr int kRates[] = {1200, 2400, 4800, 9600, 19200};
inline constexpr QDDemandDevice::DemandNames kDemands[] = {
    {L"MDI1", L"MDMX1"},   {L"MDI2", L"MDMX2"},   {L"MDI3", L"MDMX3"},   {L"MDI", L"MDMX"},
    {L"NMDI1", L"NMDMX1"}, {L"NMDI2", L"NMDMX2"}, {L"NMDI3", L"NMDMX3"}, {L"NMDI", L"NMDMX"}};
constexpr std::span<const QDDemandDevice::DemandNames> kConsumedDemands(kDemands, 4);

inline constexpr CounterRange kCounters[] = {quantity::WattHours(L"AE CE IE")};
inline constexpr std::array kComputed = {
    quantity::kApparentPowers, Computed{L"AP$", Rule::kSum, {L"AP$#"}},
    Computed{L"CP$", Rule::kSum, {L"CP$#"}}, Computed{L"IP$", Rule::kSum, {L"IP$#"}}};

// name, scaled, decimals, variables; of these a model has what it has.
constexpr UnitGroup kVoltageUnits = {L"V", true, 1, L"V$* ARM1V*"};
constexpr UnitGroup kCurrentUnits = {L"A", true, 1, L"A$* AN$ AEL$ ARM1A*"};
constexpr UnitGroup kDistortionUnits = {L"D", false, 1, L"DV$* DA$*"};
constexpr UnitGroup kFrequencyUnits = {L"HZ", false, 1, L"HZ$"};
constexpr UnitGroup kPowerUnits = {L"AP-VA", true, 1, L"VA$* AP$* NVA$* NAP$*"};
constexpr UnitGroup kReactivePowerUnits = {L"CP-IP", true, 1, L"CP$* IP$* NCP$* NIP$*"};
constexpr UnitGroup kEnergyUnits = {L"AE", true, 1, L"AE NAE AET# NAET#"};
constexpr UnitGroup kReactiveEnergyUnits = {L"CE-IE", true, 1,
                                            L"CE IE NCE NIE CET# IET# NCET# NIET#"};
inline constexpr std::array kUsualUnits = {
    kVoltageUnits,       kDistortionUnits, kFrequencyUnits,     kPowerUnits,
    kReactivePowerUnits, kEnergyUnits,     kReactiveEnergyUnits};

}  // namespace analyser
