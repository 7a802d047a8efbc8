#pragma once

#include <vector>

// What the program serves in run mode only, beside the devices and the web server. The main window
// checks, starts and stops them in this order, and the program stops them at its end.
struct RunModeService {
  void (*start)();
  void (*stop)();   // also when it does not run
  void (*check)();  // adds what is wrong with its configuration to the list of warnings
};

const std::vector<RunModeService>& RunModeServices();
