#include <arpa/inet.h>
#include <sys/file.h>

#include <regex>
#include <thread>

#include "events/events_testing.h"
#include "events/events_variables.h"
#include "lng/texts.h"
#include "platform/system/programs.h"
#include "platform/system/threads.h"
#include "testing/mail_server.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"

namespace {

using Texts = std::vector<std::string>;

const std::string kNotify = "<notify>T</notify>";

std::string Narrow(const QDWString& text) { return WideToUtf8(text.View()); }

std::string Actions(const char* moment, const std::string& actions, const char* whose = "actions") {
  return Format("<%s><%s>%s</%s></%s>", whose, moment, actions, moment, whose);
}

std::string Force(const char* variable, const char* value) {
  return Format("<force><variable>[%s]</variable><value>%s</value></force>", variable, value);
}

class Events : public testing::Test {
 protected:
  Events() {
    plant_.root.Write(L"C:\\texts.stc", MakeTable({{607, "Off"},
                                                   {608, "On"},
                                                   {32149, "Ended"},
                                                   {32724, "Raised"},
                                                   {32830, "Always"},
                                                   {32858, "Seen"},
                                                   {34154, "Raised: %s"},
                                                   {34156, "Ended: %s"},
                                                   {34441, "Alarms"}}));
    EXPECT_TRUE(SetQDLoadStringTableFile(L"C:\\texts.stc"));
    plant_.server.SetProgramRunner([this](const ProgramToRun& run) { programs_.push_back(run); });
  }
  QDEventDriver& Event(const wchar_t* name) { return *QDEventSystem::Get().LockEvent(name); }
  void SetFeed(const char* settings) {
    XmlDocument document;
    ASSERT_TRUE(document.Parse(Format("<RSS><url>plant</url>%s</RSS>", settings).c_str()));
    plant_.setup.ReadRssSetup(document.Root());
    QDEventSystem::Get().LoadRssCfg(document.Root());
  }

  MailServer mail_;
  std::vector<ProgramToRun> programs_;
  EventsPlant plant_{mail_.port};
};

TEST_F(Events, AreLoadedWhereTheyCanBeUsedAndSortedByName) {
  plant_.Load(EventXml(0, "no id", "") + EventXml(1, "numeric", "", "[Plc.A]+1") +
              EventXml(2, "wrong", "", "1 ==") + EventXml(3, "empty", "", "") +
              EventXml(4, "Zone", "<conditionStop>)</conditionStop><notify>t</notify>") +
              EventXml(5, "boiler", ""));
  Texts names;
  for (const auto& event : QDEventSystem::Get().AllEvents()) names.push_back(Narrow(event->Name()));
  EXPECT_EQ(names, (Texts{"boiler", "Zone"}));
  EXPECT_EQ(plant_.Check(1), 2);
  EXPECT_EQ(TextsOf(plant_.Notified(), "id"), Texts{});
  EXPECT_EQ(plant_.Check(0), 0);
}

TEST_F(Events, KeepADamagedConfigurationFromBeingOverwritten) {
  plant_.root.Write(L"C:\\Cfg\\default.xeve", "<main><events>");
  plant_.server.LoadCfg();
  EXPECT_TRUE(plant_.server.TimeTableCfg()->Node(L"weeks"));
  EXPECT_TRUE(plant_.server.Cfg()->Save());
  EXPECT_EQ(plant_.root.Read(L"C:\\Cfg\\default.xeve.1"), "<main><events>");
}

TEST_F(Events, OfTheCarParkAreLoadedInItsEditionOnly) {
  struct Parking : QDEventDriver {
    bool LoadXml(const XmlNode* node) override { return LoadIdentity(*node); }
    bool NeedCheck(const QDDateTime&) override { return true; }
    bool CheckEvent() override { return true; }
  };
  QDEventSystem::new_parking_event = []() -> std::unique_ptr<QDEventDriver> {
    return std::make_unique<Parking>();
  };
  plant_.root.Write(L"C:\\Cfg\\default.xpark", "<oxbel><events><eventTime><id>" + TestId(1) +
                                                   "</id></eventTime></events></oxbel>");
  for (const int events : {0, 1}) {
    plant_.setup.SetVersion(events * 0x10);
    plant_.Load("");
    EXPECT_EQ(plant_.Check(0), events);
  }
  QDEventSystem::new_parking_event = nullptr;
}

TEST_F(Events, WaitForEachActivationToBeAcknowledged) {
  plant_.Load(EventXml(1, "A&lt;", kNotify + "<annotation>%n &amp; co</annotation>"));
  for (const int a : {1, 0, 1, 1}) EXPECT_EQ(plant_.Check(a), a);
  const Texts ids = TextsOf(plant_.Notified(), "id");
  ASSERT_EQ(ids.size(), 2u);
  EXPECT_NE(ids[0], ids[1]);
  EXPECT_EQ(TextsOf(plant_.Notified(), "annotation"), Texts(2, "A&lt; &amp; co"));
  EXPECT_EQ(TextsOf(plant_.Notified(), "disableDateTime").size(), 1u);
  EXPECT_EQ(TextsOf(plant_.Ask(&QDEventServer::ProcessHttpServiceEventsActived), "id"),
            Texts{TestId(1)});

  EXPECT_FALSE(plant_.server.ProcessHttpServiceAck(("<a><id>" + ids[1] + "</id></a>").c_str()));
  EXPECT_TRUE(plant_.Acknowledge(TestId(7) + "</id><id>" + ids[0]));
  EXPECT_EQ(TextsOf(plant_.Notified(), "ackDateTime").size(), 1u);
  plant_.Check(1);
  EXPECT_EQ(TextsOf(plant_.Notified(), "id"), Texts{ids[1]});
  plant_.Acknowledge(ids[1]);
  plant_.Check(1);
  EXPECT_EQ(TextsOf(plant_.Notified(), "id"), Texts{ids[1]}) << "still active";
  plant_.Check(0);
  EXPECT_EQ(TextsOf(plant_.Notified(), "id"), Texts{});
}

TEST_F(Events, ChangeOnlyWhenTheirDelayIsOver) {
  plant_.Load(EventXml(
      1, "E", "<delayToActivate>500</delayToActivate><delayToDeactivate>300</delayToDeactivate>"));
  const struct {
    int second, a, active;
  } steps[] = {{0, 1, 0},    {300, 0, 0},  {400, 1, 0},  {800, 1, 0},  {950, 1, 1}, {1000, 0, 1},
               {1200, 1, 1}, {1250, 0, 1}, {1400, 0, 1}, {1600, 0, 0}, {1700, 1, 0}};
  for (const auto& step : steps) {
    SetTickCountForTest(step.second * 1000u - 600000u);  // the ticks wrap on the way
    EXPECT_EQ(plant_.Check(step.a), step.active) << step.second;
  }
}

TEST_F(Events, BeginTheirDelayAnewWhenTheirTimeTableOpens) {
  plant_.Load(
      EventXml(1, "E", "<delayToActivate>60</delayToActivate><timeTable>d</timeTable>"),
      "<days><day><id>d</id><name>Closed</name><slot><from>18:00</from><to>24:00</to></slot>"
      "</day></days>");
  const struct {
    int hour, minute, active;
  } steps[] = {{17, 59, 0}, {18, 0, 0}, {7, 0, 0}, {7, 2, 1}};
  for (const auto& [hour, minute, active] : steps) {
    SetTickCountForTest((hour * 60u + minute) * 60'000);
    EXPECT_EQ(plant_.Check(1, {2024, 1, 1, hour, minute, 0, 0, 0}), active) << hour;
  }
}

TEST_F(Events, EndWithALostValueUnlessAStopConditionGoverns) {
  plant_.Load(EventXml(1, "plain", "") +
              EventXml(2, "held", "<conditionStop>[Plc.B]==1</conditionStop>"));
  EXPECT_EQ(plant_.Check(1), 2);
  plant_.plc.ResetVariablesValue();
  plant_.server.CheckEvents(QDDateTime::LTC());
  EXPECT_FALSE(Event(L"plain").IsEnabled());
  EXPECT_EQ(plant_.Check(0), 1);
  plant_.plc.Set(L"B", 1);
  EXPECT_EQ(plant_.Check(0), 0);
}

TEST_F(Events, WatchOnlyVariablesThatAreOfferedToThem) {
  plant_.Load(EventXml(1, "E", "<conditionStop>[Plc.B]==1</conditionStop>"));
  plant_.plc.Variable(L"A")->SetFlags(kFlagScreen);
  EXPECT_EQ(plant_.Check(1), 0);
  plant_.plc.Variable(L"A")->SetFlags(kFlagEvent);
  EXPECT_EQ(plant_.Check(1), 1);
  plant_.plc.Set(L"B", 1);
  plant_.plc.Variable(L"B")->SetFlags(kFlagScreen);
  EXPECT_EQ(plant_.Check(1), 1);
}

TEST_F(Events, AreNotCheckedInTheSlotsOfTheirTimeTable) {
  const std::string tables =
      "<days><day><id>d1</id><name>Work</name><slot><from>14:00</from><to>24:00</to></slot>"
      "<slot><from>8:00</from><to>10:00</to></slot><slot><from>0900</from><to>12:00</to></slot>"
      "<slot><from>22:00</from><to>06:00</to></slot><slot><from>01:00</from><to>24:01</to></slot>"
      "</day></days><weeks><week><id>w1</id><name>Week</name><day2>d1</day2><day3>Year</day3>"
      "<day4>Week</day4></week></weeks><calendars><calendar><id>c1</id><name>Year</name>"
      "<year><year>2024</year><month1><day2>Week</day2><day9>Work</day9></month1></year>"
      "<year><year>2024</year><month1><day10>Work</day10></month1></year></calendar></calendars>";
  const struct {
    const char* table;
    int day, hour, minute, active;  // 1 January 2024 is a Monday
  } cases[] = {{"w1", 1, 7, 59, 1},  {"w1", 1, 8, 0, 0},    {"w1", 1, 11, 59, 0},
               {"w1", 1, 12, 0, 1},  {"w1", 1, 23, 59, 0},  {"w1", 7, 8, 0, 1},
               {"Week", 2, 8, 0, 1}, {"Week", 3, 8, 0, 1},  {"Week", 9, 8, 0, 0},
               {"Year", 9, 8, 0, 0}, {"Year", 10, 8, 0, 1}, {"work", 1, 8, 0, 1}};
  for (const auto& c : cases) {
    plant_.Load(
        EventXml(
            1, "E",
            Format("<timeTable>%s</timeTable><delayToDeactivate>99</delayToDeactivate>", c.table)),
        tables);
    ASSERT_EQ(plant_.Check(1, QDDateTime(2024, 1, 1, 3, 0, 0, 0, 0)), 1);
    EXPECT_EQ(plant_.Check(1, QDDateTime(2024, 1, c.day, c.hour, c.minute, 0, 0, 0)), c.active)
        << c.table << ' ' << c.day << ' ' << c.hour << ':' << c.minute;
  }
}

TEST_F(Events, ExpandTheCodesOfAnnotations) {
  plant_.Load(EventXml(
      1, "Hot",
      "<description>Boiler</description><delayToActivate>12s</delayToActivate><eventsGroups><g>" +
          TestId(9) + "</g><g>" + TestId(2) +
          "</g></eventsGroups><arguments><a><value>[Plc.B]*2</value><format>03.01</format></a>"
          "<a><value>1&lt;2</value></a><a><value>[Gone.X]</value></a><a/></arguments>"));
  plant_.plc.Set(L"B", 21);
  const char* const cases[][2] = {
      {"%n: %t, %c|%s|%b %e %d", "Hot: Boiler, [Plc.A]==1||12 0 Always"},
      {"100%% %x %", "100% %x "},
      {"%g1 %g2x %g3 %g0 %g %g99999999999999999999",
       "%g1 Powerx %g3 %g0 %g %g99999999999999999999"},
      {"%a1 %a2 %a3 %a4 %a5", "042.0 1<2 [Gone.X] %a4 %a5"},
  };
  SetupLocalize();
  for (const auto& [text, expanded] : cases) {
    QDWString out;
    Event(L"Hot").ParseAnnotation(out, Utf8ToWide(text).c_str());
    std::string shown = Narrow(out);
    if (shown.starts_with("042")) shown[3] = '.';  // the machine's decimal sign
    EXPECT_EQ(shown, expanded);
  }
}

TEST_F(Events, ForceWhatTheirFormulasGive) {
  const struct {
    const char *variable, *formula;
    std::vector<double> forced;
  } cases[] = {{"Plc.Level", "12.5", {12.5}},
               {"Plc.Level", "300", {300}},
               {"Plc.Level", "-0.12345", {-0.123}},
               {"Plc.Level", "-0.0001", {0}},
               {"Plc.Level", "2>1", {1}},
               {"Plc.Out", "0.000004", {0}},
               {"Plc.Out", "-0.00002", {1}},
               {"Plc.Out", "[Gone.X]", {}},
               {"Plc.Out", "1+", {}},
               {"Plc.B", "1", {}},
               {"Gone.X", "1", {}},
               {"Day.XDCT:Plc.Out", "1", {}}};
  for (const auto& [variable, formula, forced] : cases) {
    plant_.Load(EventXml(1, "E", Actions("activate", Force(variable, formula))));
    plant_.Check(1);
    EXPECT_EQ(std::exchange(plant_.plc.forced, {}), forced) << variable << formula;
    plant_.Check(0);
  }
}

TEST_F(Events, TellWhatTheyCannotForceAndTryAgain) {
  plant_.Load(EventXml(1, "E", Actions("activate", Force("Late.Level", "7"))) +
              EventXml(2, "F", Actions("activate", Force("Plc.Level", "1001"))) +
              EventXml(3, "G", Actions("activate", Force("Plc.Out", "[Late.A]&gt;5"))));
  for (int i = 0; i < 2; ++i) plant_.Check(1);
  const std::string log = plant_.root.Read(L"C:\\log.txt");
  for (const char* line :
       {"\"E\" cannot force [Late.Level]\n", "\"F\" cannot force [Plc.Level] to 1001\n",
        "\"G\" cannot force [Plc.Out], as the value is unknown\n"}) {
    const size_t at = log.find(line);
    EXPECT_NE(at, log.npos) << line;
    EXPECT_EQ(log.find(line, at + 1), log.npos) << "told once: " << line;
  }
  TestPlc late;
  late.SetName(L"Late");
  for (int i = 0; i < 2; ++i) plant_.Check(1);
  EXPECT_EQ(late.forced, std::vector<double>{7});
  EXPECT_EQ(plant_.plc.forced, std::vector<double>{0});
}

TEST_F(Events, ActAtEachOfTheirMoments) {
  std::string actions;
  int value = 0;
  for (const char* moment : {"activate", "while", "deactivate", "acknowledge"}) {
    actions +=
        Format("<%s>%s</%s>", moment, Force("Plc.Level", std::to_string(++value).c_str()), moment);
  }
  plant_.Load(EventXml(1, "E",
                       kNotify + "<actions>" + actions + "</actions>" +
                           Actions("activate", Force("Plc.Level", "9"), "clientActions")));
  for (const int a : {0, 1, 1, 1, 0, 0}) plant_.Check(a);
  const std::string id = TextsOf(plant_.Notified(), "id").at(0);
  plant_.Acknowledge(id);
  plant_.Acknowledge(id);
  EXPECT_EQ(plant_.plc.forced, (std::vector<double>{1, 2, 2, 3, 4}));
}

TEST_F(Events, KeepEachTextWithinItsParameterOfAProgram) {
  const std::wstring text = LR"(a" --delete \" b\)";
  plant_.Load(EventXml(
      1, "E",
      "<description>" + WideToUtf8(text) + "</description>" +
          Actions("activate", R"(<shellExecute><command>tell</command><parameter>-m %t "is %t" )"
                              R"(%s C:\%t</parameter></shellExecute>)")));
  plant_.Check(1);
  plant_.server.Stop();
  ASSERT_EQ(programs_.size(), 1u);
  EXPECT_EQ(programs_[0].program, L"tell");
  EXPECT_EQ(SplitParameters(programs_[0].parameters.View()),
            (std::vector<std::wstring>{L"-m", text, L"is " + text, L"", L"C:\\" + text}));
}

TEST_F(Events, OfferTheirClientActionsToViewers) {
  plant_.Load(EventXml(1, "E",
                       kNotify +
                           "<clientActions><activate><beep><id>b</id></beep><device/>"
                           "<screen><id>s</id><name>Hall</name></screen></activate><acknowledge>"
                           "<shellExecute><id>x</id><command>a&amp;b</command><parameter>%n"
                           "</parameter></shellExecute></acknowledge></clientActions>") +
              EventXml(2, "quiet", Actions("acknowledge", "<beep/>", "clientActions")));
  const auto offers = [&] {
    return TextsOf(plant_.Ask(&QDEventServer::ProcessHttpServiceEventsActions), "eventAction");
  };
  EXPECT_EQ(offers(), Texts{});
  plant_.Check(1);
  EXPECT_EQ(
      offers(),
      Texts{"<eventId>" + TestId(1) +
            "</eventId><deactivated>F</deactivated><acknowledge>F</acknowledge>"
            "<action><when>ON_ACTIVATE</when><id>b</id><what>BEEP</what></action>"
            "<action><when>ON_ACTIVATE</when><id>s</id><what>SCREEN</what><how>Hall</how></action>"
            "<action><when>ON_ACKNOWLEDGE</when><id>x</id><what>LAUNCH</what>"
            "<how>a&amp;b E</how></action>"});
}

TEST_F(Events, MailOnceWhenTheServerIsBackAlsoAfterARestart) {
  plant_.SetMailServer();
  plant_.Load(EventXml(
      1, "Hot",
      Actions("activate",
              "<mail><message>See %n\n&lt;now&gt;</message><address>a@plant</address><address/>"
              "<address>busy@plant</address></mail>")));
  {
    QDTcpSocket listener, silent;
    ASSERT_TRUE(listener.Listen(mail_.port, inet_addr("127.0.0.1")));
    plant_.Check(1);
    ASSERT_TRUE(silent.AcceptFrom(listener, 10000));
    EXPECT_EQ(plant_.Check(0), 0);
    plant_.server.Stop();
    plant_.Load("");
    EXPECT_EQ(plant_.server.MailQueue().Size(), 1u) << "after a reload";
    plant_.server.MailQueue().Stop();
  }
  ASSERT_TRUE(mail_.Start());
  plant_.server.Start();
  const auto is_sent = [&] { return plant_.server.MailQueue().Size() == 0; };
  for (int patience = 0; patience < 2 && !WaitFor(is_sent); ++patience) continue;
  const std::string mail = R"(\|Meridane - [^|]* - Raised: Hot\|'See Hot\\r\\n<now>\\r\\n')"
                           "\n";
  EXPECT_TRUE(std::regex_match(mail_.Received(), std::regex("a@plant\\|a@plant busy@plant" + mail +
                                                            "busy@plant\\|busy@plant" + mail)))
      << mail_.Received();
  const std::string ids = mail_.Ids();
  EXPECT_TRUE(std::regex_match(ids, std::regex("(<[0-9A-F-]{36}@plant>\n)\\1"))) << ids;
  plant_.server.MailQueue().Stop();
  plant_.server.MailQueue().Resume();
  EXPECT_EQ(plant_.server.MailQueue().Size(), 0u);
}

TEST_F(Events, GiveUpAMailThatTheServerRefusesForEverybody) {
  plant_.SetMailServer();
  plant_.Load(EventXml(
      1, "E", Actions("activate", "<mail><message/><address>unknown@plant</address></mail>")));
  ASSERT_TRUE(mail_.Start());
  plant_.Check(1);
  EXPECT_TRUE(WaitFor([&] { return plant_.server.MailQueue().Size() == 0; }));
  EXPECT_NE(plant_.root.Read(L"C:\\log.txt").find("550-No such"), std::string::npos);
}

TEST_F(Events, NeverWaitForASilentMailServer) {
  plant_.SetMailServer();
  plant_.Load(EventXml(1, "E", Actions("while", "<mail><address>a@plant</address></mail>")));
  QDTcpSocket listener, silent;
  for (int i = 0; i < 2; ++i) plant_.Check(1);
  ASSERT_TRUE(WaitFor([] { return _waccess(L"C:\\log.txt", 0) == 0; })) << "it tells of a failure";
  ASSERT_TRUE(listener.Listen(mail_.port, inet_addr("127.0.0.1")));
  plant_.Check(1);
  ASSERT_TRUE(silent.AcceptFrom(listener, 10000));
  for (int i = 0; i < 200; ++i) plant_.Check(1);
  EXPECT_EQ(plant_.server.MailQueue().Size(), 202u) << "a burst drops no mail that has failed";
  for (int i = 0; i < 320; ++i) plant_.Check(1);
  EXPECT_EQ(plant_.server.MailQueue().Size(), 512u);
  EXPECT_NE(plant_.root.Read(L"C:\\log.txt").find("is dropped, as 512 others wait"),
            std::string::npos);
  EXPECT_EQ(WaitReadable(silent, 0), 0) << "the first mail still waits";
  const std::jthread stopper([&] { plant_.server.MailQueue().Stop(); });
  EXPECT_TRUE(WaitFor([&] { return PeerHasEnded(silent); }));
}

TEST_F(Events, FeedTheNewestTransitionsToNewsReaders) {
  const std::string published =
      "<rssActivate>T</rssActivate><annotation>P&lt;Pmin and Q&gt;2</annotation>";
  plant_.Load(EventXml(1, "A&amp;B", kNotify + published + "<rssAcknowledge>T</rssAcknowledge>") +
              EventXml(2, "C", published + "<description>&lt;i&gt;</description>"));
  SetFeed("<active>t</active>");
  plant_.Check(1);
  plant_.Check(0);
  EXPECT_NE(_waccess(L"..\\html\\events.rss", 0), 0);
  SetFeed("<active>T</active>");
  for (const int a : {1, 0, 1}) plant_.Check(a);
  EXPECT_EQ(TextsOf(plant_.root.Read(L"..\\html\\events.rss"), "item").size(), 4u);

  plant_.setup.SetHttpServerPort(8081);
  SetFeed("<active>T</active><items>2</items>");
  plant_.Check(1);
  EXPECT_EQ(TextsOf(plant_.root.Read(L"..\\html\\events.rss"), "link"), Texts{"http://plant:8081"});
  plant_.Acknowledge(TextsOf(plant_.Notified(), "id").at(0));
  EXPECT_EQ(RunCommand("/usr/bin/python3 -c '"
                       "import feedparser, sys\n"
                       "f = feedparser.parse(sys.argv[1])\n"
                       "print(f.bozo, f.version, f.feed.title, f.feed.description, f.feed.link)\n"
                       "print(len({e.id for e in f.entries}), f.entries[0].guidislink)\n"
                       "for e in f.entries: print(e.title, e.summary, e.category, "
                       "e.published_parsed.tm_year > 2000)' " +
                       NativePath(L"..\\html\\events.rss")),
            "False rss20 Alarms Alarms http://plant:8081\n"
            "2 False\n"
            "A&B (Seen) P&lt;Pmin and Q&gt;2 Seen True\n"
            "C (Raised) <p><b>&lt;i&gt;</b></p><p>P&lt;Pmin and Q&gt;2</p> Raised True\n");
}

// The settings are loaded again while the events run, such as when the web server gets its port.
TEST_F(Events, KeepNewsThatIsNotStoredYet) {
  SetFeed("<active>T</active>");
  QDEventSystem::Get().Feed().PublishRSS(L"A", L"", QDDateTime::UTC(), kEventActivated);
  SetFeed("<active>T</active>");
  plant_.Check(0);
  EXPECT_EQ(TextsOf(plant_.root.Read(L"..\\html\\events.rss"), "item").size(), 1u);
}

TEST_F(Events, ShowThemselvesAsVariablesThatOutliveThem) {
  plant_.Load(EventXml(1, "A", kNotify) + EventXml(2, "B", "", "[R$EVE_A.ST]==1"));
  QDDriverVirtualEventsVariables variables(&Event(L"A"));
  variables.SetName(L"R$EVE_A");
  for (const int a : {1, 0, 1}) EXPECT_EQ(plant_.Check(a), 2 * a);
  plant_.Acknowledge(TextsOf(plant_.Notified(), "id").at(0));
  const auto holds = [](const wchar_t* text) {
    QDEvaluator formula(text);
    double value = 0;
    int type = 0;
    return formula.AnalizeExpression() == 1 && formula.Evaluate(value, type) == 0 && value == 1;
  };
  EXPECT_TRUE(holds(L"[R$EVE_A.CACT]==2 && [R$EVE_A.CDIS]==1 && [R$EVE_A.CACK]==1"));
  EXPECT_TRUE(WaitFor([&] { return holds(L"[R$EVE_A.TACT]>=1"); }));
  plant_.Check(0);
  EXPECT_TRUE(holds(L"[R$EVE_A.TACT]==0 && [R$EVE_A.CTIM]>=1"));
  plant_.Check(1);
  plant_.server.Stop();
  EXPECT_TRUE(holds(L"[R$EVE_A.ST]==0"));
}

TEST_F(Events, AreReloadedWhileViewersAsk) {
  const std::string events = EventXml(1, "A", kNotify + "<record>T</record>");
  plant_.Load(events);
  plant_.plc.Set(L"A", 1);
  {
    const std::jthread viewer([&](const std::stop_token& stop) {
      while (!stop.stop_requested()) {
        for (const std::string& id : TextsOf(plant_.Notified(), "id")) plant_.Acknowledge(id);
        QDHttpResponseText log;
        const QDDateTimeSpan day(1, 0, 0, 0, 0, 0);
        plant_.server.ProcessHttpServiceEventsLogger({}, log, QDDateTime::UTC() - day,
                                                     QDDateTime::UTC() + day);
      }
    });
    for (int i = 0; i < 10; ++i) {
      ASSERT_TRUE(plant_.server.Start() && plant_.server.Start());
      EXPECT_TRUE(WaitFor([&] { return plant_.server.ActiveEventsCount() == 1; }));
      if (i % 2) plant_.server.Stop();
      plant_.server.LoadCfg();
      if (i % 2 == 0) plant_.Check(1);
    }
  }
  EXPECT_EQ(plant_.Notified(), "") << "busy while it is stopped";
  EXPECT_FALSE(plant_.Acknowledge(TestId(1)));
}

TEST_F(Events, ForceAtOnceThoughTheDiskStandsStill) {
  plant_.Load(EventXml(1, "A", Actions("activate", "<mail><address>a@plant</address></mail>")) +
              EventXml(2, "B", Actions("activate", Force("Plc.Level", "7")), "[Plc.B]==1"));
  const ScopedFile mails(_wopen(L"C:\\Cfg\\mails.xml~", O_RDWR | O_CREAT));
  ASSERT_EQ(flock(mails, LOCK_EX), 0);  // who stores them waits for it
  plant_.plc.Set(L"A", 1);
  ASSERT_TRUE(plant_.server.Start());
  EXPECT_TRUE(WaitFor([&] { return plant_.server.ActiveEventsCount() == 1; }));
  plant_.plc.Set(L"B", 1);
  EXPECT_TRUE(WaitFor([&] { return plant_.server.ActiveEventsCount() == 2; }));
  flock(mails, LOCK_UN);
  plant_.server.Stop();
  EXPECT_EQ(plant_.plc.forced, std::vector<double>{7});
  EXPECT_EQ(TextsOf(plant_.root.Read(L"C:\\Cfg\\alarms.xml"), "alarm").size(), 2u);
}

TEST_F(Events, AreAcknowledgedWhileOthersGoOnChanging) {
  plant_.Load(EventXml(1, "A", kNotify));
  plant_.Check(1);
  const std::string id = TextsOf(plant_.Notified(), "id").at(0);
  // Who stores either file waits for it.
  const ScopedFile alarms(_wopen(L"C:\\Cfg\\alarms.xml~", O_RDWR | O_CREAT));
  const ScopedFile mails(_wopen(L"C:\\Cfg\\mails.xml~", O_RDWR | O_CREAT));
  ASSERT_EQ(flock(alarms, LOCK_EX) + flock(mails, LOCK_EX), 0);
  std::atomic<bool> is_answered = false;
  const std::jthread viewer([&] { is_answered = plant_.Acknowledge(id); });
  QDEventSystem& system = QDEventSystem::Get();
  EXPECT_TRUE(WaitFor([&] {
    const CSingleLock lock(&system.Mutex(), TRUE);
    return Event(L"A").Instances()[0].Has(kEventAcknowledged) && !system.HasChanges();
  }));
  {
    const CSingleLock lock(&system.Mutex(), TRUE);
    system.Changes().mails.emplace_back();
  }
  flock(alarms, LOCK_UN);
  EXPECT_TRUE(WaitFor([&] { return is_answered.load(); }));
  flock(mails, LOCK_UN);
}

TEST_F(Events, AreCheckedWhileAViewerDoesNotRead) {
  struct Stalled : QDHttpResponseText {
    using QDHttpResponseText::Send;
    bool Send(const char*, int) override {
      std::thread([] { QDEventServer::Get().Stop(); }).join();  // needs the lock and all counts
      return true;
    }
  } response;
  plant_.Load(EventXml(1, "A", kNotify));
  plant_.server.Start();
  plant_.server.ProcessHttpServiceEventsNotified({}, response);
  EXPECT_TRUE(QDEventSystem::Get().AllEvents().empty());
}

}  // namespace
