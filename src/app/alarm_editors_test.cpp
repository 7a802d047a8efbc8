#include <gtest/gtest.h>

#include "app/configuration.h"
#include "app/frame_testing.h"
#include "app/main_frame.h"
#include "core/main_cfg.h"
#include "driversupport/locked_driver.h"
#include "events/events_testing.h"
#include "events/ui/editors_testing.h"
#include "platform/ui/application.h"
#include "system/comm_system.h"
#include "systemevents/diary_testing.h"
#include "systemevents/system_events_server.h"
#include "testing/mail_server.h"
#include "testing/simulated_line.h"

namespace {

using ui::User;
using Events = QDEDlgEventsCfg;
using Event = QDEDlgEventCfg;

enum { kTimeTablesCommand = 31915, kGroupsCommand = 31916, kEventsCommand = 31909 };
constexpr wchar_t kEventsFile[] = L"C:\\plant\\Cfg\\default.xeve";

template <typename Request, UINT message>
void Post(Request request) {
  PostMessage(ui::MainWindowHandle(), message, std::make_shared<Request>(std::move(request)));
}

// The whole program in edit mode, with the simulated device "Relay": V reads 7, Out is a coil.
class AlarmEditors : public testing::Test {
 protected:
  AlarmEditors() {
    setup_.SetProgramName(L"Meridane");
    relay_.Set(SimulatedModbusUnit::kInputRegisters, 0, 7);
    line_.Add(relay_);
    EXPECT_TRUE(line_.OpenTcp());
    root_.Write(
        L"C:\\plant\\Cfg\\default.xcfg",
        Format("<main><Information><Version>2.7.2a</Version></Information><CommSystem><Device>"
               "<Driver>COM_MBTCP</Driver><Id>1</Id><Name>Line</Name><Address>127.0.0.1</Address>"
               "<Socket>%d</Socket><ChildDevices><ChildDevice><Driver>GMODBUS</Driver><Id>2</Id>"
               "<Name>Relay</Name><StNum>1</StNum><SavePeriod>0</SavePeriod><variables>"
               "<variable><id>V</id><name>V</name><type>NUMERIC</type><wr>READ</wr>"
               "<initAddress>0</initAddress><registers>1</registers></variable>"
               "<variable><id>Out</id><name>Out</name><type>BINARY</type><wr>READ_WRITE</wr>"
               "<initAddress>5</initAddress><registers>1</registers></variable></variables>"
               "</ChildDevice></ChildDevices></Device></CommSystem><Preferences>"
               "<SaveSystemEvents>T</SaveSystemEvents><HTTP><Port>0</Port></HTTP>"
               "<SMTP><Server>127.0.0.1</Server><From>m@plant</From></SMTP></Preferences></main>",
               line_.Port()));
    events_.SetProgramRunner(Post<ProgramToRun, WM_EXECUTE_PROGRAM>);
  }
  ~AlarmEditors() override {
    events_.Stop();
    events_.MailQueue().Stop();
    frame_.reset();
    StopBehindTheFrame(devices_);
  }

  void Start(const std::string& events) {
    root_.Write(kEventsFile, "<main>\n<events>" + events + "</events></main>");
    setup_.SetRuntime(false);
    ASSERT_TRUE(LoadConfiguration());
    frame_ = std::make_unique<CMainFrame>();
    ASSERT_TRUE(OpenFrame(*frame_));
  }
  void Choose(int command) {
    User(*frame_).Choose(command);
    ui::PumpMessages();
  }
  static QDWString LogOf(const wchar_t* event) {
    QDWString path;
    return QDEventLog({}, event, false).EventFileName(path, {2009, 7, 1, 0, 0, 0, 0, 0}, 0);
  }

  TemporaryRoot root_;
  MailServer mail_;
  SimulatedModbusUnit relay_{1};
  SimulatedLine line_{kModbusTcp};
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDSystemEventsServer diary_;
  QDCommSystem devices_;
  QDEventServer events_{mail_.port};
  std::unique_ptr<CMainFrame> frame_;
};

TEST_F(AlarmEditors, MakeAnAlarmThatForcesMailsAndRunsInRunMode) {
  ASSERT_TRUE(mail_.Start());
  Start("");
  const std::wstring touched = Utf8ToWide(root_.Path()) + L"/drive_c/%n";
  {
    ui::Script script;
    script.On<Events>(Clicks(kAddRow))
        .On<Event>([](User& user) {
          user.Type(kName, L"High");
          user.Type(kCondition, L"[Relay.V]==7");
          AddsAction()(user);
        })
        .On<CDialog>(Clicks(kForceLink))
        .On<CDialog>([](User& user) { user.Type(5708, L"[Relay.Out]"), Enters(5678, L"1")(user); })
        .On<Event>(AddsAction())
        .On<CDialog>(Clicks(kProgramLink))
        .On<CDialog>([&](User& user) {
          user.Type(5714, L"touch");
          Enters(5715, touched.c_str())(user);
        })
        .On<Event>(AddsAction())
        .On<CDialog>(Clicks(kMailLink))
        .On<CDialog>([](User& user) { user.Type(5729, L"See %n"), user.Click(5726); })
        .On<CDialog>(Enters(5009, L"a@plant"))
        .On<CDialog>(PressOk)
        .On<Event>(PressOk)
        .On<Events>(PressOk);
    ASSERT_TRUE(
        ui::WaitFor([] { return LockedDriver(L"Relay")->Status() == kStatusCommunicating; }));
    Choose(kEventsCommand);
  }
  EXPECT_EQ(CountInDiary(kEventsChanged), 1);
  ASSERT_TRUE(LockedDriver(L"R$EVE_High"));
  EXPECT_EQ(LockedDriver(L"R$EVE_High")->Status(), kStatusCommunicating);

  frame_->SendMessage(WM_COMMAND, ID_RUN_MODE);
  constexpr int kPatience = 60000;
  EXPECT_TRUE(ui::WaitFor([&] { return relay_.Get(SimulatedModbusUnit::kCoils, 5); }, kPatience));
  EXPECT_TRUE(ui::WaitFor([] { return _waccess(L"C:\\High", 0) == 0; }, kPatience));
  const auto has_mail = [&] { return mail_.Received().find("'See High") != std::string::npos; };
  EXPECT_TRUE(ui::WaitFor(has_mail, kPatience));
}

TEST_F(AlarmEditors, AnAlarmThatStandsForcesARelayThatAnswersOnlyAfterAChangeOfMode) {
  Start(
      EventXml(1, "Leak",
               "<actions><activate><force><variable>[Relay.Out]</variable><value>1</value></force>"
               "</activate></actions>",
               "1==1"));
  relay_.Misbehave(SimulatedUnit::kSilent);
  const auto has_alarm = [&] { return events_.ActiveEventsCount() == 1; };
  frame_->SendMessage(WM_COMMAND, ID_RUN_MODE);
  ASSERT_TRUE(ui::WaitFor(has_alarm));
  frame_->SendMessage(WM_COMMAND, ID_EDIT_MODE);
  relay_.Misbehave(SimulatedUnit::kHealthy);
  ASSERT_TRUE(ui::WaitFor([] { return LockedDriver(L"Relay")->Status() == kStatusCommunicating; }));
  EXPECT_EQ(relay_.Get(SimulatedModbusUnit::kCoils, 5), 0);
  frame_->SendMessage(WM_COMMAND, ID_RUN_MODE);
  EXPECT_TRUE(ui::WaitFor([&] { return relay_.Get(SimulatedModbusUnit::kCoils, 5) == 1; }));
}

TEST_F(AlarmEditors, WriteOnlyWhatWasChangedAndCouldBeSaved) {
  Start(EventXml(1, "Old", "", "1==1"));
  root_.Write(LogOf(L"Old"), "log");
  const std::string before = root_.Read(kEventsFile);
  ui::Script script;
  for (const int command : {kTimeTablesCommand, kGroupsCommand, kEventsCommand}) {
    script.On<CDialog>(PressOk);
    Choose(command);
  }
  EXPECT_EQ(root_.Read(kEventsFile), before);

  script.On<Events>(Modifies(0)).On<Event>(Enters(kName, L"New")).On<Events>([&](User& user) {
    _wrename(kEventsFile, L"C:\\away");
    _wmkdir(kEventsFile);
    user.Click(IDOK);
  });
  // The editor stays, and the user gives it up there.
  script.OnMessage(61702, IDCANCEL).On<Events>([](User& user) { user.Click(IDCANCEL); });
  Choose(kEventsCommand);
  EXPECT_EQ(root_.Read(LogOf(L"Old")), "log");
  EXPECT_EQ(CountInDiary(kEventsChanged), 0);

  _wrmdir(kEventsFile);
  root_.Write(kEventsFile, "<main><cut");
  script.OnMessage(61700).On<CDialog>(Clicks(kAddRow)).On<CDialog>(Enters(5090, L"Heat"));
  script.On<CDialog>(PressOk);
  Choose(kGroupsCommand);
  EXPECT_EQ(root_.Read(L"C:\\plant\\Cfg\\default.xeve.1"), "<main><cut");
  EXPECT_EQ(TextsOf(root_.Read(kEventsFile), "name"), std::vector<std::string>({"Old", "Heat"}));
  EXPECT_EQ(CountInDiary(kEventGroupsChanged), 1);

  script.On<CDialog>(Clicks(kAddRow)).On<CDialog>(Clicks(5719)).On<CDialog>(Enters(kName, L"Week"));
  script.On<CDialog>(PressOk);
  Choose(kTimeTablesCommand);
  EXPECT_EQ(TextsOf(root_.Read(L"C:\\plant\\Cfg\\default.xtmt"), "name").at(0), "Week");
  EXPECT_EQ(CountInDiary(kTimeTablesChanged), 1);
}

TEST_F(AlarmEditors, OpenTheEventOfAWarningWhoseLogFollowsItsName) {
  Start(EventXml(1, "Old", "", "[Deleted.V]==1"));
  root_.Write(LogOf(L"Old"), "log");
  ui::Script script;
  script.OnMessage(790, IDYES).On<Event>([](User& user) {
    user.Type(kCondition, L"1==1");
    Enters(kName, L"New")(user);
  });
  frame_->SendMessage(WM_COMMAND, ID_RUN_MODE);
  ui::PumpMessages();
  EXPECT_FALSE(setup_.Runtime());
  EXPECT_EQ(root_.Read(LogOf(L"New")), "log");
  EXPECT_EQ(CountInDiary(kEventsChanged), 1);
  EXPECT_TRUE(LockedDriver(L"R$EVE_New"));
  EXPECT_FALSE(LockedDriver(L"R$EVE_Old"));
}

}  // namespace
