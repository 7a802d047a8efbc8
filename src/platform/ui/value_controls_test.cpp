#include "platform/ui/value_controls.h"

#include <gtest/gtest.h>

#include "platform/ui/dialog.h"
#include "platform/ui/font_families.h"
#include "platform/ui/testing/steps.h"
#include "platform/ui/testing/walk.h"
#include "platform/ui/year_calendar.h"

namespace {

using namespace ui;

enum { kNumber = 10, kArrows, kLevel, kDay, kClock, kAddress, kYear };
constexpr Control kControls[] = {
    {kNumber, kEdit, {}, {.digits = true, .rect = {4, 4, 40, 18}}},
    {kArrows, kSpin, {}, {.rect = {40, 4, 50, 18}}},
    {kLevel, kVerticalSlider, {}, {.rect = {4, 24, 20, 240}}},
    {kDay, kDatePicker, {}, {.rect = {60, 4, 130, 18}}},
    {kClock, kTimePicker, {}, {.rect = {140, 4, 200, 18}}},
    {kAddress, kIpAddress, {}, {.rect = {210, 4, 290, 18}}},
    {kYear, kYearCalendar, L"Year", {.rect = {24, 24, 396, 266}}},
};
constexpr Template kTable{{400, 270}, kFixedFrame, kControls};

QDDateTime Date(int year, int month, int day) { return {year, month, day, 0, 0, 0, 0, 0}; }

class Values : public CDialog {
 public:
  Values() : CDialog(kTable) {}
  LRESULT OnNotify(const Notice& notice) override {
    if (notice.event == Event::kScroll) told += std::to_string(notice.item) + " ";
    if (notice.event == Event::kItem) told += notice.key == VK_SHIFT ? "shift-click " : "click ";
    if (notice.event == Event::kDoubleClick) told += "double ";
    return 0;
  }
  std::string told;
};

class ValueControls : public testing::Test {
 protected:
  ValueControls() {
    dialog.Create(nullptr);
    dialog.GetDlgItem(kNumber)->SetFocus();
    EXPECT_TRUE(WaitFor([&] { return dialog.HasFocus(); }));
  }

  Values dialog;
  User user{dialog};
};

TEST_F(ValueControls, TurnWithTheWheelOnlyWhileTheyHaveTheFocus) {
  dialog.Item<CDateTimeCtrl>(kDay).SetTime(Date(2026, 6, 15));
  for (const int id : {kLevel, kDay}) {
    dialog.told.clear();
    dialog.GetDlgItem(kNumber)->SetFocus();
    user.TurnWheel(id, -1);
    EXPECT_EQ(dialog.told, "") << id;
    dialog.GetDlgItem(id)->SetFocus();
    user.TurnWheel(id, -1);
    EXPECT_NE(dialog.told, "") << id;
  }
}

TEST_F(ValueControls, ASpinGoesOnFromWhatWasTypedAndStopsAtItsEnds) {
  auto& spin = dialog.Item<CSpinButtonCtrl>(kArrows);
  spin.SetBuddy(dialog.GetDlgItem(kNumber));
  spin.SetRange(0, 24);
  spin.SetPos(30);
  EXPECT_EQ(user.Text(kNumber), L"24");
  user.Type(kNumber, L"23");
  for (const int key : {VK_UP, VK_UP, VK_DOWN}) user.Press(key);
  EXPECT_EQ(dialog.told, "24 24 23 ");
  EXPECT_EQ(user.Text(kNumber), L"23");
  user.Type(kNumber, L"99");
  EXPECT_EQ(spin.GetPos(), 24);
}

TEST_F(ValueControls, ASliderHasItsLowerEndAtTheTopAndTellsOnlyOfTheUser) {
  auto& slider = dialog.Item<CSliderCtrl>(kLevel);
  slider.SetRange(10, 250);
  slider.SetPos(300);
  slider.SetFocus();
  user.Press(VK_UP);
  EXPECT_EQ(dialog.told, "249 ");
  user.ClickAt(kLevel, {10, 3});
  EXPECT_LT(slider.GetPos(), 249);
}

TEST_F(ValueControls, APickerKeepsTheHalfOfTheMomentThatItDoesNotShow) {
  const struct {
    int id;
    QDDateTime after;  // its first field has gone up: the month, the hour
  } cases[] = {{kDay, {2024, 4, 10, 2, 30, 15, 0, 0}}, {kClock, {2024, 3, 10, 3, 30, 15, 0, 0}}};
  for (const auto& c : cases) {
    auto& picker = dialog.Item<CDateTimeCtrl>(c.id);
    picker.SetTime({2024, 3, 10, 2, 30, 15, 0, 0});
    picker.SetTime({});
    picker.SetFocus();
    user.Press(VK_UP);
    EXPECT_EQ(picker.GetTime(), c.after) << c.id;
  }
  EXPECT_EQ(dialog.told, "-1 -1 ");
}

TEST_F(ValueControls, AnAddressTakesFourNumbersUpTo255) {
  const struct {
    const wchar_t* typed;
    int numbers;
    uint32_t address;
  } cases[] = {{L"192.168.1.20", 4, 0xC0A80114},
               {L"10.x256.0.1.2", 4, 0x0A19000C},
               {L"10..3", 2, 0x0A000300},
               {L"", 0, 0}};
  auto& field = dialog.Item<CIPAddressCtrl>(kAddress);
  for (const auto& c : cases) {
    user.Type(kAddress, c.typed);
    uint32_t address = 1;
    EXPECT_EQ(field.GetAddress(address), c.numbers);
    EXPECT_EQ(address, c.address);
  }
  field.SetAddress(0xFFFFFF00);
  EXPECT_EQ(user.Text(kAddress), L"255.255.255.0");
}

TEST_F(ValueControls, TheYearBeginsItsWeeksOnMondayOrSunday) {
  auto& year = dialog.Item<CYear>(kYear);
  year.SetDateValue(Date(2024, 1, 1));
  const QDDateTime sunday = Date(2024, 9, 1), monday = Date(2024, 9, 2);
  year.SetStartOfWeek(2);
  EXPECT_GT(year.DayRect(monday).top, year.DayRect(sunday).top);
  const int first_column = year.DayRect(monday).left;
  year.SetStartOfWeek(1);
  EXPECT_EQ(year.DayRect(monday).top, year.DayRect(sunday).top);
  EXPECT_EQ(year.DayRect(sunday).left, first_column);

  year.SetStyleColor(L"off", RGB(200, 40, 40));
  year.SetDayStyle(sunday, L"off");
  const RECT place = year.DayRect(sunday);
  EXPECT_EQ(year.DayFromPos(Middle(place)), sunday);
  const CBitmap picture = year.Grab();
  EXPECT_EQ(picture.Pixel(place.left + 1, place.top + 1), RGB(200, 40, 40));
  Inspect(dialog, "value controls");
}

TEST_F(ValueControls, TheYearIsUsedByMouseAndByKeyboard) {
  auto& year = dialog.Item<CYear>(kYear);
  year.SetMaxDate(Date(2025, 12, 31));
  year.SetDateValue(Date(2024, 1, 1));
  year.EnableDay(Date(2024, 3, 1), false);
  user.DoubleClickAt(kYear, Middle(year.DayRect(Date(2024, 2, 20))));
  user.ClickAt(kYear, Middle(year.DayRect(Date(2024, 2, 21))), MK_SHIFT);
  user.DoubleClickAt(kYear, Middle(year.DayRect(Date(2024, 3, 1))));
  EXPECT_EQ(std::exchange(dialog.told, ""), "click double shift-click ");

  for (const int key : {VK_DOWN, VK_RIGHT, VK_SPACE}) user.Press(key);
  user.Press(VK_SPACE, MK_SHIFT);
  EXPECT_EQ(dialog.told, "click double shift-click ");
  EXPECT_EQ(year.GetDateValue(), Date(2024, 2, 29));
  for (const int key : {VK_NEXT, VK_NEXT}) user.Press(key);
  EXPECT_EQ(year.GetDateValue(), Date(2025, 2, 28));
  user.DoubleClickAt(kYear, Middle(year.ArrowRect(false)));
  EXPECT_EQ(year.GetDateValue(), Date(2023, 2, 28));
}

TEST(FontFamilies, HoldThatOfDialogsWithAllItsFaces) {
  const std::vector<FontFamily> families = InstalledFontFamilies();
  const auto found = std::ranges::find_if(
      families, [](const FontFamily& family) { return family.name == L"DejaVu Sans"; });
  ASSERT_NE(found, families.end());
  EXPECT_EQ(found->faces, 15);
}

}  // namespace
