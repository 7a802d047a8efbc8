#pragma once

#include <array>

#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/model_device.h"
#include "driversupport/own_line.h"

// Alarm concentrator with 50 digital inputs; a gateway. It keeps no history.
class QDDriverTCPDeviceElmara : public DeviceWithLine<QDModelDevice> {
  RUNTIME_CLASS_OF(QDDriverTCPDeviceElmara, QDModelDevice)

  static constexpr int kInputs = 50;
  class CDeviceCfg : public QDVersionRecord {};

  QDDriverTCPDeviceElmara();
  ~QDDriverTCPDeviceElmara() override { EndLine(); }

  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  // False for the variables of its line.
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  // Whatever answers is taken for one.
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool CanSetBaudRate() const override { return false; }

  // The element "Inputs" of the configuration. Inputs that it lacks keep their descriptions.
  void UpdateUserInputs(const XmlNode& inputs);
  // From any thread but the polling one: waits behind a progress dialog.
  bool GetDeviceCfg(CDeviceCfg& cfg);

 private:
  std::array<QDWString, kInputs> descriptions_;  // guarded by the driver's mutex
};
