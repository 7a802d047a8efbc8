#pragma once

#include "plugins/testing/documents.h"
#include "support/driver_types.h"

// A meter of that model that communicates.
struct VarrowPlant : PluginPlant {
  enum { kSingleMeasure = 1, kPowerMeter = 3, kPulseCounter = 5 };

  explicit VarrowPlant(int model, const std::string& more = "")
      : PluginPlant(driver_type::kVarrow, more) {
    unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, model);
    Start();
  }
};

constexpr char kVarrowFlow[] =
    "<Flow><Enabled>T</Enabled><Description>Water</Description><Unit>l/h</Unit></Flow>";
