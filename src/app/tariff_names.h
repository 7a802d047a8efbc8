#pragma once

#include "discriminator/discriminator_dialog.h"

// Reports, screens and devices name tariffs and their types of hour. They take the new names over;
// the devices' are saved with the configuration.
void CarryTariffNames(const TariffRename& rename);

// "[Day.XDCT@Peak:Meter.AE]*0.25", with the new names.
QDWString WithNewNames(const QDWString& text, const TariffRename& rename);
