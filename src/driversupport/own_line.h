#pragma once

#include <memory>
#include <shared_mutex>

#include "driversupport/connections/driver_connection.h"

// The private connection of a container or a gateway. Its owner's element of the configuration
// holds its keys too, and its kind as "Type": "UDP", "TCP", "ModbusTCP" or "RS". It shares its
// owner's name, under which only the owner is found.
//
// Load, Save and Close belong to the thread that starts and stops the owner.
class QDOwnLine {
 public:
  QDOwnLine() = default;
  QDOwnLine(const QDOwnLine&) = delete;
  QDOwnLine& operator=(const QDOwnLine&) = delete;

  // Null before a configuration was loaded; lives until the next one is.
  QDDriverConnection* Connection() const { return connection_.get(); }

  // Makes the connection of the element, with the device as its child. False, and there is none,
  // for an unknown kind or a bad configuration.
  bool Load(const XmlNode& node, QDDriver& device);
  bool Save(XmlNode& node, QDDriver& owner) const;
  // Returns when no thread of the connection runs any more.
  void StopAndWait();
  // Stops the connection and deletes it.
  void Close();

  // What `ask` answers of the connection; false without one. Any thread.
  template <typename Ask>
  bool With(Ask ask) const {
    const std::shared_lock lock(mutex_);
    return connection_ && ask(*connection_);
  }

 private:
  void Exchange(std::unique_ptr<QDDriverConnection> connection);

  mutable SharedMutex mutex_;  // guards the pointer
  std::unique_ptr<QDDriverConnection> connection_;
};

// Gives a driver a line of its own. The line's variables PTIME, VDTTM and STATUS follow the
// driver's: they can be read, but are not counted, listed or forced.
template <typename Driver>
class QDWithOwnLine : public Driver {
 public:
  using Driver::Driver;

  QDDriverConnection* Connection() const { return line_.Connection(); }

  bool LockVariable(const wchar_t* name, unsigned& index) override {
    if (Driver::LockVariable(name, index)) return true;
    if (!line_.With([&](QDDriver& line) { return line.LockVariable(name, index); })) return false;
    index += this->NVars();
    return true;
  }
  void UnlockVariable(unsigned& index) override {
    if (IsOwn(index)) Driver::UnlockVariable(index);
  }
  bool HasValue(unsigned index) override {
    return IsOwn(index) ? Driver::HasValue(index) : AskLine(&QDDriver::HasValue, index);
  }
  bool Value(unsigned index, QDValue& value) override {
    return IsOwn(index) ? Driver::Value(index, value) : AskLine(&QDDriver::Value, index, value);
  }
  bool ReadValue(unsigned index, QDValue& value) override {
    return IsOwn(index) ? Driver::ReadValue(index, value)
                        : AskLine(&QDDriver::ReadValue, index, value);
  }
  bool VariableInfo(unsigned index, tagSVariableInfo& info) override {
    return IsOwn(index) ? Driver::VariableInfo(index, info)
                        : AskLine(&QDDriver::VariableInfo, index, info);
  }
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override {
    return IsOwn(index) ? Driver::VariableValueInfo(index, info)
                        : AskLine(&QDDriver::VariableValueInfo, index, info);
  }
  void OneHzCall(const QDDateTime& now) override {
    line_.With([&](QDDriver& line) {
      line.OneHzCall(now);
      return true;
    });
  }

 protected:
  QDOwnLine line_;

 private:
  bool IsOwn(unsigned index) const { return index < static_cast<unsigned>(this->NVars()); }
  template <typename Operation, typename... Answer>
  bool AskLine(Operation operation, unsigned index, Answer&... answer) {
    return line_.With(
        [&](QDDriver& line) { return (line.*operation)(index - this->NVars(), answer...); });
  }
};
