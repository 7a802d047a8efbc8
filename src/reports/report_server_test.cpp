#include "reports/report_server.h"

#include <future>

#include "core/debug_info.h"
#include "documentsupport/document.h"
#include "platform/system/threads.h"
#include "reports/element_check.h"
#include "reports/report_testing.h"
#include "testing/stored_driver.h"
#include "web/plant_testing.h"

namespace {

constexpr char kJune[] = "?begin=01062020?end=01072020";

// The meter M counted 5 in May 2020, and 10 and 20 in June; at present it reads 999.
class Reports : public testing::Test {
 protected:
  Reports() {
    meter_.records = {{QDDateTime(2020, 5, 10, 12, 0, 0, 0, 0), {5}},
                      {QDDateTime(2020, 6, 10, 12, 0, 0, 0, 0), {10}},
                      {QDDateTime(2020, 6, 20, 12, 0, 0, 0, 0), {20}}};
    meter_.Variable(0)->SetFlags(kFlagReport | kFlagStandard);
    meter_.Take(0, 999);
    server_.Start();
  }
  ~Reports() override { server_.Stop(); }

  XmlDocument Ask(const std::string& path) const {
    const WebPlant::Answer answer = plant_.Ask(path);
    XmlDocument document;
    EXPECT_TRUE(document.Parse(answer.body.c_str())) << path << " " << answer.status;
    return document;
  }
  static std::string At(const XmlDocument& document, const wchar_t* path) {
    return WideToUtf8(document.Value(path, L"absent").View());
  }
  // The number that a state has for an element, or the text in its place.
  static std::string Result(const XmlDocument& state, const wchar_t* id) {
    const XmlNode* text = state.Root()->NodeV(L"control?id=%s?/text", id);
    return !text ? "absent"
                 : WideToUtf8(text->Value(L"textValue/value", text->Value(L"textStr")).View());
  }

  WebPlant plant_;
  StoredDriver meter_{L"M", {{L"E", kSampleDifferential}}};
  QDReportServer& server_ = *QDReportServer::instance;
};

TEST_F(Reports, ComputeOfWhatIsStoredForThePeriod) {
  WriteReport(plant_.root, "Bill",
              FormulaXml("energy", "[M.E]") + FormulaXml("cost", "cost+daysinperiod") +
                  FormulaXml("or zero", "[M.E]+1",
                             "<enableVariableDefaultValue>T</enableVariableDefaultValue>") +
                  FormulaXml("large", "[M.E]*10000") + FormulaXml("small", "[M.E]/300000") +
                  FormulaXml("wrong", "1+") + FormulaXml("cyclic", "loop") +
                  ElementXml("label", "label") +
                  ElementXml("date", "from", "<field>BEGIN_DATE</field>") +
                  ElementXml("conditioned", "if",
                             CaseXml("[M.E]&gt;500", FormulaXml("x", "1")) +
                                 CaseXml("[M.E]&gt;25", FormulaXml("y", "[M.E]/4"))),
              "<formules><formule><name>cost</name><text>[M.E]*0.5</text></formule>"
              "<formule><name>loop</name><text>loop</text></formule></formules>");
  const std::string state = "reports/reportState.xml?id=Bill";
  const XmlDocument june = Ask(state + kJune);
  EXPECT_EQ(meter_.loads.size(), 1u);
  EXPECT_EQ(Result(june, L"energy"), "30");
  EXPECT_EQ(Result(june, L"cost"), "45");
  EXPECT_EQ(Result(june, L"large"), "300000");
  EXPECT_EQ(Result(june, L"small"), "0.0001");
  EXPECT_EQ(Result(june, L"wrong"), "#");
  EXPECT_EQ(Result(june, L"cyclic"), "#");
  EXPECT_EQ(At(june, L"control?id=label?"), "absent");
  EXPECT_EQ(At(june, L"control?id=from?/text/textDate/date"), "01062020000000");
  EXPECT_EQ(At(june, L"control?id=if?/condition"), "1");
  EXPECT_EQ(Result(june, L"if"), "7.5");

  const XmlDocument nothing_stored = Ask(state + "?begin=01012020?end=01022020");
  EXPECT_EQ(Result(nothing_stored, L"energy"), "#");
  EXPECT_EQ(Result(nothing_stored, L"or zero"), "1");
  EXPECT_EQ(At(nothing_stored, L"control?id=if?/condition"), "-1");
  EXPECT_EQ(Result(Ask(state), L"energy"), "999");
}

TEST_F(Reports, ComputeOfAMeterThatIsStoredEachMinuteAmongOthers) {
  struct MinuteMeter : StoredDriver {
    using StoredDriver::Load;
    using StoredDriver::StoredDriver;
    bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime& to) override {
      data.CheckRoom(40'000'000);  // so many records have no room for another meter's values
      return StoredDriver::Load(data, from, to);
    }
  } tenant(L"T", {{L"E", kSampleDifferential}});
  tenant.records = {{QDDateTime(2020, 6, 10, 12, 1, 0, 0, 0), {1}}};
  WriteReport(plant_.root, "Bill", FormulaXml("all", "[M.E]+[T.E]*100"));
  EXPECT_EQ(Result(Ask(std::string("reports/reportState.xml?id=Bill") + kJune), L"all"), "130");
}

TEST_F(Reports, ShowNothingWhereAVariableHasNoValue) {
  StoredDriver silent(L"S", {{L"V"}});
  WriteReport(plant_.root, "Bill",
              FormulaXml("voltage", "[S.V]") + FormulaXml("sum", "volts+1") +
                  FormulaXml("days", "daysinperiod") +
                  ElementXml("conditioned", "if", CaseXml("[S.V]==1", FormulaXml("x", "1"))),
              "<formules><formule><name>volts</name><text>[S.V]</text></formule></formules>");
  const XmlDocument now = Ask("reports/reportState.xml?id=Bill");
  EXPECT_EQ(Result(now, L"voltage") + Result(now, L"sum"), "##");
  EXPECT_EQ(At(now, L"control?id=if?/condition"), "-1");
  EXPECT_EQ(Result(now, L"days"), "1") << "without a period";
}

TEST_F(Reports, DrawAGraphOfThePeriodsBeforeInTheElementsColours) {
  WriteReport(plant_.root, "Bill",
              ElementXml("reportGraph", "g",
                         "<values>2</values><backColor>EEEEEE</backColor><variable><id>M.E</id>"
                         "<color>0000FF</color><style>DASH</style><width>3</width></variable>"));
  const TimeRange june = Groupings()[2].Around(QDDateTime(2020, 6, 15, 0, 0, 0, 0, 0));
  const XmlDocument state = Ask("reports/reportState.xml?id=Bill?begin=" + DateText(june.begin) +
                                "?end=" + DateText(june.end));
  EXPECT_EQ(At(state, L"control/graph/background/color"), "EEEEEE");
  EXPECT_EQ(At(state, L"control/graph/font/color"), "000000");
  EXPECT_EQ(At(state, L"control/graph/zone/graphInfo/hasLegends"), "F");
  const XmlNode* series = state.Node(L"control/graph/zone/axis/subset");
  ASSERT_TRUE(series);
  const XmlDocument look(*series->Node(L"graphInfo"));
  EXPECT_EQ(At(look, L"type") + At(look, L"style") + At(look, L"width") + At(look, L"color"),
            "LINEDASH30000FF");
  std::vector<double> months;
  for (const XmlNode* value : ChildrenAt(series, L"", L"value")) {
    months.push_back(ReadDouble(value->Value(L"y")));
  }
  EXPECT_EQ(months, std::vector<double>({5, 30}));
}

TEST_F(Reports, DrawEventsAtTheirOwnDatesAmongTheBars) {
  StoredDriver analyser(L"Q", {{L"DIP", kSampleDiscrete}});
  analyser.Variable(0)->SetFlags(kFlagStandard);
  const QDDateTime begin(2020, 6, 10, 0, 0, 0, 0, 0), end(2020, 6, 11, 0, 0, 0, 0, 0);
  const QDDateTimeSpan hour(0, 1, 0, 0, 0, 0);
  analyser.records = {{begin - hour, {60}}, {begin + hour, {70}}, {end - hour, {80}}};
  WriteReport(plant_.root, "Bill",
              ElementXml("reportGraph", "g",
                         "<values>2</values><variable><id>Q.DIP</id></variable>"
                         "<variable><id>M.E</id></variable>"));
  const XmlDocument state =
      Ask("reports/reportState.xml?id=Bill?begin=" + DateText(begin) + "?end=" + DateText(end));
  std::string points;
  for (const XmlNode* value :
       ChildrenAt(state.Root(), L"control/graph/zone/axis/subset", L"value")) {
    points += WideToUtf8(value->Value(L"x").View()) +
              Format(" %d, ", static_cast<int>(ReadDouble(value->Value(L"y"))));
  }
  EXPECT_EQ(points, DateText(begin - hour) + " 60, " + DateText(begin + hour) + " 70, " +
                        DateText(end - hour) + " 80, ");
  EXPECT_EQ(At(state, L"control/graph/zone/axis/xInfo/max"), DateText(end));
}

// Also where the calendar's days and weeks begin at other times.
TEST_F(Reports, DrawBarsThatAreAsLongAsTheReport) {
  const QDDateTime noon(2020, 3, 20, 12, 0, 0, 0, 0);
  meter_.records.clear();
  for (int i = 0; i < 24 * 200; ++i) {
    meter_.records.push_back({noon - QDDateTimeSpan(0, i + 1, 0, 0, 0, 0), {1}});
  }
  WriteReport(
      plant_.root, "Bill",
      ElementXml("reportGraph", "g", "<values>4</values><variable><id>M.E</id></variable>"));
  for (const int hours : {24, 36, 7 * 24, 31 * 24}) {
    const QDDateTime begin = noon - QDDateTimeSpan(0, hours, 0, 0, 0, 0);
    const XmlDocument state =
        Ask("reports/reportState.xml?id=Bill?begin=" + DateText(begin) + "?end=" + DateText(noon));
    std::vector<double> bars;
    std::string last;
    for (const XmlNode* value :
         ChildrenAt(state.Root(), L"control/graph/zone/axis/subset", L"value")) {
      bars.push_back(ReadDouble(value->Value(L"y")));
      last = WideToUtf8(value->Value(L"x").View());
    }
    EXPECT_EQ(bars, std::vector<double>(4, hours)) << hours;
    EXPECT_EQ(last, DateText(begin)) << hours;
  }
}

TEST_F(Reports, GiveTheLayoutThatIsAskedForWithoutFormulas) {
  WriteTitleStyle(plant_.root);
  WriteReport(plant_.root, "A'b", FormulaXml("f", "[M.E]*1234", "<style>5</style>"),
              "<page><name>two</name>" + FormulaXml("g", "2") + "</page>");
  const std::string layout = "reports/reportLayout.xml?id=A'b";
  const XmlDocument all = Ask(layout + kJune);
  EXPECT_EQ(At(all, L"page/formule/font/size"), "24.00");
  EXPECT_EQ(At(all, L"page/formule/value"), "absent");
  EXPECT_EQ(At(all, L"toolbar/button/params/id"), "A'b");
  EXPECT_EQ(Result(all, L"f"), "37020");

  const XmlDocument values = Ask(layout + "?page=two?info=VALUES?groupBy=DAY");
  EXPECT_EQ(At(values, L"page") + At(values, L"toolbar") + Result(values, L"f"),
            "absentabsentabsent");
  EXPECT_EQ(Result(values, L"g"), "2");
  EXPECT_EQ(At(values, L"groupBy"), "DAY");
  EXPECT_EQ(At(values, L"begin").size(), 14u);
}

TEST_F(Reports, AreFoundByTheirWholeNameOnly) {
  WriteReport(plant_.root, "zeta", "");
  WriteReport(plant_.root, "A.b", "");
  plant_.root.Write(L"C:\\Cfg\\1.Cut&torn.XRPT", "<reportLayout><page>");
  plant_.root.Write(L"C:\\7.up.XRPT", "<reportLayout/>");
  for (const char* name : {"", "b", "z*", "Cut&torn", "x\\..\\..\\7.up"}) {
    EXPECT_EQ(plant_.Ask(std::string("reports/reportState.xml?id=") + name).status, 404) << name;
  }
  EXPECT_TRUE(plant_.Ask("reports/information.xml")
                  .body.ends_with("<reports><report>A.b</report><report>Cut&amp;torn</"
                                  "report><report>zeta</report></reports>"
                                  "</reportInformation>"));
  server_.Stop();
  EXPECT_EQ(plant_.Ask("reports/reportState.xml?id=zeta").status, 503);
}

TEST_F(Reports, AreKeptUntilOneChangesOrNobodyAsks) {
  const std::string state = "reports/reportState.xml?id=Bill";
  WriteReport(plant_.root, "Bill", FormulaXml("f", "1"));
  const XmlDocument first = Ask(state);
  WriteReport(plant_.root, "Bill", FormulaXml("f", "[M.E]"));
  EXPECT_EQ(Result(Ask(state), L"f"), "1");
  plant_.setup.InvalidateReportId();
  std::vector<std::future<XmlDocument>> viewers;
  for (int i = 0; i < 4; ++i) viewers.push_back(std::async([&] { return Ask(state); }));
  for (auto& viewer : viewers) {
    const XmlDocument second = viewer.get();
    EXPECT_EQ(Result(second, L"f"), "999");
    EXPECT_NE(At(second, L"id"), At(first, L"id"));
  }
  EXPECT_EQ(server_.DropUnused(), 1u);
  SetTickCountForTest(GetTickCount() + TemplateServer::kKeptFor + 1);
  EXPECT_EQ(server_.DropUnused(), 0u);
}

TEST_F(Reports, WarnOfTariffsThatKnowNoDayOfThisYear) {
  meter_.Variable(0)->SetFlags(kFlagReport | kFlagDiscriminable);
  const QDDateTime today = QDDateTime::LTC();
  const auto write = [&](const wchar_t* file, int first_year) {
    std::string years;
    for (int year = first_year; year < first_year + 2; ++year) {
      years += Format("<year><year>%d</year><month1><day1>d</day1></month1></year>", year);
    }
    plant_.root.Write(QDMeridaneSetup::Get().CfgFile(file),
                      "<main><hourTypes><hour><id>p</id><name>Peak</name></hour></hourTypes>"
                      "<dayTypes><day><id>d</id><name>Work</name></day></dayTypes><calendar>" +
                          years + "</calendar></main>");
  };
  write(L"Old.XDCT", today.Year() - 2);
  write(L"New.XDCT", today.Year());
  const int missing = today.Month() == 12 ? 2 : 1;  // the next year too
  const std::pair<const char*, int> cases[] = {{"[Old.XDCT@Peak:M.E]", missing},
                                               {"[New.XDCT@Peak:M.E]", 0},
                                               {"[Old.XDCT@Peak:M.E]+[New.XDCT@Peak:M.E]*2", 0},
                                               {"cost*2", missing}};
  for (const auto& [formula, expected] : cases) {
    for (const char* report : {"Bill", "Once is enough"}) {
      WriteReport(
          plant_.root, report, FormulaXml("e", formula),
          "<formules><formule><name>cost</name><text>[Old.XDCT@Peak:M.E]*0.25</text></formule>"
          "</formules>");
    }
    QDDebugInfo warnings;
    QDReportDebugger().Debug();
    EXPECT_EQ(warnings.Size(), expected) << formula;
    for (int i = 0; i < warnings.Size(); ++i) EXPECT_EQ(warnings.WarningType(i), 0) << formula;
  }
}

TEST_F(Reports, AreCheckedElementByElement) {
  const std::pair<std::string, std::vector<int>> cases[] = {
      {FormulaXml("e", "[M.E]/0"), {}},
      {FormulaXml("e", ""), {2}},
      {FormulaXml("e", "nobody"), {3}},
      {FormulaXml("e", "1&lt;2"), {4}},
      {FormulaXml("e", "loop"), {4}},
      {FormulaXml("e", "[Gone.E]"), {5}},
      {ElementXml("date", "e", "<value>soon</value>"), {1}},
      {ElementXml("date", "e", "<field>BIRTHDAY</field>"), {6}},
      {ElementXml("label", "e", "<style>deleted</style>"), {0}},
      {ElementXml("conditioned", "e"), {7}},
      {ElementXml("conditioned", "e", CaseXml("1", ElementXml("staticImage", "child"))), {8, 10}},
      {ElementXml("conditioned", "e", CaseXml("[Gone.E]&gt;1", "")), {9, 0}},
      {ElementXml("staticImage", "e", "<image><imageId>deleted</imageId></image>"), {11}},
      {ElementXml("reportGraph", "e"), {44}},
      {ElementXml("reportGraph", "e", "<variable><id>M.E</id></variable>"), {}},
      {ElementXml("reportGraph", "e", "<variable><id>Gone.E</id></variable>"), {45}},
      {ElementXml("reportGraph", "e", "<variable><id>Wrong.V</id></variable>"), {45}},
  };
  StoredDriver wrong{L"Wrong", {{L"V"}}};
  wrong.Variable(0)->SetFlags(0);  // as a calculated variable whose formula names a device no more
  for (const auto& [element, expected] : cases) {
    WriteReport(plant_.root, "Bill", element,
                "<formules><formule><name>loop</name><text>loop</text></formule></formules>");
    QDDebugInfo warnings;
    QDReportDebugger().Debug();
    std::vector<int> types;
    for (int i = 0; i < warnings.Size(); ++i) {
      types.push_back(warnings.WarningType(i));
      EXPECT_EQ(warnings.ResourceType(i), QDDebugInfo::kReport);
      EXPECT_STREQ(warnings.Info(i), L"e");
    }
    EXPECT_EQ(types, expected) << element;
  }
}

}  // namespace
