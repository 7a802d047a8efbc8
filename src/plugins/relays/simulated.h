#pragma once

#include "plugins/testing/documents.h"
#include "support/driver_types.h"

// A relay on a simulated line. It is read from the input registers; what is written to it lies in
// the holding registers. Change what the test needs, then Start.
struct RelayPlant : PluginPlant {
  using PluginPlant::PluginPlant;

  void Put(int first, std::initializer_list<int> values) {
    for (const int value : values) unit.Set(SimulatedModbusUnit::kInputRegisters, first++, value);
  }
  void PutModel(int address, uint32_t code) {
    unit.Set32(SimulatedModbusUnit::kInputRegisters, address, code);
  }
  std::vector<int> Written(int first, int count = 1) const {
    std::vector<int> values;
    for (int i = 0; i < count; ++i) {
      values.push_back(unit.Get(SimulatedModbusUnit::kHoldingRegisters, first + i));
    }
    return values;
  }
};

// Channel 1 trips at 30 mA, 2 at 3 A in the high range, 3 at an odd 250 mA, 4 at the user's
// 1.25 A after the user's 2.5 s, 6 at 500 mA; the others are not in use.
struct LoggingPlant : RelayPlant {
  explicit LoggingPlant(const wchar_t* type, const std::string& more = "")
      : RelayPlant(type, more) {
    PutModel(10000, std::wstring_view(type) == driver_type::kOstrak ? 395'000'000 : 338'000'000);
    Put(30, {512});
    Put(256, {50, 60, 0});
    Put(259, {1, 2, 1, 1, 0, 1, 0, 0});
    Put(267, {30, 3000, 250, 1250, 0, 500});
    Put(275, {1, 400, 800, 2500, 0, 100});
    Put(308, {10, 10, 10, 10, 0, 10});
    Put(552, {80, 1250, 2500});
  }
  void Reconnect() {
    Put(307, {0x5555});
    Put(324, {3, 0, 0, 4});
  }
};

// Channel 1 trips at 30 mA, 2 at 300 mA after 100 ms, 3 is off, and 4 has rows beyond the tables.
// Only channel 2 reconnects.
struct QuenbyPlant : RelayPlant {
  explicit QuenbyPlant(bool with_sequences) : RelayPlant(driver_type::kQuenby) {
    PutModel(19, with_sequences ? 1'770'000'000 : 1'760'000'000);
    Put(3, {50, 1, 3, 0, 9, 0, 3, 5, 20, 0b0010, 0b0010, 2, 0, 3, 0, 0});
    Put(21, {23});
  }
};

// It trips at 300 mA after 100 ms.
struct RastelPlant : RelayPlant {
  explicit RastelPlant(bool reconnects) : RelayPlant(driver_type::kRastel) {
    PutModel(11, reconnects ? 1'510'000'000 : 1'500'000'000);
    Put(3, {50, 2, 3, 1, 2, 8, 0, 1});
    Put(13, {10, 2, 0, 0, 0});
  }
};
