#pragma once

#include "driversupport/devices/gmodbus.h"
#include "plugins/common/documents_user_variables.h"
#include "tools/texts/text_id.h"

inline constexpr UserVariablesModel kGenericModbus{
    .numeric = {34206_text, 1889},
    .binary = {34207_text, 1890},
    .is_numeric =
        [](const QDDriver& driver, unsigned index) {
          return static_cast<const QDDriverDeviceGMODBUS&>(driver).isNumeric(index);
        },
    .empty_text = 34246_text,
};
