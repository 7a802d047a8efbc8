#include "driversupport/devices/analysers/corrin_tables.h"

#include "driversupport/devices/common/analyser_tables.h"
#include "driversupport/devices/common/korvex_station.h"
#include "support/driver_types.h"

namespace {

using namespace quantity;
using enum Raw;
using enum ValueKind;

constexpr VariableRow kValues[] = {
    kVoltage,           kLineVoltage,       kCurrent.Of(Phases::kL123),
    kVoltageDistortion, kCurrentDistortion, kFrequency,
};
constexpr VariableRow kHarmonicRows[] = {kFundamentalVoltage, kVoltageHarmonic, kFundamentalCurrent,
                                         kCurrentHarmonic};
constexpr VariableGroup Harmonics(int row, int first = 0, int last = 0) {
  return {
      .rows = std::span(kHarmonicRows + row, 1), .first = first, .last = last, .user_decimals = 3};
}
constexpr VariableGroup kVariables[] = {
    {kValues},
    Harmonics(0),
    Harmonics(1, 2, 50),
    Harmonics(2),
    Harmonics(3, 2, 50),
    Run<kCurrentSpectrum>(),
    Run<kVoltageSpectrum>(),
    {kTimeAndStatus},
};

// at, variable, raw, scale
constexpr Field kPhase[] = {{0, L"VI#", kU32},
                            {6, L"AI#", kU32, 0.001},
                            {12, L"DVI#", kU32, 0.1},
                            {18, L"DAI#", kU32, 0.1}};
constexpr Field kNetwork[] = {
    {24, L"HZI", kU32, 0.1}, {26, L"VI12", kU32}, {28, L"VI23", kU32}, {30, L"VI31", kU32}};
// Thousandths of the phase's value.
constexpr Field kFundamentals[] = {{0, L"ARM1V#", kU16, kOwnScale},
                                   {1, L"ARM1A#", kU16, kOwnScale}};
constexpr Field kOrder[] = {{0, L"ARM#V1", kU16, 0.1}, {1, L"ARM#A1", kU16, 0.1},
                            {2, L"ARM#V2", kU16, 0.1}, {3, L"ARM#A2", kU16, 0.1},
                            {4, L"ARM#V3", kU16, 0.1}, {5, L"ARM#A3", kU16, 0.1}};

// fields, offset, kind, first number, how many, stride
constexpr Block kBlocks[] = {
    {4, 0, 32, {{{kPhase, 0, kInstant, 1, 3, 2}, {kNetwork}}}},
    {4, 256, 114, {{{kFundamentals, 256, kInstant, 1, 3, 2}, {kOrder, 262, kInstant, 2, 18, 6}}}},
    {4, 370, 120, {{{kOrder, 370, kInstant, 20, 20, 6}}}},
    {4, 490, 66, {{{kOrder, 490, kInstant, 40, 11, 6}}}},
};

constexpr Spectrum kSpectra[] = {{L"ARMA*", L"ARM#A*", 50}, {L"ARMV*", L"ARM#V*", 50}};
constexpr UnitGroup kUnits[] = {analyser::kVoltageUnits,
                                analyser::kCurrentUnits,
                                analyser::kDistortionUnits,
                                analyser::kFrequencyUnits,
                                {L"ARM", false, 1, L"ARM+V* ARM+A*"}};

constexpr DeviceModel kModel = {
    .type = driver_type::kCorrin,
    .flags = 0xF4,
    .rates = KorvexStation::kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .file_tag = "DrvCorrin",
    .header = kUsualHeader,
    .units = kUnits,
    .spectra = kSpectra,
};

}  // namespace

const ModelTables& CorrinTables() {
  static const ModelTables tables(kModel);
  return tables;
}
