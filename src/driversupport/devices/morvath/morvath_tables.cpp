#include "driversupport/devices/morvath/morvath_tables.h"

#include "driversupport/descriptions.h"
#include "driversupport/devices/common/channel_rows.h"
#include "driversupport/devices/common/quantities.h"
#include "driversupport/history/std_format.h"
#include "platform/system/text/text.h"
#include "support/driver_types.h"

namespace morvath {
namespace {

using enum Phases;
using enum ValueKind;
using enum Raw;

constexpr uint32_t kLive = 0x14, kLogged = 0x74, kEnergy = 0x76, kHistory = 0x60, kSplit = 0x62;
constexpr int kOwnFactor = 500;
constexpr SampleModes kUnsampled = {kSampleNone, 0, 0}, kFirstOne = {kSampleFirst, 0, 0};
constexpr SampleModes kDiscrete = {kSampleDiscrete, 0, 0};

// Each phase is stored; the history works out the three together.
constexpr VariableRow Measured(const wchar_t* name, const char* title, int units, int factor,
                               int decimals, uint16_t type, std::array<uint16_t, 3> codes,
                               Phases phases = kL123Total) {
  return {name,
          phases,
          title,
          units == kUnitsPowerFactor ? kMeanPowerFactor : kMean,
          units,
          factor,
          decimals,
          -1,
          kLogged,
          type,
          {codes[0], codes[1], codes[2], kNoCode}};
}
constexpr VariableRow kValueRows[] = {
    Measured(L"VI*", "157 p", kUnitsVolt, 0, 1, kStdUnsigned32, {4, 5, 6}),
    Measured(L"VI*", "157 p", kUnitsVolt, 0, 1, kStdUnsigned32, {0, 1, 2}, kLinesTotal),
    Measured(L"AI*", "160 p", kUnitsAmpere, 0, 3, kStdUnsigned32, {8, 9, 10}),
    Measured(L"VAI*", "139 p", kUnitsVoltAmpere, 3, 3, kStdSigned32, {1009, 1010, 1011}),
    Measured(L"API*", "148 p", kUnitsWatt, 3, 3, kStdSigned32, {12, 14, 16}),
    Measured(L"CPI*", "142 p", kUnitsVarCapacitive, 3, 3, kStdSigned32, {28, 30, 32}),
    Measured(L"IPI*", "145 p", kUnitsVarInductive, 3, 3, kStdSigned32, {20, 22, 24}),
    Measured(L"PFI*", "163 p", kUnitsPowerFactor, 0, 2, kStdSigned32, {36, 38, 40}),
    Measured(L"HZI", "135", kUnitsHertz, 0, 1, kStdUnsigned16, {44}, kNone),
};

constexpr VariableRow Energy(const wchar_t* name, const char* title, int units, int rank) {
  const auto code = [rank](int first) { return static_cast<uint16_t>(first + rank); };
  return {name,
          kL123Total,
          title,
          kCounted,
          units,
          3,
          3,
          -1,
          kEnergy,
          kStdDouble,
          {code(1023), code(1123), code(1223), code(890)}};
}
constexpr VariableRow kEnergyRows[] = {
    Energy(L"AE*", "166 p", kUnitsWattHour, 0),
    Energy(L"NAE*", "207 p", kUnitsWattHour, 1),
    Energy(L"IE1Q*", "167 '1Q p", kUnitsVarHourInductive, 2),
    Energy(L"CE2Q*", "168 '2Q p", kUnitsVarHourCapacitive, 3),
    Energy(L"IE3Q*", "167 '3Q p", kUnitsVarHourInductive, 4),
    Energy(L"CE4Q*", "168 '4Q p", kUnitsVarHourCapacitive, 5),
};

constexpr VariableRow kOutputRow[] = {PlainRow(L"DO#", "573#", kMean)};
constexpr VariableRow kRunningTariffRow[] = {PlainRow(L"TC#", nullptr)};

constexpr VariableRow CurveDetail(const wchar_t* name, uint16_t type, uint16_t code) {
  return {name, kNone, nullptr, kUnsampled, kUnitsNone, kOwnFactor, 0, -1, kHistory, type, {code}};
}
constexpr VariableRow kSingleRows[] = {
    PlainRow(L"QUAD", nullptr),
    {L"MD", kNone, "271~", kMaximumOnly, kUnitsWatt, 3, 0, -1, kSplit},
    CurveDetail(L"AEP_Q", kStdUnsigned8, 3023),
    CurveDetail(L"AEN_Q", kStdUnsigned8, 3024),
    CurveDetail(L"RQ1_Q", kStdUnsigned8, 3025),
    CurveDetail(L"RQ2_Q", kStdUnsigned8, 3026),
    CurveDetail(L"RQ3_Q", kStdUnsigned8, 3027),
    CurveDetail(L"RQ4_Q", kStdUnsigned8, 3028),
    CurveDetail(L"RES1", kStdDouble, 3021),
    CurveDetail(L"RES1_Q", kStdUnsigned8, 3029),
    // The second reserve has the names of the first: only its codes tell it apart.
    CurveDetail(L"RES1", kStdDouble, 3022),
    CurveDetail(L"RES1_Q", kStdUnsigned8, 3030),
};

// A variable for each contract and tariff: "AEINC" gives AEINCC1T1 ... AEINCC3TOT.
struct Family {
  const wchar_t* name;
  SampleModes samples;
  int units, factor, decimals;
  uint32_t flags;
  uint16_t std_type = kNotStored;
  const wchar_t* ending = L"";  // B or E
  bool has_totals = true;
};

constexpr Family TariffEnergy(const wchar_t* name, int units) {
  return {name, kCounted, units, 3, 3, kLive};
}
constexpr Family kTariffFamilies[] = {
    TariffEnergy(L"AE", kUnitsWattHour),           TariffEnergy(L"NAE", kUnitsWattHour),
    TariffEnergy(L"IE1Q", kUnitsVarHourInductive), TariffEnergy(L"CE2Q", kUnitsVarHourCapacitive),
    TariffEnergy(L"IE3Q", kUnitsVarHourInductive), TariffEnergy(L"CE4Q", kUnitsVarHourCapacitive),
};

constexpr Family Quality(const wchar_t* name) {
  return {name, kUnsampled, kUnitsNone, kOwnFactor, 0, kHistory, kStdUnsigned8};
}
constexpr Family kClosures[] = {
    {L"AEABS", kLastOne, kUnitsWattHour, 3, 3, kSplit, kStdDouble},
    {L"AEINC", kCounted, kUnitsWattHour, 3, 3, kSplit, kStdDouble},
    {L"IEABS", kLastOne, kUnitsVarHourInductive, 3, 3, kSplit, kStdDouble},
    {L"IEINC", kCounted, kUnitsVarHourInductive, 3, 3, kSplit, kStdDouble},
    {L"CEABS", kLastOne, kUnitsVarHourCapacitive, 3, 3, kSplit, kStdDouble},
    {L"CEINC", kCounted, kUnitsVarHourCapacitive, 3, 3, kSplit, kStdDouble},
    {L"AEKVT", kFirstOne, kUnitsWattHour, 3, 3, kHistory, kNotStored, L"B"},
    {L"IEKVT", kFirstOne, kUnitsVarHourInductive, 3, 3, kHistory, kNotStored, L"B"},
    {L"CEKVT", kFirstOne, kUnitsVarHourCapacitive, 3, 3, kHistory, kNotStored, L"B"},
    {L"AEKVT", kLastOne, kUnitsWattHour, 3, 3, kHistory, kNotStored, L"E"},
    {L"IEKVT", kLastOne, kUnitsVarHourInductive, 3, 3, kHistory, kNotStored, L"E"},
    {L"CEKVT", kLastOne, kUnitsVarHourCapacitive, 3, 3, kHistory, kNotStored, L"E"},
    {L"MD", kMaximumOnly, kUnitsWatt, 3, 3, kSplit, kStdDouble},
    {L"MDDT", kLastOne, kUnitsDateTime, 0, 3, kFlagStandard, kStdSigned32},
    {L"EXC", kCounted, kUnitsWatt, 3, 3, kHistory, kStdUnsigned32},
    {L"PF", kMeanPowerFactor, kUnitsNone, kOwnFactor, 3, kHistory},
    {L"RES7", kUnsampled, kUnitsNone, kOwnFactor, 3, kHistory, kStdDouble},
    {L"RES8", kUnsampled, kUnitsNone, kOwnFactor, 3, kHistory, kStdDouble},
    Quality(L"AEQ"),
    Quality(L"IEQ"),
    Quality(L"CEQ"),
    Quality(L"MDQ"),
    Quality(L"EXCQ"),
    Quality(L"RES7Q"),
    Quality(L"RES8Q"),
};
// The stored families take their codes in turn, tariff by tariff.
constexpr int kFirstClosureCode = 3021, kStoredFamilies = 18;

constexpr VariableRow kClosureBeginRow[] = {{L"DT_BEGINC#",
                                             kNone,
                                             "DT_BEGINC#",
                                             kLastOne,
                                             kUnitsDateTime,
                                             0,
                                             0,
                                             -1,
                                             kFlagStandard,
                                             kStdSigned32,
                                             {3561}}};
constexpr VariableRow kClosureValueRow[] = {
    {L"TKVT", kNone, "CIERRES", kDiscrete, kUnitsNone, 0, 0, -1, kFlagClosures}};

constexpr Family kPowerFamilies[] = {
    {L"CPW", kLastOne, kUnitsWatt, kOwnFactor, 0, kFlagReport, kNotStored, L"", false},
    {L"REXC", kCounted, kUnitsWatt, 3, 0, kSplit, kNotStored, L"", false},
};

// `place` counts the tariffs and totals of all contracts.
VariableRow FamilyRow(const Family& family, int place, int rank) {
  const int contract = place / kContractRun + 1, tariff = place % kContractRun + 1;
  const std::wstring name =
      tariff > kTariffs ? Format(L"%sC%dTOT%s", family.name, contract, family.ending)
                        : Format(L"%sC%dT%d%s", family.name, contract, tariff, family.ending);
  std::string title = WideToUtf8(name);
  if (*family.ending) title += *family.ending == L'B' ? " 34452" : " 34453";
  const auto code = static_cast<uint16_t>(kFirstClosureCode + kStoredFamilies * place + rank);
  return {SharedText(name.c_str()), kNone,        SharedText(title.c_str()),
          family.samples,           family.units, family.factor,
          family.decimals,          -1,           family.flags,
          family.std_type,          {code}};
}

std::vector<VariableRow> RowsOf(std::span<const Family> families) {
  std::vector<VariableRow> rows;
  int rank = 0;
  for (const Family& family : families) {
    for (int place = 0; place < kFamilyRun; ++place) {
      if (family.has_totals || place % kContractRun < kTariffs) {
        rows.push_back(FamilyRow(family, place, rank));
      }
    }
    if (family.std_type != kNotStored) ++rank;
  }
  return rows;
}

// For each phase, and behind them for the three together.
constexpr Field kSumFields[] = {
    {1794, L"AE#", kU32, kOwnScale},   {1802, L"NAE#", kU32, kOwnScale},
    {1810, L"IE1Q#", kU32, kOwnScale}, {1818, L"CE2Q#", kU32, kOwnScale},
    {1826, L"IE3Q#", kU32, kOwnScale}, {1834, L"CE4Q#", kU32, kOwnScale},
    {1862, L"API#", kS32, kOwnScale},  {1878, L"VAI#", kS32, kOwnScale},
};
constexpr Field kPhaseFields[] = {{1842, L"VI#", kU32, 0.1},
                                  {1848, L"AI#", kU32, kOwnScale},
                                  {1854, L"PFI#", kS32, 0.01, 0, L"AI#"}};
constexpr Field kLineFields[] = {
    {2576, L"VI12", kU32, 0.1}, {2578, L"VI23", kU32, 0.1}, {2580, L"VI31", kU32, 0.1}};
constexpr Field kRunningTariffFields[] = {{0, L"TC#", kU16}};

constexpr Block kMain = {
    4, 1794, 92, {{RunAt(kSumFields, 0, 3, 2), {kSumFields, 6}, RunAt(kPhaseFields, 0, 3, 2)}}};
constexpr Block kBlocks[] = {
    WithId(kMainBlock, kMain),
    WithId(kLineVoltageBlock, {4, 2576, 6, {{{kLineFields}}}}),
    {4, 20, 1, {{RunAt(kOutputBits, 20, 4)}}},
    WithId(kTariffBlock, {4, 22, 3, {{RunAt(kRunningTariffFields, 22, 3, 1)}}}),
    WithId(kContractBlocks, {4, 1886, 120}),
    WithId(kContractBlocks + 1, {4, 2066, 120}),
    WithId(kContractBlocks + 2, {4, 2246, 120}),
};
constexpr int kRates[] = {4800, 9600, 19200, 38400};

constexpr CounterRange kCounters[] = {kEnergyRange};
constexpr Computed kComputed[] = {
    {L"VI", Rule::kMean, {L"VI#"}},  {L"VI123", Rule::kMean, {L"VI12", L"VI23", L"VI31"}},
    {L"AI", Rule::kMean, {L"AI#"}},  {L"PFI", Rule::kMean, {L"PFI#"}},
    {L"VAI", Rule::kSum, {L"VAI#"}}, {L"API", Rule::kSum, {L"API#"}},
    {L"CPI", Rule::kSum, {L"CPI#"}}, {L"IPI", Rule::kSum, {L"IPI#"}},
};
constexpr UnitGroup kUnits[] = {
    {L"V", true, 0, L"VI*"},
    {L"A", true, 0, L"AI*"},
    {L"HZ", false, 1, L"HZI"},
    {L"AP-VA", true, 0, L"API* VAI*"},
    {L"CP-IP", true, 0, L"CPI* IPI*"},
    {L"AE", true, 0, L"AE* NAE* AEC#T# AEC#TOT NAEC#T# NAEC#TOT"},
    {L"CE-IE", true, 0, L"IE#Q* CE#Q* IE#QC#T# IE#QC#TOT CE#QC#T# CE#QC#TOT"},
};

}  // namespace

const ModelTables& Tables() {
  static const std::vector<VariableRow> tariffs = RowsOf(kTariffFamilies),
                                        closures = RowsOf(kClosures),
                                        powers = RowsOf(kPowerFamilies);
  static const VariableGroup variables[] = {
      {kValueRows},
      {kEnergyRows},
      {.rows = kEnergyRows, .kind = kBegin, .flags = kHistory},
      {.rows = kEnergyRows, .kind = kEnd, .flags = kHistory},
      {tariffs},
      {kOutputRow, kInstant, 1, 4},
      {kRunningTariffRow, kInstant, 1, kContracts},
      {kSingleRows},
      {closures},
      {kClosureBeginRow, kInstant, 1, kContracts},
      {kClosureValueRow},
      {powers},
      {kTimeAndStatus},
  };
  static const DeviceModel model = {
      .type = driver_type::kMorvath,
      .flags = 0x407E,
      .rates = kRates,
      .variables = variables,
      .blocks = kBlocks,
      .file_tag = kFileTag,
      .header = quantity::kMeterHeader,
      .counters = kCounters,
      .computed = kComputed,
      .units = kUnits,
      .switches = L"DO#",
      .counts_itself = true,
  };
  static const ModelTables tables(model);
  return tables;
}

}  // namespace morvath
