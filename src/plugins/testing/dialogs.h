#pragma once

#include "core/driver_services.h"
#include "platform/ui/testing/walk.h"
#include "plugins/testing/documents.h"
#include "usrsupport/options_dialog.h"

// What tests of dialogs share. All of it goes through the registry, as the program does.

// Runs the driver's options dialog.
void ShowOptions(QDDriver& driver);

// Presses that button of the options, lets `steps` meet the windows that follow, and closes the
// options again. Without its own steps for a progress dialog: those end by themselves.
void PressOption(QDDriver& driver, int button, const std::function<void(ui::Script&)>& steps);

// Runs the driver's selection, of outputs when the mask says so, for a script that the caller
// holds. Gives the caller's list afterwards, "Meter.VI1 Meter.AE ", or "cancelled".
std::string SelectVariables(QDDriver& driver, uint32_t mask, int maximum = 0,
                            QDDriverServices::Selection before = {});

// The beginning of a message that is made of these texts.
QDWString Message(std::initializer_list<QDWString> parts);
