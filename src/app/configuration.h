#pragma once

#include "tools/string.h"

// The main configuration, default.xcfg, as the whole program uses it.

// Reads the file anew, or begins an empty one, and hands its parts to the engine: afterwards the
// driver tree exists and is stopped. The top nodes that everybody expects are there. The devices
// and all services are stopped meanwhile; the window thread calls it, or a worker for which it
// waits.
//
// What an older release has left is converted first. False when a file could not be written for
// that, or the file not read for want of a right: the program has an empty configuration, which
// belongs to no file. `problem` then tells the user; also when this or a further file was damaged
// and had to be put aside, or else it is empty.
bool LoadConfiguration(QDWString* problem = nullptr);

// Stores whether the program is in run mode, which the next start goes by, unless that is known
// there already. False when it cannot be stored.
bool StoreMode();

// Hand a part of "Preferences" on to who follows it: once more after the user has changed them.
void LoadSystemEventsPreferences();
void LoadSmtpPreferences();
void LoadRssPreferences();

// Switches user checks on in run mode when the preferences want them, else off. The web server is
// stopped meanwhile.
void ApplyUserChecks();
