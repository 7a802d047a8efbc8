#include "usrsupport/password_fields.h"

#include "core/ui/password_dialog.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/texts/text_id.h"

using namespace ui;

namespace {

constexpr int kDigits = 4;
constexpr Traits kSecret{.limit = kDigits, .digits = true, .password = true};
enum { kBox = 5011, kPasswordLabel = 5013, kConfirmationLabel = 5015 };
constexpr Control kControls[] = {
    {kBox, kGroupBox, Text(291)},
    {PasswordFields::kEnabled, kCheckBox, Text(297)},
    {kPasswordLabel, kLabel, Text(291)},
    {PasswordFields::kPassword, kEdit, {}, kSecret},
    {kConfirmationLabel, kLabel, Text(582)},
    {PasswordFields::kConfirmation, kEdit, {}, kSecret},
};

int DefaultPassword(const PasswordFields::Unlocked& unlocked) {
  const auto setting = UserSettings().ReadString(unlocked.setting, kDigits);
  return ReadInt(setting.value_or(unlocked.number).c_str());
}

}  // namespace

std::span<const Control> PasswordFields::Controls() { return kControls; }

Cell PasswordFields::Layout() {
  return Box(kBox, {Put(kEnabled), LabelAbove(kPasswordLabel, kPassword),
                    LabelAbove(kConfirmationLabel, kConfirmation)});
}

bool PasswordFields::Ask(CWnd* parent, int password) {
  return CPasswordDlg(parent, password, kDigits, false).DoModal() == IDOK;
}

void PasswordFields::Show(bool enabled, int password) {
  was_enabled_ = enabled;
  read_ = password;
  dialog_.CheckDlgButton(kEnabled, enabled);
  for (const int id : {kPassword, kConfirmation})
    dialog_.SetDlgItemText(id, QDFormat(L"%d", password));
  OnEnabled();
}

void PasswordFields::OnEnabled() {
  // The number that an open instrument happens to hold is nobody's password.
  if (IsEnabled() && !was_enabled_) {
    for (const int id : {kPassword, kConfirmation}) dialog_.SetDlgItemText(id, L"");
  }
  for (const int id : {kPassword, kConfirmation}) dialog_.EnableDlgItem(id, IsEnabled());
}

bool PasswordFields::Check() {
  if (!IsEnabled()) return true;
  const QDWString typed = dialog_.GetDlgItemText(kPassword);
  if (typed.IsEmpty()) return dialog_.Refuse(kPassword, 33061_text);
  return typed == dialog_.GetDlgItemText(kConfirmation) || dialog_.Refuse(kPassword, 584_text);
}

int PasswordFields::Password() const {
  if (IsEnabled()) return ReadInt(dialog_.GetDlgItemText(kPassword));
  return was_enabled_ ? DefaultPassword(unlocked_) : read_;
}
