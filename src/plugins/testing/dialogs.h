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

// For each case, types its `bad` text into the field `id` of the set-up, which answers with the
// `message`, then its `good` one, which is not sent. `prepare` comes before the bad one.
template <class SetUp, class Cases, class Prepare>
void MendEach(ui::Script& script, const Cases& cases, const Prepare& prepare) {
  for (const auto& c : cases) {
    script.On<SetUp>([&c, prepare](ui::User& user) {
      prepare(user, c);
      user.Type(c.id, c.bad);
      user.Click(IDOK);
    });
    script.OnMessage(c.message);
    script.On<SetUp>([&c](ui::User& user) {
      user.Type(c.id, c.good);
      user.Click(IDOK);
    });
    script.OnMessage(326, IDNO);
  }
}

// Runs the driver's selection, of outputs when the mask says so, for a script that the caller
// holds. Gives the caller's list afterwards, "Meter.VI1 Meter.AE ", or "cancelled".
std::string SelectVariables(QDDriver& driver, uint32_t mask, int maximum = 0,
                            QDDriverServices::Selection before = {});

// The beginning of a message that is made of these texts.
QDWString Message(std::initializer_list<QDWString> parts);
