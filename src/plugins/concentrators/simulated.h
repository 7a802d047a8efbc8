#pragma once

#include "plugins/testing/documents.h"
#include "support/driver_types.h"

// A concentrator of any of the five types that communicates.
struct ConcentratorPlant : PluginPlant {
  static constexpr auto kRead = SimulatedModbusUnit::kInputRegisters;
  static constexpr auto kWritten = SimulatedModbusUnit::kHoldingRegisters;

  explicit ConcentratorPlant(const wchar_t* type, const std::string& more = "")
      : PluginPlant(type, more) {
    const bool yalden = std::wstring_view(type) == driver_type::kYalden;
    unit.Set32(kRead, 0x3503, yalden ? 903'000'000 : 904'000'000);
    unit.Set32(kRead, 10000, 900'000'000);  // a Zephan
    unit.Set(kWritten, 4, 15);              // an Abrel's version
    Start();
  }
};

constexpr char kFirstFlowOn[] = "<Flows><Flow><Num>1</Num><Enabled>T</Enabled></Flow></Flows>";
