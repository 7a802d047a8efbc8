#pragma once

#include <functional>
#include <vector>

#include "discriminator/discriminator_dialog.h"
#include "platform/ui/dialog.h"
#include "platform/ui/item_controls.h"

// The tariffs of the installation, to add, modify, remove, copy and paste. Files change at once;
// however the dialog is closed, IDOK means that one did.
class CDlgSetupDiscriminators : public CDialog {
 public:
  // `renamed` hears of a new name as soon as it is stored.
  explicit CDlgSetupDiscriminators(CWnd* parent,
                                   std::function<void(const TariffRename&)> renamed = {});

  bool OnInitDialog() override;
  void OnOK() override { OnCancel(); }
  void OnCancel() override { EndDialog(changed_ ? IDOK : IDCANCEL); }

 private:
  void InitializeDiscriminatorsList(const QDWString& selected);
  void EnableDisableButtons();
  QDWString SelectedName() const;
  void Edit(const wchar_t* path);
  void OnAdd() { Edit(L""); }
  void OnModify();
  void OnRemove();
  void CopyToClipboard();
  void PasteFromClipboard();
  void OnListMenu(const ui::Notice& notice);
  bool OnListKey(const ui::Notice& notice);

  CListCtrl list_;
  std::vector<QDWString> paths_;  // of the rows
  const std::function<void(const TariffRename&)> renamed_;
  bool changed_ = false;
};
