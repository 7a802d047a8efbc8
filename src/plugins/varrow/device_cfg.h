#pragma once

#include "driversupport/devices/meters/varrow.h"
#include "usrsupport/setup_dialog.h"

// The meter's model, and what it does not tell: its unit, and where its display has the point. All
// of it is kept in the device's node; nothing is sent.
class QDDeviceCfgVarrow : public DeviceSetupDialog {
 public:
  // Decimals are radio buttons, from 0 on.
  enum { kUnit = 5012, kMeasureDecimals = 5015, kVoltageDecimals = 5021, kCurrentDecimals = 5025 };

  explicit QDDeviceCfgVarrow(const OptionsCall& call);

 private:
  using Cfg = QDDriverDeviceVarrow::CDeviceCfg;

  bool ReadConfiguration() override { return meter_.GetDeviceCfg(cfg_); }
  void AddPages() override;
  Change IsModified() override;
  void KeepInDevice() override;

  Group AddUnit();
  Group AddDecimals(int title, int first_id, int most, int chosen);
  // The record with what the user has entered.
  Cfg Edited() const;

  QDDriverDeviceVarrow& meter_;
  Cfg cfg_;
};
