#include "events/events_testing.h"
#include "web/plant_testing.h"

namespace {

using Texts = std::vector<std::string>;

// In Madrid. "A&1" of the group "Heat" came at 00:30 on 1 July 2024, was acknowledged after 61
// seconds and ended after an hour; "B", which needs no acknowledgement, came at 23:00 and lasts.
class EventServices : public testing::Test {
 protected:
  EventServices() {
    EXPECT_TRUE(SetLocalTimeZone("Europe/Madrid"));
    plant_.root.Write(
        L"C:\\Cfg\\default.xeve",
        "<main><eventsGroups><g><id>" + TestId(7) +
            "</id><name>Heat</name></g></eventsGroups><events>" +
            EventXml(1, "A&amp;1",
                     "<notify>T</notify><eventsGroups><g>" + TestId(7) + "</g></eventsGroups>",
                     "1==1") +
            EventXml(2, "B", "") + "</events></main>");
    plant_.events.LoadCfg();
    const QDEventLog a(TestGuid(1), L"A&1", true), b(TestGuid(2), L"B", false);
    a.Append(TestGuid(11), {2024, 6, 30, 22, 30, 0, 0, 0}, kEventActivated, "P&lt;1 <damaged");
    a.Append(TestGuid(11), {2024, 6, 30, 22, 31, 1, 0, 0}, kEventAcknowledged, "");
    a.Append(TestGuid(11), {2024, 6, 30, 23, 30, 0, 0, 0}, kEventDeactivated, "");
    b.Append(TestGuid(12), {2024, 7, 1, 21, 0, 0, 0, 0}, kEventActivated, "");
  }
  ~EventServices() override { SetLocalTimeZone("UTC"); }

  std::string Table(const std::string& more) const {
    const std::string xml =
        plant_.Ask("events/table.xml?begin=01072024?end=02072024?groupBy=DAY" + more).body;
    EXPECT_TRUE(XmlDocument().Parse(xml.c_str())) << xml;
    return xml;
  }
  // What the cells of each row show.
  Texts Rows(const std::string& more) const {
    Texts rows;
    for (const std::string& row : TextsOf(Table("?info=VALUES" + more), "row")) {
      std::string& shown = rows.emplace_back();
      for (const std::string& column : TextsOf(row, "column")) {
        const std::string text = TextsOf(column, "text").at(0);
        for (const char* tag : {"date", "textStr", "textId"}) {
          for (const std::string& piece : TextsOf(text, tag)) shown += piece + '|';
        }
      }
    }
    return rows;
  }

  WebPlant plant_;
};

TEST_F(EventServices, GiveTheLogOfALocalDay) {
  EXPECT_EQ(
      TextsOf(plant_.Ask("events/logger.xml?begin=01072024?end=01072024").body, "record"),
      (Texts{"<id>" + TestId(11) + "</id><eventId>" + TestId(1) +
                 "</eventId><annotation>P&lt;1 &lt;damaged</annotation><dateTime>30062024223000"
                 "</dateTime><ackDelay>61</ackDelay><disabledDelay>3600</disabledDelay>",
             "<id>" + TestId(12) + "</id><eventId>" + TestId(2) +
                 "</eventId><dateTime>01072024210000</dateTime>"}));
  EXPECT_EQ(TextsOf(plant_.Ask("events/logger.xml?begin=0107202412?end=01072024120000").body, "id"),
            Texts{TestId(12)});
  EXPECT_EQ(plant_.Ask("events/logger.xml?begin=01072024").status, 404);
}

TEST_F(EventServices, ShowActivationsOrTotalsOfTheEventsAskedFor) {
  const std::string a = "30062024223000|A&amp;1|P&lt;1 &lt;damaged|1m 1s|1h 0m 0s|";
  const std::string b = "01072024210000|B|IDS_32861||";
  const std::pair<std::string, Texts> cases[] = {
      {"", {a, b}},
      {"?event=B", {b}},
      {"?event=B?event=ALL", {a, b}},
      {"?event=None", {}},
      {"?group=" + TestId(7), {a}},
      {"?group=Heat?event=A&1?event=B", {a, b}},
      {"?group=None?totalized=t", {a, b}},
      {"?totalized=T", {"A&amp;1|1|1|1|1h 0m 0s|", "B|1|IDS_32861|0|0s|"}},
  };
  for (const auto& [query, rows] : cases) EXPECT_EQ(Rows(query), rows) << query;
  EXPECT_EQ(TextsOf(Table(""), "tooltip").at(0),
            "<text><textId>IDS_34450</textId><textStr>: </textStr><textDate><date>30062024223101"
            "</date></textDate></text>");
}

TEST_F(EventServices, OfferButtonsThatLeadToTheDaysBeside) {
  const std::string table = Table("?group=Heat");
  EXPECT_NE(TextsOf(table, "title").at(0).find("<textStr>Heat</textStr>"), table.npos);
  const Texts buttons = TextsOf(table, "button");
  ASSERT_EQ(buttons.size(), 7u);
  EXPECT_EQ(TextsOf(buttons[1], "params"),
            Texts{"<begin>02072024000000</begin><end>03072024000000</end><event>ALL</event>"
                  "<group>Heat</group><groupBy>DAY</groupBy><totalized>F</totalized>"});
  EXPECT_EQ(TextsOf(buttons[3], "begin").back(), "01012024000000");
  EXPECT_EQ(TextsOf(buttons[4], "checked"), (Texts{"F", "T"}));
  EXPECT_EQ(TextsOf(buttons[5], "event"), (Texts{"ALL", "A&amp;1", "B"}));
  EXPECT_EQ(TextsOf(Table("?info=TOOLBAR"), "header"), Texts{});
}

TEST_F(EventServices, BeginADayAtItsFirstMidnight) {
  ASSERT_TRUE(SetLocalTimeZone("Atlantic/Azores"));
  const std::string table =
      plant_.Ask("events/table.xml?begin=26102025?end=27102025?groupBy=DAY").body;
  EXPECT_EQ(TextsOf(TextsOf(table, "title").at(0), "date"), Texts{"26102025000000"});
}

TEST_F(EventServices, CountAndAcknowledgeUntilTheServerStops) {
  plant_.events.Start();
  ASSERT_TRUE(WaitFor(
      [&] { return TextsOf(plant_.Ask("system/status.xml").body, "activeEvents") == Texts{"1"}; }));
  const std::string id = TextsOf(plant_.Ask("events/notified.xml").body, "id").at(0);
  const std::string body = "<eventsAck><id>" + id + "</id></eventsAck>";
  EXPECT_EQ(plant_.Ask("events/acknowledge.xml", "<eventsAck>").status, 400);
  EXPECT_EQ(RunCommand("curl -s -w '%{http_code}' -d '" + body + "' " +
                       plant_.server.Url("/services/events/acknowledge.xml")),
            "204");
  EXPECT_EQ(TextsOf(plant_.Ask("events/notified.xml").body, "ackDateTime").size(), 1u);
  plant_.events.Stop();
  EXPECT_EQ(plant_.Ask("events/actived.xml").status, 503);
  EXPECT_EQ(plant_.Ask("events/acknowledge.xml", body).status, 400);
}

}  // namespace
