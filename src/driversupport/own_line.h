#pragma once

#include <memory>
#include <shared_mutex>

#include "driversupport/connections/driver_connection.h"

// The private connection of a device. The device's element of the configuration holds its keys too,
// and its kind as "Type": "UDP", "TCP", "ModbusTCP" or "RS". It shares the device's name, under
// which only the device is found.
//
// Load, Save and Close belong to the thread that starts and stops the device.
class QDOwnLine {
 public:
  // What the line polls first. Nobody finds it by name.
  explicit QDOwnLine(QDDriver& polled);
  QDOwnLine(const QDOwnLine&) = delete;
  QDOwnLine& operator=(const QDOwnLine&) = delete;

  // Null before a configuration was loaded; lives until the next one is.
  QDDriverConnection* Connection() const { return connection_.get(); }

  // Makes the connection of the element. False, and there is none, for an unknown kind or a bad
  // configuration.
  bool Load(const XmlNode& node);
  bool Save(XmlNode& node, QDDriver& owner) const;
  // Stops the connection and deletes it; no thread of it runs any more.
  void Close();
  // Closes it in its owner's destructor: nobody finds the owner any more, either.
  void End(QDDriver& owner);

  // What `ask` returns for the connection; false without one. Any thread.
  template <typename Ask>
  bool With(Ask ask) const {
    const std::shared_lock lock(mutex_);
    return connection_ && ask(*connection_);
  }

 private:
  void Exchange(std::unique_ptr<QDDriverConnection> connection);

  QDDriver& polled_;
  mutable SharedMutex mutex_;  // guards the pointer
  std::unique_ptr<QDDriverConnection> connection_;
};

// Any device with a line of its own: dynamic_cast finds it.
class QDHasOwnLine {
 public:
  // Null before a configuration was loaded.
  virtual QDDriverConnection* Connection() const = 0;

 protected:
  ~QDHasOwnLine() = default;

  // Whether the element's model may be reached over its "Type" of network connection.
  static bool AllowsNetwork(const XmlNode& node);
};

// A device at the top of the tree, with a line of its own. It may be a gateway to others: one
// thread polls the device and then those behind it, over the same connection. `Device` is
// QDDriverDevice or a class derived from it, such as QDModelDevice.
//
// The line's variables PTIME, VDTTM and STATUS follow the device's: they can be read, but are not
// counted, listed or forced.
//
// A class that can be made calls EndLine() in its destructor.
template <typename Device>
class DeviceWithLine : public Device, public QDHasOwnLine {
 public:
  using Device::Device;

  QDDriverConnection* Connection() const override { return line_.Connection(); }

  // The devices behind it are added once it is configured, and before it starts.
  void Add(QDDriver* child) override {
    if (Connection()) Connection()->Add(child);
  }
  void Remove(QDDriver* child) override {
    if (Connection()) Connection()->Remove(child);
  }
  bool isChild(const QDDriver* driver) override {
    return line_.With([driver](QDDriver& line) { return line.isChild(driver); });
  }

  // Stops it, and forgets the devices behind it. False leaves it without a connection.
  bool LoadCfg(const XmlNode& node) override {
    line_.Close();
    return Device::LoadCfg(node) && AllowsLine(node) && line_.Load(node);
  }
  bool SaveCfg(XmlNode& node) override { return Device::SaveCfg(node) && line_.Save(node, *this); }

  // False without a connection. The line starts and stops the device.
  bool Start() override { return Connection() && Connection()->Start(); }
  void Stop() override {
    if (Connection()) Connection()->Stop();
  }
  bool Stopped() override { return !Connection() || Connection()->Stopped(); }

  bool LockVariable(const wchar_t* name, unsigned& index) override {
    if (Device::LockVariable(name, index)) return true;
    if (!line_.With([&](QDDriver& line) { return line.LockVariable(name, index); })) return false;
    index += this->NVars();
    return true;
  }
  void UnlockVariable(unsigned& index) override {
    if (IsOwn(index)) Device::UnlockVariable(index);
  }
  bool ReadLast(unsigned index, QDValue& last, bool& is_present) override {
    return IsOwn(index) ? Device::ReadLast(index, last, is_present)
                        : AskLine(&QDDriver::ReadLast, index, last, is_present);
  }
  bool VariableInfo(unsigned index, tagSVariableInfo& info) override {
    return IsOwn(index) ? Device::VariableInfo(index, info)
                        : AskLine(&QDDriver::VariableInfo, index, info);
  }
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override {
    return IsOwn(index) ? Device::VariableValueInfo(index, info)
                        : AskLine(&QDDriver::VariableValueInfo, index, info);
  }
  void OneHzCall(const QDDateTime& now) override {
    line_.With([&](QDDriver& line) {
      line.OneHzCall(now);
      return true;
    });
  }

 protected:
  virtual bool AllowsLine(const XmlNode& node) const { return AllowsNetwork(node); }
  void EndLine() { line_.End(*this); }

 private:
  // The device as its line sees it.
  class Polled : public QDDriver {
   public:
    explicit Polled(DeviceWithLine& owner) : owner_(owner) {}

    const wchar_t* Class() const override { return owner_.Class(); }
    bool SetStatus(int status) override { return owner_.SetStatus(status); }
    bool Start() override { return owner_.Device::Start(); }
    void Stop() override { owner_.Device::Stop(); }
    bool Stopped() override { return owner_.Device::Stopped(); }
    void StopWork() override { owner_.StopWork(); }
    int Work(QDDriverConnection& line) override { return owner_.Work(line); }
    bool NeedsTurn(const QDDriverConnection& line) const override { return owner_.NeedsTurn(line); }
    void DoOneHzCall(const QDDateTime& now) override { owner_.DoOneHzCall(now); }

   private:
    DeviceWithLine& owner_;
  };

  bool IsOwn(unsigned index) const { return index < static_cast<unsigned>(this->NVars()); }
  template <typename Operation, typename... Answer>
  bool AskLine(Operation operation, unsigned index, Answer&... answer) {
    return line_.With(
        [&](QDDriver& line) { return (line.*operation)(index - this->NVars(), answer...); });
  }

  Polled polled_{*this};
  QDOwnLine line_{polled_};
};
