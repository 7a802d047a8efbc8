#pragma once

#include <gtest/gtest.h>

#include "driversupport/connections/driver_connection_sockets.h"
#include "support/value.h"
#include "testing/simulated_line.h"

// A simulated instrument behind a real Modbus/TCP port, whose device the test polls itself: what
// happens between two calls of Work is in its hands.
class PolledInstrument {
 public:
  PolledInstrument() : PolledInstrument(unit) {}
  // Another one answers in place of `unit`.
  explicit PolledInstrument(SimulatedUnit& answering) : unit(1), line_(kModbusTcp) {
    line_.Add(answering);
    EXPECT_TRUE(line_.OpenTcp());
    XmlDocument cfg;
    cfg.Create(L"Device");
    cfg.Root()->SetValue(L"Address", L"127.0.0.1");
    cfg.Root()->SetValue(L"Socket", line_.Port());
    EXPECT_TRUE(connection.LoadCfg(*cfg.Root()));
    EXPECT_TRUE(connection.Open());
  }

  // Calls Work until it ends the device's turn.
  void Pass(QDDriver& device) {
    while (device.Work(connection) == 1) {
    }
  }
  // Every register of the instrument holds its own address, but for those that are set.
  void FillWithAddresses(int count) {
    for (int i = 0; i < count; ++i) unit.Set(SimulatedModbusUnit::kInputRegisters, i, i);
  }
  void Set(int address, int value) {
    unit.Set(SimulatedModbusUnit::kInputRegisters, address, value);
  }
  bool Coil(int address) const { return unit.Get(SimulatedModbusUnit::kCoils, address) != 0; }

  SimulatedModbusUnit unit;
  // One whose instrument is lost as soon as it has left two requests unanswered.
  struct : QDDriverConnectionModbusTCP {
    using QDDriverConnectionModbusTCP::NoteAnswer;
    std::chrono::milliseconds Patience() const override { return patience; }
    std::chrono::milliseconds patience{};
  } connection;

 private:
  SimulatedLine line_;
};

// A device for its station, that stores in C:\data\ every fifteen minutes.
template <typename Device>
void Configure(Device& device, int station = 1) {
  XmlDocument cfg;
  EXPECT_TRUE(
      cfg.Parse("<Device><Name>Line 1</Name><Id>1</Id>"
                "<SavePeriod>900</SavePeriod><STDPath>C:\\data\\</STDPath></Device>"));
  cfg.Root()->SetValue(L"StNum", station);
  EXPECT_TRUE(device.LoadCfg(*cfg.Root()));
  EXPECT_TRUE(device.Start());
}

struct Reading {
  const wchar_t* variable;
  double value;
};
template <size_t n>
void ExpectReadings(QDDriver& device, const Reading (&readings)[n]) {
  for (const Reading& reading : readings) {
    unsigned index = 0;
    QDValue value;
    const std::string name = WideToUtf8(reading.variable);
    EXPECT_TRUE(device.LockVariable(reading.variable, index) && device.ReadValue(index, value))
        << name;
    EXPECT_NEAR(value.Numeric(), reading.value, 1e-6) << name;
  }
}
