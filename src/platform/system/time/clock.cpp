#include <sys/timex.h>

#include "platform/system/time/time.h"

bool ClockIsSynchronized() {
  timex state = {};  // changes nothing
  const int told = adjtimex(&state);
  return told >= 0 && told != TIME_ERROR;
}
