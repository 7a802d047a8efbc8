#pragma once

#include "driversupport/driver.h"

// A driver found by its id or name, held until the end of the scope.
class LockedDriver {
 public:
  explicit LockedDriver(const wchar_t* name) : driver_(QDDriver::LockDriver(name)) {}

  explicit operator bool() const { return driver_ != nullptr; }
  QDDriver* operator->() const { return driver_.get(); }
  QDDriver& operator*() const { return *driver_; }

 private:
  struct Unlock {
    void operator()(QDDriver* driver) const { QDDriver::UnlockDriver(driver); }
  };
  std::unique_ptr<QDDriver, Unlock> driver_;
};

// Calls `use(index, info)` for a variable that exists and can be described.
template <typename Use>
bool WithVariable(QDDriver& driver, const wchar_t* name, Use use) {
  unsigned index = 0;
  if (!driver.LockVariable(name, index)) return false;
  tagSVariableInfo info;
  const bool known = driver.VariableInfo(index, info);
  if (known) use(index, info);
  driver.UnlockVariable(index);
  return known;
}

// Calls it for each variable of a driver, in table order.
template <typename Use>
void ForEachVariable(QDDriver& driver, Use use) {
  const QDDriverVariableNameIterator end = QDDriver::VariableNamesEnd();
  for (auto name = driver.VariableNamesBegin(); name != end; ++name) {
    WithVariable(driver, name.Name(), use);
  }
}
