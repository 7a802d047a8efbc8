#include "deviceconfig/dialog_table.h"
#include "plugins/co/device_cfg.h"
#include "plugins/co/selection.h"
#include "plugins/co/units.h"
#include "plugins/common/serial_number_dialog.h"
#include "support/driver_types.h"
#include "tools/format.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"

namespace {

// The screen compares the nominal with the temperature as it is shown: in the user's unit.
LimitsTable Limits(QDDriverDevice&) {
  return {.pages = {{.tab = {},
                     .rows = {{.key = L"TEMPERATURE",
                               .title = 32750_text,
                               .unit = {},
                               .sides = Sides::kBoth,
                               .probe = {.codes = L"TI", .gives_unit = true}}}}},
          .unit_format = L"(%s)"};
}
using CDlgLimitsCO = TableDialog<LimitsDialog, Limits>;

struct CDlgSelectOutputVarCO : OutputDialog {
  explicit CDlgSelectOutputVarCO(const SelectionCall& call)
      : OutputDialog(call, {{571_text, {{L"RESETCNT", 34608_text}, {L"TESTCO", 34579_text}}, 1}}) {}
};

constexpr int kRates[] = {19200};
constexpr SerialNumberModel kSerialNumbers{
    .type = driver_type::kCO,
    .rates = kRates,
    .attempts = 4,
    .complaint =
        [](const QDWString& typed) {
          const bool whole = typed.GetLength() == SerialNumberModel::kDigits;
          return whole ? QDWString() : Words(34629_text, SerialNumberModel::kDigits).text;
        },
    .tell =
        [](QDDriverDevice& device, QDDriverConnection& line, uint32_t serial_number, int rate) {
          static_cast<QDDriverDeviceCO&>(device).SetupStnumFromSerialNumber(line, device.StNum(),
                                                                            serial_number, rate);
        },
};
using QDDlgChildDeviceCOCfg = ChildWithSerialNumber<kSerialNumbers>;

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgCO>, {.picture = 2228}},
    {OptionsButton::kUnits, Open<CDlgUnitsCO>},
    {OptionsButton::kLimits, Open<CDlgLimitsCO>},
};
constexpr Plugin kPlugin{
    .buttons = kButtons,
    .select = Open<CDlgSelectVarCO>,
    .select_output = Open<CDlgSelectOutputVarCO>,
    .initialize = [] { SetChildDialog<QDDlgChildDeviceCOCfg>(driver_type::kCO); },
};

const PluginEntry InitializeUsrDriver_CO(QDDriverDeviceCO::GetThisClass(), kPlugin);

}  // namespace
