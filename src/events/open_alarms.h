#pragma once

#include <vector>

#include "events/event_log.h"

// The activations that have not both ended and been acknowledged are kept in alarms.xml of the
// configuration folder: a new start, another mode or changed events neither raise them again nor
// forget them, however old they are, with or without a log. So is what alarms that are over have
// forced, until it has arrived.
struct OpenAlarms {
  QDDateTime time;  // UTC, to the second; what came later is in the logs only
  std::vector<EventActivation> activations;
  std::vector<ForcedOutput> taken_back;
};

// None, and no time, without a sound file.
OpenAlarms LoadOpenAlarms();
// False when they cannot be stored; the former file then stays.
bool SaveOpenAlarms(const OpenAlarms& open);
