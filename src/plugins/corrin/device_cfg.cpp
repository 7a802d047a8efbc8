#include "plugins/corrin/device_cfg.h"

#include "tools/format.h"
#include "tools/numbers.h"

using namespace ui;

namespace {

constexpr int kAlarmNames[] = {812_text, 811_text};
constexpr int kHighestVoltage = 999'999;
constexpr int kLongestDelay = 999;  // the instrument's frame has three digits for it
constexpr int kAllPercent = 100;

}  // namespace

QDDeviceCfgCorrin::QDDeviceCfgCorrin(const OptionsCall& call)
    : DeviceSetupDialog(call), analyser_(static_cast<QDDriverDeviceCorrin&>(call.device)) {}

void QDDeviceCfgCorrin::AddPages() {
  constexpr int kWidth = 760;
  loaded_ = {RatioFields::Ratios::Of(cfg_), cfg_.DistortionAsTHD()};
  BeginPage({});
  const Cell information = AddInformation({cfg_.StNum(), cfg_.Id(), TypeName(), cfg_.Version()});
  Add(RatioFields::Controls(kHighestVoltage));
  RatioFields::Show(*this, loaded_.ratios, L"5");
  Add(DistortionFields::Controls());
  CheckRadio(DistortionFields::kThd, loaded_.thd ? 0 : 1);
  const Cell alarms = AddAlarms();
  EndPage({Column{Row{information, RatioFields::Layout()}, Row{DistortionFields::Layout(), alarms}},
           kWidth});
  edited_ = loaded_;
}

Cell QDDeviceCfgCorrin::AddAlarms() {
  const Traits heading{.disabled = !cfg_.IsAlarm(0) && !cfg_.IsAlarm(1)};
  const int box = Add(kGroupBox, 303_text, heading);
  const int maximum = Add(kLabel, 307_text, heading), delay = Add(kLabel, 309_text, heading);
  return Box(box, {Row{40, kSmallGap, Put(maximum), Put(delay)}, ShowAlarm(0), ShowAlarm(1)});
}

Cell QDDeviceCfgCorrin::ShowAlarm(int alarm) {
  const bool missing = !cfg_.IsAlarm(alarm);
  const int name = Add(kLabel, kAlarmNames[alarm], {.disabled = missing});
  const Control fields[] = {
      {kMaximum + alarm, kEdit, {}, {.limit = 5, .number = true, .disabled = missing}},
      {kDelay + alarm, kEdit, {}, {.limit = 4, .digits = true, .disabled = missing}}};
  Add(fields);
  if (!missing) {
    loaded_.alarms[alarm] = {cfg_.AlarmMax(alarm), cfg_.AlarmDelay(alarm)};
    SetDlgItemText(kMaximum + alarm, NumberText(cfg_.AlarmMax(alarm) / 10.0, -1));
    SetDlgItemText(kDelay + alarm, QDFormat(L"%d", cfg_.AlarmDelay(alarm)));
  }
  return Row{Sized(40, Put(name)), Put(kMaximum + alarm), Put(kDelay + alarm)};
}

// A number that stays as it was read is not judged.
bool QDDeviceCfgCorrin::ValidateAlarm(int alarm) {
  if (!cfg_.IsAlarm(alarm)) return true;
  const auto refuse = [&](int field, const QDWString& complaint) {
    return Refuse(field + alarm,
                  QDFormat(L"%s\n\n%s", Words(kAlarmNames[alarm]).text.Text(), complaint.Text()));
  };
  const auto range = [](int most) { return QDFormat(Words(32926_text).text.Text(), 0, most); };
  const QDWString text = GetDlgItemText(kMaximum + alarm);
  if (!IsValidNumber(text.Text(), 1)) {
    return refuse(kMaximum,
                  QDFormat(L"%s\n%s", Words(659_text).text.Text(), Words(551_text, 1).text.Text()));
  }
  const Alarm& read = loaded_.alarms[alarm];
  const Alarm typed{roundi(10 * ReadUserNumber(text)), ReadInt(GetDlgItemText(kDelay + alarm))};
  if (typed.maximum != read.maximum) {
    if (typed.maximum > 10 * kAllPercent) return refuse(kMaximum, Words(810_text).text);
    if (typed.maximum < 0) return refuse(kMaximum, range(kAllPercent));
  }
  if (typed.delay > kLongestDelay) return refuse(kDelay, range(kLongestDelay));
  edited_.alarms[alarm] = typed;
  return true;
}

bool QDDeviceCfgCorrin::IsValid() {
  edited_.thd = IsDlgButtonChecked(DistortionFields::kThd);
  return RatioFields::Check(*this, kHighestVoltage, loaded_.ratios, edited_.ratios) &&
         ValidateAlarm(0) && ValidateAlarm(1);
}

DeviceSetupDialog::Change QDDeviceCfgCorrin::IsModified() {
  if (edited_.ratios != loaded_.ratios) return kScaleChange;
  return edited_ != loaded_ ? kInstrumentChange : kNoChange;
}

bool QDDeviceCfgCorrin::WriteConfiguration() {
  edited_.ratios.WriteTo(cfg_);
  cfg_.SetDistortion(edited_.thd);
  for (const int alarm : {0, 1}) {
    cfg_.SetAlarmMax(alarm, edited_.alarms[alarm].maximum);
    cfg_.SetAlarmDelay(alarm, edited_.alarms[alarm].delay);
  }
  return analyser_.SetDeviceCfg(cfg_);
}
