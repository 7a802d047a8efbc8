#pragma once

#include "driversupport/devices/analysers/eskel.h"
#include "plugins/common/analyser_setup.h"

// The analyser's ratios, demand, kind of distortion, password and alarms, and its two resets.
class QDDeviceCfgEskel : public AlarmAnalyserSetupDialog {
 public:
  explicit QDDeviceCfgEskel(const OptionsCall& call);

 private:
  bool ReadConfiguration() override { return analyser_.GetDeviceCfg(cfg_); }
  bool SendRecord() override { return analyser_.SetDeviceCfg(cfg_); }
  void AddPages() override;
  bool IsValid() override;

  QDWString ModelText() const;
  // Old Vestrins get a warning against the demand of each phase.
  bool ConfirmDemand();

  QDDriverDeviceEskel& analyser_;
  QDDriverDeviceEskel::CDeviceCfg cfg_;
};
