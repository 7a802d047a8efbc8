#include "events/activation_mark.h"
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
    plant_.server.SetReceivers({{}, [this](VariablesToForce force) {
                                  forced_ += WideToUtf8(force.values.at(0).value.View()) + ' ';
                                }});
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
  std::string forced_;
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
  EXPECT_EQ(forced_, "1 2 4 2 3 ");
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

TEST_F(StandingEvents, AreTakenFromTheLogsOfAnEarlierRelease) {
  const std::string event = EventXml(1, "E", kLogged + kNotify);
  plant_.Load(event);
  const ActivationMark mark(TestGuid(1), L"[Plc.A]==1", true);
  QDEventLog(TestGuid(1), L"E", true)
      .Append(mark.NewActivation(), QDDateTime::UTC(), kEventActivated, "");
  EXPECT_EQ(plant_.Check(1), 1);
  EXPECT_EQ(Logged(), Texts{"on"});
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
