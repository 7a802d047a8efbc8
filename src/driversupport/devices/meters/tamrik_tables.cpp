#include "driversupport/devices/meters/tamrik_tables.h"

#include "driversupport/devices/common/quantities.h"
#include "support/driver_types.h"

namespace {

using enum Phases;
using enum ValueKind;
using enum Raw;

using namespace quantity;

// Windows show as many decimals as are read.
constexpr int kAsRead = -1;

constexpr VariableRow kValues[] = {
    kVoltage.Of(kNone).Named(L"V$1", "157/158").Codes({4}).Decimals(1, kAsRead),
    kCurrent.Of(kNone).Named(L"A$1", "160/161").Codes({8}).Decimals(3, kAsRead),
    kActivePower.Of(kNone).Named(L"AP$1", "240/32279").Codes({12}).Decimals(3, kAsRead),
    kFrequency.Named(L"HZ$", "135/151").Decimals(1, kAsRead),
};
constexpr Row kEnergy = kActiveEnergy.Decimals(3, kAsRead);
constexpr VariableRow kEnergies[] = {
    kEnergy.Named(L"AE", "566"),
    kEnergy.Named(L"PAE", "32280").Unstored().Flags(kLive),
};
constexpr VariableRow kEnergyAtEnds[] = {kEnergy.Unstored().Flags(kAtEnds)};
constexpr VariableRow kOutput[] = {kDigitalOutput};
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
constexpr uint32_t kNoMaximumYet = 0x80000001;

// function, start, count, fields, "none yet", stale after, only with
constexpr Block kBlocks[] = {
    {4, 0, 12, {{{kValueFields}, {kEnergyFields}}}},
    {4, 96, 12, {{{kValueFields, 96, kMaximum}}}, kNoMaximumYet, kMaximaReset},
    {1, 0, 3, {{{kOutputFields}}}, 0, 0, L"DO1"},
};
constexpr Reset kResets[] = {{kMaximaReset, {2102}}};
constexpr Output kOutputs[] = {{L"DO1", 1}};
constexpr int kRates[] = {1200, 2400, 4800, 9600};

constexpr CounterRange kCounters[] = {quantity::WattHours(L"AE")};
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
    .header = kMeterHeader,
    .counters = kCounters,
    .units = kUnits,
};
