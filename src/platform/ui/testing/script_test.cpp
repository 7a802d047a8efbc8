#include "platform/ui/testing/script.h"

#include <gtest/gtest-spi.h>

#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"

namespace {

constexpr ui::Control kControls[] = {{1, ui::kPushButton, L"Go"},
                                     {5, ui::kEdit, {}, {.hidden = true}}};
constexpr ui::Template kTable{{60, 40}, ui::kFixedFrame, kControls, L"Engine"};

class Engine : public CDialog {
 public:
  Engine() : CDialog(kTable) {}
};

TEST(Script, FailsOnAWindowThatNobodyExpectsAndClosesIt) {
  EXPECT_NONFATAL_FAILURE(
      {
        ui::Script script;
        EXPECT_EQ(Engine().DoModal(), IDCANCEL);
      },
      "::Engine \"Engine\"\n  1: Go");
}

TEST(Script, FailsOnAStepThatNoWindowMeets) {
  EXPECT_NONFATAL_FAILURE({ ui::Script().On<Engine>([](ui::User&) {}); }, "never came");
}

TEST(Script, FailsWhenTheNextWindowNeverComes) {
  EXPECT_NONFATAL_FAILURE(
      {
        ui::Script script(30);
        script.On<Engine>([](ui::User&) {}).OnMessage(L"Started");
        Engine().DoModal();
      },
      "nothing happened in time; the next step is a message \"Started\"");
}

#ifdef __SANITIZE_ADDRESS__
TEST(ScriptDeathTest, ADialogThatUsesWhatWasFreedFailsItsTest) {
  class Careless : public Engine {
    void OnOK() override {
      const wchar_t* title = GetWindowText();
      SetWindowText(title);
    }
  };
  const auto confirm = [] {
    ui::Script script;
    script.On<Engine>([](ui::User& user) { user.Click(IDOK); });
    Careless().DoModal();
  };
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_DEATH(confirm(), "heap-use-after-free");
}
#endif

TEST(User, CannotTouchWhatIsHidden) {
  EXPECT_NONFATAL_FAILURE(
      {
        ui::Script script;
        script.On<Engine>([](ui::User& user) {
          user.Type(5, L"x");
          user.Press(VK_ESCAPE);
        });
        Engine().DoModal();
      },
      "cannot type into 5: it is hidden");
}

}  // namespace
