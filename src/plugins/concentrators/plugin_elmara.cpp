// The dialogs of the alarm concentrator.
#include "driversupport/devices/modules/elmara.h"
#include "plugins/concentrators/inputs.h"
#include "tools/format.h"
#include "usrsupport/documents/plugin_documents.h"
#include "usrsupport/probe.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/setup_dialog.h"
#include "xmlsupport/creator_view.h"

namespace {

using Elmara = QDDriverTCPDeviceElmara;
constexpr int kColumns = 5;

// It only shows.
class QDDeviceCfgElmara : public DeviceSetupDialog {
 public:
  explicit QDDeviceCfgElmara(const OptionsCall& call)
      : DeviceSetupDialog(call), panel_(static_cast<Elmara&>(call.device)) {}
  void OnOK() override { EndDialog(IDOK); }

 private:
  bool ReadConfiguration() override { return panel_.GetDeviceCfg(cfg_); }
  void AddPages() override {
    constexpr int kWidth = 420;
    BeginPage({});
    EndPage({ui::Column{AddInformation({cfg_.StNum(), cfg_.Id(), TypeName(), {}})}, kWidth});
  }

  Elmara& panel_;
  Elmara::CDeviceCfg cfg_;
};

class CDlgSelectVarElmara : public SelectionDialog {
 public:
  explicit CDlgSelectVarElmara(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  Words Note() const override { return {}; }
  void AddPages() override {
    std::vector<VariableChoice> choices;
    for (int n = 1; n <= Elmara::kInputs; ++n) {
      const QDWString code = QDFormat(L"DI%d", n);
      const std::optional<FoundVariable> input = FindVariable(call_.driver, code);
      choices.push_back({code, input ? VariableTitle(input->info) : QDFormat(L"%d", n)});
    }
    AddChecks({}, 570_text, choices, kColumns);
  }
};

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDevice, Open<QDDeviceCfgElmara>, {.picture = 1503}},
    {OptionsButton::kInOut,
     Open<TableDialog<ChannelsDialog, ElmaraInputs>>,
     {.picture = 1504, .text = 662_text}},
};
constexpr Plugin kPlugin{
    .buttons = kButtons, .select = Open<CDlgSelectVarElmara>, .select_kinds = kLiveKinds};

const PluginEntry InitializeUsrDriver_Elmara(Elmara::GetThisClass(), kPlugin);

}  // namespace
