#include "administration/security/security_tabs.h"

#include <map>

#include "administration/security/profile_dialog.h"
#include "administration/security/user_dialogs.h"
#include "support/meridane_setup.h"
#include "support/protected_password.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/image_button.h"
#include "user/built_in_users.h"

namespace {

using namespace ui;

template <size_t N>
constexpr Traits Rows(const ListColumn (&columns)[N], bool sorted = true) {
  return {.sorted = sorted, .multiple = true, .columns = columns, .columnCount = N};
}

constexpr SIZE kPageSize{540, 220};
constexpr ListColumn kNameColumn[] = {{Text(355)}};
constexpr int kProfilePicture = 188;

enum { kProfilesBox = 5280, kRightsBox = 5285, kRights };
constexpr ListButtons kProfileButtons{5281, 5282, 5283, 5284};
constexpr ListColumn kRightColumns[] = {{Text(355)}, {Text(32104)}};
constexpr Control kProfileControls[] = {
    {kProfilesBox, kGroupBox, Text(879)},
    {kProfileButtons.list, kList, {}, Rows(kNameColumn)},
    {kProfileButtons.add, kImageButton, Text(64401), {.image = 121}},
    {kProfileButtons.modify, kImageButton, Text(882), {.image = 125}},
    {kProfileButtons.remove, kImageButton, Text(64402), {.image = 123}},
    {kRightsBox, kGroupBox},
    {kRights, kList, {}, Rows(kRightColumns)},
};
constexpr Template kProfilePage{kPageSize, kChildPage, kProfileControls};

// In the list of a profile's rights these have other words than in its dialog.
constexpr std::pair<const wchar_t*, int> kListedRights[] = {{L"Actived", 32862_text},
                                                            {L"Notified", 32868_text},
                                                            {L"Logger", 32863_text},
                                                            {L"SystemEvents", 34250_text}};

QDWString ListedName(int kind, const Guarded& thing) {
  for (const auto& [id, text] : kListedRights) {
    if ((kind == kEventRight || kind == kSpecialRight) && thing.id == id) return QDLoadString(text);
  }
  return thing.name;
}

QDWString RightText(const RightKind& kind, const Guarded& thing) {
  const QDWString verb = QDLoadString(kind.verb);
  const QDWString noun = kind.noun ? QDLoadString(kind.noun) : TypeName(thing);
  return noun.IsEmpty() ? verb : QDFormat(L"%s (%s)", verb.Text(), noun.Text());
}

enum { kUsersBox = 5300, kGrantsBox = 5305 };
constexpr ListButtons kUserButtons{5301, 5302, 5303, 5304};
constexpr ListButtons kGrantButtons{5306, 5307, 0, 5308};
constexpr ListColumn kUserColumns[] = {{Text(900)}, {Text(901)}, {Text(284)}};
constexpr Control kUserControls[] = {
    {kUsersBox, kGroupBox, Text(880)},
    {kUserButtons.list, kList, {}, Rows(kUserColumns)},
    {kUserButtons.add, kImageButton, Text(886), {.image = 127}},
    {kUserButtons.modify, kImageButton, Text(887), {.image = 126}},
    {kUserButtons.remove, kImageButton, Text(888), {.image = 128}},
    {kGrantsBox, kGroupBox},
    {kGrantButtons.list, kList, {}, Rows(kNameColumn)},
    {kGrantButtons.add, kImageButton, Text(881), {.image = 121}},
    {kGrantButtons.remove, kImageButton, Text(883), {.image = 123}},
};
constexpr Template kUserPage{kPageSize, kChildPage, kUserControls};

enum { kEnabled = 5350, kAnonymousBox = 5354, kMeaning };
constexpr ListButtons kAnonymousButtons{5351, 5352, 0, 5353};
constexpr Control kAnonymousControls[] = {
    {kEnabled, kCheckBox, Text(890)},
    {kMeaning, kLabel, Text(64351)},
    {kAnonymousBox, kGroupBox, Text(879)},
    {kAnonymousButtons.list, kList, {}, Rows(kNameColumn, false)},
    {kAnonymousButtons.add, kImageButton, Text(881), {.image = 121}},
    {kAnonymousButtons.remove, kImageButton, Text(883), {.image = 123}},
};
constexpr Template kAnonymousPage{kPageSize, kChildPage, kAnonymousControls};

// The title of a box that tells of the selected element.
QDWString TitleFor(const XmlNode* element, int with_name, int without) {
  return element ? QDFormat(QDLoadString(with_name), element->Value(L"Name", L"?").Text())
                 : QDLoadString(without);
}

}  // namespace

QDDlgAuthentifiedProfileTab::QDDlgAuthentifiedProfileTab(CWnd* parent, XmlDocument* security,
                                                         const GuardedThings& things)
    : QDAuthentifiedListTab(
          kProfilePage, parent, security,
          {kProfileButtons, kProfilesPath, L"Profile", L"authentifiedProfileClipboard", 896_text}),
      things_(things) {}

bool QDDlgAuthentifiedProfileTab::OnInitDialog() {
  // Those of the types of device, then one for each kind of right.
  CImageList pictures = DevicePictures();
  for (int kind = 0; kind < kRightKinds; ++kind) {
    const int picture = KindOfRight(kind).picture;
    if (!picture || pictures.Add(CBitmap::Load(picture)) < 0) pictures.AddEmpty();
  }
  List(kRights).SetImageList(pictures);
  List(kProfileButtons.list).SetImageList(Pictures({kProfilePicture}));
  Arrange(*this, Row{ListInBox(kProfilesBox, kProfileButtons), Box(kRightsBox, {Put(kRights)})});
  Fill();
  return false;
}

void QDDlgAuthentifiedProfileTab::AddRowOf(const XmlNode& profile) {
  AddRow(List(kProfileButtons.list), &profile, 0, {profile.Value(L"Name")});
}

void QDDlgAuthentifiedProfileTab::ShowSelected() {
  const XmlNode* profile = Selected();
  List(kRights).DeleteAllItems();
  SetDlgItemText(kRightsBox, TitleFor(profile, 32103_text, 32102_text));
  for (int kind = 0; profile && kind < kRightKinds; ++kind) FillRights(*profile, kind);
}

void QDDlgAuthentifiedProfileTab::FillRights(const XmlNode& profile, int kind) {
  const RightKind& right = KindOfRight(kind);
  std::map<QDWString, const XmlNode*> granted;
  for (const XmlNode* resource : ChildrenAt(&profile, L"Resources", L"Resource")) {
    if (resource->Value(L"Type") == right.type) granted.emplace(resource->Value(L"Id"), resource);
  }
  if (granted.empty()) return;
  for (const Guarded& thing : right.list(things_)) {
    const auto resource = granted.find(thing.id);
    if (resource == granted.end() || thing.id.IsEmpty()) continue;
    const int image =
        right.picture ? kDriverTypes + kind : QDMeridaneSetup::DriverIndex(thing.type);
    AddRow(List(kRights), resource->second, image,
           {ListedName(kind, thing), RightText(right, thing)});
  }
}

void QDDlgAuthentifiedProfileTab::ForEachGrant(const QDWString& name,
                                               const std::function<void(XmlNode&, XmlNode*)>& use) {
  std::vector<XmlNode*> users = ChildrenAt(&Root(), kUsersPath, L"User");
  users.push_back(Root().Node(kAnonymousPath));
  for (XmlNode* user : users) {
    for (XmlNode* grant : ChildrenAt(user, L"Profiles", L"Profile")) {
      if (grant->Value(L"Name") == name) use(*user->Node(L"Profiles"), grant);
    }
  }
}

bool QDDlgAuthentifiedProfileTab::Edit(XmlNode& profile) {
  const QDWString old_name = profile.Value(L"Name");
  QDDlgAuthentifiedProfileSetup dialog(this, &profile, Root().Node(kProfilesPath), things_);
  if (dialog.DoModal() != IDOK) return false;
  if (old_name.IsEmpty()) return true;
  ForEachGrant(old_name,
               [&](XmlNode&, XmlNode* grant) { grant->SetValue(L"Name", profile.Value(L"Name")); });
  return true;
}

void QDDlgAuthentifiedProfileTab::BeforeRemoval(const XmlNode& profile) {
  ForEachGrant(profile.Value(L"Name"),
               [](XmlNode& grants, XmlNode* grant) { grants.RemoveChild(grant); });
}

QDDlgAuthentifiedUserTab::QDDlgAuthentifiedUserTab(CWnd* parent, XmlDocument* security)
    : QDAuthentifiedListTab(
          kUserPage, parent, security,
          {kUserButtons, kUsersPath, L"User", L"authentifiedUserClipboard", 907_text}) {
  BindKeys(kGrantButtons);
  OnClick(kGrantButtons.add, &QDDlgAuthentifiedUserTab::OnGrant);
  OnClick(kGrantButtons.remove, &QDDlgAuthentifiedUserTab::OnWithdraw);
  OnItem(kGrantButtons.list, &QDDlgAuthentifiedUserTab::UpdateButtons);
}

bool QDDlgAuthentifiedUserTab::OnInitDialog() {
  List(kUserButtons.list).SetImageList(Pictures({130}));
  List(kGrantButtons.list).SetImageList(Pictures({kProfilePicture}));
  Arrange(*this,
          Row{Sized(58, ListInBox(kUsersBox, kUserButtons)), ListInBox(kGrantsBox, kGrantButtons)});
  Fill();
  return false;
}

void QDDlgAuthentifiedUserTab::AddRowOf(const XmlNode& user) {
  AddRow(List(kUserButtons.list), &user, 0,
         {user.Value(L"Name"), user.Value(L"CompleteName"), user.Value(L"Description")});
}

void QDDlgAuthentifiedUserTab::FillUserProfiles() {
  ListProfilesOf(Selected(), List(kGrantButtons.list));
  SetDlgItemText(kGrantsBox, TitleFor(Selected(), 902_text, 879_text));
  UpdateButtons();
}

void QDDlgAuthentifiedUserTab::UpdateButtons() {
  EnableButtons(kGrantButtons, Selected() != nullptr);
}

bool QDDlgAuthentifiedUserTab::Edit(XmlNode& user) {
  return QDDlgAuthentifiedUserAdd(this, &user, Root().Node(kUsersPath)).DoModal() == IDOK;
}

// Older files hold passwords as they are typed, and every program can read the clipboard.
bool QDDlgAuthentifiedUserTab::PrepareCopy(XmlNode& user) {
  const QDWString password = user.Value(L"Password");
  if (password.IsEmpty() || IsProtectedPassword(password)) return true;
  QDWString stored;
  if (!ProtectOrTell(this, password, stored)) return false;
  user.SetValue(L"Password", stored);
  return true;
}

bool QDDlgAuthentifiedUserTab::IsReserved(const QDWString& name) const {
  return CompareNoCase(name, kSystemUserName) == 0 ||
         CompareNoCase(name, UnauthenticatedUserName) == 0;
}

void QDDlgAuthentifiedUserTab::OnGrant() {
  if (GrantProfiles(*Selected(), false)) FillUserProfiles();
}

void QDDlgAuthentifiedUserTab::OnWithdraw() {
  XmlNode& user = *Selected();
  if (WithdrawProfiles(user, user.Value(L"Name"), List(kGrantButtons.list))) FillUserProfiles();
}

QDDlgAuthentifiedAnonymousTab::QDDlgAuthentifiedAnonymousTab(CWnd* parent, XmlDocument* security)
    : QDDlgAuthentifiedTab(kAnonymousPage, parent, security) {
  using Self = QDDlgAuthentifiedAnonymousTab;
  BindKeys(kAnonymousButtons);
  OnClick(kEnabled, &Self::OnEnabled);
  OnItem(kAnonymousButtons.list, &Self::OnEnabled);
  OnClick(kAnonymousButtons.add, &Self::OnGrant);
  OnClick(kAnonymousButtons.remove, &Self::OnWithdraw);
}

bool QDDlgAuthentifiedAnonymousTab::OnInitDialog() {
  List(kAnonymousButtons.list).SetImageList(Pictures({kProfilePicture}));
  Arrange(*this, Column{Put(kEnabled), Put(kMeaning), ListInBox(kAnonymousBox, kAnonymousButtons)});
  OnShown();
  return false;
}

void QDDlgAuthentifiedAnonymousTab::OnShown() {
  CheckDlgButton(kEnabled, IsTrue(Anonymous(), L"Enabled"));
  ListProfilesOf(&Anonymous(), List(kAnonymousButtons.list), true);
  OnEnabled();
}

void QDDlgAuthentifiedAnonymousTab::OnEnabled() {
  const bool enabled = IsDlgButtonChecked(kEnabled);
  const wchar_t* word = TrueOrFalse(enabled);
  if (Anonymous().Value(L"Enabled") != word) {
    Anonymous().SetValue(L"Enabled", word);
    MarkChanged();
  }
  EnableDlgItem(kAnonymousBox, enabled);
  EnableDlgItem(kAnonymousButtons.list, enabled);
  EnableButtons(kAnonymousButtons, enabled);
}

void QDDlgAuthentifiedAnonymousTab::OnGrant() {
  if (GrantProfiles(Anonymous(), true)) OnShown();
}

void QDDlgAuthentifiedAnonymousTab::OnWithdraw() {
  if (WithdrawProfiles(Anonymous(), QDLoadString(910), List(kAnonymousButtons.list))) OnShown();
}
