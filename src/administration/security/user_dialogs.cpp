#include "administration/security/user_dialogs.h"

#include <algorithm>

#include "administration/lists_dialog.h"
#include "platform/ui/message_box.h"
#include "support/protected_password.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/field_checks.h"
#include "toolsmfc/image_button.h"
#include "user/built_in_users.h"

namespace {

using namespace ui;

enum { kName = 5321, kCompleteName = 5323, kDescription = 5325, kPassword = 5328, kAgain = 5330 };
constexpr Traits kPasswordField{.password = true};
constexpr int kLongestPassword = 12;
constexpr Control kOk{IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}};
constexpr Control kCancel{IDCANCEL, kImageButton, Text(312), {.image = 72}};

constexpr Control kUserControls[] = {
    {5320, kLabel, Text(900)},
    {kName, kEdit, {}, {.limit = 20}},
    {5322, kLabel, Text(901)},
    {kCompleteName, kEdit},
    {5324, kLabel, Text(284)},
    {kDescription, kEdit},
    {5327, kLabel, Text(332)},
    {kPassword, kEdit, {}, kPasswordField},
    {5329, kLabel, Text(582)},
    {kAgain, kEdit, {}, kPasswordField},
    kOk,
    kCancel,
};
constexpr Template kUserDialog{{210, 190}, kFixedFrame, kUserControls};

constexpr std::pair<int, const wchar_t*> kPlainFields[] = {
    {kName, L"Name"}, {kCompleteName, L"CompleteName"}, {kDescription, L"Description"}};

enum { kProfiles = 5329, kProfilesBox };
constexpr ListColumn kNameColumn[] = {{Text(355)}};
constexpr Control kPickerControls[] = {
    {kProfilesBox, kGroupBox, Text(879)},
    {kProfiles,
     kList,
     {},
     {.sorted = true, .multiple = true, .columns = kNameColumn, .columnCount = 1}},
    kOk,
    kCancel,
};
constexpr Template kPicker{{230, 190}, kSizingFrame, kPickerControls};

}  // namespace

bool IsLettersAndDigits(const QDWString& text) {
  return std::ranges::all_of(text.View(), [](wchar_t unit) {
    return IsDigitUnit(unit) || (unit >= 'A' && unit <= 'Z') || (unit >= 'a' && unit <= 'z');
  });
}

bool ProtectOrTell(CWnd* parent, const QDWString& password, QDWString& stored) {
  if (ProtectPassword(WideToUtf8(password.View()).c_str(), stored)) return true;
  AfxMessageBox(61703_text, MB_ICONERROR, parent);
  return false;
}

QDDlgAuthentifiedUserAdd::QDDlgAuthentifiedUserAdd(CWnd* parent, XmlNode* user,
                                                   const XmlNode* users)
    : CDialog(kUserDialog, parent), user_(user), users_(users) {}

bool QDDlgAuthentifiedUserAdd::OnInitDialog() {
  SetWindowText(QDLoadString(user_->Value(L"Name").IsEmpty() ? 903_text : 904_text));
  for (const auto& [id, key] : kPlainFields) SetDlgItemText(id, user_->Value(key));
  Arrange(*this, Column{LabelAbove(5320, kName), LabelAbove(5322, kCompleteName),
                        LabelAbove(5324, kDescription), LabelAbove(5327, kPassword),
                        LabelAbove(5329, kAgain), OkCancel()});
  return true;
}

bool QDDlgAuthentifiedUserAdd::IsNameTaken(const QDWString& name) const {
  return name == kSystemUserName || name == UnauthenticatedUserName ||
         std::ranges::any_of(ChildrenAt(users_, L"", L"User"), [&](const XmlNode* other) {
           return other != user_ && other->Value(L"Name") == name;
         });
}

bool QDDlgAuthentifiedUserAdd::IsValid() {
  const QDWString name = GetDlgItemText(kName);
  const QDWString password = GetDlgItemText(kPassword);
  return PassesChecks(*this, {
                                 {!name.IsEmpty(), kName, 905_text},
                                 {IsLettersAndDigits(name), kName, 34745_text},
                                 {!IsNameTaken(name), kName, 906_text},
                                 {password == GetDlgItemText(kAgain), kPassword, 584_text},
                                 {password.GetLength() <= kLongestPassword, kPassword, 64814_text},
                                 {IsLettersAndDigits(password), kPassword, 34746_text},
                             });
}

void QDDlgAuthentifiedUserAdd::OnOK() {
  if (!IsValid()) return;
  const QDWString password = GetDlgItemText(kPassword);
  const bool is_new = user_->Value(L"Name").IsEmpty();
  const bool same = std::ranges::all_of(kPlainFields, [this](const auto& field) {
    return GetDlgItemText(field.first) == user_->Value(field.second);
  });
  if (same && password.IsEmpty()) return OnCancel();
  QDWString stored;
  if (!ProtectOrTell(this, password, stored)) return;
  for (const auto& [id, key] : kPlainFields) user_->SetValue(key, GetDlgItemText(id));
  if (is_new || !password.IsEmpty()) user_->SetValue(L"Password", stored);
  EndDialog(IDOK);
}

QDDlgAuthentifiedUserAddProfile::QDDlgAuthentifiedUserAddProfile(CWnd* parent, XmlNode* user,
                                                                 const XmlNode* profiles,
                                                                 bool unauthenticated)
    : CDialog(kPicker, parent),
      user_(user),
      profiles_(profiles),
      unauthenticated_(unauthenticated) {
  OnItem(kProfiles, &QDDlgAuthentifiedUserAddProfile::UpdateOkButton);
}

bool QDDlgAuthentifiedUserAddProfile::OnInitDialog() {
  const QDWString whose = unauthenticated_ ? QDLoadString(910) : user_->Value(L"Name", L"?");
  SetWindowText(QDFormat(QDLoadString(908), whose.Text()));
  CListCtrl& list = Item<CListCtrl>(kProfiles);
  list.SetImageList(Pictures({188}));
  for (const XmlNode* profile : ChildrenAt(profiles_, L"", L"Profile")) {
    const QDWString name = profile->Value(L"Name");
    if (!name.IsEmpty() && !user_->NodeV(L"Profiles/Profile?Name=%s?", name.Text())) {
      AddRow(list, profile, 0, {name});
    }
  }
  UpdateOkButton();
  Arrange(*this, Column{Box(kProfilesBox, {Put(kProfiles)}), OkCancel()});
  return true;
}

void QDDlgAuthentifiedUserAddProfile::UpdateOkButton() {
  EnableDlgItem(IDOK, Item<CListCtrl>(kProfiles).GetSelectedCount() > 0);
}

void QDDlgAuthentifiedUserAddProfile::OnOK() {
  for (const XmlNode* profile : SelectedNodes(Item<CListCtrl>(kProfiles))) {
    NodeOrNew(*user_, L"Profiles").NewChild(L"Profile")->SetValue(L"Name", profile->Value(L"Name"));
  }
  EndDialog(IDOK);
}
