#include "driversupport/devices/meters/dovrin.h"
#include "driversupport/variable_names.h"
#include "usrsupport/probe.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/setup_dialog.h"

namespace {

// What the device says of itself; there is nothing to change.
class QDDeviceCfgDovrin : public DeviceSetupDialog {
 public:
  explicit QDDeviceCfgDovrin(const OptionsCall& call)
      : DeviceSetupDialog(call), recloser_(static_cast<QDDriverDeviceDovrin&>(call.device)) {}

  void OnOK() override { EndDialog(IDOK); }

 private:
  bool ReadConfiguration() override { return recloser_.GetDeviceCfg(cfg_); }

  void AddPages() override {
    constexpr int kWidth = 380;
    BeginPage({});
    EndPage({AddInformation({cfg_.StNum(), cfg_.Id(), TypeName(), cfg_.Version()}), kWidth});
  }

  QDDriverDeviceDovrin& recloser_;
  QDDriverDeviceDovrin::CDeviceCfg cfg_;
};

class CDlgSelectVarDovrin : public SelectionDialog {
 public:
  explicit CDlgSelectVarDovrin(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  Words Note() const override { return {}; }

  void AddPages() override {
    std::vector<VariableChoice> choices;
    for (const wchar_t* code : {L"RC", L"RN", L"RT", L"ST"}) {
      QDWString caption = JoinDriverVariable(call_.driver.Name(), code);
      if (const auto variable = FindVariable(call_.driver, code)) {
        caption = VariableTitle(variable->info);
      }
      choices.push_back({code, caption});
    }
    AddChecks({}, {}, choices);
  }
};

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDevice, Open<QDDeviceCfgDovrin>, {.picture = 877}},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .options = Open<QDDeviceCfgDovrin>,
    .select = Open<CDlgSelectVarDovrin>,
    .select_kinds = kLiveKinds,
    .select_output = [](const SelectionCall& call) { return AppendVariable(call, L"ST"); },
};

const PluginEntry InitializeUsrDriver_Dovrin(QDDriverDeviceDovrin::GetThisClass(), kPlugin);

}  // namespace
