// Makes the calendar of a program run fast, when it is loaded before the program's own libraries
// (LD_PRELOAD). Pauses and time limits keep their length, so that instruments still answer in time.
#include "fast_clock.h"

#include <cstdio>
#include <cstdlib>

extern "C" time_t time(time_t* result) noexcept {
  static const FastClock clock = [] {
    FastClock read;
    if (const char* text = std::getenv("FAST_CLOCK")) {
      std::sscanf(text, "%lf %lf %lf", &read.real_begin, &read.begin, &read.speed);
    }
    return read;
  }();
  const auto now = static_cast<time_t>(clock.Now());
  if (result) *result = now;
  return now;
}
