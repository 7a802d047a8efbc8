#pragma once

#include "plugins/testing/documents.h"
#include "support/driver_types.h"

// A meter of 60 A that communicates.
struct TamrikPlant : PluginPlant {
  explicit TamrikPlant(bool has_output = true, const std::string& more = "")
      : PluginPlant(driver_type::kTamrik, more) {
    unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, 326'000'000);
    unit.Set(SimulatedModbusUnit::kCoils, 10001, has_output);
    unit.Set(SimulatedModbusUnit::kCoils, 10008, 1);
    unit.Set(SimulatedModbusUnit::kCoils, 10048, 1);
    Start();
  }
};
