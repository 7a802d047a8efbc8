#pragma once

#include "driversupport/container.h"
#include "driversupport/devices/common/analyser_device.h"
#include "support/driver_types.h"

// Three-phase analyser with extremes and energies; a demand, two outputs and the harmonics of the
// currents are options. Its sister Vestrin has no harmonics.
class QDDriverDeviceEskel : public QDAnalyserDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceEskel, QDAnalyserDevice)

  class CDeviceCfg : public AlarmAnalyserCfg {
   public:
    bool HasAlarmsL123() const { return IsFrom(406); }
    bool HasMdCurrentIII() const { return IsFrom(501); }
    bool HasCurrentNeutral() const { return IsFrom(512); }
    bool HasMdCurrentByPhase() const { return IsFrom(600); }
  };

  enum Variant { kEskel = 0, kVestrin = 1 };
  explicit QDDriverDeviceEskel(int variant = kEskel);

  const wchar_t* Class() const override;

  // From any thread but the polling one: they wait behind a progress dialog. False when the
  // instrument did not answer, or the user gave up; a record may then be filled in part.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);

 protected:
  bool TakeOptions(QDDriverConnection& connection, const ModbusStation& options) override;
  DemandChoice DemandOf(int code) const override;

 private:
  const bool vestrin_;
};

MODEL_CONTAINER(QDDriverContainerEskelTCP, QDDriverDeviceEskel, driver_type::kEskelTCP, 9600)
