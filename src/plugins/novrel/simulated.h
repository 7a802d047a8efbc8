#pragma once

#include "plugins/testing/analysers.h"
#include "support/driver_types.h"

// An analyser that communicates, with a demand of the active power over ten minutes.
struct NovrelPlant : AnalyserPlant {
  explicit NovrelPlant(const char* firmware = "F1.04 ")
      : AnalyserPlant(driver_type::kNovrel, 386'123'123, firmware, {10095}) {
    Hold(1250, 16);
    Hold(1251, 10);
    Start();
  }
};
