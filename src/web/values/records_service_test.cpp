#include <atomic>

#include "core/main_cfg.h"
#include "driversupport/logged/loading_watch.h"
#include "remote/http_testing.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "testing/stored_driver.h"
#include "testing/temporary_root.h"
#include "testing/unheld_response.h"
#include "testing/wait_for.h"
#include "user/security_testing.h"
#include "web/process_http_request.h"
#include "web/services.h"
#include "web/values/record_xml.h"

namespace {

class RecordsService : public testing::Test {
 protected:
  RecordsService() {
    configuration_.Create(L"main");
    configuration_.Publish();
  }

  std::string Records(const std::string& query) const {
    return RunClient("curl -sg --compressed -w '%{http_code}' '" +
                     server_.Url("/services/user/records.xml" + query) + "'");
  }
  // The period, and the days and values of the first variable.
  std::string Summary(const std::string& query) const {
    const std::string xml = Records(query);
    std::string summary;
    for (size_t at = 0; (at = xml.find('>', at)) != xml.npos; ++at) {
      const size_t end = xml.find('<', at);
      if (end != xml.npos && end > at + 1) summary += xml.substr(at + 1, end - at - 1) + " ";
    }
    return summary;
  }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDCommSystem system_;
  QDSecurityManager security_;
  TestServer server_{2, &OneAtATime<&ProcessHttpRequest>};
};

}  // namespace

TEST_F(RecordsService, ServesHistoryInStepsOfAPeriod) {
  StoredDriver meter(L"A&B", {{L"AE", kSampleDifferential}, {L"T1.V", kSampleLast}},
                     {0, 0, 15, 0, 0, 0});
  for (int i = 0; i < 3; ++i) {
    meter.records.push_back({QDDateTime(2024, 1, 1, 0, 15 * i, 0, 0, 0), {i + 1.0, 0}});
  }
  const std::string day = "?begin=01012024?end=01012024?var=[A%26B.AE]";
  EXPECT_EQ(Records(day + "?var=Missing.AE?var=A%26B.T1.V?period=ALL"),
            R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?><recordGroup>)"
            "<period>86400</period><record><dateTime>01012024000000</dateTime>"
            "<field><id>A&amp;B.AE</id><value>6.000000</value></field>"
            "<field><id>A&amp;B.T1.V</id><value>0.000000</value></field></record>"
            "</recordGroup>200");
  EXPECT_EQ(Records("?begin=01012024?end=01012024?var=Missing.AE?period=FILE"),
            R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?><recordGroup>)"
            "<period>0</period></recordGroup>200");
  const std::string stored =
      "01012024000000 A&amp;B.AE 1.000000 01012024001500 A&amp;B.AE 2.000000 "
      "01012024003000 A&amp;B.AE 3.000000 ";
  const std::string half_hours =
      "01012024000000 A&amp;B.AE 3.000000 01012024003000 A&amp;B.AE 3.000000 ";
  const std::string whole = "01012024000000 A&amp;B.AE 6.000000 ";
  const std::string variable = "?begin=01012024?var=A%26B.AE";
  struct {
    std::string query;
    std::string summary;
  } cases[] = {
      {day, "900 " + stored},
      {day + "?period=FILE", "900 " + stored},
      {day + "?period=abc", "900 " + stored},
      {day + "?period=1800", "1800 " + half_hours},
      {variable + "?end=06012024", "1800 " + half_hours},
      {variable + "?end=21012024", "3600 " + whole},
      {variable + "?end=10022024", "86400 " + whole},
      {variable + "?end=01012024001500", "900 01012024000000 A&amp;B.AE 1.000000 "},
  };
  for (const auto& c : cases) EXPECT_EQ(Summary(c.query), c.summary) << c.query;
  EXPECT_EQ(Records(variable), "404");
  EXPECT_EQ(Records(variable + "?end=32012024"), "404");
}

TEST_F(RecordsService, HoldsNoDeviceWhileItSends) {
  StoredDriver meter(L"Meter", {{L"AE", kSampleDifferential}}, {0, 0, 15, 0, 0, 0});
  for (int i = 0; i < 1000; ++i) {
    meter.records.push_back({QDDateTime(2024, 1, 1 + i / 96, 0, 0, 0, 0, 0), {1}});
    meter.records.back().time += QDDateTimeSpan(0, 0, i % 96 * 15, 0, 0, 0);
  }
  for (const char* period : {"FILE", "3600", "ALL"}) {
    const std::string path =
        std::string("records.xml?begin=01012024?end=31012024?var=Meter.AE?period=") + period;
    QDHttpRequest request;
    UnheldResponse response(meter);
    WebCall call{request, response, path};
    EXPECT_TRUE(ServeRecords(call));
    EXPECT_NE(response.text.View().find("<id>Meter.AE</id>"), std::string_view::npos);
  }
}

// Else viewers on slow lines have the room for values that others need.
TEST_F(RecordsService, KeepsOnlyTheStepsThatItSends) {
  StoredDriver meter(L"Meter", {{L"AE", kSampleDifferential}}, {0, 0, 1, 0, 0, 0});
  meter.Variable(0)->SetFlags(kFlagStandard);
  const QDDateTime begin(2024, 1, 1, 0, 0, 0, 0, 0);
  for (int i = 0; i < 110'000; ++i) {
    meter.records.push_back({begin + QDDateTimeSpan(0, 0, i, 0, 0, 0), {1}});
  }
  int64_t held = 0, most = 0;
  const LoadingWatch watch([] { return true; },
                           [&](int64_t values) { most = std::max(most, held += values); });
  struct Response : QDHttpResponseText {
    explicit Response(const int64_t& held) : held(held) {}
    using QDHttpResponse::Send;
    bool Send(const char* piece, int length) override {
      EXPECT_EQ(held, 0);
      return QDHttpResponseText::Send(piece, length);
    }
    const int64_t& held;
  };
  for (const WebService serve : {&ServeRecords, &ServeLoggerTable}) {
    QDHttpRequest request;
    Response response(held);
    WebCall call{request, response, "?begin=01012024?end=31032024?var=Meter.AE?period=86400"};
    EXPECT_TRUE(serve(call));
    EXPECT_GE(std::exchange(most, 0), 110'000);
    EXPECT_NE(response.text.View().find("1440"), std::string_view::npos);
  }
}

// As many clients do that send one request a connection.
TEST_F(RecordsService, AnswersWhoEndsOnlyItsSending) {
  StoredDriver meter(L"Meter", {{L"AE", kSampleDifferential}});
  const QDDateTime begin(2024, 1, 1, 0, 0, 0, 0, 0);
  for (int i = 0; i < 2880; ++i) {
    meter.records.push_back({begin + QDDateTimeSpan(0, 0, 0, 30 * i, 0, 0), {1}});
  }
  for (const std::string version : {"1.0", "1.1"}) {
    QDTcpSocket viewer;
    ASSERT_TRUE(viewer.Connect("127.0.0.1", server_.server.Port()));
    const std::string request =
        "GET /services/user/records.xml?begin=01012024?end=01012024?period=ALL?var=Meter.AE HTTP/" +
        version + "\r\n\r\n";
    viewer.Send(request.data(), static_cast<int>(request.size()));
    ASSERT_TRUE(ShutdownSending(viewer));
    std::string answer;
    char piece[4096];
    for (int got; (got = viewer.Receive(piece, sizeof piece)) > 0;) answer.append(piece, got);
    EXPECT_NE(answer.find("<value>2880.000000<"), answer.npos) << answer;
    const bool is_plain = answer.find("\r\n\r\n<?xml") != answer.npos && answer.ends_with('>');
    EXPECT_EQ(is_plain, version == "1.0") << "which knows no chunks\n" << answer;
  }
}

TEST_F(RecordsService, EndsALoadingWithItsViewer) {
  struct EndlessDriver : StoredDriver {
    using StoredDriver::Load;
    using StoredDriver::StoredDriver;
    bool Load(QDLoggerData& data, const QDDateTime& from, const QDDateTime&) override {
      is_loading = true;
      try {
        for (;;) data.NewRecord(from);
      } catch (const LoadingEnded&) {
        was_too_much = data.WasTooMuch();
        has_ended = true;
        throw;
      }
    }
    std::atomic<bool> is_loading = false, has_ended = false, was_too_much = false;
  } meter(L"Meter", {{L"AE"}});
  QDTcpSocket viewer;
  ASSERT_TRUE(viewer.Connect("127.0.0.1", server_.server.Port()));
  constexpr std::string_view kRequest =
      "GET /services/user/records.xml?begin=01012024?end=01012024?var=Meter.AE HTTP/1.1\r\n\r\n";
  viewer.Send(kRequest.data(), kRequest.size());
  EXPECT_TRUE(WaitFor([&] { return meter.is_loading.load(); }));
  viewer.Close();
  EXPECT_TRUE(WaitFor([&] { return meter.has_ended.load(); }));
  EXPECT_FALSE(meter.was_too_much);
  server_.server.Stop();  // its thread still gives the meter back
}

// With a status 404 the right was there: the dates are missing.
TEST(RecordsRights, AreThoseToEachDevice) {
  const SecuredPlant plant;
  const TestServer server{2, &OneAtATime<&ProcessHttpRequest>};
  struct {
    const char* variables;
    const char* status;
  } cases[] = {
      {"?var=Meter.AE", "404"},
      {"?var=[Meter.AE]", "404"},
      {"?var=Day.XDCT@Peak:Meter.AE", "404"},
      {"?var=Relay.DO1", "401"},
      {"?var=Meter.AE?var=Day.XDCT@Peak:Relay.AE", "401"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(RunClient("curl -sg -o /dev/null -w '%{http_code}' --digest -u ana:pw '" +
                        server.Url(std::string("/services/user/records.xml") + c.variables) + "'"),
              c.status)
        << c.variables;
  }
}

TEST(RecordXml, GivesEachKindOfValueItsForm) {
  const QDDateTime time(2024, 3, 5, 14, 7, 9, 250, 0);
  const auto of = [](const QDValueComplex& complex) {
    QDValue value;
    value.SetComplex(complex);
    return value;
  };
  QDValueComplex plain;
  plain.SetValue(1.5);
  plain.SetFlags(3);
  QDValueComplexFO wave;
  wave.AddValue(2, 0.5);
  QDValueComplexARM harmonics;
  harmonics.AddValue(7, 3);
  QDValueComplexEVQ event;
  event.SetEndForced(true);
  event.AddSemicycleVoltage(time, 230);
  QDValueComplexKVT closures;
  closures.Closures.resize(1);
  closures.Closures[0].MD = -4;
  closures.Closures[0].MDDate = closures.Closures[0].EndDate = time;
  QDValueComplexXFO dated;
  dated.AddValue(1, time);
  QDValueComplexXEVQ extended;
  extended.SetEndForced(1);
  extended.SetEventType(200);
  struct {
    QDValue value;
    const char* xml;
  } cases[] = {
      {of(plain), "<fieldComplex><id>v</id><value>1.500000</value><flags>3</flags></fieldComplex>"},
      {of(wave),
       "<fieldFO><id>v</id><element><msec>0.500000</msec><value>2.000000</value></element>"
       "</fieldFO>"},
      {of(harmonics),
       "<fieldARM><id>v</id><element><harmonic>3</harmonic><value>7.000000</value></element>"
       "</fieldARM>"},
      {of(event),
       "<fieldEVQ><id>v</id><value>0.000000</value><phase>0</phase><duration>0.000000</duration>"
       "<averageValue>0.000000</averageValue><previousValue>0.000000</previousValue>"
       "<eventType>0</eventType><endForced>T</endForced><semicycleVoltage>"
       "<date>05032024140709250</date><value>230.000000</value></semicycleVoltage></fieldEVQ>"},
      {of(QDValueComplexInterval()), ""},
      {of(closures),
       "<fieldKVT><id>v</id><contract>0</contract><tariff>0</tariff><aeinc>0</aeinc>"
       "<ceinc>0</ceinc><ieinc>0</ieinc><md>-4</md><exc>0</exc><mddate>05032024140709250</mddate>"
       "<enddate>05032024140709250</enddate></fieldKVT>"},
      {of(dated),
       "<fieldXFO><id>v</id><waveformSemicycles>0.000000</waveformSemicycles><element>"
       "<date>05032024140709250</date><value>1.000000</value></element></fieldXFO>"},
      {of(extended),
       "<fieldXEVQ><id>v</id><beginPhase>0</beginPhase><endPhase>0</endPhase>"
       "<duration>0.000000</duration><eventType>200</eventType><endForced>1</endForced>"
       "<hzNominal>0.000000</hzNominal><vNominal>0.000000</vNominal>"
       "<vNominalL1>0.000000</vNominalL1><vNominalL2>0.000000</vNominalL2>"
       "<vNominalL3>0.000000</vNominalL3><aNominal>0.000000</aNominal>"
       "<pNominal>0.000000</pNominal><overvoltageThreshold>0.000000</overvoltageThreshold>"
       "<sagThreshold>0.000000</sagThreshold>"
       "<interruptionThreshold>0.000000</interruptionThreshold></fieldXEVQ>"},
  };
  QDLoggerInfo info;
  info.AddVariable(L"v", tagSVariableInfo());
  for (const auto& c : cases) {
    QDLoggerData data;
    data.Setup(info);
    QDLoggerData::CDataRecord record = data.NewRecord(time);
    record.SetValue(0, c.value);
    std::string xml;
    RecordXml(data.Info()).Append(xml, record);
    EXPECT_EQ(xml,
              std::string("<record><dateTime>05032024140709250</dateTime>") + c.xml + "</record>");
  }
}
