#pragma once

#include <chrono>
#include <string>

// A calendar that several processes share. Its times are seconds since 1970, in UTC.
struct FastClock {
  double real_begin = 0;  // when the machine's clock says this,
  double begin = 0;       // it says this
  double speed = 1;

  static double RealNow() {
    using namespace std::chrono;
    return duration<double>(system_clock::now().time_since_epoch()).count();
  }
  double Now() const { return begin + (RealNow() - real_begin) * speed; }

  // The line of the environment by which the library fast_clock gives it to a program.
  std::string Setting() const {
    return "FAST_CLOCK=" + std::to_string(real_begin) + ' ' + std::to_string(begin) + ' ' +
           std::to_string(speed);
  }
};
