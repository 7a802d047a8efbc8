#pragma once

#include "plugins/common/documents_user_variables.h"

// The variables of a group's driver whose flags pass, in its order and without its STATUS.
VariableList CalculatedVariables(QDDriver& group,
                                 const std::function<bool(uint32_t flags)>& passes);
// "Plant" of the driver "R$CAL_Plant".
QDWString GroupName(const QDDriver& group);
