#pragma once

#include <vector>

// What the program serves in run mode only, beside the devices and the web server. The main window
// starts and stops them in this order, and the program stops them at its end.
struct RunModeService {
  void (*start)();
  void (*stop)();  // also when it does not run
};

const std::vector<RunModeService>& RunModeServices();
