#pragma once

#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/model_device.h"

// Single-phase meter with maxima, an energy counter and one output that can be an alarm.
class QDDriverDeviceTamrik : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceTamrik, QDModelDevice)

  // The meter's set-up, as its dialog shows it.
  class CDeviceCfg : public QDCfgRecord {
    CFG_VALUE(int, Model, 0)
    CFG_VALUE(int, Version, 0)
    CFG_VALUE(int, NumSerie, 0)
    CFG_VALUE(int, InputType, 0)
    // The output works as an alarm. Only then do the fields below count.
    CFG_FIELD(bool, IsAlarm, SetAlarm, false)
    CFG_VALUE(int, AlarmCode, 0)
    CFG_VALUE(int, AlarmDelay, 0)
    CFG_VALUE(LONG, AlarmMax, 0)
    CFG_VALUE(LONG, AlarmMin, 0)
  };

  QDDriverDeviceTamrik();

  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;

  // From any thread but the polling one: they wait behind a progress dialog. False when the meter
  // did not answer, or the user gave up; the record may then be filled in part.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);
  // Switches a reset coil on, and waits.
  bool SendDeviceReset(int coil);
};
