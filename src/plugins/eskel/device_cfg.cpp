#include "plugins/eskel/device_cfg.h"

#include "platform/ui/message_box.h"
#include "plugins/eskel/alarm_variables.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = QDDeviceCfgEskel;
using Cfg = QDDriverDeviceEskel::CDeviceCfg;
using enum AlarmFields::Field;

enum {
  kRatiosBox = 5017,
  kPrimaryHeading,
  kSecondaryHeading,
  kVoltageLabel,
  kCurrentLabel,
  kSecondaryCurrent = 5025,
  kDemandBox,
  kPeriodLabel,
  kWindowLabel = 5029,
  kDemandLabel = 5031,
  kDistortionBox = 5034,
  kEnergyBox = 5037,
  kAlarmsBox = 5039,
  kSlashes = 5062,
};
constexpr int AlarmHeading(int alarm, AlarmFields::Field field) { return 5040 + 2 * field + alarm; }
constexpr int AlarmCaption(int alarm) { return Dialog::AlarmId(alarm, kVariable) - 1; }

constexpr Control kControls[] = {
    {kRatiosBox, kGroupBox, Text(287)},
    {kPrimaryHeading, kLabel, Text(288), {.centred = true}},
    {kSecondaryHeading, kLabel, Text(289), {.centred = true}},
    {kVoltageLabel, kLabel, Text(122)},
    {kCurrentLabel, kLabel, Text(126)},
    {Run(kSlashes, 2), kLabel, L"/", {.centred = true}},
    {Dialog::kPrimaryVoltage, kEdit, {}, {.limit = 5, .digits = true}},
    {Dialog::kSecondaryVoltage, kEdit, {}, {.limit = 3, .digits = true}},
    {Dialog::kPrimaryCurrent, kEdit, {}, {.limit = 5, .digits = true}},
    {kSecondaryCurrent, kEdit, {}, {.disabled = true}},
    {kDemandBox, kGroupBox, Text(294)},
    {kPeriodLabel, kLabel, Text(232)},
    {Dialog::kPeriod, kEdit, {}, {.limit = 5, .digits = true}},
    {kWindowLabel, kLabel, Text(172)},
    {Dialog::kWindow, kComboBox},
    {kDemandLabel, kLabel, Text(295)},
    {Dialog::kDemandVariable, kComboBox},
    {Dialog::kResetDemand, kImageButton, Text(296), {.image = 72}},
    {kDistortionBox, kGroupBox, Text(298)},
    {Dialog::kThd, kRadioButton, Text(299), {.group = true}},
    {Dialog::kThd + 1, kRadioButton, Text(300)},
    {kEnergyBox, kGroupBox, Text(301)},
    {Dialog::kResetEnergy, kImageButton, Text(302), {.image = 73}},
    {kAlarmsBox, kGroupBox, Text(303)},
    {Run(AlarmHeading(0, kVariable), 2), kLabel, Text(306)},
    {Run(AlarmHeading(0, kMaximum), 2), kLabel, Text(307)},
    {Run(AlarmHeading(0, kMinimum), 2), kLabel, Text(308)},
    {Run(AlarmHeading(0, kDelay), 2), kLabel, Text(309)},
    {Run(AlarmHeading(0, kDelayOff), 2), kLabel, Text(310)},
    {AlarmCaption(0), kLabel},
    {Dialog::AlarmId(0, kVariable), kComboBox},
    {Run(Dialog::AlarmId(0, kMaximum), 4), kEdit, {}, {.limit = 5}},
    {AlarmCaption(1), kLabel},
    {Dialog::AlarmId(1, kVariable), kComboBox},
    {Run(Dialog::AlarmId(1, kMaximum), 4), kEdit, {}, {.limit = 5}},
};
constexpr int kWidth = 760;

constexpr int kVestrinSeries = 353;
constexpr int kOfCurrent = 36, kOfEachCurrent = 2;
struct SMaxDemandVariable {
  int text, code;
};
constexpr SMaxDemandVariable kThreePhaseDemands[] = {{242_text, 0},
                                                     {237_text, 16},
                                                     {238_text, 34},
                                                     {239_text, kOfCurrent},
                                                     {561_text, kOfEachCurrent}};
constexpr SMaxDemandVariable kOnePhaseDemands[] = {{242_text, 0}, {240_text, 3}, {241_text, 13}};
// In the order of their list.
constexpr int kWindows[] = {QDDriverDeviceEskel::kSliding, QDDriverDeviceEskel::kFixed};

// The first whose bit is set names the variant.
constexpr std::pair<int, const wchar_t*> kVariants[] = {
    {4, L" (b)"}, {2, L" (c)"}, {1, L" (BC)"}, {8, L" (d)"}, {0xFF, L" (?)"}};
// By the code of the input.
constexpr const wchar_t* kSecondaryCurrents[] = {L"1", L"5", L"2"};
constexpr int HighestVoltage(int input) {
  return input == 0 || input == 3 ? 70000 : input == 1 ? 99999 : 40000;
}
constexpr int kHighestCurrent = 10000, kHighestSecondary = 999, kLargestProduct = 20'000'000;
constexpr int kLongestPeriod = 60;

Cell RatioLine(const Cell& label, const Cell& primary, const Cell& slash, const Cell& secondary) {
  return Row{Sized(40, label), kSmallGap, Sized(25, primary),  0,
             Sized(10, slash), 0,         Sized(25, secondary)};
}

}  // namespace

QDDeviceCfgEskel::QDDeviceCfgEskel(const OptionsCall& call)
    : DeviceSetupDialog(call),
      analyser_(static_cast<QDDriverDeviceEskel&>(call.device)),
      password_(*this),
      alarms_{MakeAlarm(0), MakeAlarm(1)} {
  for (const int alarm : {0, 1}) OnSelect(AlarmId(alarm, kVariable), &Dialog::OnSelchangeAlarm);
  OnSelect(kDemandVariable, &Dialog::OnSelchangeUnit);
  OnClick(PasswordFields::kEnabled, &Dialog::OnPasswordEnabled);
  OnClick(kResetDemand, &Dialog::OnReset);
  OnClick(kResetEnergy, &Dialog::OnReset);
}

AlarmFields QDDeviceCfgEskel::MakeAlarm(int alarm) {
  AlarmFields::Setup setup{{}, {}, {313_text, alarm + 1}};
  for (const AlarmFields::Field field : {kVariable, kMaximum, kMinimum, kDelay, kDelayOff}) {
    setup.ids[field] = AlarmId(alarm, field);
    setup.headings[field] = AlarmHeading(alarm, field);
  }
  return {*this, setup};
}

bool QDDeviceCfgEskel::MayOpen() {
  return !cfg_.HasPassword() || PasswordFields::Ask(Owner(), cfg_.Password());
}

// --- Showing

void QDDeviceCfgEskel::AddPages() {
  BeginPage({});
  const QDWString version =
      QDFormat(cfg_.FlashModel() ? L"F%.2f" : L"%.2f", cfg_.Version() / 100.0);
  const Cell information = AddInformation({cfg_.StNum(), cfg_.Id(), ModelText(), version});
  Add(PasswordFields::Controls());
  Add(kControls);
  password_.Show(cfg_.HasPassword(), cfg_.Password());
  InitRatios();
  InitMaxDemand();
  for (const int alarm : {0, 1}) InitAlarm(alarm);
  loaded_.thd = cfg_.DistortionAsTHD();
  CheckRadio(kThd, loaded_.thd ? 0 : 1);
  edited_ = loaded_;

  const Cell ratios = Box(
      kRatiosBox,
      {RatioLine(0, Put(kPrimaryHeading), 0, Put(kSecondaryHeading)),
       RatioLine(Put(kVoltageLabel), Put(kPrimaryVoltage), Put(kSlashes), Put(kSecondaryVoltage)),
       RatioLine(Put(kCurrentLabel), Put(kPrimaryCurrent), Put(kSlashes + 1),
                 Put(kSecondaryCurrent))});
  const Cell demand =
      Box(kDemandBox,
          {Row{Sized(40, LabelAbove(kPeriodLabel, kPeriod)), LabelAbove(kWindowLabel, kWindow)},
           LabelAbove(kDemandLabel, kDemandVariable), Row{10, Put(kResetDemand), 10}});
  EndPage(
      {Column{Row{Sized(60, information), PasswordFields::Layout()}, Row{Sized(60, ratios), demand},
              Row{Sized(60, Box(kDistortionBox, {Put(kThd), kHalfSmallGap, Put(kThd + 1)})),
                  Box(kEnergyBox, {50, Put(kResetEnergy), 50})},
              Box(kAlarmsBox, {AlarmLayout(0), AlarmLayout(1)})},
       kWidth});
}

Cell QDDeviceCfgEskel::AlarmLayout(int alarm) const {
  const auto field = [alarm](AlarmFields::Field which) {
    return LabelAbove(AlarmHeading(alarm, which), AlarmId(alarm, which));
  };
  return Row{Sized(8, Column{kTextHeightGap, kHalfSmallGap, Put(AlarmCaption(alarm))}),
             Sized(32, field(kVariable)),
             field(kMaximum),
             Sized(11, field(kMinimum)),
             Sized(13, field(kDelay)),
             Sized(21, field(kDelayOff))};
}

QDWString QDDeviceCfgEskel::ModelText() const {
  QDWString text = IsThreePhase(cfg_) ? TypeName() : L"???";
  if (cfg_.Model() == 1 && cfg_.NumSerie() == kVestrinSeries) {
    text = QDFormat(L"%s3", QDMeridaneSetup::Get().DriverName(driver_type::kVestrin));
  }
  for (const auto& [bit, suffix] : kVariants) {
    if (cfg_.Special() & bit) return text += suffix;
  }
  return text;
}

void QDDeviceCfgEskel::InitRatios() {
  loaded_.ratios = {cfg_.PrimaryVoltage(), cfg_.SecondaryVoltage(), cfg_.PrimaryCurrent()};
  SetDlgItemText(kPrimaryVoltage, QDFormat(L"%d", cfg_.PrimaryVoltage()));
  SetDlgItemText(kSecondaryVoltage, QDFormat(L"%d", cfg_.SecondaryVoltage()));
  SetDlgItemText(kPrimaryCurrent, QDFormat(L"%d", cfg_.PrimaryCurrent()));
  const size_t input = cfg_.CurrentInput();
  SetDlgItemText(kSecondaryCurrent,
                 input < std::size(kSecondaryCurrents) ? kSecondaryCurrents[input] : L"?");
  EnableDlgItem(kPrimaryVoltage, cfg_.ProgramVTransformation());
  EnableDlgItem(kSecondaryVoltage, cfg_.ProgramVTransformation());
}

bool QDDeviceCfgEskel::CanSlide() const {
  return QDDriverDeviceEskel::HasSlicingWindow(cfg_.Version(), cfg_.FlashModel());
}

void QDDeviceCfgEskel::InitMaxDemand() {
  ShowDlgItem(kWindow, CanSlide());
  ShowDlgItem(kWindowLabel, CanSlide());
  auto& variables = Item<CComboBox>(kDemandVariable);
  variables.EnableWindow(cfg_.HasMaxDemand());
  if (cfg_.HasMaxDemand()) {
    using Table = std::span<const SMaxDemandVariable>;
    for (const auto& row :
         IsThreePhase(cfg_) ? Table(kThreePhaseDemands) : Table(kOnePhaseDemands)) {
      if (row.code == kOfCurrent && !cfg_.HasMdCurrentIII()) continue;
      if (row.code == kOfEachCurrent && !cfg_.HasMdCurrentByPhase()) continue;
      variables.AddString(Words(row.text).text, row.code);
    }
    loaded_.demand_code = cfg_.MaxDemandVar();
    loaded_.demand_period = cfg_.MaxDemandPeriod();
    loaded_.window = CanSlide() ? analyser_.MaxDemandWindow() : QDDriverDeviceEskel::kFixed;
    variables.SetCurSel(std::max(variables.FindItemData(loaded_.demand_code), 0));
    SetDlgItemText(kPeriod, QDFormat(L"%d", loaded_.demand_period));
    auto& windows = Item<CComboBox>(kWindow);
    for (const int text : {518_text, 519_text}) windows.AddString(Words(text).text);
    windows.SetCurSel(loaded_.window == kWindows[1] ? 1 : 0);
  }
  OnSelchangeUnit();
}

int QDDeviceCfgEskel::DemandCode() const {
  const auto& variables = Item<CComboBox>(kDemandVariable);
  return cfg_.HasMaxDemand() ? static_cast<int>(variables.GetItemData(variables.GetCurSel())) : 0;
}

void QDDeviceCfgEskel::OnSelchangeUnit() {
  const bool active = DemandCode() != 0;
  EnableDlgItem(kPeriod, active);
  EnableDlgItem(kResetDemand, active);
  EnableDlgItem(kWindow, active && CanSlide());
}

void QDDeviceCfgEskel::InitAlarm(int i) {
  SetDlgItemText(AlarmCaption(i), Words(304_text, i + 1).text);
  alarms_[i].SetHasDelayOff(cfg_.HasDelayOff());
  if (!cfg_.IsAlarm(i)) return alarms_[i].Disable();
  alarms_[i].Show(AlarmVariablesOf(cfg_), {cfg_.AlarmCode(i), cfg_.AlarmMax(i), cfg_.AlarmMin(i),
                                           cfg_.AlarmDelay(i), cfg_.AlarmDelayOff(i)});
}

void QDDeviceCfgEskel::OnReset(int id) {
  const bool demand = id == kResetDemand;
  Reset(demand ? kDemandReset : kEnergyReset, [this, demand] {
    return analyser_.SendDeviceReset(demand ? QDDriverDeviceEskel::kResetDemand
                                            : QDDriverDeviceEskel::kResetEnergies);
  });
}

// --- Storing

bool QDDeviceCfgEskel::CheckRatios() {
  Ratios& ratios = edited_.ratios;
  ratios = {ReadInt(GetDlgItemText(kPrimaryVoltage)), ReadInt(GetDlgItemText(kSecondaryVoltage)),
            ReadInt(GetDlgItemText(kPrimaryCurrent))};
  if (ratios.primary_current < 1 || ratios.primary_current > kHighestCurrent) {
    return Refuse(kPrimaryCurrent, QDFormat(Words(323_text).text.Text(), 1, kHighestCurrent));
  }
  const double highest = HighestVoltage(cfg_.VoltageInput());
  if (ratios.primary_voltage < 1 || ratios.primary_voltage > highest) {
    return Refuse(kPrimaryVoltage, QDFormat(Words(324_text).text.Text(), highest));
  }
  if (ratios.secondary_voltage < 1) return Refuse(kSecondaryVoltage, {657_text, kHighestSecondary});
  return ratios.primary_voltage * ratios.primary_current <= kLargestProduct ||
         Refuse(kPrimaryVoltage, 891_text);
}

bool QDDeviceCfgEskel::CheckMaxDemand() {
  constexpr int kLastUnreliable = 702;
  if (!cfg_.HasMaxDemand()) return true;
  edited_.demand_code = DemandCode();
  if (edited_.demand_code == kOfEachCurrent && cfg_.NumSerie() == kVestrinSeries &&
      cfg_.Version() <= kLastUnreliable) {
    const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
    const QDWString warning =
        QDFormat(Words(823_text).text.Text(), setup.DriverName(driver_type::kVestrin),
                 setup.ProgramName().Text());
    if (AfxMessageBox(warning, MB_OKCANCEL | MB_ICONWARNING, this) != IDOK) return false;
  }
  edited_.demand_period = ReadInt(GetDlgItemText(kPeriod));
  edited_.window = kWindows[Item<CComboBox>(kWindow).GetCurSel()];
  // A demand that was and stays off may have no period: its field is grey.
  const bool stays_off = edited_.demand_code == 0 && edited_.demand_period == loaded_.demand_period;
  return stays_off || (edited_.demand_period >= 1 && edited_.demand_period <= kLongestPeriod) ||
         Refuse(kPeriod, 321_text);
}

bool QDDeviceCfgEskel::IsValid() {
  edited_.thd = IsDlgButtonChecked(kThd);
  return password_.Check() && CheckRatios() && CheckMaxDemand() && alarms_[0].Check() &&
         alarms_[1].Check();
}

DeviceSetupDialog::Change QDDeviceCfgEskel::IsModified() {
  if (edited_.ratios != loaded_.ratios) return kScaleChange;
  SDeviceCfgValues instrument = edited_;
  instrument.window = loaded_.window;
  if (instrument != loaded_ || password_.IsModified() || alarms_[0].IsModified() ||
      alarms_[1].IsModified()) {
    return kInstrumentChange;
  }
  return edited_ != loaded_ ? kNodeChange : kNoChange;
}

bool QDDeviceCfgEskel::WriteConfiguration() {
  cfg_.SetPassword(password_.Password(), password_.IsEnabled());
  cfg_.SetPrimaryVoltage(edited_.ratios.primary_voltage);
  cfg_.SetSecondaryVoltage(edited_.ratios.secondary_voltage);
  cfg_.SetPrimaryCurrent(edited_.ratios.primary_current);
  cfg_.SetMaxDemandVar(edited_.demand_code);
  cfg_.SetMaxDemandPeriod(edited_.demand_period);
  cfg_.SetDistortion(edited_.thd);
  for (int i = 0; i < Cfg::kAlarms; ++i) {
    const AlarmValues& alarm = alarms_[i].Values();
    cfg_.SetAlarmCode(i, alarm.code);
    cfg_.SetAlarmMax(i, alarm.maximum);
    cfg_.SetAlarmMin(i, alarm.minimum);
    cfg_.SetAlarmDelay(i, alarm.delay);
    cfg_.SetAlarmDelayOff(i, alarm.delay_off);
  }
  return analyser_.SetDeviceCfg(cfg_);
}
