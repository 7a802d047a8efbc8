// What a user with every right may ask of a plant that has a history, a tariff, an alarm, a screen
// and a report.
#include "driversupport/locked_driver.h"
#include "events/events_testing.h"
#include "fuzz/fuzz.h"
#include "reports/report_server.h"
#include "reports/report_testing.h"
#include "scada/scada_server.h"
#include "testing/month_file.h"
#include "tools/encodings.h"
#include "tools/xml/xml_text.h"
#include "web/plant_testing.h"

namespace {

constexpr char kMetrics[] = "?cxDpi=96?cyDpi=96?fontHeight=13";
constexpr char kDays[] = "?begin=05032023?end=08032023120000";

class Fuzz : public testing::Test {
 protected:
  Fuzz() {
    StoreHistory();
    WriteRules();
    WriteDrawings();
    plant_.system.LoadCalculatedVariablesCfg();
    plant_.events.LoadCfg();
    plant_.system.LoadEventsVariablesCfg();
    for (QDDriver* driver : plant_.system.VirtualDrivers()) driver->Start();
    QDEventLog(TestGuid(1), L"A", true)
        .Append(TestGuid(5), {2023, 3, 6, 7, 0, 0, 0, 0}, kEventActivated, "low");
    QDScadaServer::instance->Start();
    QDReportServer::instance->Start();
  }
  ~Fuzz() override {
    QDScadaServer::instance->Stop();
    QDReportServer::instance->Stop();
  }

  // Every request gets an answer, and a document is well-formed. Returns the status.
  int Ask(std::string_view target, const std::string& body = "") const {
    constexpr size_t kLongestTarget = 1000;  // the server cuts one that escapes make much longer
    const std::string path = "/" + std::string(target.substr(0, kLongestTarget));
    const WebPlant::Answer answer = plant_.AskPath(path, body);
    EXPECT_GE(answer.status, 200) << path;
    if (answer.status == 200) {
      EXPECT_TRUE(IsCleanUtf8(answer.body) && IsAllowedXmlText(answer.body)) << path;
      EXPECT_TRUE(XmlDocument().Parse(answer.body.c_str())) << path;
    }
    return answer.status;
  }
  // Each sample is served as it stands.
  void ThrowTargets(const std::vector<std::string>& samples) const {
    for (const std::string& sample : samples) EXPECT_EQ(Ask(sample), 200) << sample;
    ThrowAt([this](std::string_view bytes) { Ask(bytes); }, samples);
  }

  WebPlant plant_;

 private:
  void StoreHistory() {
    constexpr uint16_t kEnergy = 2072, kSecondHarmonic = 501;
    XmlDocument lines;
    lines.Parse(
        "<c><d><Driver>COM_RS</Driver><Id>8</Id><Name>Bus</Name><Port>3</Port><ChildDevices><d>"
        "<Driver>Arvel</Driver><Id>9</Id><Name>M</Name><StNum>1</StNum>"
        "<SavePeriod>14400</SavePeriod></d></ChildDevices></d></c>");
    plant_.system.LoadCfg(*lines.Root());
    const LockedDriver meter(L"M");
    const auto number = [](const QDDateTime& time, size_t) { return time.Seconds() / 3600; };
    EXPECT_TRUE(meter->Start());
    EXPECT_TRUE(WriteMonthFile(dynamic_cast<QDDriverDevice&>(*meter), 2023, 3,
                               {kEnergy, kSecondHarmonic}, number));
  }
  void WriteRules() const {
    plant_.root.Write(
        L"C:\\Cfg\\Day.XDCT",
        "<main><hourTypes><hour><id>P</id><name>Peak</name></hour></hourTypes><dayTypes><day>"
        "<id>W</id><name>W</name><slot><id>P</id><from>08:00</from><to>20:00</to></slot></day>"
        "</dayTypes><calendar><year><year>2023</year><month3><day6>W</day6></month3></year>"
        "</calendar></main>");
    plant_.root.Write(
        L"C:\\Cfg\\default.xcal",
        "<g><variablesGroup><name>C</name><id>7</id><variables>"
        "<variable><name>S</name><value>[M.AE]*[R$CAL_C.Factor]</value></variable>"
        "<variable><name>Factor</name><value>2</value><isForced>T</isForced></variable>"
        "</variables></variablesGroup></g>");
    plant_.root.Write(
        L"C:\\Cfg\\default.xeve",
        "<main><events>" + EventXml(1, "A", "<notify>T</notify>") + "</events></main>");
  }
  void WriteDrawings() const {
    WriteReport(plant_.root, "R", FormulaXml("f", "[M.AE]"));
    plant_.root.Write(
        L"C:\\Cfg\\6.S.XSCN",
        "<scadaLayout><page><id>p</id>" + FormulaXml("f", "[Relay.V]") + "</page></scadaLayout>");
  }
};

}  // namespace

TEST_F(Fuzz, RequestsForDevices) {
  ThrowTargets({
      "services/system/status.xml?isApplet=true",
      "services/devices/devices.xml?info=ALL",
      "services/devices/deviceInfo.xml?id=Relay",
      "services/devices/devicesSelectionInfo.xml?type=GSTD?id=M?notDeviceType=R$CAL",
      "services/devices/deviceState.xml?id=A&amp;B &lt;1&gt;",
      "services/devices/statusTable.xml?device=Relay?info=ALL",
      "services/devices/statusTree.xml?type=BYDRIVER?info=ALL",
      std::string("services/devices/forceVariablesSetup.xml?id=Relay?var=Relay.Out") + kMetrics,
      "services/user/deviceInfo.xml?id=R$CAL_C",
      "services/user/varInfo.xml?var=Relay.V?id=R$EVE_A",
      "services/user/values.xml?var=R$CAL_C.S?id=Relay",
      "services/scadas/scadaLayout.xml?id=S",
      "services/scadas/scadaState.xml?id=S?page=p",
      "3.0/services/discriminators/getDiscriminator.xml?id=Day",
      "3.0/services/reports/reportLayout.xml?id=R",
      "3.0/services/engine/getCommSystem.xml",
  });
}

// The forced variable is not named: it has a record each minute of any period, and decades of them
// take longer than a thrower waits.
TEST_F(Fuzz, RequestsForHistory) {
  const std::string days = kDays;
  const std::string computed = plant_.Ask("user/records.xml?var=R$CAL_C.S" + days).body;
  ASSERT_NE(computed.find("<record>"), computed.npos) << computed;
  ThrowTargets({
      "services/user/records.xml?var=M.AE?var=R$CAL_C.S?period=3600" + days,
      "services/user/records.xml?var=[R$CAL_C.S]?period=AUTO" + days,
      "services/logger/table.xml?var=Day.XDCT@Peak:M.AE?groupBy=WEEK?period=FILE" + days,
      "services/logger/table.xml?var=R$CAL_C.S?groupBy=USER?period=900?info=ALL" + days,
      "services/logger/graph.xml?var=M.AE?var=R$CAL_C.S?groupBy=MONTH?period=AUTO" + days,
      "services/logger/graph.xml?var=M.ARMV1?begin=06032023",
      "services/events/logger.xml" + days,
      "services/events/table.xml?groupBy=DAY?totalized=T?info=VALUES" + days,
      "services/reports/reportState.xml?id=R?page=p1?groupBy=YEAR" + days,
  });
}

// The first line is the target, the rest the body.
TEST_F(Fuzz, RequestsWithABody) {
  const auto ask = [this](std::string_view bytes) {
    const size_t line = bytes.find('\n');
    return Ask(bytes.substr(0, line), std::string(bytes.substr(line + 1)));
  };
  const std::vector<std::string> samples = {
      "services/devices/forceVariables.xml?id=R$CAL_C\n<forceVariables><forceVar>"
      "<forceName>R$CAL_C.Factor</forceName><forceValue>1.5e3</forceValue></forceVar></"
      "forceVariables>",
      "services/values/resetValues.xml\n"
      "<resetValues><id>M.VMX1</id><id>Day.XDCT@Peak:Relay.V</id></resetValues>",
      "services/events/acknowledge.xml\n<eventsAck><id>" + TestId(5) + "</id></eventsAck>"};
  for (const std::string& sample : samples) EXPECT_EQ(ask(sample), 204) << sample;
  ThrowAt(ask, samples);
}
