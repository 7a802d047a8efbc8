#include "plugins/istra/device_cfg.h"

#include "tools/format.h"
#include "tools/numbers.h"

using namespace ui;

namespace {

using enum AlarmVariable::Kind;
constexpr int kL1 = 153_text, kL2 = 154_text, kL3 = 155_text, kIII = 156_text;
constexpr int kAnyPhase = 932_text, kNoPhase = 32253_text;
constexpr int kTemperatureAlarm = 41;
constexpr const wchar_t* kGenerated = L" - ";

// code, name, phase, factor, unit, kind. Powers, power factors and cos phi may be negative.
constexpr AlarmVariable kAlarmVariables[] = {
    {0, 281_text, kNoPhase, 1, L""},
    {1, 122_text, kL1, 10, L"(V)"},
    {2, 126_text, kL1, 1000, L"(A)"},
    {3, 240_text, kL1, 1000, L"(kW)", kSigned},
    {4, 933_text, kL1, 1000, L"(kVar)", kSigned},
    {5, 133_text, kL1, 100, L"", kPowerFactor},
    {6, 122_text, kL2, 10, L"(V)"},
    {7, 126_text, kL2, 1000, L"(A)"},
    {8, 240_text, kL2, 1000, L"(kW)", kSigned},
    {9, 933_text, kL2, 1000, L"(kVar)", kSigned},
    {10, 133_text, kL2, 100, L"", kPowerFactor},
    {11, 122_text, kL3, 10, L"(V)"},
    {12, 126_text, kL3, 1000, L"(A)"},
    {13, 240_text, kL3, 1000, L"(kW)", kSigned},
    {14, 933_text, kL3, 1000, L"(kVar)", kSigned},
    {15, 133_text, kL3, 100, L"", kPowerFactor},
    {16, 240_text, kIII, 1000, L"(kW)", kSigned},
    {17, 345_text, kIII, 1000, L"(kVar)", kSigned},
    {18, 344_text, kIII, 1000, L"(kVar)", kSigned},
    {19, 134_text, kIII, 100, L"", kPowerFactor},
    {20, 133_text, kIII, 100, L"", kPowerFactor},
    {21, 135_text, kNoPhase, 10, L"(Hz)"},
    {22, 122_text, 929_text, 10, L"(V)"},
    {23, 122_text, 930_text, 10, L"(V)"},
    {24, 122_text, 931_text, 10, L"(V)"},
    {25, 346_text, kL1, 10, L"(%)", kPercentage},
    {26, 346_text, kL2, 10, L"(%)", kPercentage},
    {27, 346_text, kL3, 10, L"(%)", kPercentage},
    {28, 347_text, kL1, 10, L"(%)", kPercentage},
    {29, 347_text, kL2, 10, L"(%)", kPercentage},
    {30, 347_text, kL3, 10, L"(%)", kPercentage},
    {31, 547_text, kIII, 1000, L"(kWh)", kCounter},
    {32, 269_text, kIII, 1000, L"(kVarh)", kCounter},
    {33, 270_text, kIII, 1000, L"(kVarh)", kCounter},
    {34, 241_text, kIII, 1000, L"(Kva)", kSigned},
    {35, 271_text, kNoPhase, 1000, L"(Kw/Kva)", kSigned},
    {36, 126_text, kIII, 1000, L"(A)"},
    {37, 272_text, kNoPhase, 1000, L"(A)"},
    {38, 241_text, kL1, 1000, L"(Kva)", kSigned},
    {39, 241_text, kL2, 1000, L"(Kva)", kSigned},
    {40, 241_text, kL3, 1000, L"(Kva)", kSigned},
    {kTemperatureAlarm, 32750_text, kNoPhase, 10, L"(\u00B0C)"},
    {42, 271_text, kL2, 1000, L"(Kw/Kva)", kSigned},
    {43, 271_text, kL3, 1000, L"(Kw/Kva)", kSigned},
    {44, 32227_text, kIII, 1000, L"(kVAh)", kCounter},
    {45, 547_text, kIII, 1000, L"(kWh)", kCounter, kGenerated},
    {46, 269_text, kIII, 1000, L"(kVarh)", kCounter, kGenerated},
    {47, 270_text, kIII, 1000, L"(kVarh)", kCounter, kGenerated},
    {48, 32227_text, kIII, 1000, L"(kVAh)", kCounter, kGenerated},
    {90, 122_text, kAnyPhase, 10, L"(V)"},
    {91, 126_text, kAnyPhase, 1000, L"(A)"},
    {92, 240_text, kAnyPhase, 1000, L"(kW)"},
    {93, 933_text, kAnyPhase, 1000, L"(kVar)"},
    {98, 241_text, kAnyPhase, 1000, L"(Kva)"},
    {94, 133_text, kAnyPhase, 100, L"", kPowerFactor},
    {95, 122_text, 934_text, 10, L"(V)"},
    {96, 346_text, kAnyPhase, 10, L"(%)", kPercentage},
    {97, 347_text, kAnyPhase, 10, L"(%)", kPercentage},
};

std::vector<AlarmVariable> AlarmVariablesOf(const QDDriverDeviceIstrel::CDeviceCfg& cfg) {
  constexpr int kMorquelSeries = 409;
  std::vector<AlarmVariable> known;
  for (const AlarmVariable& row : kAlarmVariables) {
    if (row.code != kTemperatureAlarm || cfg.NumSerie() == kMorquelSeries) known.push_back(row);
  }
  return known;
}

enum { kVoltageBox = 5079, kBacklightBox = 5082, kSeconds = 5084 };
constexpr Control kDisplayControls[] = {
    {kVoltageBox, kGroupBox, Text(122)},
    {QDDeviceCfgIstra::kPhaseNeutral, kRadioButton, Text(32229), {.group = true}},
    {QDDeviceCfgIstra::kPhaseNeutral + 1, kRadioButton, Text(32230)},
    {kBacklightBox, kGroupBox, Text(32231)},
    {QDDeviceCfgIstra::kBacklight, kEdit, {}, {.limit = 2, .digits = true}},
    {kSeconds, kLabel, Text(32232)},
};

}  // namespace

QDDeviceCfgIstra::QDDeviceCfgIstra(const OptionsCall& call)
    : AlarmAnalyserSetupDialog(call, cfg_,
                               {.unlocked = PasswordFields::kSecondDefault,
                                .with_delay_off = false,
                                .hides_missing_alarms = true,
                                .tells_ranges = true,
                                .threshold_length = 6}),
      analyser_(static_cast<QDDriverDeviceIstrel&>(call.device)) {}

void QDDeviceCfgIstra::AddPages() {
  constexpr int kWidth = 760, kHighestVoltage = 100'000;
  BeginPage({});
  EndPage({Column{Row{Sized(60, AddIdentity(TypeName())), AddPassword()},
                  Row{Sized(60, AddRatios(kHighestVoltage)),
                      AddDemand(ThreePhaseDemands(true, true), true)},
                  AddDisplay(), Row{Sized(60, AddDistortion()), AddEnergy()},
                  AddAlarms(32053_text, AlarmVariablesOf(cfg_))},
           kWidth});
  SetDlgItemText(kVersion, QDFormat(L"%.2f", cfg_.Version() / 100.0));
}

Cell QDDeviceCfgIstra::AddDisplay() {
  Add(kDisplayControls);
  read_display_ = {cfg_.PhasePhaseVoltage(), cfg_.BacklightTime()};
  CheckRadio(kPhaseNeutral, read_display_.phase_phase ? 1 : 0);
  SetDlgItemText(kBacklight, QDFormat(L"%d", read_display_.backlight));
  return Row{
      Sized(60, Box(kVoltageBox, {Put(kPhaseNeutral), kHalfSmallGap, Put(kPhaseNeutral + 1)})),
      Box(kBacklightBox, {50, Row{Sized(30, Put(kBacklight)), Put(kSeconds)}, 50})};
}

QDDeviceCfgIstra::Display QDDeviceCfgIstra::TypedDisplay() const {
  return {!IsDlgButtonChecked(kPhaseNeutral), ReadInt(GetDlgItemText(kBacklight))};
}

// The power at the end of the scale must fit into the analyser's registers.
bool QDDeviceCfgIstra::CheckFullScale() {
  constexpr double kLargestPower = 591'500'000;
  constexpr int kInputVolts[] = {300, 110, 500, 275, 250}, kOtherInputVolts = 500;
  if (!HasNewRatios()) return true;
  const size_t input = cfg_.VoltageInput();
  const double bound =
      kLargestPower / (input < std::size(kInputVolts) ? kInputVolts[input] : kOtherInputVolts);
  const Ratios& ratios = TypedRatios();
  if (1.0 * ratios.primary_voltage * ratios.primary_current / ratios.secondary_voltage < bound)
    return true;
  return Refuse(kPrimaryVoltage, {32335_text, NumberText(bound, 3)});
}

bool QDDeviceCfgIstra::IsValid() {
  return CheckPassword() && CheckRatios() && CheckFullScale() && CheckMaxDemand() &&
         CheckAlarms() && (!GetDlgItemText(kBacklight).IsEmpty() || Refuse(kBacklight, 32233_text));
}

DeviceSetupDialog::Change QDDeviceCfgIstra::IsModified() {
  return std::max(AlarmAnalyserSetupDialog::IsModified(),
                  TypedDisplay() != read_display_ ? kInstrumentChange : kNoChange);
}

bool QDDeviceCfgIstra::SendRecord() {
  const Display display = TypedDisplay();
  cfg_.SetPhasePhaseVoltage(display.phase_phase);
  cfg_.SetBacklightTime(display.backlight);
  return analyser_.SetDeviceCfg(cfg_);
}
