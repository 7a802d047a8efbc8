#pragma once

#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/model_device.h"

// Module with eight digital inputs and four outputs. It keeps no history.
class QDDriverDeviceFennick : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceFennick, QDModelDevice)

  static constexpr int kInputs = 8, kOutputs = 4;
  class CDeviceCfg : public QDCfgRecord {
    CFG_VALUE(int, Model, -1)
    CFG_VALUE(int, Version, 0)
  };

  QDDriverDeviceFennick();

  bool LoadCfg(const XmlNode& node) override;
  // True for inputs and outputs only.
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  // Sets the line to the one speed that the module knows, for its turn.
  int Work(QDDriverConnection& connection) override;
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool CanSetBaudRate() const override { return false; }

  // The elements "Inputs" and "Outputs" of the configuration, or null. Channels that they lack keep
  // their titles.
  void UpdateUserInputsOutputs(const XmlNode* inputs, const XmlNode* outputs);
  // From any thread but the polling one: waits behind a progress dialog.
  bool GetDeviceCfg(CDeviceCfg& cfg);

 protected:
  // Its set-up tells who answers, whoever that is.
  bool CanRequest() override {
    return QDModelDevice::CanRequest() || Status() == kStatusWrongModel;
  }
  void WriteForcedOutputs(QDDriverConnection& connection) override;
};
