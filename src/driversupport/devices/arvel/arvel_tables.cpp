#include "driversupport/devices/arvel/arvel_tables.h"

#include "driversupport/devices/common/variable_places.h"
#include "support/driver_types.h"

namespace {

using enum Phases;
using enum ValueKind;
using enum Raw;

constexpr uint32_t kLive = 0x14, kLogged = 0x74, kDiscriminable = 0x76, kAtEnds = 0x60;
constexpr SampleModes kAlwaysMean = {kSampleAverage, kSampleAverage, kSampleAverage};
constexpr SampleModes kSeries = {kSampleSamples, 0, 0};
constexpr SampleModes kEvents = {kSampleDiscrete, 0, 0};

// Also a current, which has as many decimals. name, title, units, factor, type, codes
constexpr VariableRow Power(const wchar_t* name, const char* title, int units, int units_factor,
                            uint16_t std_type, std::array<uint16_t, 8> std_codes) {
  return {.name = name,
          .phases = kL123Total,
          .title = title,
          .samples = kMean,
          .units = units,
          .units_factor = units_factor,
          .decimals = 4,
          .user_decimals = 1,
          .flags = kLogged,
          .std_type = std_type,
          .std_codes = std_codes};
}
// name, title, codes
constexpr VariableRow PowerFactor(const wchar_t* name, const char* title,
                                  std::array<uint16_t, 8> std_codes) {
  return {.name = name,
          .phases = kL123Total,
          .title = title,
          .samples = kMeanPowerFactor,
          .units = kUnitsPowerFactor,
          .units_factor = 0,
          .decimals = 3,
          .user_decimals = 3,
          .flags = kLogged,
          .std_type = 0x0000,
          .std_codes = std_codes};
}

constexpr std::array<uint16_t, 8> kVoltageCodes = {4, 5, 6, 7, 0, 1, 2, 3};
constexpr std::array<uint16_t, 8> kVoltageDistortionCodes = {52, 53, 54};
constexpr std::array<uint16_t, 8> kCurrentDistortionCodes = {1012, 1013, 1014};

// name, phases, title, samples, units, factor, decimals, user decimals, flags, type, codes
constexpr VariableRow kQuantities[] = {
    {L"V$*", kVoltages, "157/158/159 p", kMean, kUnitsVolt, 0, 2, 2, kLogged, 0x1000,
     kVoltageCodes},
    Power(L"A$*", "160/161/162 p", kUnitsAmpere, 0, 0x1000, {8, 9, 10, 11}),
    Power(L"VA$*", "139/140/141 p", kUnitsVoltAmpere, 3, 0x0000, {1009, 1010, 1011, 45}),
    Power(L"AP$*", "148/149/150 p", kUnitsWatt, 3, 0x1000, {12, 14, 16, 18}),
    Power(L"CP$*", "142/143/144 p", kUnitsVarCapacitive, 3, 0x1000, {28, 30, 32, 34}),
    Power(L"IP$*", "145/146/147 p", kUnitsVarInductive, 3, 0x1000, {20, 22, 24, 26}),
    PowerFactor(L"PF$*", "163/164/165 p", {36, 38, 40, 42}),
    PowerFactor(L"COS$*", "33014/33012/33013 p", {1030, 1031, 1032, 1033}),
    Power(L"NVA$*", "139/140/141 p -", kUnitsVoltAmpere, 3, 0x0000, {1019, 1020, 1021, 1022}),
    Power(L"NAP$*", "148/149/150 p -", kUnitsWatt, 3, 0x1000, {13, 15, 17, 19}),
    Power(L"NCP$*", "142/143/144 p -", kUnitsVarCapacitive, 3, 0x1000, {29, 31, 33, 35}),
    Power(L"NIP$*", "145/146/147 p -", kUnitsVarInductive, 3, 0x1000, {21, 23, 25, 27}),
    PowerFactor(L"NPF$*", "163/164/165 p -", {37, 39, 41, 43}),
    PowerFactor(L"NCOS$*", "33014/33012/33013 p -", {1034, 1035, 1036, 1037}),
    {L"DV$*", kL123, "923/925/927 p", kMean, kUnitsPercent, 0, 1, 1, kLogged, 0x5000,
     kVoltageDistortionCodes},
    {L"DA$*", kL123, "924/926/928 p", kMean, kUnitsPercent, 0, 1, 1, kLogged, 0x5000,
     kCurrentDistortionCodes},
    {L"VN$", kNone, "32929/33909/33910", kMean, kUnitsVolt, 0, 2, 2, kLogged, 0x1000, {1015}},
    {L"AN$", kNone, "169/170/171", kMean, kUnitsAmpere, 0, 4, 1, kLogged, 0x1000, {59}},
    {L"DVN$", kNone, "33903/33911/33912", kMean, kUnitsPercent, 0, 1, 1, kLogged, 0x5000, {1039}},
    {L"DAN$", kNone, "33904/33913/33914", kMean, kUnitsPercent, 0, 1, 1, kLogged, 0x5000, {1040}},
    {L"KDV$", kNone, "33905/33915/33916", kMean, kUnitsNone, 0, 1, 1, kLogged, 0x5000, {1041}},
    {L"KAV$", kNone, "33906/33917/33918", kMean, kUnitsNone, 0, 1, 1, kLogged, 0x5000, {1042}},
    {L"KDA$", kNone, "33907/33919/33920", kMean, kUnitsNone, 0, 1, 1, kLogged, 0x5000, {1043}},
    {L"KAA$", kNone, "33908/33921/33922", kMean, kUnitsNone, 0, 1, 1, kLogged, 0x5000, {1044}},
    {L"HZ$", kNone, "135/151/152", kMean, kUnitsHertz, 0, 2, 2, kLogged, 0x5000, {44}},
    {.name = L"KFA$*",
     .phases = kL123,
     .title = "34327/34328/34329 p",
     .samples = kMean,
     .units = kUnitsNone,
     .units_factor = 0,
     .decimals = 2,
     .user_decimals = 2,
     .flags = kLogged,
     .std_type = 0x1000,
     .std_codes = {1029, 1129, 1229},
     .extreme_code_step = 0},
    {L"CFV$*", kL123, "34330/34331/34332 p", kMean, kUnitsNone, 0, 2, 2, kLive},
    {L"T$", kNone, "32750/34410/34411", kAlwaysMean, kUnitsNone, 0, 1, 1, kLive},
};

constexpr VariableRow kFlicker[] = {
    {L"PST*", kL123, "Pst p", kMean, kUnitsPercent, 0, 1, 1, kLogged, 0x1000, {63, 64, 65}},
    {L"PLT*", kL123, "Plt p", kMean, kUnitsNone, 0, 1, 1, kAtEnds},
    {L"FWA*", kL123, "34333 p", kMean, kUnitsWattYear, 0, 1, 1, kLogged, 0x1000, {182, 183, 184}},
};

// The first order in volts and amperes, the others as shares of it.
constexpr VariableRow kFundamentalVoltage[] = {
    {L"ARM1V*", kL123, "818 p", kMean, kUnitsVolt, 0, 3, 1, kLogged, 0x1000, {500, 550, 600}},
    {L"ARM1VN", kNone, "33923", kMean, kUnitsVolt, 0, 3, 1, kLogged, 0x1000, {1900}},
};
constexpr VariableRow kVoltageHarmonics[] = {
    {L"ARM#V*", kL123, "813# p", kMean, kUnitsPercent, 0, 1, 1, kLogged, 0x1000, {501, 551, 601}},
    {L"ARM#VN", kNone, "33925#", kMean, kUnitsPercent, 0, 1, 1, kLogged, 0x1000, {1901}},
};
constexpr VariableRow kFundamentalCurrent[] = {
    {L"ARM1A*", kL123, "819 p", kMean, kUnitsAmpere, 0, 4, 1, kLogged, 0x1000, {650, 700, 750}},
    {L"ARM1AN", kNone, "33924", kMean, kUnitsAmpere, 0, 4, 1, kLogged, 0x1000, {1950}},
};
constexpr VariableRow kCurrentHarmonics[] = {
    {L"ARM#A*", kL123, "814# p", kMean, kUnitsPercent, 0, 1, 1, kLogged, 0x1000, {651, 701, 751}},
    {L"ARM#AN", kNone, "33926#", kMean, kUnitsPercent, 0, 1, 1, kLogged, 0x1000, {1951}},
};
constexpr VariableRow kSeriesAndEvents[] = {
    {L"ARMA*", kL123, "809 p", kSeries, kUnitsPercent, 0, 1, 1, kFlagHarmonics},
    {L"ARMAN", kNone, "33927", kSeries, kUnitsPercent, 0, 1, 1, kFlagHarmonics},
    {L"ARMV*", kL123, "808 p", kSeries, kUnitsPercent, 0, 1, 1, kFlagHarmonics},
    {L"ARMVN", kNone, "33928", kSeries, kUnitsPercent, 0, 1, 1, kFlagHarmonics},
    {L"HEVQ*", kL123, "32680 - 32209 p", kEvents, kUnitsNone, 0, 2, 2, kFlagStandard},
    {L"DEVQ*", kL123, "32680 - 32726 p", kEvents, kUnitsNone, 0, 2, 2, kFlagDurationEvents},
    {L"TEVE", kNone, "32680", kEvents, kUnitsNone, 0, 0, 0, kFlagDeviceEvents},
};

// name, title, units, the code of the total and of tariff 1
constexpr VariableRow Energy(const wchar_t* name, const char* title, int units, uint16_t code) {
  return {.name = name,
          .phases = kNone,
          .title = title,
          .samples = kCounted,
          .units = units,
          .units_factor = 3,
          .decimals = 3,
          .user_decimals = 1,
          .flags = kDiscriminable,
          .std_type = 0x8000,
          .std_codes = {code},
          .std_code_step = 8};
}
constexpr VariableRow kTotalEnergies[] = {
    Energy(L"AE", "166", kUnitsWattHour, 2072),
    Energy(L"CE", "168", kUnitsVarHourCapacitive, 2074),
    Energy(L"IE", "167", kUnitsVarHourInductive, 2073),
    Energy(L"VAE", "32234", kUnitsVoltAmpereHour, 2075),
    Energy(L"NAE", "207", kUnitsWattHour, 2076),
    Energy(L"NCE", "213", kUnitsVarHourCapacitive, 2078),
    Energy(L"NIE", "210", kUnitsVarHourInductive, 2077),
    Energy(L"NVAE", "32245", kUnitsVoltAmpereHour, 2079),
};
constexpr VariableRow kTariffEnergies[] = {
    Energy(L"AET#", "166 T#", kUnitsWattHour, 2000),
    Energy(L"IET#", "167 T#", kUnitsVarHourInductive, 2001),
    Energy(L"CET#", "168 T#", kUnitsVarHourCapacitive, 2002),
    Energy(L"VAET#", "32234 T#", kUnitsVoltAmpereHour, 2003),
    Energy(L"NAET#", "207 T#", kUnitsWattHour, 2004),
    Energy(L"NIET#", "210 T#", kUnitsVarHourInductive, 2005),
    Energy(L"NCET#", "213 T#", kUnitsVarHourCapacitive, 2006),
    Energy(L"NVAET#", "32245 T#", kUnitsVoltAmpereHour, 2007),
};

constexpr VariableRow Demand(const wchar_t* name, const char* title, int units, uint16_t code,
                             int step) {
  return {.name = name,
          .phases = kNone,
          .title = title,
          .samples = kMaximumOnly,
          .units = units,
          .units_factor = units == kUnitsAmpere ? 0 : 3,
          .decimals = 3,
          .user_decimals = 1,
          .flags = kDiscriminable,
          .std_type = 0x1000,
          .std_codes = {code},
          .std_code_step = step,
          .variable_class = VariableClass::kMaxDemand};
}
constexpr VariableRow kDemands[] = {
    Demand(L"MDAPIT#", "33929 156 T#", kUnitsWatt, 2080, 6),
    Demand(L"MDVAIT#", "33930 156 T#", kUnitsVoltAmpere, 2081, 6),
    Demand(L"MDAIT#", "33931 156 T#", kUnitsAmpere, 2082, 6),
    Demand(L"MDAI1T#", "33931 153 T#", kUnitsAmpere, 2083, 6),
    Demand(L"MDAI2T#", "33931 154 T#", kUnitsAmpere, 2084, 6),
    Demand(L"MDAI3T#", "33931 155 T#", kUnitsAmpere, 2085, 6),
    Demand(L"NMDAPIT#", "33929 156 T# -", kUnitsWatt, 2134, 2),
    Demand(L"NMDVAIT#", "33930 156 T# -", kUnitsVoltAmpere, 2135, 2),
};
constexpr VariableRow kMaxDemands[] = {
    {L"MDAPMXT#", kNone, "33929 156 T# 338", kMaximumOnly, kUnitsWatt, 3, 3, 1, kLive},
    {L"MDVAMXT#", kNone, "33930 156 T# 338", kMaximumOnly, kUnitsVoltAmpere, 3, 3, 1, kLive},
    {L"MDAMXT#", kNone, "33931 156 T# 338", kMaximumOnly, kUnitsAmpere, 0, 3, 1, kLive},
    {L"MDAMX1T#", kNone, "33931 153 T# 338", kMaximumOnly, kUnitsAmpere, 0, 3, 1, kLive},
    {L"MDAMX2T#", kNone, "33931 154 T# 338", kMaximumOnly, kUnitsAmpere, 0, 3, 1, kLive},
    {L"MDAMX3T#", kNone, "33931 155 T# 338", kMaximumOnly, kUnitsAmpere, 0, 3, 1, kLive},
    {L"NMDAPMXT#", kNone, "33929 156 T# - 338", kMaximumOnly, kUnitsWatt, 3, 3, 1, kLive},
    {L"NMDVAMXT#", kNone, "33930 156 T# - 338", kMaximumOnly, kUnitsVoltAmpere, 3, 3, 1, kLive},
};

constexpr VariableRow kDigitalInputs[] = {
    {L"DI#", kNone, "572#", kLastOne, kUnitsNone, 0, 0, 0, kLive},
};
constexpr VariableRow kDigitalOutputs[] = {
    {.name = L"DO#",
     .phases = kNone,
     .title = "573#",
     .samples = kLastOne,
     .units = kUnitsNone,
     .units_factor = 0,
     .decimals = 0,
     .user_decimals = 0,
     .flags = 0},  // no register tells or switches them
};
constexpr VariableRow kInputCounters[] = {
    {.name = L"C#",
     .phases = kNone,
     .title = "32065#",
     .samples = kCounted,
     .units = kUnitsNone,
     .units_factor = 0,
     .decimals = 6,
     .user_decimals = 3,
     .flags = kDiscriminable,
     .std_type = 0x1000,
     .std_codes = {1750}},
};
constexpr VariableRow kAnalogInputs[] = {
    {.name = L"AII#",
     .phases = kNone,
     .title = "565#",
     .samples = kMean,
     .units = kUnitsNone,
     .units_factor = 0,
     .decimals = 6,
     .user_decimals = 3,
     .flags = kLive},
};

// rows, kind, first and last number, number by number, flags
constexpr VariableGroup kVariables[] = {
    {kQuantities},
    {kQuantities, kMaximum},
    {kQuantities, kMinimum},
    {kFlicker},
    {kFundamentalVoltage},
    {kVoltageHarmonics, kInstant, 2, 50, true},
    {kFundamentalCurrent},
    {kCurrentHarmonics, kInstant, 2, 50, true},
    {kSeriesAndEvents},
    {kTotalEnergies},
    {kTariffEnergies, kInstant, 1, kArvelTariffs},
    {kTotalEnergies, kBegin, 0, 0, false, kAtEnds},
    {kTariffEnergies, kBegin, 1, kArvelTariffs, false, kAtEnds},
    {kTotalEnergies, kEnd, 0, 0, false, kAtEnds},
    {kTariffEnergies, kEnd, 1, kArvelTariffs, false, kAtEnds},
    {kDemands, kInstant, 1, kArvelTariffs},
    {kMaxDemands, kInstant, 1, kArvelTariffs},
    {kDigitalInputs, kInstant, 1, kArvelInputs},
    {kDigitalOutputs, kInstant, 1, kArvelInputs},
    {kInputCounters, kInstant, 1, kArvelInputs},
    {kInputCounters, kBegin, 1, kArvelInputs, false, kAtEnds},
    {kInputCounters, kEnd, 1, kArvelInputs, false, kAtEnds},
    {kAnalogInputs, kInstant, 1, kArvelInputs},
    {kTimeAndStatus},
};

// Where the header says that they are.
static_assert(PlaceOf(kVariables, L"PST*") == kArvelPst &&
              PlaceOf(kVariables, L"PLT*") == kArvelPlt &&
              PlaceOf(kVariables, L"ARM1V*") == kArvelVoltageHarmonics &&
              PlaceOf(kVariables, L"ARM1A*") == kArvelCurrentHarmonics &&
              PlaceOf(kVariables, L"ARMA*") == kArvelHarmonicSeries &&
              PlaceOf(kVariables, L"HEVQ*") == kArvelHalfCycleEvents &&
              PlaceOf(kVariables, L"DEVQ*") == kArvelDurationEvents &&
              PlaceOf(kVariables, L"TEVE") == kArvelEvents &&
              PlaceOf(kVariables, L"MDAPIT#") == kArvelFirstDemand &&
              PlaceOf(kVariables, L"DI#") == kArvelLastDemand + 1 &&
              PlaceOf(kVariables, L"DI#") == kArvelDigital &&
              PlaceOf(kVariables, L"DO#") == kArvelOutput &&
              PlaceOf(kVariables, L"C#") == kArvelCounter &&
              PlaceOf(kVariables, L"AII#") == kArvelAnalog &&
              PlaceOf(kVariables, L"VDTTM") == kArvelTime);

constexpr Field kPhase[] = {{0, L"V$#", kU32, 0.01}, {2, L"A$#", kU32, 0.0001}};
constexpr Field kPowers[] = {
    {4, L"AP$#", kSplitS32, 0.0001},      {6, L"IP$#", kSplitS32, 0.0001},
    {8, L"CP$#", kSplitS32, 0.0001},      {10, L"VA$#", kSplitS32, 0.0001},
    {12, L"PF$#", kS32ByPower, 0.001, 4}, {14, L"COS$#", kS32ByPower, 0.001, 4},
};
constexpr Field kNetwork[] = {
    {48, L"VNI", kU32, 0.01},  {50, L"ANI", kU32, 0.0001}, {52, L"HZI", kU32, 0.01},
    {54, L"VI12", kU32, 0.01}, {56, L"VI23", kU32, 0.01},  {58, L"VI31", kU32, 0.01},
    {60, L"VI", kU32, 0.01},   {62, L"VI123", kU32, 0.01}, {64, L"AI", kU32, 0.0001},
    {78, L"DVI1", kU32, 0.1},  {80, L"DVI2", kU32, 0.1},   {82, L"DVI3", kU32, 0.1},
    {84, L"DVNI", kU32, 0.1},  {86, L"DAI1", kU32, 0.1},   {88, L"DAI2", kU32, 0.1},
    {90, L"DAI3", kU32, 0.1},  {92, L"DANI", kU32, 0.1},
};
constexpr Field kFactors[] = {
    {126, L"KDVI", kU32, 0.1},   {128, L"KAVI", kU32, 0.1},   {130, L"KDAI", kU32, 0.1},
    {132, L"KAAI", kU32, 0.1},   {134, L"TI", kS32, 0.1},     {136, L"FWA1", kU32, 0.1},
    {138, L"FWA2", kU32, 0.1},   {140, L"FWA3", kU32, 0.1},   {142, L"PST1", kU32, 0.1},
    {144, L"PST2", kU32, 0.1},   {146, L"PST3", kU32, 0.1},   {148, L"KFAI1", kU32, 0.01},
    {150, L"KFAI2", kU32, 0.01}, {152, L"KFAI3", kU32, 0.01}, {154, L"CFVI1", kU32, 0.01},
    {156, L"CFVI2", kU32, 0.01}, {158, L"CFVI3", kU32, 0.01},
};

// Extremes: four registers a value, of which the cycle needs two. The minima lie 512 further on.
// Those of the powers are signed; the driver sorts them out.
constexpr int kMinimaAt = 512;
constexpr Field kPhaseExtremes[] = {
    {0, L"V$#", kU32, 0.01},
    {4, L"A$#", kU32, 0.0001},
    {24, L"PF$#", kS32ByPower, 0.001, 8},
    {28, L"COS$#", kS32ByPower, 0.001, 8},
};
constexpr Field kNetworkExtremes[] = {
    {352, L"VN$", kU32, 0.01},  {356, L"AN$", kU32, 0.0001}, {360, L"HZ$", kU32, 0.01},
    {364, L"V$12", kU32, 0.01}, {368, L"V$23", kU32, 0.01},  {372, L"V$31", kU32, 0.01},
    {376, L"V$", kU32, 0.01},   {380, L"V$123", kU32, 0.01}, {384, L"A$", kU32, 0.0001},
};
constexpr Field kPowerExtremes[] = {{404, L"PF$", kS32ByPower, 0.001, 388},
                                    {408, L"COS$", kS32ByPower, 0.001, 388}};
constexpr Field kDistortionExtremes[] = {
    {412, L"DV$1", kU32, 0.1}, {416, L"DV$2", kU32, 0.1}, {420, L"DV$3", kU32, 0.1},
    {424, L"DVN$", kU32, 0.1}, {428, L"DA$1", kU32, 0.1}, {432, L"DA$2", kU32, 0.1},
    {436, L"DA$3", kU32, 0.1}, {440, L"DAN$", kU32, 0.1},
};
constexpr Field kFactorExtremes[] = {
    {508, L"KDV$", kU32, 0.1},   {512, L"KAV$", kU32, 0.1},   {516, L"KDA$", kU32, 0.1},
    {520, L"KAA$", kU32, 0.1},   {524, L"T$", kS32, 0.1},     {552, L"KFA$1", kU32, 0.01},
    {556, L"KFA$2", kU32, 0.01}, {560, L"KFA$3", kU32, 0.01}, {564, L"CFV$1", kU32, 0.01},
    {568, L"CFV$2", kU32, 0.01}, {572, L"CFV$3", kU32, 0.01},
};

// One channel a block: voltages and currents of L1, L2, L3 and the neutral.
constexpr Field kFundamentals[] = {
    {0, L"ARM1V1", kU32, 0.01},   {0, L"ARM1V2", kU32, 0.01},   {0, L"ARM1V3", kU32, 0.01},
    {0, L"ARM1VN", kU32, 0.01},   {0, L"ARM1A1", kU32, 0.0001}, {0, L"ARM1A2", kU32, 0.0001},
    {0, L"ARM1A3", kU32, 0.0001}, {0, L"ARM1AN", kU32, 0.0001},
};
constexpr Field kHarmonics[] = {
    {0, L"ARM#V1", kU16, 0.1}, {0, L"ARM#V2", kU16, 0.1}, {0, L"ARM#V3", kU16, 0.1},
    {0, L"ARM#VN", kU16, 0.1}, {0, L"ARM#A1", kU16, 0.1}, {0, L"ARM#A2", kU16, 0.1},
    {0, L"ARM#A3", kU16, 0.1}, {0, L"ARM#AN", kU16, 0.1},
};

constexpr Field kEnergyTotals[] = {
    {0, L"AE", kU32AndThousandths},   {3, L"IE", kU32AndThousandths},
    {6, L"CE", kU32AndThousandths},   {9, L"VAE", kU32AndThousandths},
    {12, L"NAE", kU32AndThousandths}, {15, L"NIE", kU32AndThousandths},
    {18, L"NCE", kU32AndThousandths}, {21, L"NVAE", kU32AndThousandths},
};
constexpr Field kEnergiesOfTariff[] = {
    {0, L"AET#", kU32AndThousandths},   {3, L"IET#", kU32AndThousandths},
    {6, L"CET#", kU32AndThousandths},   {9, L"VAET#", kU32AndThousandths},
    {12, L"NAET#", kU32AndThousandths}, {15, L"NIET#", kU32AndThousandths},
    {18, L"NCET#", kU32AndThousandths}, {21, L"NVAET#", kU32AndThousandths},
};
constexpr Field kDemandsOfTariff[] = {
    {0, L"MDAPIT#", kSplitS32, 0.0001}, {2, L"MDVAIT#", kSplitS32, 0.0001},
    {4, L"MDAIT#", kS32, 0.0001},       {6, L"MDAI1T#", kS32, 0.0001},
    {8, L"MDAI2T#", kS32, 0.0001},      {10, L"MDAI3T#", kS32, 0.0001},
};
constexpr Field kMaxDemandsOfTariff[] = {
    {0, L"MDAPMXT#", kSplitS32, 0.0001}, {4, L"MDVAMXT#", kSplitS32, 0.0001},
    {8, L"MDAMXT#", kS32, 0.0001},       {12, L"MDAMX1T#", kS32, 0.0001},
    {16, L"MDAMX2T#", kS32, 0.0001},     {20, L"MDAMX3T#", kS32, 0.0001},
};

using Groups = std::array<FieldGroup, 3>;

// The start is that of the maxima.
constexpr Block Extremes(ValueKind kind, int start, int count, FieldGroup group) {
  const int shift = kind == kMinimum ? kMinimaAt : 0;
  group.offset += shift;
  group.kind = kind;
  return {
      4, start + shift, count, {group}, kind == kMaximum ? 0x80000001 : 0x7FFFFFFF, kArvelExtremes};
}
constexpr Block Fundamental(int channel, int start) {
  return {4, start, 2, {FieldGroup{std::span(kFundamentals + channel, 1), start}}};
}
constexpr Block Harmonics(int channel, int start) {
  return {
      4, start, 49, {FieldGroup{std::span(kHarmonics + channel, 1), start, kInstant, 2, 49, 1}}};
}
constexpr Block TariffEnergies(int start, int tariff, const wchar_t* only_with) {
  return {4, start, 72,       {FieldGroup{kEnergiesOfTariff, start, kInstant, tariff, 3, 24}},
          0, 0,     only_with};
}
constexpr Block MaxDemands(int start, int tariff, const wchar_t* only_with) {
  return {
      4, start,        72,       {FieldGroup{kMaxDemandsOfTariff, start, kInstant, tariff, 3, 24}},
      0, kArvelDemand, only_with};
}

constexpr Block kBlocks[] = {
    {4, 0, 48, {{{kPhase, 0, kInstant, 1, 3, 16}, {kPowers, 0, kInstant, 1, 3, 16}}}},
    {4, 48, 46, {{{kNetwork}, {kPowers, 62, kInstant, 0}}}},
    {4, 126, 34, {{{kFactors}}}},

    Extremes(kMaximum, 256, 32, {kPhaseExtremes, 256, kMaximum, 1}),
    Extremes(kMaximum, 288, 32, {kPhaseExtremes, 288, kMaximum, 2}),
    Extremes(kMaximum, 320, 32, {kPhaseExtremes, 320, kMaximum, 3}),
    Extremes(kMaximum, 352, 36, {kNetworkExtremes}),
    Extremes(kMaximum, 388, 24, {kPowerExtremes}),
    Extremes(kMaximum, 412, 32, {kDistortionExtremes}),
    Extremes(kMaximum, 508, 68, {kFactorExtremes}),

    Extremes(kMinimum, 256, 32, {kPhaseExtremes, 256, kMinimum, 1}),
    Extremes(kMinimum, 288, 32, {kPhaseExtremes, 288, kMinimum, 2}),
    Extremes(kMinimum, 320, 32, {kPhaseExtremes, 320, kMinimum, 3}),
    Extremes(kMinimum, 352, 36, {kNetworkExtremes}),
    Extremes(kMinimum, 388, 24, {kPowerExtremes}),
    Extremes(kMinimum, 412, 32, {kDistortionExtremes}),
    Extremes(kMinimum, 508, 68, {kFactorExtremes}),

    Fundamental(0, 2600),
    Fundamental(1, 2651),
    Fundamental(2, 2702),
    Fundamental(3, 2753),
    Fundamental(4, 2900),
    Fundamental(5, 2951),
    Fundamental(6, 3002),
    Fundamental(7, 3053),
    Harmonics(0, 2602),
    Harmonics(1, 2653),
    Harmonics(2, 2704),
    Harmonics(3, 2755),
    Harmonics(4, 2902),
    Harmonics(5, 2953),
    Harmonics(6, 3004),
    Harmonics(7, 3055),

    {4, 1496, 24, {{{kEnergyTotals, 1496}}}},
    TariffEnergies(1280, 1, L"AET1"),
    TariffEnergies(1352, 4, L"AET4"),
    TariffEnergies(1424, 7, L"AET7"),

    {4,
     2048,
     108,
     {{{kDemandsOfTariff, 2048, kInstant, 1, kArvelTariffs, 12}}},
     0,
     kArvelDemand,
     L"AET1"},
    MaxDemands(2304, 1, L"AET1"),
    MaxDemands(2376, 4, L"AET4"),
    MaxDemands(2448, 7, L"AET7"),

    // Their scales belong to the cards in the instrument's slots.
    {4, 3200, 48},
    {4, 3250, 48},
};
static_assert(kBlocks[kArvelMaxima].start == 256 &&
              kBlocks[kArvelMinima].start == 256 + kMinimaAt &&
              kBlocks[kArvelDemands].start == 2048 && kBlocks[kArvelMaxDemands].start == 2304 &&
              kBlocks[kArvelDigitalInputs].start == 3200 &&
              kBlocks[kArvelAnalogInputs].start == 3250);

constexpr Reset kResets[] = {{kArvelExtremes, {2103, 2104}, true}, {kArvelDemand, {2111}}};
constexpr int kRates[] = {9600, 19200, 38400, 57600};

constexpr StdHeader kHeader[] = {{0x5000, 310, kSavePeriod}, {0x2000, 320, -2}, {0x2000, 321, -3}};

// Their registers were all FFFF, or in turn 7FFF and FFFF, or 8000 and 0.
constexpr double kStoredForNone[] = {64.534, -2'147'483'616.233, -32'703.466, -2'147'483'615.232,
                                     32'768};
constexpr CounterRange kCounters[] = {
    {L"AE CE IE VAE NAE NCE NIE NVAE AET# IET# CET# VAET# NAET# NIET# NCET# NVAET#", 999'999'999,
     979'999'999.02, 1, 10 * kEnergyAnHour, kStoredForNone},
    // As long as no card gives the input a scale.
    {L"C#", 99'999'999, 97'999'999.02, 1, kPulsesAnHour},
};
constexpr Computed kComputed[] = {
    {L"V$", Rule::kMean, {L"V$#"}},    {L"V$123", Rule::kMean, {L"V$12", L"V$23", L"V$31"}},
    {L"A$", Rule::kMean, {L"A$#"}},    {L"VA$", Rule::kSum, {L"VA$#"}},
    {L"AP$", Rule::kSum, {L"AP$#"}},   {L"CP$", Rule::kSum, {L"CP$#"}},
    {L"IP$", Rule::kSum, {L"IP$#"}},   {L"NVA$", Rule::kSum, {L"NVA$#"}},
    {L"NAP$", Rule::kSum, {L"NAP$#"}}, {L"NCP$", Rule::kSum, {L"NCP$#"}},
    {L"NIP$", Rule::kSum, {L"NIP$#"}},
};

constexpr UnitGroup kUnits[] = {
    {L"V", true, 1, L"V$* VN$ ARM1V* ARM1VN"},
    {L"A", true, 1, L"A$* AN$ ARM1A* ARM1AN MDA$*T#"},
    {L"D", false, 1, L"DV$* DA$* DVN$ DAN$"},
    {L"HZ", false, 1, L"HZ$"},
    {L"AP-VA", true, 1, L"VA$* AP$* NVA$* NAP$* MDAP$T# MDVA$T# NMDAP$T# NMDVA$T#"},
    {L"CP-IP", true, 1, L"CP$* IP$* NCP$* NIP$*"},
    {L"AE", true, 1, L"AE NAE AET# NAET# AEB NAEB AET#B NAET#B AEE NAEE AET#E NAET#E"},
    {L"CE-IE", true, 1,
     L"CE IE NCE NIE CET# IET# NCET# NIET# CEB IEB NCEB NIEB CET#B IET#B NCET#B NIET#B "
     L"CEE IEE NCEE NIEE CET#E IET#E NCET#E NIET#E"},
    {L"VAE", true, 1, L"VAE NVAE VAET# NVAET# VAEB NVAEB VAET#B NVAET#B VAEE NVAEE VAET#E NVAET#E"},
    {L"ARM", false, 1, L"ARM+V* ARM+VN ARM+A* ARM+AN"},
};

}  // namespace

const DeviceModel kArvelModel = {
    .type = driver_type::kArvel,
    .flags = 0x4F7,
    .rates = kRates,
    .variables = kVariables,
    .blocks = kBlocks,
    .resets = kResets,
    .outputs = {},
    .file_tag = "DrvArvel",
    .header = kHeader,
    .counters = kCounters,
    .computed = kComputed,
    .units = kUnits,
};
