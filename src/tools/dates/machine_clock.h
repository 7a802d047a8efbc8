#pragma once

#include <ctime>

#include "tools/dates/date_time.h"

// The time stamp of a clock that counts seconds since 1970. One that has never been set starts
// there, before all time stamps: it counts from 2001 instead, so that everything works, and history
// is stored, until somebody sets it.
QDDateTime TimeOfClock(std::time_t clock);
