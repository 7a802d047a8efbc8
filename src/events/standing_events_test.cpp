#include <sys/resource.h>

#include <csignal>

#include "events/event_logger_data.h"
#include "events/events_testing.h"
#include "events/events_variables.h"
#include "platform/system/threads.h"

namespace {

using Texts = std::vector<std::string>;

const std::string kLogged = "<record>T</record>";
const std::string kNotify = "<notify>T</notify>";

// Events are loaded again after each start of the program, reload and change of mode: here, Load()
// is all of these.
class StandingEvents : public testing::Test {
 protected:
  StandingEvents() {
    plant_.server.SetProgramRunner(
        [this](const ProgramToRun& run) { done_ += WideToUtf8(run.program.View()) + ' '; });
  }

  // What the log of event 1 has of each activation, sorted.
  Texts Logged() {
    QDEventLoggerInfo info;
    info.AddVariable(TestGuid(1));
    QDEventLoggerData data;
    data.Setup(info);
    const QDDateTimeSpan day(1, 0, 0, 0, 0, 0);
    data.SelectData(QDDateTime::UTC() - day, QDDateTime::UTC() + day, false);
    Texts states;
    for (auto one = data.RecordGroup().Begin(); one != data.RecordGroup().End(); ++one) {
      states.emplace_back(one->DisableOffset() == QDEventLoggerData::kNever ? "on" : "over");
      if (one->AckOffset() != QDEventLoggerData::kNever) states.back() += "+seen";
    }
    std::ranges::sort(states);
    return states;
  }
  std::string Active() { return plant_.Ask(&QDEventServer::ProcessHttpServiceEventsActived); }

  EventsPlant plant_;
  std::string done_;  // the programs that were started
};

TEST_F(StandingEvents, GoOnWithoutBeingRaisedAgain) {
  std::string actions;
  for (const char* moment : {"1activate", "2while", "3deactivate", "4acknowledge"}) {
    AppendFormat(actions,
                 "<%s><force><variable>[Plc.Level]</variable><value>%c</value></force></%s>",
                 moment + 1, *moment, moment + 1);
  }
  const std::string event = EventXml(
      1, "E",
      kLogged + kNotify + "<annotation>A&amp;B: %c</annotation><actions>" + actions + "</actions>");
  plant_.Load(event);
  plant_.Check(1);
  const std::string active = Active(), notified = plant_.Notified();
  plant_.Load(event);
  EXPECT_EQ(plant_.Check(1), 1);
  EXPECT_EQ(Active(), active);
  EXPECT_EQ(plant_.Notified(), notified);

  plant_.Acknowledge(TextsOf(notified, "id").at(0));
  const std::string acknowledged = plant_.Notified();
  plant_.Load(event);
  EXPECT_EQ(plant_.Check(1), 1);
  EXPECT_EQ(plant_.Notified(), acknowledged);
  EXPECT_EQ(plant_.Check(0), 0);
  plant_.Load(event);
  EXPECT_EQ(plant_.Check(0), 0);
  EXPECT_EQ(TextsOf(plant_.Notified(), "id"), Texts{});
  EXPECT_EQ(plant_.plc.forced, (std::vector<double>{1, 2, 4, 2, 3}));
  EXPECT_EQ(Logged(), Texts{"over+seen"});
}

TEST_F(StandingEvents, WaitToBeAcknowledgedWhenTheyHaveEnded) {
  const std::string event = EventXml(1, "E", kLogged + kNotify);
  plant_.Load(event);
  for (const int a : {1, 0}) plant_.Check(a);
  const std::string notified = plant_.Notified();
  plant_.Load(event);
  EXPECT_EQ(plant_.Check(0), 0);
  EXPECT_EQ(plant_.Notified(), notified);
  plant_.Acknowledge(TextsOf(notified, "id").at(0));
  EXPECT_EQ(Logged(), Texts{"over+seen"});
}

TEST_F(StandingEvents, EndOnlyWhenTheirDevicesHaveAnswered) {
  struct Meter : IdleDriver {
    Meter() : IdleDriver(1) {
      SetVariable(0, std::make_unique<CVariable>(L"STATUS", nullptr, kSampleLast, 0, 0, 0,
                                                 kNotStored, 0, kFlagEvent));
      SetName(L"Meter");
      SetStatus(kStatusNoCommunication);
    }
  } meter;
  const std::string events =
      EventXml(1, "by a value", kLogged) +
      EventXml(2, "by a state", kLogged, "[Meter.STATUS]==34") +
      EventXml(3, "to a state", kLogged + "<conditionStop>[Meter.STATUS]!=34</conditionStop>");
  const auto check = [&](uint32_t minute) {
    SetTickCountForTest(minute * 60'000);
    plant_.server.CheckEvents(QDDateTime::LTC());
    return plant_.server.ActiveEventsCount();
  };
  const auto restart = [&](uint32_t minute) {
    plant_.Load(events);
    plant_.plc.ResetVariablesValue();
    meter.SetStatus(kStatusStarting);
    return check(minute);
  };
  plant_.Load(events);
  EXPECT_EQ(plant_.Check(1), 3);
  EXPECT_EQ(restart(1), 3);
  meter.SetStatus(kStatusNoCommunication);
  EXPECT_EQ(plant_.Check(1), 3);

  EXPECT_EQ(restart(2), 3);
  EXPECT_EQ(plant_.Check(0), 2);
  meter.SetStatus(kStatusCommunicating);
  EXPECT_EQ(plant_.Check(0), 0);

  meter.SetStatus(kStatusNoCommunication);
  EXPECT_EQ(plant_.Check(1), 3);
  EXPECT_EQ(restart(3), 3);
  EXPECT_EQ(check(7), 3);
  EXPECT_EQ(check(9), 0) << "they have had their time";
}

TEST_F(StandingEvents, GoOnThoughAValueComesDuringTheCheck) {
  struct Meter : IdleDriver {
    Meter() : IdleDriver(1) {
      SetVariable(0, std::make_unique<CVariable>(L"V", nullptr, kSampleLast, 0, 0, 0, kNotStored, 0,
                                                 kFlagEvent));
      Variable(L"V")->SetValue(1);
      SetName(L"Meter");
    }
    bool ReadLast(unsigned index, QDValue& last, bool& is_present) override {
      const bool has_last = IdleDriver::ReadLast(index, last, is_present);
      is_present &= reads_until_value-- <= 0;
      return has_last;
    }
    int reads_until_value = 0;
  } meter;
  const std::string event = EventXml(1, "E", kLogged, "[Meter.V]==1");
  plant_.Load(event);
  EXPECT_EQ(plant_.Check(0), 1);
  plant_.Load(event);
  meter.reads_until_value = 1;
  EXPECT_EQ(plant_.Check(0), 1);
  EXPECT_EQ(Logged(), Texts{"on"});
}

TEST_F(StandingEvents, AreRaisedAnewWhereTheyWereChanged) {
  const std::string plain = EventXml(1, "E", kLogged);
  const struct {
    const char* change;
    std::string events;
    Texts logged;
  } cases[] = {
      {"its description", EventXml(1, "E", kLogged + "<description>x</description>"), {"on"}},
      {"its condition", EventXml(1, "E", kLogged, "[Plc.A]&gt;0"), {"on", "over"}},
      {"who looks at it", EventXml(1, "E", kLogged + kNotify), {"on", "over"}},
      {"no log for a while", EventXml(1, "E", ""), {"on"}},
      {"another event of that name", EventXml(2, "E", kLogged), {"on", "on"}},
  };
  int number = 0;
  for (const auto& c : cases) {
    plant_.setup.SetDataPath(Format(L"C:\\Data%d\\", ++number).c_str());
    DeleteFileW(L"C:\\Cfg\\alarms.xml");
    for (const std::string& events : {plain, c.events}) {
      plant_.Load(events);
      EXPECT_EQ(plant_.Check(1), 1) << c.change;
    }
    plant_.Load(plain);
    EXPECT_EQ(Logged(), c.logged) << c.change;
  }
}

TEST_F(StandingEvents, ReleaseAnOutputOnlyWhenTheChangedConditionIsKnown) {
  const auto event = [](const char* condition) {
    const char* const force =
        "<%s><force><variable>[Plc.Level]</variable><value>%d</value></force></%s>";
    return EventXml(1, "E",
                    "<conditionStop>[Plc.A]==0</conditionStop><actions>" +
                        Format(force, "activate", 7, "activate") +
                        Format(force, "while", 7, "while") +
                        Format(force, "deactivate", 2, "deactivate") + "</actions>",
                    condition);
  };
  for (const int a : {1, 0}) {
    plant_.Load(event("[Plc.A]==1"));
    EXPECT_EQ(plant_.Check(1), 1);
    plant_.Load(event("[Plc.A]&gt;0"));
    plant_.plc.ResetVariablesValue();
    plant_.plc.forced.clear();
    plant_.server.CheckEvents(QDDateTime::LTC());
    EXPECT_TRUE(plant_.plc.forced.empty());
    EXPECT_EQ(plant_.Check(a), a);
    EXPECT_EQ(plant_.plc.forced, a ? (std::vector<double>{2, 7, 7}) : std::vector<double>{2});
  }
}

TEST_F(StandingEvents, HoldAnOutputWhileAChangedConditionHasItsDelay) {
  const auto event = [](const char* condition) {
    return EventXml(
        1, "E",
        "<delayToActivate>60</delayToActivate><actions><while><force><variable>"
        "[Plc.Level]</variable><value>7</value></force></while><deactivate><force>"
        "<variable>[Plc.Level]</variable><value>2</value></force></deactivate></actions>",
        condition);
  };
  const auto check = [&](uint32_t second, int a) {
    SetTickCountForTest(second * 1000);
    return plant_.Check(a);
  };
  for (const int a : {1, 0}) {
    plant_.Load(event("[Plc.A]==1"));
    check(0, 1);
    EXPECT_EQ(check(70, 1), 1);
    plant_.Load(event("[Plc.A]&gt;0"));
    plant_.plc.forced.clear();
    EXPECT_EQ(check(80, 1), 1);
    EXPECT_TRUE(plant_.plc.forced.empty());
    EXPECT_EQ(check(150, a), a);
    EXPECT_EQ(plant_.plc.forced, a ? (std::vector<double>{2, 7}) : std::vector<double>{2});
    check(160, 0);
  }
}

TEST_F(StandingEvents, ForceAnAddedOutputThoughTheConditionIsSoonChangedBack) {
  const auto event = [](const char* condition, const char* output) {
    return EventXml(1, "E",
                    Format("<delayToActivate>60</delayToActivate><actions><activate><force>"
                           "<variable>[Plc.%s]</variable><value>1</value></force></activate>"
                           "</actions>",
                           output),
                    condition);
  };
  const auto check = [&](uint32_t second) {
    SetTickCountForTest(second * 1000);
    EXPECT_EQ(plant_.Check(1), second > 0);
  };
  plant_.Load(event("[Plc.A]==1", "Out"));
  check(0);
  check(70);
  plant_.Load(event("[Plc.A]&gt;0", "Level"));
  check(80);
  plant_.Load(event("[Plc.A]==1", "Level"));
  plant_.plc.forced.clear();
  check(90);
  check(160);
  EXPECT_EQ(plant_.plc.forced, std::vector<double>{1});
}

TEST_F(StandingEvents, GetTheirEndInTheLogThoughTheyNoLongerHaveOne) {
  for (const char* rest : {"<record>T</record>", ""}) {
    plant_.Load(EventXml(1, "E", rest));
    EXPECT_EQ(plant_.Check(1), 1);
  }
  EXPECT_EQ(plant_.Check(0), 0);
  EXPECT_EQ(Logged(), Texts{"over"});
  EXPECT_EQ(plant_.Check(1), 1);
  EXPECT_EQ(Logged(), Texts{"over"});
}

TEST_F(StandingEvents, NeedNoLogAndMayBeOld) {
  const std::string events = EventXml(1, "E", kNotify) + EventXml(2, "over", kNotify, "[Plc.B]==1");
  plant_.plc.Set(L"B", 1);
  plant_.Load(events);
  EXPECT_EQ(plant_.Check(1), 2);
  plant_.plc.Set(L"B", 0);
  EXPECT_EQ(plant_.Check(1), 1);
  std::string stored = plant_.root.Read(L"C:\\Cfg\\alarms.xml");
  const std::string today = TextsOf(stored, "activated").at(0).substr(0, 8);
  for (size_t at; (at = stored.find(today)) != stored.npos;) stored.replace(at, 8, "28102009");
  plant_.root.Write(L"C:\\Cfg\\alarms.xml", stored);
  plant_.Load(events);
  EXPECT_EQ(plant_.Check(1), 1);
  const Texts dates = TextsOf(plant_.Notified(), "dateTime");
  ASSERT_EQ(dates.size(), 2u);
  EXPECT_EQ(dates[0].substr(0, 8), "28102009");
  plant_.Load("");  // deleted
  plant_.Check(1);
  plant_.Load(events);
  EXPECT_EQ(TextsOf(plant_.Notified(), "id"), Texts{});
}

TEST_F(StandingEvents, GoOnAsTheirLogTellsWhereTheProgramWasKilledBeforeTheyWereStored) {
  const wchar_t* const file = L"C:\\Cfg\\alarms.xml";
  std::string actions;
  for (const char* moment : {"activate", "deactivate", "acknowledge"}) {
    AppendFormat(actions, "<%s><shellExecute><command>%s</command></shellExecute></%s>", moment,
                 moment, moment);
  }
  const std::string event =
      EventXml(1, "E", kLogged + kNotify + "<actions>" + actions + "</actions>");
  const auto acknowledge = [&] { plant_.Acknowledge(TextsOf(plant_.Notified(), "id").at(0)); };
  const struct {
    const char* killed_when;
    std::function<void()> before, last;  // the file tells nothing of the last
    int a;                               // after the start
    const char* done;
    Texts logged;
    size_t waiting;
  } cases[] = {
      {"it came", [] {}, [&] { plant_.Check(1); }, 1, "activate ", {"on"}, 1},
      {"it came, and is over",
       [] {},
       [&] { plant_.Check(1); },
       0,
       "activate deactivate ",
       {"over"},
       1},
      {"it ended",
       [&] { plant_.Check(1); },
       [&] { plant_.Check(0); },
       0,
       "activate deactivate ",
       {"over"},
       1},
      {"it was acknowledged",
       [&] { plant_.Check(1); },
       acknowledge,
       1,
       "activate acknowledge ",
       {"on+seen"},
       1},
      {"it was over and acknowledged",
       [&] { plant_.Check(1); },
       [&] { plant_.Check(0), acknowledge(); },
       0,
       "activate deactivate acknowledge ",
       {"over+seen"},
       0},
  };
  int number = 0;
  for (const auto& c : cases) {
    plant_.setup.SetDataPath(Format(L"C:\\Data%d\\", ++number).c_str());
    DeleteFileW(file);
    done_.clear();
    plant_.Load(event);
    plant_.Check(0);
    c.before();
    const std::string stored = plant_.root.Read(file);
    c.last();
    plant_.root.Write(file, stored);
    plant_.Load(event);
    EXPECT_EQ(plant_.Check(c.a), c.a) << c.killed_when;
    EXPECT_EQ(done_, c.done) << c.killed_when;
    EXPECT_EQ(Logged(), c.logged) << c.killed_when;
    EXPECT_EQ(TextsOf(plant_.Notified(), "id").size(), c.waiting) << c.killed_when;
  }
}

TEST_F(StandingEvents, EndOnceThoughTheClockWasSetBackMeanwhile) {
  const std::string event = EventXml(
      1, "E",
      kLogged + kNotify +
          "<actions><deactivate><shellExecute><command>end</command></shellExecute></deactivate>"
          "</actions>");
  plant_.Load(event);
  const auto log = [](int activation, int minute, EventStatus status) {
    const QDDateTime time(2009, 10, 28, 12, minute, 0, 0, 0);
    EXPECT_TRUE(QDEventSystem::Get()
                    .LockEvent(TestGuid(1))
                    ->Log()
                    .Append(TestGuid(activation), time, status, ""));
  };
  log(1, 10, kEventActivated);
  log(1, 6, kEventDeactivated);
  log(1, 7, kEventAcknowledged);
  log(2, 11, kEventActivated);
  log(2, 7, kEventDeactivated);
  plant_.root.Write(L"C:\\Cfg\\alarms.xml", "<alarms><time>28102009120700</time></alarms>");
  EXPECT_EQ(plant_.Check(0), 0);
  EXPECT_EQ(done_, "");
  EXPECT_EQ(TextsOf(plant_.Notified(), "id"), Texts{TestId(2)});
}

TEST_F(StandingEvents, AreLoggedOnceAFullDiskHasRoom) {
  plant_.Load(EventXml(1, "E", kLogged));
  // A limit on the size of files stands for the full disk.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit old_limit;
  getrlimit(RLIMIT_FSIZE, &old_limit);
  const rlimit limit{0, old_limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &limit);
  for (const int a : {1, 0, 1}) plant_.Check(a);
  setrlimit(RLIMIT_FSIZE, &old_limit);
  EXPECT_EQ(Logged(), Texts{});
  plant_.Check(1);
  EXPECT_EQ(Logged(), (Texts{"on", "over"}));
}

TEST_F(StandingEvents, ForceAgainWhatHasNotArrived) {
  const auto event = [](const char* forces, const char* condition = "[Plc.A]==1") {
    return EventXml(1, "E", Format("<actions><activate>%s</activate></actions>", forces),
                    condition);
  };
  const std::string level = "<force><variable>[Plc.Level]</variable><value>7</value></force>";
  const struct {
    const char* meanwhile;
    bool arrives;
    std::string events;
    int a;
    std::vector<double> forced;
  } cases[] = {
      {"nothing", false, event(level.c_str()), 1, {7}},
      {"it has arrived", true, event(level.c_str()), 1, {}},
      {"the alarm is over", false, event(level.c_str()), 0, {}},
      {"the alarm forces nothing any more", false, event("<beep/>"), 1, {}},
  };
  for (const auto& c : cases) {
    plant_.plc.answers = false;
    plant_.Load(event(level.c_str()));
    EXPECT_EQ(plant_.Check(1), 1);
    plant_.plc.answers = c.arrives;
    if (c.arrives) plant_.plc.TakeForcedValues();
    plant_.Check(1);
    plant_.Load(c.events);
    plant_.plc.ResetVariablesValue();
    plant_.plc.forced.clear();
    plant_.server.CheckEvents(QDDateTime::LTC());
    EXPECT_TRUE(plant_.plc.forced.empty()) << "its condition is not known yet";
    for (int i = 0; i < 2; ++i) plant_.Check(c.a);
    EXPECT_EQ(plant_.plc.forced, c.forced) << c.meanwhile;
    plant_.Check(0);
  }
}

TEST_F(StandingEvents, ForceWhatIsCorrectedOrAdded) {
  const auto event = [](int at_first, int once_seen, const char* more = "") {
    const char* const force =
        "<%s><force><variable>[Plc.Level]</variable><value>%d</value></force></%s>";
    std::string actions;
    if (at_first) actions += Format(force, "activate", at_first, "activate");
    if (once_seen) actions += Format(force, "acknowledge", once_seen, "acknowledge");
    return EventXml(1, "E", more + ("<actions>" + actions + "</actions>"));
  };
  const struct {
    std::string before, after;
    bool is_seen;
    std::vector<double> forced;
  } cases[] = {
      {event(0, 0), event(7, 0), false, {7}},
      {event(7, 0), event(8, 0), false, {8}},
      {event(7, 0), event(7, 0), false, {}},
      {event(0, 0), event(0, 4), false, {}},
      {event(7, 4, kNotify.c_str()), event(8, 4, kNotify.c_str()), true, {4}},
      {event(7, 4, kNotify.c_str()), event(7, 4, kNotify.c_str()), true, {}},
      {event(7, 4, kNotify.c_str()), event(7, 5, kNotify.c_str()), false, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.after);
    plant_.Load(c.before);
    plant_.Check(1);
    if (c.is_seen) plant_.Acknowledge(TextsOf(plant_.Notified(), "id").at(0));
    plant_.plc.TakeForcedValues();
    plant_.Check(1);
    plant_.Load(c.after);
    plant_.plc.forced.clear();
    for (int i = 0; i < 2; ++i) plant_.Check(1);
    EXPECT_EQ(plant_.plc.forced, c.forced);
    plant_.Check(0);
    DeleteFileW(L"C:\\Cfg\\alarms.xml");
  }
}

TEST_F(StandingEvents, ForceOnlyTheLastValueOfAnOutputAgain) {
  const char* const force =
      "<%s><force><variable>[Plc.Level]</variable><value>%d</value></force></%s>";
  const std::string event =
      EventXml(1, "E",
               kNotify + "<actions>" + Format(force, "activate", 1, "activate") +
                   Format(force, "acknowledge", 4, "acknowledge") + "</actions>");
  plant_.plc.answers = false;
  plant_.Load(event);
  plant_.Check(1);
  plant_.Acknowledge(TextsOf(plant_.Notified(), "id").at(0));
  EXPECT_EQ(plant_.plc.forced, (std::vector<double>{1, 4}));
  plant_.Load(event);
  plant_.plc.forced.clear();
  for (int i = 0; i < 2; ++i) plant_.Check(1);
  EXPECT_EQ(plant_.plc.forced, std::vector<double>{4});
}

TEST_F(StandingEvents, ForceAgainWhatTheProgramMayNotHaveSentBeforeItWasKilled) {
  const wchar_t* const file = L"C:\\Cfg\\alarms.xml";
  const std::string event =
      EventXml(1, "E",
               kLogged + kNotify +
                   "<actions><acknowledge><force><variable>[Plc.Level]</variable><value>4</value>"
                   "</force></acknowledge></actions>");
  plant_.Load(event);
  plant_.Check(1);
  const std::string stored = plant_.root.Read(file);
  plant_.Acknowledge(TextsOf(plant_.Notified(), "id").at(0));
  plant_.root.Write(file, stored);  // the log alone tells of the acknowledgement
  for (const std::vector<double>& forced : {std::vector<double>{4}, {}}) {
    plant_.Load(event);
    plant_.plc.forced.clear();
    for (int i = 0; i < 2; ++i) plant_.Check(1);
    EXPECT_EQ(plant_.plc.forced, forced);
  }
}

TEST_F(StandingEvents, TakeBackAfterAStartWhatHasNotArrivedBefore) {
  const wchar_t* const file = L"C:\\Cfg\\alarms.xml";
  const auto event = [](int n, const char* name, const char* condition, int on, int off) {
    const char* const force =
        "<%s><force><variable>[Plc.Level]</variable><value>%d</value></force></%s>";
    return EventXml(n, name,
                    kLogged + "<actions>" + Format(force, "activate", on, "activate") +
                        Format(force, "deactivate", off, "deactivate") + "</actions>",
                    condition);
  };
  const std::string hot = event(1, "Hot", "[Plc.A]==1", 1, 2);
  const std::string events =
      event(2, "Before", "[Plc.B]==1", 3, 4) + hot + event(3, "Later", "[Plc.B]==2", 5, 6);
  const auto force = [&](double number) {
    QDValue value;
    value.SetNumeric(number);
    plant_.plc.SetValue(2, value);
  };
  plant_.plc.SetId(L"its id");
  std::string stored;
  const struct {
    const char* meanwhile;
    std::function<void()> happens;
    std::string events;
    std::vector<double> forced;
  } cases[] = {
      {"nothing", [] {}, events, {2}},
      {"it has arrived",
       [&] {
         plant_.plc.TakeForcedValues();
         plant_.Check(0);
       },
       events,
       {}},
      {"somebody has forced it", [&] { force(9), plant_.Check(0); }, events, {}},
      {"the alarm has come again", [&] { plant_.Check(1), plant_.Check(1); }, events, {1}},
      {"another alarm has come",
       [&] { plant_.plc.Set(L"B", 1), plant_.Check(0), plant_.Check(0); },
       events,
       {3}},
      {"another alarm comes after the start", [&] { plant_.plc.Set(L"B", 2); }, events, {2, 5}},
      {"the alarm is deleted", [] {}, "", {2}},
      {"its device is gone",
       [&] { plant_.plc.SetId(L"another one"), plant_.plc.SetName(L"Other"); },
       events,
       {}},
      {"its device has another name", [&] { plant_.plc.SetName(L"Other"); }, events, {2}},
      {"its output was gone for a while",
       [&] {
         plant_.plc.Offer(L"Level", false);
         plant_.Check(0);
         plant_.plc.Offer(L"Level", true);
       },
       events,
       {}},
      {"a kill, and only the log tells of the end",
       [&] { plant_.root.Write(file, stored); },
       events,
       {2}},
  };
  for (const auto& c : cases) {
    plant_.plc.answers = false;
    plant_.Load(events);
    EXPECT_EQ(plant_.Check(1), 1);
    stored = plant_.root.Read(file);
    EXPECT_EQ(plant_.Check(0), 0);
    c.happens();
    plant_.Load(c.events);
    plant_.plc.forced.clear();
    for (int i = 0; i < 2; ++i) plant_.server.CheckEvents(QDDateTime::LTC());
    EXPECT_EQ(plant_.plc.forced, c.forced) << c.meanwhile;

    plant_.plc.SetId(L"its id");
    plant_.plc.SetName(L"Plc");
    plant_.plc.answers = true;
    plant_.plc.Set(L"B", 0);
    plant_.plc.TakeForcedValues();
    for (int i = 0; i < 2; ++i) plant_.Check(0);
    plant_.Load(events);
    plant_.plc.forced.clear();
    plant_.Check(0);
    EXPECT_EQ(plant_.plc.forced, std::vector<double>{}) << c.meanwhile << ", and has arrived";
  }
}

TEST_F(StandingEvents, TakeBackAfterAStartTheNumberThatAFormulaHadAtTheirEnd) {
  const std::string event = EventXml(
      1, "E",
      "<actions><deactivate><force><variable>[Plc.Level]</variable><value>[Plc.B]*2</value>"
      "</force></deactivate></actions>");
  plant_.plc.answers = false;
  const auto lose_value = [&] { plant_.plc.Variable(1)->invalidateInstantaneousValue(); };
  for (const bool is_known_later : {false, true}) {
    plant_.plc.Set(L"B", 21);
    plant_.Load(event);
    plant_.Check(1);
    if (is_known_later) {
      lose_value();
      plant_.plc.SetStatus(kStatusStarting);
      plant_.Check(0);
      plant_.plc.SetStatus(kStatusCommunicating);
      plant_.plc.Set(L"B", 21);
    }
    plant_.Check(0);
    lose_value();
    plant_.Load(event);
    plant_.plc.forced.clear();
    plant_.Check(0);
    EXPECT_EQ(plant_.plc.forced, std::vector<double>{42}) << is_known_later;
  }
}

TEST_F(StandingEvents, TakeBackOnceASilentMeterTellsTheNumber) {
  const auto event = [](int n, const char* name, const char* condition, const char* moment,
                        const char* number) {
    return EventXml(n, name,
                    Format("<actions><%s><force><variable>[Plc.Level]</variable><value>%s</value>"
                           "</force></%s></actions>",
                           moment, number, moment),
                    condition);
  };
  const std::string events = event(1, "E", "[Plc.A]==1", "deactivate", "[Plc.B]*2") +
                             event(2, "Other", "[Plc.Out]==1", "activate", "7");
  const struct {
    const char* meanwhile;
    std::function<void()> happens;
    std::vector<double> forced;
  } cases[] = {
      {"nothing", [] {}, {42}},
      {"a start", [&] { plant_.Load(events); }, {42}},
      {"another alarm has come", [&] { plant_.plc.Set(L"Out", 1); }, {7}},
  };
  for (const auto& c : cases) {
    plant_.Load(events);
    plant_.Check(1);
    plant_.plc.Variable(1)->invalidateInstantaneousValue();
    plant_.plc.forced.clear();
    for (int i = 0; i < 2; ++i) plant_.Check(0);
    EXPECT_EQ(plant_.plc.forced, std::vector<double>{}) << c.meanwhile;
    c.happens();
    plant_.Check(0);
    plant_.plc.Set(L"B", 21);
    for (int i = 0; i < 2; ++i) plant_.Check(0);
    EXPECT_EQ(plant_.plc.forced, c.forced) << c.meanwhile;
  }
}

TEST_F(StandingEvents, TakeBackAfterAStartWhatAnAcknowledgementHasForced) {
  const std::string event =
      EventXml(1, "E",
               kNotify +
                   "<actions><acknowledge><force><variable>[Plc.Level]</variable><value>4</value>"
                   "</force></acknowledge></actions>");
  plant_.plc.answers = false;
  for (const bool ends_first : {false, true}) {
    plant_.Load(event);
    plant_.Check(1);
    if (ends_first) plant_.Check(0);
    plant_.Acknowledge(TextsOf(plant_.Notified(), "id").at(0));
    plant_.Check(0);
    plant_.Load(event);
    plant_.plc.forced.clear();
    for (int i = 0; i < 2; ++i) plant_.Check(0);
    EXPECT_EQ(plant_.plc.forced, std::vector<double>{4}) << ends_first;
  }
}

TEST_F(StandingEvents, EndWhenTheyAreDeleted) {
  const auto event = [](const char* moment) {
    const char* const force =
        "<%s><force><variable>[Plc.Level]</variable><value>[Plc.B]+%d</value></force></%s>";
    return EventXml(1, "E",
                    "<actions>" + Format(force, moment, 5, moment) +
                        Format(force, "deactivate", 1, "deactivate") + "</actions>");
  };
  const struct {
    const char* what;
    std::function<void()> happens;
    std::vector<double> forced;
    const char* moment = "activate";
  } cases[] = {
      {"deleted", [&] { plant_.Load(""); }, {1}},
      {"it has nothing more to do with the output",
       [&] { plant_.Load(EventXml(1, "E", "")); },
       {1}},
      {"nor with one that it has held", [&] { plant_.Load(EventXml(1, "E", "")); }, {1}, "while"},
      {"nor with one that it would only have forced at its end",
       [&] { plant_.Load(EventXml(1, "E", "")); },
       {},
       "acknowledge"},
      {"it switches the output otherwise",
       [&] {
         plant_.Load(EventXml(1, "E",
                              "<actions><activate><force><variable>[Plc.Level]</variable><value>7"
                              "</value></force></activate></actions>"));
       },
       {7}},
      {"its file is lost",
       [&] {
         DeleteFileW(L"C:\\Cfg\\default.xeve");
         plant_.server.LoadCfg();
       },
       {}},
  };
  for (const auto& c : cases) {
    for (int start = 0; start < 3; ++start) {
      plant_.Load(event(c.moment));
      EXPECT_EQ(plant_.Check(1), 1);
    }
    plant_.plc.forced.clear();
    c.happens();
    for (int i = 0; i < 2; ++i) plant_.Check(1);
    EXPECT_EQ(plant_.plc.forced, c.forced) << c.what;
  }
}

TEST_F(StandingEvents, EndWhenTheCopyOfTheirLostFileIsBack) {
  const std::string event =
      EventXml(1, "E",
               "<actions><deactivate><force><variable>[Plc.Level]</variable><value>2</value>"
               "</force></deactivate></actions>");
  plant_.Load(event);
  EXPECT_EQ(plant_.Check(1), 1);
  DeleteFileW(L"C:\\Cfg\\default.xeve");
  plant_.server.LoadCfg();
  EXPECT_EQ(plant_.Check(0), 0);
  plant_.Load(event);
  plant_.Check(0);
  EXPECT_EQ(plant_.plc.forced, std::vector<double>{2});
}

TEST_F(StandingEvents, TakeBackOnADeviceThatHasAnotherName) {
  const auto event = [](const char* device) {
    const char* const force =
        "<%s><force><variable>[%s.Level]</variable><value>%d</value></force></%s>";
    return EventXml(1, "E",
                    "<actions>" + Format(force, "activate", device, 1, "activate") +
                        Format(force, "deactivate", device, 0, "deactivate") + "</actions>",
                    "1==1");
  };
  const struct {
    const char* what;
    std::string events;
    std::vector<double> forced;
  } cases[] = {{"deleted", "", {0}},
               {"it knows the name", event("Other"), {1}},
               {"it does not know it", event("Plc"), {}}};
  plant_.plc.SetId(L"its id");
  for (const auto& c : cases) {
    plant_.plc.SetName(L"Plc");
    plant_.Load(event("Plc"));
    EXPECT_EQ(plant_.Check(0), 1);
    plant_.plc.forced.clear();
    plant_.plc.SetName(L"Other");
    plant_.Load(c.events);
    for (int i = 0; i < 2; ++i) plant_.Check(0);
    EXPECT_EQ(plant_.plc.forced, c.forced) << c.what;
  }
}

TEST_F(StandingEvents, LeaveAnOutputToTheOtherOnesWhenTheyAreDeleted) {
  const auto force = [](const char* moment, int value) {
    return Format("<%s><force><variable>[Plc.Level]</variable><value>%d</value></force></%s>",
                  moment, value, moment);
  };
  const auto event = [](int n, const std::string& actions, const char* condition = "[Plc.A]==1") {
    return EventXml(n, "E", kNotify + "<actions>" + actions + "</actions>", condition);
  };
  const std::string deleted = event(1, force("activate", 1) + force("deactivate", 0));
  const struct {
    const char* what;
    std::string other;
    bool is_acknowledged;
    std::vector<double> forced;
  } cases[] = {
      {"it needs it", event(2, force("activate", 1) + force("deactivate", 0)), false, {}},
      {"it has released it", event(2, force("activate", 1) + force("acknowledge", 0)), true, {0}},
      {"it wants the same", event(2, force("activate", 0)), false, {0}},
      {"it does not stand", event(2, force("activate", 1), "[Plc.B]==1"), false, {0}},
  };
  for (const auto& c : cases) {
    plant_.Load(deleted + c.other);
    plant_.Check(1);
    if (c.is_acknowledged) {
      for (const std::string& id : TextsOf(plant_.Notified(), "id")) plant_.Acknowledge(id);
    }
    plant_.Load(c.other);
    plant_.plc.forced.clear();
    for (int i = 0; i < 2; ++i) plant_.Check(1);
    EXPECT_EQ(plant_.plc.forced, c.forced) << c.what;
    plant_.Check(0);
    DeleteFileW(L"C:\\Cfg\\alarms.xml");
  }
}

TEST_F(StandingEvents, KeepTheNewestHundredThatWaitToBeAcknowledged) {
  std::string alarms;
  for (int i = 1; i <= 150; ++i) {
    AppendFormat(alarms,
                 "<alarm><id>%s</id><event>%s</event><condition>[Plc.A]==1</condition><notify>T"
                 "</notify>%s<activated>28102009000000</activated></alarm>",
                 TestId(i), TestId(1), i < 150 ? "<deactivated>28102009000001</deactivated>" : "");
  }
  plant_.root.Write(L"C:\\Cfg\\alarms.xml", "<alarms>" + alarms + "</alarms>");
  plant_.Load(EventXml(1, "E", kNotify));
  EXPECT_EQ(plant_.Check(1), 1);
  const Texts ids = TextsOf(plant_.Notified(), "id");
  ASSERT_EQ(ids.size(), 101u) << "and the one that stands";
  EXPECT_EQ(ids.front(), TestId(50));
  EXPECT_EQ(ids.back(), TestId(150));
}

TEST_F(StandingEvents, SeeEachOther) {
  const std::string events =
      EventXml(2, "Z", kLogged) + EventXml(1, "B", kLogged, "[R$EVE_Z.ST]==1");
  for (int start = 0; start < 2; ++start) {
    plant_.Load(events);
    QDDriverVirtualEventsVariables variables(QDEventSystem::Get().LockEvent(L"Z"));
    variables.SetName(L"R$EVE_Z");
    variables.Start();
    plant_.Check(1);
    EXPECT_EQ(plant_.Check(1), 2);
  }
  EXPECT_EQ(Logged(), Texts{"on"});
}

}  // namespace
