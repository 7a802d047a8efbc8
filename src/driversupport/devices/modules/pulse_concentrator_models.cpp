// The four pulse concentrators: their tables, how each is recognised, and how its line is changed.
#include "driversupport/devices/common/channel_rows.h"
#include "driversupport/devices/modules/pulse_concentrator.h"
#include "support/driver_types.h"
#include "tools/format.h"

namespace {

using enum ValueKind;

constexpr uint32_t kAtEnds = 0x60, kFlow = 0x76, kAll = 0x7E;

// name, phases, title, samples, units, factor, decimals, user decimals, flags, type, codes
constexpr VariableRow kCounterRow[] = {Forcible(
    {L"C#", Phases::kNone, "32065#", kCounted, kUnitsNone, 0, 0, -1, kAll, 0x1000, {1750}})};
constexpr VariableRow kFlowRow[] = {{.name = L"F#",
                                     .phases = Phases::kNone,
                                     .title = "34204#",
                                     .samples = kMean,
                                     .units = kUnitsNone,
                                     .units_factor = 0,
                                     .decimals = 1,
                                     .user_decimals = -1,
                                     .flags = kFlow,
                                     .variable_class = VariableClass::kFlow}};
constexpr VariableRow kPulseRow[] = {Forcible(PlainRow(L"DOP#", "34205 - 573#"))};

template <int kInputs, int kOutputs>
constexpr VariableGroup kVariables[] = {
    {kDigitalInputRow, kInstant, 1, kInputs},
    {kCounterRow, kInstant, 1, kInputs},
    {kCounterRow, kBegin, 1, kInputs, false, kAtEnds},
    {kCounterRow, kEnd, 1, kInputs, false, kAtEnds},
    {kFlowRow, kInstant, 1, kInputs},
    {kDigitalOutputRow, kInstant, 1, kOutputs},
    {kPulseRow, kInstant, 1, kOutputs},
    {kTimeAndStatus},
};

constexpr Field kCount[] = {{0, L"C#", Raw::kU32}};

// function, start, count, fields
template <int kInputs, int kOutputs>
constexpr Block kBlocksWithOutputs[] = {
    {4, 0, 2 * kInputs, {RunAt(kCount, 0, kInputs, 2)}},
    {4, 0x2000, (kInputs + 15) / 16, {RunAt(kInputBits, 0x2000, kInputs)}},
    {4, 0x1000, 1, {RunAt(kOutputBits, 0x1000, kOutputs)}},
};
constexpr Block kZephanBlocks[] = {
    {4, 0, 4, {RunAt(kInputBits, 0, 50)}},
    {4, 128, 100, {RunAt(kCount, 128, 50, 2)}},
};
// Its inputs are one number of 32 bits, so the later ones come first.
constexpr Block kAbrelBlocks[] = {
    {3,
     2,
     54,
     {{RunAt(kCount, 8, 24, 2), RunAt(kInputBits, 3, 16), {kInputBits, 2, kInstant, 17, 8}}}},
};

constexpr StdHeader kHeader[] = {{0x2000, 392, 1}, {0x5000, 310, kSavePeriod}};
constexpr CounterRange kCounters[] = {{L"C#", 4'294'967'295.0, 4'209'067'949.1, 1, kPulsesAnHour}};
constexpr UnitGroup kUnits[] = {{L"C1", true, 1, L"C#", 0}, {L"F1", true, 1, L"F#", 0}};

constexpr DeviceModel Concentrator(const wchar_t* type, const char* tag, std::span<const int> rates,
                                   std::span<const VariableGroup> variables,
                                   std::span<const Block> blocks, const Identity& identity = {}) {
  return {.type = type,
          .flags = kAll,
          .rates = rates,
          .variables = variables,
          .blocks = blocks,
          .identity = identity,
          .file_tag = tag,
          .header = kHeader,
          .counters = kCounters,
          .units = kUnits,
          .switches = L"DI# DO#"};
}

constexpr int kYaldenRates[] = {9600, 19200};  // its codes begin at 1
constexpr int kZephanRates[] = {19200};
constexpr int kAbrelRates[] = {9600, 4800, 2400, 1200};

constexpr ConcentratorModel kYalden = {
    .tables = Concentrator(driver_type::kYalden, "DrvYalden", kYaldenRates, kVariables<4, 4>,
                           kBlocksWithOutputs<4, 4>, {4, 0x3503, 1'000'000, 903}),
    .outputs = 4,
    .takes_whole_counter = true,
    .input_tag = L"DigitalInput"};
constexpr ConcentratorModel kXarel = {
    .tables = Concentrator(driver_type::kXarel, "DrvXarel", kYaldenRates, kVariables<25, 12>,
                           kBlocksWithOutputs<25, 12>, {4, 0x3503, 1'000'000, 904}),
    .outputs = 12,
    .takes_whole_counter = true,
    .input_tag = L"DigitalInput"};
constexpr ConcentratorModel kZephan = {
    .tables = Concentrator(driver_type::kZephan, "DrvZephan", kZephanRates, kVariables<50, 0>,
                           kZephanBlocks, {4, 10000, 1'000'000, 900}),
    .counters_at = 128};
constexpr ConcentratorModel kAbrel = {
    .tables =
        Concentrator(driver_type::kAbrel, "DrvAbrel", kAbrelRates, kVariables<24, 0>, kAbrelBlocks),
    .function = 3,
    .counters_at = 8};

template <const ConcentratorModel& kModel>
const ModelTables& ConcentratorTables() {
  static const ModelTables tables(kModel.tables);
  return tables;
}

constexpr int kTries = 3;
constexpr int kAbrelVersion = 4;  // a register

}  // namespace

QDDriverDeviceYalden::QDDriverDeviceYalden()
    : QDPulseConcentrator(ConcentratorTables<kYalden>(), kYalden) {}

bool QDDriverDeviceYalden::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                     int baud) {
  constexpr int kStation = 0x3000, kRate = 0x3001, kSlow = 1, kFast = 2;
  if (baud != 0 && RateCode(baud) < 0) return false;
  ModbusStation instrument = Station(connection);
  if (!Attempt(kTries, [&] { return instrument.ReadToWriteBack(kRate, 1); })) return false;
  const int present = instrument.Register(kRate);
  const int code = baud == 0 ? present : kSlow + RateCode(baud);
  if (station < 1 && code == present) return true;
  const uint16_t settings[] = {LowWord(station < 1 ? StNum() : station),
                               LowWord(code == kSlow ? kSlow : kFast)};
  return Attempt(kTries, [&] { return instrument.WriteRegisters(kStation, settings); });
}

QDDriverDeviceAbrel::QDDriverDeviceAbrel()
    : QDPulseConcentrator(ConcentratorTables<kAbrel>(), kAbrel) {}

bool QDDriverDeviceAbrel::ReadVersion(QDDriverConnection& connection, bool probe) {
  constexpr int kFirstVersion = 15;
  ModbusStation station = Station(connection);
  if (!station.ReadIdentity(kAbrelVersion, 1, kAbrel.function)) return false;
  return probe || station.Register(kAbrelVersion) >= kFirstVersion || RefuseModel();
}

bool QDDriverDeviceAbrel::ReadCfgVersion(ModbusStation& station, CDeviceCfg& cfg) {
  if (!station.ReadRegisters(kAbrelVersion, 1, kAbrel.function)) return false;
  cfg.SetVersion(QDFormat(L"%d", int{station.Register(kAbrelVersion)}));
  return true;
}

bool QDDriverDeviceAbrel::SetupDeviceCommunications(QDDriverConnection& connection, int station,
                                                    int baud) {
  constexpr int kLine = 1, kRateBits = 0x03, kWritten = 0x80;
  if (baud != 0 && RateCode(baud) < 0) return false;
  ModbusStation instrument = Station(connection);
  if (!Attempt(kTries, [&] { return instrument.ReadToWriteBack(kLine, 1, kAbrel.function); }))
    return false;
  const int present = instrument.Register(kLine) & kRateBits;
  const int code = baud == 0 ? present : RateCode(baud);
  if (station < 1 && code == present) return true;
  const uint16_t settings = TwoBytes(station < 1 ? StNum() : station, kWritten | code);
  return Attempt(kTries, [&] { return instrument.WriteRegister(kLine, settings); });
}

QDDriverTCPDeviceXarel::QDDriverTCPDeviceXarel()
    : DeviceWithLine(ConcentratorTables<kXarel>(), kXarel) {}

QDDriverTCPDeviceZephan::QDDriverTCPDeviceZephan()
    : DeviceWithLine(ConcentratorTables<kZephan>(), kZephan) {}

bool QDDriverTCPDeviceZephan::ReadCfgVersion(ModbusStation& station, CDeviceCfg& cfg) {
  return cfg.ReadVersionText(station, kZephan.function);
}
