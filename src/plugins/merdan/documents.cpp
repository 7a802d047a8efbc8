#include "plugins/merdan/model.h"

namespace {

const PluginDocuments kDocuments(QDDriverMerdan::GetThisClass(), kUserDocuments<kRemoteVariables>);

}  // namespace
