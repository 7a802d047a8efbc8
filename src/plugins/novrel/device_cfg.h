#pragma once

#include "driversupport/devices/analysers/novrel.h"
#include "plugins/common/analyser_setup.h"

// The analyser's demand and kind of distortion, and its two resets.
class QDDeviceCfgNovrel : public AnalyserSetupDialog {
 public:
  explicit QDDeviceCfgNovrel(const OptionsCall& call);

 private:
  bool ReadConfiguration() override { return analyser_.GetDeviceCfg(cfg_); }
  bool SendRecord() override { return analyser_.SetDeviceCfg(cfg_); }
  void AddPages() override;
  bool IsValid() override;

  QDDriverDeviceNovrel& analyser_;
  QDDriverDeviceNovrel::CDeviceCfg cfg_;
};
