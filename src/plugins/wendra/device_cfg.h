#pragma once

#include "driversupport/devices/meters/wendra.h"
#include "usrsupport/setup_dialog.h"

// How the regulator is set. It only shows: OK ends as Cancel.
class QDDeviceCfgWendra : public DeviceSetupDialog {
 public:
  enum {
    kPrimaryCurrent = 5020,
    kSecondaryCurrent,
    kFirstStep,
    kCosPhi,
    kDistortion,
    kPhase,
    kDisconnection,
    kConnection,
    kSteps,
    kSequence,
  };

  explicit QDDeviceCfgWendra(const OptionsCall& call);

 private:
  bool ReadConfiguration() override { return regulator_.GetDeviceCfg(cfg_); }
  void AddPages() override;

  ui::Cell AddField(int id, const Words& caption, const QDWString& value);
  ui::Cell AddRatio();
  ui::Cell AddSettings();

  QDDriverDeviceWendra& regulator_;
  QDDriverDeviceWendra::CDeviceCfg cfg_;
};
