#include "plugins/common/user_variables_dialogs.h"
#include "plugins/gmodbus/device_cfg.h"
#include "plugins/gmodbus/model.h"

namespace {

constexpr OptionsButton kButtons[] = {
    {OptionsButton::kDriver, SetupDriver},
    {OptionsButton::kDevice, Open<QDDeviceCfgGMODBUS>, {.picture = 1880}},
    {OptionsButton::kUnits, OpenFor<UserUnitsDialog, kGenericModbus>},
    {OptionsButton::kLimits, OpenFor<UserLimitsDialog, kGenericModbus>},
};
constexpr Plugin kPlugin = UserVariablesPlugin<kGenericModbus>(kButtons);

const PluginEntry InitializeUsrDriver_GMODBUS(QDDriverDeviceGMODBUS::GetThisClass(), kPlugin);

}  // namespace
