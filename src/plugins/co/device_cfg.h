#pragma once

#include "driversupport/devices/protection/co.h"
#include "driversupport/devices/protection/co_tables.h"
#include "usrsupport/setup_dialog.h"

// What the controller says of itself and of its sensors, its mode and its three levels.
class QDDeviceCfgCO : public DeviceSetupDialog {
 public:
  enum {
    kAnalogueSensors = 5018,
    kConventionalSensors = 5020,
    kMode = 5022,
    kAlarmLevel = 5024,
    kExt2Level = 5028,
    kExt1Level = 5030,
  };

  explicit QDDeviceCfgCO(const OptionsCall& call);

 private:
  bool ReadConfiguration() override { return controller_.GetDeviceCfg(cfg_); }
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override { return edited_ != read_ ? kInstrumentChange : kNoChange; }
  bool WriteConfiguration() override;

  QDWString Told(const wchar_t* element, const wchar_t* otherwise) const;
  ui::Cell AddFact(int caption, int id, const wchar_t* element);
  ui::Cell AddSettings();

  QDDriverDeviceCO& controller_;
  QDDriverDeviceCO::QDDeviceCfg cfg_;
  co::SettingValues read_ = {}, edited_ = {};
  // So the controller may have it, though the user has gone back since.
  std::array<bool, co::kSettingCount> was_sent_ = {};
};
