#include "plugins/gmodbus/model.h"

namespace {

const PluginDocuments kDocuments(QDDriverDeviceGMODBUS::GetThisClass(),
                                 kUserDocuments<kGenericModbus>);

}  // namespace
