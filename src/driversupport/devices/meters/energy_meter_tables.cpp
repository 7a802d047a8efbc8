#include "driversupport/devices/meters/energy_meter_tables.h"

#include "driversupport/devices/common/channel_rows.h"
#include "driversupport/devices/common/quantities.h"
#include "driversupport/history/std_format.h"
#include "support/driver_types.h"

namespace {

using enum ValueKind;
using enum Raw;

constexpr uint32_t kLive = 0x14, kLogged = 0x76, kAtEnds = 0x60;
constexpr int kActive = kUnitsWattHour;
constexpr int kInductive = kUnitsVarHourInductive, kCapacitive = kUnitsVarHourCapacitive;
constexpr int kTariffs = 3;

constexpr VariableRow Energy(const wchar_t* name, const char* title, int units,
                             uint16_t type = kNotStored, uint16_t code = 0) {
  constexpr int kCodesOfTariff = 8;
  const uint32_t flags = type == kNotStored ? kLive : kLogged;
  return {name, Phases::kNone, title, kCounted, units,         3, 3,
          1,    flags,         type,  {code},   kCodesOfTariff};
}

constexpr VariableRow kPartials[] = {
    Energy(L"PAE", "32280", kActive),      Energy(L"PCE", "33860", kCapacitive),
    Energy(L"PIE", "33862", kInductive),   Energy(L"PNAE", "33864", kActive),
    Energy(L"PNCE", "33865", kCapacitive), Energy(L"PNIE", "33866", kInductive),
};

// The meters have six counters in this order, three times over or more.
constexpr std::array<Field, 6> Counters(std::array<const wchar_t*, 6> names) {
  std::array<Field, 6> fields = {};
  for (int i = 0; i < 6; ++i) fields[i] = {2 * i, names[i], kU32, 0.01};
  return fields;
}
constexpr auto kTotalFields = Counters({L"AE", L"NAE", L"IE", L"NCE", L"NIE", L"CE"});
constexpr auto kPartialFields = Counters({L"PAE", L"PNAE", L"PIE", L"PNCE", L"PNIE", L"PCE"});
constexpr auto kTariffFields = Counters({L"AET#", L"NAET#", L"IET#", L"NCET#", L"NIET#", L"CET#"});

// function, start, count, fields, "none yet", stale after, only with
constexpr Block kTotalsBlock = {4, 0, 12, {{{kTotalFields}}}};
constexpr Block kPartialsBlock = {4, 48, 12, {{{kPartialFields, 48}}}, 0, 0, L"PAE"};

// The coils that switch the outputs. Their states are read in the opposite order.
constexpr Output kOutputs[] = {{L"DO1", 0}, {L"DO2", 1}};
constexpr int kRates[] = {1200, 2400, 4800, 9600, 19200};
constexpr CounterRange kCounters[] = {
    {L"AE CE IE NAE NCE NIE AET# CET# IET# NAET# NCET# NIET#", 9'999'999, 9'799'999.02},
    {L"C#", 4'294'967'295.0, 4'209'067'949.1, 1, kPulsesAnHour}};
constexpr UnitGroup kUnits[] = {
    {L"AE", true, 1, L"AE NAE PAE PNAE AET# NAET#"},
    {L"CE-IE", true, 1, L"CE IE NCE NIE PCE PIE PNCE PNIE CET# IET# NCET# NIET#"},
};

constexpr DeviceModel Meter(const wchar_t* type, const char* tag, uint32_t code,
                            std::span<const VariableGroup> variables,
                            std::span<const Block> blocks) {
  return {.type = type,
          .flags = 0x7E,
          .rates = kRates,
          .variables = variables,
          .blocks = blocks,
          .identity = {4, 10000, 10'000'000, code},
          .outputs = kOutputs,
          .file_tag = tag,
          .header = quantity::kMeterHeader,
          .counters = kCounters,
          .units = kUnits,
          .switches = L"DI#"};
}

// These codes are stored in thousandths, of which 32 bits hold less than the meter counts.
constexpr VariableRow kUlvaneTotals[] = {
    Energy(L"AE", "166", kActive, kStdDouble, 46),
    Energy(L"CE", "168", kCapacitive, kStdDouble, 50),
    Energy(L"IE", "167", kInductive, kStdDouble, 48),
    Energy(L"NAE", "207", kActive, kStdDouble, 47),
    Energy(L"NCE", "213", kCapacitive, kStdDouble, 51),
    Energy(L"NIE", "210", kInductive, kStdDouble, 49),
};
constexpr VariableRow kUlvaneOutput[] = {Forcible(PlainRow(L"DO#", "573#", kMean))};
constexpr VariableGroup kUlvaneVariables[] = {
    {kUlvaneTotals},
    {kPartials},
    {.rows = kUlvaneTotals, .kind = kBegin, .flags = kAtEnds},
    {.rows = kUlvaneTotals, .kind = kEnd, .flags = kAtEnds},
    {kUlvaneOutput, kInstant, 1, 2},
    {kTimeAndStatus},
};

constexpr Field kUlvaneStates[] = {{1, L"DO1", kCoil}, {0, L"DO2", kCoil}};
constexpr Block kUlvaneBlocks[] = {
    kTotalsBlock, kPartialsBlock, {1, 0, 8, {{{kUlvaneStates}}}, 0, 0, L"DO#"}};

// Older files have them in whole units.
constexpr VariableRow kSorvanTotals[] = {
    Energy(L"AE", "166", kActive, kStdDouble, 2072),
    Energy(L"CE", "168", kCapacitive, kStdDouble, 2074),
    Energy(L"IE", "167", kInductive, kStdDouble, 2073),
    Energy(L"NAE", "207", kActive, kStdDouble, 2076),
    Energy(L"NCE", "213", kCapacitive, kStdDouble, 2078),
    Energy(L"NIE", "210", kInductive, kStdDouble, 2077),
};
constexpr VariableRow kOfTariff[] = {
    Energy(L"AET#", "166 t", kActive, kStdDouble, 2000),
    Energy(L"IET#", "167 t", kInductive, kStdDouble, 2001),
    Energy(L"CET#", "168 t", kCapacitive, kStdDouble, 2002),
    Energy(L"NAET#", "207 t", kActive, kStdDouble, 2004),
    Energy(L"NCET#", "213 t", kCapacitive, kStdDouble, 2006),
    Energy(L"NIET#", "210 t", kInductive, kStdDouble, 2005),
};
constexpr VariableRow kTariffNow[] = {PlainRow(L"ACTTARIFF", nullptr)};
constexpr VariableRow kPulses[] = {
    {L"C#", Phases::kNone, "32065#", kCounted, kUnitsNone, 0, 0, -1, kLogged, 0x1000, {1750}}};

constexpr auto kSorvanVariables = [] {
  constexpr size_t kTariffRowOfTotal[] = {0, 2, 1, 3, 4, 5};
  std::array<VariableGroup, 34> groups = {};
  size_t next = 0;
  const auto add = [&](VariableGroup group) { groups[next++] = group; };
  add({kSorvanTotals});
  add({kOfTariff, kInstant, 1, kTariffs, true});
  for (ValueKind end : {kBegin, kEnd}) {
    for (size_t i = 0; i < std::size(kSorvanTotals); ++i) {
      add({{&kSorvanTotals[i], 1}, end, 0, 0, false, kAtEnds});
      add({{&kOfTariff[kTariffRowOfTotal[i]], 1}, end, 1, kTariffs, false, kAtEnds});
    }
  }
  add({kPartials});
  add({kTariffNow});
  add({kDigitalOutputRow, kInstant, 1, 2});
  add({kDigitalInputRow, kInstant, 1, 2});
  add({kPulses, kInstant, 1, 2});
  add({kPulses, kBegin, 1, 2, false, kAtEnds});
  add({kPulses, kEnd, 1, 2, false, kAtEnds});
  add({kTimeAndStatus});
  return groups;
}();

constexpr Block TariffBlock(int tariff) {
  return {4, 12 * tariff, 12, {{{kTariffFields, 12 * tariff, kInstant, tariff}}}, 0, 0, L"AET1"};
}
constexpr Field kPulseField[] = {{0, L"C#", kU32, kOwnScale}};
constexpr Field kSorvanStates[] = {{1, L"DO1", kInvertedCoil}, {0, L"DO2", kInvertedCoil}};
constexpr Field kInputField[] = {{0, L"DI#", kInvertedCoil}};
constexpr Block kSorvanBlocks[] = {
    kTotalsBlock,
    TariffBlock(1),
    TariffBlock(2),
    TariffBlock(3),
    kPartialsBlock,
    BeforeRecords({4, kMeterDecimalsAt[0], 1, {}, 0, 0, L"C1"}),
    BeforeRecords({4, kMeterDecimalsAt[1], 1, {}, 0, 0, L"C2"}),
    {4, 60, 4, {RunAt(kPulseField, 60, 2, 2)}, 0, 0, L"C#"},
    {1, 0, 8, {{{kSorvanStates}}}, 0, 0, L"DO#"},
    {1, kMeterInputsAt, 2, {RunAt(kInputField, kMeterInputsAt, 2, 1)}},
};

}  // namespace

constexpr DeviceModel kUlvaneModel =
    Meter(driver_type::kUlvane, "DrvUlvane", 426, kUlvaneVariables, kUlvaneBlocks);
constexpr DeviceModel kSorvanModel =
    Meter(driver_type::kSorvan, "DrvSorvan", 101, kSorvanVariables, kSorvanBlocks);
