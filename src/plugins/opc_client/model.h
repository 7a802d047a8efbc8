#pragma once

#include "driversupport/outside/opc_client.h"
#include "plugins/common/documents_user_variables.h"
#include "tools/texts/text_id.h"

inline constexpr UserVariablesModel kOpcItems{
    .numeric = {3329_text, 2262},
    .binary = {34207_text, 2263, 3329_text},
    .is_numeric =
        [](const QDDriver& driver, unsigned index) {
          return static_cast<const QDDriverOPCClient&>(driver).isNumeric(index);
        },
};
