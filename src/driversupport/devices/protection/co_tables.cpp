#include "driversupport/devices/protection/co_tables.h"

#include <cwchar>

#include "driversupport/devices/common/channel_rows.h"
#include "driversupport/devices/common/variable_places.h"
#include "support/driver_types.h"
#include "tools/posted_number.h"
#include "tools/xml/xml_nodes.h"

namespace co {
namespace {

using enum Raw;

constexpr uint32_t kPast = kFlagReport | kFlagStandard;
constexpr SampleModes kFirstOne = {kSampleFirst, 0, 0}, kNoSamples = {kSampleNone, 0, 0},
                      kLowest = {kSampleMin, 0, 0};

constexpr VariableRow Flagged(VariableRow row, uint32_t flags) {
  row.flags = flags;
  return row;
}
// All sensors have one code, as each has its own file.
constexpr VariableRow Stored(const wchar_t* name, const char* title, uint16_t code,
                             SampleModes samples = kMean) {
  VariableRow row = PlainRow(name, title, samples);
  row.flags |= kPast;
  row.std_type = 0x1000;
  row.std_codes = {code};
  row.std_code_step = 0;
  return row;
}
constexpr VariableRow Count(const wchar_t* name, const char* title, uint16_t code) {
  VariableRow row = Stored(name, title, code);
  row.samples = kCounted;
  row.flags |= kFlagDiscriminable;
  return row;
}
constexpr VariableRow Command(const wchar_t* name, const char* title, SampleModes samples) {
  return Forcible(Flagged(PlainRow(name, title, samples), 0));
}

constexpr VariableRow kGeneralRows[] = {
    Stored(L"TI", "32750", 3000),
    Stored(L"TMX", "34410", 3001, kMaximumOnly),
    Stored(L"TMN", "34411", 3002, kLowest),
    Stored(L"COI", "34568", 3003),
    Stored(L"COMX", "34569", 3004, kMaximumOnly),
    Stored(L"COMN", "34570", 3005, kLowest),
    Stored(L"PWMCO", "34575", 3006),
    PlainRow(L"STATUSCO", "34576"),
    PlainRow(L"LEVELALARMCO", "34577"),
    PlainRow(L"LEVELEXT1CO", "34630"),
    PlainRow(L"LEVELEXT2CO", "34631"),
    PlainRow(L"MODECO", "34578"),
    Command(L"TESTCO", "34579", kNoSamples),
    PlainRow(L"STATUSBATERY", "34780"),
    Count(L"CALARM", "34571", 1750),
    Count(L"CFAIL", "34572", 1751),
    Count(L"CEXT1", "34602", 1752),
    Count(L"CEXT2", "34603", 1753),
    Flagged(PlainRow(L"CALARMB", "34571 34452", kFirstOne), kPast),
    Flagged(PlainRow(L"CFAILB", "34572 34452", kFirstOne), kPast),
    Flagged(PlainRow(L"CEXT1B", "34602 34452", kFirstOne), kPast),
    Flagged(PlainRow(L"CEXT2B", "34603 34452", kFirstOne), kPast),
    Flagged(PlainRow(L"CALARME", "34571 34453"), kPast),
    Flagged(PlainRow(L"CFAILE", "34572 34453"), kPast),
    Flagged(PlainRow(L"CEXT1E", "34602 34453"), kPast),
    Flagged(PlainRow(L"CEXT2E", "34603 34453"), kPast),
    PlainRow(L"CPALARM", "34573", kCounted),
    PlainRow(L"CPFAIL", "34574", kCounted),
    PlainRow(L"CPEXT1", "34604", kCounted),
    PlainRow(L"CPEXT2", "34605", kCounted),
    Command(L"RESETCNT", "34608", kNoSamples),
    Command(L"SILENCECO", "34632", kNoSamples),
    PlainRow(L"RED_FLT", "34783"),
    PlainRow(L"AUX_FLT", "34785"),
    PlainRow(L"SRV_FLT", nullptr),
    PlainRow(L"BAT_FLT", "34789"),
    PlainRow(L"BAT_RES", nullptr),
    PlainRow(L"NO_SENSOR_CO", "34635"),
    PlainRow(L"ERR_COMM_SENSOR_CO", "34636"),
    PlainRow(L"ERR_SENSOR_CO", "34637"),
    PlainRow(L"RELAY_ALARM_CO", "34638"),
    PlainRow(L"RELAY_EXT2_CO", "34639"),
    PlainRow(L"RELAY_EXT1_CO", "34640"),
    PlainRow(L"MUTE_CO", "34641"),
};

constexpr VariableRow kSensorRows[kFamilies] = {
    PlainRow(L"STATUS#", "34580#"),
    Stored(L"TI#", "34581#", 3007),
    Stored(L"COI#", "34582#", 3008),
    {L"TYPE#", Phases::kNone, nullptr, kLastOne, kUnitsNone, 500, 0, -1, 0},
    PlainRow(L"ERR_COMM_#", "34636 34592#"),
    PlainRow(L"ERR_#", "34637 34592#"),
    PlainRow(L"REPOSE_#", "34653 34592#"),
    PlainRow(L"ALARM_#", "34638 34592#"),
    PlainRow(L"EXT2_#", "34639 34592#"),
    PlainRow(L"EXT1_#", "34640 34592#"),
};
constexpr VariableGroup kVariables[] = {
    {kGeneralRows}, {kSensorRows, ValueKind::kInstant, 1, kSensors}, {kTimeAndStatus}};
// Where the header says that they are.
static_assert(PlaceOf(kVariables, L"TI") == kTemperature &&
              PlaceOf(kVariables, L"TMX") == kMaxTemperature &&
              PlaceOf(kVariables, L"TMN") == kMinTemperature &&
              PlaceOf(kVariables, L"COI") == kGas && PlaceOf(kVariables, L"COMX") == kMaxGas &&
              PlaceOf(kVariables, L"COMN") == kMinGas && PlaceOf(kVariables, L"PWMCO") == kFan &&
              PlaceOf(kVariables, L"LEVELALARMCO") == kAlarmLevel &&
              PlaceOf(kVariables, L"LEVELEXT1CO") == kExt1Level &&
              PlaceOf(kVariables, L"LEVELEXT2CO") == kExt2Level &&
              PlaceOf(kVariables, L"MODECO") == kMode && PlaceOf(kVariables, L"TESTCO") == kTest &&
              PlaceOf(kVariables, L"CALARM") == kFirstCounter &&
              PlaceOf(kVariables, L"CEXT2E") == kLastCounterEnd &&
              PlaceOf(kVariables, L"RESETCNT") == kResetCounters &&
              PlaceOf(kVariables, L"STATUS#") == kFirstOfSensors);

// at, variable, raw, scale. The driver takes the registers of two bytes apart.
constexpr Field kFields[] = {
    {4, L"CALARM", kU16},
    {5, L"CFAIL", kU16},
    {7, L"CEXT1", kU16},
    {8, L"CEXT2", kU16},
    {15, L"LEVELALARMCO", kU16},
    {16, L"LEVELEXT2CO", kU16},
    {17, L"LEVELEXT1CO", kU16},
    {18, L"MODECO", kU16},
    {kStatusWord, L"STATUSCO", kU16},
    BitField(kStatusWord, L"RELAY_EXT1_CO", 1),
    BitField(kStatusWord, L"RELAY_EXT2_CO", 2),
    BitField(kStatusWord, L"RELAY_ALARM_CO", 3),
    BitField(kStatusWord, L"ERR_SENSOR_CO", 4),
    BitField(kStatusWord, L"ERR_COMM_SENSOR_CO", 5),
    BitField(kStatusWord, L"NO_SENSOR_CO", 6),
    {20, L"STATUSBATERY", kU16},
    BitField(20, L"RED_FLT", 0),
    BitField(20, L"AUX_FLT", 1),
    BitField(20, L"SRV_FLT", 2),
    BitField(20, L"BAT_FLT", 3),
    BitField(20, L"BAT_RES", 4),
    {21, L"PWMCO", kU16},
};
// The general block, then those of the sensors' table.
constexpr auto kBlocks = [] {
  constexpr int kSize = kEntrySize * kBlockEntries;
  std::array<Block, 1 + kSensors / kBlockEntries> blocks = {{{4, 4, 18, {{{kFields}}}}}};
  for (int i = 1; i < std::ssize(blocks); ++i)
    blocks[i] = {4, kSensorTable + kSize * (i - 1), kSize};
  return blocks;
}();

constexpr Output kOutputs[] = {{L"TESTCO", 9}, {L"RESETCNT", 8}, {L"SILENCECO", 10}};
constexpr StdHeader kHeader[] = {{0x5000, 310, kSavePeriod}, {0x2000, 392, 1}};
constexpr double kAlarmsAnHour = 360;
constexpr CounterRange kCounters[] = {
    {L"CALARM CFAIL CEXT1 CEXT2", 65535, 64224.3, 1, kAlarmsAnHour}};

}  // namespace

constexpr DeviceModel kModel = {
    .type = driver_type::kCO,
    .flags = 0x7F,
    .rates = {},
    .variables = kVariables,
    .blocks = kBlocks,
    .outputs = kOutputs,
    .file_tag = "DrvCO",
    .header = kHeader,
    .counters = kCounters,
};

std::optional<int> SettingRow::Read(const wchar_t* text) const {
  const std::optional<double> value = ReadPostedNumber(text);
  return value && Allows(*value) ? std::optional(static_cast<int>(*value)) : std::nullopt;
}

void PutSettings(const SettingValues& values, XmlNode& root) {
  for (int i = 0; i < kSettingCount; ++i) {
    NodeOrNew(root, kSettings[i].element).SetValue(L"value", values[i]);
  }
}

}  // namespace co
