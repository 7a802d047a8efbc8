#include "usrsupport/plugin.h"

#include "deviceconfig/dialog_table.h"
#include "driversupport/outside/ipcam.h"
#include "plugins/ipcam/camera_dialog.h"
#include "support/driver_types.h"

namespace {

constexpr Plugin kPlugin{
    .select =
        [](const SelectionCall& call) { return AppendVariable(call, QDDriverIPCAM::kPicture); },
    .select_kinds = UINT32_MAX,
    .initialize = [] { SetParentDialog<QDDlgNewModifyIPCAM>(driver_type::kIpCamera); },
};

const PluginEntry InitializeUsrDriver_IPCAM(QDDriverIPCAM::GetThisClass(), kPlugin);

}  // namespace
