#include <gtest/gtest.h>

#include "core/ui/debug_bar.h"
#include "core/ui/identification_dialog.h"
#include "core/ui/password_dialog.h"
#include "platform/ui/application.h"
#include "platform/ui/controls.h"
#include "platform/ui/menu.h"
#include "platform/ui/message_box.h"
#include "platform/ui/testing/walk.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"

namespace {

TEST(PasswordDialog, EndsOnlyWithTheRightPassword) {
  ui::Script script;
  script.On<CPasswordDlg>([](ui::User& user) { user.Type(5068, L"secret"), user.Click(IDOK); })
      .OnMessage(333)
      .On<CPasswordDlg>([](ui::User& user) { user.Type(5068, L"Secret"), user.Click(IDOK); })
      .On<CPasswordDlg>([](ui::User& user) { user.Type(5068, L" 007"), user.Click(IDOK); })
      .On<CPasswordDlg>([](ui::User& user) {
        EXPECT_EQ(ui::LayoutFaults(user.Window()), std::vector<QDString>());
        user.Click(IDCANCEL);
      });
  EXPECT_EQ(CPasswordDlg(nullptr, L"Secret", 8, false).DoModal(), IDOK);
  EXPECT_EQ(CPasswordDlg(nullptr, 7, 4, true).DoModal(), IDOK);
  EXPECT_EQ(CPasswordDlg(nullptr, 7, 4, false).DoModal(), IDCANCEL);
}

TEST(IdentificationDialog, TakesOnlyAnotherValidName) {
  ui::Script script;
  const auto type = [&](const wchar_t* name) {
    script.On<CDlgIntroduceIdentification>([name](ui::User& user) {
      EXPECT_EQ(ui::LayoutFaults(user.Window()), std::vector<QDString>());
      user.Type(5580, name);
      user.Click(IDOK);
    });
  };
  type(L"A.B");
  script.OnMessage(32764);
  type(L"");
  script.OnMessage(32764);
  type(L"Line 1");
  type(L"Line 0");
  CDlgIntroduceIdentification dialog(nullptr);
  dialog.Setup(L"Line 0", L"Name of the line", L"Name");
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.Id(), L"Line 1");
  dialog.SetInitialId(L"Line 0");
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
}

TEST(CoreDialogs, Walk) {
  ui::Walk({
      {"password", [] { CPasswordDlg(nullptr, 7, 4, false).DoModal(); }},
      {"new password", [] { CPasswordDlg(nullptr, 7, 4, true).DoModal(); }},
      {"name",
       [] {
         CDlgIntroduceIdentification dialog(nullptr);
         dialog.Setup(L"Line 0", QDLoadString(355), QDLoadString(355));
         dialog.DoModal();
       }},
  });
}

class Frame : public CFrameWnd {
 public:
  Frame() {
    OnMessage(WM_SHOW_WARNING_SOURCE, [this](WPARAM, LPARAM index) {
      shown.push_back(static_cast<int>(index));
      return 0;
    });
    OnClick(ID_HIDE_DEBUG_BAR, [this](const ui::Notice&) -> LRESULT { return closed = true; });
  }
  bool OnCreateFrame() override {
    view.CreateChild(this, {1, ui::kPanel}, {});
    SetView(&view);
    return bar.Create(*this);
  }

  CWnd view;
  CDebugDlgBar bar;
  std::vector<int> shown;
  bool closed = false;
};

TEST(DebugBar, ShowsTheSourceOfTheChosenWarning) {
  const TemporaryRoot root;
  Frame frame;
  ASSERT_TRUE(frame.Create(L"Plant", {0, 0, 800, 500}));
  frame.ShowWindow();
  EXPECT_FALSE(frame.bar.IsBarVisible());

  QDDebugInfo& warnings = QDDebugInfo::Get();
  warnings.AddWarning(QDDebugInfo::kScreen + 7, L"Hall", L"c1", L"");
  warnings.AddWarning(QDDebugInfo::kReport + 35, L"Bill", L"c2", L"odd");
  warnings.AddWarning(QDDebugInfo::kEvent + 34, L"Fire", L"3", L"The siren is missing.");
  frame.bar.ShowWarnings();
  ui::PumpMessages();
  EXPECT_TRUE(frame.bar.IsBarVisible());
  auto& list = frame.bar.Item<CListCtrl>(5600);
  EXPECT_EQ(list.GetItemText(0), QDFormat(L"Hall: %s", QDLoadString(32653).Text()));
  EXPECT_EQ(list.GetItemText(1), L"Bill:  odd");
  EXPECT_EQ(frame.shown[0], 0);  // perhaps again, with the keyboard

  list.Select(0, false);
  list.Select(2);
  ui::User(frame.bar).DoubleClick(5600, 2);
  ui::User(frame.bar).DoubleClick(5600, 1);
  ui::PumpMessages();
  std::erase(frame.shown, 0);
  EXPECT_EQ(frame.shown, std::vector<int>({2, 2, 1, 1}));

  // A message or a menu that closes gives the list the keyboard back, but nobody chose anything.
  list.SetFocus();
  ui::PumpMessages();
  frame.shown.clear();
  ui::Script script;
  script.OnMessage(L"Gone", IDOK).OnMenu(0);
  AfxMessageBox(L"Gone", MB_OK, &frame);
  EXPECT_TRUE(ui::WaitFor([&] { return list.HasFocus(); }));
  CMenu menu;
  menu.AppendMenu(1, L"Devices");
  menu.TrackPopupMenu({10, 10}, &frame);
  // It goes the way of the list's own, and so comes after them.
  ui::Post(frame.Handle(), [&] { frame.PostMessage(WM_SHOW_WARNING_SOURCE, 0, 9); });
  EXPECT_TRUE(ui::WaitFor([&] { return !frame.shown.empty() && frame.shown.back() == 9; }));
  EXPECT_EQ(frame.shown, std::vector<int>({9}));

  frame.bar.OnBarClosed();
  EXPECT_TRUE(frame.closed);
  warnings.Invalidate();
  frame.bar.ShowWarnings();
  EXPECT_EQ(list.GetItemCount(), 0);
}

TEST(DebugBar, RemembersItsHeight) {
  const TemporaryRoot root;
  QDMeridaneSetup setup;
  setup.SetVersion(0);
  for (const int height : {0, 150}) {
    Frame frame;
    ASSERT_TRUE(frame.Create(L"Plant", {0, 0, 800, 500}));
    frame.ShowWindow();
    frame.bar.LoadState(L"MainBars");
    frame.bar.ShowWarnings();
    ui::PumpMessages();
    if (height) {
      EXPECT_EQ(frame.bar.GetDockSize(), height);
    }
    frame.bar.SetDockSize(150);
    ui::PumpMessages();
    frame.bar.SaveState(L"MainBars");
  }
}

}  // namespace
