#pragma once

#include "platform/ui/dialog.h"

// Asks who is at the screen. The name that was entered last stands there already.
class QDDlgAuthentified : public CDialog {
 public:
  // The prompt says what for; it may be empty.
  QDDlgAuthentified(CWnd* parent, const QDWString& prompt);

  // After IDOK.
  const QDWString& Name() const { return name_; }
  const QDWString& Password() const { return password_; }

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  const QDWString prompt_;
  QDWString name_;
  QDWString password_;
};

// From now on the program asks for logins by this dialog, whichever thread needs one. Once the main
// window exists; SetLoginWindow(nullptr) comes before it goes.
void UseLoginDialog();
