#include "driversupport/devices/quality/quality_tables.h"

#include "driversupport/devices/common/quantities.h"
#include "support/driver_types.h"

using namespace quantity;
using enum QDDriverDevice::FileType;

namespace {

constexpr uint32_t kReported = kFlagReport | kFlagStandard;
constexpr int kAsRead = -1;  // as the decimals that users see

// A row that is not stored.
constexpr Row Plain(const wchar_t* name, Phases phases, const char* title, int sample_mode,
                    int units, int decimals, uint32_t flags) {
  return {{name, phases, title, {sample_mode, 0, 0}, units, 0, decimals, kAsRead, flags}};
}
// One that the analyser records for reports, and that is never polled.
constexpr Row Recorded(const wchar_t* name, Phases phases, const char* title, int sample_mode,
                       int units, int decimals, std::array<uint16_t, 8> codes) {
  return Plain(name, phases, title, sample_mode, units, decimals, kReported)
      .StoredAs(0x1000)
      .Codes(codes);
}
constexpr Row OfPhases(const Row& row) { return row.Of(Phases::kL123); }
constexpr Row Alone(const Row& row, const wchar_t* name, const char* title, uint16_t code) {
  return row.Of(Phases::kNone).Named(name, title).Codes({code});
}

constexpr VariableRow kVoltages[] = {kVoltage.Decimals(2, kAsRead), kLineVoltage};

constexpr VariableRow kPhaseValues[] = {
    OfPhases(kCurrent),
    OfPhases(kActivePower),
    OfPhases(kCapacitivePower),
    OfPhases(kInductivePower),
    OfPhases(kPowerFactor),
    OfPhases(kGeneratedActivePower),
    OfPhases(kGeneratedCapacitivePower),
    OfPhases(kGeneratedInductivePower),
    OfPhases(kGeneratedPowerFactor),
    kVoltageDistortion.Decimals(2, kAsRead),
    kCurrentDistortion.Decimals(2, kAsRead),
    // An interruption, a sag or an over-voltage has just been counted.
    OfPhases(State(L"ALEVEI*", "33021 p")),
    OfPhases(State(L"ALEVES*", "33022 p")),
    OfPhases(State(L"ALEVEO*", "33023 p")),
    Alone(kApparentPower, L"VAI", "139", 45),
    Alone(kApparentPower, L"NVAI", "139 -", 1022),
    kFrequency.Decimals(2, kAsRead),
};

constexpr VariableRow kCounters[] = {
    kActiveEnergy,          kCapacitiveEnergy,          kInductiveEnergy,
    kGeneratedActiveEnergy, kGeneratedCapacitiveEnergy, kGeneratedInductiveEnergy};

// The driver gives them their unit, and the first two their titles.
constexpr VariableRow kAngles[] = {
    Plain(L"FDV12", Phases::kNone, nullptr, kSampleLast, kUnitsNone, 2, kLive),
    Plain(L"FDV13", Phases::kNone, nullptr, kSampleLast, kUnitsNone, 2, kLive),
    Plain(L"FDVI*", Phases::kL123, "33019 p", kSampleLast, kUnitsNone, 2, kLive),
};

constexpr Row Unbalance(const wchar_t* name, const char* title) {
  return Plain(name, Phases::kNone, title, kSampleAverage, kUnitsNone, 3, kReported);
}
constexpr VariableRow kUnbalances[] = {Unbalance(L"KDV", "33079"), Unbalance(L"KAV", "33080"),
                                       Unbalance(L"KDA", "33081"), Unbalance(L"KAA", "33082")};

constexpr Row kVoltageOrder1 = kFundamentalVoltage.Decimals(1, 1).Flags(kReported);
constexpr Row kVoltageOrders = kVoltageHarmonic.Decimals(2, 1).Flags(kReported);
constexpr Row kCurrentOrder1 = kFundamentalCurrent.Flags(kReported);
constexpr Row kCurrentOrders = kCurrentHarmonic.Decimals(2, 1).Flags(kReported);
constexpr VariableRow kSpectra[] = {kVoltageSpectrum.Samples(kLastOne),
                                    kCurrentSpectrum.Samples(kMean)};

constexpr VariableRow kEventsAndMarks[] = {
    Plain(L"TEVE", Phases::kNone, "32680", kSampleDiscrete, kUnitsNone, 0, kFlagDeviceEvents),
    Recorded(L"NER", Phases::kNone, "NER", kSampleLast, kUnitsNone, 0, {366})
        .StoredAs(0x5000)
        .Flags(kFlagStandard),
};

constexpr int kRates[] = {9600, 19200};
constexpr CounterRange kCounterRanges[] = {NineDigits(L"AE CE IE NAE NCE NIE")};

constexpr UnitGroup kUnits[] = {
    {L"V", true, 0, L"VI* VNI"},
    {L"A", true, 0, L"AI* ANI"},
    {L"D", false, 1, L"DVI* DAI*"},
    {L"HZ", false, 1, L"HZI"},
    {L"AP-VA", true, 0, L"VAI NVAI API* NAPI*"},
    {L"CP-IP", true, 0, L"CPI* NCPI* IPI* NIPI*"},
    {L"AE", true, 0, L"AE NAE AEB NAEB AEE NAEE"},
    {L"CE-IE", true, 0, L"CE NCE IE NIE CEB NCEB IEB NIEB CEE NCEE IEE NIEE"},
};

// The last two are a Jandor's.
constexpr Spectrum kSpectraOfOrders[] = {
    {L"ARMV*", L"ARM#V*", kHighestHarmonic},
    {L"ARMA*", L"ARM#A*", kHighestHarmonic},
    {L"ARMMXCV*", L"ARM#MXCV*", kHighestHarmonic},
    {L"ARMMXPV*", L"ARM#MXPV*", kHighestHarmonic},
};

// The driver gives it, and the events, the unit "% Vn".
constexpr Row kOfNominal =
    Plain(L"VPNOMI*", Phases::kL123, "% 33043 p", kSampleAverage, kUnitsPercent, 2, kFlagStandard);

constexpr VariableRow kNeutral[] = {kNeutralCurrent,
                                    Alone(kVoltage, L"VNI", "32929", 1015).Decimals(2, kAsRead)};

constexpr Row HalfCycles(const wchar_t* name, const char* title, uint16_t code) {
  return Recorded(name, Phases::kL123, title, kSampleDifferential, kUnitsNone, 0,
                  {code, uint16_t(code + 1), uint16_t(code + 2)});
}
constexpr VariableRow kFlickerAndHalfCycles[] = {
    Recorded(L"PST*", Phases::kL123, "Pst p", kSampleAverage, kUnitsNone, 3, {63, 64, 65}),
    Plain(L"PLT*", Phases::kL123, "Plt p", kSampleAverage, kUnitsNone, 3, kReported),
    HalfCycles(L"STCBE*", "33030 p", 803),
    HalfCycles(L"STCBV*", "33031 p", 806),
    HalfCycles(L"STCIS*", "33032 p", 809),
    HalfCycles(L"STCIV*", "33033 p", 812),
};

// The highest harmonics of a day.
constexpr Row kDailyOrdersC = Recorded(L"ARM#MXCV*", Phases::kL123, "33085 # p", kSampleMax,
                                       kUnitsVolt, 2, {1300, 1350, 1400})
                                  .Decimals(2, 1);
constexpr Row kDailyOrdersP =
    kDailyOrdersC.Named(L"ARM#MXPV*", "33086 # p").Codes({1450, 1500, 1550});

// The statistics of a week.
constexpr Row WeekHz(const wchar_t* name, const char* title, int sample_mode, uint16_t code) {
  return Recorded(name, Phases::kNone, title, sample_mode, kUnitsHertz, 2, {code}).StoredAs(0x5000);
}
constexpr Row WeekVolts(const wchar_t* name, const char* title, int sample_mode, uint16_t code) {
  return Recorded(name, Phases::kL123, title, sample_mode, kUnitsVolt, 2,
                  {code, uint16_t(code + 4), uint16_t(code + 8)});
}
constexpr Row WeekLimit(const wchar_t* name, const char* title, uint16_t code) {
  return Recorded(name, Phases::kL123, title, kSampleMax, kUnitsNone, 3,
                  {code, uint16_t(code + 1), uint16_t(code + 2)});
}
constexpr Row WeekDistortion(const wchar_t* name, const char* title, uint16_t total) {
  return Recorded(name, Phases::kL123Total, title, kSampleMax, kUnitsPercent, 2,
                  {uint16_t(total + 1), uint16_t(total + 2), uint16_t(total + 3), total})
      .StoredAs(0x5000);
}
constexpr Row WeekCount(const wchar_t* name, const char* title, uint16_t code) {
  return Recorded(name, Phases::kNone, title, kSampleDifferential, kUnitsNone, 3, {code});
}
constexpr VariableRow kWeek[] = {
    WeekHz(L"HZMINT", "135 - 33090", kSampleMin, 825),
    WeekHz(L"HZINFT", "135 - 33091", kSampleMin, 826),
    WeekHz(L"HZSUPT", "135 - 33092", kSampleMax, 827),
    WeekHz(L"HZMAXT", "135 - 33093", kSampleMax, 828),
    WeekHz(L"HZMINV", "135 - 33094", kSampleMin, 851),
    WeekHz(L"HZINFV", "135 - 33095", kSampleMin, 852),
    WeekHz(L"HZSUPV", "135 - 33096", kSampleMax, 853),
    WeekHz(L"HZMAXV", "135 - 33097", kSampleMax, 854),
    WeekVolts(L"V*MINT", "122 p - 33090", kSampleMin, 829),
    WeekVolts(L"V*INFT", "122 p - 33091", kSampleMin, 830),
    WeekVolts(L"V*SUPT", "122 p - 33092", kSampleMax, 831),
    WeekVolts(L"V*MAXT", "122 p - 33093", kSampleMax, 832),
    WeekVolts(L"V*MINV", "122 p - 33094", kSampleMin, 855),
    WeekVolts(L"V*INFV", "122 p - 33095", kSampleMin, 856),
    WeekVolts(L"V*SUPV", "122 p - 33096", kSampleMax, 857),
    WeekVolts(L"V*MAXV", "122 p - 33097", kSampleMax, 858),
    WeekLimit(L"PLT*SUPT", "Plt p - 33092", 841),
    WeekLimit(L"PLT*SUPV", "Plt p - 33096", 867),
    WeekLimit(L"PST*SUPT", "Pst p - 33092", 844),
    WeekLimit(L"PST*SUPV", "Pst p - 33096", 870),
    WeekDistortion(L"DV*SUPT", "923 p - 33092", 847),
    WeekDistortion(L"DV*SUPV", "923 p - 33096", 873),
    WeekLimit(L"UBSUPT", "33089 - 33092", 879).Of(Phases::kNone),
    WeekLimit(L"UBSUPV", "33089 - 33096", 880).Of(Phases::kNone),
    WeekCount(L"NREGTOT", "33099", 877),
    WeekCount(L"NREGEVQ", "33100", 878),
    WeekCount(L"CVHZ", "33101", 884),
    WeekCount(L"CVHZEVQ", "33102", 885),
    WeekCount(L"CVPLT", "33103", 886),
    WeekCount(L"CVPLT1EVQ", "33104", 887),
    WeekCount(L"CVPLT2EVQ", "33105", 888),
    WeekCount(L"CVPLT3EVQ", "33106", 889),
};

constexpr Row kInputFlicker = WeekLimit(L"PST*DI#", "32066# - Pst p", 905).CodeStep(3);

constexpr VariableRow kWaveforms[] = {
    Plain(L"FOV*", Phases::kL123, "33075 p", kSampleSamples, kUnitsVolt, 3, kFlagWaveform),
    Plain(L"FOA*", Phases::kL123, "33076 p", kSampleSamples, kUnitsAmpere, 3, kFlagWaveform),
};

constexpr Row DailySpectrum(const wchar_t* name, const char* title) {
  return Plain(name, Phases::kL123, title, kSampleMax, kUnitsVolt, 2, kFlagHarmonics)
      .Decimals(2, 1);
}
constexpr Row Event(const wchar_t* name, const char* title, int units, uint32_t flags) {
  return Plain(name, Phases::kL123, title, kSampleDiscrete, units, 2, flags);
}
constexpr VariableRow kDailySpectraAndEvents[] = {
    DailySpectrum(L"ARMMXCV*", "33085 p"),
    DailySpectrum(L"ARMMXPV*", "33086 p"),
    Event(L"HEVQ*", "32680 - 32209 p", kUnitsPercent, kFlagStandard),
    Event(L"DEVQ*", "32680 - 32726 p", kUnitsPercent, kFlagDurationEvents),
    Event(L"VEVQ*", "32680 - 33121 p", kUnitsVolt, kFlagVoltageEvents),
};

constexpr VariableGroup kJandorVariables[] = {
    {kVoltages},
    Run<kOfNominal>(),
    {kPhaseValues},
    {kNeutral},
    {kCounters},
    AtEnd(kCounters, ValueKind::kBegin),
    AtEnd(kCounters, ValueKind::kEnd),
    {kAngles},
    {kFlickerAndHalfCycles},
    {kUnbalances},
    Run<kVoltageOrder1>(),
    Run<kVoltageOrders>(2, kHighestHarmonic),
    Run<kCurrentOrder1>(),
    Run<kCurrentOrders>(2, kHighestHarmonic),
    Run<kDailyOrdersC>(2, kHighestHarmonic),
    Run<kDailyOrdersP>(2, kHighestHarmonic),
    {kWeek},
    Run<kDigitalInput>(1, 20),
    Run<kInputFlicker>(1, 20),
    {kWaveforms},
    {kSpectra},
    {kDailySpectraAndEvents},
    {kEventsAndMarks},
    {kTimeAndStatus},
};

constexpr DeviceModel kJandor = {
    .type = driver_type::kJandoral,
    .flags = 0x1FF6,
    .rates = kRates,
    .variables = kJandorVariables,
    .blocks = {},
    .counters = kCounterRanges,
    .units = kUnits,
    .spectra = kSpectraOfOrders,
};

constexpr HistoryRun kJandorRuns[] = {
    {L"AE", L"NIEE", Loader::kEnergy},
    {L"PLT1", L"PLT3", Loader::kFlicker},
    {L"ARM2MXCV1", L"ARM50MXPV3", Loader::kPlain, kFileH24},
    {L"HZMINT", L"CVPLT3EVQ", Loader::kPlain, kFileStp},
    {L"FOV1", L"FOA3", Loader::kWaveform, kFileStd, false},
    {L"ARMV1", L"ARMA3", Loader::kSpectrum, kFileStd, false},
    {L"ARMMXCV1", L"ARMMXPV3", Loader::kSpectrum, kFileH24, false},
    {L"HEVQ1", L"DEVQ3", Loader::kEvent, kFileEvq, false},
    {L"VEVQ1", L"VEVQ3", Loader::kEventVoltages, kFileEvq, false},
    {L"VDTTM", L"STATUS", Loader::kPlain, HistoryRun::kNoFile},
};

constexpr QDDriverDevice::FileType kJandorFiles[] = {kFileStd, kFileEvq, kFileH24,
                                                     kFileStp, kFileEve, kFileZab};

constexpr VariableRow kEventWaveforms[] = {
    Plain(L"FOXV*", Phases::kL123, "33075 p", kSampleSamples, kUnitsVolt, 3, kFlagExtendedWaveform)
        .Decimals(3, 1),
    Plain(L"FOXA*", Phases::kL123, "33076 p", kSampleSamples, kUnitsAmpere, 3,
          kFlagExtendedWaveform)
        .Decimals(3, 1),
};
constexpr Row kExtendedEvent =
    Event(L"HXEVQ", "32680 - 32209", kUnitsPercent, kFlagExtendedEvents).Of(Phases::kNone);

constexpr VariableGroup kKestromVariables[] = {
    {kVoltages},
    {kPhaseValues},
    {kCounters},
    AtEnd(kCounters, ValueKind::kBegin),
    AtEnd(kCounters, ValueKind::kEnd),
    {kAngles},
    {kUnbalances},
    Run<kVoltageOrder1>(),
    Run<kVoltageOrders>(2, kHighestHarmonic),
    Run<kCurrentOrder1>(),
    Run<kCurrentOrders>(2, kHighestHarmonic),
    {kEventWaveforms},
    {kSpectra},
    Run<kExtendedEvent>(),
    {kEventsAndMarks},
    {kTimeAndStatus},
};

constexpr DeviceModel kKestrom = {
    .type = driver_type::kKestrom,
    .flags = 0x190F6,
    .rates = kRates,
    .variables = kKestromVariables,
    .blocks = {},
    .counters = kCounterRanges,
    .units = kUnits,
    .spectra = std::span(kSpectraOfOrders).first(2),
};

constexpr HistoryRun kKestromRuns[] = {
    {L"AE", L"NIEE", Loader::kEnergy},
    {L"FOXV1", L"FOXA3", Loader::kEventWaveform, kFileEvq, false},
    {L"ARMV1", L"ARMA3", Loader::kSpectrum},
    {L"HXEVQ", L"HXEVQ", Loader::kExtendedEvent, kFileEvq, false},
    {L"VDTTM", L"STATUS", Loader::kPlain, HistoryRun::kNoFile},
};

constexpr QDDriverDevice::FileType kKestromFiles[] = {kFileStd, kFileEvq, kFileEve};

}  // namespace

const QualityModel& JandorModel() {
  static const QualityModel model = {TablesOf<kJandor>(), kJandorRuns, kJandorFiles};
  return model;
}

const QualityModel& KestromModel() {
  static const QualityModel model = {TablesOf<kKestrom>(), kKestromRuns, kKestromFiles};
  return model;
}
