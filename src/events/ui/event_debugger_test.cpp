#include "events/ui/event_debugger.h"

#include "core/debug_info.h"
#include "events/events_testing.h"
#include "events/ui/editors_testing.h"

namespace {

class EventChecker : public testing::Test {
 protected:
  // The types of the warnings: "34 35 ".
  std::string Check() {
    warnings_.Invalidate();
    QDEventDebugger().Debug();
    std::string types;
    for (int i = 0; i < warnings_.Size(); ++i) types += Format("%d ", warnings_.WarningType(i));
    return types;
  }
  std::string Line(int index) {
    QDWString text;
    return Narrow(warnings_.WarningStr(index, text));
  }

  EventsPlant plant_;
  QDDebugInfo warnings_;
};

std::string Force(const char* variable, const char* value) {
  return Format("<force><variable>%s</variable><value>%s</value></force>", variable, value);
}
std::string At(const char* moment, const std::string& actions) {
  return Format("<actions><%s>%s</%s></actions>", moment, actions, moment);
}

TEST_F(EventChecker, WarnsOfWhatAnEventCannotUse) {
  EXPECT_EQ(Check(), "") << "without files";
  plant_.root.Write(L"C:\\Cfg\\1.Roof.XSCN", "<main/>");
  const std::string mail = At("activate", "<mail/>");
  const std::string device = At("acknowledge", "<device><name>Gone</name></device>");
  const struct {
    std::string condition, rest, types;
  } cases[] = {
      {"", mail, "32 "},
      {"[Plc.A]", mail, "31 "},
      {"[Gone.A]==1", "", "31 "},
      {"1==1", "<conditionStop/>" + mail, "37 "},
      {"1==1", "<conditionStop>1==</conditionStop>" + mail, "36 "},
      {"1==1", "<timeTable>W</timeTable>", ""},
      {"1==1", "<timeTable>Week</timeTable>", ""},
      {"1==1", "<timeTable>week</timeTable>" + mail, "33 "},
      {"1==1", "<arguments><a><value>1==1</value></a><a/></arguments>" + mail, "34 34 35 "},
      {"1==1", At("while", Force("[Plc.Out]", "1==1") + Force("[Plc.Level]", "2") + "<beep/>"), ""},
      {"1==1", At("while", Force("[Plc.Level]", "1==1") + Force("[Plc.A]", "1") + Force("", "")),
       "35 35 35 "},
      {"1==1", At("while", "<screen><name>Roof</name></screen><report><name>Roof</name></report>"),
       "35 "},
      {"1==1", device, ""},
      {"1==1", "<notify>T</notify>" + device, "35 "},
  };
  for (const auto& c : cases) {
    plant_.Load(EventXml(1, "E", c.rest, c.condition),
                "<weeks><week><id>W</id><name>Week</name></week></weeks>");
    EXPECT_EQ(Check(), c.types) << c.condition << c.rest;
  }
  EXPECT_EQ(Narrow(warnings_.Info(0)), TestId(1));
  EXPECT_EQ(Line(0),
            "E:  Actions of the server. On acknowledgement, action \"Device\": The device does not "
            "exist. Do you want to continue?");
}

TEST_F(EventChecker, TellsTheFaultThatItHasFound) {
  const struct {
    std::string condition, rest, line;
  } cases[] = {
      {"", "", "E: The event has no condition."},
      {"[Gone.A]==1", "", "E: The condition of the event is not valid. "},
      {"1==1", "<conditionStop/>", "E: The stop condition of the event is empty."},
      {"1==1", "<conditionStop>1==</conditionStop>",
       "E: The stop condition of the event is not valid. "},
      {"1==1", "<timeTable>Gone</timeTable>", "E: The time table of the event does not exist."},
  };
  for (const auto& c : cases) {
    plant_.Load(EventXml(1, "E", c.rest, c.condition));
    Check();
    ASSERT_EQ(warnings_.Size(), 1) << c.line;
    EXPECT_TRUE(Line(0).starts_with(c.line)) << Line(0);
  }
}

TEST_F(EventChecker, WarnsOfATimeTableWhoseDaysAreGone) {
  const int year = QDDateTime::LTC().Year();
  const auto calendar = [](int year, const char* day) {
    return Format(
        "<calendars><calendar><id>T</id><name>N</name><year><year>%d</year><month3><day31>"
        "%s</day31></month3></year></calendar></calendars>",
        year, day);
  };
  const char* const week =
      "<weeks><week><id>T</id><name>N</name><day1>D</day1><day7>%s</day7></week></weeks>";
  const std::pair<std::string, const char*> cases[] = {
      {Format(week, "Night"), ""},     {Format(week, ""), ""},
      {Format(week, "Gone"), "35 "},   {calendar(year, "D"), ""},
      {calendar(year, "Gone"), "35 "}, {calendar(year - 1, "Gone"), ""},
  };
  for (const auto& [table, types] : cases) {
    plant_.Load(EventXml(1, "E", "<timeTable>T</timeTable>", "1==1"),
                "<days><day><id>D</id><name>Night</name></day></days>" + table);
    EXPECT_EQ(Check(), types) << table;
  }
}

TEST_F(EventChecker, TellsOfAMailThatNoServerWouldTake) {
  plant_.Load(EventXml(
      1, "E", At("activate", "<mail><message>m</message><address>a@plant</address></mail>"),
      "1==1"));
  EXPECT_EQ(Check(), "35 ");
  plant_.SetMailServer();
  EXPECT_EQ(Check(), "");
}

TEST_F(EventChecker, FindsEachKindOfActionThatEditorsOfferInTheEngineToo) {
  for (const ActionElement& kind : kActionElements) {
    const std::string tag = WideToUtf8(kind.tag);
    XmlDocument whole;
    ASSERT_TRUE(whole.Parse(Format("<%s><variable>[Plc.Out]</variable><value>1</value><command>a"
                                   "</command><name>a</name><address>a@b</address></%s>",
                                   tag, tag)
                                .c_str()));
    EXPECT_TRUE(QDEventAction::Load(*whole.Root(), nullptr))
        << tag << ": no row in kKinds of src/events/event_actions.cpp";
  }
}

TEST_F(EventChecker, KnowsTheRangesOfTheCarPark) {
  const auto check = [this](const char* delay, const char* stay) {
    plant_.root.Write(L"C:\\Cfg\\default.xpark",
                      Format("<oxbel><events><eventError><delayToActivate>%s</delayToActivate>"
                             "</eventError><eventTime>%s</eventTime></events></oxbel>",
                             delay, stay));
    return Check();
  };
  EXPECT_EQ(check("100", ""), "") << "in the other edition";
  plant_.setup.SetVersion(0x10);
  EXPECT_EQ(check("0", "<time>3600</time>"), "");
  EXPECT_EQ(check("99", "<time>356400</time>"), "");
  EXPECT_EQ(check("-1", "<time>3599</time>"), "35 35 ");
  EXPECT_EQ(check("100", "<time>356401</time>"), "35 35 ");
  EXPECT_EQ(check("0", ""), "35 ");
  EXPECT_EQ(Line(0), ":  Enter the longest stay.");
}

TEST_F(EventChecker, WarnsOfACounterWhoseDevicesAreGone) {
  plant_.setup.SetVersion(0x10);
  plant_.root.Write(L"C:\\Cfg\\default.xpark",
                    "<oxbel><counters><counter><name>Yard</name><sensors><s>Plc</s></sensors>"
                    "</counter><counter><name>Roof</name><sensors><s>Plc</s><s>12</s></sensors>"
                    "<inputs><input><fennickId>13</fennickId></input></inputs><outputs><output>"
                    "<fennickId>13</fennickId></output></outputs></counter></counters></oxbel>");
  EXPECT_EQ(Check(), "35 ");
  EXPECT_EQ(Line(0),
            "Roof:  Devices of this counter of the car park that no longer exist and are not "
            "counted: 2.");
}

TEST_F(EventChecker, WarnsOfWhatAddsUpACounterThatIsGone) {
  plant_.setup.SetVersion(0x10);
  plant_.root.Write(L"C:\\Cfg\\default.xpark",
                    "<oxbel><counters><counter><id>1</id><name>Yard</name></counter>"
                    "<counter><id>2</id><name>All</name><counterSensors><c>1</c><c>9</c>"
                    "</counterSensors></counter></counters>"
                    "<displays><display><id>deleted</id><counters><counter>9</counter></counters>"
                    "</display><display><id>Plc</id><counters><counter>1</counter></counters>"
                    "</display></displays><ilvanes><display><id>Plc</id>"
                    "<counters><num>0</num><counter>1</counter><counter>8</counter></counters>"
                    "<counters><num>9</num><counter>9</counter></counters></display></ilvanes>"
                    "</oxbel>");
  EXPECT_EQ(Check(), "35 35 ");
  const std::string text = "Counters of the car park that no longer exist and are not added here: ";
  EXPECT_EQ(Line(0), "All:  " + text + "1.");
  EXPECT_EQ(Line(1), "Plc:  " + text + "2.");
}

}  // namespace
