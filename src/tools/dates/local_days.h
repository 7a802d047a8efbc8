#pragma once

#include "tools/dates/date_time.h"

// The plant's days begin at their first midnight or, where the clocks skip it, with the change of
// clock. These go between UTC and a clock on which each of them begins at midnight, so that days
// can be counted and added. Apart from that it shows local time; invalid times stay invalid.
QDDateTime ToDayClock(const QDDateTime& utc);
QDDateTime FromDayClock(const QDDateTime& local);
