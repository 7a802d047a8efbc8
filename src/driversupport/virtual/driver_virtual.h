#pragma once

#include "driversupport/variable.h"

// A driver that asks no instrument: calculated and system variables, counters of car parks, events.
// It is found by a reserved name, which begins with "R$".
class QDDriverVirtual : public QDDriver {
  RUNTIME_CLASS_OF(QDDriverVirtual, QDDriver)

  explicit QDDriverVirtual(int variable_count) : QDDriver(variable_count, true) {}

  bool CanLockDriver(const wchar_t* name) override = 0;
  bool LoadCfg(const XmlNode& node) override = 0;
  // Most are made of what others keep, and have no thread.
  bool SaveCfg(XmlNode&) override { return false; }
  void Stop() override {}
  bool Stopped() override { return true; }
  void OneHzCall(const QDDateTime&) override {}

  // They have no history but what they compute.
  using QDDriver::Load;
  bool Load(QDLoggerData&, const QDDateTime&, const QDDateTime&, const wchar_t*) override {
    return true;
  }
  bool Load(QDLoggerData&, const QDDateTime&, const QDDateTime&) override { return true; }

 protected:
  static std::unique_ptr<CVariable> NewStatus() {
    return std::make_unique<CVariable>(L"STATUS", nullptr, kSampleLast, 0, 0, 0, kNotStored, 0, 0);
  }
};
