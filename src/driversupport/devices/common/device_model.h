#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "driversupport/codes.h"
#include "driversupport/counters/counter_readings.h"

// The words in which device models are described. A model is a set of constexpr tables; what they
// cannot say, its driver adds as code (model_device.h).
//
// Names of variables are patterns, so that one row serves a run of them:
//   $  the kind of value: I instantaneous, MX maximum, MN minimum
//   *  the phases of the row: 1 2 3, and nothing for the three together
//   #  a number: harmonic order, tariff, input; a run that begins at 0 has none there
//   +  in patterns that choose among variables: a number above 1, as harmonics have
// "A$*" is AI1 AI2 AI3 AI, AMX1 ... and so on.

enum class ValueKind : uint8_t {
  kInstant,
  kMaximum,  // storage code + 100
  kMinimum,  // storage code + 200
  // What a counter read at both ends of a save period: its name with a B or an E. Never polled or
  // stored; the history works them out.
  kBegin,
  kEnd,
};

// Variables

enum class Phases : uint8_t {
  kNone,
  kL123,
  kL123Total,
  kVoltages,  // L1 L2 L3, their mean, L12 L23 L31, their mean
  kL1,
  kTotal,       // the three together
  kLines,       // L12 L23 L31
  kLinesTotal,  // and their mean
};

struct SampleModes {
  int instant, maximum, minimum;
};
constexpr SampleModes kMean = {kSampleAverage, kSampleMax, kSampleMin};
constexpr SampleModes kMeanPowerFactor = {kSamplePfAverage, kSamplePfMax, kSamplePfMin};
constexpr SampleModes kCounted = {kSampleDifferential, 0, 0};
constexpr SampleModes kLastOne = {kSampleLast, 0, 0};
constexpr SampleModes kMaximumOnly = {kSampleMax, kSampleMax, 0};

// A flow, "F" and a number, is the rate of the counter "C" with that number.
enum class VariableClass : uint8_t { kPlain, kOutput, kMaxDemand, kFlow };

// As a storage code: this phase of the row is not stored.
constexpr uint16_t kNoCode = 0xFFFF;

struct VariableRow {
  const wchar_t* name;
  Phases phases;
  // Pieces, set apart by spaces: text ids ("157"), three of them for the three kinds
  // ("157/158/159"), ids whose text takes the run's number ("573#"), "p" for the phase's text, "t"
  // for that of the tariff with the run's number (1 to 3), and any other text as it is ("T#" with
  // the number). Null: the name.
  const char* title;
  SampleModes samples;
  int units;         // QDMeasureUnits
  int units_factor;  // 3 kilo
  int decimals;
  int user_decimals;  // -1: the same
  uint32_t flags;     // QDDriverFlags, all of them
  uint16_t std_type = kNotStored;
  std::array<uint16_t, 8> std_codes = {};  // one a phase, of the run's first number
  int std_code_step = 1;                   // from one number to the next
  VariableClass variable_class = VariableClass::kPlain;
  // From a code to that of its maximum, and on to that of its minimum. 0: they are not stored, and
  // offered for events and screens only.
  int extreme_code_step = 100;
};

// The last two of every model: the local time of the last whole cycle, and how the device is.
inline constexpr VariableRow kTimeAndStatus[] = {
    {L"VDTTM", Phases::kNone, nullptr, kLastOne, kUnitsDateTime, 0, 6, -1,
     kFlagEvent | kFlagScreen},
    {L"STATUS", Phases::kNone, nullptr, kLastOne, kUnitsNone, 0, 0, -1, kFlagEvent | kFlagScreen},
};

// Those of models that offer the two for alarms alone.
inline constexpr VariableRow kTimeAndStatusForEvents[] = {
    {L"VDTTM", Phases::kNone, nullptr, kLastOne, kUnitsDateTime, 0, 6, -1, kFlagEvent},
    {L"STATUS", Phases::kNone, nullptr, kLastOne, kUnitsNone, 0, 0, -1, kFlagEvent},
};

// Rows, one kind of value of them, and the run of numbers that they take. The order of the groups,
// and of what they give, is the order of the driver's variables.
struct VariableGroup {
  std::span<const VariableRow> rows;
  ValueKind kind = ValueKind::kInstant;
  int first = 0;
  int last = 0;
  bool by_number = false;  // all rows of one number, then those of the next; else row by row
  uint32_t flags = 0;      // in place of the rows' own, unless 0
  int user_decimals = -1;  // the same, unless -1
  int module = 0;          // above 0: a slave's, whose names begin "M01" and whose titles tell it
  int code_offset = 0;     // added to the rows' storage codes
};

// Polling

enum class Raw : uint8_t {
  kU16,
  kU32,  // two registers, the high word first
  kS32,
  // Signed: what is negative goes, as a positive value, to the variable with an N in front, if the
  // model has it. The other of the two becomes 0.
  kSplitS32,
  // Signed: to that variable when the power at `sign_at` is negative.
  kS32ByPower,
  kS32NegatedByPower,  // the same, and there with the opposite sign
  kU32AndThousandths,  // three registers
  kCoil,
  kInvertedCoil,
  kS16,
  kU16OrNone,  // 0xFFFF takes the variable's value away
  kBit,
  // One bit for each number of the group's run: from the lowest on, and on into the next registers.
  kBitRun,
};

// As a field's scale: the driver tells it (QDModelDevice::FieldScale).
constexpr double kOwnScale = 0;

// A field beyond the reply, or of a disabled variable, is left out.
struct Field {
  int at;  // register or coil, from the group's offset on
  const wchar_t* variable;
  Raw raw;
  double scale = 1;
  int sign_at = 0;
  // A variable that makes this one 0 while it is 0 itself: no current has no distortion.
  const wchar_t* zero_with = nullptr;
  int bit = 0;  // of kBit: 0 the lowest
  // In a table for several models: one of them may lack the variable. Any other name has to be one.
  bool if_there = false;
};
constexpr Field IfThere(Field field) {
  field.if_there = true;
  return field;
}
constexpr Field BitField(int at, const wchar_t* variable, int bit) {
  return {.at = at, .variable = variable, .raw = Raw::kBit, .bit = bit};
}

// Fields at an offset of the block, repeated for a run of numbers.
struct FieldGroup {
  std::span<const Field> fields;
  int offset = 0;
  ValueKind kind = ValueKind::kInstant;
  int first = 0;
  int count = 1;
  int stride = 0;
};

// One request of the polling cycle.
struct Block {
  int function;  // 1 coils, 3 and 4 registers
  int start;
  int count;
  std::array<FieldGroup, 3> groups = {};
  // What the first two registers hold while the instrument has no extremes yet.
  uint32_t none_yet = 0;
  // The resets (bits of Reset::which) after which these values are no longer true.
  uint32_t stale_after = 0;
  // Patterns of variables: while all of them are disabled, the block is skipped.
  const wchar_t* only_with = L"";
  // What the driver knows it by, where it has to.
  int id = 0;
  // Tells what the next block's counts are worth: only a record has to know at once when that is
  // set at the instrument's keys, so it is read in the passes shortly before one.
  bool before_records = false;
};
constexpr Block BeforeRecords(Block block) {
  block.before_records = true;
  return block;
}
constexpr Block WithId(int id, Block block) {
  block.id = id;
  return block;
}

// What users and stored records ask to be set back in the instrument.
struct Reset {
  uint32_t which;            // a bit
  std::array<int, 2> coils;  // switched on in this order; 0: none
  bool restart = false;      // the cycle then begins anew
  int function = 5;          // or 15
};

struct Output {
  const wchar_t* variable;
  int coil;
};

// The number that tells the model: two registers, divided.
struct Identity {
  int function;
  int address;
  uint32_t divisor;
  uint32_t code;
};

// History

struct StdHeader {
  uint16_t type;
  uint16_t code;
  int value;
};
constexpr int kSavePeriod = INT32_MIN;  // as a value: the device's save period in seconds

// What a file lacks and its parts give. Parts that are missing too count as 0. A variable with a
// "#" stands for those with 1, 2 and 3, each made of its own parts. The only part of another stands
// for its three: {L"API", Rule::kSum, {L"API#"}}.
enum class Rule : uint8_t {
  kSum,
  kMean,
  kApparent,  // of a voltage, a current and an active power, which it is never below; 0 while
              // neither that power nor any of the reactive ones flows
  kLargest,   // of the parts that are enabled; at least 0
  // Of counters: the sum of their increases, and of their readings in the row before.
  kIncreases,
  kSumBefore,
};
struct Computed {
  const wchar_t* variable;
  Rule rule;
  std::array<const wchar_t*, 3> parts;
  std::array<const wchar_t*, 2> reactive = {};
};

// The harmonics of each phase as one value, from order 2 on: {L"ARMA*", L"ARM#A*", 31}.
struct Spectrum {
  const wchar_t* variable;
  const wchar_t* harmonics;
  int last_order;
};

// Variables whose units users choose together: the element "Unit" of that name.
struct UnitGroup {
  const wchar_t* name;
  bool scaled;               // else only the decimals
  int decimals;              // when the configuration has none
  const wchar_t* variables;  // patterns, set apart by spaces
  int factor = 500;          // when the configuration has none; 500: the variable's own
};

// The rows of a table, and more behind them.
template <typename Row, size_t kCount, size_t kMore>
constexpr auto Joined(const std::array<Row, kCount>& table, const Row (&more)[kMore]) {
  std::array<Row, kCount + kMore> rows = {};
  std::copy_n(more, kMore, std::copy(table.begin(), table.end(), rows.begin()));
  return rows;
}

// The whole model

struct DeviceModel {
  const wchar_t* type;
  uint32_t flags;              // of the driver, from its start on
  std::span<const int> rates;  // of the line, by the instrument's code
  std::span<const VariableGroup> variables;
  std::span<const Block> blocks;
  Identity identity = {};  // none: the driver overrides ReadVersion
  std::span<const Reset> resets = {};
  std::span<const Output> outputs = {};
  const char* file_tag = nullptr;  // null: it keeps no history
  std::span<const StdHeader> header = {};
  std::span<const CounterRange> counters = {};
  std::span<const Computed> computed = {};
  std::span<const UnitGroup> units = {};
  std::span<const Spectrum> spectra = {};
  // Patterns of the variables that are on or off, beside the outputs.
  const wchar_t* switches = L"";
  // The driver's code makes the increases of its counters: they need no row in `counters`.
  bool counts_itself = false;
};
