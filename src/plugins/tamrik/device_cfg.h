#pragma once

#include "driversupport/devices/meters/tamrik.h"
#include "usrsupport/alarm_fields.h"
#include "usrsupport/setup_dialog.h"

// What the meter says of itself, the reset of its energy, and its alarm.
class QDDeviceCfgTamrik : public DeviceSetupDialog {
 public:
  enum { kResetEnergy = 5012, kVariable = 5018, kMaximum = 5019, kMinimum = 5020, kDelay = 5021 };

  explicit QDDeviceCfgTamrik(const OptionsCall& call);

 private:
  bool ReadConfiguration() override { return meter_.GetDeviceCfg(cfg_); }
  void AddPages() override;
  bool IsValid() override { return alarm_.Check(); }
  Change IsModified() override { return alarm_.IsModified() ? kScaleChange : kNoChange; }
  bool WriteConfiguration() override;

  QDWString ModelText() const;
  void OnSelchangeAlarmVariable() { alarm_.OnSelected(); }
  void OnResetEnergy();

  QDDriverDeviceTamrik& meter_;
  QDDriverDeviceTamrik::CDeviceCfg cfg_;
  AlarmFields alarm_;
};
