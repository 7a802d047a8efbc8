#include "platform/ui/frame.h"

#include <gtest/gtest.h>

#include "platform/ui/application.h"
#include "platform/ui/controls.h"
#include "platform/ui/testing/script.h"

namespace {

using namespace ui;

constexpr Control kBarControls[] = {{5600, kListBox}};
constexpr Template kBar{{200, 60}, kChildPage, kBarControls};
constexpr Template kView{{200, 100}, kChildPage};

class Frame : public CFrameWnd {
 public:
  Frame() {
    OnClick(100, [this](const Notice&) -> LRESULT { return ++saved; });
    OnClick(101, [this](const Notice&) -> LRESULT { return ++printed; });
    OnUpdate(101, [this](CCmdUI& command) { command.Enable(saved > 0); });
  }

  bool OnCreateFrame() override {
    CMenu menu;
    CMenu file = menu.AppendPopup(L"&File");
    file.AppendMenu(100, L"&Save\tCtrl+S");
    file.AppendMenu(101, L"&Print");
    file.AppendMenu(102, L"Nobody's");
    more = file.AppendPopup(L"&More");
    SetMenu(menu);
    AddToolBar(tools, L"Tools");
    CImageList pictures(24, 24);
    pictures.Add(CBitmap::Load(70));
    tools.SetImageLists(pictures);
    tools.AddButton(100, 2, L"Save");
    tools.AddButton(101, 3, L"Print");
    SetStatusBar(status);
    status.SetPanes({40, 60});
    SetAccelerators({{Accelerator::kControl, 'S', 100}});
    return bar.Create(*this, CDialogBar::kBottom, L"Warnings");
  }
  void OnInitMenuPopup(CMenu& popup) override {
    if (!(popup == more)) return;
    popup.RemoveAll();
    popup.AppendMenu(100, L"Made when it opened");
  }

  CToolBar tools;
  CStatusBar status;
  CDialogBar bar{kBar};
  CMenu more;
  int saved = 0;
  int printed = 0;
};

class Frames : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(frame_.Create(L"Plant", {0, 0, 800, 500}));
    frame_.ShowWindow();
    frame_.Activate();
    PumpMessages();
  }
  Frame frame_;
};

TEST_F(Frames, EnableCommandsAsTheirHandlersSay) {
  EXPECT_FALSE(frame_.ChooseFromMenu(101));
  EXPECT_FALSE(frame_.ChooseFromMenu(102));
  EXPECT_TRUE(frame_.ChooseFromMenu(100));
  EXPECT_TRUE(WaitFor([&] { return frame_.saved == 1; }));
  EXPECT_TRUE(frame_.ChooseFromMenu(101));
  EXPECT_TRUE(WaitFor([&] { return frame_.printed == 1; }));
}

TEST_F(Frames, PutTheViewBetweenTheirBars) {
  CDialog view(kView);
  ASSERT_TRUE(view.Create(&frame_));
  frame_.SetView(&view);
  PumpMessages();
  const int below = frame_.GetClientRect().bottom - frame_.status.GetHeight();
  const int with_bar = view.GetRectIn(frame_).bottom;
  EXPECT_GE(view.GetRectIn(frame_).top, frame_.tools.GetHeight());
  EXPECT_LT(with_bar, below);
  frame_.bar.ShowBar(false);
  PumpMessages();
  EXPECT_GT(view.GetRectIn(frame_).bottom, with_bar);
  // What the view leaves alone is the frame's business.
  view.SendMessage(WM_COMMAND, 100);
  EXPECT_EQ(frame_.saved, 1);
  frame_.SetView(nullptr);
}

TEST_F(Frames, LeaveTheNextViewItsRoom) {
  CDialog first(kView), second(kView);
  ASSERT_TRUE(first.Create(&frame_));
  ASSERT_TRUE(second.Create(&frame_));
  frame_.SetView(&first);
  frame_.bar.SetDockSize(150);
  PumpMessages();
  const int height = first.GetRectIn(frame_).Height();
  frame_.SetView(nullptr);
  frame_.RecalcLayout();
  PumpMessages();
  frame_.SetView(&second);
  PumpMessages();
  EXPECT_EQ(second.GetRectIn(frame_).Height(), height);
  frame_.SetView(nullptr);
}

// Runs without being seen, as the dialogs of short jobs do, until it has had somebody try the keys.
class Unseen : public CDialog {
 public:
  explicit Unseen(std::function<void()> deeds) : CDialog(kView), deeds_(std::move(deeds)) {}
  bool OnInitDialog() override { return SetTimer(1, 1) == 0; }
  void OnTimer(int) override {
    deeds_();
    EndDialog(IDOK);
  }

 protected:
  bool IsShownAtOnce() const override { return false; }

 private:
  std::function<void()> deeds_;
};

TEST_F(Frames, TakeTheirKeysUnlessADialogRuns) {
  User user(frame_);
  user.Press('S', MK_CONTROL);
  EXPECT_EQ(frame_.saved, 1);
  EXPECT_EQ(Unseen([&] { user.Press('S', MK_CONTROL); }).DoModal(), IDOK);
  EXPECT_EQ(frame_.saved, 1);
}

TEST_F(Frames, RunNoChosenCommandAboveADialog) {
  EXPECT_TRUE(frame_.ChooseFromMenu(100));
  EXPECT_EQ(Unseen([] { PumpMessages(); }).DoModal(), IDOK);
  EXPECT_EQ(frame_.saved, 0);
}

TEST_F(Frames, PopUpMenusThatTellTheirOwner) {
  CMenu menu;
  menu.AppendMenu(100, L"Save");
  Script script;
  script.OnMenu(100).OnMenu(0);
  EXPECT_EQ(menu.TrackPopupMenu({10, 10}, &frame_), 100);
  EXPECT_EQ(menu.TrackPopupMenu({10, 10}, &frame_), 0);
  EXPECT_EQ(frame_.saved, 1);
}

}  // namespace
