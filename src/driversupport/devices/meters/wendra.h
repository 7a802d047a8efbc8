#pragma once

#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/model_device.h"

// Regulator of a capacitor bank with up to 14 steps. It has no mark to know it by, and gives one
// register a request.
class QDDriverDeviceWendra : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceWendra, QDModelDevice)

  class CDeviceCfg : public QDCfgRecord {
    CFG_VALUE(int, PrimaryCurrent, 0)
    CFG_VALUE(int, SecundaryCurrent, 5)
    CFG_VALUE(double, FirstCapacitorCurrent, 0)
    CFG_VALUE(double, CosPhi, 0)
    CFG_VALUE(double, Version, 0)
    CFG_VALUE(int, DistortionFactor, 0)
    CFG_VALUE(int, VoltagePhase, 0)
    CFG_VALUE(int, DisconnectionTime, 0)
    CFG_VALUE(int, ConnectionTime, 0)
    CFG_VALUE(int, CapacitorsNumber, 0)
    CFG_VALUE(int, ConnectionSequence, 0)
  };

  QDDriverDeviceWendra();

  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool CanSetBaudRate() const override { return false; }
  // From any thread but the polling one: waits behind a progress dialog.
  bool GetDeviceCfg(CDeviceCfg& cfg);

 protected:
  double FieldScale(int) const override { return current_scale_; }
  void DecodeMore(int block, const ModbusStation& reply) override;
  bool IsSetAtItsKeys() const override { return true; }

 private:
  double current_scale_ = 1;
};
