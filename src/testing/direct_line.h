#pragma once

#include "driversupport/connections/driver_connection.h"
#include "support/driver_types.h"

// A line without wires, on which nothing takes time. Who derives from it answers the requests; a
// test lets the devices work on it, as no thread polls them.
class DirectLine : public QDDriverConnection {
 public:
  ~DirectLine() override { StopAndWait(); }

  const wchar_t* Class() const override { return driver_type::kComSerial; }
  bool CanDoTransaction() const override { return true; }
  void Pause(int) override {}
  std::chrono::milliseconds Patience() const override { return {}; }
  bool Open() override { return true; }
  void Close() override {}
  bool CanSetOutput() const override { return false; }
  void SetOutput(int, int, int, int) override {}
};
