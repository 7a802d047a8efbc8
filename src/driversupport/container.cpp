#include "driversupport/container.h"

#include <algorithm>

#include "driversupport/registry.h"

QDDeviceProxy::QDDeviceProxy(std::unique_ptr<QDDriverDevice> device) : device_(std::move(device)) {
  QDDriverRegistry::Get().Remove(device_.get());
}

void QDDeviceProxy::SetId(const wchar_t* id) {
  device_->SetId(id);
  QDDriver::SetId(id);
}

void QDDeviceProxy::SetName(const wchar_t* name) {
  device_->SetName(name);
  QDDriver::SetName(name);
}

QDDriverContainer::QDDriverContainer(const wchar_t* type, std::unique_ptr<QDDriverDevice> device,
                                     std::vector<int> rates, const wchar_t* only_line)
    : QDWithOwnLine(std::move(device)),
      type_(type),
      rates_(std::move(rates)),
      only_line_(only_line) {}

QDDriverContainer::~QDDriverContainer() {
  QDDriverRegistry::Get().Remove(this);
  line_.Close();
}

bool QDDriverContainer::LoadCfg(const XmlNode& node) {
  line_.Close();
  if (only_line_ && node.Value(L"Type") != only_line_) return false;
  if (!Device()->LoadCfg(node) || !line_.Load(node, *Device())) return false;
  QDDriver::SetId(Id());
  QDDriver::SetName(Name());
  return true;
}

bool QDDriverContainer::SaveCfg(XmlNode& node) {
  return Device()->SaveCfg(node) && line_.Save(node, *this);
}

bool QDDriverContainer::Start() { return Connection() && Connection()->Start(); }

void QDDriverContainer::Stop() {
  if (Connection()) Connection()->Stop();
}

bool QDDriverContainer::Stopped() { return !Connection() || Connection()->Stopped(); }

bool QDDriverContainer::CanBaudRateCommunicate(int baud) {
  if (rates_.empty()) return Device()->CanBaudRateCommunicate(baud);
  return std::find(rates_.begin(), rates_.end(), baud) != rates_.end();
}

QDDriverDevice* DeviceOf(QDDriver* driver) {
  const auto* container = dynamic_cast<QDDriverContainer*>(driver);
  return container ? container->Device() : dynamic_cast<QDDriverDevice*>(driver);
}

const QDDriverDevice* DeviceOf(const QDDriver* driver) {
  return DeviceOf(const_cast<QDDriver*>(driver));
}
