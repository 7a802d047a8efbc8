#pragma once

#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"

// One tariff: a new one, or that of a file. Nothing is written before OK; IDOK means that it was.
class CDlgAddModifyDiscriminator : public CDialog {
 public:
  explicit CDlgAddModifyDiscriminator(CWnd* parent, const wchar_t* path = L"");

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void OnLink(int id);
  int NameFault(const QDWString& name) const;  // the text that says it; 0 for none

  const QDWString path_;
  XmlDocument tariff_;
  bool unreadable_ = false;  // the file is there, and must not be lost
};
