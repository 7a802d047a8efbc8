#pragma once

#include "driversupport/formulas/evaluator.h"
#include "driversupport/variable.h"
#include "driversupport/virtual/driver_virtual.h"

// A group of variables that users define themselves: each is a formula over other variables or a
// value that they force. The driver is named "R$CAL_" and the group's name, and each variable is
// read like those of any device; formulas are computed when somebody reads them. Their history is
// computed of the history of the devices that they need.
//
// Groups may use each other's variables. A formula that needs itself has no value.
class QDDriverVirtualCalculatedVariables : public QDDriverVirtual {
  RUNTIME_CLASS_OF(QDDriverVirtualCalculatedVariables, QDDriverVirtual)
  class CCalculatedVariable;
  class Reading;

  QDDriverVirtualCalculatedVariables();

  // The group's element: "name" and "variables", in which each element is a variable. False
  // without variables.
  bool LoadCfg(const XmlNode& group) override;
  // Finds out which formulas can be computed, and what each can be used for.
  bool Start() override;
  const wchar_t* Class() const override;
  bool CanLockDriver(const wchar_t* name) override;

  // A forced variable has its new value at once.
  bool SetValue(unsigned index, const QDValue& value) override;
  bool VariableInfo(unsigned index, tagSVariableInfo& info) override;
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  // The text of the formula, "1" of a forced variable; null when there is no such variable. It
  // lives as long as the driver.
  const wchar_t* VariableFormule(unsigned index) const;
  // Whether the variable changes only with what users force and with the time, and not with any
  // device.
  bool IsSteady(unsigned index) const;
  bool FollowsTime(unsigned index) const;

  // A formula has a value for each stored record of the devices that it needs; a steady variable
  // has one each minute.
  using QDDriver::Load;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
            const wchar_t* path) override;
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override;

 private:
  // A variable that a data set asks for, and its place there.
  struct Request {
    int place;
    unsigned index;
  };
  struct Needs;
  class Steps;

  std::unique_ptr<CVariable> NewVariable(const XmlNode& node) const;
  // Null for a variable that is no formula.
  CCalculatedVariable* Formula(unsigned index) const;
  void LoadComputed(const std::vector<Request>& requests, QDLoggerData& data,
                    const Reading& reading);
  void LoadSteady(const std::vector<Request>& requests, QDLoggerData& data, const QDDateTime& from,
                  const QDDateTime& to);

  std::atomic<int> period_{900};  // seconds between the records of the devices, as far as known
};
