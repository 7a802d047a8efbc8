#include "plugins/tamrik/device_cfg.h"

#include "tools/format.h"
#include "toolsmfc/image_button.h"

using namespace ui;

namespace {

using Dialog = QDDeviceCfgTamrik;
enum { kEnergyBox = 5011, kAlarmBox = 5013, kHeadings = 5014 };
constexpr Control kControls[] = {
    {kEnergyBox, kGroupBox, Text(32251)},
    {Dialog::kResetEnergy, kImageButton, Text(302), {.image = 102}},
    {kAlarmBox, kGroupBox, Text(32053)},
    {kHeadings, kLabel, Text(306)},
    {kHeadings + 1, kLabel, Text(307)},
    {kHeadings + 2, kLabel, Text(308)},
    {kHeadings + 3, kLabel, Text(309)},
    {Dialog::kVariable, kComboBox},
    {FromTo(Dialog::kMaximum, Dialog::kMinimum), kEdit, {}, {.limit = 6, .number = true}},
    {Dialog::kDelay, kEdit, {}, {.limit = 5, .number = true}},
};
constexpr int kWidth = 560;

// code, name, phase, factor, unit, kind
constexpr AlarmVariable kAlarmVariables[] = {
    {0, 281_text, 0, 1},
    {1, 122_text, 0, 10, L"(V)"},
    {2, 126_text, 0, 1000, L"(A)"},
    {3, 240_text, 0, 1000, L"(kW)"},
    {4, 135_text, 0, 10, L"(Hz)"},
    {5, 547_text, 0, 1000, L"(kWh)", AlarmVariable::kCounter},
    {6, 32247_text, 0, 1000, L"(kWh)", AlarmVariable::kCounter},
};

// By input type.
constexpr const wchar_t* kRanges[] = {L" (30A)", L" (60A)", L" (10A)"};
constexpr int kEnergyResetCoil = 2100;

}  // namespace

QDDeviceCfgTamrik::QDDeviceCfgTamrik(const OptionsCall& call)
    : DeviceSetupDialog(call),
      meter_(static_cast<QDDriverDeviceTamrik&>(call.device)),
      alarm_(*this, {.ids = {kVariable, kMaximum, kMinimum, kDelay},
                     .headings = {kHeadings, kHeadings + 1, kHeadings + 2, kHeadings + 3},
                     .prefix = 32228_text,
                     .strict = true}) {
  OnSelect(kVariable, &Dialog::OnSelchangeAlarmVariable);
  OnClick(kResetEnergy, &Dialog::OnResetEnergy);
}

QDWString QDDeviceCfgTamrik::ModelText() const {
  QDWString text = TypeName() += cfg_.Model() == 1 ? L"-K" : L"-?";
  const int input = cfg_.InputType();
  return input >= 0 && input < std::ssize(kRanges) ? text += kRanges[input] : text;
}

void QDDeviceCfgTamrik::AddPages() {
  BeginPage({});
  const Cell information = AddInformation(
      {cfg_.StNum(), cfg_.Id(), ModelText(), QDFormat(L"%.2f", cfg_.Version() / 100.0)});
  Add(kControls);
  if (cfg_.IsAlarm()) {
    alarm_.Show({std::begin(kAlarmVariables), std::end(kAlarmVariables)},
                {cfg_.AlarmCode(), cfg_.AlarmMax(), cfg_.AlarmMin(), cfg_.AlarmDelay()});
  } else {
    alarm_.Disable();
  }
  const Cell alarm =
      Row{Sized(46, LabelAbove(kHeadings, kVariable)), LabelAbove(kHeadings + 1, kMaximum),
          LabelAbove(kHeadings + 2, kMinimum), LabelAbove(kHeadings + 3, kDelay)};
  EndPage({Column{Row{Sized(60, information), Box(kEnergyBox, {50, Put(kResetEnergy), 50})},
                  Box(kAlarmBox, {alarm})},
           kWidth});
}

bool QDDeviceCfgTamrik::WriteConfiguration() {
  const AlarmValues& alarm = alarm_.Values();
  cfg_.SetAlarmCode(alarm.code);
  cfg_.SetAlarmMax(alarm.maximum);
  cfg_.SetAlarmMin(alarm.minimum);
  cfg_.SetAlarmDelay(alarm.delay);
  return meter_.SetDeviceCfg(cfg_);
}

void QDDeviceCfgTamrik::OnResetEnergy() {
  Reset(kEnergyReset, [this] { return meter_.SendDeviceReset(kEnergyResetCoil); });
}
