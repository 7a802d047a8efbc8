#include "plugins/energy_meters/device_cfg.h"
#include "tools/format.h"
#include "tools/numbers.h"

using namespace ui;

namespace {

constexpr int kHighestVoltage = 999'999, kHighestSecondary = 999, kHighestCurrent = 9999;

// What the voltage ratio times the primary current must stay below.
double RatioBound(int voltage_input) {
  constexpr double kLargestPower = 591'500'000;
  return kLargestPower / (voltage_input == 0 ? 300 : voltage_input == 1 ? 110 : 500);
}

}  // namespace

QDDeviceCfgUlvane::QDDeviceCfgUlvane(const OptionsCall& call)
    : EnergyMeterSetupDialog(call, cfg_), meter_(static_cast<QDDriverDeviceUlvane&>(call.device)) {}

void QDDeviceCfgUlvane::AddPages() {
  constexpr int kWidth = 640;
  BeginPage({});
  const Cell information = AddIdentity(), ratios = AddRatios();
  AddCommon();
  EndPage({Layout(information, ratios, kAboveDisplay), kWidth});
}

Cell QDDeviceCfgUlvane::AddRatios() {
  std::vector<Control> controls = RatioFields::Controls(kHighestVoltage);
  for (Control& control : controls) {
    if (control.ids.Has(RatioFields::kPrimaryCurrent)) control.traits.limit = 4;
    if (control.ids.Has(RatioFields::kSecondaryCurrent)) control = {control.ids, kComboBox};
  }
  Add(controls);
  loaded_ = {cfg_.PrimaryVoltage(), cfg_.SecondaryVoltage(), cfg_.PrimaryCurrent()};
  RatioFields::Show(*this, loaded_, L"");
  auto& secondary = Item<CComboBox>(RatioFields::kSecondaryCurrent);
  secondary.AddString(L"5");
  secondary.AddString(L"1");
  secondary.SetCurSel(cfg_.SecondaryCurrent() == 1);
  return RatioFields::Layout();
}

int QDDeviceCfgUlvane::SecondaryCurrent() const {
  constexpr int kId = RatioFields::kSecondaryCurrent;
  return IsTouched(kId) ? Item<CComboBox>(kId).GetCurSel() : cfg_.SecondaryCurrent();
}

bool QDDeviceCfgUlvane::CheckRatios() {
  constexpr int64_t kLargestProduct = 20'000'000;
  constexpr int kVoltage = RatioFields::kPrimaryVoltage, kCurrent = RatioFields::kPrimaryCurrent;
  constexpr int kSecondary = RatioFields::kSecondaryVoltage;
  edited_ = {TypedNumber(kVoltage), TypedNumber(kSecondary), TypedNumber(kCurrent)};
  if (edited_ == loaded_) return true;
  const int64_t product = int64_t{edited_.primary_voltage} * edited_.primary_current;
  if (edited_.primary_voltage < 1) {
    return Refuse(kVoltage, QDFormat(Words(324_text).text.Text(), 1.0 * kHighestVoltage));
  }
  if (edited_.secondary_voltage < 1) return Refuse(kSecondary, {657_text, kHighestSecondary});
  if (product > kLargestProduct) return Refuse(kVoltage, 891_text);
  if (edited_.primary_current < 1) {
    return Refuse(kCurrent, QDFormat(Words(323_text).text.Text(), 1, kHighestCurrent));
  }
  const double bound = RatioBound(cfg_.VoltageInput());
  if (static_cast<double>(product) / edited_.secondary_voltage < bound) return true;
  return Refuse(kVoltage, {32335_text, NumberText(bound, -3)});
}

bool QDDeviceCfgUlvane::IsValid() {
  constexpr int kLongestBacklight = 10;
  return CheckRatios() && CheckCommon(kLongestBacklight);
}

DeviceSetupDialog::Change QDDeviceCfgUlvane::IsModified() {
  const bool own = edited_ != loaded_ || SecondaryCurrent() != cfg_.SecondaryCurrent();
  return own || IsCommonModified() ? kInstrumentChange : kNoChange;
}

bool QDDeviceCfgUlvane::WriteConfiguration() {
  WriteCommon();
  cfg_.SetPrimaryVoltage(edited_.primary_voltage);
  cfg_.SetSecondaryVoltage(edited_.secondary_voltage);
  cfg_.SetPrimaryCurrent(edited_.primary_current);
  cfg_.SetSecondaryCurrent(SecondaryCurrent());
  return meter_.SetDeviceCfg(cfg_);
}
