#pragma once

#include "plugins/testing/documents.h"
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

// An analyser that communicates, with the ratios 400/110 V and 100 A.
struct EskelPlant : PluginPlant {
  explicit EskelPlant(const EskelModel& model = {}) : PluginPlant(model.type) {
    unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, 297'000'000);
    const char* const text = model.firmware;
    for (int i = 0; i < 3; ++i) Hold(1400 + i, text[2 * i] << 8 | text[2 * i + 1]);
    for (const int option : model.options) unit.Set(SimulatedModbusUnit::kCoils, option ^ 7, 1);
    for (const auto& [at, value] :
         {std::pair(1101, 400), {1102, 110}, {1103, 100}, {1250, model.demand}, {1251, 15}}) {
      Hold(at, value);
    }
    Start();
  }
  void Hold(int address, int value) {
    unit.Set(SimulatedModbusUnit::kInputRegisters, address, value);
  }
};
