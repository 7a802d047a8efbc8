#pragma once

#include "driversupport/outside/merdan.h"
#include "plugins/common/documents_user_variables.h"
#include "tools/texts/text_id.h"

// Only polled variables have values to show.
inline constexpr UserVariablesModel kRemoteVariables{
    .numeric = {3329_text, 2316},
    .is_on_screen =
        [](const QDDriver& driver, unsigned index) {
          const auto& device = static_cast<const QDDriverMerdan&>(driver);
          return device.isScada(index) || device.isEvent(index);
        },
};
