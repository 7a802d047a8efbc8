#pragma once

#include "deviceconfig/device_dialogs.h"
#include "usrsupport/form_dialog.h"

// Over Modbus/TCP a Bosk or a Dunmar cannot be asked what it is: the user tells it. OK writes
// "Model", "Card" (a Bosk's), "MDVar" and "Scale" into the device's node.
class CDlgModbusTCPCfgBosk : public FormDialog {
 public:
  CDlgModbusTCPCfgBosk(CWnd* parent, XmlNode& device);

  bool OnInitDialog() override;
  void OnOK() override;
  // The id of the button that stores this value; 0 when there is none.
  int ButtonOf(std::wstring_view value) const;

 private:
  struct Setting {
    const wchar_t* key;
    int title;
    std::vector<std::wstring_view> values;
    int usual = 0;
    int lines = 0;
    std::vector<Words> captions = {};  // none: the values
    int first = 0;                     // of its buttons
  };

  int Stored(const Setting& setting) const;
  Group AddSetting(Setting& setting);

  XmlNode& device_;
  std::vector<Setting> settings_;
};

// The dialog that adds or changes a Bosk or a Dunmar below a connection.
class QDDlgChildDeviceBoskCfg : public QDDlgChildDeviceCfg {
 public:
  using QDDlgChildDeviceCfg::QDDlgChildDeviceCfg;
  bool GetModbusTCPCfg(XmlNode* device) override;
  bool AsksForSettings() const override { return true; }
};
