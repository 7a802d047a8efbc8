#pragma once

#include "driversupport/device.h"
#include "driversupport/own_line.h"

// What every gateway is, whichever kind of device it stands on: dynamic_cast finds it.
class QDDriverTCPDevice {
 public:
  // Null before a configuration was loaded. The gateway is its first child.
  virtual QDDriverConnection* Connection() const = 0;

 protected:
  ~QDDriverTCPDevice() = default;

  // Whether the element's model may be reached over its "Type" of network connection.
  static bool AllowsLine(const XmlNode& node);
};

// A device that is on the network itself, at the top of the tree, and a gateway to serial devices
// behind it: one thread polls the gateway and then those, over the gateway's own connection.
// `Device` is QDDriverDevice or a class derived from it, such as QDModelDevice.
//
// A class that can be made calls Stop() in its destructor.
template <typename Device>
class QDGatewayDevice : public QDWithOwnLine<Device>, public QDDriverTCPDevice {
 public:
  using QDWithOwnLine<Device>::QDWithOwnLine;
  ~QDGatewayDevice() override { QDGatewayDevice::Stop(); }

  QDDriverConnection* Connection() const override { return this->line_.Connection(); }

  // The devices behind it are added once it is configured, and before it starts.
  void Add(QDDriver* child) override {
    if (Connection()) Connection()->Add(child);
  }
  void Remove(QDDriver* child) override {
    if (Connection()) Connection()->Remove(child);
  }
  bool isChild(const QDDriver* driver) override {
    return this->line_.With([driver](QDDriver& line) { return line.isChild(driver); });
  }

  // Stops it, and forgets the devices behind it. False leaves it without a connection.
  bool LoadCfg(const XmlNode& node) override {
    Stop();
    this->line_.Close();
    return Device::LoadCfg(node) && AllowsLine(node) && this->line_.Load(node, *this);
  }
  bool SaveCfg(XmlNode& node) override {
    return Device::SaveCfg(node) && this->line_.Save(node, *this);
  }

  // Both are called by the tree, and again by the connection for its child: that does nothing.
  bool Start() override {
    if (!Connection()) return false;
    if (started_.exchange(true)) return true;
    Device::Start();
    return Connection()->Start();
  }
  // Returns when the connection has stopped.
  void Stop() override {
    if (!started_.exchange(false)) return;
    this->line_.StopAndWait();
    Device::Stop();
  }
  // True also while the connection has not stopped: it waits for its children, this one too.
  bool Stopped() override {
    return !Connection() || !Connection()->Stopped() || !Connection()->CanDoTransaction();
  }

 private:
  std::atomic<bool> started_{false};
};
