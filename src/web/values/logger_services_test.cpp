#include <optional>

#include "core/main_cfg.h"
#include "documentsupport/document.h"
#include "driversupport/devices/arvel/arvel.h"
#include "driversupport/variable.h"
#include "driversupport/virtual/system_variables.h"
#include "systemevents/diary_testing.h"
#include "testing/month_file.h"
#include "testing/recorded_device.h"
#include "tools/xml/xml_testing.h"
#include "tools/xml/xml_text.h"
#include "user/security_testing.h"
#include "web/process_http_request.h"
#include "web/value_room.h"

namespace {

constexpr uint16_t kEnergy = 2072, kSecondHarmonic = 501;

std::vector<const XmlNode*> Children(const XmlNode* parent, const wchar_t* tag) {
  std::vector<const XmlNode*> nodes;
  for (const XmlNode* child : parent->Childs()) {
    if (child->Tag() == tag) nodes.push_back(child);
  }
  return nodes;
}

std::string Text(const XmlNode* node, const wchar_t* path) {
  return WideToUtf8(node->Value(path).View());
}
double Number(const XmlNode* node, const wchar_t* path) {
  return std::atof(Text(node, path).c_str());
}

// What a viewer asks for when Next is pressed.
std::string NextQuery(const XmlDocument& document) {
  std::string query;
  for (const XmlNode* param :
       Children(document.Node(L"toolbar"), L"button").at(1)->Node(L"params")->Childs()) {
    query += "?" + WideToUtf8(param->Tag().View()) + "=" + WideToUtf8(param->Value().View());
  }
  return query;
}

// An analyser "Meter" that stores each hour, behind the web server; "ana" may read it.
class LoggerServices : public testing::Test {
 protected:
  LoggerServices() {
    SetLocalTimeZone("Europe/Madrid");
    security_.SetEnabled(false);
    configuration_.Create(L"main");
    configuration_.Publish();
    XmlDocument cfg;
    cfg.Parse(
        "<D><Id>2</Id><Name>Meter</Name><SavePeriod>3600</SavePeriod>"
        "<STDPath>C:\\data\\</STDPath></D>");
    EXPECT_TRUE(meter_.LoadCfg(*cfg.Root()) && meter_.Start());
  }

  ~LoggerServices() override { SetLocalTimeZone("UTC"); }

  // The counter goes up by 30 kWh an hour.
  void WriteMonth(int year, int month) const {
    const auto number = [](const QDDateTime& time, size_t place) {
      return place == 0 ? time.Seconds() / 3600 * 30 : 200 + time.Hour();
    };
    EXPECT_TRUE(WriteMonthFile(meter_, year, month, {kEnergy, kSecondHarmonic}, number));
  }

  // The body, and the status behind it.
  std::string Fetch(const std::string& path, const std::string& options = "") const {
    return RunClient("curl -sg --compressed -w '%{http_code}' " + options + " '" +
                     server_.Url("/services/" + path) + "'");
  }
  XmlDocument Get(const std::string& path, const std::string& options = "") const {
    std::string answer = Fetch(path, options);
    EXPECT_TRUE(answer.ends_with("200")) << path;
    EXPECT_TRUE(IsCleanUtf8(answer) && IsAllowedXmlText(answer)) << path;
    answer.resize(answer.size() - 3);
    XmlDocument document;
    if (!document.Parse(answer.c_str())) {
      ADD_FAILURE() << path << " " << answer;
      document.Create(L"none");
    }
    return document;
  }

  QDSecurityManager& security_ = QDSecurityManager::Get();
  const SecuredPlant plant_;
  QDMainCfg configuration_;
  struct : QDDriverDeviceArvel {
    using QDDriver::Variable;
    using QDDriverDeviceArvel::Load;
    bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override {
      try {
        return QDDriverDeviceArvel::Load(data, from, to);
      } catch (const ValueRoom::Full&) {
        other_request.reset();
        throw;
      }
    }
    std::optional<ValueRoom> other_request;  // ends as soon as another one has no room
  } meter_;
  const TestServer server_{2, &OneAtATime<&ProcessHttpRequest>};
};

constexpr char kAsAna[] = "--digest -u ana:pw";

}  // namespace

TEST_F(LoggerServices, LeadThroughAYearWithEachRecordOnce) {
  WriteMonth(2022, 12);
  for (int month = 1; month <= 12; ++month) WriteMonth(2023, month);
  const auto total = [](const XmlDocument& table) {
    return Number(table.Node(L"tableInfo/header?id=Meter.AE?"), L"text/textValue/value");
  };
  const std::string new_year = "logger/table.xml?var=Meter.AE?begin=31122022230000";
  const double year = total(Get(new_year + "?end=31122023230000?groupBy=YEAR"));
  EXPECT_EQ(year, 8760 * 30);

  std::string path = new_year + "?end=31012023230000?groupBy=MONTH?period=FILE";
  QDDateTime expected(2022, 12, 31, 23, 0, 0, 0, 0);
  double months = 0;
  for (int month = 1; month <= 12; ++month) {
    const XmlDocument table = Get(path);
    for (const XmlNode* row : Children(table.Root(), L"row")) {
      ASSERT_EQ(Text(row, L"id"), DateText(expected));
      expected += meter_.Period();
    }
    EXPECT_EQ(expected.UTC2LTC().Hour(), 0);
    months += total(table);
    path = "logger/table.xml" + NextQuery(table);
  }
  EXPECT_EQ(DateText(expected), "31122023230000");
  EXPECT_EQ(months, year);

  // The days on which the clocks change.
  for (const auto& [before, hours] : {std::pair{"?begin=240320232300?end=250320232300", 23u},
                                      std::pair{"?begin=271020232200?end=281020232200", 25u}}) {
    const XmlDocument eve = Get(std::string("logger/table.xml?var=Meter.AE?groupBy=DAY") + before);
    EXPECT_EQ(Children(Get("logger/table.xml" + NextQuery(eve)).Root(), L"row").size(), hours);
  }
}

TEST_F(LoggerServices, DrawTheRecordsInTheShownUnit) {
  WriteMonth(2023, 3);
  meter_.Variable(L"AE")->SetUserUnits(6, 2);
  const std::string query = "?var=Meter.AE?begin=05032023?end=08032023?period=7200";
  const XmlDocument records = Get("user/records.xml" + query);
  const XmlDocument graph = Get("logger/graph.xml" + query);
  const auto stored = Children(records.Root(), L"record");
  const auto points = Children(graph.Node(L"zone/axis/subset"), L"value");
  EXPECT_EQ(Text(graph.Root(), L"zone/axis/yInfo/title/text/textStr"), "MWh");
  ASSERT_EQ(points.size(), 36u);
  ASSERT_EQ(stored.size(), 36u);
  for (size_t i = 0; i < points.size(); ++i) {
    EXPECT_EQ(Text(points[i], L"x"), Text(stored[i], L"dateTime"));
    EXPECT_EQ(Number(points[i], L"y"), Number(stored[i], L"field/value") / 1000);
  }
}

TEST_F(LoggerServices, StepFromTheNearestHarmonicsIntoTheNextMonthsFile) {
  WriteMonth(2023, 3);
  WriteMonth(2023, 6);
  const XmlDocument last = Get("logger/graph.xml?var=Meter.ARMV1?begin=10042023");
  EXPECT_EQ(Text(last.Root(), L"title/subtitle/text/textDate/date"), "31032023230000");
  EXPECT_EQ(Texts(*last.Node(L"zone/axis/subset/value?x=2?")), "x=2 y=22.300000 ");
  EXPECT_EQ(Text(last.Root(), L"zone/axis/xInfo/value?x=2?/text/textStr"), "2");
  const XmlDocument next = Get("logger/table.xml" + NextQuery(last));
  EXPECT_EQ(Text(next.Root(), L"title/text/textDate/date"), "01062023000000");
  EXPECT_EQ(Text(next.Root(), L"row?id=HARMONIC_2?/column?id=Meter.ARMV1?/text/textValue/value"),
            "20.000000");
}

TEST_F(LoggerServices, ServeATariffsShareToWhoMayReadItsDevice) {
  WriteMonth(2023, 3);
  plant_.root.Write(L"C:\\Cfg\\Day.XDCTI", "<h><hour><name>Peak</name></hour></h>");
  plant_.root.Write(
      L"C:\\Cfg\\Day.XDCT",
      "<d><hourTypes><hour><id>p</id><name>Peak</name></hour></hourTypes><dayTypes><day><id>w</id>"
      "<name>Work</name><slot><id>p</id><from>08:00</from><to>10:00</to></slot></day></dayTypes>"
      "<calendar><y><year>2023</year><month3><day6>w</day6></month3></y></calendar></d>");
  security_.SetEnabled(true);
  const std::string query = "?var=Day.XDCT@Peak:Meter.AE?begin=05032023?end=08032023?period=86400";
  const XmlDocument table = Get("logger/table.xml" + query, kAsAna);
  EXPECT_EQ(Number(Children(table.Node(L"tableInfo"), L"header").at(1), L"text/textValue/value"),
            60);
  const XmlDocument graph = Get("logger/graph.xml" + query, kAsAna);
  EXPECT_EQ(Text(graph.Root(), L"zone/axis/subset/value?x=05032023230000?/y"), "60.000000");
  EXPECT_TRUE(Texts(*graph.Node(L"zone/axis/subset/title")).ends_with("textStr= [Day:Peak] "));
  for (const char* service : {"logger/table.xml", "logger/graph.xml"}) {
    EXPECT_TRUE(Fetch(service + query, "--digest -u idle:pw").ends_with("401"));
  }
}

TEST_F(LoggerServices, GiveTheDiaryAndNoteWhoReadsIt) {
  QDSystemEventsServer diary;
  XmlDocument preferences;
  preferences.Parse("<Preferences><SaveSystemEvents>T</SaveSystemEvents></Preferences>");
  diary.loadCfg(preferences.Root());
  QDDriverVirtualSystemVariables system;
  system.Start();
  security_.SetEnabled(true);
  const std::string path = "logger/table.xml?var=R$SYS.TEVE?begin=01012020?end=01012100";
  EXPECT_TRUE(Fetch(path, "--digest -u idle:pw").ends_with("401"));
  const XmlDocument table = Get(path, kAsAna);
  EXPECT_EQ(Text(table.Root(), L"type"), "TEVE");
  const std::string texts = Texts(*table.Root());
  EXPECT_LT(texts.find("idle"), texts.find("ana")) << texts;
  EXPECT_NE(texts.find("ana"), texts.npos) << texts;

  // It is noted once though it has to begin again, as other requests have all the room.
  for (const int month : {3, 4, 5}) WriteMonth(2023, month);
  QDTcpSocket viewer;
  ValueRoom full(viewer);
  full.Take(20'000'000);
  meter_.other_request.emplace(viewer).Take(20'000'000);
  std::string much = "logger/table.xml?begin=01032023?end=31052023?period=2592000?var=Meter.AE";
  for (int i = 0; i < 150; ++i) much += "?var=Meter." + WideToUtf8(meter_.Variable(i)->Name());
  Get(much + "?var=R$SYS.TEVE", kAsAna);
  EXPECT_FALSE(meter_.other_request);
  EXPECT_EQ(CountInDiary(kWebDiary), 2);
}

TEST_F(LoggerServices, FilterClosuresInBothTables) {
  RecordedDevice device(L"Bills", {{L"KVT", kFlagClosures}});
  QDValueComplexKVT closures;
  closures.Closures.resize(3);
  closures.Closures[0].Contract = closures.Closures[1].Contract = 2;
  closures.Closures[1].Tariff = closures.Closures[2].Tariff = 1;
  device.Store(L"KVT", {2023, 3, 2, 0, 0, 0, 0, 0}, closures);
  for (const std::string service : {"logger/table.xml", "devices/eventsTable.xml"}) {
    const std::string path = service + "?var=Bills.KVT?begin=01032023?end=01042023";
    EXPECT_EQ(Children(Get(path).Root(), L"row").size(), 3u);
    EXPECT_EQ(Children(Get(path + "?contract=CONTRACT2?tariff=TARIFF1").Root(), L"row").size(), 1u);
  }
}

TEST_F(LoggerServices, AnswerWhateverIsAsked) {
  WriteMonth(2023, 3);
  for (const std::string service : {"logger/table.xml", "logger/graph.xml"}) {
    for (const char* query : {"", "?var=Gone.AE", "?var=Meter.Gone", "?var=Meter"}) {
      EXPECT_EQ(Fetch(service + query), "404") << query;
    }
    for (const char* query :
         {"?groupBy=%26%3Cx%3E", "?groupBy=%FF%01", "?groupBy=", "?begin=99999999?end=x",
          "?begin=01042023?end=01032023?groupBy=USER", "?begin=01011999?end=01022135?groupBy=USER",
          "?begin=01011999?end=02011999?period=2000000000", "?begin=01022135?end=06022135",
          "?period=-7", "?var=Meter.ARMV1"}) {
      EXPECT_NE(Get(service + "?var=Meter.AE" + query).Node(L"toolbar"), nullptr) << query;
    }
  }
  // As the buttons of some tables name it.
  EXPECT_NE(Get("logger/table.xml?device=Meter.AE").Node(L"toolbar"), nullptr);
  EXPECT_EQ(Fetch("logger/graph.xml?device=Meter.AE"), "404");
  const std::string parts = ".xml?var=Meter.AE?info=TABLEINFO";
  EXPECT_EQ(Text(Get("logger/table" + parts).Root(), L"info"), "TABLEINFO");
  EXPECT_EQ(Text(Get("logger/graph" + parts).Root(), L"info"), "ALL");
  EXPECT_EQ(Text(Get("logger/graph.xml?var=Meter.AE?groupBy=%26%3C").Root(),
                 L"toolbar/button/params/groupBy"),
            "&<");
}
