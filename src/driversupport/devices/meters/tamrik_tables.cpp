#include "driversupport/devices/meters/tamrik_tables.h"

#include "driversupport/devices/common/quantities.h"
#include "support/driver_types.h"

namespace {

using enum Phases;
using enum ValueKind;
using enum Raw;

constexpr uint32_t kLive = 0x14, kLogged = 0x74, kEnergy = 0x76, kAtEnds = 0x60;

// name, phases, title, samples, units, factor, decimals, user decimals, flags, type, codes
constexpr VariableRow kValues[] = {
    {L"V$1", kNone, "157/158", kMean, kUnitsVolt, 0, 1, -1, kLogged, 0x1000, {4}},
    {L"A$1", kNone, "160/161", kMean, kUnitsAmpere, 0, 3, -1, kLogged, 0x1000, {8}},
    {L"AP$1", kNone, "240/32279", kMean, kUnitsWatt, 3, 3, -1, kLogged, 0x1000, {12}},
    {L"HZ$", kNone, "135/151", kMean, kUnitsHertz, 0, 1, -1, kLogged, 0x5000, {44}},
};
constexpr VariableRow kEnergies[] = {
    {L"AE", kNone, "566", kCounted, kUnitsWattHour, 3, 3, -1, kEnergy, 0x1000, {46}},
    {L"PAE", kNone, "32280", kCounted, kUnitsWattHour, 3, 3, -1, kLive},
};
constexpr VariableRow kEnergyAtEnds[] = {
    {L"AE", kNone, "166", kCounted, kUnitsWattHour, 3, 3, -1, kAtEnds},
};
constexpr VariableRow kOutput[] = {
    {.name = L"DO#",
     .phases = kNone,
     .title = "573#",
     .samples = kMean,
     .units = kUnitsNone,
     .units_factor = 0,
     .decimals = 0,
     .user_decimals = -1,
     .flags = kLive | kFlagForcible,
     .variable_class = VariableClass::kOutput},
};
constexpr VariableGroup kVariables[] = {
    {kValues},
    {kValues, kMaximum},
    {kEnergies},
    {kEnergyAtEnds, kBegin},
    {kEnergyAtEnds, kEnd},
    {kOutput, kInstant, 1, 1},
    {kTimeAndStatus},
};

// at, variable, raw, scale
constexpr Field kValueFields[] = {{0, L"V$1", kU32, 0.1},
                                  {2, L"A$1", kU32, 0.001},
                                  {4, L"AP$1", kSplitS32, 0.001},
                                  {6, L"HZ$", kU32, 0.1}};
constexpr Field kEnergyFields[] = {{8, L"AE", kU32, 0.001}, {10, L"PAE", kU32, 0.001}};
constexpr Field kOutputFields[] = {{0, L"DO1", kCoil}};

constexpr uint32_t kMaximaReset = 1;

// function, start, count, fields, "none yet", stale after, only with
constexpr Block kBlocks[] = {
    {4, 0, 12, {{{kValueFields}, {kEnergyFields}}}},
    {4, 96, 12, {{{kValueFields, 96, kMaximum}}}, 0x80000001, kMaximaReset},
    {1, 0, 3, {{{kOutputFields}}}, 0, 0, L"DO1"},
};
constexpr Reset kResets[] = {{kMaximaReset, {2102}}};
constexpr Output kOutputs[] = {{L"DO1", 1}};
constexpr int kRates[] = {1200, 2400, 4800, 9600};

constexpr StdHeader kHeader[] = {{0x5000, 310, kSavePeriod},
                                 {0x2000, 320, -1},
                                 {0x2000, 321, -3},
                                 {0x2000, 392, 1},
                                 {0x2000, 393, -3}};
constexpr Counter kCounters[] = {quantity::WattHours(L"AE")};
constexpr UnitGroup kUnits[] = {
    {L"V", true, 0, L"V$1"},   {L"A", true, 0, L"A$1"},     {L"AP", true, 0, L"AP$1"},
    {L"HZ", false, 1, L"HZ$"}, {L"AE", true, 0, L"AE PAE"},
};

}  // namespace

const DeviceModel kTamrikModel = {
    .type = driver_type::kTamrik,
    .flags = 0x7F,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .resets = kResets,
    .outputs = kOutputs,
    .file_tag = "DrvTamrik",
    .header = kHeader,
    .counters = kCounters,
    .computed = {},
    .units = kUnits,
};
