#pragma once

#include "driversupport/virtual/driver_virtual.h"

// Shows the program's diary as the variable "R$SYS.TEVE", whose stored events it is. It has no
// present value.
class QDDriverVirtualSystemVariables : public QDDriverVirtual {
  RUNTIME_CLASS_OF(QDDriverVirtualSystemVariables, QDDriverVirtual)

  QDDriverVirtualSystemVariables();

  bool LoadCfg(const XmlNode&) override { return true; }
  bool Start() override;
  const wchar_t* Class() const override;
  // Every name that begins like this driver's.
  bool CanLockDriver(const wchar_t* name) override;
  bool VariableInfo(unsigned index, tagSVariableInfo& info) override;

  // There is no history of values.
  using QDDriverVirtual::Load;
  bool Load(QDLoggerData&, const QDDateTime&, const QDDateTime&, const wchar_t*) override {
    return false;
  }
  // Adds the events from `from` on and before `to`. False when no month of that time has a diary.
  bool Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;
  // Adds those of one month's file; false when it can't be read.
  bool Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to,
            const wchar_t* path);
};
