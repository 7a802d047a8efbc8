#pragma once

#include <numeric>

#include "plugins/testing/analysers.h"
#include "support/driver_types.h"

// A controller at 25 °C, in mode 1 with the levels 40, 80 and 120, that communicates.
struct COPlant : PluginPlant {
  explicit COPlant(const std::vector<int>& analogue = {1, 2},
                   const std::vector<int>& conventional = {7})
      : PluginPlant(driver_type::kCO) {
    Hold(2, 12 << 8 | static_cast<int>(analogue.size() + conventional.size()));
    Hold(3, static_cast<int>(analogue.size() << 8 | conventional.size()));
    for (const auto& [at, value] : {std::pair(13, 65), {15, 120}, {16, 80}, {17, 40}, {18, 1}}) {
      Hold(at, value);
    }
    int entry = kTable;
    for (const int sensor : analogue) Hold(std::exchange(entry, entry + 3), sensor << 8);
    for (const int sensor : conventional) Hold(std::exchange(entry, entry + 3), sensor << 8 | 1);
    Start();
    AwaitPass();
  }

  static constexpr int kTable = 4117;
  static std::vector<int> FirstSensors(int count) {
    std::vector<int> sensors(count);
    std::iota(sensors.begin(), sensors.end(), 1);
    return sensors;
  }

  void Hold(int address, int value) {
    unit.Set(SimulatedModbusUnit::kInputRegisters, address, value);
  }
  // Until all that it holds now has been read, even if a block has to be asked for again.
  void AwaitPass() const {
    const int entries = unit.Get(SimulatedModbusUnit::kInputRegisters, 2) & 0xFF;
    const int blocks = 1 + (entries + 31) / 32;
    EXPECT_TRUE(unit.WaitForRequests(unit.Requests() + 2 * blocks + 1));
  }
  std::vector<int> Settings() const { return Written(unit, 15, 4); }
};
