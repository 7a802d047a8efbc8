#pragma once

#include "plugins/testing/analysers.h"
#include "support/driver_types.h"

// A regulator of eight steps that communicates.
struct LomantPlant : PluginPlant {
  // As the regulator holds it.
  struct Alarm {
    int number;
    int high, low, delay, output, relay;
  };

  explicit LomantPlant(const std::vector<Alarm>& alarms = {}) : PluginPlant(driver_type::kLomant) {
    Hold(0x3031, '4');
    Hold(0x3032, '7' << 8 | '4');
    Hold(0x3050, 47);
    for (const Alarm& alarm : alarms) Hold(alarm);
    Start();
  }
  void Hold(int address, int value) {
    unit.Set(SimulatedModbusUnit::kInputRegisters, address, value);
  }
  void Hold(const Alarm& alarm) {
    int at = 0x3200 + 16 * alarm.number;
    for (const int value : {alarm.high, alarm.low, alarm.delay, alarm.output, alarm.relay}) {
      unit.Set32(SimulatedModbusUnit::kInputRegisters, std::exchange(at, at + 2), value);
    }
  }
};
