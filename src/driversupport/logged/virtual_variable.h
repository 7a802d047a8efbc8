#pragma once

#include "driversupport/driver_variable.h"
#include "support/value.h"

// A variable that is known from history files alone: it has a description and no live value.
class QDVirtualVariable : public QDVariable {
 public:
  void SetInfo(const tagSVariableInfo& info) { info_ = info; }

  bool Lock() override { return true; }
  void Unlock() override {}
  bool IsLocked() override { return false; }
  bool Info(tagSVariableInfo& info) override {
    info = info_;
    return true;
  }
  bool HasValue() override { return false; }
  void Value(QDValue& value) override { value.SetNumeric(0); }
  void SetValue(const QDValue&) override {}

 private:
  tagSVariableInfo info_;
};
