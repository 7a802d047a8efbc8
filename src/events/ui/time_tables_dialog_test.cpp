#include "events/ui/time_tables_dialog.h"

#include "discriminator/slot_controls.h"
#include "events/events_testing.h"
#include "events/ui/editors_testing.h"
#include "events/ui/time_table_dialogs.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/testing/steps.h"
#include "platform/ui/testing/walk.h"

namespace {

using ui::User;
using Tables = QDDlgTimeTableSetup;
using Daily = QDDlgTimeTableDaily;
using Slot = QDDlgEventNewModifySlot;

enum { kSlots = 5615, kAddSlot = 5616, kRemoveSlot = 5617, kModifySlot = 5618, kSwatch = 5619 };
enum { kDayLink = 5718, kSunday = 5636, kYear = 5643, kGrid = 5000 };
enum { kNightRow, kWeekRow, kYearRow };

constexpr char kTables[] =
    "<main><days><day><id>D</id><name>Night</name><color>FFFFFF</color>"
    "<slot><from>09:00</from><to>12:00</to></slot><slot><from>08:00</from><to>10:00</to></slot>"
    "<slot><from>22:00</from><to>24:00</to></slot><slot><from>6:00</from><to>07:00</to></slot>"
    "</day></days>"
    "<weeks><week><id>W</id><name>Week</name><day1>D</day1><day2>Night</day2><day3>gone</day3>"
    "</week></weeks>"
    "<calendars><calendar><id>C</id><name>Year</name><year><year>2030</year><month3><day1>D</day1>"
    "<day2>Night</day2></month3></year></calendar></calendars></main>";

QDDateTime March(int day, int hour = 0) { return {2030, 3, day, hour, 0, 0, 0, 0}; }

class TimeTables : public testing::Test {
 protected:
  TimeTables() { tables_.Parse(kTables); }
  int Edit() { return Tables(nullptr, &tables_).DoModal(); }
  std::string At(const wchar_t* path) const { return XmlOf(tables_.Node(path)); }

  EventsPlant plant_;
  XmlDocument tables_;
};

TEST_F(TimeTables, StayAsTheyAreWithoutAChange) {
  ui::Script script;
  script.On<Tables>(Modifies(kNightRow))
      .On<Daily>([](User& user) { user.DoubleClick(kSlots, 0); })
      .On<Slot>(PressOk)
      .On<Daily>(PressOk);
  script.On<Tables>(Modifies(kYearRow)).On<QDDlgTimeTableYearly>(PressOk);
  script.On<Tables>(Modifies(kWeekRow)).On<QDDlgTimeTableWeekly>(PressCancel);
  script.On<Tables>([](User& user) {
    ClickHeader(user, kRows, 0);
    EXPECT_EQ(RowsOf(user), "Year,Yearly|Week,Weekly|Night,Daily");
    user.Click(IDOK);
  });
  EXPECT_EQ(Edit(), IDCANCEL);
  EXPECT_EQ(At(L""), kTables);
}

TEST_F(TimeTables, KeepTheSlotsOfADayMergedAndInOrder) {
  ui::Script script;
  script.On<Tables>(Modifies(kNightRow))
      .On<Daily>([](User& user) {
        EXPECT_EQ(RowsOf(user, kSlots), "08:00,12:00|22:00,24:00");
        user.DoubleClick(kSlots, 0);
      })
      .On<Slot>([](User& user) { user.Type(5203, L"14"), user.Click(IDOK); })
      .OnMessage(469)
      .On<Slot>(Enters(5207, L"22"))
      .On<Daily>(Clicks(kAddSlot))
      .On<Slot>([](User& user) {
        const auto& grid = user.Window().Item<QDMinuteGrid>(kGrid);
        user.MouseDown(kGrid, Middle(grid.MinutesRect(615, 630)));
        user.MouseMove(kGrid, Middle(grid.MinutesRect(570, 585)));
        user.MouseUp(kGrid, Middle(grid.MinutesRect(570, 585)));
        user.Click(IDOK);
      })
      .On<Daily>(PressOk)
      .On<Tables>(PressOk);
  EXPECT_EQ(Edit(), IDOK);
  EXPECT_EQ(At(L"days/day"),
            "<day><id>D</id><name>Night</name><color>FFFFFF</color><slot><from>09:30</from>"
            "<to>10:30</to></slot><slot><from>14:00</from><to>24:00</to></slot></day>");
}

TEST_F(TimeTables, GiveANewDayANameOfItsOwnAndAskAboutItsColour) {
  ui::Script script;
  script.On<Tables>(Clicks(kAddRow)).On<QDDlgTimeTableWizzard>(Clicks(kDayLink));
  const std::pair<const wchar_t*, int> refused[] = {
      {L"", 32780}, {L"a/b", 32764}, {L"Night", 32779}, {L"Week", 32779}, {L"Year", 32779}};
  for (const auto& [name, text] : refused) script.On<Daily>(Enters(kName, name)).OnMessage(text);
  script.On<Daily>(Enters(kName, L"Noon"))
      .OnMessage(32781, IDNO)
      .On<Daily>(Clicks(kSwatch))
      .OnColour(RGB(255, 128, 0))
      .On<Daily>(PressOk)
      .On<Tables>([](User& user) { user.Pick(kRows, 0), user.Click(kDeleteRow); })
      .OnMessage(32774, IDYES)
      .On<Tables>(PressOk);
  EXPECT_EQ(Edit(), IDOK);
  EXPECT_EQ(At(L"days"), "<days><day><id>" + Narrow(tables_.Value(L"days/day/id")) +
                             "</id><color>0080FF</color><name>Noon</name></day></days>");
  EXPECT_NE(wtoguid(tables_.Value(L"days/day/id")), GUID());
}

TEST_F(TimeTables, NameTheDaysOfAWeekByTheirIds) {
  ui::Script script;
  script.On<Tables>(Modifies(kWeekRow))
      .On<QDDlgTimeTableWeekly>([](User& user) {
        user.Pick(kSunday, L"None");
        user.Pick(kSunday + 6, L"Night");
        user.Click(IDOK);
      })
      .On<Tables>(PressOk);
  EXPECT_EQ(Edit(), IDOK);
  EXPECT_EQ(At(L"weeks/week"),
            "<week><id>W</id><name>Week</name><day2>D</day2><day7>D</day7></week>");
}

TEST_F(TimeTables, SilenceAnEventOnAPaintedDay) {
  ui::Script script;
  script.On<Tables>(Modifies(kYearRow))
      .On<QDDlgTimeTableYearly>([](User& user) {
        auto& year = user.Window().Item<CYear>(kYear);
        year.SetDateValue(March(20));
        user.DoubleClickAt(kYear, Middle(year.DayRect(March(1))));  // without a day type: clears
        user.Pick(kRows, 0);
        user.DoubleClickAt(kYear, Middle(year.DayRect(March(10))));
        user.Click(IDOK);
      })
      .On<Tables>(PressOk);
  ASSERT_EQ(Edit(), IDOK);
  plant_.Load(EventXml(1, "E", "<timeTable>C</timeTable>"), At(L"days") + At(L"calendars"));
  for (const auto& [day, active] : {std::pair(1, 1), {2, 0}, {9, 1}, {10, 0}, {11, 1}}) {
    EXPECT_EQ(plant_.Check(1, March(day, 9)), active) << day;
  }
}

TEST_F(TimeTables, ArePastedHereAndIntoAnotherInstallation) {
  const auto paste = [](User& user) {
    user.Window().GetDlgItem(kRows)->SetFocus();
    user.Press('V', MK_CONTROL);
  };
  ui::Script script;
  script.On<Tables>([&](User& user) {
    user.Pick(kRows, kNightRow);
    user.Window().Item<CListCtrl>(kRows).Select(kWeekRow);
    EXPECT_FALSE(IsEnabled(user, kModifyRow));
    user.Press('C', MK_CONTROL);
    paste(user);
    user.Click(IDOK);
  });
  EXPECT_EQ(Edit(), IDOK);
  EXPECT_NE(tables_.Value(L"days/day?name=Night_1?/id", L"D"), L"D");
  EXPECT_EQ(tables_.Value(L"weeks/week?name=Week_1?/day1"), L"D");

  tables_.Parse("<main></main>");
  script.On<Tables>([&](User& user) { paste(user), user.Click(IDOK); });
  EXPECT_EQ(Edit(), IDOK);
  EXPECT_EQ(tables_.Value(L"weeks/week?name=Week?/day1"), tables_.Value(L"days/day/id", L"?"));

  const auto hold = [](const std::string& text) {
    PutToClipboard(reinterpret_cast<const unsigned char*>(text.c_str()), text.size() + 1);
  };
  script.On<Tables>([&](User& user) {
    hold("<eventsTimeTableClipboard><day><name>Cut</name></day>");
    paste(user);
    hold(
        "<eventsTimeTableClipboard><day><name>night</name></day><week><name>Night</name></week>"
        "<day/><x><name>X</name></x></eventsTimeTableClipboard>");
    paste(user);
    EXPECT_EQ(RowsOf(user), "Night,Daily|night_1,Daily|Night_2,Weekly|Week,Weekly");
    user.Click(IDCANCEL);
  });
  Edit();
}

TEST_F(TimeTables, Walk) {
  const auto list = [this] { Edit(); };
  ui::Walk({
      {"time tables", list},
      {"time table kind", list, {kAddRow}},
      {"time table day", list, {Modifies(kNightRow)}},
      {"time table slot", list, {Modifies(kNightRow), kAddSlot}},
      {"time table week", list, {Modifies(kWeekRow)}},
      {"time table year", list, {Modifies(kYearRow)}},
  });
}

}  // namespace
