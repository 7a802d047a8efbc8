#include "toolsmfc/progress_dialogs.h"

#include <gtest/gtest.h>

#include "platform/system/threads.h"
#include "platform/ui/testing/script.h"

namespace {

using namespace ui;

class Jobs : public testing::Test {
 protected:
  void TearDown() override { QDJobDialog::SetShowDelay(500); }
};

TEST_F(Jobs, ShowNothingWhenTheyAreShort) {
  Script script;  // any window that shows would fail it
  CDlgProgress dialog;
  EXPECT_TRUE(RunJob(dialog, [](CDlgProgress& progress) {
    Sleep(20);
    progress.SetText(L"Nearly there");
    return true;
  }));
  EXPECT_FALSE(dialog.Cancelled());
}

TEST_F(Jobs, WaitForTheWorkerAfterACancel) {
  QDJobDialog::SetShowDelay(1);
  CDlgProgress dialog;
  dialog.Setup(L"Search", L"Looking for the device",
               L"Stopping as soon as the present request has been answered or its time is "
               L"up; with a slow line that can take up to half a minute",
               true);
  dialog.SetButtonText(L"Cancel");
  std::atomic<bool> may_stop{false};
  Script script;
  script.On<CDlgProgress>([&](User& user, CDlgProgress& d) {
    EXPECT_EQ(user.Text(5000), L"Looking for the device");
    EXPECT_EQ(LayoutFaults(d), std::vector<QDString>());
    user.Click(IDCANCEL);
    EXPECT_FALSE(d.GetDlgItem(IDCANCEL)->IsWindowEnabled());
    EXPECT_TRUE(user.Text(5000).StartsWith(L"Stopping"));
    EXPECT_EQ(LayoutFaults(d), std::vector<QDString>());
    may_stop = true;
  });
  EXPECT_FALSE(RunJob(dialog, [&](CDlgProgress& progress) {
    while (!progress.Cancelled() || !may_stop) Sleep(1);
    return false;
  }));
  EXPECT_TRUE(dialog.Cancelled());
}

TEST_F(Jobs, MoveAPictureWhileTheyRun) {
  QDJobDialog::SetShowDelay(1);
  QDWaitDlg dialog;
  dialog.SetWaitImage(CBitmap(16, 16, RGB(255, 0, 0)), kMagenta);
  const auto shows_picture = [&] {
    bool shows = false;
    Call([&] {
      const CBitmap seen = dialog.Grab();
      for (int x = 0; x < 40; ++x) shows = shows || seen.Pixel(x, seen.Height() / 2) == 0xFF;
    });
    return shows;
  };
  EXPECT_TRUE(RunJob(dialog, [&](QDWaitDlg&) {
    for (int i = 0; i < 1000 && !shows_picture(); ++i) Sleep(10);
    return shows_picture();
  }));
}

TEST_F(Jobs, EndTheirDialogWhenTheWorkerThrows) {
  QDWaitDlg dialog;
  EXPECT_THROW(RunJob(dialog, [](QDWaitDlg&) -> bool { throw std::runtime_error("line lost"); }),
               std::runtime_error);
}

TEST_F(Jobs, EndBeforeWhatTheyUseGoes) {
  CDlgProgress dialog;
  std::atomic<bool> over{false};
  const auto job = [&over](CDlgProgress& progress) {
    const HWND window = progress.Handle();
    Post(window, [] { throw std::runtime_error("a window's"); });
    while (IsWindow(window)) Sleep(1);
    Sleep(20);
    over = true;
    return true;
  };
  EXPECT_THROW(RunJob(dialog, job), std::runtime_error);
  EXPECT_TRUE(over);
}

TEST_F(Jobs, WithoutAButtonAreNotCancelled) {
  QDJobDialog::SetShowDelay(1);
  CDlgProgress dialog;
  dialog.DisableButton();
  std::atomic<bool> tried{false};
  Script script;
  script.On<CDlgProgress>([&](User& user) {
    user.Press(VK_RETURN);
    user.Press(VK_ESCAPE);
    tried = true;
  });
  EXPECT_TRUE(RunJob(dialog, [&](CDlgProgress&) {
    while (!tried) Sleep(1);
    return true;
  }));
}

TEST_F(Jobs, ShowWhatWasDoneAndSaidBefore) {
  QDJobDialog::SetShowDelay(100);
  CDlgProgress dialog;
  dialog.Setup(L"", L"Reading", nullptr, true);
  std::atomic<bool> said{false}, seen{false};
  Script script;
  script.On<CDlgProgress>([&](User&, CDlgProgress& d) {
    EXPECT_TRUE(WaitFor([&] { return said.load(); }));  // on a busy machine
    EXPECT_EQ(d.Item<CProgressCtrl>(5001).GetPos(), 3);
    EXPECT_EQ(LayoutFaults(d), std::vector<QDString>());
    seen = true;
  });
  EXPECT_TRUE(RunJob(dialog, [&](CDlgProgress& progress) {
    progress.SetRange(0, 10);
    for (int i = 0; i < 3; ++i) progress.StepIt();
    progress.SetText(
        L"Reading the history that the main switchboard on the second floor has kept since it was "
        L"asked last; with a slow line this takes a while");
    said = true;
    while (!seen) Sleep(1);
    return true;
  }));
}

TEST_F(Jobs, MoveTheBarByWholePixels) {
  CDlgProgress dialog;
  EXPECT_TRUE(RunJob(dialog, [](CDlgProgress& progress) {
    progress.SetRange(0, 100000);  // far more than the bar has pixels
    progress.SetPos(1);
    EXPECT_EQ(progress.GetPos(), 0);
    progress.SetPos(50000);
    EXPECT_EQ(progress.GetPos(), 50000);
    return true;
  }));
}

TEST_F(Jobs, OfTheEngineRunBehindADialog) {
  UseProgressDialogs();
  const bool here = QDRunJob({.text = L"Reading"}, [](QDProgress&) { return IsWindowThread(); });
  EXPECT_FALSE(here);
  QDSetJobRunner({});
}

// The user cannot close it; it goes with its job.
TEST_F(Jobs, KeepTheWaitDialogOpen) {
  QDJobDialog::SetShowDelay(1);
  std::atomic<bool> tried{false};
  QDWaitDlg dialog;
  Script script;
  script.On<QDWaitDlg>([&](User& user, QDWaitDlg& d) {
    user.Press(VK_ESCAPE);
    user.Press(VK_RETURN);
    EXPECT_TRUE(d.IsOK());
    EXPECT_EQ(LayoutFaults(d), std::vector<QDString>());
    tried = true;
  });
  EXPECT_TRUE(RunJob(dialog, [&](QDWaitDlg&) {
    while (!tried) Sleep(1);
    return true;
  }));
}

}  // namespace
