#pragma once

#include "driversupport/devices/morvath/morvath.h"
#include "usrsupport/driver_page.h"
#include "usrsupport/setup_dialog.h"

// The usual page of a driver, and which contracts are shown.
class CDlgDriverCfgMorvath : public QDDlgDriverDeviceCfg {
 public:
  static constexpr int kContractBoxes[] = {6277, 6279, 6280};

  using QDDlgDriverDeviceCfg::QDDlgDriverDeviceCfg;

 private:
  ui::Cell AddMore() override;
  bool HasChanged() const override;
  void SaveCfg() override;
  uint32_t TickedContracts() const;

  uint32_t stored_contracts_ = 0;
};

// What the meter says of itself and of its transformers. It changes nothing.
class QDDeviceCfgMorvath : public DeviceSetupDialog {
 public:
  // The ratios: primary and secondary voltage, then the currents.
  enum { kName = 5004, kRemark = 5006, kSerialNumber = 5008, kFirmware = 5010, kRatios = 5016 };

  explicit QDDeviceCfgMorvath(const OptionsCall& call);
  bool OnInitDialog() override;

 private:
  bool ReadConfiguration() override { return meter_.GetDeviceCfg(cfg_); }
  void AddPages() override;

  QDDriverDeviceMorvath& meter_;
  QDDriverDeviceMorvath::CDeviceCfg cfg_;
};

// The watts of each contract and tariff. They can be read from the meter; OK gives them to the
// device and its node, never to the meter, and without a change ends as Cancel.
class QDDeviceContractedPowersCfgMorvath : public FormDialog {
 public:
  enum { kRead = 4 };
  // Both count from 0.
  static constexpr int FieldOf(int contract, int period) {
    return 6537 + morvath::kTariffs * contract + period;
  }

  // The call has a node.
  explicit QDDeviceContractedPowersCfgMorvath(const OptionsCall& call);
  int DoModal() override;
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  QDWString Stored(int contract, int period) const;
  QDWString Typed(int contract, int period) const;
  bool HasChanged() const;
  bool IsValid();
  void OnRead();

  QDDriverDeviceMorvath& meter_;
  XmlNode& node_;
};
