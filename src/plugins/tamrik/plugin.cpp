#include "plugins/tamrik/device_cfg.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

UnitsTable Units(QDDriverDevice&) {
  return {{
              // name, caption, units, most decimals, usual decimals
              {L"V", 122_text, units::kVolts, 1, 1},
              {L"HZ", 135_text, units::kHertz, 1, 1},
              {L"A", 126_text, units::kAmperes, 3, 3},
              {L"AP", 240_text, units::kWatts, 3, 3},
          },
          L"V HZ|A AP"};
}

LimitsTable Limits(QDDriverDevice&) {
  return {{{.tab = {},
            .rows = {{L"VPN", 342_text, L"(V)", Sides::kBoth},
                     {L"HZ", 135_text, L"(Hz)", Sides::kBoth},
                     {L"A", 126_text, L"(A)"},
                     {L"AP", 240_text, L"(Kw)"}},
            .lines = L"VPN=67 A=33|HZ=67 AP=33"}}};
}

using CDlgUnitsTamrik = TableDialog<UnitsDialog, Units>;
using CDlgLimitsTamrik = TableDialog<LimitsDialog, Limits>;

class CDlgSelectVarTamrik : public SelectionDialog {
 public:
  explicit CDlgSelectVarTamrik(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override {
    const Grid grid{{{138_text, {}}, {184_text, {}}},
                    {
                        {342_text, {L"VI1", L"VMX1"}},
                        {135_text, {L"HZI", L"HZMX"}},
                        {160_text, {L"AI1", L"AMX1"}},
                        {240_text, {L"API1", L"APMX1"}},
                        {566_text, {L"AE"}, true},
                        {32247_text, {L"PAE"}},
                        {{573_text, 1}, {L"DO1"}},
                    }};
    AddGrids({}, {grid});
  }
};

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgTamrik>, {.picture = 623}},
    {OptionsButton::kUnits, Open<CDlgUnitsTamrik>},
    {OptionsButton::kLimits, Open<CDlgLimitsTamrik>},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .select = Open<CDlgSelectVarTamrik>,
    .select_output = [](const SelectionCall& call) { return AppendVariable(call, L"DO1"); },
};

const PluginEntry InitializeUsrDriver_Tamrik(QDDriverDeviceTamrik::GetThisClass(), kPlugin);

}  // namespace
