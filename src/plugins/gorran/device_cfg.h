#pragma once

#include "driversupport/devices/analysers/gorran.h"
#include "plugins/common/analyser_setup.h"

// The analyser's ratios, demand, kind of distortion, password and alarm, and its two resets.
class QDDeviceCfgGorran : public AlarmAnalyserSetupDialog {
 public:
  explicit QDDeviceCfgGorran(const OptionsCall& call);

 private:
  bool ReadConfiguration() override { return analyser_.GetDeviceCfg(cfg_); }
  bool SendRecord() override { return analyser_.SetDeviceCfg(cfg_); }
  void AddPages() override;
  bool IsValid() override;

  QDDriverDeviceGorran& analyser_;
  QDDriverDeviceGorran::CDeviceCfg cfg_;
};
