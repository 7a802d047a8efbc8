#include <gtest/gtest.h>

#include "platform/ui/application.h"
#include "platform/ui/dialog.h"
#include "platform/ui/testing/steps.h"
#include "platform/ui/testing/walk.h"
#include "tools/texts/locale_information.h"
#include "toolsmfc/align_control.h"
#include "toolsmfc/list_border.h"
#include "toolsmfc/list_controls.h"
#include "toolsmfc/marking_calendar.h"

namespace {

using namespace ui;

enum { kYear = 10, kAlign, kFrame, kCells, kRows, kButtons };
constexpr ListColumn kColumns[] = {{L"Name", 70}, {L"Number", 70}};
constexpr Control kControls[] = {
    {kYear, kMarkingCalendar, {}, {.rect = {4, 4, 404, 284}}},
    {kAlign, kAlignPicker},
    {kFrame, kListBorder, L"Zones"},
    {kCells, kEditableList, {}, {.columns = kColumns, .columnCount = 2}},
    {Run(kButtons, 3), kPushButton, Numbered(1)},
    {kRows, kDragList, {}, {.multiple = true, .noHeader = true, .rect = {410, 210, 530, 280}}},
};
constexpr Template kTable{{540, 290}, kFixedFrame, kControls};

constexpr COLORREF kRed = RGB(255, 80, 80);
constexpr COLORREF kBlue = RGB(120, 120, 255);
QDDateTime March(int day) { return {2024, 3, day, 0, 0, 0, 0, 0}; }

class Kit : public CDialog {
 public:
  Kit() : CDialog(kTable) {
    OnMessage(WM_ALIGN_CHANGED, [this](WPARAM across, LPARAM down) {
      return told += std::to_string(across) + "," + std::to_string(down) + " ", 0;
    });
    On(Event::kEdit, kCells, [](const Notice& notice) -> LRESULT { return notice.column == 0; });
    On(Event::kEdited, kCells,
       [](const Notice& notice) -> LRESULT { return notice.text[0] != L'0'; });
  }
  bool OnInitDialog() override {
    GetDlgItem(kAlign)->MoveWindow({620, 6, 714, 70});
    auto& frame = Item<CListBorder>(kFrame);
    frame.SetMargin(5);
    frame.LinkControl(GetDlgItem(kCells), false);
    for (int i = 0; i < 3; ++i) frame.LinkControl(GetDlgItem(kButtons + i), true);
    frame.MoveWindow({610, 80, 810, 330});
    for (int row = 0; row < 20; ++row) {
      for (const int list : {kCells, kRows}) Item<CListCtrl>(list).InsertItem(row, L"Zone");
    }
    return true;
  }
  std::string told;
};

class KitControls : public testing::Test {
 protected:
  KitControls() {
    localeInformationWide.firstDayOfWeek = 1;
    dialog.Create(nullptr);
    localeInformationWide.firstDayOfWeek = 2;
    EXPECT_TRUE(WaitFor([&] { return dialog.HasFocus(); }));
    Year().SetMinYear(2024);
    Year().SetMaxYear(2024);
    Year().SetSelType(kRed, L"r");
  }
  QDCalendar& Year() { return dialog.Item<QDCalendar>(kYear); }
  // The ids of the days of March from the 15th to the 20th.
  std::wstring Marks() {
    std::wstring marks;
    for (int day = 15; day <= 20; ++day) {
      marks += *Year().GetIdDay(March(day)) ? Year().GetIdDay(March(day)) : L".";
    }
    return marks;
  }

  Kit dialog;
  User user{dialog};
};

TEST_F(KitControls, ADragMarksTheDaysUpToTheMouseAndGivesBackThoseItLeaves) {
  Year().SetSelType(kBlue, L"b");
  Year().Select(March(19));
  Year().Disable(March(16));
  Year().SetSelType(kRed, L"r");
  user.MouseDown(kYear, Middle(Year().DayRect(March(15))));
  user.MouseMove(kYear, Middle(Year().DayRect(March(20))));
  EXPECT_EQ(Marks(), L"r.rrrr");
  user.MouseMove(kYear, Middle(Year().DayRect(March(17))));
  user.MouseUp(kYear, Middle(Year().DayRect(March(17))));
  EXPECT_EQ(Marks(), L"r.r.b.");

  user.ClickAt(kYear, Middle(Year().MonthNameRect(3)));
  EXPECT_EQ(Marks(), L"...rrr");
  user.ClickAt(kYear, Middle(Year().WeekdayRect(3, 1)));  // Mondays, after Sundays
  EXPECT_EQ(Marks(), L"....rr");
  Inspect(dialog, "kit controls");
  Year().SetDisableUnselect(true);
  user.ClickAt(kYear, Middle(Year().YearRect()));
  EXPECT_EQ(Marks(), L"r.rrrr");
}

TEST_F(KitControls, TheCalendarKnowsOnlyItsYears) {
  const QDDateTime later(2025, 1, 2, 13, 0, 0, 0, 0);
  EXPECT_FALSE(Year().Select(March(1), later));
  EXPECT_FALSE(Year().Select(March(2), March(1)));
  EXPECT_FALSE(dialog.GetDlgItem(kYear)->GetDlgItem(100)->IsWindowEnabled());
  QDDateTime first, last;
  Year().GetFirstSelectedDay(first);
  EXPECT_FALSE(first.Valid());

  Year().SetMaxYear(2035);
  EXPECT_TRUE(Year().Select(March(1), later));
  EXPECT_FALSE(Year().Select({2030, 1, 1, 0, 0, 0, 0, 0}));
  Year().GetFirstSelectedDay(first);
  Year().GetLastSelectedDay(last);
  EXPECT_EQ(first, March(1));
  EXPECT_EQ(last, QDDateTime(2025, 1, 2, 0, 0, 0, 0, 0));
  User(Year()).ClickAt(100, {400, 10});
  EXPECT_EQ(Year().GetYear(), 2025);
}

TEST_F(KitControls, TheAlignmentPickerTellsOfEveryOtherCell) {
  auto& picker = dialog.Item<QDAlignCtrl>(kAlign);
  for (const POINT point : {POINT{20, 41}, {20, 50}, {40, 0}, {70, 10}})
    user.ClickAt(kAlign, point);
  picker.SetMode(QDAlignCtrl::kVertical);
  picker.SetHoritzontalControlAlign(QDAlignCtrl::kRight);
  picker.SetHoritzontalAlign(QDAlignCtrl::kLeft);
  for (const POINT point : {POINT{69, 30}, {70, 30}}) user.ClickAt(kAlign, point);
  picker.SetFocus();
  for (const int key : {VK_LEFT, VK_DOWN, VK_DOWN}) user.Press(key);
  PumpMessages();
  EXPECT_EQ(dialog.told, "1,8 16,4 16,16 16,8 ");
}

TEST_F(KitControls, ABorderPlacesItsButtonsInRows) {
  const auto place = [this](int id) { return dialog.GetDlgItem(id)->GetRectIn(dialog); };
  EXPECT_EQ(place(kCells), (RECT{617, 99, 803, 267}));
  EXPECT_EQ(place(kButtons), (RECT{617, 272, 705, 295}));
  EXPECT_EQ(place(kButtons + 1), (RECT{710, 272, 803, 295}));
  EXPECT_EQ(place(kButtons + 2), (RECT{617, 300, 803, 323}));
}

TEST_F(KitControls, ASecondClickEditsACellIfTheDialogAgrees) {
  auto& list = dialog.Item<CEditableList>(kCells);
  const auto click = [&](int column) {
    user.ClickAt(kCells, Middle(list.GetSubItemRect(1, column)));
    return list.IsEditing();
  };
  EXPECT_FALSE(click(1));
  EXPECT_FALSE(click(0));
  const struct {
    const wchar_t* typed;
    int key;
    const wchar_t* stays;
  } cases[] = {{L"12", VK_RETURN, L"12"},
               {L"13", VK_ESCAPE, L"12"},
               {L"0", VK_RETURN, L"12"},
               {L"14", 0, L"14"}};
  for (const auto& c : cases) {
    ASSERT_TRUE(click(1));
    User(list).Type(100, c.typed);
    c.key ? user.Press(c.key) : user.Click(kButtons);
    EXPECT_FALSE(list.IsEditing());
    EXPECT_EQ(list.GetItemText(1, 1), c.stays);
  }
  EXPECT_TRUE(dialog.IsWindowVisible());
}

TEST_F(KitControls, ADragImageHoldsTheSelectedRowsInSight) {
  auto& list = dialog.Item<QDListCtrl>(kRows);
  EXPECT_TRUE(list.CreateDragImageEx().IsEmpty());
  for (const int row : {1, 3, 19}) list.Select(row);
  POINT origin;
  const CBitmap image = list.CreateDragImageEx(&origin);
  EXPECT_EQ(origin.y, list.GetItemRect(1).top);
  EXPECT_EQ(image.Height(), list.GetItemRect(3).bottom - origin.y);
  EXPECT_NE(image.Pixel(60, 2), kMagenta);
  EXPECT_EQ(image.Pixel(60, image.Height() / 2), kMagenta);
}

}  // namespace
