#pragma once

#include "driversupport/devices/eskel.h"
#include "usrsupport/alarm_fields.h"
#include "usrsupport/password_fields.h"
#include "usrsupport/setup_dialog.h"

// The analyser's ratios, demand, kind of distortion, password and alarms, and its two resets.
class QDDeviceCfgEskel : public DeviceSetupDialog {
 public:
  enum {
    kPrimaryVoltage = 5022,
    kSecondaryVoltage = 5023,
    kPrimaryCurrent = 5024,
    kPeriod = 5028,
    kWindow = 5030,
    kDemandVariable = 5032,
    kResetDemand = 5033,
    kThd = 5035,  // and "d" behind it
    kResetEnergy = 5038,
  };
  // The id of a field of the first or the second alarm.
  static constexpr int AlarmId(int alarm, AlarmFields::Field field) {
    return 5051 + 6 * alarm + field;
  }

  explicit QDDeviceCfgEskel(const OptionsCall& call);

 private:
  struct Ratios {
    int primary_voltage = 1, secondary_voltage = 1, primary_current = 1;
    bool operator==(const Ratios&) const = default;
  };
  struct SDeviceCfgValues {
    Ratios ratios;
    int demand_code = 0, demand_period = 0;
    bool thd = true;
    int window = QDDriverDeviceEskel::kSliding;  // the driver's, not the instrument's
    bool operator==(const SDeviceCfgValues&) const = default;
  };

  bool ReadConfiguration() override { return analyser_.GetDeviceCfg(cfg_); }
  bool MayOpen() override;
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;
  bool WriteConfiguration() override;
  void KeepInDevice() override { analyser_.SetMaxDemandWindow(edited_.window); }

  AlarmFields MakeAlarm(int alarm);
  ui::Cell AlarmLayout(int alarm) const;
  QDWString ModelText() const;
  bool CanSlide() const;
  void InitRatios();
  void InitMaxDemand();
  void InitAlarm(int alarm);
  int DemandCode() const;
  void OnSelchangeUnit();
  void OnSelchangeAlarm(int id) { alarms_[id == AlarmId(0, {}) ? 0 : 1].OnSelected(); }
  void OnPasswordEnabled() { password_.OnEnabled(); }
  void OnReset(int id);
  bool CheckRatios();
  bool CheckMaxDemand();

  QDDriverDeviceEskel& analyser_;
  QDDriverDeviceEskel::CDeviceCfg cfg_;
  SDeviceCfgValues loaded_, edited_;
  PasswordFields password_;
  std::array<AlarmFields, 2> alarms_;
};
