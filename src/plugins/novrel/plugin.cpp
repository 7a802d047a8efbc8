#include "deviceconfig/dialog_table.h"
#include "plugins/common/analyser_dialogs.h"
#include "plugins/common/serial_number_dialog.h"
#include "plugins/novrel/device_cfg.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"

namespace {

UnitsTable Units(QDDriverDevice&) { return UsualUnits(); }

LimitsTable Limits(QDDriverDevice&) {
  return SmallAnalyserLimits(
      {1558, L"VPN VPP HZ A DA DV MD", L"VPN=67 A=33|VPP|HZ=67 MD=33|DV=33 DA=33"}, 1559);
}

using CDlgUnitsNovrel = TableDialog<UnitsDialog, Units>;
using CDlgLimitsNovrel = TableDialog<LimitsDialog, Limits>;

class CDlgSelectVarNovrel : public SelectionDialog {
 public:
  using SelectionDialog::SelectionDialog;

 private:
  void AddPages() override {
    std::vector<QDAnalyserSelection::SelectionRow> rows;
    for (const auto& row : UsualGridRows()) {
      if (row.magnitude != magnitude::kNeutralCurrent && row.magnitude != magnitude::kCosPhi)
        rows.push_back(row);
    }
    AddGrids({}, {PhaseGrid(rows)});
  }
};

struct CDlgSelectOutputVarNovrel : OutputDialog {
  explicit CDlgSelectOutputVarNovrel(const SelectionCall& call)
      : OutputDialog(call, {{571_text, DigitalOutputs(2)}}) {}
};

constexpr int kRates[] = {19200, 9600, 4800, 2400, 1200};
constexpr SerialNumberModel kSerialNumbers{
    .type = driver_type::kNovrel,
    .rates = kRates,
    .attempts = 3,
    .complaint =
        [](const QDWString& typed) {
          constexpr int kSeries = 386, kOfOneSeries = 1'000'000;
          if (ReadInt(typed) / kOfOneSeries == kSeries) return QDWString();
          return QDFormat(Words(33807_text).text.Text(), SerialNumberModel::kDigits, L"386123123");
        },
    .tell =
        [](QDDriverDevice& device, QDDriverConnection& line, uint32_t serial_number, int rate) {
          QDDriverDeviceNovrel::SetupStnumFromSerialNumber(line, device.StNum(), serial_number,
                                                           rate);
        },
};
using QDDlgChildDeviceNovrelCfg = ChildWithSerialNumber<kSerialNumbers>;

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgNovrel>, {.picture = 1553}},
    {OptionsButton::kUnits, Open<CDlgUnitsNovrel>},
    {OptionsButton::kLimits, Open<CDlgLimitsNovrel>},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .select = Open<CDlgSelectVarNovrel>,
    .select_output = Open<CDlgSelectOutputVarNovrel>,
    .initialize = [] { SetChildDialog<QDDlgChildDeviceNovrelCfg>(driver_type::kNovrel); },
};

const PluginEntry InitializeUsrDriver_Novrel(QDDriverDeviceNovrel::GetThisClass(), kPlugin);

}  // namespace
