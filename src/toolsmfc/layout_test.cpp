#include "toolsmfc/layout.h"

#include <gtest/gtest.h>

#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "platform/ui/testing/script.h"
#include "toolsmfc/arrange.h"

namespace {

using namespace ui;

constexpr Control kControls[] = {
    {Run(1, 6), kPushButton, Numbered(1)},
    {20, kGroupBox, L"Box"},
};
constexpr Template kTable{{100, 100}, kFixedFrame, kControls};

class Layouts : public testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(dialog_.Create(nullptr)); }
  RECT Place(int id) const { return dialog_.GetDlgItem(id)->GetRectIn(dialog_); }
  int Width(int id) const { return Place(id).Width(); }

  CDialog dialog_{kTable};
};

TEST_F(Layouts, ShareWhatTheFixedElementsLeave) {
  struct {
    const char* name;
    int available;
    std::vector<int> sizes;  // fixed pixels, or shares above 1000
    std::vector<int> widths;
  } cases[] = {
      {"two halves", 100, {30, 1050, 20, 1050}, {30, 25, 20, 25}},
      {"no room left", 40, {30, 1050, 20}, {30, 0, 20}},
      {"thirds", 100, {1033, 1034, 1033}, {33, 34, 33}},
      {"a half rounds toward zero", 101, {1050, 1050}, {50, 50}},
  };
  for (const auto& c : cases) {
    QDHoritzontalLayout row(dialog_.Handle());
    int id = 0;
    for (const int size : c.sizes) {
      const int kind = QDLayout::CObject::kWindow | (size > 1000 ? 1 : 0);
      row.AddObject({kind, size % 1000, dialog_.Id2HWND(++id), nullptr});
    }
    row.Layout({0, 0, c.available, 20});
    std::vector<int> widths;
    for (int i = 1; i <= id; ++i) widths.push_back(Width(i));
    EXPECT_EQ(widths, c.widths) << c.name;
  }
}

TEST_F(Layouts, PutTheBoxAroundItsElements) {
  QDVerticalLayout column(dialog_.Handle());
  column.SetBorders(kSmallGap, kSmallGap);
  column.SetBoxControl(20, kSmallGap, true);
  column.AddControl(1, kButtonHeight);
  column.AddControl(2, 100);
  column.Layout({0, 0, 140, 150});
  const int gap = QDLayout::smallGap.cx;
  EXPECT_EQ(Place(20), (RECT{gap, 0, 140 - gap, 150}));
  EXPECT_EQ(Place(1).left, 2 * gap);
  EXPECT_EQ(Place(1).top, QDLayout::charHeight + 5);
  EXPECT_EQ(Place(1).Height(), 28);
  EXPECT_EQ(Place(2).bottom, 150 - gap);
}

TEST_F(Layouts, FitTheWindowToWhatTheyNeed) {
  QDVerticalLayout column(dialog_.Handle());
  QDHoritzontalLayout row(dialog_.Handle());
  row.AddControl(2, 50);
  row.AddControl(3, 50);
  column.AddControl(1, kButtonHeight);
  column.AddGap(kMediumGap);
  column.AddLayout(&row, kButtonHeight);
  FitHeight(dialog_, column);
  EXPECT_EQ(dialog_.GetClientRect().Height(), 2 + 28 + QDLayout::mediumGap.cy + 28);
  EXPECT_EQ(Place(3).bottom, dialog_.GetClientRect().bottom);
}

TEST(Metrics, TurnCodesIntoPixels) {
  QDLayout::SetupMetrics();
  EXPECT_EQ(QDLayout::Gap2Pixels(0), SIZE{});
  EXPECT_EQ(QDLayout::Size2Pixels(-10), (SIZE{38, 38}));
  EXPECT_EQ(QDLayout::Pixels2Size(38), (SIZE{-10, -10}));
  EXPECT_EQ(QDLayout::Gap2Pixels(kTextHeightGap - 1), QDLayout::smallGap);
  EXPECT_EQ(QDLayout::Size2Pixels(kLabelledHeight).cy, 2 * QDLayout::charHeight + 1 + 8);
}

TEST(DialogSize, KeepsTheEdgeThatIsNotDragged) {
  struct {
    UINT edge;
    int width, height;
    RECT corrected;
  } cases[] = {
      {2, 200, 0, {0, 0, 200, 50}},  {1, 200, 0, {-100, 0, 100, 50}}, {2, -300, 0, {0, 0, 300, 50}},
      {5, 0, 80, {0, -30, 100, 50}}, {6, 0, 80, {0, 0, 100, 80}},
  };
  for (const auto& c : cases) {
    RECT rect{0, 0, 100, 50};
    EXPECT_TRUE(CheckDialogSize(c.edge, &rect, c.width, c.height));
    EXPECT_EQ(rect, c.corrected) << c.edge;
  }
}

}  // namespace
