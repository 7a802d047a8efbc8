#pragma once

#include "deviceconfig/device_dialogs.h"
#include "driversupport/parking/galdor.h"
#include "usrsupport/setup_dialog.h"

// What a Galdor says of itself, and how it counts, as far as its firmware can choose that.
class QDDeviceCfgGaldor : public DeviceSetupDialog {
 public:
  enum { kDirection = 5174, kBothWays = 5175 };

  explicit QDDeviceCfgGaldor(const OptionsCall& call);

  // Without a change it ends as OK too.
  void OnOK() override;

 private:
  bool ReadConfiguration() override { return module_.GetDeviceCfg(read_); }
  void AddPages() override;
  Change IsModified() override;
  bool WriteConfiguration() override;

  QDWString Said(const wchar_t* item) const;
  ui::Cell AddIdentity();
  ui::Cell AddOptions();
  void OnDirection();

  QDDriverDeviceGaldor& module_;
  QDDriverDevice::QDDeviceCfg read_;
  std::map<int, const wchar_t*> options_;  // those that it has: their elements by their boxes
};

// Adds a Galdor, or changes one. Its number is set at the module itself, so the one that is typed
// is the one that is searched.
class QDDlgNewModifyGaldor : public QDDlgChildDeviceCfg {
 public:
  enum { kName = 5600, kDescription = 5602, kStation = 5605 };

  QDDlgNewModifyGaldor(CWnd* parent, XmlNode* device, XmlNode* connection, XmlNode* root);

 private:
  bool IsStationFixed() const override { return false; }
  bool InitializeSearchDevice(XmlNode* probe, int station) override;
};
