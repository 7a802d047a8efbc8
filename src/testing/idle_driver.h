#pragma once

#include "driversupport/variable.h"
#include "support/driver_types.h"

// A driver that asks no instrument: a test gives it variables, and overrides what it looks at.
class IdleDriver : public QDDriver {
 public:
  using QDDriver::QDDriver;
  using QDDriver::Variable;

  const wchar_t* Class() const override { return driver_type::kTamrik; }
  bool Start() override { return true; }
  void Stop() override {}
  bool Stopped() override { return true; }
};
