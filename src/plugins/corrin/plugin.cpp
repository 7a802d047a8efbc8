#include "deviceconfig/device_dialogs.h"
#include "deviceconfig/dialog_table.h"
#include "platform/ui/message_box.h"
#include "plugins/common/analyser_dialogs.h"
#include "plugins/corrin/device_cfg.h"
#include "plugins/corrin/quantities.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "usrsupport/limits_dialog.h"

using namespace corrin;
using namespace magnitude;

namespace {

UnitsTable Units(QDDriverDevice&) {
  return {{
              {L"V", 122_text, units::kVolts, 1},
              {L"HZ", 135_text, units::kHertz, 1},
              {L"D", 398_text, units::kPercent, 1},
              {L"A", 126_text, units::kAmperes},
              {L"ARM", 562_text, units::kPercent},
          },
          L"V HZ|D ARM|A=50"};
}

// Fifty orders need three blocks, and have room for no more than their numbers.
LimitsPage HarmonicsPage(const Family& family) {
  constexpr const wchar_t* kBlocks[] = {L"low", L"middle", L"high"};
  LimitsPage page = HarmonicLimits({family.title, family.picture}, family.limits_key, kOrders,
                                   family.unit, UsualLimitRules());
  page.lines = L"fundamental=50|low middle high";
  for (int order = 2; order <= kOrders; ++order) {
    LimitsRow& row = page.rows[order - 1];
    row.title = QDFormat(L"%d", order);
    row.block = kBlocks[(order - 1) / kOrdersInBlock];
  }
  return page;
}

LimitsTable Limits(QDDriverDevice&) {
  return {{{{3329_text, 139},
            UsualLimitRows(L"VPN VPP HZ A DV DA"),
            L"VPN=60 A=40|VPP=60 DV=40|HZ=60 DA=40",
            UsualLimitRules()},
           HarmonicsPage(kFamilies[0]),
           HarmonicsPage(kFamilies[1])}};
}

using CDlgUnitsCorrin = TableDialog<UnitsDialog, Units>;
using CDlgLimitsCorrin = TableDialog<LimitsDialog, Limits>;

class CDlgSelectVarCorrin : public SelectionDialog {
 public:
  explicit CDlgSelectVarCorrin(const SelectionCall& call) : SelectionDialog(call) {}

 private:
  void AddPages() override {
    if (Asks(kValueKinds)) {
      AddGeneralPage();
      for (const Family& family : kFamilies) AddHarmonicsPage(family);
    }
    if (Asks(kFlagHarmonics)) AddGrids({63281_text, 140}, {BothSpectraGrid(true)});
  }

  static Grid PhasesGrid() { return {{{{}, {L"L1", L"L2", L"L3"}}}, {}}; }

  void AddGeneralPage() {
    constexpr std::pair<int, int> kRows[] = {
        {kVoltage, 342_text},   {kLineVoltage, 343_text}, {kVoltageDistortion, 346_text},
        {kFrequency, 135_text}, {kCurrent, 160_text},     {kCurrentDistortion, 347_text},
    };
    Grid grid = PhasesGrid();
    for (const auto& [quantity, label] : kRows) grid.lines.push_back({label, PhasesOf(quantity)});
    AddGrids({3329_text, 139}, {grid});
  }

  void AddHarmonicsPage(const Family& family) {
    std::vector<Grid> blocks;
    for (int order = 1; order <= kOrders; ++order) {
      if (order % kOrdersInBlock == 1) blocks.push_back(PhasesGrid());
      blocks.back().lines.push_back({QDFormat(L"%d", order), PhasesOf(family.magnitude, order)});
    }
    AddGrids({family.title, family.picture}, blocks);
  }
};

// Over Modbus/TCP the analyser can only be polled, of which the user is told.
class QDDlgChildDeviceCorrinCfg : public QDDlgChildDeviceCfg {
 public:
  QDDlgChildDeviceCorrinCfg(CWnd* parent, XmlNode* device, XmlNode* parent_driver, XmlNode* root)
      : QDDlgChildDeviceCfg(parent, device, parent_driver, root) {}

  bool GetModbusTCPCfg(XmlNode*) override {
    AfxMessageBox(33840_text, MB_OK | MB_ICONWARNING, this);
    return true;
  }
};

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgCorrin>, {.picture = 703}},
    {OptionsButton::kUnits, Open<CDlgUnitsCorrin>},
    {OptionsButton::kLimits, Open<CDlgLimitsCorrin>},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .select = Open<CDlgSelectVarCorrin>,
    .initialize = [] { SetChildDialog<QDDlgChildDeviceCorrinCfg>(driver_type::kCorrin); },
};

const PluginEntry InitializeUsrDriver_Corrin(QDDriverDeviceCorrin::GetThisClass(), kPlugin);

}  // namespace
