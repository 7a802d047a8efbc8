#pragma once

#include "driversupport/devices/common/cfg_block.h"
#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/model_device.h"

// What the energy meters Ulvane and Sorvan share: counters in two or four quadrants, partial
// counters, and two outputs that either give pulses or can be forced.
class QDEnergyMeter : public QDModelDevice {
  RUNTIME_CLASS_OF(QDEnergyMeter, QDModelDevice)

  class CMeterCfg : public QDCfgRecord {
    CFG_VALUE(int, Version, 0)
    CFG_VALUE(int, BacklightTime, 0)
    CFG_VALUE(int, Quadrants, 0)           // 0: two, else four
    CFG_VALUE(LONG, ActiveOutPulses, 0)    // of output 1; 0 leaves it free to be forced
    CFG_VALUE(LONG, ReactiveOutPulses, 0)  // of output 2
    CFG_VALUE(int, ActiveOutFunction, 0)
    CFG_VALUE(int, ReactiveOutFunction, 0)
    CFG_VALUE(bool, HideReactive, false)  // on the meter's display
    CFG_VALUE(bool, HidePartial, false)
  };

  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;
  // Switches a reset coil on, and waits. From any thread but the polling one.
  bool SendDeviceReset(int coil);

 protected:
  // The guarded resets are taken only while coil 11000 is on.
  QDEnergyMeter(const ModelTables& tables, std::vector<int> guarded_resets);

  bool IsSetAtItsKeys() const override { return true; }

  // The set-up moves one request a field. After a write the meter is identified again.
  template <typename Cfg, size_t kCount>
  bool RequestWriteFields(const std::array<CfgField<Cfg>, kCount>& fields, const Cfg& cfg);
  bool ReadFirmware(QDDriverConnection& connection, CMeterCfg& cfg);

 private:
  bool ReadOutputs(ModbusStation& station);
  bool ReadQuadrants(ModbusStation& station);

  const std::vector<int> guarded_resets_;
};

class QDDriverDeviceUlvane : public QDEnergyMeter {
  RUNTIME_CLASS_OF(QDDriverDeviceUlvane, QDEnergyMeter)

  class CDeviceCfg : public CMeterCfg {
    CFG_VALUE(int, VoltageInput, 0)  // never written
    CFG_VALUE(LONG, PrimaryVoltage, 1)
    CFG_VALUE(int, SecondaryVoltage, 1)
    CFG_VALUE(LONG, PrimaryCurrent, 1)
    CFG_VALUE(int, SecondaryCurrent, 5)
  };

  QDDriverDeviceUlvane();

  // From any thread but the polling one: they wait behind a progress dialog. False when the meter
  // did not answer, or the user gave up; the record may then be filled in part.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);
};

// Also three tariffs, and two inputs: they choose the tariff, or each is a digital input or counts
// pulses.
class QDDriverDeviceSorvan : public QDEnergyMeter {
  RUNTIME_CLASS_OF(QDDriverDeviceSorvan, QDEnergyMeter)

  class CDeviceCfg : public CMeterCfg {
    CFG_VALUE(bool, WorkingMode, true)  // the inputs choose the tariff
    CFG_VALUE(bool, Input1Mode, false)  // it counts pulses
    CFG_VALUE(int, Input1Pulses, 99999)
    CFG_VALUE(int, Input1Decimals, 3)
    CFG_VALUE(bool, Input2Mode, false)
    CFG_VALUE(int, Input2Pulses, 99999)
    CFG_VALUE(int, Input2Decimals, 3)
    CFG_VALUE(bool, CurrentDirection, true)
  };

  QDDriverDeviceSorvan();

  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  // As the Ulvane's.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);

 protected:
  double FieldScale(int variable) const override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  std::optional<CounterRange> CounterOf(int index) const override;
  void AddHeader(StdFileTemplate& header) const override;

 private:
  bool ReadInput(ModbusStation& station, int input);

  std::array<std::atomic<int>, 2> decimals_{};  // of the inputs' counters
};
