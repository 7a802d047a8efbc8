#pragma once

#include <vector>

#include "tools/string.h"

// What the program serves in run mode only, beside the devices and the web server.
struct RunModeService {
  void (*start)();
  void (*stop)();  // also when it does not run
};

// In the order in which they start, and stop.
const std::vector<RunModeService>& RunModeServices();

// The plant that runs: its devices and all that serves them. It knows no window: one that starts or
// stops it does so behind a wait dialog. One thread at a time.
class Plant {
 public:
  enum Change { kSameMode, kAnotherMode };

  explicit Plant(const std::vector<RunModeService>& services = RunModeServices())
      : services_(services) {}

  void StartDevices();
  // The web server goes on, for who edits them.
  void StopDevices();
  // In run mode, else nothing.
  void StartServices();
  // Stops all but the devices and reads the configuration anew, for the mode of QDMeridaneSetup.
  // Returns what the user must know of damaged files, or nothing.
  QDWString Reload(Change change);
  // For the end of the program. The web server stops first: reports then end what they compute for
  // viewers, and the alarms need not wait for that. The alarms stop before the devices: what they
  // have forced by then is still sent, or told and kept.
  void StopAll();

 private:
  void StopServices();

  const std::vector<RunModeService>& services_;
};
