#pragma once

#include "usrsupport/form_dialog.h"

// The box of a set-up dialog for the number that locks an instrument. The dialog adds the controls,
// and calls OnEnabled when the check box is clicked.
class PasswordFields {
 public:
  enum { kEnabled = 5012, kPassword = 5014, kConfirmation = 5016 };

  static std::span<const ui::Control> Controls();
  static ui::Cell Layout();
  // Whether the user knows a locked instrument's number.
  static bool Ask(CWnd* parent, int password);

  explicit PasswordFields(CDialog& dialog) : dialog_(dialog) {}
  void Show(bool enabled, int password);
  void OnEnabled();
  // False after a message.
  bool Check();

  bool IsEnabled() const { return dialog_.IsDlgButtonChecked(kEnabled); }
  // An instrument that is unlocked now gets the user's setting "DefaultInstrumentPassword"; one
  // that was not locked keeps its number.
  int Password() const;
  bool IsModified() const { return IsEnabled() != was_enabled_ || Password() != read_; }

 private:
  CDialog& dialog_;
  bool was_enabled_ = false;
  int read_ = 0;
};
