#pragma once

#include <span>
#include <vector>

#include "events/event_log.h"

// The activations that have not both ended and been acknowledged are kept in alarms.xml of the
// configuration folder: a new start, another mode or changed events neither raise them again nor
// forget them, however old they are, with or without a log.
//
// False when there is no such file, as before the first check of this release, or no sound one.
bool LoadOpenAlarms(std::vector<EventActivation>& open);
// False when it cannot be stored; the former file then stays.
bool SaveOpenAlarms(const std::vector<const EventActivation*>& open);
