// A plant is set up through the main window, and asked from outside.
#include "administration/add_device_dialog.h"
#include "administration/device_system_dialog.h"
#include "administration/device_wizard.h"
#include "administration/groups_dialog.h"
#include "administration/line_warnings_dialog.h"
#include "administration/list_testing.h"
#include "administration/preferences_dialog.h"
#include "administration/security/profile_dialog.h"
#include "administration/security/security_dialog.h"
#include "administration/security/user_dialogs.h"
#include "app/configuration.h"
#include "app/frame_testing.h"
#include "app/main_frame.h"
#include "core/main_cfg.h"
#include "deviceconfig/connection_dialogs.h"
#include "deviceconfig/device_dialogs.h"
#include "deviceconfig/setup_testing.h"
#include "remote/tcp_socket.h"
#include "system/comm_system.h"
#include "systemevents/diary_testing.h"
#include "systemevents/system_events_server.h"
#include "testing/free_port.h"
#include "testing/processes.h"
#include "tools/format.h"
#include "user/security_manager.h"

namespace {

constexpr wchar_t kFile[] = L"C:\\plant\\Cfg\\default.xcfg";
enum { kDevicesCommand = 31871, kGroupsCommand = 31873, kPreferencesCommand = 31881 };
enum { kParents = 6001, kAddParent, kRemoveParents = 6004, kChildren = 6006, kAddChild };
enum { kModifyChild = 6008, kName = 5600, kStation = 5606 };

class PlantEditors : public SetupTest {
 protected:
  PlantEditors() {
    for (SimulatedLine* line : {&network_, &serial_}) line->Add(meter_);
    EXPECT_TRUE(network_.OpenTcp());
  }
  ~PlantEditors() override {
    frame_.reset();
    StopBehindTheFrame(devices_);
    QDSecurityManager::Get().SetEnabled(false);
  }

  std::string Network(const char* name, const std::string& children, int port = 0) const {
    return Parent(
        "COM_GMBTCP", name,
        Format("<Address>127.0.0.1</Address><Socket>%d</Socket>", port ? port : network_.Port()),
        children);
  }

  void Start(const std::string& drivers) {
    root_.Write(kFile, "<main><Information><Version>2.7.2a</Version></Information><CommSystem>" +
                           drivers +
                           "</CommSystem><Preferences><SaveSystemEvents>T</SaveSystemEvents>"
                           "</Preferences></main>");
    ASSERT_TRUE(LoadConfiguration());
    frame_.emplace(
        MainFrameParts{.services = no_services_, .program = L"C:\\plant\\bin\\my program"});
    ASSERT_TRUE(OpenFrame(*frame_));
  }
  void Choose(int command) { frame_->SendMessage(WM_COMMAND, command); }

  std::string Curl(const std::string& options, const std::string& path) const {
    return RunCommand(Format("curl -s -m 20 %s 'http://127.0.0.1:%d/services/%s'", options,
                             setup_.HttpServerPort(), path));
  }
  bool HasVoltage(const std::string& device) const {
    return ui::WaitFor(
        [&] {
          return Curl("-g", "user/values.xml?var=" + device + ".VI1").find("230.0") !=
                 std::string::npos;
        },
        60000);
  }

  XmlDocument Saved() const {
    XmlDocument file;
    EXPECT_TRUE(file.Load(kFile));
    return file;
  }
  // A file of history that no driver writes.
  static std::wstring History(const wchar_t* device) {
    const QDDateTime now = QDDateTime::UTC();
    return Format(L"..\\Data\\%04d\\%02d\\%s %02d-%04d.vop", now.Year(), now.Month(), device,
                  now.Month(), now.Year());
  }
  static bool HasHistory(const wchar_t* device) {
    return _waccess(History(device).c_str(), 0) == 0;
  }

  void RenameTheMeter(int outer_button) {
    script_.On<QDDlgDeviceSystemCfg>([](ui::User& user) { user.DoubleClick(kChildren, 0); })
        .On<QDDlgChildDeviceCfg>(Enters({{kName, L"Pump"}}))
        .On<QDDlgDeviceSystemCfg>(Clicks(outer_button));
  }

  SimulatedArvel meter_{5};
  SimulatedLine network_{kModbusTcp}, serial_{kModbusRtu};
  QDMainCfg configuration_;
  QDSystemEventsServer diary_;
  QDCommSystem devices_;
  const std::vector<RunModeService> no_services_;
  std::optional<CMainFrame> frame_;
  ui::Script script_{60000};
};

TEST_F(PlantEditors, TheWizardLeadsFromNothingToLiveValues) {
  PlugIn(serial_, "COM7");
  script_.OnMessage(603, IDYES)
      .On<QDDlgDeviceSystemWizzard>([](ui::User& user) {
        user.Click(5002), user.Pick(kParents, L"Serial port 7"), user.Click(IDOK);
      })
      .On<QDDlgDeviceSystemAddDevice>(Clicks(5077))
      .On<QDDlgChildDeviceCfg>(Enters({{kName, L"Wired"}, {kStation, L"5"}}))
      .OnMessage(604, IDYES)
      .On<QDDlgDeviceSystemWizzard>([](ui::User& user) { user.Click(5002), user.Click(IDOK); })
      .On<QDDlgDeviceSystemAddDevice>(Clicks(5058))
      .On<QDDlgConnectionGenericTcpUdpCfg>(
          Enters({{5460, L"Net"}, {5467, L"127.0.0.1"}, {5461, QDFormat(L"%d", network_.Port())}}))
      .On<QDDlgDeviceSystemAddDevice>(Clicks(5077))
      .On<QDDlgChildDeviceCfg>(Enters({{kName, L"Far"}, {kStation, L"5"}}))
      .OnMessage(604, IDNO);
  Start("");
  EXPECT_TRUE(HasVoltage("Wired"));
  EXPECT_TRUE(HasVoltage("Far"));
  const XmlDocument saved = Saved();
  EXPECT_EQ(saved.Value(L"CommSystem/Device/ComBaudRate"), L"57600");
  const QDWString id = QDMainCfg::DeviceNode(saved, L"Far")->Value(L"Id");
  EXPECT_TRUE(saved.Root()->NodeV(L"DeviceGroups/Devices/Device?Id=%s?", id.Text()));
}

TEST_F(PlantEditors, HistoryTakesANewNameOnlyOnceThatIsSaved) {
  Start(Network("Net", Child("Arvel", "Meter", 5)));
  root_.Write(History(L"Meter").c_str(), "kept");
  const std::string before = root_.Read(kFile);
  RenameTheMeter(IDCANCEL);
  Choose(kDevicesCommand);
  EXPECT_EQ(root_.Read(kFile), before);
  EXPECT_TRUE(HasHistory(L"Meter"));

  configuration_.SetFileName(L"C:\\plant\\Cfg");  // a folder cannot be written
  RenameTheMeter(IDOK);
  script_.OnMessage(61702, IDCANCEL).On<QDDlgDeviceSystemCfg>(Clicks(IDCANCEL));
  Choose(kDevicesCommand);
  EXPECT_TRUE(HasHistory(L"Meter") && HasVoltage("Meter"));
  EXPECT_EQ(CountInDiary(kDevicesChanged), 0);

  configuration_.SetFileName(kFile);
  RenameTheMeter(IDOK);
  Choose(kDevicesCommand);
  EXPECT_TRUE(HasHistory(L"Pump") && HasVoltage("Pump"));
  EXPECT_EQ(CountInDiary(kDevicesChanged), 1);
}

TEST_F(PlantEditors, AWarningLeadsToItsDeviceWhichIsMovedToALineThatWorks) {
  Start(Parent("COM_RS", "Gone", "<Port>99</Port>", Child("Arvel", "Meter", 5)) + Network("A", ""));
  root_.Write(History(L"Meter").c_str(), "kept");
  script_
      .On<QDDlgDeviceSystemCfg>(
          [](ui::User& user) { user.Pick(kParents, 1), user.DoubleClick(kChildren, 0); })
      .On<QDDlgChildDeviceCfg>(Enters({{kName, L"Pump"}}))
      .On<QDDlgDeviceSystemCfg>(Clicks(IDOK));
  Choose(kDevicesCommand);  // a new name is no reason to look for the devices
  EXPECT_EQ(CountInDiary(kDevicesChanged), 1);
  script_
      .On<QDDlgDeviceSystemCfg>(
          [](ui::User& user) { user.Pick(kParents, 1), user.DoubleClick(kParents, 1); })
      .On<QDDlgConnectionRSCfg>(Clicks(IDOK))  // to have it checked
      .On<QDDlgDeviceSystemCfg>(Clicks(IDOK))
      .On<QDDlgSetupCommSystemWarnings>(Clicks(IDOK))  // checks again
      .On<QDDlgSetupCommSystemWarnings>([](ui::User& user) {
        EXPECT_EQ(Rows(user, 5666), "Pump Arvel|");
        user.DoubleClick(5666, 0);
      })
      .On<QDDlgDeviceSystemCfg>([](ui::User& user) {
        EXPECT_EQ(user.Window().Item<CListCtrl>(kChildren).GetSelectedCount(), 1);
        Drag(user, kChildren, RowPoint(user, kChildren, 0), kParents, RowPoint(user, kParents, 0));
        user.Click(IDOK);
      });
  Choose(kDevicesCommand);
  EXPECT_TRUE(HasHistory(L"Pump") && HasVoltage("Pump"));
  EXPECT_EQ(Saved().Value(L"CommSystem/Device?Name=A?/ChildDevices/ChildDevice/Id"), L"id Meter");
  EXPECT_EQ(CountInDiary(kDevicesChanged), 3);
}

TEST_F(PlantEditors, ALineThatTakesThePlaceOfAnotherIsChecked) {
  PlugIn(serial_, "COM7");
  Start(Parent("COM_RS", "Bus", "<Port>7</Port>"));
  script_
      .On<QDDlgDeviceSystemCfg>(
          [](ui::User& user) { user.Pick(kParents, 0), user.Click(kRemoveParents); })
      .OnMessage(374, IDYES)
      .On<QDDlgDeviceSystemCfg>(Clicks(kAddParent))
      .On<QDDlgDeviceSystemAddDevice>(Clicks(5063))
      .On<QDDlgConnectionRSCfg>(Enters({{5460, L"Bus"}, {5461, L"7"}}))
      .On<QDDlgDeviceSystemCfg>(Clicks(kAddChild))
      .On<QDDlgDeviceSystemAddDevice>(Clicks(5077))
      .On<QDDlgChildDeviceCfg>(Enters({{kName, L"Wired"}, {kStation, L"5"}}))
      .On<QDDlgDeviceSystemCfg>(Clicks(IDOK));
  Choose(kDevicesCommand);
  EXPECT_EQ(Saved().Value(L"CommSystem/Device/Id"), L"id Bus");
  EXPECT_EQ(Saved().Value(L"CommSystem/Device/ComBaudRate"), L"57600");
}

TEST_F(PlantEditors, GroupsAreSavedAndNoted) {
  Start(Network("Net", Child("Arvel", "Meter", 5)));
  script_.On<CDlgDefineGroups>(
      [](ui::User& user) { user.Click(5007), user.EditLabel(L"Hall"), user.Click(IDOK); });
  Choose(kGroupsCommand);
  EXPECT_EQ(Saved().Value(L"DeviceGroups/Groups/Group/Id"), L"Hall");
  EXPECT_EQ(CountInDiary(kDeviceGroupsChanged), 1);
}

TEST_F(PlantEditors, AUserReachesWhatHisProfileGrants) {
  Start(Network("Net", Child("Arvel", "Meter", 5) + Child("Arvel", "Other", 6)));
  const int port = FreePort();
  const auto on_tab = [](int tab, int button) {
    return [=](ui::User& user) { user.Pick(5270, tab), user.AtPageOf(button).Click(button); };
  };
  // Closes both dialogs, and asks in run mode to see each device and to reset the first.
  const auto answers = [&] {
    script_.On<QDDlgAuthentifiedCfg>(Clicks(IDOK))
        .On<CDlgPreferences>(Enters({{5205, QDFormat(L"%d", port)}}));
    Choose(kPreferencesCommand);
    Choose(ID_RUN_MODE);
    EXPECT_TRUE(ui::WaitFor([&] { return QDTcpSocket().Connect("127.0.0.1", port); }));
    // With --digest curl would first send the PUT without its body, which no service takes.
    const std::string login = "--anyauth -u ann:open7 -o /dev/null -w '%{http_code} '";
    const std::string codes =
        Curl(login, "user/values.xml?id=Meter") + Curl(login, "user/values.xml?id=Other") +
        Curl(login + " -X PUT -d '<resetValues><id>Meter.VI1</id></resetValues>'",
             "values/resetValues.xml");
    Choose(ID_EDIT_MODE);
    return codes;
  };
  script_.On<CDlgPreferences>([](ui::User& user) { user.Click(5207), user.Click(5208); })
      .On<QDDlgAuthentifiedCfg>(on_tab(0, 5282))
      .On<QDDlgAuthentifiedProfileSetup>([](ui::User& user) {
        user.AtPageOf(5666).DoubleClick(5666, 0);
        user.Type(5009, L"Watch"), user.Click(IDOK);
      })
      .On<QDDlgAuthentifiedCfg>(on_tab(1, 5302))
      .On<QDDlgAuthentifiedUserAdd>(Enters({{5321, L"ann"}, {5328, L"open7"}, {5330, L"open7"}}))
      .On<QDDlgAuthentifiedCfg>(on_tab(1, 5307))
      .On<QDDlgAuthentifiedUserAddProfile>(
          [](ui::User& user) { user.Pick(5329, 0), user.Click(IDOK); });
  EXPECT_EQ(answers(), "200 401 401 ");
  EXPECT_EQ(root_.Read(L"..\\Cfg\\Security.xcfg").find("open7"), std::string::npos);

  script_.On<CDlgPreferences>(Clicks(5208))
      .On<QDDlgAuthentifiedCfg>(on_tab(0, 5283))
      .On<QDDlgAuthentifiedProfileSetup>([](ui::User& user) {
        ui::User devices = user.AtPageOf(5650);
        devices.Pick(5650, 1), devices.DoubleClick(5667, 0);
        user.Type(5009, L"Work"), user.Click(IDOK);
      });
  EXPECT_EQ(answers(), "200 401 204 ");

  script_.On<CDlgPreferences>(Clicks(5208))
      .On<QDDlgAuthentifiedCfg>(on_tab(0, 5284))
      .OnMessage(896, IDYES);
  EXPECT_EQ(answers(), "401 401 401 ");
  EXPECT_EQ(CountInDiary(kUsersChanged), 3);
  EXPECT_EQ(CountInDiary(kPreferencesChanged), 1);
}

TEST_F(PlantEditors, AnotherLanguageStartsTheProgramOnceClosingIsCertain) {
  root_.Write(L"..\\lng\\merdan.lng", "en x English 9 es x Spanish 10");
  root_.Write(L"..\\lng\\merdan.en.stc", ""), root_.Write(L"..\\lng\\merdan.es.stc", "");
  root_.Write(L"my program", "#!/bin/sh\necho \"$@\" >> \"$0.started\"\n");
  std::filesystem::permissions(NativePath(L"my program"), std::filesystem::perms::owner_all);
  UserSettings().WriteString(L"Language", L"en");
  Start(Network("Net", ""));
  for (const auto& [language, answer] :
       {std::pair(L"Spanish", IDNO), std::pair(L"English", IDYES)}) {
    script_
        .On<CDlgPreferences>([=](ui::User& user) { user.Pick(5201, language), user.Click(IDOK); })
        .On<CDialog>(Clicks(answer));
    Choose(kPreferencesCommand);
  }
  std::string started;
  EXPECT_TRUE(ui::WaitFor([&] {
    return !frame_->HasWindow() && ReadFileBytes(L"my program.started", started) &&
           !started.empty();
  }));
  EXPECT_EQ(started, "RELOAD\n");
  EXPECT_EQ(UserSettings().ReadString(L"Language", 9), L"en");
}

}  // namespace
