#pragma once

#include <memory>
#include <vector>

#include "driversupport/device.h"
#include "driversupport/own_line.h"

// A driver that answers for a device which it owns, and under whose id and name it alone is found.
class QDDeviceProxy : public QDDriver {
 public:
  explicit QDDeviceProxy(std::unique_ptr<QDDriverDevice> device);

  QDDriverDevice* Device() const { return device_.get(); }

  void SetId(const wchar_t* id) override;
  void SetName(const wchar_t* name) override;
  const wchar_t* Id() const override { return device_->Id(); }
  const wchar_t* Name() const override { return device_->Name(); }
  void SetFlags(uint32_t flags) override { device_->SetFlags(flags); }
  uint32_t Flags() const override { return device_->Flags(); }
  void SetDescription(const wchar_t* text) override { device_->SetDescription(text); }
  const wchar_t* Description() const override { return device_->Description(); }
  void InvalidateDriverGUID() override { device_->InvalidateDriverGUID(); }
  GUID DriverGUID() const override { return device_->DriverGUID(); }
  void DeviceInfoXml(QDString& out) override { device_->DeviceInfoXml(out); }

  int Status() override { return device_->Status(); }
  bool SetStatus(int status) override { return device_->SetStatus(status); }
  int NVars() const override { return device_->NVars(); }
  bool LockVariable(const wchar_t* name, unsigned& index) override {
    return device_->LockVariable(name, index);
  }
  void UnlockVariable(unsigned& index) override { device_->UnlockVariable(index); }
  bool HasValue(unsigned index) override { return device_->HasValue(index); }
  bool Value(unsigned index, QDValue& value) override { return device_->Value(index, value); }
  bool ReadValue(unsigned index, QDValue& value) override {
    return device_->ReadValue(index, value);
  }
  bool SetValue(unsigned index, const QDValue& value) override {
    return device_->SetValue(index, value);
  }
  bool VariableInfo(unsigned index, tagSVariableInfo& info) override {
    return device_->VariableInfo(index, info);
  }
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override {
    return device_->VariableValueInfo(index, info);
  }
  uint16_t VariableFileInfo(unsigned index) override { return device_->VariableFileInfo(index); }
  bool ResetVariablesValue() override { return device_->ResetVariablesValue(); }
  bool ResetVariableValue(unsigned index) override { return device_->ResetVariableValue(index); }
  QDDriverVariableNameIterator VariableNamesBegin() override {
    return device_->VariableNamesBegin();
  }
  void IncrementVariableNameIterator(QDDriverVariableNameIterator& iterator) override {
    device_->IncrementVariableNameIterator(iterator);
  }
  void UpdateUserUnits(const XmlNode& node) override { device_->UpdateUserUnits(node); }

  bool Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to) override {
    return device_->Load(data, from, to);
  }
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to,
            const wchar_t* path) override {
    return device_->Load(data, from, to, path);
  }
  bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override {
    return device_->Load(data, from, to);
  }

  void SetSTDPath(const wchar_t* path) { device_->SetSTDPath(path); }
  const wchar_t* STDPath() const { return device_->STDPath(); }
  void SetDefaultDiscriminator(const wchar_t* name) { device_->SetDefaultDiscriminator(name); }
  const wchar_t* DefaultDiscriminator() const { return device_->DefaultDiscriminator(); }
  void FileName(QDWString& out, const QDDateTime& date, int type) const {
    device_->FileName(out, date, type);
  }
  void SetPeriod(const QDDateTimeSpan& period) { device_->SetPeriod(period); }
  bool ReadVersion(QDDriverConnection& connection, bool probe) {
    return device_->ReadVersion(connection, probe);
  }
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) {
    return device_->SetupDeviceCommunications(connection, station, baud);
  }

 private:
  const std::unique_ptr<QDDriverDevice> device_;
};

// One device on a connection of its own, at the top of the tree. One element of the configuration
// describes both, and the rest of the program sees the device.
class QDDriverContainer : public QDWithOwnLine<QDDeviceProxy> {
  RUNTIME_CLASS_OF(QDDriverContainer, QDDriver)

  ~QDDriverContainer() override;

  const wchar_t* Class() const override { return type_; }
  // Stops it. False leaves it without a connection.
  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  // False without a connection.
  bool Start() override;
  void Stop() override;
  bool Stopped() override;

  bool CanBaudRateCommunicate(int baud);
  bool CanSetBaudRate() const { return false; }

 protected:
  // Without `rates` the device says at which speeds it talks. `only_line` is the one "Type" that
  // LoadCfg takes; null: any.
  QDDriverContainer(const wchar_t* type, std::unique_ptr<QDDriverDevice> device,
                    std::vector<int> rates = {}, const wchar_t* only_line = nullptr);

 private:
  const wchar_t* const type_;
  const std::vector<int> rates_;
  const wchar_t* const only_line_;
};

// A model's container: its class, its type, how its device is made, and its line speeds if they are
// not the device's.
//   MODEL_CONTAINER(QDDriverContainerEskelTCP, driver_type::kEskelTCP, QDDriverDeviceEskel(0),
//   9600)
#define MODEL_CONTAINER(class_name, type, device, ...)                         \
  class class_name : public QDDriverContainer {                                \
    RUNTIME_CLASS_OF(class_name, QDDriverContainer)                            \
    class_name()                                                               \
        : QDDriverContainer(type, std::unique_ptr<QDDriverDevice>(new device), \
                            std::vector<int>{__VA_ARGS__}) {}                  \
  };

// The driver itself when it is a device, a container's device, else null.
QDDriverDevice* DeviceOf(QDDriver* driver);
const QDDriverDevice* DeviceOf(const QDDriver* driver);
