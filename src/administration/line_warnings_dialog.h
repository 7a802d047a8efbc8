#pragma once

#include "platform/ui/dialog.h"
#include "system/setup_comm_system.h"

// What a check of the lines has found. IDOK asks for another check.
class QDDlgSetupCommSystemWarnings : public CDialog {
 public:
  QDDlgSetupCommSystemWarnings(CWnd* parent, const QDSetupCommSystem* checker);

  // After a double click, which cancels the dialog: the id of the device that the user wants to be
  // led to. Else empty.
  const QDWString& ChosenDevice() const { return chosen_; }

  bool OnInitDialog() override;

 private:
  void UpdateList();
  void Layout();
  void OnColumnclickList(const ui::Notice& notice);
  void OnChoose(const ui::Notice& notice);

  const QDSetupCommSystem* const checker_;
  bool sort_descending_ = false;
  int sort_column_ = 0;
  QDWString chosen_;
};
