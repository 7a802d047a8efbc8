#pragma once

#include "events/smtp.h"
#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"

// Who sends the program's mails, and through which server. IDOK has changed the node "SMTP".
class CDlgPreferencesSmtp : public CDialog {
 public:
  // The test mail goes to that port of the server.
  CDlgPreferencesSmtp(CWnd* parent, XmlNode* smtp, int port = kSmtpPort);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  struct SmtpSettings {
    QDWString from, server;
    bool authenticated = false;
    QDWString user, password, confirmation;
    bool operator==(const SmtpSettings&) const = default;
  };

  // Without authentication the user and his password do not count.
  SmtpSettings ReadControls() const;
  bool Validate(const SmtpSettings& settings);
  void OnAuthenticated();
  void OnTestMail();

  XmlNode* const smtp_;
  const int port_;
  SmtpSettings initial_;
};
