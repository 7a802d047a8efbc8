#pragma once

#include "driversupport/devices/common/analyser_device.h"

// Single-phase analyser with extremes and energies; two outputs and a demand, always of a fixed
// window, are options.
class QDDriverDeviceGorran : public QDAnalyserDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceGorran, QDAnalyserDevice)

  // It has alarm 0 only. MaxDemandVar is 3 for active and 13 for apparent power.
  class CDeviceCfg : public AlarmAnalyserCfg {};

  QDDriverDeviceGorran();

  // From any thread but the polling one: they wait behind a progress dialog. False when the
  // instrument did not answer, or the user gave up; a record may then be filled in part.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);

 protected:
  bool TakeOptions(QDDriverConnection& connection, const ModbusStation& options) override;
  DemandChoice DemandOf(int code) const override;
  bool CanSlide() const override { return false; }
  uint32_t ResetsOf(unsigned index) const override;
};
