#include "plugins/varrow/device_cfg.h"

using namespace ui;

namespace {

// What can be set of a model.
enum Settings { kItsUnit = 1, kItsMeasure = 2, kItsVoltageAndCurrent = 4 };
struct Model {
  int code;
  const wchar_t* suffix;
  int settings;
};
constexpr Model kModels[] = {
    {1, L"-LN", kItsUnit | kItsMeasure},
    {2, L"-LP", kItsUnit | kItsMeasure},
    {3, L"-RVK", kItsVoltageAndCurrent},
    {4, L"-BH", kItsUnit},
    {5, L"-GZ", kItsMeasure},
    {7, L"-YJ", kItsUnit | kItsMeasure},
    {9, L"-QSN", kItsUnit},
    {10, L"-UX", kItsUnit},
};
constexpr int kBoxWidth = 200;  // pixels

}  // namespace

QDDeviceCfgVarrow::QDDeviceCfgVarrow(const OptionsCall& call)
    : DeviceSetupDialog(call), meter_(static_cast<QDDriverDeviceVarrow&>(call.device)) {}

void QDDeviceCfgVarrow::AddPages() {
  const Model* model = std::ranges::find(kModels, cfg_.Model(), &Model::code);
  const bool known = model != std::end(kModels);
  const int settings = known ? model->settings : kItsUnit;
  BeginPage({});
  const Cell information = AddInformation(
      {cfg_.StNum(), cfg_.Id(), known ? TypeName() += model->suffix : QDWString(L"???"), {}});
  Groups boxes;
  if (settings & kItsUnit) boxes.emplace_back(L"unit", AddUnit());
  if (settings & kItsMeasure) {
    boxes.emplace_back(L"ME",
                       AddDecimals(800_text, kMeasureDecimals, 3, cfg_.DeviceMeasureDecimals()));
  }
  if (settings & kItsVoltageAndCurrent) {
    boxes.emplace_back(L"V",
                       AddDecimals(122_text, kVoltageDecimals, 1, cfg_.DeviceVoltageDecimals()));
    boxes.emplace_back(L"A",
                       AddDecimals(126_text, kCurrentDecimals, 3, cfg_.DeviceCurrentDecimals()));
  }
  const Group line = InLines(boxes, L"unit=50 ME=50 V=50 A=50");
  EndPage({Column{information, line.layout}, line.width});
}

FormDialog::Group QDDeviceCfgVarrow::AddUnit() {
  const int frame = Add(kGroupBox, 407_text);
  const Control field[] = {{kUnit, kEdit, cfg_.UserUnit()}};
  Add(field);
  return {Box(frame, {50, Row{25, Put(kUnit), 25}, 50}), kBoxWidth};
}

FormDialog::Group QDDeviceCfgVarrow::AddDecimals(int title, int first_id, int most, int chosen) {
  const int frame = Add(kGroupBox, title);
  std::vector<Cell> lines{Put(Add(kLabel, 913_text))};
  for (int n = 0; n <= most; ++n) {
    const Words caption = n == 0 ? Words(403_text) : Words(n == 1 ? 404_text : 32330_text, n);
    const Control button[] = {{first_id + n, kRadioButton, caption.text.Text(), {.group = n == 0}}};
    Add(button);
    lines.insert(lines.end(), {kHalfSmallGap, Put(first_id + n)});
  }
  CheckRadio(first_id, chosen);
  return {Box(frame, {Column(std::move(lines))}), kBoxWidth};
}

QDDeviceCfgVarrow::Cfg QDDeviceCfgVarrow::Edited() const {
  Cfg edited = cfg_;
  if (GetDlgItem(kUnit)) edited.SetUserUnit(GetDlgItemText(kUnit));
  if (GetDlgItem(kMeasureDecimals)) {
    edited.SetDeviceMeasureDecimals(GetCheckedRadio(kMeasureDecimals));
  }
  if (GetDlgItem(kVoltageDecimals)) {
    edited.SetDeviceVoltageDecimals(GetCheckedRadio(kVoltageDecimals));
    edited.SetDeviceCurrentDecimals(GetCheckedRadio(kCurrentDecimals));
  }
  return edited;
}

DeviceSetupDialog::Change QDDeviceCfgVarrow::IsModified() {
  const auto settings = [](const Cfg& cfg) {
    return std::tuple(std::wstring(cfg.UserUnit()), cfg.DeviceMeasureDecimals(),
                      cfg.DeviceVoltageDecimals(), cfg.DeviceCurrentDecimals());
  };
  return settings(Edited()) == settings(cfg_) ? kNoChange : kNodeChange;
}

void QDDeviceCfgVarrow::KeepInDevice() {
  Cfg edited = Edited();
  meter_.SetDeviceCfg(edited);
}
