#pragma once

#include "plugins/testing/analysers.h"
#include "support/driver_types.h"

// An analyser that communicates, with its alarm and a demand of the active power over ten minutes.
struct GorranPlant : AnalyserPlant {
  explicit GorranPlant(int password = 0)
      : AnalyserPlant(driver_type::kGorran, 306'000'000, "1.23a ", {10094, 10002, 10003, 10006}) {
    Hold(1250, 3);
    Hold(1251, 10);
    Hold(1050, password);
    Hold(1051, password ? 1 << 8 : 0);
    Start();
  }
};
