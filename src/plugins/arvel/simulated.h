#pragma once

#include "driversupport/devices/arvel/arvel.h"
#include "plugins/testing/documents.h"
#include "testing/wait_for.h"

// An analyser with three tariffs. Fit its cards, then Run.
struct ArvelPlant : PluginPlant {
  using Arvel = QDDriverDeviceArvel;

  explicit ArvelPlant(const wchar_t* type = driver_type::kArvel) : PluginPlant(type) {
    unit.Set32(SimulatedModbusUnit::kInputRegisters, 11100, 0x30343330);  // "0430"
    Set(10001, {400, 110, 100, 5, 50});
    Set(10030, {15, 1});
    Set(10071, {1001, 3});
    Set(11120, {15});
  }

  void Set(int first, const std::vector<int>& values) {
    for (const int value : values) unit.Set(SimulatedModbusUnit::kInputRegisters, first++, value);
  }
  void Fit(int slot, int card, int options = 0) { Set(12004 + 6 * slot, {card, options}); }
  // A digital card with the input "Door" and a counter of 0.50 kWh, an analog card with one input
  // and two outputs, and one with outputs of both kinds.
  void FitThree() {
    Fit(0, Arvel::kDigitalCard, 0x0202);
    Set(20400,
        {50, 2, 0, 0, 0, 0, 'k' << 8 | 'W', 'h' << 8, 0, 0, 0, 'D' << 8 | 'o', 'o' << 8 | 'r'});
    Fit(1, Arvel::kAnalogCard, 0x0102);
    Fit(2, Arvel::kMixedCard, 0x0201);
  }
  // Returns when the cards were read: the values come after them.
  void Run() {
    Start();
    unsigned voltage = 0;
    EXPECT_TRUE(Device().LockVariable(L"VI1", voltage));
    EXPECT_TRUE(::WaitFor([&] { return Device().HasValue(voltage); }));
  }
  std::vector<int> Written(int first, int count) const {
    std::vector<int> values;
    while (count-- > 0) values.push_back(unit.Get(SimulatedModbusUnit::kHoldingRegisters, first++));
    return values;
  }
  bool Coil(int address) const { return unit.Get(SimulatedModbusUnit::kCoils, address) != 0; }
};
