#include "plugins/common/analyser_setup.h"

#include "tools/format.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = AnalyserSetupDialog;
using enum AlarmFields::Field;

constexpr int kEnergyBox = 5037;
constexpr int AlarmHeading(int alarm, AlarmFields::Field field) { return 5040 + 2 * field + alarm; }

constexpr Control kEnergyControls[] = {
    {kEnergyBox, kGroupBox, Text(301)},
    {Dialog::kResetEnergy, kImageButton, Text(302), {.image = 102}},
};

// By the code of the input.
constexpr const wchar_t* kSecondaryCurrents[] = {L"1", L"5", L"2"};

}  // namespace

AnalyserSetupDialog::AnalyserSetupDialog(const OptionsCall& call, AnalyserCfg& record)
    : DeviceSetupDialog(call),
      analyser_(static_cast<QDAnalyserDevice&>(call.device)),
      record_(record) {
  OnSelect(kDemandVariable, &Dialog::UpdateDemandControls);
  OnClick(kResetDemand, &Dialog::OnReset);
  OnClick(kResetEnergy, &Dialog::OnReset);
}

Dialog::Demands AnalyserSetupDialog::ThreePhaseDemands(bool of_current, bool of_each_current) {
  Demands demands{{242_text, 0}, {237_text, 16}, {238_text, 34}};
  if (of_current) demands.push_back({239_text, 36});
  if (of_each_current) demands.push_back({561_text, kOfEachCurrent});
  return demands;
}

bool AnalyserSetupDialog::HasSlicingWindow() const {
  return QDAnalyserDevice::HasSlicingWindow(record_.Version(), record_.FlashModel());
}

bool AnalyserSetupDialog::OnInitDialog() {
  edited_ = loaded_ = {Ratios::Of(record_), record_.MaxDemandVar(), record_.MaxDemandPeriod(),
                       record_.DistortionAsTHD(), analyser_.MaxDemandWindow()};
  return DeviceSetupDialog::OnInitDialog();
}

Cell AnalyserSetupDialog::AddIdentity(const QDWString& model) {
  const QDWString version =
      QDFormat(record_.FlashModel() ? L"F%.2f" : L"%.2f", record_.Version() / 100.0);
  return AddInformation({record_.StNum(), record_.Id(), model, version});
}

Cell AnalyserSetupDialog::AddRatios(int highest_voltage, bool voltage_editable) {
  highest_voltage_ = highest_voltage;
  Add(RatioFields::Controls(highest_voltage));
  const size_t input = record_.CurrentInput();
  RatioFields::Show(*this, loaded_.ratios,
                    input < std::size(kSecondaryCurrents) ? kSecondaryCurrents[input] : L"?");
  EnableDlgItem(kPrimaryVoltage, voltage_editable);
  EnableDlgItem(kSecondaryVoltage, voltage_editable);
  return RatioFields::Layout();
}

Cell AnalyserSetupDialog::AddDemand(const Demands& demands, bool can_slide) {
  Add(DemandFields::Controls());
  can_slide_ = can_slide;
  if (!can_slide) edited_.window = loaded_.window = QDDemandDevice::kFixed;
  auto& variables = Item<CComboBox>(kDemandVariable);
  variables.EnableWindow(record_.HasMaxDemand());
  if (record_.HasMaxDemand()) {
    for (const auto& [text, code] : demands) variables.AddString(Words(text).text, code);
    variables.SetCurSel(std::max(variables.FindItemData(loaded_.demand_code), 0));
    DemandFields::Show(*this, loaded_.demand_period, loaded_.window);
  }
  UpdateDemandControls();
  return DemandFields::Layout();
}

void AnalyserSetupDialog::HideWindow() {
  ShowDlgItem(kWindow, false);
  ShowDlgItem(DemandFields::kWindowLabel, false);
}

Cell AnalyserSetupDialog::AddDistortion() {
  Add(DistortionFields::Controls());
  CheckRadio(kThd, loaded_.thd ? 0 : 1);
  return DistortionFields::Layout();
}

Cell AnalyserSetupDialog::AddEnergy() {
  Add(kEnergyControls);
  return Box(kEnergyBox, {50, Put(kResetEnergy), 50});
}

int AnalyserSetupDialog::DemandCode() const {
  const auto& variables = Item<CComboBox>(kDemandVariable);
  return record_.HasMaxDemand() ? static_cast<int>(variables.GetItemData(variables.GetCurSel()))
                                : 0;
}

void AnalyserSetupDialog::UpdateDemandControls() {
  const bool active = DemandCode() != 0;
  EnableDlgItem(kPeriod, active);
  EnableDlgItem(kResetDemand, active);
  EnableDlgItem(kWindow, active && can_slide_);
}

void AnalyserSetupDialog::OnReset(int id) {
  const bool demand = id == kResetDemand;
  Reset(demand ? kDemandReset : kEnergyReset, [this, demand] {
    return analyser_.SendDeviceReset(demand ? QDAnalyserDevice::kResetDemand
                                            : QDAnalyserDevice::kResetEnergies);
  });
}

bool AnalyserSetupDialog::CheckRatios() {
  return RatioFields::Check(*this, highest_voltage_, loaded_.ratios, edited_.ratios);
}

bool AnalyserSetupDialog::CheckMaxDemand(int period_bound) {
  if (!record_.HasMaxDemand()) return true;
  if (IsTouched(kDemandVariable)) edited_.demand_code = DemandCode();
  edited_.window = DemandFields::Window(*this);
  // A demand that is off keeps its period: the field is grey, whatever was typed into it before.
  edited_.demand_period = loaded_.demand_period;
  if (DemandCode() == 0) return true;
  const int period = edited_.demand_period = ReadInt(GetDlgItemText(kPeriod));
  // What the user has left alone is not judged.
  if (period == loaded_.demand_period && edited_.demand_code == loaded_.demand_code &&
      edited_.window == loaded_.window) {
    return true;
  }
  if (period >= period_bound) return Refuse(kPeriod, 32928_text);
  return DemandFields::CheckPeriod(*this, period);
}

DeviceSetupDialog::Change AnalyserSetupDialog::IsModified() {
  if (GetDlgItem(kThd)) edited_.thd = IsDlgButtonChecked(kThd);
  if (edited_.ratios != loaded_.ratios) return kScaleChange;
  SDeviceCfgValues instrument = edited_;
  instrument.window = loaded_.window;
  if (instrument != loaded_) return kInstrumentChange;
  return edited_ != loaded_ ? kNodeChange : kNoChange;
}

bool AnalyserSetupDialog::WriteConfiguration() {
  edited_.ratios.WriteTo(record_);
  record_.SetMaxDemandVar(edited_.demand_code);
  record_.SetMaxDemandPeriod(edited_.demand_period);
  record_.SetDistortion(edited_.thd);
  return SendRecord();
}

void AnalyserSetupDialog::KeepInDevice() { analyser_.SetMaxDemandWindow(edited_.window); }

AlarmAnalyserSetupDialog::AlarmAnalyserSetupDialog(const OptionsCall& call,
                                                   AlarmAnalyserCfg& record, const Variety& variety)
    : AnalyserSetupDialog(call, record),
      alarm_record_(record),
      variety_(variety),
      password_(*this, variety.unlocked),
      alarms_{MakeAlarm(0), MakeAlarm(1)} {
  for (const int alarm : {0, 1}) {
    OnSelect(AlarmId(alarm, kVariable), &AlarmAnalyserSetupDialog::OnSelchangeAlarm);
  }
  OnClick(PasswordFields::kEnabled, &AlarmAnalyserSetupDialog::OnPasswordEnabled);
}

AlarmFields AlarmAnalyserSetupDialog::MakeAlarm(int alarm) {
  AlarmFields::Setup setup{{}, {}, {313_text, alarm + 1}};
  setup.tells_ranges = variety_.tells_ranges;
  setup.drops_zeros = variety_.drops_zeros;
  for (const AlarmFields::Field field : {kVariable, kMaximum, kMinimum, kDelay, kDelayOff}) {
    if (field == kDelayOff && !variety_.with_delay_off) continue;
    setup.ids[field] = AlarmId(alarm, field);
    setup.headings[field] = AlarmHeading(alarm, field);
  }
  return {*this, setup};
}

bool AlarmAnalyserSetupDialog::MayOpen() {
  return !alarm_record_.HasPassword() || PasswordFields::Ask(Owner(), alarm_record_.Password());
}

Cell AlarmAnalyserSetupDialog::AddPassword() {
  Add(PasswordFields::Controls());
  password_.Show(alarm_record_.HasPassword(), alarm_record_.Password());
  return PasswordFields::Layout();
}

Cell AlarmAnalyserSetupDialog::AddAlarms(int title, const std::vector<AlarmVariable>& variables) {
  const auto shown = [this](int i) {
    return alarm_record_.IsAlarm(i) || !variety_.hides_missing_alarms;
  };
  if (!shown(0) && !shown(1)) return 0;
  const int box = Add(kGroupBox, title);
  std::vector<Cell> lines;
  for (const int alarm : {0, 1}) {
    if (shown(alarm)) lines.push_back(AddAlarm(alarm, variables));
  }
  return Box(box, {Column(std::move(lines))});
}

Cell AlarmAnalyserSetupDialog::AddAlarm(int i, const std::vector<AlarmVariable>& variables) {
  constexpr int kCaption = 8, kShares[] = {32, 15, 11, 13, 21},
                kSharesWithoutDelayOff[] = {38, 20, 17, 17};
  const int caption = Add(kLabel, {304_text, i + 1});
  Add(alarms_[i].Controls(variety_.threshold_length));
  alarms_[i].SetHasDelayOff(variety_.with_delay_off && alarm_record_.HasDelayOff());
  if (alarm_record_.IsAlarm(i)) {
    AlarmValues values = AlarmValues::Of(alarm_record_, i);
    values.delay_off = alarm_record_.AlarmDelayOff(i);
    alarms_[i].Show(variables, values);
  } else {
    alarms_[i].Disable();
  }
  return variety_.with_delay_off ? alarms_[i].Line(caption, kCaption, kShares)
                                 : alarms_[i].Line(caption, kCaption, kSharesWithoutDelayOff);
}

DeviceSetupDialog::Change AlarmAnalyserSetupDialog::IsModified() {
  const bool changed = password_.IsModified() || alarms_[0].IsModified() || alarms_[1].IsModified();
  return std::max(AnalyserSetupDialog::IsModified(), changed ? kInstrumentChange : kNoChange);
}

bool AlarmAnalyserSetupDialog::WriteConfiguration() {
  alarm_record_.SetPassword(password_.Password(), password_.IsEnabled());
  for (int i = 0; i < AlarmsCfg::kAlarms; ++i) {
    if (!alarm_record_.IsAlarm(i)) continue;
    alarms_[i].Values().WriteTo(alarm_record_, i);
    alarm_record_.SetAlarmDelayOff(i, alarms_[i].Values().delay_off);
  }
  return AnalyserSetupDialog::WriteConfiguration();
}
