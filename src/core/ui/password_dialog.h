#pragma once

#include "platform/ui/dialog.h"

// Asks for a password until the right one is typed; any result but IDOK means that it was not.
class CPasswordDlg : public CDialog {
 public:
  // Compares numbers, so that "007" is 7, or texts exactly. `new_password` asks to confirm one that
  // has just been changed; a `prompt` of the language tables takes the place of either question.
  CPasswordDlg(CWnd* parent, int password, int max_length, bool new_password, int prompt = -1);
  CPasswordDlg(CWnd* parent, const QDWString& password, int max_length, bool new_password,
               int prompt = -1);

  // What was typed last.
  const QDWString& GetPassword() const { return typed_; }
  bool CheckIntPassword(int value) const { return value == number_; }
  bool CheckStringPassword(const QDWString& text) const { return text == text_; }

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  CPasswordDlg(CWnd* parent, int number, const QDWString& text, bool is_number, int max_length,
               int prompt);

  const int number_;
  const QDWString text_;
  const bool is_number_;
  const int max_length_;
  const int prompt_;
  QDWString typed_;
};
