#include "usrsupport/plugin.h"

#include "deviceconfig/dialog_table.h"
#include "driversupport/parking/cadwel.h"
#include "driversupport/parking/harrow.h"
#include "driversupport/parking/ilvane.h"
#include "driversupport/parking/parking_counter.h"
#include "driversupport/variable_names.h"
#include "platform/ui/message_box.h"
#include "plugins/parking/device_cfg.h"
#include "plugins/parking/ilvane_cfg.h"
#include "plugins/parking/new_device_dialogs.h"
#include "plugins/parking/select_dialogs.h"
#include "support/driver_types.h"

// The car park's sensors, its two kinds of display, and its counters.
namespace {

// Tells the user when not.
bool Serves(const SelectionCall& call) {
  if (call.mask & call.driver.Flags()) return true;
  AfxMessageBox(32239_text, MB_OK, call.parent);
  return false;
}

bool SelectBrightness(const SelectionCall& call) {
  return Serves(call) && ToggleVariable(call, L"BRIGHT");
}

bool SelectCounterOutput(const SelectionCall& call) {
  if (!Serves(call)) return false;
  if (FindVariable(call.driver, L"BRIGHT")) return AppendVariable(call, L"BRIGHT");
  return !FindVariable(call.driver, L"OFFSET") || AppendVariable(call, L"EMPTY");
}

template <typename Dialog, int kPicture>
constexpr OptionsButton kDeviceButton[] = {{OptionsButton::kDevice, Open<Dialog>, {kPicture}}};

constexpr Plugin kSensor{
    .buttons = kDeviceButton<QDDeviceCfgCadwel, 1743>,
    .select = Open<CDlgSelectVarCadwel>,
    .select_output = SelectBrightness,
    .initialize = [] { SetChildDialog<QDDlgNewModifyCadwel>(driver_type::kCadwel); },
};
constexpr Plugin kMultiDisplay{
    .buttons = kDeviceButton<QDDeviceCfgIlvane, 2203>,
    .options = Open<QDDeviceCfgIlvane>,
    .select = Open<CDlgSelectVarIlvane>,
    .select_output = SelectBrightness,
    .initialize = [] { SetChildDialog<QDDlgNewModifyIlvane>(driver_type::kTalvery); },
};
constexpr Plugin kDisplay{
    .buttons = kDeviceButton<QDDeviceCfgHarrow, 1753>,
    .options = Open<QDDeviceCfgHarrow>,
    .select = [](const SelectionCall& call) { return ToggleVariable(call, L"VALUE"); },
    .select_output = SelectBrightness,
};
constexpr Plugin kCounter{.select = Open<CDlgParkingCounterSelectVar>,
                          .select_output = SelectCounterOutput};

const PluginEntry InitializeUsrDriver_Cadwel(QDDriverDeviceCadwel::GetThisClass(), kSensor);
const PluginEntry InitializeUsrDriver_Ilvane(QDDriverDeviceIlvane::GetThisClass(), kMultiDisplay);
const PluginEntry InitializeUsrDriver_Harrow(QDDriverDeviceHarrow::GetThisClass(), kDisplay);
const PluginEntry InitializeUsrDriver_ParkingCounterVariables(
    QDDriverVirtualParkingCounter::GetThisClass(), kCounter);

}  // namespace
