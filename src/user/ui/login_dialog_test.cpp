#include "user/ui/login_dialog.h"

#include <gtest/gtest.h>

#include <future>

#include "platform/ui/application.h"
#include "platform/ui/frame.h"
#include "platform/ui/testing/walk.h"
#include "toolsmfc/layout.h"
#include "user/internal_requests.h"
#include "user/security_testing.h"
#include "user/user_context.h"
#include "user/user_rights.h"

namespace {

using Manager = QDSecurityManager;

// The program with its web server, its users, and a main window.
class LoginDialog : public testing::Test {
 protected:
  LoginDialog() {
    QDLayout::SetupMetrics();  // as the program does at its start
    plant.setup.SetHttpServerPort(test.server.Port());
    main_window.Create(L"Plant", {0, 0, 800, 500});
    main_window.ShowWindow();
    ui::SetMainWindow(&main_window);
    UseLoginDialog();
  }
  ~LoginDialog() override {
    SetLoginWindow(nullptr);
    ui::SetMainWindow(nullptr);
    UserLoginOut();
    CancelClientManager(nullptr);
  }

  static bool ReadMeter() {
    QDString out;
    return HttpGet(Manager::kDevice, L"Meter", "/device/Meter", out) && out == kSecret;
  }
  // Reads on another thread while the windows run.
  static bool ReadMeterBehind() {
    auto answer = std::async(std::launch::async, &LoginDialog::ReadMeter);
    EXPECT_TRUE(ui::WaitFor(
        [&] { return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
    return answer.get();
  }

  static auto Enter(const wchar_t* name, const wchar_t* password) {
    return [=](ui::User& user) {
      EXPECT_EQ(ui::LayoutFaults(user.Window()), std::vector<QDString>());
      user.Type(5617, name);
      user.Type(5618, password);
      user.Click(IDOK);
    };
  }

  SecuredPlant plant;
  const TestServer test{4, &AnswerByRights};
  CFrameWnd main_window;
  ui::Script script;
};

TEST_F(LoginDialog, BringsWhatWasRefusedToAnyThread) {
  script.On<QDDlgAuthentified>(Enter(L"ana", L"wrong")).On<QDDlgAuthentified>([](ui::User& user) {
    EXPECT_EQ(user.Text(5617), L"ana");
    EXPECT_EQ(user.Text(5618), L"");
    user.Append(5618, L"pw");
    user.Press(VK_RETURN);
  });
  EXPECT_TRUE(ReadMeterBehind());
  EXPECT_TRUE(ReadMeterBehind()) << "the login is kept";

  UserLoginOut();
  script.On<QDDlgAuthentified>(Enter(L"ana", L"pw"));
  EXPECT_TRUE(ReadMeter()) << "on the window thread itself";
}

TEST_F(LoginDialog, CancelledHoldsUpNobody) {
  script.On<QDDlgAuthentified>([](ui::User& user) { user.Press(VK_ESCAPE); })
      .On<QDDlgAuthentified>([](ui::User& user) { user.Click(IDCANCEL); });
  EXPECT_FALSE(ReadMeterBehind());
  EXPECT_FALSE(ReadMeter());
}

TEST_F(LoginDialog, ComesWhileTheWindowThreadWaitsForTheRequestBehindIt) {
  script.On<QDDlgAuthentified>(Enter(L"ana", L"pw"));
  auto behind = std::async(std::launch::async, &LoginDialog::ReadMeter);
  EXPECT_TRUE(ReadMeter());
  EXPECT_TRUE(behind.get());
}

TEST_F(LoginDialog, SaysWhatForInEveryLanguage) {
  struct {
    int type;
    const wchar_t* name;
  } rights[] = {{Manager::kDevice, L"Main switchboard, second floor"},
                {Manager::kEvent, L"Acknowledge"},
                {Manager::kSystem, L"SYSTEM"}};
  for (const wchar_t* language : {L"en", L"es"}) {
    ui::SpeakLanguage(language);
    for (const auto& right : rights) {
      script.On<QDDlgAuthentified>([&](ui::User& user) {
        EXPECT_EQ(ui::LayoutFaults(user.Window()), std::vector<QDString>());
        EXPECT_EQ(user.Text(5621).IsEmpty(), right.type == Manager::kSystem);
        user.Close();
      });
      EXPECT_FALSE(QDUserContext::Get().Authorized(&main_window, right.type, right.name));
    }
  }
}

TEST_F(LoginDialog, Walk) {
  ui::Walk({{"login", [] { QDDlgAuthentified(nullptr, L"").DoModal(); }}});
}

}  // namespace
