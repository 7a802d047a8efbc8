#pragma once

#include "driversupport/devices/analysers/istrel.h"
#include "plugins/common/analyser_setup.h"

// The analyser's ratios, demand, kind of distortion, display, password and alarms, and its two
// resets.
class QDDeviceCfgIstra : public AlarmAnalyserSetupDialog {
 public:
  enum {
    kPhaseNeutral = 5080,  // and phase-phase behind it
    kBacklight = 5083,
  };

  explicit QDDeviceCfgIstra(const OptionsCall& call);

 private:
  struct Display {
    bool phase_phase = false;
    int backlight = 0;
    bool operator==(const Display&) const = default;
  };

  bool ReadConfiguration() override { return analyser_.GetDeviceCfg(cfg_); }
  bool SendRecord() override;
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;

  ui::Cell AddDisplay();
  Display TypedDisplay() const;
  bool CheckFullScale();

  QDDriverDeviceIstrel& analyser_;
  QDDriverDeviceIstrel::CDeviceCfg cfg_;
  Display read_display_;
};
