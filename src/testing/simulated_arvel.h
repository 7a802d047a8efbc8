#pragma once

#include "testing/simulated_unit.h"

// The least of an Arvel that its driver takes for one: 230 V, at 19200 bit/s.
class SimulatedArvel : public SimulatedModbusUnit {
 public:
  // Input registers of its line's settings; new ones are written to the holding registers.
  static constexpr int kStation = 10021, kRateCode = 10022;

  explicit SimulatedArvel(int station) : SimulatedModbusUnit(station) {
    Set32(kInputRegisters, 0, 23000);
    Set32(kInputRegisters, 11100, 0x30343330);  // its model: "0430"
    for (const int address : {10031, 10072, 12161, kRateCode}) Set(kInputRegisters, address, 1);
  }
};
