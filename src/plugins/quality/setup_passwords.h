#pragma once

#include "usrsupport/form_dialog.h"

// The fields for one of an analyser's two passwords. The dialog adds the controls, and calls
// OnEnabled when the check box is clicked.
class AnalyserPasswordFields {
 public:
  struct Use {
    int enabled_box;            // the ids of labels and fields follow it
    int caption, name, prompt;  // texts
    constexpr int Password() const { return enabled_box + 2; }
    constexpr int Confirmation() const { return enabled_box + 4; }
  };
  static const Use kReading, kWriting;

  AnalyserPasswordFields(CDialog& dialog, const Use& use) : dialog_(dialog), use_(use) {}

  // What the analyser holds; before all else.
  void SetStored(const char* password) { stored_ = password; }
  // Whether the user knows it, or there is none.
  bool Ask(CWnd* parent) const;

  std::vector<ui::Control> Controls() const;
  ui::Cell Layout() const;
  void Show();
  void OnEnabled();
  // False after a message.
  bool Check();

  // The default one stands for none.
  std::string Password() const;
  bool IsModified() const { return Password() != stored_; }

 private:
  bool IsEnabled() const { return dialog_.IsDlgButtonChecked(use_.enabled_box); }
  bool IsSet() const;
  void EnableFields();
  Words Complaint() const;

  CDialog& dialog_;
  const Use use_;
  std::string stored_;
};
