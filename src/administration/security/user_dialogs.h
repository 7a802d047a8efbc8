#pragma once

#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"

// A user's name and password. IDOK has written them into `user`, which is empty for a new one.
// `users` holds the others, or is null.
class QDDlgAuthentifiedUserAdd : public CDialog {
 public:
  QDDlgAuthentifiedUserAdd(CWnd* parent, XmlNode* user, const XmlNode* users);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool IsValid();
  bool IsNameTaken(const QDWString& name) const;

  XmlNode* const user_;
  const XmlNode* const users_;
};

// Grants profiles of the node `profiles`, which may be null, to a user or to the access without a
// login; IDOK has appended them to its own.
class QDDlgAuthentifiedUserAddProfile : public CDialog {
 public:
  QDDlgAuthentifiedUserAddProfile(CWnd* parent, XmlNode* user, const XmlNode* profiles,
                                  bool unauthenticated);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void UpdateOkButton();

  XmlNode* const user_;
  const XmlNode* const profiles_;
  const bool unauthenticated_;
};

// Whether a user's name or a password holds only what every browser can send: A-Z, a-z, 0-9.
bool IsLettersAndDigits(const QDWString& text);

// `stored` becomes the protected form of the password. False when it cannot; the user knows.
bool ProtectOrTell(CWnd* parent, const QDWString& password, QDWString& stored);
