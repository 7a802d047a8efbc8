#include "platform/ui/dialog.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/system/threads.h"
#include "platform/ui/application.h"
#include "platform/ui/controls.h"
#include "platform/ui/message_box.h"
#include "platform/ui/testing/script.h"

namespace {

using namespace ui;

constexpr Control kControls[] = {
    {10, kLabel, L"Name"},
    {11, kEdit, {}, {.limit = 5}},
    {12, kEdit, {}, {.digits = true}},
    {Run(20, 3), kRadioButton, Numbered(1), {.group = true}},
    {30, kCheckBox, L"Save"},
    {31, kComboBox, {}, {.sorted = true}},
    {IDOK, kPushButton, L"OK", {.isDefault = true}},
    {IDCANCEL, kPushButton, L"Cancel"},
};
constexpr Template kTable{{200, 100}, kFixedFrame, kControls, L"A device"};

class NameDialog : public CDialog {
 public:
  explicit NameDialog(CWnd* parent = nullptr) : CDialog(kTable, parent) {
    BindText(11, name);
    BindText(12, number);
    BindRadio(20, choice);
    OnClick(30, &NameDialog::OnSave);
    OnChange(11, [this](const Notice&) -> LRESULT { return ++changes; });
    OnSelect(31, [this](const Notice& notice) -> LRESULT { return picked = notice.item; });
    OnMessage(WM_USER + 1, &NameDialog::OnAsked);
  }

  bool OnInitDialog() override {
    int top = 4;
    for (const Control& control : kControls) {
      for (int i = 0; i < control.ids.count; ++i, top += 26) {
        GetDlgItem(control.ids.first + i)->MoveWindow({8, top, 208, top + 24});
      }
    }
    SetClientSize({220, top});
    auto& box = Item<CComboBox>(31);
    box.AddString(L"Pear");
    box.AddString(L"Apple", 7);
    if (end_at_once) EndDialog(IDOK);
    return true;
  }

  void OnOK() override {
    if (GetDlgItemText(11) == L"") return RefuseField(11, L"A name is missing.");
    CDialog::OnOK();
  }

  QDWString name = L"Old";
  QDWString number = L"12";
  int choice = 1;
  int changes = 0;
  int picked = -1;
  int saved = 0;
  bool end_at_once = false;

 private:
  void OnSave() { ++saved; }
  LRESULT OnAsked(WPARAM w, LPARAM l) { return static_cast<LRESULT>(w) * l; }
};

TEST(Dialog, WritesItsMembersToTheControlsAndReadsThemBackOnOk) {
  NameDialog dialog;
  Script script;
  script.On<NameDialog>([](User& user, NameDialog& d) {
    EXPECT_EQ(user.Text(11), L"Old");
    EXPECT_TRUE(d.IsDlgButtonChecked(21));
    EXPECT_EQ(d.Item<CComboBox>(31).GetCurSel(), -1);
    user.Type(11, L"New");
    user.Click(22);
    user.Click(30);
    user.Pick(31, L"apple");
    EXPECT_EQ(d.Item<CComboBox>(31).GetItemData(d.picked), 7);
    user.Press(VK_RETURN);
  });
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.name, L"New");
  EXPECT_EQ(dialog.choice, 2);
  EXPECT_EQ(dialog.saved, 1);
  EXPECT_FALSE(dialog.HasWindow());
}

TEST(Dialog, HandsTheKeyboardBackAfterOneBehindAnother) {
  constexpr Control kField[] = {{11, kEdit}};
  CDialog outer({{200, 100}, kFixedFrame, kField});
  NameDialog first(&outer);
  NameDialog second(&outer);
  Script script;
  script
      .On<CDialog>([&](User& user) {
        EXPECT_EQ(first.DoModal(), IDCANCEL);
        EXPECT_EQ(second.DoModal(), IDCANCEL);
        EXPECT_TRUE(WaitFor([&] { return user.Window().GetDlgItem(11)->HasFocus(); }));
        user.Close();
      })
      .On<NameDialog>([](User& user) { user.Close(); })
      .On<NameDialog>([](User& user) { user.Close(); });
  outer.DoModal();
}

TEST(Dialog, OpensWhereEnterIsOk) {
  constexpr Control kWithReset[] = {
      {40, kPushButton, L"Reset"}, {11, kEdit}, {IDOK, kPushButton, L"OK", {.isDefault = true}}};
  struct ResetDialog : CDialog {
    using CDialog::CDialog;
    bool OnInitDialog() override {
      EnableDlgItem(11, has_field);
      return true;
    }
    bool has_field = true;
  } dialog({{200, 100}, kFixedFrame, kWithReset});
  for (const bool has_field : {true, false}) {
    dialog.has_field = has_field;
    Script script;
    script.On<ResetDialog>([&](User& user) {
      EXPECT_TRUE(user.Window().GetDlgItem(has_field ? 11 : IDOK)->HasFocus());
      user.Press(VK_RETURN);
    });
    EXPECT_EQ(dialog.DoModal(), IDOK);
  }
}

TEST(Dialog, StaysOpenOnARefusedFieldAndSelectsItsText) {
  NameDialog dialog;
  Script script;
  script
      .On<NameDialog>([](User& user) {
        user.Type(11, L"");
        user.Click(IDOK);
      })
      .OnMessage(L"A name is missing.")
      .On<NameDialog>([](User& user, NameDialog& d) {
        EXPECT_TRUE(d.GetDlgItem(11)->HasFocus());
        user.Press(VK_ESCAPE);
      });
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
  EXPECT_EQ(dialog.name, L"Old");
}

TEST(Dialog, LimitsWhatTheUserEntersAndNeverWhatTheProgramSets) {
  NameDialog dialog;
  dialog.name = L"Longer than five";
  dialog.number = L"a12";
  Script script;
  script.On<NameDialog>([](User& user, NameDialog& d) {
    EXPECT_EQ(user.Text(11), L"Longer than five");
    user.Append(11, L"x");
    EXPECT_EQ(user.Text(11), L"Longer than five");
    user.Type(11, L"123456");
    EXPECT_EQ(user.Text(11), L"12345");
    user.Paste(11, L"abcdefgh");
    EXPECT_EQ(user.Text(11), L"12345");
    d.Item<CEdit>(11).SetSel(0, 0);
    user.Press('1');
    EXPECT_EQ(user.Text(11), L"12345");
    user.Append(12, L"x3");
    EXPECT_EQ(user.Text(12), L"a123");
    user.Paste(12, L"4y5");
    EXPECT_EQ(user.Text(12), L"a12345");
    user.Click(IDOK);
  });
  EXPECT_EQ(dialog.DoModal(), IDOK);
}

TEST(Dialog, EndedBeforeItIsShownNeverIs) {
  NameDialog dialog;
  dialog.end_at_once = true;
  Script script;
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_FALSE(dialog.DestroyWindow());
}

// Its button lies far below the screen.
class TallDialog : public CDialog {
 public:
  TallDialog() : CDialog(kTable) {}
  bool OnInitDialog() override {
    const int height = 2 * ScreenSize().cy;
    SetClientSize({300, height});
    GetDlgItem(IDOK)->MoveWindow({10, height - 30, 100, height - 4});
    return true;
  }
};

TEST(Dialog, ScrollsToWhatHasNoRoomOnTheScreen) {
  for (const bool by_button : {true, false}) {
    TallDialog dialog;
    Script script;
    script.On<TallDialog>([&](User& user, TallDialog& d) {
      const RECT window = d.GetWindowRect();
      EXPECT_LT(window.Height(), ScreenSize().cy);
      EXPECT_EQ(d.GetClientRect().Height(), 2 * ScreenSize().cy);
      EXPECT_FALSE(d.IsPage());
      EXPECT_GT(d.GetDlgItem(IDOK)->GetWindowRect().bottom, window.bottom);
      d.GetDlgItem(IDOK)->SetFocus();
      EXPECT_LE(d.GetDlgItem(IDOK)->GetWindowRect().bottom, window.bottom);
      by_button ? user.Click(IDOK) : user.Press(VK_ESCAPE);
    });
    EXPECT_EQ(dialog.DoModal(), by_button ? IDOK : IDCANCEL);
    EXPECT_FALSE(dialog.HasWindow());
  }
}

// Each opens the next; a message of another thread and a timer reach the outermost meanwhile.
class Nested : public CDialog {
 public:
  explicit Nested(int depth) : CDialog(kTable), depth_(depth) {
    OnMessage(WM_USER, &Nested::OnPost);
  }
  bool OnInitDialog() override {
    if (depth_ == 0) SetTimer(1, 5);
    return true;
  }
  void OnTimer(int) override { ++ticks; }
  int ticks = 0;
  std::vector<WPARAM> posts;

 private:
  LRESULT OnPost(WPARAM w, LPARAM) {
    posts.push_back(w);
    return 0;
  }
  int depth_;
};

TEST(Dialog, NestsAndStillHearsTimersAndOtherThreads) {
  Nested outer(0);
  Nested inner(1);
  std::thread worker;
  Script script;
  script.On<Nested>([&](User&) { EXPECT_EQ(inner.DoModal(), IDCANCEL); })
      .On<Nested>([&](User& user) {
        worker = std::thread([window = outer.Handle()] {
          for (WPARAM i = 0; i < 100; ++i) PostMessage(window, WM_USER, i);
          SendMessage(window, WM_USER, 100);  // waits, so it comes last
        });
        const int before = outer.ticks;
        EXPECT_TRUE(WaitFor([&] { return outer.posts.size() == 101 && outer.ticks > before + 2; }));
        user.Press(VK_ESCAPE);
      })
      .On<Nested>([](User& user) { user.Close(); });
  EXPECT_EQ(outer.DoModal(), IDCANCEL);
  worker.join();
  for (WPARAM i = 0; i < outer.posts.size(); ++i) EXPECT_EQ(outer.posts[i], i);
}

TEST(Dialog, TicksAgainInItsNextWindow) {
  Nested dialog(0);
  ASSERT_TRUE(dialog.Create(nullptr));
  int before = -1;
  // Handlers that take longer than the timer's period, and then one that comes before its tick.
  std::function<void(int)> go_on = [&](int times) {
    if (times > 0) {
      Sleep(10);
      return Post(dialog.Handle(), [&go_on, times] { go_on(times - 1); });
    }
    dialog.DestroyWindow();
    dialog.Create(nullptr);
    before = dialog.ticks;
  };
  go_on(2);
  EXPECT_TRUE(WaitFor([&] { return before >= 0 && dialog.ticks > before; }));
}

// Says at its end what its controls hold.
class Leaving : public CDialog {
 public:
  Leaving() : CDialog(kTable) {}
  void OnDestroy() override { name = GetDlgItemText(10); }
  QDWString name;
};

TEST(Dialog, StillHasItsControlsWhenItIsDestroyed) {
  Leaving dialog;
  ASSERT_TRUE(dialog.Create(nullptr));
  dialog.DestroyWindow();
  EXPECT_EQ(dialog.name, L"Name");
}

TEST(RadioButtons, ExcludeEachOtherUntilTheNextGroup) {
  static constexpr Control kChoices[] = {
      {1, kRadioButton, L"Every", {.group = true}},
      {2, kEdit},
      {3, kRadioButton, L"Never"},
      {4, kRadioButton, L"Coarse", {.group = true}},
      {5, kRadioButton, L"Fine"},
  };
  CDialog dialog(Template{{100, 100}, kFixedFrame, kChoices});
  ASSERT_TRUE(dialog.Create(nullptr));
  for (const int id : {1, 3, 4, 5}) dialog.CheckDlgButton(id, true);
  EXPECT_EQ(dialog.GetCheckedRadio(1), 1);
  EXPECT_EQ(dialog.GetCheckedRadio(4), 1);
}

TEST(ComboBox, LeavesToItsDialogWhatIsNotForIt) {
  static constexpr Control kBoxes[] = {{1, kEditComboBox}, {2, kComboBox}, {3, kEdit}};
  for (const int key : {VK_RETURN, VK_ESCAPE}) {
    CDialog dialog(Template{{100, 100}, kFixedFrame, kBoxes});
    Script script;
    script.On<CDialog>([&](User& user, CDialog& d) {
      auto& box = d.Item<CComboBox>(2);
      for (const wchar_t* text : {L"a", L"b", L"c"}) box.AddString(text);
      box.SetCurSel(0);
      user.TurnWheel(2, -1);  // the user scrolls past it
      EXPECT_EQ(box.GetCurSel(), 0);
      box.SetFocus();
      user.TurnWheel(2, -1);
      EXPECT_EQ(box.GetCurSel(), 1);
      user.Type(1, L"x");
      user.Press(key);
    });
    EXPECT_EQ(dialog.DoModal(), key == VK_RETURN ? IDOK : IDCANCEL);
  }
}

TEST(Dialog, KeepsItsPagesHiddenUntilTheyAreShown) {
  static constexpr Template kPage{{50, 50}, kChildPage, kControls};
  CDialog host(kTable);
  CDialog page(kPage);
  ASSERT_TRUE(host.Create(nullptr));
  host.ShowWindow(false);
  ASSERT_TRUE(page.Create(&host));
  host.ShowWindow();
  EXPECT_FALSE(page.IsWindowVisible());
  page.ShowWindow();
  EXPECT_EQ(page.GetParent(), &host);
  // Enter and Escape close no page.
  page.SendMessage(WM_COMMAND, IDCANCEL);
  EXPECT_TRUE(page.IsWindowVisible());
}

TEST(Messages, AnswerZeroOnceTheirWindowHasGone) {
  NameDialog dialog;
  ASSERT_TRUE(dialog.Create(nullptr));
  const HWND window = dialog.Handle();
  EXPECT_EQ(SendMessage(window, WM_USER + 1, 6, 7), 42);
  EXPECT_EQ(SendMessage(window, WM_USER + 2), 0);
  auto data = std::make_shared<int>(5);
  PostMessage(window, WM_USER + 1, data);
  dialog.DestroyWindow();
  EXPECT_EQ(SendMessage(window, WM_USER + 1, 6, 7), 0);
  EXPECT_TRUE(WaitFor([&] { return data.use_count() == 1; }));
  ASSERT_TRUE(dialog.Create(nullptr));
  EXPECT_NE(dialog.Handle(), window);
}

TEST(Dialog, ThrowsOnWhatAHandlerThrew) {
  NameDialog dialog;
  Script script;
  script.On<NameDialog>([](User&) { throw std::runtime_error("lost"); });
  EXPECT_THROW(dialog.DoModal(), std::runtime_error);
  EXPECT_EQ(ModalDepth(), 0);
}

// Drags something with the mouse.
class Dragging : public CDialog {
 public:
  Dragging() : CDialog(kTable) {}
  void OnCaptureChanged() override { ++lost; }
  int lost = 0;
};

TEST(MessageBox, EndsWhenTheProgramIsAskedToEnd) {
  bool is_idle = false;
  SetIdleHandler([&is_idle] { is_idle = true; });
  Script script;
  script.On<CDialog>([](User&) { CancelDialogs(); });
  EXPECT_EQ(AfxMessageBox(L"Do it?", MB_YESNO), IDCANCEL);
  EXPECT_TRUE(WaitFor([&is_idle] { return is_idle; }));
  SetIdleHandler(nullptr);
}

TEST(MessageBox, EscapeRefusesWhatAQuestionOffers) {
  Script script;
  script.On<CDialog>([](User& user) { user.Press(VK_ESCAPE); });
  EXPECT_FALSE(Confirm(nullptr, L"Delete it?"));
}

TEST(MessageBox, TakesTheMouseFromWhoeverHoldsIt) {
  Dragging dialog;
  ASSERT_TRUE(dialog.Create(nullptr));
  dialog.SetCapture();
  EXPECT_TRUE(dialog.HasCapture());
  Script script;
  script.OnMessage(L"Full");
  AfxMessageBox(L"Full");
  EXPECT_FALSE(dialog.HasCapture());
  EXPECT_EQ(dialog.lost, 1);
}

TEST(MessageBoxDeathTest, IsWrittenAndRefusedWhereNobodySeesIt) {
  const struct {
    UINT type;
    int answer;
  } cases[] = {{MB_OK, IDOK}, {MB_YESNO, IDNO}, {MB_RETRYCANCEL, IDCANCEL}};
  for (const auto& c : cases) {
    const auto ask = [&] {
      WriteMessages();
      std::_Exit(AfxMessageBox(L"Begin again?", c.type));
    };
    EXPECT_EXIT(ask(), testing::ExitedWithCode(c.answer), "Begin again\\?");
  }
}

TEST(MessageBox, KeepsTheWindowBehindFromTakingInput) {
  NameDialog dialog;
  Script script;
  script
      .On<NameDialog>([](User& user, NameDialog& d) {
        EXPECT_EQ(AfxMessageBox(L"Sure?", MB_YESNO | MB_ICONQUESTION), IDNO);
        EXPECT_EQ(d.saved, 0);
        user.Click(IDCANCEL);
      })
      .On<CDialog>([&dialog](User& user) {
        dialog.PostMessage(WM_CLOSE);  // a program may do what a user cannot
        user.Press(VK_ESCAPE);         // Yes or No wants an answer
        EXPECT_EQ(ModalDepth(), 2);
        user.Press('N');
      });
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
}

}  // namespace
