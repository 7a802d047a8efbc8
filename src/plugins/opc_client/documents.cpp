#include "plugins/opc_client/model.h"

namespace {

const PluginDocuments kDocuments(QDDriverOPCClient::GetThisClass(), kUserDocuments<kOpcItems>);

}  // namespace
