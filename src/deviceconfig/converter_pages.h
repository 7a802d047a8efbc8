#pragma once

#include "driversupport/converter_setup.h"
#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"

// Two dialogs that act on a converter itself. Of the node they read the type, for their titles.

// A converter's place on the network. After IDOK the converter has it, with the settings of the
// mode (converter_mode.h), and `record` holds its new address, mask, gateway and port.
class QDDlgConnectionCarvixAddressCfg : public CDialog {
 public:
  QDDlgConnectionCarvixAddressCfg(CWnd* parent, const wchar_t* mode, QDCarvix* converter,
                                  QDCarvix::Cfg* record, XmlNode* node);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool HasPort() const { return mode_ != L"ModbusTCP"; }
  void OnDhcp();
  bool IsValid();
  bool Write(const QDCarvix::Cfg& place) const;

  const QDWString mode_;
  QDCarvix* const converter_;
  QDCarvix::Cfg* const record_;
  const XmlNode* const node_;
};

// Gives an address to a converter that has none, by its MAC address.
class QDDlgConnectionCarvixMACAddressCfg : public CDialog {
 public:
  enum Outcomes { kAnswers = 0, kUndecided = 1, kGoOnWithout = 2 };

  QDDlgConnectionCarvixMACAddressCfg(CWnd* parent, const wchar_t* address, XmlNode* node);

  // After IDOK.
  Outcomes Outcome() const { return outcome_; }
  DWORD Address() const { return address_; }  // at which it answers, in network byte order

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  const XmlNode* const node_;
  DWORD address_;
  Outcomes outcome_ = kUndecided;
};
