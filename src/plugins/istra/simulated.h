#pragma once

#include "plugins/testing/analysers.h"
#include "support/driver_types.h"

namespace istra {

// Option bits.
constexpr int kHasHarmonics = 10087, kHasFirstOutput = 10003, kHasSecondOutput = 10002;

struct Model {
  bool morquel = false;
  std::vector<int> options = {kHasHarmonics, kHasFirstOutput, kHasSecondOutput};
  int demand = 16;
};

// An analyser that communicates.
struct Plant : AnalyserPlant {
  explicit Plant(const Model& model = {})
      : AnalyserPlant(model.morquel ? driver_type::kMorquel : driver_type::kIstrel,
                      model.morquel ? 4'090'000'000 : 3'980'000'000, " 1.00 ", model.options) {
    unit.Set(SimulatedModbusUnit::kCoils, 10094 ^ 7, 1);  // its variant
    Hold(1250, model.demand);
    Hold(1251, model.demand ? 15 : 0);
    Start();
  }
};

}  // namespace istra
