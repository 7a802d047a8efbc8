#include "user/ui/login_dialog.h"

#include <deque>
#include <mutex>

#include "platform/ui/application.h"
#include "platform/ui/controls.h"
#include "support/meridane_setup.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"
#include "user/login_window.h"
#include "user/user_rights.h"

namespace {

using namespace ui;

enum { kName = 5617, kPassword = 5618, kNameLabel = 5619, kPasswordLabel = 5620, kPrompt = 5621 };
constexpr Control kControls[] = {
    {kPrompt, kParagraph},
    {kNameLabel, kLabel, Text(900)},
    {kName, kEdit, {}, {.limit = 20}},
    {kPasswordLabel, kLabel, Text(291)},
    {kPassword, kEdit, {}, {.limit = 12, .password = true}},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kLoginDialog{{250, 114}, kFixedFrame, kControls, Text(32338)};
constexpr int kHighestPrompt = 200;

constexpr wchar_t kLastName[] = L"LastName";
constexpr size_t kLongestLastName = 63;

// Other threads leave here what they need a login for; the window thread asks.
class LoginDialogs : public QDLoginWindow {
 public:
  bool AskForLogin(CWnd* parent, const QDWString& prompt, QDWString& name,
                   QDWString& password) override {
    QDDlgAuthentified dialog(parent, prompt);
    if (dialog.DoModal() != IDOK) return false;
    name = dialog.Name();
    password = dialog.Password();
    return true;
  }

  bool IsWindowThread() const override { return ui::IsWindowThread(); }

  bool PostAuthorizeUser(int type, const wchar_t* name) override {
    const HWND window = MainWindowHandle();
    if (!IsWindow(window)) return false;
    {
      const std::lock_guard lock(mutex_);
      wanted_.push_back({type, name});
    }
    ui::Post(window, [this] { HandleAuthorizeUser(); });
    return true;
  }

  void HandleAuthorizeUser() override {
    for (Right right; Take(right);) UserContextAuthorized(MainWindow(), right.type, right.name);
  }

 private:
  struct Right {
    int type = 0;
    QDWString name;
  };

  bool Take(Right& right) {
    const std::lock_guard lock(mutex_);
    if (wanted_.empty()) return false;
    right = wanted_.front();
    wanted_.pop_front();
    return true;
  }

  std::mutex mutex_;  // guards wanted_
  std::deque<Right> wanted_;
};

}  // namespace

QDDlgAuthentified::QDDlgAuthentified(CWnd* parent, const QDWString& prompt)
    : CDialog(kLoginDialog, parent), prompt_(prompt) {
  BindText(kName, name_);
  BindText(kPassword, password_);
}

bool QDDlgAuthentified::OnInitDialog() {
  SetDlgItemText(kName,
                 UserSettings().ReadString(kLastName, kLongestLastName).value_or(L"").c_str());
  SetDlgItemText(kPrompt, prompt_);
  ShowDlgItem(kPrompt, !prompt_.IsEmpty());
  const int width = GetClientRect().Width() - 2 * QDLayout::smallGap.cx;
  const int height = std::min(CFont().TextSize(prompt_, width).cy, kHighestPrompt);
  const int millimetre = QDLayout::Size2Pixels(-1).cy;  // what the size code may leave off
  Arrange(*this,
          Column{Sized(QDLayout::Pixels2Size(height + millimetre).cy, Put(kPrompt)),
                 LabelAbove(kNameLabel, kName), LabelAbove(kPasswordLabel, kPassword), OkCancel()});
  const bool knows_name = !GetDlgItemText(kName).IsEmpty();
  if (knows_name) GotoDlgCtrl(kPassword);
  return !knows_name;
}

void QDDlgAuthentified::OnOK() {
  CDialog::OnOK();
  UserSettings().WriteString(kLastName, name_);
}

void UseLoginDialog() {
  static LoginDialogs dialogs;
  SetLoginWindow(&dialogs);
}
