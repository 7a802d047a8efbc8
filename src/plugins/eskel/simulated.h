#pragma once

#include "plugins/testing/analysers.h"
#include "support/driver_types.h"

struct EskelModel {
  const wchar_t* type = driver_type::kEskel;
  const char* firmware = "F1.04 ";  // with 31 harmonics and a sliding window
  // Three phases, two outputs, a demand, the delay off, a voltage ratio.
  std::vector<int> options = {10095, 10002, 10003, 10006, 10079, 10084};
  int demand = 16;
};

// One without harmonics, neutral current, outputs or demand.
inline EskelModel PlainEskel() { return {driver_type::kEskel, " 4.00 ", {10095}, 0}; }

// An analyser that communicates.
struct EskelPlant : AnalyserPlant {
  explicit EskelPlant(const EskelModel& model = {})
      : AnalyserPlant(model.type, 297'000'000, model.firmware, model.options) {
    Hold(1250, model.demand);
    Hold(1251, 15);
    Start();
  }
};
