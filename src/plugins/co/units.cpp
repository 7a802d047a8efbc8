#include "plugins/co/units.h"

#include "core/main_cfg.h"
#include "support/meridane_setup.h"
#include "tools/texts/text_id.h"
#include "usrsupport/device_setups.h"

using namespace ui;

namespace {

constexpr Control kChoices[] = {
    {CDlgUnitsCO::kCelsius, kRadioButton, L"°C", {.group = true}},
    {CDlgUnitsCO::kFahrenheit, kRadioButton, L"°F"},
};

}  // namespace

// Here the "Factor" is no power of ten: 0 is Celsius.
bool CDlgUnitsCO::IsFahrenheitStored() const {
  const XmlNode* setup = FindUnitSetup(device_);
  const XmlNode* unit = setup ? setup->Node(L"Unit?Name=TI?") : nullptr;
  return unit && unit->Value(L"Factor", L"0") != L"0";
}

bool CDlgUnitsCO::OnInitDialog() {
  SetWindowText(Words(532_text, QDMeridaneSetup::Get().DriverName(device_.Class())).text);
  BeginPage({});
  const int box = Add(kGroupBox, 32750_text), label = Add(kLabel, 407_text);
  Add(kChoices);
  CheckRadio(kCelsius, IsFahrenheitStored() ? 1 : 0);
  EndPage({Box(box, {Put(label), kHalfSmallGap, Put(kCelsius), kHalfSmallGap, Put(kFahrenheit)})});
  Finish();
  return true;
}

void CDlgUnitsCO::OnOK() {
  const bool fahrenheit = IsDlgButtonChecked(kFahrenheit);
  if (fahrenheit == IsFahrenheitStored()) return EndDialog(IDCANCEL);
  XmlNode& setup = UnitSetupOf(device_);
  UnitOf(setup, L"TI").SetValue(L"Factor", fahrenheit ? 1 : 0);
  QDMainCfg::Get().SetDirty(true);
  device_.UpdateUserUnits(setup);
  EndDialog(IDOK);
}
