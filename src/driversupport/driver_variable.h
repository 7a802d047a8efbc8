#pragma once

#include "driversupport/driver.h"

// A variable known by its name. A handle belongs to one thread.
class QDVariable {
 public:
  QDVariable() = default;
  QDVariable(const QDVariable& other) : name_(other.name_), flags_(other.flags_) {}
  QDVariable& operator=(const QDVariable& other);
  virtual ~QDVariable() = default;

  // Binds the name to what it means now; false leaves the handle unbound.
  virtual bool Lock() = 0;
  virtual void Unlock() = 0;
  virtual bool IsLocked() = 0;
  virtual bool Info(tagSVariableInfo& info) = 0;
  virtual bool HasValue() = 0;
  virtual void Value(QDValue& value) = 0;
  virtual void SetValue(const QDValue& value) = 0;

  // Unlocks, and takes a name.
  void Setup(const wchar_t* name);
  const QDWString& Name() const { return name_; }
  // Bit 0: the name restricts the variable to the hours of a tariff.
  int Flags() const { return flags_; }

 private:
  QDWString name_;
  int flags_ = 0;
};

// A variable of a running driver. While locked it keeps the driver alive. Unbound, reads give
// nothing and writes do nothing.
class QDDriverVariable : public QDVariable {
 public:
  QDDriverVariable() = default;
  explicit QDDriverVariable(const wchar_t* name) { Setup(name); }
  // A copy starts unbound.
  QDDriverVariable(const QDDriverVariable& other) : QDVariable(other) {}
  // Lets go of what it held, and holds what the other does.
  QDDriverVariable& operator=(const QDDriverVariable& other);
  ~QDDriverVariable() override;

  bool Lock() override;
  bool Lock(bool) { return Lock(); }
  void Unlock() override;
  bool IsLocked() override { return driver_ != nullptr; }
  bool Info(tagSVariableInfo& info) override;
  bool ValueInfo(tagSVariableValueInfo& info);
  unsigned FileInfo();
  bool HasValue() override;
  void Value(QDValue& value) override;
  // HasValue and Value from one evaluation; false leaves `value` empty.
  bool ReadValue(QDValue& value);
  // Asks the driver to force an output.
  void SetValue(const QDValue& value) override;
  // The value as users read it, with its decimals; "#" when there is no such variable.
  QDWString& Format(QDWString& out);

  QDDriver* Driver() const { return driver_; }
  // Its index in the driver's present table.
  unsigned Id() const {
    if (driver_ && driver_->TableVersion() != table_) FindAgain();
    return index_;
  }

 private:
  bool AcceptsFilter(const QDWString& filter, const QDWString& parameter);
  void FindAgain() const;

  QDDriver* driver_ = nullptr;
  // What the name means in that table of the driver.
  mutable unsigned index_ = 0;
  mutable const void* table_ = nullptr;
};
