#include "tablesupport/table.h"

#include "driversupport/logged/eve_logger_data.h"
#include "platform/system/time/time.h"
#include "support/value.h"
#include "tablesupport/cells.h"
#include "tablesupport/standard_table.h"
#include "tablesupport/table_creator.h"
#include "testing/idle_driver.h"
#include "testing/temporary_root.h"
#include "testing/unheld_response.h"
#include "tools/xml/xml_testing.h"

namespace {

// The headers of the base, as a kind uses them.
class Pieces : public QDXmlTableSTD {
 public:
  using QDXmlTable::CreateTableVariablesHeaderInfoXmlCode;
};

// A device with three events at one moment and one at the next.
class Reporter : public IdleDriver {
 public:
  explicit Reporter(const wchar_t* name) : IdleDriver(1) {
    SetVariable(0, std::make_unique<CVariable>(L"TEVE", "<textStr>Events</textStr>", 0, 0, 0, 0,
                                               uint16_t{0}, uint16_t{0}, kFlagDeviceEvents));
    SetName(name);
  }
  using QDDriver::Load;
  bool Load(QDEveLoggerData& data, const QDDateTime& from, const QDDateTime& to) override {
    const int place = data.Info().VariableIndex((std::wstring(Name()) + L".TEVE").c_str());
    QDValue text, xml;
    text.SetString(L"Door <open>");
    xml.SetXmlString("<textId>IDS_00355</textId>");
    const QDDateTime first(2009, 6, 1, 10, 0, 0, 0, 0), second(2009, 6, 1, 10, 0, 1, 500, 0);
    if (place < 0 || from > first || to < second) return true;
    auto record = data.NewRecord(first);
    record.SetValue(place, text);
    record.SetValue(place, xml);
    record.SetValue(place, 7);
    data.NewRecord(second).SetValue(place, text);
    return true;
  }
};

class DeviceEventsTable : public testing::Test {
 protected:
  DeviceEventsTable() { SetLocalTimeZone("Europe/Madrid"); }

  XmlDocument Table(const QDDateTime& begin, const QDDateTime& end, uint32_t parts,
                    const char* group_by) {
    QDXmlCreatorTableEVE table;
    EXPECT_TRUE(table.AddVariable(L"A&B"));
    EXPECT_TRUE(table.Setup(begin, end, 0, parts, group_by));
    UnheldResponse response(device_);
    EXPECT_TRUE(table.CreateXmlCode(QDHttpRequest(), response));
    XmlDocument document;
    EXPECT_TRUE(document.Parse(response.text)) << response.text.Text();
    return document;
  }

  const TemporaryRoot root_;
  const Reporter device_{L"A&B"};
};

}  // namespace

TEST(Table, HeadsEachVariableWithWhatItIs) {
  struct {
    const wchar_t* name;
    int sample_mode, units;
    const char* header;
  } cases[] = {
      {L"A&B.VI1", kSampleAverage, kUnitsVolt,
       "textStr=A&B textStr=. textStr=T textStr= ( textStr=kV textStr=) "},
      {L"R$CAL_Sums.S", kSampleAverage, kUnitsNone, "textStr=Sums textStr=. textStr=T "},
      {L"R$SYS.TEVE", kSampleAverage, kUnitsNone, "textStr=. textStr=T "},
      {L"Day.XDCT@Peak:M.AE", kSampleDifferential, kUnitsNone,
       "textStr=M textStr=. textStr=T textStr= [ textStr=Day: textStr=Peak textStr=] "
       "textStr= ( value=0.000000 decimals=2 rightPadding=2 textStr=) "},
  };
  for (const auto& c : cases) {
    Pieces table;
    tagSVariableInfo info;
    info.title_xml = "<textStr>T</textStr>";
    info.sample_mode = c.sample_mode;
    info.measure_units = c.units;
    info.user_unit_factor = c.units ? 3 : 0;
    info.user_decimals = 2;
    table.AddVariable(c.name, info);
    table.AddVariable(c.name, info);
    std::string out;
    table.CreateTableVariablesHeaderInfoXmlCode(out, true);
    EXPECT_EQ(Texts(out),
              "id=" + WideToUtf8(c.name) + " size=50 " + c.header + "locked=F order=T ");
  }
}

TEST(Table, WritesDurationsAndWeights) {
  EXPECT_EQ(Duration2String(3723456), "1h 2' 3'' 456 ms");
  EXPECT_EQ(Duration2String(60000), "1' 0 ms");
  EXPECT_EQ(Duration2String(45.9), "45 ms");
  EXPECT_EQ(Duration2String(-5), "");
  EXPECT_EQ(Value2TimeString(3725) + "," + Value2TimeString(3600) + "," + Value2TimeString(59) +
                "," + Value2TimeString(-1),
            "1h 2m 5s,1h 0m 0s,59s,");
  std::string out;
  EndColumn(out, QDDateTime(2000, 1, 1, 0, 0, 1, 500, 0));
  EndColumn(out, QDDateTime());
  EXPECT_EQ(out,
            "<cellInfo><orderWeight>1500.000000</orderWeight></cellInfo></column>"
            "<cellInfo><orderWeight>0.000000</orderWeight></cellInfo></column>");
}

TEST_F(DeviceEventsTable, ShowsWhatADeviceReported) {
  const QDDateTime begin(2009, 5, 31, 22, 0, 0, 0, 0), end(2009, 6, 7, 22, 0, 0, 0, 0);
  const XmlDocument table = Table(begin, end, kPartValues | kPartInfo, "WEEK");
  EXPECT_EQ(Texts(*table.Root()),
            "type=TEVE info=VALUES info=TABLEINFO "
            "textId=IDS_00755 date=31052009220000 pattern= w, d MMMM yyyy -  date=06062009220000 "
            "pattern=d MMMM yyyy name=Arial size=14 style=BOLD color=FFFFFF type=SOLID "
            "color=000000 realTime=F visibleHeader=T drawVerticalLine=T drawHorizontalLine=T "
            "id=DATE size=50 textId=IDS_00922 locked=T order=T "
            "id=A&B.TEVE size=50 textStr=A&B textStr=. textStr=Events locked=F order=F "
            "id=01062009100000 size=-5 id=DATE date=01062009100000 pattern=EEEE dd HH:mm:ss "
            "orderWeight=297165600000.000000 id=A&B.TEVE textStr=<HTML><P> "
            "textStr=Door &lt;open&gt; "
            "textStr=<BR> textId=IDS_00355 textStr=<BR> textId=IDS_33800 textStr=</P></HTML> "
            "id=01062009100001500 size=-5 id=DATE date=01062009100001500 pattern=EEEE dd HH:mm:ss "
            "orderWeight=297165601500.000000 id=A&B.TEVE textStr=Door <open> ");
  QDXmlCreatorTableEVE none;
  EXPECT_FALSE(none.AddVariable(L"Missing"));
  EXPECT_FALSE(none.AddVariable(L"A&B.VI1"));
  QDHttpResponseText response;
  EXPECT_FALSE(none.CreateXmlCode(QDHttpRequest(), response));
}

// In summer, local time is two hours ahead.
TEST_F(DeviceEventsTable, MovesByCalendarPeriods) {
  const auto day = [](int year, int month, int day) {
    return QDDateTime(year, month, day, 0, 0, 0, 0, 0);
  };
  struct {
    const char* group_by;
    QDDateTime begin, end;  // local
    QDDateTime previous, next;
  } cases[] = {
      {"MONTH", day(2009, 3, 1), day(2009, 4, 1), day(2009, 2, 1), day(2009, 5, 1)},
      {"3MONTH", day(2009, 1, 1), day(2009, 4, 1), day(2008, 10, 1), day(2009, 7, 1)},
      {"3MONTH", day(2009, 7, 1), day(2009, 10, 1), day(2009, 4, 1), day(2010, 1, 1)},
      {"3MONTH", day(2009, 2, 1), day(2009, 11, 1), day(2008, 10, 1), day(2010, 1, 1)},
      {"YEAR", day(2009, 1, 1), day(2010, 1, 1), day(2008, 1, 1), day(2011, 1, 1)},
      {"WEEK", day(2009, 3, 23), day(2009, 3, 30), day(2009, 3, 16), day(2009, 4, 6)},
      {"DAY", day(2009, 3, 29), day(2009, 3, 30), day(2009, 3, 28), day(2009, 3, 31)},
      {"USER", day(2009, 6, 10), day(2009, 6, 20), day(2009, 5, 31), day(2009, 6, 30)},
      // There is nothing before 1999.
      {"USER", day(2005, 1, 1), day(2025, 1, 1), QDDateTime(), day(2045, 1, 1)},
  };
  for (const auto& c : cases) {
    const XmlDocument table = Table(c.begin.LTC2UTC(), c.end.LTC2UTC(), kPartToolbar, c.group_by);
    std::string asked, expected;
    const XmlNode* toolbar = table.Node(L"toolbar");
    ASSERT_NE(toolbar, nullptr);
    int button = 0;
    for (const XmlNode* node : toolbar->Childs()) {
      if (++button > 2) break;
      asked += WideToUtf8(node->Value(L"params/begin").View()) + "-" +
               WideToUtf8(node->Value(L"params/end").View()) + " ";
    }
    const auto text = [](const QDDateTime& local) { return DateText(local.LTC2UTC()); };
    expected = c.previous.Valid() ? text(c.previous) + "-" + text(c.begin) : "-";
    expected += " " + text(c.end) + "-" + text(c.next) + " ";
    EXPECT_EQ(asked, expected) << c.group_by;
  }
}

TEST_F(DeviceEventsTable, ShowsThePresentPeriodUnlessAskedOtherwise) {
  const XmlDocument table = Table(QDDateTime(), QDDateTime(), kPartToolbar, "YEAR");
  const QDDateTime now = QDDateTime::LTC();
  const auto checked = [&](const char* word) {
    const XmlNode* toolbar = table.Node(L"toolbar");
    for (const XmlNode* option : (*std::prev(toolbar->ChildsEnd()))->Childs()) {
      if (option->Value(L"params/groupBy") == QDWString(Utf8ToWide(word).c_str())) {
        return WideToUtf8(option->Value(L"checked").View());
      }
    }
    return std::string("none");
  };
  EXPECT_EQ(checked("YEAR"), "T");
  EXPECT_EQ(checked("WEEK"), "F");
  std::string begin;
  AppendDate(begin, "x", QDDateTime(now.Year(), 1, 1, 0, 0, 0, 0, 0).LTC2UTC());
  EXPECT_EQ(
      "<x>" + WideToUtf8(table.Value(L"toolbar/button?type=BGOTO?/params/begin").View()) + "</x>",
      begin);
}
