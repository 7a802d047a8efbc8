#pragma once

#include "driversupport/devices/common/cfg_record.h"
#include "platform/system/types.h"

// What the set-up records of analysers are made of.

// The ratios of an instrument that measures behind transformers.
class TransformerCfg : public QDCfgRecord {
 public:
  CFG_VALUE(LONG, PrimaryVoltage, 1)
  CFG_VALUE(int, SecondaryVoltage, 1)
  CFG_VALUE(int, PrimaryCurrent, 5)
};

// The number that locks an instrument's keys.
class PasswordCfg {
 public:
  int Password() const { return password_; }
  bool HasPassword() const { return enabled_ == 1; }
  void SetPassword(int password, int enabled) {
    password_ = password;
    enabled_ = enabled;
  }

 private:
  int password_ = 0;
  int enabled_ = 0;
};

// Two alarms, each of which watches the variable of a code and drives an output. The fields of an
// alarm that the instrument lacks are neither read nor written.
class AlarmsCfg {
 public:
  static constexpr int kAlarms = 2;

  CFG_FIELDS(bool, IsAlarm, SetAlarm, kAlarms)
  CFG_FIELDS(int, AlarmCode, SetAlarmCode, kAlarms)
  CFG_FIELDS(int, AlarmDelay, SetAlarmDelay, kAlarms)
  CFG_FIELDS(LONG, AlarmMax, SetAlarmMax, kAlarms)
  CFG_FIELDS(LONG, AlarmMin, SetAlarmMin, kAlarms)
};
