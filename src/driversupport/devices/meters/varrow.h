#pragma once

#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/pulse_device.h"

// A family of panel meters. By its model code one measures a single quantity with its peak and
// valley, or voltage, current, power and energy, or counts pulses.
class QDDriverDeviceVarrow : public QDPulseDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceVarrow, QDModelDevice)

  // The meter does not tell where its display has the point: the user does.
  class CDeviceCfg : public QDCfgRecord {
    CFG_TEXT(UserUnit, L"")
    CFG_VALUE(int, Model, 0)
    CFG_VALUE(int, DeviceMeasureDecimals, 3)
    CFG_VALUE(int, DeviceVoltageDecimals, 1)
    CFG_VALUE(int, DeviceCurrentDecimals, 3)
  };
  // Model codes; the others that are known measure a single quantity.
  static constexpr int kPowerMeter = 3, kPulseCounter = 5;

  QDDriverDeviceVarrow();

  bool LoadCfg(const XmlNode& node) override;
  // Writes the keys of the model that was identified, and removes those of the others.
  bool SaveCfg(XmlNode& node) override;
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool CanSetBaudRate() const override { return false; }

  // The model code; 0 until it is identified. Any thread.
  int DeviceType() const { return code_; }
  // From any thread but the polling one: waits behind a progress dialog.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  // Unit and decimals are the driver's: nothing is sent.
  bool SetDeviceCfg(CDeviceCfg& cfg);
  // The meter has no such command.
  bool SendDeviceReset(int) { return true; }

  // The unit of "ME", "PK" and "VL".
  bool UpdateUserUnit(const wchar_t* text);
  // The elements "Counter" and "Flow" of the configuration.
  void UpdateUserCounter(const XmlNode& node) { LoadCounter(0, &node); }
  void UpdateUserFlow(const XmlNode& node) { LoadFlow(0, &node); }
  // The user's units of "VI", "AI" or "API", by its index, and of its maximum and minimum.
  void SetMxMnInstUnits(int index, int factor, int decimals);

 protected:
  bool SkipsBlock(int block) const override;
  double FieldScale(int variable) const override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  bool WriteReset(QDDriverConnection& connection, const Reset& reset) override;
  void RecordStored() override;
  void AddHeader(StdFileTemplate& header) const override;
  double PulseScale() const override;

 private:
  std::atomic<int> code_{0};
  std::atomic<int> measure_decimals_{3}, voltage_decimals_{1}, current_decimals_{3};
  QDWString user_unit_;  // guarded by the driver's mutex
};
