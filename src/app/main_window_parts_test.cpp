#include <gtest/gtest.h>

#include <set>

#include "app/bmp_status_bar.h"
#include "app/editors.h"
#include "app/splash_window.h"
#include "platform/ui/testing/script.h"
#include "support/meridane_setup.h"
#include "tools/texts/string_table.h"

namespace {

TEST(Splash, GoesByItselfAndByAClick) {
  QDMeridaneSetup setup;
  setup.SetProgramName(L"Meridane");
  {
    ui::Script script;
    script.On<CSplashDlg>([](ui::User&) {});
    EXPECT_EQ(CreateSplashWindow(50)->DoModal(), IDOK);
  }
  ui::Script script;
  script.On<CSplashDlg>([](ui::User&, CSplashDlg& splash) { splash.OnLButtonDown({5, 5}, 0); });
  EXPECT_EQ(CreateSplashWindow(0)->DoModal(), IDOK);
}

TEST(StatusBar, ShowsAndTellsWhatIsTheMatter) {
  CFrameWnd frame;
  QDBmpStatusBar bar;
  ASSERT_TRUE(frame.Create(L"Plant", {0, 0, 600, 300}));
  frame.SetStatusBar(bar);
  bar.SetPanes({40, 40, 60});
  bar.SetOwnerDrawn(QDBmpStatusBar::kDevices);
  bar.SetOwnerDrawn(QDBmpStatusBar::kServer);
  frame.ShowWindow();
  const auto pixels = [&] {
    const CBitmap picture = bar.Grab();
    const RECT pane = bar.GetItemRect(QDBmpStatusBar::kServer);
    int drawn = 0;
    for (int x = pane.left; x < pane.right; ++x) {
      for (int y = pane.top; y < pane.bottom; ++y) {
        drawn += picture.Pixel(x, y) != picture.Pixel(pane.left, pane.top);
      }
    }
    return drawn;
  };
  EXPECT_EQ(pixels(), 0);
  bar.SetServerState(3);
  EXPECT_EQ(pixels(), 0);
  bar.SetServerState(0);
  EXPECT_GT(pixels(), 0);
  EXPECT_EQ(bar.HitTestPane({bar.GetItemRect(2).left + 1, 5}), QDBmpStatusBar::kServer);

  ui::Script script;
  script.On<CDialog>([](ui::User& user) { user.Click(IDOK); });
  bar.OnPaneDoubleClick(QDBmpStatusBar::kServer);
  bar.EnablePane(QDBmpStatusBar::kServer, false);
  bar.OnPaneDoubleClick(QDBmpStatusBar::kServer);  // says nothing
}

TEST(ConfigurationEditors, HaveACommandOfTheirOwnWithAHint) {
  std::set<int> commands;
  for (const ConfigurationEditor& editor : ConfigurationEditors()) {
    EXPECT_TRUE(commands.insert(editor.id).second) << editor.id << " is another editor's command";
    EXPECT_FALSE(QDLoadString(editor.id).IsEmpty()) << editor.id << " has no text in lng/";
  }
}

}  // namespace
