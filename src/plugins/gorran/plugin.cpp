#include "plugins/common/analyser_dialogs.h"
#include "plugins/gorran/device_cfg.h"
#include "plugins/gorran/quantities.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"

using namespace magnitude;

namespace {

UnitsTable Units(QDDriverDevice&) { return UsualUnits(); }

LimitsTable Limits(QDDriverDevice&) {
  return SmallAnalyserLimits({1532, L"VPN HZ A DA DV MD", L"VPN=67 A=33|HZ=67 MD=33|DV=33 DA=33"},
                             1533);
}

using CDlgUnitsGorran = TableDialog<UnitsDialog, Units>;
using CDlgLimitsGorran = TableDialog<LimitsDialog, Limits>;

constexpr std::pair<int, int> kMeasured[] = {
    {kVoltage, 342_text},         {kVoltageDistortion, 346_text}, {kFrequency, 135_text},
    {kCurrent, 160_text},         {kCurrentDistortion, 347_text}, {kActivePower, 240_text},
    {kCapacitivePower, 344_text}, {kInductivePower, 345_text},    {kApparentPower, 241_text},
    {kPowerFactor, 133_text},
};

class CDlgSelectVarGorran : public SelectionDialog {
 public:
  using SelectionDialog::SelectionDialog;

 private:
  void AddPages() override {
    constexpr bool kTariffs = true;
    Grid grid{{{138_text, {}}, {184_text, {}}, {185_text, {}}}, {}};
    for (const auto& [quantity, label] : kMeasured) {
      grid.lines.push_back({label, gorran::KindsOf(quantity)});
    }
    grid.lines.insert(grid.lines.end(), {{271_text, {L"MDI1", L"MDMX1"}, kTariffs},
                                         {566_text, {L"AE"}, kTariffs},
                                         {567_text, {L"CE"}, kTariffs},
                                         {568_text, {L"IE"}, kTariffs},
                                         {{573_text, 1}, {L"DO1"}}});
    AddGrids({}, {grid});
  }
};

struct CDlgSelectOutputVarGorran : OutputDialog {
  explicit CDlgSelectOutputVarGorran(const SelectionCall& call)
      : OutputDialog(call, {{571_text, DigitalOutputs(2)}}) {}
};

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgGorran>, {.picture = 1528}},
    {OptionsButton::kUnits, Open<CDlgUnitsGorran>},
    {OptionsButton::kLimits, Open<CDlgLimitsGorran>},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .select = Open<CDlgSelectVarGorran>,
    .select_output = Open<CDlgSelectOutputVarGorran>,
};

const PluginEntry InitializeUsrDriver_Gorran(QDDriverDeviceGorran::GetThisClass(), kPlugin);

}  // namespace
