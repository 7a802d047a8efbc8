#include "core/main_cfg.h"
#include "driversupport/device.h"
#include "driversupport/history/std_file.h"
#include "driversupport/locked_driver.h"
#include "remote/http_testing.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "testing/browser.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "user/security_manager.h"
#include "web/process_http_request.h"

namespace {

constexpr auto kInputs = SimulatedModbusUnit::kInputRegisters;

// An analyser and an instrument on one line, polled and served as in a plant.
class StartPage : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::create_directory_symlink(MERIDANE_PAGES, NativePath(L"C:\\plant\\html"));
    setup_.SetCfgPath(L"C:\\Cfg\\");
    setup_.SetDataPath(L"C:\\Data\\");
    setup_.SetCurrentLanguage(L"en");

    analyser_.Set32(kInputs, 11100, 0x30343330);  // its model
    analyser_.Set(kInputs, 10072, 1);
    analyser_.Set32(kInputs, 0, 23000);
    instrument_.Set(kInputs, 0, 215);
    line_.Add(analyser_);
    line_.Add(instrument_);
    ASSERT_TRUE(line_.OpenTcp());
    StoreDay();

    const std::string configuration = Format(
        "<?xml version=\"1.0\" encoding=\"UTF-8\" "
        "standalone=\"yes\"?><main><CommSystem><Device><Driver>COM_GMBTCP</Driver><Id>1</"
        "Id><Name>Line</Name>"
        "<Address>127.0.0.1</Address><Socket>%d</Socket><ChildDevices>"
        "<ChildDevice><Driver>Arvel</Driver><Id>2</Id><Name>A &amp; &lt;b&gt;B</Name>"
        "<StNum>1</StNum></ChildDevice>"
        "<ChildDevice><Driver>GMODBUS</Driver><Id>3</Id><Name>Plc</Name><StNum>2</StNum>"
        "<variables><variable><id>T1</id><name>Level</name><sampleMode>average</sampleMode>"
        "<units>#PERCENT</units><type>NUMERIC</type><initAddress>0</initAddress>"
        "<registers>1</registers><wr>READ</wr><precision>1</precision><save>T</save>"
        "<varCode>1</varCode></variable></variables></ChildDevice>"
        "</ChildDevices></Device></CommSystem></main>",
        line_.Port());
    root_.Write(L"C:\\Cfg\\default.xcfg", configuration);  // where rights find their devices
    ASSERT_TRUE(configuration_.Parse(configuration.c_str()));
    configuration_.Publish();
    system_.LoadCfg(*configuration_.Node(L"CommSystem"));
    // It adds no record to the stored day before the year ends.
    const LockedDriver analyser(L"A & <b>B");
    dynamic_cast<QDDriverDevice&>(*analyser).SetPeriod({365, 0, 0, 0, 0, 0});
    system_.Start();
  }
  void TearDown() override {
    system_.Stop();
    QDSecurityManager::Get().SetEnabled(false);
  }

  // Two records of the analyser's voltage, an hour apart.
  static void StoreDay() {
    for (const int hours : {2, 1}) {
      const QDDateTime time = QDDateTime::UTC() - QDDateTimeSpan(0, hours, 0, 0, 0, 0);
      const std::wstring path = Format(L"C:\\Data\\%d\\%02d\\A & <b>B %02d-%d.std", time.Year(),
                                       time.Month(), time.Month(), time.Year());
      QDStdFile file;
      if (!file.Open(path.c_str(), false)) {
        QDStdFile::CNewFileTemplate header("DrvArvel", "Alpha", 1);
        header.AddHeaderVariable(0x5000, 0x136, 3600);  // seconds between two records
        header.AddRecordVariable(0x1000, 4);
        ASSERT_TRUE(QDStdFile::Create(path.c_str(), header));
        ASSERT_TRUE(file.Open(path.c_str(), false));
      }
      file.NewRecord();
      file.SetValue(0, time.OleDateTime());
      file.SetValue(1, 230 + hours);
      ASSERT_TRUE(file.Update());
    }
  }

  // Opens the page, which then asks the server more often than people need.
  void Open(const std::string& address) {
    browser_.Open(server_.Url(address));
    ASSERT_TRUE(browser_.WaitFor("states.pause = values.pause = () => 200, true"));
  }
  // Until an element shows a text.
  bool Shows(const std::string& selector, const std::string& text) {
    const std::string element = "document.querySelector('" + selector + "')";
    // One that is hidden has its text, too.
    return browser_.WaitFor(element + ".getClientRects().length > 0 && " + element +
                            ".innerText.includes('" + text + "')");
  }
  std::string Text(const std::string& selector) {
    return browser_.Evaluate("document.querySelector('" + selector + "').innerText");
  }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDSecurityManager security_;
  SimulatedModbusUnit analyser_{1};
  SimulatedModbusUnit instrument_{2};
  SimulatedLine line_{kModbusTcp};
  QDCommSystem system_;
  TestServer server_{8, &ProcessHttpRequest};
  Browser browser_;
};

}  // namespace

TEST_F(StartPage, ShowsStatesValuesAndTheLastDay) {
  Open("/");
  // The first device is chosen by itself, and what names hold is never markup.
  EXPECT_TRUE(Shows("#device-name", "A & <b>B")) << Text("body");
  EXPECT_TRUE(Shows("#value-groups li", "230.00")) << Text("#value-groups");
  EXPECT_TRUE(Shows("#device-list", "Plc"));
  // It records no power: the voltage is shown.
  EXPECT_TRUE(Shows("#curve-summary", "average 231.50 V")) << Text("#curve");

  browser_.Evaluate("document.querySelector('#value-groups a').click()");
  EXPECT_TRUE(Shows("#curve-summary", "Minimum 231.00 V, average 231.50 V, maximum 232.00 V"))
      << Text("#curve");
  EXPECT_TRUE(Shows("#curve-reading", "231.00 V"));
  browser_.Evaluate("curve.move(new KeyboardEvent('keydown', {key: 'Home'}))");
  EXPECT_TRUE(Shows("#curve-reading", "232.00 V"));

  // A new record is read together with the last one: the chosen point stays chosen.
  EXPECT_EQ(browser_.Evaluate("(curve.readUntil = 0, curve.refresh()).then(() =>"
                              "  curve.points.indexOf(curve.at))"),
            "0");
  // Whatever the clock of the viewer's device says.
  browser_.Evaluate("(() => { const now = Date.now; Date.now = () => now() + 26 * 3600e3; })()");
  EXPECT_TRUE(browser_.WaitFor("Math.abs(clockAhead + 26 * 3600e3) < 3600e3"));
  browser_.Evaluate("curve.show(curve.variable)");
  EXPECT_TRUE(Shows("#curve-summary", "average 231.50 V")) << Text("#curve");
}

TEST_F(StartPage, KeepsAllThatCanBeReadUpToDate) {
  Open("/");
  const std::string first = "document.querySelector('details[open]')";
  const std::string values = "[...document.querySelectorAll('details[open] .value')]";
  // Also what is out of sight, but can be printed.
  EXPECT_TRUE(browser_.WaitFor(values + ".length > 30 && " + values +
                               ".every((value) => value.textContent !== '–')"))
      << Text("#value-groups");
  browser_.Evaluate("window.group = " + first + ", group.querySelector('summary').click()");
  EXPECT_TRUE(
      browser_.WaitFor("[...group.querySelectorAll('.value')]"
                       ".every((value) => value.textContent === '–')"));
  browser_.Evaluate("group.querySelector('summary').click()");
  EXPECT_TRUE(Shows("#value-groups li", "230.00"));

  browser_.SetMedia("print");
  EXPECT_EQ(browser_.Evaluate("getComputedStyle(byId('devices')).display"), "none");
  EXPECT_EQ(Text("#device-name"), "A & <b>B");
}

TEST_F(StartPage, LeavesTheKeyboardWhereItIsInTheList) {
  Open("/");
  EXPECT_TRUE(Shows("#device-list", "Plc"));
  browser_.Evaluate("document.querySelector('#device-list li:last-child a').focus()");
  browser_.Evaluate("states.soon()");
  EXPECT_EQ(browser_.Evaluate("document.activeElement.tabIndex"), "0");
  EXPECT_EQ(Text("#device-list [tabindex=\"0\"] .name"), "Plc");
}

TEST_F(StartPage, TellsWhatIsLostAndComesBackByItself) {
  Open("/html/index.html#Plc");
  EXPECT_TRUE(Shows("#value-groups", "21.5")) << Text("body");
  line_.Close();
  EXPECT_TRUE(Shows("#faults", "Faults: ")) << Text("#devices");
  EXPECT_TRUE(Shows("#value-groups .value", "–"));
  Open("/html/index.html#Plc");
  EXPECT_TRUE(Shows("#device-state", "last reading")) << Text("#device");
  EXPECT_TRUE(line_.OpenTcp(line_.Port()));
  EXPECT_TRUE(Shows("#value-groups", "21.5"));

  browser_.Evaluate("delete AbortSignal.timeout");  // older browsers have none
  server_.server.Stop();
  EXPECT_TRUE(Shows("#connection", "Connection lost"));
  EXPECT_TRUE(server_.server.Start(kLocalOnly, true));
  EXPECT_TRUE(Shows("#connection", "Connected"));
  EXPECT_TRUE(Shows("#value-groups", "21.5"));

  // It may come back in another language.
  server_.server.Stop();
  EXPECT_TRUE(Shows("#connection", "Connection lost"));
  setup_.SetCurrentLanguage(L"es");
  EXPECT_TRUE(server_.server.Start(kLocalOnly, true));
  EXPECT_TRUE(Shows("#connection", "Conectado"));
}

TEST_F(StartPage, LetsTheBrowserAskForTheUser) {
  root_.Write(
      L"C:\\Cfg\\Security.xcfg",
      R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?><main><Security><Profiles>)"
      "<Profile><Name>P</Name><Resources><Resource><Type>Device</Type><Id>3</Id></Resource>"
      "</Resources></Profile><Profile><Name>All</Name><Resources><Resource><Type>Device</Type>"
      "<Id>2</Id></Resource></Resources></Profile></Profiles>"
      "<Users><User><Name>ana</Name><Password>pw</Password>"
      "<Profiles><Profile><Name>P</Name></Profile></Profiles></User>"
      "<User><Name>eva</Name><Password>pw</Password><Profiles><Profile><Name>All</Name></Profile>"
      "</Profiles></User></Users></Security>"
      "</main>");
  ASSERT_TRUE(QDSecurityManager::Get().SetEnabled(true));
  Open("/html/index.html#Plc");
  EXPECT_TRUE(Shows("#refused", "Log in")) << Text("body");
  // It must not ask again and again.
  EXPECT_EQ(
      browser_.Evaluate("(async () => {"
                        "  const asked = () => performance.getEntriesByType('resource').length;"
                        "  const before = asked();"
                        "  await states.soon();"
                        "  return asked() - before; })()"),
      "0");
  browser_.SetLogin("ana", "pw");
  browser_.Evaluate("byId('log-in').click()");
  EXPECT_TRUE(Shows("#value-groups", "21.5")) << Text("body");
  browser_.Evaluate("document.querySelector('#device-list .top a').click()");
  EXPECT_TRUE(Shows("#values-notice", "This device has no values")) << "a line's devices have them";
  browser_.Evaluate("document.querySelector('#device-list .below a').click()");
  EXPECT_TRUE(Shows("#values-notice", "no right")) << Text("body");
  // Nobody has to log in anew for what he may see.
  browser_.SetLogin("", "");
  browser_.Evaluate("states.soon()");
  EXPECT_EQ(Text("#connection"), "Connected");
  browser_.Evaluate("document.querySelector('#device-list li:last-child a').click()");
  EXPECT_TRUE(Shows("#value-groups", "21.5")) << Text("body");

  // Who asks for another user and names none has to log in for all.
  browser_.Evaluate("document.querySelector('#device-list .below a').click()");
  EXPECT_TRUE(Shows("#values-notice", "no right")) << Text("body");
  browser_.Evaluate("byId('device-log-in').click()");
  EXPECT_TRUE(Shows("#refused", "Log in")) << Text("body");
  browser_.SetLogin("eva", "pw");
  browser_.Evaluate("byId('log-in').click()");
  EXPECT_TRUE(Shows("#value-groups", "230.00")) << Text("body");
}

TEST_F(StartPage, KeepsLargeCountersWithinAPhone) {
  Browser phone(360, 700);
  phone.Open(server_.Url("/html/index.html#Plc"));
  EXPECT_TRUE(phone.WaitFor("byId('value-groups').innerText.includes('21.5')"));
  EXPECT_EQ(phone.Evaluate(
                "(() => {"
                "  const phases = ['L1', 'L2', 'L3', 'III'];"
                "  table.show('M', phases.map((phase) => ({id: phase, code: phase, isLive: true,"
                "    title: `Energy ${phase}`, units: '#WH', unit: 'kWh', decimals: 3,"
                "    mode: 'differential'})));"
                "  table.update(new Map(phases.map((phase) => [phase, '1234567.891'])));"
                "  const values = [...document.querySelectorAll('#value-groups .value')];"
                "  return values.map((value) => value.textContent + ' ' +"
                "    (value.getBoundingClientRect().right <= innerWidth));"
                "})()"),
            "1,234,567.891 true,1,234,567.891 true,1,234,567.891 true,1,234,567.891 true");
}

// What the page works out by itself.
TEST_F(StartPage, ArrangesVariablesAndScales) {
  Open("/html/index.html");
  struct {
    const char* expression;
    const char* value;
  } cases[] = {
      {"valueScale([229.8, 231.2], 4).marks", "229.5,230,230.5,231,231.5"},
      {"valueScale([3, 180], 4).marks", "0,50,100,150,200"},
      {"valueScale([-7, -2], 3).marks", "-10,-5,0"},
      {"valueScale([5, 5], 2).marks.length > 1", "true"},
      {"shortValueText({decimals: 4, mode: 'average'}, '1234.56789')", "1,234.6"},
      {"shortValueText({decimals: 3, mode: 'differential'}, '98765.4321')", "98,765.432"},
      {"groupVariables(['Voltage', 'Voltage L1', 'Voltage L2', 'Voltage L1',"
       "  ...Array.from({length: 12}, (_, order) => `Harmonic ${order + 2} L1`)]"
       "  .map((title) => ({title, isLive: true, mode: 'average', units: '#V', unit: 'V'})))"
       "  .map((group) => `${group.title}: ${group.lines.map((line) => line.cells.length)}`)",
       "Instantaneous: 1,2,1,Harmonic 2 – 13: 1,1,1,1,1,1,1,1,1,1,1,1"},
      {"groupVariables(['', ' -'].map((end) => ({title: `Power III${end}`, isLive: true,"
       "  mode: 'averageMax', units: '#W', unit: 'kW'}))).flatMap((group) =>"
       "  group.lines.map((line) => line.title))",
       "Power,Power, exported"},
      // Seconds: the save period was made shorter; then a gap, and a record that stands alone.
      {"splitRuns([0, 900, 1800, 1860, 1920, 6000, 12000, 12060]"
       "  .map((time) => ({time})), 60).map((run) => run.map((point) => point.span))",
       "900,900,60,60,60,60,60,60"},
      {"splitRuns([0, 900, 1800, 1860, 1920, 6000, 12000, 12060]"
       "  .map((time) => ({time})), 60).length",
       "3"},
      {"writeStamp(readStamp('05032024143005'))", "05032024143005"},
      // A counter has a record for each hour but the present one.
      {"(readRecords = async (id, begin, end) => ({period: 3600, points: Array.from({length: 30},"
       "  (_, i) => ({time: (Math.floor(end / 3600e3) - 30 + i) * 3600e3, value: 1}))"
       "  .filter(({time}) => time >= begin)}),"
       "  own = new Curve(), own.show({mode: 'differential', units: '#WH', decimals: 0, title: "
       "'E'}))"
       "  .then(() => own.points.length)",
       "24"},
      {"searchFor('MAX tension')(plain('Tensión máxima L1'))", "true"},
  };
  for (const auto& c : cases) EXPECT_EQ(browser_.Evaluate(c.expression), c.value) << c.expression;
}
