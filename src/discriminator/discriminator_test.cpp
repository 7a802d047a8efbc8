#include "driversupport/logged/discriminator.h"

#include <gtest/gtest.h>

#include "discriminator/calendar_dialog.h"
#include "discriminator/discriminator_dialog.h"
#include "discriminator/discriminators_dialog.h"
#include "discriminator/fast_selection_dialog.h"
#include "discriminator/slot_controls.h"
#include "discriminator/tariff_files.h"
#include "discriminator/time_slot_dialog.h"
#include "discriminator/type_dialogs.h"
#include "platform/ui/testing/steps.h"
#include "platform/ui/testing/walk.h"
#include "support/discriminator_index.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/xml/xml_testing.h"
#include "toolsmfc/xml_clipboard.h"

namespace {

using namespace ui;
using Tariffs = CDlgSetupDiscriminators;
using Tariff = CDlgAddModifyDiscriminator;
using Slot = CDlgAddModifyTimeSlot;

enum {
  kGrid = 5000,
  kAdd = 5003,
  kCalendarLink = 5004,
  kRemove = 5005,
  kDaysLink = 5005,
  kHoursLink = 5006,
  kFast = 5007,
  kModify = 5008,
  kHourName = 5009,
  kHourSwatch = 5261,
  kList = 5265,
  kDescription = 5267,
  kBrushes = 5269,
  kName = 5270,
  kYear = 5272,
  kDayName = 5299,
  kRows = 5303,
  kSlotType = 5305,
  kFromHours = 5313,
  kFromMinutes = 5316,
  kToHours = 5320,
  kToMinutesSpin = 5322,
  kToMinutes = 5324,
};

constexpr wchar_t kDayFile[] = L"C:\\Cfg\\Day.XDCT";
constexpr char kDay[] =
    "<main><id>T1</id><name>Day</name><description>Two periods</description><hourTypes>"
    "<hour><id>P</id><name>Peak</name><color>3050e0</color></hour>"
    "<hour><id>V</id><name>Valley</name><color>C08030</color></hour></hourTypes><dayTypes>"
    "<day><id>W</id><name>Work</name><color>80E0FF</color>"
    "<slot><id>V</id><from>00:00</from><to>8:00</to></slot>"
    "<slot><id>gone</id><from>01:00</from><to>02:00</to></slot>"
    "<slot><id>P</id><from>08:00</from><to>20:00</to></slot></day>"
    "<day><id>H</id><name>work</name><color>A0D0A0</color></day></dayTypes><calendar>"
    "<year><year>1999</year><month1><day1>W</day1></month1></year>"
    "<year><year>2010</year><month1><day30>gone</day30><day31>H</day31></month1></year>"
    "</calendar></main>";

QDDateTime Date(int year, int month, int day) { return {year, month, day, 0, 0, 0, 0, 0}; }
void ModifyFirst(User& user) { user.Pick(kRows, 0), user.Click(kModify); }

void DragSlot(User& user, int from, int to) {
  const auto& grid = user.Window().Item<QDMinuteGrid>(kGrid);
  user.MouseDown(kGrid, Middle(grid.MinutesRect(from, from + 15)));
  user.MouseMove(kGrid, Middle(grid.MinutesRect(to, to + 15)));
  user.MouseUp(kGrid, {});
}

class TariffEditor : public testing::Test {
 protected:
  TariffEditor() {
    setup.SetCfgPath(L"C:\\Cfg\\");
    day.Parse(kDay);
  }
  static std::wstring Files() {
    std::wstring names;
    for (const FoundFile& file : FindFiles(L"C:\\Cfg\\*")) names += file.name + L" ";
    return names;
  }
  static QDWString Stored(const wchar_t* file, const wchar_t* path) {
    XmlDocument tariff;
    tariff.Load(QDMeridaneSetup::Get().CfgFile(file));
    return tariff.Value(path);
  }
  XmlNode* Hours() { return day.Node(L"hourTypes"); }
  XmlNode* Days() { return day.Node(L"dayTypes"); }

  const TemporaryRoot root;
  QDMeridaneSetup setup;
  XmlDocument day;
};

TEST_F(TariffEditor, MakesATariffThatTheHistoryReads) {
  Script script;
  script.On<Tariffs>(Clicks(kAdd, IDOK))
      .On<Tariff>([](User& user) {
        user.Type(kName, L"Day");
        Clicks(kHoursLink, kDaysLink, kCalendarLink, IDOK)(user);
      })
      .On<CDlgHourTypes>(Clicks(kAdd, IDOK))
      .On<CDlgAddModifyHourType>([](User& user) {
        user.Click(kHourSwatch);
        Enters(kHourName, L"Peak")(user);
      })
      .OnColour(RGB(255, 128, 0))
      .On<CDlgDayTypes>(Clicks(kAdd, IDOK))
      .On<CDlgAddModifyDayType>([](User& user) {
        user.Type(kDayName, L"Work");
        Clicks(kAdd, kAdd, kAdd, IDOK)(user);
      })
      .On<Slot>([](User& user) { DragSlot(user, 19 * 60 + 45, 8 * 60), user.Click(IDOK); })
      .On<Slot>([](User& user) {
        user.Click(kAdd);
        user.Pick(kSlotType, L"Valley");
        Enters(kToHours, L"8")(user);
      })
      .On<CDlgAddModifyHourType>(Enters(kHourName, L"Valley"))
      .On<Slot>([](User& user) {
        user.Pick(kSlotType, L"Valley");
        DragSlot(user, 20 * 60, 23 * 60 + 45);
        user.Click(IDOK);
      })
      .On<CDlgCalendar>([](User& user) {
        user.Window().Item<CYear>(kYear).SetDateValue(Date(2024, 6, 1));
        Clicks(kFast, IDOK)(user);
      })
      .On<CDlgFastSelection>(Clicks(5276, 5280, 5291, 5314, IDOK));  // Mo, Fr; February, December
  EXPECT_EQ(Tariffs(nullptr).DoModal(), IDOK);

  EXPECT_EQ(Files(), L"Day.XDCT Day.XDCTI ");
  EXPECT_EQ(Stored(L"Day.XDCT", L"hourTypes/hour/color"), L"0080FF");
  std::vector<QDWString> hour_types;
  GetDiscriminatorHourTypes(L"Day", hour_types);
  EXPECT_EQ(hour_types, (std::vector<QDWString>{L"Peak", L"Valley"}));
  const TariffDiscriminator reader(L"Day.XDCT");
  const std::pair<QDDateTime, const wchar_t*> cases[] = {
      {{2024, 2, 5, 7, 59, 0, 0, 0}, L"Valley"},  {{2024, 2, 5, 8, 0, 0, 0, 0}, L"Peak"},
      {{2024, 12, 27, 19, 59, 0, 0, 0}, L"Peak"}, {{2024, 12, 27, 23, 59, 0, 0, 0}, L"Valley"},
      {{2024, 2, 6, 9, 0, 0, 0, 0}, L""},         {{2024, 3, 4, 9, 0, 0, 0, 0}, L""},
  };
  for (const auto& [time, type] : cases) EXPECT_EQ(reader.At(time).type, type) << time.Seconds();
}

TEST_F(TariffEditor, ARenameKeepsTheIdAndLeavesNoOldFile) {
  root.Write(kDayFile, kDay);
  root.Write(L"C:\\Cfg\\Day.XDCTI", "<hourTypes></hourTypes>");
  root.Write(L"C:\\Cfg\\Other.XDCT", kDay);
  Script script;
  for (const auto& [name, message] :
       {std::pair{L"", 32363}, {L"..\\x", 32764}, {L"a[", 64755}, {L"OTHER", 32365}}) {
    script.On<Tariff>(Enters(kName, name)).OnMessage(message);
  }
  script
      .On<Tariff>([](User& user) { user.Type(kName, L"Night"), Enters(kDescription, L"\"")(user); })
      .OnMessage(32366)
      .On<Tariff>(Enters(kDescription, L"a,\\b"))
      .OnMessage(471, IDYES)  // its file names types that are gone
      .On<Tariff>(Enters(kName, L"NIGHT"))
      .OnMessage(471, IDYES);
  EXPECT_EQ(Tariff(nullptr, kDayFile).DoModal(), IDOK);
  EXPECT_EQ(Files(), L"Night.XDCT Night.XDCTI Other.XDCT ");
  EXPECT_EQ(Tariff(nullptr, L"C:\\Cfg\\Night.XDCT").DoModal(), IDOK);
  EXPECT_EQ(Files(), L"NIGHT.XDCT NIGHT.XDCTI Other.XDCT ");
  EXPECT_EQ(Stored(L"Night.XDCT", L"id"), L"T1");
}

TEST_F(TariffEditor, HasNoIndexOfTheFormerTariffWhileTheNewOneIsStored) {
  root.Write(L"C:\\Cfg\\Day.XDCTI", "<hourTypes></hourTypes>");
  root.Write(L"C:\\Cfg\\Day.XDCT\\x", "");  // a folder: storing ends here, as by a kill
  EXPECT_FALSE(StoreTariff(day, L"Day"));
  EXPECT_EQ(Files(), L"Day.XDCT ");
}

TEST_F(TariffEditor, PutsAFileAsideThatItCannotRead) {
  root.Write(kDayFile, "<main><id>");
  Script script;
  script.On<Tariff>(Clicks(IDOK));
  EXPECT_EQ(Tariff(nullptr, kDayFile).DoModal(), IDOK);
  EXPECT_EQ(Files(), L"Day.XDCT Day.XDCT.1 Day.XDCTI ");
  EXPECT_EQ(root.Read(L"C:\\Cfg\\Day.XDCT.1"), "<main><id>");
}

TEST_F(TariffEditor, PastesUnderFreeAndSafeNamesAndRemoves) {
  root.Write(kDayFile, kDay);
  Script script;
  script
      .On<Tariffs>([](User& user) {
        for (const int key : {'C', 'V'}) user.Press(key, MK_CONTROL);
        user.Press(VK_ESCAPE);
      })
      .On<Tariffs>([](User& user) {
        XmlDocument pasted;
        pasted.Create(L"discriminatorClipboard");
        for (const wchar_t* name : {L"..\\x", L"day", L"", L"Day_2"}) {
          pasted.Root()->NewChild(L"discriminator")->SetValue(L"main/name", name);
        }
        PutXmlToClipboard(*pasted.Root());
        user.Press('V', MK_CONTROL);
        user.Press(VK_DELETE);
        user.Close();
      })
      .OnMessage(32368, IDYES);
  EXPECT_EQ(Tariffs(nullptr).DoModal(), IDOK);
  EXPECT_EQ(Stored(L"Day_1.XDCT", L"id").GetLength(), 36);
  EXPECT_EQ(Stored(L"Day_1.XDCT", L"name"), L"Day_1");
  EXPECT_EQ(Stored(L"Day_1.XDCTI", L"hour/name"), L"Peak");
  EXPECT_EQ(Tariffs(nullptr).DoModal(), IDOK);
  EXPECT_EQ(Files(), L"Day_1.XDCT Day_1.XDCTI day_2.XDCT Day_2_1.XDCT ");
  EXPECT_TRUE(FindFiles(L"C:\\x*").empty());
}

TEST_F(TariffEditor, CancelDiscardsAllThatWasConfirmedBelowIt) {
  root.Write(kDayFile, kDay);
  Script script;
  const auto edit_slot = [&script](int day_button) {
    script.On<CDlgDayTypes>([](User& user) { ModifyFirst(user), user.Click(IDOK); })
        .On<CDlgAddModifyDayType>([=](User& user) { ModifyFirst(user), user.Click(day_button); })
        .On<Slot>([](User& user) { user.Click(kAdd), Enters(kToHours, L"7")(user); })
        .On<CDlgAddModifyHourType>(Enters(kHourName, L"Flat"));
  };
  script.On<Tariff>(Clicks(kDaysLink, kCalendarLink, IDCANCEL));
  edit_slot(IDOK);
  script.OnMessage(471, IDYES).On<CDlgCalendar>(Clicks(IDOK));
  EXPECT_EQ(Tariff(nullptr, kDayFile).DoModal(), IDCANCEL);
  EXPECT_EQ(root.Read(kDayFile), kDay);

  script.On<Tariff>(Clicks(kDaysLink, IDOK));
  edit_slot(IDCANCEL);
  script.OnMessage(471, IDYES);
  EXPECT_EQ(Tariff(nullptr, kDayFile).DoModal(), IDOK);
  EXPECT_TRUE(root.Read(kDayFile).ends_with(kDay));
}

TEST_F(TariffEditor, ATypeThatIsAddedAgainKeepsItsHours) {
  root.Write(kDayFile, kDay);
  Script script;
  script.On<Tariff>(Clicks(kHoursLink, IDOK))
      .On<CDlgHourTypes>([](User& user) {
        for (const int row : {0, 0}) user.Pick(kRows, row), user.Click(kRemove);
        Clicks(kAdd, kAdd, IDOK)(user);
      })
      .On<CDlgAddModifyHourType>(Enters(kHourName, L"Peak"))
      .On<CDlgAddModifyHourType>(Enters(kHourName, L"Flat"))
      .OnMessage(471, IDNO)  // "Valley" has left its hours to nobody
      .On<Tariff>([](User& user) { user.Press(VK_ESCAPE); })
      .OnMessage(32472, IDNO);
  EXPECT_EQ(Tariff(nullptr, kDayFile).DoModal(), IDCANCEL);

  script
      .On<CDlgHourTypes>([](User& user) {
        user.Pick(kRows, 0);
        Clicks(kRemove, kAdd, IDOK)(user);
      })
      .On<CDlgAddModifyHourType>(Enters(kHourName, L"Peak"));
  EXPECT_EQ(CDlgHourTypes(nullptr, Hours()).DoModal(), IDOK);
  EXPECT_EQ(ChildWith(*Hours(), L"name", L"Peak")->Value(L"id"), L"P");
}

TEST_F(TariffEditor, EscapeAsksBeforeWorkIsLost) {
  const auto escape = [](User& user) { user.Press(VK_ESCAPE); };
  Script script;
  script.On<Tariff>([&](User& user) { user.Type(kName, L"Day"), escape(user); })
      .OnMessage(32472, IDCANCEL)
      .On<Tariff>(Clicks(IDCANCEL));
  EXPECT_EQ(Tariff(nullptr).DoModal(), IDCANCEL);
  script.On<CDlgDayTypes>([&](User& user) { ModifyFirst(user), user.Click(kRemove), escape(user); })
      .On<CDlgAddModifyDayType>([&](User& user) { user.Type(kDayName, L"Rest"), escape(user); })
      .OnMessage(32472, IDNO)
      .OnMessage(32472, IDNO);
  EXPECT_EQ(CDlgDayTypes(nullptr, Days(), Hours()).DoModal(), IDCANCEL);
  script
      .On<CDlgCalendar>([&](User& user) {
        auto& year = user.Window().Item<CYear>(kYear);
        year.SetDateValue(Date(2012, 1, 1));
        user.DoubleClickAt(kYear, Middle(year.DayRect(Date(2012, 3, 9))));
        escape(user);
      })
      .OnMessage(32472, IDYES);
  EXPECT_EQ(CDlgCalendar(nullptr, day.Node(L"calendar"), Days()).DoModal(), IDOK);
  EXPECT_NE(XmlOf(day.Node(L"calendar")).find("<day9>H</day9>"), std::string::npos)
      << XmlOf(day.Node(L"calendar"));  // the first type of day was chosen
}

TEST_F(TariffEditor, TellsWhichNamesAreNew) {
  root.Write(kDayFile, kDay);
  Script script;
  std::vector<TariffRename> told;
  script.On<Tariffs>([](User& user) { user.Click(kModify); })
      .On<Tariff>([](User& user) { user.Click(kHoursLink), Enters(kName, L"Night")(user); })
      .On<CDlgHourTypes>([](User& user) { ModifyFirst(user), user.Click(IDOK); })
      .On<CDlgAddModifyHourType>(Enters(kHourName, L"Top"))
      .OnMessage(471, IDYES)
      .On<Tariffs>([&](User& user) {
        EXPECT_EQ(told.size(), 1u);  // before the list closes
        user.Click(IDOK);
      });
  Tariffs(nullptr, [&](const TariffRename& rename) { told.push_back(rename); }).DoModal();
  ASSERT_EQ(told.size(), 1u);
  EXPECT_EQ(told[0].from, L"Day");
  EXPECT_EQ(told[0].to, L"Night");
  EXPECT_EQ(told[0].hour_types, (std::vector<std::pair<QDWString, QDWString>>{{L"Peak", L"Top"}}));
}

TEST_F(TariffEditor, JudgesTheNameAndColourOfAnHourType) {
  Script script;
  using Hour = CDlgAddModifyHourType;
  script.On<CDlgHourTypes>(
      [](User& user) { user.Click(kAdd), ModifyFirst(user), user.Click(kRemove); });
  for (const auto& [name, message] :
       {std::pair{L"", 477}, {L"a@b", 483}, {L"a]", 64755}, {L"Peak", 466}}) {
    script.On<Hour>(Enters(kHourName, name)).OnMessage(message);
  }
  script.On<Hour>([](User& user) { user.Click(kHourSwatch), Enters(kHourName, L"peak")(user); })
      .OnColour(0x3050E0)
      .OnMessage(465, IDNO)
      .On<Hour>(Clicks(IDOK))
      .OnMessage(465, IDYES)
      .On<Hour>(Clicks(IDOK))  // its shared colour has not changed
      .On<CDlgHourTypes>(Clicks(kAdd, IDOK))
      .On<Hour>(Clicks(IDCANCEL));
  EXPECT_EQ(CDlgHourTypes(nullptr, Hours()).DoModal(), IDOK);
  std::wstring names;
  for (const XmlNode* hour : Hours()->Childs()) names += hour->Value(L"name").Text();
  EXPECT_EQ(names, L"Valleypeak");
}

TEST_F(TariffEditor, JudgesTheSlotsOfADay) {
  const struct {
    const wchar_t *from, *to;  // beside 00:00 to 20:00
    int message;
  } cases[] = {
      {L"20:00", L"24:00", 0},   {L"20:00", L"23:59", 471}, {L"19:30", L"24:00", 470},
      {L"7:00", L"7:30", 470},   {L"24:30", L"24:30", 467}, {L"20:75", L"22:00", 468},
      {L"22:00", L"21:00", 469},
  };
  for (const auto& c : cases) {
    XmlDocument work(*Days()->Node(L"day"));
    XmlNode* slot = work.Root()->NewChild(L"slot");
    slot->SetValue(L"id", L"V");
    slot->SetValue(L"from", c.from);
    slot->SetValue(L"to", c.to);
    Script script;
    const bool refused = c.message && c.message != 471;
    if (refused) script.OnMessage(c.message);  // already when it opens
    script.On<CDlgAddModifyDayType>(PressOk);
    if (c.message) script.OnMessage(c.message, refused ? IDOK : IDNO).On<CDialog>(Clicks(IDCANCEL));
    EXPECT_EQ(CDlgAddModifyDayType(nullptr, work.Root(), Days(), Hours()).DoModal(),
              c.message ? IDCANCEL : IDOK);
    EXPECT_FALSE(work.Node(L"slot?id=gone?"));
  }
}

TEST_F(TariffEditor, ASlotEndsAt24AtTheLatest) {
  XmlNode* slot = Days()->Node(L"day/slot");
  Script script;
  script
      .On<Slot>([](User& user) {
        EXPECT_EQ(user.Text(kToHours), L"8");
        user.Type(kFromMinutes, L"75");
        Enters(kFromHours, L"9")(user);
      })
      .OnMessage(469)
      .On<Slot>([](User& user) {
        user.Type(kToMinutes, L"30");
        user.Type(kToHours, L"30");
        user.Press(VK_TAB);
        EXPECT_FALSE(user.Window().GetDlgItem(kToMinutesSpin)->IsWindowEnabled());
        user.Click(IDOK);
      })
      .On<Slot>(Clicks(IDOK, IDCANCEL))
      .OnMessage(480);
  EXPECT_EQ(Slot(nullptr, Hours(), slot, 0).DoModal(), IDOK);
  EXPECT_EQ(XmlOf(slot), "<slot><id>V</id><from>09:59</from><to>24:00</to></slot>");
  Hours()->Reset();
  EXPECT_EQ(Slot(nullptr, Hours(), slot, 0).DoModal(), IDCANCEL);
}

TEST_F(TariffEditor, PaintsTheCalendarAndKeepsYearsThatItCannotShow) {
  Script script;
  script.On<CDlgCalendar>([](User& user) {
    auto& year = user.Window().Item<CYear>(kYear);
    const auto at = [&year](int day) { return Middle(year.DayRect(Date(2012, 3, day))); };
    year.SetDateValue(Date(2012, 1, 1));
    user.Pick(kBrushes, 0);
    user.ClickAt(kYear, at(20));
    user.ClickAt(kYear, at(12));
    user.ClickAt(kYear, at(9), MK_SHIFT);
    user.Pick(kBrushes, 1);
    user.DoubleClickAt(kYear, at(9));
    user.Window().Item<CListCtrl>(kBrushes).Select(1, false);
    user.DoubleClickAt(kYear, at(11));
    user.Click(IDOK);
  });
  EXPECT_EQ(CDlgCalendar(nullptr, day.Node(L"calendar"), Days()).DoModal(), IDOK);
  EXPECT_EQ(XmlOf(day.Node(L"calendar")),
            "<calendar><year><year>1999</year><month1><day1>W</day1></month1></year>"
            "<year><year>2010</year><month1><day31>H</day31></month1></year>"
            "<year><year>2011</year></year><year><year>2012</year>"
            "<month3><day9>H</day9><day10>W</day10><day12>W</day12></month3></year></calendar>");
}

TEST_F(TariffEditor, PaintsARangeOverTheTurnOfTheYear) {
  day.Node(L"calendar")->Reset();
  Script script;
  script.On<CDlgCalendar>([](User& user) {
    auto& year = user.Window().Item<CYear>(kYear);
    const auto click = [&](const QDDateTime& date, int keys) {
      user.ClickAt(kYear, Middle(year.DayRect(date)), keys);
    };
    year.SetDateValue(Date(2012, 6, 1));
    user.Pick(kBrushes, 0);
    click(Date(2012, 12, 30), 0);
    user.ClickAt(kYear, Middle(year.ArrowRect(true)));
    click(Date(2013, 1, 2), MK_SHIFT);
    user.Click(IDOK);
  });
  EXPECT_EQ(CDlgCalendar(nullptr, day.Node(L"calendar"), Days()).DoModal(), IDOK);
  EXPECT_EQ(XmlOf(day.Node(L"calendar")),
            "<calendar><year><year>2012</year><month12><day30>W</day30><day31>W</day31></month12>"
            "</year><year><year>2013</year><month1><day1>W</day1><day2>W</day2></month1></year>"
            "</calendar>");
}

TEST_F(TariffEditor, FastSelectionTakesBothFormsOfDayTypesAndOnlyItsMonths) {
  Days()->NewChild(L"other");
  Days()->NewChild(L"Day")->SetValue(L"Name", L"Feast");
  CDlgFastSelection dialog(nullptr, Days(), 2024);
  EXPECT_FALSE(dialog.SetMaxMinMonth(5, 3));
  EXPECT_TRUE(dialog.SetMaxMinMonth(3, 5));
  Script script;
  script.On<CDlgFastSelection>([](User& user) {
    for (const int id : {5291, 5295}) EXPECT_FALSE(user.Window().GetDlgItem(id)->IsWindowEnabled());
    user.Pick(5005, L"Feast");
    Clicks(5281, 5282, 5292, 5294, IDOK)(user);
  });
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(std::tuple(dialog.dayType, dialog.weekDays, dialog.months),
            std::tuple(2, 0x60u, 0x14u));
}

TEST_F(TariffEditor, TheClockShowsSlotsAndMinuteCells) {
  using Slots = std::vector<QDDayCtrl::STagSlot>;
  QDDayCtrl clock;
  const uint8_t cells[] = {2, 0, 2, 0, 1, 1, 0, 0};
  clock.Setup(cells, 8);
  EXPECT_EQ(clock.Slots(), (Slots{{1, 4, 0xFF}, {6, 7, 0xFF}}));

  constexpr Template kHost{{300, 150}, kFixedFrame};
  CDialog host(kHost);
  host.Create(nullptr);
  clock.CreateChild(&host, {1, kDayClock}, {0, 0, 440, 220});
  clock.Setup(Days()->Node(L"day"), Hours());
  const CBitmap picture = clock.Grab();
  const auto at = [&](bool afternoon, int right, int down) {
    const POINT centre = Middle(clock.CalcViewport(afternoon));
    return picture.Pixel(centre.x + right, centre.y + down);
  };
  EXPECT_EQ(at(false, 40, -40), 0xFFu);     // half past one: no such hour type
  EXPECT_EQ(at(false, 0, 40), 0xC08030u);   // six
  EXPECT_EQ(at(false, -40, 0), 0x3050E0u);  // nine
  EXPECT_EQ(at(true, 0, 40), 0x3050E0u);    // six in the evening
  EXPECT_EQ(at(true, -40, 0), 0x00FF00u);   // nine: the face
}

TEST_F(TariffEditor, Walk) {
  root.Write(kDayFile, kDay);
  const auto list = [] { Tariffs(nullptr).DoModal(); };
  Walk({
      {"tariffs", list},
      {"tariff", list, {kModify}},
      {"tariff hour types", list, {kModify, kHoursLink}},
      {"tariff hour type", list, {kModify, kHoursLink, &ModifyFirst}},
      {"tariff day types", list, {kModify, kDaysLink}},
      {"tariff day type", list, {kModify, kDaysLink, &ModifyFirst}},
      {"tariff slot", list, {kModify, kDaysLink, &ModifyFirst, &ModifyFirst}},
      {"tariff calendar", list, {kModify, kCalendarLink}},
      {"tariff fast selection", list, {kModify, kCalendarLink, kFast}},
  });
}

}  // namespace
