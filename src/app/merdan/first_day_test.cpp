// A user's first day: all that a plant needs is made in the program's windows, from nothing.
#include "administration/add_device_dialog.h"
#include "administration/device_wizard.h"
#include "administration/preferences_dialog.h"
#include "administration/security/profile_dialog.h"
#include "administration/security/security_dialog.h"
#include "administration/security/user_dialogs.h"
#include "app/main_frame.h"
#include "app/meridane_app.h"
#include "app/status_view.h"
#include "calculated/element_dialogs.h"
#include "calculated/setup_dialog.h"
#include "core/ui/identification_dialog.h"
#include "deviceconfig/device_dialogs.h"
#include "discriminator/calendar_dialog.h"
#include "discriminator/discriminator_dialog.h"
#include "discriminator/discriminators_dialog.h"
#include "discriminator/time_slot_dialog.h"
#include "discriminator/type_dialogs.h"
#include "driversupport/driver_variable.h"
#include "driversupport/locked_driver.h"
#include "events/ui/editors_testing.h"
#include "platform/system/threads.h"
#include "platform/ui/application.h"
#include "reports/ui/editor_dialog.h"
#include "reports/ui/text_pages.h"
#include "support/value.h"
#include "testing/mail_server.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "tools/format.h"
#include "usrsupport/driver_page.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/options_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

using ui::Script, ui::User;
constexpr int kPatience = 130000;  // the first whole minute may begin in a minute

// Types into fields, then presses buttons.
auto Fills(const std::vector<std::pair<int, QDWString>>& fields,
           const std::vector<int>& buttons = {IDOK}) {
  return [=](User& user) {
    for (const auto& [id, text] : fields) user.Type(id, text);
    for (const int button : buttons) user.Click(button);
  };
}

// A Tamrik at station 5 of the serial port 7, which measures 231 V.
struct Meter {
  explicit Meter(const TemporaryRoot& root) {
    unit.Set32(SimulatedModbusUnit::kInputRegisters, 10000, 326'000'000);
    unit.Set32(SimulatedModbusUnit::kInputRegisters, 0, 2310);
    unit.Set(SimulatedModbusUnit::kCoils, 10048, 1);
    line.Add(unit);
    std::filesystem::create_directories(root.Path() + "/serial");
    std::filesystem::remove(root.Path() + "/serial/COM7");
    EXPECT_TRUE(line.OpenTerminal(root.Path() + "/serial/COM7"));
  }
  SimulatedModbusUnit unit{5};
  SimulatedLine line{kModbusRtu};
};

class FirstDay : public testing::Test {
 protected:
  // Ends as a power cut does, when all went well.
  void Live() {
    const Meter meter(root_);
    program_.emplace(QDFormat(L"Z:%s/bin/", Utf8ToWide(MERIDANE_TREE).c_str()), mail_.port);
    for (const auto step : {&FirstDay::AddTheMeter, &FirstDay::SetItsOptions, &FirstDay::Calculate,
                            &FirstDay::MakeATariff, &FirstDay::MakeAnAlarm, &FirstDay::Draw,
                            &FirstDay::MakeAUser, &FirstDay::RunThePlant}) {
      if (!HasFailure()) (this->*step)();
    }
    if (!HasFailure()) raise(SIGKILL);
    const testing::TestResult& result =
        *testing::UnitTest::GetInstance()->current_test_info()->result();
    for (int i = 0; i < result.total_part_count(); ++i) std::cerr << result.GetTestPartResult(i);
    _exit(1);
  }

  void AddTheMeter() {
    Script script(kPatience);
    script.OnMessage(603, IDYES)
        .On<QDDlgDeviceSystemWizzard>([](User& user) {
          user.Click(5002), user.Pick(6001, L"Serial port 7"), user.Click(IDOK);
        })
        .On<QDDlgDeviceSystemAddDevice>(Clicks(5095))
        .On<QDDlgChildDeviceCfg>(Fills({{5600, L"Meter"}, {5606, L"5"}}))
        .OnMessage(604, IDNO);
    ASSERT_TRUE(program_->InitInstance(true));
    EXPECT_TRUE(ui::WaitFor([] { return IsWell(L"Meter"); }, kPatience));
  }

  void SetItsOptions() {
    constexpr int kTree = 10235;
    const auto selects_the_meter = [&] {
      auto* view = dynamic_cast<CDialog*>(Frame().GetView());
      if (!view) return false;
      CTreeCtrl& tree = view->Item<CTreeCtrl>(kTree);
      HTREEITEM item = nullptr;
      while (HTREEITEM below = tree.GetChildItem(item)) item = below;
      if (item) tree.SelectItem(item);
      return Frame().CommandState(ID_DEVICE_OPTIONS).enabled;
    };
    ASSERT_TRUE(ui::WaitFor(selects_the_meter, kPatience));
    bool is_closed = false;
    Script script(kPatience);
    script.On<QDDlgOptions>(Clicks(QDDlgOptions::kUnits))
        .On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
          user.Click(dialog.UnitButton(L"V", 0)), user.Click(IDOK);
        })
        .On<QDDlgOptions>(Clicks(QDDlgOptions::kLimits))
        .On<LimitsDialog>([](User& user, LimitsDialog& dialog) {
          const auto field = [&](LimitField which) { return dialog.FieldOf(L"VPN", which); };
          Fills({{field(kNominal), L"230"},
                 {field(kMaxW), L"10"},
                 {field(kMaxD), L"20"},
                 {field(kMinW), L"10"},
                 {field(kMinD), L"20"}})(user);
        })
        .On<QDDlgOptions>(Clicks(QDDlgOptions::kDriver))
        .On<QDDlgDriverDeviceCfg>(Enters(QDDlgDriverDeviceCfg::kPeriod, L"1"))
        .On<QDDlgOptions>([&](User& user) { user.Close(), is_closed = true; });
    ASSERT_TRUE(Frame().ChooseFromMenu(ID_DEVICE_OPTIONS));
    EXPECT_TRUE(ui::WaitFor([&] { return is_closed && IsWell(L"Meter"); }, kPatience));
  }

  void Calculate() {
    using Editor = QDDlgVirtualSetup;
    using Group = QDDlgVirtualSetupNewModifyGroup;
    using Variable = QDDlgVirtualSetupNewModifyVariable;
    Script script(kPatience);
    script.On<Editor>(Clicks(Editor::kAddGroup))
        .On<Group>(Enters(Group::kName, L"Sums"))
        .On<Editor>(Clicks(Editor::kAddVariable))
        .On<Variable>(Fills({{Variable::kName, L"over"},
                             {Variable::kTitle, L"Overvoltage"},
                             {Variable::kFormula, L"[Meter.VI1]-230"}}))
        .On<Editor>(PressOk);
    Choose(31922);
    const auto has_value = [] {
      QDDriverVariable variable(L"R$CAL_Sums.OVER");
      QDValue value;
      return variable.Lock() && variable.ReadValue(value);
    };
    EXPECT_TRUE(ui::WaitFor(has_value, kPatience));
  }

  // One hour type on all days of this year.
  void MakeATariff() {
    enum { kAdd = 5003, kCalendar, kDays, kHours, kFast };
    Script script(kPatience);
    script.On<CDlgSetupDiscriminators>(Fills({}, {kAdd, IDOK}))
        .On<CDlgAddModifyDiscriminator>(Fills({{5270, L"Flat"}}, {kHours, kDays, kCalendar, IDOK}))
        .On<CDlgHourTypes>(Fills({}, {kAdd, IDOK}))
        .On<CDlgAddModifyHourType>(Enters(5009, L"Always"))
        .On<CDlgDayTypes>(Fills({}, {kAdd, IDOK}))
        .On<CDlgAddModifyDayType>(Fills({{5299, L"Any"}}, {kAdd, IDOK}))
        .On<CDlgAddModifyTimeSlot>(Enters(5320, L"24"))
        .On<CDlgCalendar>(Fills({}, {kFast, IDOK}))
        .On<CDialog>(Fills({}, {5276, 5277, 5278, 5279, 5280, 5281, 5282, 5290, 5291, 5292,
                                5293, 5294, 5295, 5305, 5307, 5309, 5310, 5312, 5314, IDOK}));
    Choose(31902);
  }

  void MakeAnAlarm() {
    constexpr int kRecord = 5658;
    Script script(kPatience);
    script.On<CDlgPreferences>(Fills({}, {5219, IDOK}))
        .On<CDialog>(Fills({{6051, L"meridane@plant"}, {6053, L"127.0.0.1"}}));
    Choose(kPreferences);
    script.On<QDEDlgEventsCfg>(Clicks(kAddRow))
        .On<QDEDlgEventCfg>([](User& user, QDEDlgEventCfg& dialog) {
          Fills({{kName, L"High"}, {kCondition, L"[R$CAL_Sums.OVER]>0.5"}}, {})(user);
          for (const int box : {int{kNotify}, kRecord}) {
            if (!dialog.IsDlgButtonChecked(box)) user.Click(box);
          }
          AddsAction()(user);
        })
        .On<CDialog>(Clicks(kMailLink))
        .On<CDialog>(Fills({{5729, L"See %n"}}, {5726}))
        .On<CDialog>(Enters(5009, L"ann@plant"))
        .On<CDialog>(PressOk)
        .On<QDEDlgEventCfg>(PressOk)
        .On<QDEDlgEventsCfg>(PressOk);
    Choose(31909);
  }

  void Draw() {
    DrawAFormula(31882, 9500, L"Hall", L"[R$CAL_Sums.OVER]+100");
    DrawAFormula(31908, 9503, L"Bill", L"[Meter.VI1]*2");
  }
  void DrawAFormula(int menu, int create, const wchar_t* name, const wchar_t* formula) {
    Script script(kPatience);
    script.OnMenu(create).On<CDlgIntroduceIdentification>(Enters(5580, name));
    Choose(menu);
    const auto view = [&] { return dynamic_cast<CDlgEditor*>(Frame().GetView()); };
    ASSERT_TRUE(ui::WaitFor([&] { return view() && view()->Frame().Name() == name; }, kPatience));
    QDEditControlWnd& editor = view()->Frame();
    editor.SendMessage(WM_COMMAND, 32499);
    User(editor.Canvas()).ClickAt(0, editor.Canvas().View().ToPixels(20, 20));
    const auto page = [&] { return editor.Properties().ShownPage(); };
    ASSERT_TRUE(
        ui::WaitFor([&] { return page() && page()->GetDlgItem(TextPropertyPage::kValue); }));
    User(*page()).Type(TextPropertyPage::kValue, formula);
    ui::PumpMessages();
    editor.SendMessage(WM_COMMAND, ID_FILE_SAVE);
    ui::PumpMessages();
  }

  // She may see the meter, the screen, the report and the alarms, and acknowledge these.
  void MakeAUser() {
    const auto on_tab = [](int tab, int button) {
      return [=](User& user) { user.Pick(5270, tab), user.AtPageOf(button).Click(button); };
    };
    Script script(kPatience);
    script.On<CDlgPreferences>(Fills({{5205, QDFormat(L"%d", port_)}}, {5207, 5208, IDOK}))
        .On<QDDlgAuthentifiedCfg>(on_tab(0, 5282))
        .On<QDDlgAuthentifiedProfileSetup>([](User& user) {
          constexpr int kAvailable[] = {5666, 5711, 5696, 5686};  // the list of each tab
          for (int tab = 0; tab < 4; ++tab) {
            user.Pick(5629, tab);
            User page = user.AtPageOf(kAvailable[tab]);
            const auto& list = page.Window().Item<CListCtrl>(kAvailable[tab]);
            for (int left = list.GetItemCount(); left > 0; --left) {
              page.DoubleClick(kAvailable[tab], 0);
            }
          }
          Enters(5009, L"Watch")(user);
        })
        .On<QDDlgAuthentifiedCfg>(on_tab(1, 5302))
        .On<QDDlgAuthentifiedUserAdd>(Fills({{5321, L"ann"}, {5328, L"open7"}, {5330, L"open7"}}))
        .On<QDDlgAuthentifiedCfg>(on_tab(1, 5307))
        .On<QDDlgAuthentifiedUserAddProfile>(
            [](User& user) { user.Pick(5329, 0), user.Click(IDOK); })
        .On<QDDlgAuthentifiedCfg>(PressOk);
    Choose(kPreferences);
  }

  void RunThePlant() {
    Script no_questions(kPatience);
    Choose(ID_RUN_MODE);
    const std::string alarm = AskFor("events/notified.xml", "High");
    ASSERT_FALSE(HasFailure());
    EXPECT_TRUE(ui::WaitFor([&] { return mail_.Received().starts_with("ann@plant"); }, kPatience));
    const std::string id = alarm.substr(alarm.find("<id>"), 45);
    EXPECT_EQ(Ask("events/acknowledge.xml", "-X PUT -d '<eventsAck>" + id + "</eventsAck>'"),
              "204");
    ExpectThePlant();
  }

  // As ann sees it.
  void ExpectThePlant() {
    const QDDateTime now = QDDateTime::UTC();
    const std::string years = Format("?begin=0101%d?end=0101%d", now.Year() - 1, now.Year() + 2);
    AskFor("user/values.xml?var=Meter.VI1", "<value>231.0");
    AskFor("scadas/scadaState.xml?id=Hall", "<value>101");
    AskFor("user/records.xml?var=Meter.VI1?period=FILE" + years, "<value>231.0");
    // The voltage is shown in kV.
    const std::pair<std::string, const char*> granted[] = {
        {"devices/varsViewer.xml?id=Meter?cxDpi=96?cyDpi=96?fontHeight=13", "<begin>0.276<"},
        {"logger/table.xml?var=Meter.VI1?period=FILE" + years, ">0.2"},
        {"logger/table.xml?var=Flat.XDCT@Always:Meter.AE" + years, "Always"},
        {"logger/graph.xml?var=Meter.VI1?period=FILE" + years, ">0.2"},
        {"reports/reportState.xml?id=Bill" + years, ">462"},
        {"events/logger.xml" + years, "<ackDelay>"},
    };
    for (const auto& [path, text] : granted) {
      const std::string answer = Ask(path);
      EXPECT_NE(answer.find(text), answer.npos) << path << ": " << answer;
    }
    EXPECT_TRUE(Ask("user/values.xml?var=R$CAL_Sums.OVER").ends_with("401"));
    EXPECT_TRUE(Ask("logger/table.xml?var=R$SYS.TEVE").ends_with("401"));
    EXPECT_TRUE(Ask("devices/readSetup.xml?id=Meter").ends_with("401"));
    EXPECT_TRUE(Ask("scadas/forceVariables.xml?id=Hall", "-X PUT -d '<a/>'").ends_with("401"));
    EXPECT_TRUE(Ask("user/values.xml?var=Meter.VI1", "-u ann:wrong").ends_with("401"));
  }

  // The answer, and its status behind it.
  std::string Ask(const std::string& path, const std::string& options = "") const {
    return RunCommand(
        Format("curl -sg -m 30 --anyauth -u ann:open7 %s -w '%%{http_code}' "
               "'http://127.0.0.1:%d/services/%s'",
               options, port_, path));
  }
  std::string AskFor(const std::string& path, const char* text) const {
    std::string answer;
    const auto holds = [&] {
      Sleep(50);  // each question is a process
      return (answer = Ask(path)).find(text) != answer.npos;
    };
    EXPECT_TRUE(HasFailure() || ui::WaitFor(holds, kPatience))
        << path << " lacks " << text << ": " << answer;
    return answer;
  }

  static bool IsWell(const wchar_t* name) {
    const LockedDriver device(name);
    return device && device->Status() == kStatusCommunicating;
  }
  CMainFrame& Frame() { return program_->MainFrame(); }
  void Choose(int command) {
    Frame().SendMessage(WM_COMMAND, command);
    ui::PumpMessages();
  }

  static constexpr int kPreferences = 31881;
  const TemporaryRoot root_;
  MailServer mail_;
  const int port_ = FreePort();
  std::optional<CMeridaneApp> program_;
};

using FirstDayDeathTest = FirstDay;

TEST_F(FirstDayDeathTest, LeadsFromNothingToAPlantThatOutlivesAKill) {
  ASSERT_TRUE(mail_.Start());
  ASSERT_EXIT(Live(), testing::KilledBySignal(SIGKILL), "")
      << RunCommand("head -60 " + root_.Path() + "/drive_c/Merdan.dmp 2>&1");

  const Meter meter(root_);
  const pid_t program =
      StartProcess({MERIDANE_TREE "/bin/merdan", "RELOAD"},
                   {.environment = {"MERIDANE_ROOT=" + root_.Path(), "QT_QPA_PLATFORM=offscreen"}});
  ExpectThePlant();
  EndProcess(program);
}

}  // namespace
