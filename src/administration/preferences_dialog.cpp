#include "administration/preferences_dialog.h"

#include <algorithm>

#include "administration/security/security_dialog.h"
#include "administration/security/user_dialogs.h"
#include "administration/smtp_dialog.h"
#include "platform/system/text/locale.h"
#include "support/meridane_setup.h"
#include "support/protected_password.h"
#include "systemevents/system_events_server.h"
#include "tools/format.h"
#include "tools/stored_password.h"
#include "tools/texts/language_list.h"
#include "tools/texts/languages.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/field_checks.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum {
  kLanguage = 5201,
  kPortLabel = 5204,
  kPort,
  kSecurityBox,
  kAuthentication,
  kSecurity,
  kPasswordBox,
  kPasswordActive,
  kPassword = 5212,
  kConfirmation = 5214,
  kStartScreen,
  kViewersBox = 5217,
  kViewerMenu,
  kMail,
  kGeneralBox,
  kSystemEvents,
  kFeedBox,
  kFeedActive,
  kFeedAddress = 5225,
  kFeedItems = 5227,
};
constexpr Traits kPasswordField{.limit = 8, .password = true};

constexpr Control kControls[] = {
    {kGeneralBox, kGroupBox, Text(825)},
    {5200, kLabel, Text(586)},
    {kLanguage, kComboBox, {}, {.sorted = true}},
    {kPortLabel, kLabel},
    {kPort, kEdit, {}, {.limit = 5, .digits = true}},
    {kSystemEvents, kCheckBox, Text(34249)},
    {kMail, kImageButton, Text(34142), {.image = 1002}},
    {kPasswordBox, kGroupBox, Text(794)},
    {kPasswordActive, kCheckBox, Text(588)},
    {5211, kLabel, Text(332)},
    {kPassword, kEdit, {}, kPasswordField},
    {5213, kLabel, Text(582)},
    {kConfirmation, kEdit, {}, kPasswordField},
    {kSecurityBox, kGroupBox, Text(32338)},
    {kAuthentication, kCheckBox, Text(876)},
    {kSecurity, kImageButton, Text(877), {.image = 119}},
    {kFeedBox, kGroupBox, Text(34442)},
    {kFeedActive, kCheckBox, Text(34443)},
    {5224, kLabel, Text(34444)},
    {kFeedAddress, kEdit, {}, {.limit = 128}},
    {5226, kLabel, Text(34445)},
    {kFeedItems, kEdit, {}, {.limit = 2, .digits = true}},
    {kViewersBox, kGroupBox, Text(33844)},
    {kViewerMenu, kCheckBox, Text(33843)},
    {5216, kLabel, Text(824)},
    {kStartScreen, kComboBox},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{525, 200}, kFixedFrame, kControls, Text(585)};

// The check boxes, and what they enable.
struct Switch {
  int id;
  const wchar_t* key;
  const wchar_t* fallback;
  int enables[2];
};
constexpr Switch kSwitches[] = {
    {kViewerMenu, L"Client/ActiveMenu", L"T", {}},
    {kAuthentication, L"Authentication", L"F", {kSecurity}},
    {kSystemEvents, L"SaveSystemEvents", L"F", {}},
    {kPasswordActive, L"EditionPassword/Active", L"F", {kPassword, kConfirmation}},
    {kFeedActive, L"RSS/active", L"F", {kFeedAddress, kFeedItems}},
};
constexpr wchar_t kPasswordKey[] = L"EditionPassword/Password";

bool IsOn(const XmlNode& preferences, int id) {
  const Switch& box = *std::ranges::find(kSwitches, id, &Switch::id);
  return preferences.Value(box.key, box.fallback) == L"T";
}

QDWString Port(const XmlNode& preferences) { return preferences.Value(L"HTTP/Port", L"80"); }

QDWString FeedAddress(const XmlNode& preferences) {
  return preferences.Value(L"RSS/url", L"127.0.0.1");
}

int FeedItems(const XmlNode& preferences) {
  return ReadInt(preferences.Value(L"RSS/items", L"10"));
}

int StoredLanguage() {
  constexpr int kPrimaryLanguage = 0x3FF;
  const std::wstring code = UserSettings().ReadString(L"Language", 19).value_or(L"");
  const int id = Win32LanguageCodeToLanguageId(WideToUtf8(code).c_str());
  return id >= 0 ? id : GetSystemDefaultLangID() & kPrimaryLanguage;
}

}  // namespace

std::optional<QDWString> ReadEditionPassword(const QDWString& stored) {
  if (!IsProtectedPassword(stored)) {
    QDWString password = stored;
    DecodePassword(password);
    return password;
  }
  QDString password;
  if (!UnprotectPassword(stored, password)) return std::nullopt;
  return QDWString(Utf8ToWide(password.View()));
}

CDlgPreferences::CDlgPreferences(CWnd* parent, XmlNode* preferences)
    : KeepsChanges(kDialog, parent), preferences_(preferences), stored_(*preferences) {
  for (const Switch& box : kSwitches) OnClick(box.id, &CDlgPreferences::EnableControls);
  OnClick(kSecurity, &CDlgPreferences::OnSecurity);
  OnClick(kMail, &CDlgPreferences::OnMail);
}

bool CDlgPreferences::OnInitDialog() {
  SetDlgItemText(kPortLabel,
                 QDFormat(L"%s - %s", QDLoadString(587).Text(), QDLoadString(370).Text()));
  Layout();
  LoadValues();
  return true;
}

void CDlgPreferences::Layout() {
  const Cell general = Box(kGeneralBox, {LabelAbove(5200, kLanguage), LabelAbove(kPortLabel, kPort),
                                         kMediumGap, Put(kSystemEvents), kMediumGap, Put(kMail)});
  const Cell password = Box(kPasswordBox, {Put(kPasswordActive), LabelAbove(5211, kPassword),
                                           LabelAbove(5213, kConfirmation)});
  const Cell security = Box(kSecurityBox, {Put(kAuthentication), Put(kSecurity)});
  const Cell feed = Box(
      kFeedBox, {Put(kFeedActive), LabelAbove(5224, kFeedAddress), LabelAbove(5226, kFeedItems)});
  const Cell viewers = Box(kViewersBox, {Put(kViewerMenu), LabelAbove(5216, kStartScreen)});
  Arrange(*this, Column{Row{general, Column{password, Sized(100, security)}, Column{feed, viewers}},
                        OkCancel()});
}

void CDlgPreferences::LoadValues() {
  SetDlgItemText(kPort, Port(*preferences_));
  for (const Switch& box : kSwitches) CheckDlgButton(box.id, IsOn(*preferences_, box.id));
  initial_password_ = ReadEditionPassword(preferences_->Value(kPasswordKey)).value_or(L"");
  for (const int id : {kPassword, kConfirmation}) SetDlgItemText(id, initial_password_);
  SetDlgItemText(kFeedAddress, FeedAddress(*preferences_));
  SetDlgItemText(kFeedItems, QDFormat(L"%d", FeedItems(*preferences_)));
  EnableControls();
  FillLanguages();
  FillScreens();
}

void CDlgPreferences::FillLanguages() {
  constexpr int kEnglish = 9;
  CComboBox& box = Item<CComboBox>(kLanguage);
  for (const LanguageEntry& language : InstalledLanguages()) {
    box.AddString(AnsiToWide(language.name).c_str(), language.id);
  }
  const int stored = box.FindItemData(StoredLanguage());
  box.SetCurSel(stored >= 0 ? stored : std::max(box.FindItemData(kEnglish), 0));
  initial_language_ = Language();
}

void CDlgPreferences::FillScreens() {
  std::vector<Guarded> screens = KindOfRight(kScreenRight).list({});
  std::ranges::sort(screens, [](const Guarded& a, const Guarded& b) {
    return CompareNoCase(a.name, b.name) < 0;
  });
  CComboBox& box = Item<CComboBox>(kStartScreen);
  for (const Guarded& screen : screens) box.AddString(screen.name);
  const QDWString stored = preferences_->Value(L"StartScreen");
  const int found = stored.IsEmpty() ? -1 : box.FindStringExact(stored);
  box.InsertString(0, QDLoadString(358));
  box.SetCurSel(found + 1);
}

void CDlgPreferences::EnableControls() {
  for (const Switch& box : kSwitches) {
    for (const int id : box.enables) {
      if (id) EnableDlgItem(id, IsDlgButtonChecked(box.id));
    }
  }
}

void CDlgPreferences::OnSecurity() {
  if (EditSecurity(this)) QDSystemEventsServer::instance->saveSystemEvent(kUsersChanged);
}

void CDlgPreferences::OnMail() {
  XmlNode& smtp = NodeOrNew(*preferences_, L"SMTP");
  changes_.smtpChanged |= CDlgPreferencesSmtp(this, &smtp).DoModal() == IDOK;
}

// 0 while the list is empty.
int CDlgPreferences::Language() const {
  const CComboBox& box = Item<CComboBox>(kLanguage);
  return box.GetCurSel() < 0 ? 0 : static_cast<int>(box.GetItemData(box.GetCurSel()));
}

QDWString CDlgPreferences::StartScreen() const {
  const CComboBox& box = Item<CComboBox>(kStartScreen);
  return box.GetCurSel() > 0 ? box.GetLBText(box.GetCurSel()) : QDWString();
}

bool CDlgPreferences::Validate() {
  const int port = ReadInt(GetDlgItemText(kPort));
  const int items = ReadInt(GetDlgItemText(kFeedItems));
  const QDWString password = GetDlgItemText(kPassword);
  const QDWString confirmation = GetDlgItemText(kConfirmation);
  const bool no_feed = !IsDlgButtonChecked(kFeedActive);
  const bool no_password = !IsDlgButtonChecked(kPasswordActive);
  return PassesChecks(
      *this, {
                 {!GetDlgItemText(kPort).IsEmpty(), kPort, 589_text},
                 {port == 80 || (port > 1024 && port <= 65535), kPort, 32398_text},
                 {no_feed || (items >= 1 && items <= 99), kFeedItems, 34446_text},
                 {no_feed || !GetDlgItemText(kFeedAddress).IsEmpty(), kFeedAddress, 34447_text},
                 {no_password || IsLettersAndDigits(password), kPassword, 795_text},
                 {no_password || IsLettersAndDigits(confirmation), kConfirmation, 795_text},
                 {no_password || password == confirmation, kPassword, 584_text},
             });
}

bool CDlgPreferences::HasChanges() const {
  const XmlNode& stored = *stored_.Root();
  const auto switched = [&](int id) { return IsDlgButtonChecked(id) != IsOn(stored, id); };
  changes_.portChanged = GetDlgItemText(kPort) != Port(stored);
  changes_.systemEventsChanged = switched(kSystemEvents);
  changes_.rssChanged = switched(kFeedActive) ||
                        GetDlgItemText(kFeedAddress) != FeedAddress(stored) ||
                        ReadInt(GetDlgItemText(kFeedItems)) != FeedItems(stored);
  changes_.languageChanged = Language() != initial_language_;
  return changes_.portChanged || changes_.rssChanged || changes_.smtpChanged ||
         changes_.languageChanged || std::ranges::any_of(kSwitches, switched, &Switch::id) ||
         (IsDlgButtonChecked(kPasswordActive) && GetDlgItemText(kPassword) != initial_password_) ||
         StartScreen() != stored.Value(L"StartScreen");
}

bool CDlgPreferences::SaveValues() {
  // A password that is switched off stays what it was, in the protected form too.
  const QDWString typed = GetDlgItemText(kPassword);
  const bool replaced = typed.IsEmpty() || IsDlgButtonChecked(kPasswordActive);
  QDWString password;
  if (!ProtectOrTell(this, replaced ? typed : initial_password_, password)) return false;

  XmlNode& node = *preferences_;
  node.SetValue(L"HTTP/Port", GetDlgItemText(kPort));
  for (const Switch& box : kSwitches) {
    const bool on = IsDlgButtonChecked(box.id) && (box.id != kPasswordActive || !typed.IsEmpty());
    SetFlag(node, box.key, on);
  }
  node.SetValue(kPasswordKey, password);
  node.SetValue(L"StartScreen", StartScreen());
  if (IsDlgButtonChecked(kFeedActive)) {
    node.SetValue(L"RSS/url", GetDlgItemText(kFeedAddress));
    node.SetValue(L"RSS/items", GetDlgItemText(kFeedItems));
  }
  if (changes_.languageChanged) {
    changes_.language = Utf8ToWide(Win32LanguageIdToLanguageCode(Language()));
  }
  return true;
}

void CDlgPreferences::OnOK() {
  if (!Validate()) return;
  if (!HasChanges()) return OnCancel();
  if (SaveValues()) EndDialog(IDOK);
}
