#include "administration/smtp_dialog.h"

#include "core/ui/wait_behind.h"
#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/log_file.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/field_checks.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

// A label has the id before that of its field.
enum {
  kFrom = 6051,
  kServer = 6053,
  kAuthenticated,
  kUser = 6056,
  kPassword = 6058,
  kConfirmation = 6060,
  kTestMail,
};
constexpr Traits kPlain{.limit = 511};
constexpr Traits kMasked{.limit = 511, .password = true};

constexpr Control kControls[] = {
    {kFrom - 1, kLabel, Text(34143)},
    {kFrom, kEdit, {}, kPlain},
    {kServer - 1, kLabel, Text(34144)},
    {kServer, kEdit, {}, kPlain},
    {kAuthenticated, kCheckBox, Text(34145)},
    {kUser - 1, kLabel, Text(900)},
    {kUser, kEdit, {}, kPlain},
    {kPassword - 1, kLabel, Text(291)},
    {kPassword, kEdit, {}, kMasked},
    {kConfirmation - 1, kLabel, Text(582)},
    {kConfirmation, kEdit, {}, kMasked},
    {kTestMail, kImageButton, Text(34146), {.image = 1004}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kDialog{{230, 230}, kFixedFrame, kControls, Text(34142)};

Cell Labelled(int field) { return LabelAbove(field - 1, field); }
QDString Utf8(const QDWString& text) { return QDString(WideToUtf8(text.View())); }

QDString WithProgramName(int text_id) {
  return Utf8(QDFormat(QDLoadString(text_id), QDMeridaneSetup::Get().ProgramName().Text()));
}

}  // namespace

CDlgPreferencesSmtp::CDlgPreferencesSmtp(CWnd* parent, XmlNode* smtp, int port)
    : CDialog(kDialog, parent), smtp_(smtp), port_(port) {
  OnClick(kAuthenticated, &CDlgPreferencesSmtp::OnAuthenticated);
  OnClick(kTestMail, &CDlgPreferencesSmtp::OnTestMail);
}

bool CDlgPreferencesSmtp::OnInitDialog() {
  const QDString password = QDMeridaneSetup::UnprotectSmtpPassword(smtp_->Value(L"Password"));
  SetDlgItemText(kFrom, smtp_->Value(L"From"));
  SetDlgItemText(kServer, smtp_->Value(L"Server"));
  SetDlgItemText(kUser, smtp_->Value(L"User"));
  for (const int id : {kPassword, kConfirmation}) {
    SetDlgItemText(id, Utf8ToWide(password.View()).c_str());
  }
  CheckDlgButton(kAuthenticated, IsTrue(*smtp_, L"Authenticated"));
  OnAuthenticated();
  initial_ = ReadControls();
  const Column login{Labelled(kUser), Labelled(kPassword), Labelled(kConfirmation)};
  Arrange(*this,
          Column{Labelled(kFrom), Labelled(kServer), Put(kAuthenticated),
                 Row{kMediumGap, login, kMediumGap}, Row{10, Put(kTestMail), 10}, OkCancel()});
  return true;
}

void CDlgPreferencesSmtp::OnAuthenticated() {
  for (int id = kUser - 1; id <= kConfirmation; ++id) {
    EnableDlgItem(id, IsDlgButtonChecked(kAuthenticated));
  }
}

CDlgPreferencesSmtp::SmtpSettings CDlgPreferencesSmtp::ReadControls() const {
  const bool login = IsDlgButtonChecked(kAuthenticated);
  const auto of_login = [&](int id) { return login ? GetDlgItemText(id) : QDWString(); };
  return {GetDlgItemText(kFrom), GetDlgItemText(kServer), login,
          of_login(kUser),       of_login(kPassword),     of_login(kConfirmation)};
}

bool CDlgPreferencesSmtp::Validate(const SmtpSettings& settings) {
  const bool open = !settings.authenticated;
  return PassesChecks(*this,
                      {
                          {!settings.from.IsEmpty(), kFrom, 34151_text},
                          {!settings.server.IsEmpty(), kServer, 34152_text},
                          {open || !settings.user.IsEmpty(), kUser, 905_text},
                          {open || !settings.password.IsEmpty(), kPassword, 33061_text},
                          {open || !settings.confirmation.IsEmpty(), kConfirmation, 34153_text},
                          {settings.password == settings.confirmation, kPassword, 584_text},
                      });
}

void CDlgPreferencesSmtp::OnOK() {
  const SmtpSettings settings = ReadControls();
  if (!Validate(settings)) return;
  if (settings == initial_) return OnCancel();
  QDWString stored;
  if (!QDMeridaneSetup::ProtectSmtpPassword(Utf8(settings.password), stored)) {
    return RefuseField(kPassword, 61703_text);
  }
  smtp_->SetValue(L"From", settings.from);
  smtp_->SetValue(L"Server", settings.server);
  SetFlag(*smtp_, L"Authenticated", settings.authenticated);
  if (settings.authenticated) {
    smtp_->SetValue(L"User", settings.user);
    smtp_->SetValue(L"Password", stored);
  } else {
    smtp_->Erase(L"User");
    smtp_->Erase(L"Password");
  }
  EndDialog(IDOK);
}

void CDlgPreferencesSmtp::OnTestMail() {
  const SmtpSettings settings = ReadControls();
  if (!Validate(settings)) return;
  const bool sent = WaitBehind(this, QDLoadString(601), [&](QDProgress&) {
    QDSmtp smtp(Utf8(settings.server), port_, 0);
    smtp.SetFrom(Utf8(settings.from));
    smtp.AddTo(Utf8(settings.from));
    if (settings.authenticated) smtp.SetUserPassword(Utf8(settings.user), Utf8(settings.password));
    if (smtp.Send(WithProgramName(34147_text), WithProgramName(34148_text))) return true;
    LogLine("The test mail has not been sent: %s\n", smtp.ErrorMsg().Text());
    return false;
  });
  AfxMessageBox(sent ? 34149_text : 34150_text, sent ? MB_ICONINFORMATION : MB_ICONERROR, this);
}
