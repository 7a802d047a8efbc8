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

  // The user's setting that holds the number of an unlocked instrument, and its usual value.
  struct Unlocked {
    const wchar_t *setting, *number;
  };
  static constexpr Unlocked kFirstDefault{L"DefaultInstrumentPassword", L"7395"};
  static constexpr Unlocked kSecondDefault{L"SecondDefaultInstrumentPassword", L"7359"};

  explicit PasswordFields(FormDialog& dialog, const Unlocked& unlocked = kFirstDefault)
      : dialog_(dialog), unlocked_(unlocked) {}
  void Show(bool enabled, int password);
  void OnEnabled();
  // False after a message.
  bool Check();

  bool IsEnabled() const { return dialog_.IsDlgButtonChecked(kEnabled); }
  // An instrument that is unlocked now gets the default number; one that was not locked keeps its
  // own.
  int Password() const;
  bool IsModified() const { return IsEnabled() != was_enabled_ || Password() != read_; }

 private:
  FormDialog& dialog_;
  const Unlocked unlocked_;
  bool was_enabled_ = false;
  int read_ = 0;
};
