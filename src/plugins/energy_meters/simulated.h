#pragma once

#include "plugins/testing/documents.h"
#include "support/driver_types.h"

// A meter that communicates: of four quadrants, with partial counters and two outputs that can be
// forced, unless these registers say otherwise. A Sorvan's inputs count.
struct MeterPlant : PluginPlant {
  using Registers = std::vector<std::pair<int, int>>;
  static constexpr int kQuadrants = 1106, kPartials = 1109, kWorkingMode = 1117;

  explicit MeterPlant(const wchar_t* type, const Registers& registers = {}) : PluginPlant(type) {
    constexpr auto kRead = SimulatedModbusUnit::kInputRegisters;
    const bool ulvane = std::wstring_view(type) == driver_type::kUlvane;
    unit.Set32(kRead, 10000, (ulvane ? 426u : 101u) * 10'000'000);
    for (const int at : {1101, 1102, 1104, kQuadrants, kPartials}) unit.Set(kRead, at, 1);
    for (const int coil : {10004, 10005}) unit.Set(SimulatedModbusUnit::kCoils, coil, 1);
    for (const auto& [at, value] : registers) unit.Set(kRead, at, value);
    Start();
  }
};
