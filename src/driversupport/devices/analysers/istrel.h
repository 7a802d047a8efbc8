#pragma once

#include "driversupport/devices/common/analyser_device.h"

// Three-phase analyser of four quadrants: what is generated has variables of its own, with an N in
// front. Its sister Morquel also measures a temperature.
class QDDriverDeviceIstrel : public QDAnalyserDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceIstrel, QDAnalyserDevice)

  class CDeviceCfg : public AlarmAnalyserCfg {
   public:
    // The display.
    CFG_VALUE(int, DefaultPage, 0)
    CFG_VALUE(int, BacklightTime, 0)
    CFG_VALUE(bool, PhasePhaseVoltage, false)
  };

  enum Variant { kIstrel = 0, kMorquel = 1 };
  explicit QDDriverDeviceIstrel(int variant = kIstrel);

  // From any thread but the polling one: they wait behind a progress dialog. False when the
  // instrument did not answer, or the user gave up; a record may then be filled in part.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);

 protected:
  bool TakeOptions(QDDriverConnection& connection, const ModbusStation& options) override;
  bool KnowsDemandByPhase() const override { return true; }
  bool CanSlide() const override { return true; }
  void DecodeMore(int block, const ModbusStation& reply) override;
  void AddHeader(StdFileTemplate& header) const override;

 private:
  bool ReadDeviceCfg(QDDriverConnection& connection, QDProgress& progress, CDeviceCfg& cfg);

  const bool morquel_;
};
