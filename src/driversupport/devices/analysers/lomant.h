#pragma once

#include <climits>
#include <cmath>

#include "driversupport/devices/analysers/lomant_tables.h"
#include "driversupport/devices/common/cfg_fields.h"
#include "driversupport/devices/common/model_device.h"

// Regulator of a bank of capacitors: it measures the network in four quadrants, switches up to 14
// steps, and watches itself with eleven alarms. Its clock keeps local time.
class QDDriverDeviceLomant : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceLomant, QDModelDevice)

  // Only the alarms are ever written.
  class CDeviceCfg : public TransformerCfg, public PasswordCfg {
   public:
    static constexpr int kCapacitors = 14;

    // The driver's save period, in minutes.
    CFG_VALUE(int, DataPeriod, INT_MAX)
    CFG_VALUE(int, Model, 0)
    CFG_VALUE(int, Version, 0)
    CFG_VALUE(int, NumSerie, 0)
    CFG_VALUE(int, SecondaryCurrent, 5)
    // The transformer of the capacitors' current.
    CFG_VALUE(int, PrimaryCurrent_C, 5)
    CFG_VALUE(int, SecondaryCurrent_C, 5)
    CFG_FIELDS(int, CurrentConfig, SetCurrentConfig, 3, 2)
    CFG_FIELDS(int, CurrentDir, SetCurrentDir, 3)
    CFG_VALUE(int, CurrentSequence, 0)

    CFG_VALUE(int, TimeOn, 1)
    CFG_VALUE(int, TimeOff, 1)
    CFG_VALUE(int, TimeRec, 1)
    CFG_VALUE(int, CosineValue, 99)
    CFG_VALUE(int, CosineType, 0)

    CFG_FIELDS(int, CapacitorPower, SetCapacitorPower, kCapacitors, 20, 20, 20, 20, 20, 20, 20, 20,
               20, 20, 20, 20, 20, 20)
    CFG_FIELDS(int, CapacitorPowerDecimal, SetCapacitorPowerDecimal, kCapacitors)
    CFG_VALUE(int, CapacitorPowerUnit, 0)
    CFG_VALUE(int, CapacitorVoltage, 4000)
    CFG_VALUE(int, CapacitorVoltageDecimal, 1)
    CFG_VALUE(int, CapacitorVoltageUnit, 0)
    CFG_VALUE(int, CapacitorConnection, 0)
    CFG_VALUE(int, CapacitorCompensation, 0)

    CFG_VALUE(int, DisplayContrast, 50)
    CFG_VALUE(bool, DisplayLcdOff, false)
    CFG_VALUE(int, DisplayBacklight, 0)
    CFG_VALUE(int, DisplayLanguage, 0)

    CFG_VALUE(int, ClockDay, 0)
    CFG_VALUE(int, ClockMonth, 0)
    CFG_VALUE(int, ClockYear, 0)
    CFG_VALUE(int, ClockHour, 0)
    CFG_VALUE(int, ClockMinute, 0)
    CFG_VALUE(int, ClockSecond, 0)

    // In the order of the driver's variables. An alarm whose output is 0 is switched off.
    CFG_FIELDS(int, AlarmHigh, SetAlarmHigh, kLomantAlarms, 50, 450, 15, 5, 15, 15, 0, 60)
    CFG_FIELDS(int, AlarmLow, SetAlarmLow, kLomantAlarms, 10, 100, 0, 0, 0, 0, 0, -60)
    CFG_FIELDS(int, AlarmDelay, SetAlarmDelay, kLomantAlarms, 10, 10, 10, 10, 10, 10, 3600, 10, 10,
               10, 10)
    CFG_FIELDS(int, AlarmOutput, SetAlarmOutput, kLomantAlarms)
    CFG_FIELDS(int, AlarmRelay, SetAlarmRelay, kLomantAlarms, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 1)
  };

  QDDriverDeviceLomant();

  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;

  // What identification has found, of the alarms 0 to 10. Any thread.
  bool HasArmonic() const { return has_harmonics_; }
  int AlarmHigh(int alarm) const { return alarms_.at(alarm).setup[0]; }
  int AlarmLow(int alarm) const { return alarms_.at(alarm).setup[1]; }
  int AlarmOutput(int alarm) const { return alarms_.at(alarm).setup[2]; }
  int AlarmRelay(int alarm) const { return alarms_.at(alarm).setup[3]; }
  // What raised a measured alarm last, also when it has ended: its variable then has no value. NaN
  // when none was seen.
  double LastAlarmReading(int alarm) const { return alarms_.at(alarm).last_reading; }

  // From any thread but the polling one: they wait behind a progress dialog. False when the
  // regulator did not answer, or the user gave up; a record may then be filled in part. After a
  // write all values begin anew, and it is identified again.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);
  // These wait without a dialog. The reset is that of the energies, whatever the argument.
  bool SendDeviceClock();
  bool SendDeviceReset(int);

 protected:
  bool IsSetAtItsKeys() const override { return true; }  // its alarms are
  size_t Offer() const override;
  void LoseValues() override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  void RecordStored() override { AskResets(kLomantExtremes); }

 private:
  struct Alarm {
    std::array<std::atomic<int>, 4> setup{};  // thresholds, output and relay
    std::atomic<double> last_reading{NAN};
  };

  bool ReadModelClass(ModbusStation& station);
  bool ReadAlarmSetup(ModbusStation& station, int alarm);
  void DecodeMeasuredAlarm(const ModbusStation& reply, int at, int alarm);
  void DecodeStepAlarm(const ModbusStation& reply, int at, int alarm);
  void DecodeAlarmDate(const ModbusStation& reply, int at, int alarm);

  std::atomic<bool> has_harmonics_{false};
  int model_class_ = 0;  // the polling thread's
  std::array<Alarm, kLomantAlarms> alarms_;
};
