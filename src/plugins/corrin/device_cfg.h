#pragma once

#include "driversupport/devices/analysers/corrin.h"
#include "plugins/common/setup_boxes.h"
#include "usrsupport/setup_dialog.h"

// The analyser's ratios, its kind of distortion, and the two alarms of its card.
class QDDeviceCfgCorrin : public DeviceSetupDialog {
 public:
  // The fields of the voltage's alarm; those of the current's follow them.
  enum { kMaximum = 5070, kDelay = 5072 };

  explicit QDDeviceCfgCorrin(const OptionsCall& call);

 private:
  struct Alarm {
    LONG maximum = 0;  // in tenths of a per cent
    int delay = 0;
    bool operator==(const Alarm&) const = default;
  };
  struct Values {
    RatioFields::Ratios ratios;
    bool thd = true;
    std::array<Alarm, 2> alarms = {};
    bool operator==(const Values&) const = default;
  };

  bool ReadConfiguration() override { return analyser_.GetDeviceCfg(cfg_); }
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;
  bool WriteConfiguration() override;

  ui::Cell AddAlarms();
  ui::Cell ShowAlarm(int alarm);
  bool ValidateAlarm(int alarm);

  QDDriverDeviceCorrin& analyser_;
  QDDriverDeviceCorrin::CDeviceCfg cfg_;
  Values loaded_, edited_;
};
