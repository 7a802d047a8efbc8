#include "plugins/common/analyser_dialogs.h"
#include "plugins/eskel/device_cfg.h"
#include "plugins/eskel/quantities.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"

using namespace magnitude;

namespace {

QDDriverDeviceEskel& Eskel(QDDriver& driver) { return static_cast<QDDriverDeviceEskel&>(driver); }

UnitsTable Units(QDDriverDevice& device) {
  UnitsTable table = UsualUnits();
  if (Eskel(device).HasArmonic()) table.rows.push_back({L"ARM", 562_text, units::kPercent, 1});
  return table;
}

LimitsTable Limits(QDDriverDevice& device) {
  constexpr int kOrdersWithLimits = 15;
  return PanelAnalyserLimits(Eskel(device).HasArmonic() ? kOrdersWithLimits : 0);
}

using CDlgUnitsEskel = TableDialog<UnitsDialog, Units>;
using CDlgLimitsEskel = TableDialog<LimitsDialog, Limits>;

class CDlgSelectVarEskel : public SelectionDialog {
 public:
  explicit CDlgSelectVarEskel(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override {
    const QDDriverDeviceEskel& device = Eskel(call_.driver);
    if (Asks(kValueKinds)) AddGrids({3329_text, 139}, {PhaseGrid(UsualGridRows())});
    if (Asks(kValueKinds) && device.HasArmonic()) {
      AddGrids({562_text, 140},
               HarmonicGrids(kCurrentHarmonic, eskel::kHarmonicOrders, device.MaxArmonic()));
    }
    if (Asks(kFlagHarmonics) && device.HasArmonic()) {
      AddGrids({63281_text, 140}, {SpectrumGrid(kCurrentHarmonic, 809_text)});
    }
    if (Asks(kLiveKinds) && device.HasDigitalVariables()) {
      AddChecks({32260_text, 464}, 571_text, DigitalOutputs(eskel::kOutputs));
    }
  }
};

struct CDlgSelectOutputVarEskel : OutputDialog {
  explicit CDlgSelectOutputVarEskel(const SelectionCall& call)
      : OutputDialog(call, {{571_text, DigitalOutputs(eskel::kOutputs)}}) {}
};

void ShowOwnPicture(QDDriverDevice& device, OptionsButton::Look& look) {
  look.picture = std::wstring_view(device.Class()) == driver_type::kVestrin ? 454 : 453;
}

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgEskel>, {}, ShowOwnPicture},
    {OptionsButton::kUnits, Open<CDlgUnitsEskel>},
    {OptionsButton::kLimits, Open<CDlgLimitsEskel>},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .select = Open<CDlgSelectVarEskel>,
    .select_output = Open<CDlgSelectOutputVarEskel>,
};

const PluginEntry InitializeUsrDriver_Eskel(QDDriverDeviceEskel::GetThisClass(), kPlugin);

}  // namespace
