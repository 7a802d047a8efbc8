#include "plugins/co/device_cfg.h"

#include "tools/format.h"

using namespace ui;
using co::kSetAlarm, co::kSetExt1, co::kSetExt2, co::kSetMode, co::kSettings;

namespace {

using Dialog = QDDeviceCfgCO;
constexpr int kWidth = 440;

// In the order in which they stand, and are checked.
constexpr struct Level {
  co::Setting setting;
  int id, out_of_range;
} kLevels[] = {{kSetAlarm, Dialog::kAlarmLevel, 34627_text},
               {kSetExt2, Dialog::kExt2Level, 34642_text},
               {kSetExt1, Dialog::kExt1Level, 34643_text}};

constexpr Traits kLevelField{.limit = 3, .digits = true};
constexpr Control kFields[] = {
    {Dialog::kMode, kComboBox},
    {Dialog::kAlarmLevel, kEdit, {}, kLevelField},
    {Dialog::kExt2Level, kEdit, {}, kLevelField},
    {Dialog::kExt1Level, kEdit, {}, kLevelField},
};

}  // namespace

QDDeviceCfgCO::QDDeviceCfgCO(const OptionsCall& call)
    : DeviceSetupDialog(call), controller_(static_cast<QDDriverDeviceCO&>(call.device)) {}

QDWString QDDeviceCfgCO::Told(const wchar_t* element, const wchar_t* otherwise) const {
  const XmlNode* information = cfg_.Document().Root()->Node(L"information");
  return information ? information->Value(element, otherwise) : QDWString(otherwise);
}

Cell QDDeviceCfgCO::AddFact(int caption, int id, const wchar_t* element) {
  const int label = Add(kLabel, caption);
  const QDWString text = Told(element, L"?");
  const Control value[] = {{id, kLabel, text.Text()}};
  Add(value);
  return Column{Put(label), kLabelEditGap, Row{kMediumGap, Put(id)}};
}

Cell QDDeviceCfgCO::AddSettings() {
  Add(kFields);
  auto& modes = Item<CComboBox>(kMode);
  for (const int text : co::kModeTexts) modes.AddString(Words(text).text);
  read_[kSetMode] = ReadInt(Told(kSettings[kSetMode].element, L"0"));
  modes.SetCurSel(kSettings[kSetMode].Allows(read_[kSetMode]) ? read_[kSetMode] : 0);

  std::vector<Cell> fields{LabelAbove(Add(kLabel, kSettings[kSetMode].title), kMode)};
  for (const Level& level : kLevels) {
    const co::SettingRow& setting = kSettings[level.setting];
    read_[level.setting] = ReadInt(Told(setting.element, L"1"));
    SetDlgItemText(level.id, QDFormat(L"%d", read_[level.setting]));
    fields.push_back(LabelAbove(Add(kLabel, setting.title), level.id));
  }
  return Column(std::move(fields));
}

void QDDeviceCfgCO::AddPages() {
  BeginPage({});
  const Cell information =
      Box(Add(kGroupBox, 282_text),
          {AddFact(283_text, kStation, L"stNum"),
           Row{AddFact(290_text, kIdentifier, L"name"), AddFact(286_text, kVersion, L"version")},
           AddFact(284_text, kDescription, L"description")});
  const int general = Add(kGroupBox, 34614_text), sensors = Add(kGroupBox, 34035_text);
  const Row boxes{
      Box(general, {AddSettings()}),
      Box(sensors, {33, AddFact(34615_text, kAnalogueSensors, L"analogicSensors"), 34,
                    AddFact(34616_text, kConventionalSensors, L"conventionalSensors"), 33})};
  EndPage({Column{information, boxes}, kWidth});
}

bool QDDeviceCfgCO::IsValid() {
  edited_[kSetMode] = Item<CComboBox>(kMode).GetCurSel();
  for (const Level& level : kLevels) {
    const co::SettingRow& setting = kSettings[level.setting];
    edited_[level.setting] = ReadInt(GetDlgItemText(level.id));
    if (setting.Allows(edited_[level.setting])) continue;
    return Refuse(level.id,
                  QDFormat(Words(level.out_of_range).text.Text(), setting.lowest, setting.highest));
  }
  if (!co::Rises(kSetExt1, kSetExt2, edited_, read_)) return Refuse(kExt1Level, 34644_text);
  return co::Rises(kSetExt2, kSetAlarm, edited_, read_) || Refuse(kAlarmLevel, 34645_text);
}

bool QDDeviceCfgCO::WriteConfiguration() {
  if (!controller_.GetDeviceCfg(cfg_)) return false;
  // What somebody has set at the controller meanwhile stays, unless the levels would no longer
  // rise.
  co::SettingValues values = edited_, present;
  for (int i = 0; i < co::kSettingCount; ++i) {
    present[i] = ReadInt(Told(kSettings[i].element, L"0"));
    was_sent_[i] |= edited_[i] != read_[i];
    if (!was_sent_[i]) values[i] = present[i];
  }
  if (!co::Rises(kSetExt1, kSetExt2, values, present) ||
      !co::Rises(kSetExt2, kSetAlarm, values, present)) {
    values = edited_;
  }
  co::PutSettings(values, *cfg_.Document().Root());
  return controller_.SetDeviceCfg(cfg_);
}
