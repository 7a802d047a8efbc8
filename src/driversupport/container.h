#pragma once

#include "driversupport/own_line.h"

// A model's device that is alone on a line of its own. It is of another type than those on a common
// line, and of the same model.
template <typename Device>
class QDDriverContainer : public DeviceWithLine<Device> {
 public:
  const wchar_t* Class() const override { return type_; }
  const wchar_t* ModelClass() const override { return Device::Class(); }
  // The line's keys stay as they are in the element.
  bool SaveCfg(XmlNode& node) override { return Device::SaveCfg(node); }
  bool CanBaudRateCommunicate(int baud) override {
    return only_rate_ ? baud == only_rate_ : Device::CanBaudRateCommunicate(baud);
  }

 protected:
  // `only_rate` 0: the speeds of the device; `only_line` null: any "Type". The other arguments
  // construct the device.
  template <typename... Arguments>
  explicit QDDriverContainer(const wchar_t* type, int only_rate = 0,
                             const wchar_t* only_line = nullptr, Arguments... arguments)
      : DeviceWithLine<Device>(arguments...),
        type_(type),
        only_rate_(only_rate),
        only_line_(only_line) {}

 private:
  bool AllowsLine(const XmlNode& node) const override {
    return !only_line_ || node.Value(L"Type") == only_line_;
  }

  const wchar_t* const type_;
  const int only_rate_;
  const wchar_t* const only_line_;
};

// A model's container: its class, that of its device, its type, and its line's speed if it has only
// one.
//   MODEL_CONTAINER(QDDriverContainerEskelTCP, QDDriverDeviceEskel, driver_type::kEskelTCP, 9600)
#define MODEL_CONTAINER(class_name, device_class, ...)        \
  class class_name : public QDDriverContainer<device_class> { \
   public:                                                    \
    class_name() : QDDriverContainer(__VA_ARGS__) {}          \
    ~class_name() override { EndLine(); }                     \
  };
