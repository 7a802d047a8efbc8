#pragma once

#include <optional>

#include "tools/xml/xml_document.h"
#include "toolsmfc/keeps_changes.h"

// The preferences of the whole program. It edits a copy of the node "Preferences"; IDOK means that
// something has changed, and the caller then saves it and follows the flags. Only the users' file
// does not wait for that: it is saved by its own dialog.
class CDlgPreferences : public KeepsChanges<CDialog> {
 public:
  CDlgPreferences(CWnd* parent, XmlNode* preferences);

  struct Changes {
    bool portChanged = false;
    bool smtpChanged = false;
    bool rssChanged = false;
    bool systemEventsChanged = false;
    bool languageChanged = false;  // the caller stores it with the rest; it takes a restart
    std::wstring language;         // its code
  };
  const Changes& Changed() const { return changes_; }

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void Layout();
  void LoadValues();
  void FillLanguages();
  void FillScreens();
  void EnableControls();
  void OnSecurity();
  void OnMail();

  int Language() const;
  QDWString StartScreen() const;
  bool Validate();
  // Notes what has changed.
  bool HasChanges() const override;
  bool SaveValues();

  XmlNode* const preferences_;
  const XmlDocument stored_;  // a first OK may have failed to store what it wrote into the others
  QDWString initial_password_;
  int initial_language_ = 0;
  mutable Changes changes_;
};

// The password of the edit mode, of the protected form or of the scrambled one of earlier releases.
// Nothing when it was protected elsewhere.
std::optional<QDWString> ReadEditionPassword(const QDWString& stored);
