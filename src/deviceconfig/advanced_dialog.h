#pragma once

#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"

// The extra reply time of a connection, and its speed where it has one. OK writes the node at once:
// the dialog that opened this one takes it back if it is cancelled.
class QDDlgConnectionAdvancedCfg : public CDialog {
 public:
  static constexpr const wchar_t* kKeys[] = {L"TimeOut", L"BaudRate"};  // that it writes

  QDDlgConnectionAdvancedCfg(CWnd* parent, XmlNode* node);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  XmlNode* const node_;
  const bool baud_offered_;
  int baud_choice_ = 0;
};
