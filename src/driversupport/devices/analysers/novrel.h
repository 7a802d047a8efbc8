#pragma once

#include "driversupport/devices/common/analyser_device.h"

// Three-phase analyser without keys or outputs: extremes, energies and a demand.
class QDDriverDeviceNovrel : public QDAnalyserDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceNovrel, QDAnalyserDevice)

  class CDeviceCfg : public AnalyserCfg {
   public:
    bool HasMdCurrentIII() const { return IsFrom(501); }
    bool HasMdCurrentByPhase() const { return IsFrom(600); }
  };

  QDDriverDeviceNovrel();

  // From any thread but the polling one: they wait behind a progress dialog. False when the
  // instrument did not answer, or the user gave up; a record may then be filled in part.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);

  // Tells all on the line that the one with this serial number has that station and speed. Nobody
  // answers, so it is always true: the caller asks at the new station.
  static bool SetupStnumFromSerialNumber(QDDriverConnection& connection, int station,
                                         uint32_t serial_number, int baud);

 protected:
  bool TakeOptions(QDDriverConnection& connection, const ModbusStation& options) override;
  DemandChoice DemandOf(int code) const override;
  bool SkipsBlock(int block) const override;

 private:
  bool ReadDeviceCfg(QDDriverConnection& connection, QDProgress& progress, CDeviceCfg& cfg);
};
