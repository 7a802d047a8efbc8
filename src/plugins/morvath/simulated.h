#pragma once

#include "plugins/testing/documents.h"
#include "support/driver_types.h"

// A meter of model 388 and version 2.3 that communicates.
struct MorvathPlant : PluginPlant {
  explicit MorvathPlant(const std::string& more = "", const wchar_t* type = driver_type::kMorvath)
      : PluginPlant(type, more) {
    unit.Set32(SimulatedModbusUnit::kInputRegisters, 768, 388'038'679);  // 23 in its low word
    Start();
  }
};
