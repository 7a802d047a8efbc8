#include "app/configuration.h"

#include <gtest/gtest.h>

#include "core/main_cfg.h"
#include "driversupport/locked_driver.h"
#include "platform/ui/frame.h"
#include "platform/ui/testing/script.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"
#include "testing/temporary_root.h"
#include "user/login_window.h"
#include "user/security_manager.h"
#include "user/ui/login_dialog.h"
#include "user/user_rights.h"

namespace {

constexpr wchar_t kFile[] = L"C:\\plant\\Cfg\\default.xcfg";

class Configuration : public testing::Test {
 protected:
  ~Configuration() override { EnableSecurityManager(false); }
  bool Exists(const wchar_t* path) const { return _waccess(path, 0) == 0; }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDSystemEventsServer diary_;
  QDCommSystem devices_;
};

TEST_F(Configuration, BeginsEmptyWithTheNodesThatEverybodyExpects) {
  EXPECT_TRUE(LoadConfiguration());
  EXPECT_EQ(configuration_.Value(L"Information/Version"), L"2.7.2a");
  for (const wchar_t* path : {L"CommSystem/Devices", L"CommSystem/Connections", L"DeviceGroups",
                              L"ViewSetups", L"UnitSetups", L"Preferences"}) {
    EXPECT_TRUE(configuration_.Snapshot()->Node(path)) << WideToUtf8(path);
  }
  EXPECT_FALSE(Exists(kFile));
  EXPECT_TRUE(configuration_.Save());
  EXPECT_TRUE(Exists(kFile));
}

TEST_F(Configuration, StampsItsVersionOnFilesOfItsRelease) {
  root_.Write(kFile, "<main><Information><Version>2.7</Version></Information></main>");
  EXPECT_TRUE(LoadConfiguration());
  EXPECT_NE(root_.Read(kFile).find("<Version>2.7.2a</Version>"), std::string::npos);

  const std::string own = "<main><Information><Version>2.7.2a</Version></Information></main>";
  root_.Write(kFile, own);
  EXPECT_TRUE(LoadConfiguration());
  EXPECT_EQ(root_.Read(kFile), own);
}

TEST_F(Configuration, BelongsToNoFileWhileAnOldOneCannotBeConverted) {
  const std::string old = "<main><Information><Version>2.6.9</Version></Information></main>";
  root_.Write(kFile, old);
  root_.Write(L"C:\\plant\\Cfg\\BeforeMigration.copying", "in the way of the folder");
  EXPECT_FALSE(LoadConfiguration());
  EXPECT_TRUE(configuration_.Node(L"Preferences"));
  EXPECT_FALSE(configuration_.Save());
  EXPECT_EQ(root_.Read(kFile), old);

  ASSERT_TRUE(DeleteFileW(L"C:\\plant\\Cfg\\BeforeMigration.copying"));
  EXPECT_TRUE(LoadConfiguration());
  EXPECT_EQ(configuration_.Snapshot()->Value(L"Information/Version"), L"2.7.2a");
  EXPECT_TRUE(configuration_.Save());
}

TEST_F(Configuration, PutsAFileAsideThatCannotBeRead) {
  root_.Write(kFile, "<main><Inform");
  root_.Write(L"C:\\plant\\Cfg\\default.xcfg.1", "an earlier one");
  QDWString problem;
  EXPECT_TRUE(LoadConfiguration(&problem));
  EXPECT_GE(problem.Find(L"default.xcfg.2"), 0);  // so the user is told where it is
  EXPECT_TRUE(configuration_.Save());
  EXPECT_EQ(root_.Read(L"C:\\plant\\Cfg\\default.xcfg.1"), "an earlier one");
  EXPECT_EQ(root_.Read(L"C:\\plant\\Cfg\\default.xcfg.2"), "<main><Inform");
}

TEST_F(Configuration, StaysClosedToStrangersWithoutItsMainFile) {
  setup_.SetRuntime(true);
  const std::string begin = "<main><Security><Profiles/><Users>";
  const std::string end = "</Users></Security></main>";
  for (const char* users : {"", "<U><Name>ana</Name></U>"}) {
    root_.Write(kFile, "<main><Inform");
    root_.Write(L"C:\\plant\\Cfg\\Security.xcfg", begin + users + end);
    for (int start = 0; start < 2; ++start) {
      EXPECT_TRUE(LoadConfiguration());
      ApplyUserChecks();
      EXPECT_EQ(QDSecurityManager::Get().Enabled(), *users != '\0') << "start " << start;
    }
  }
}

TEST_F(Configuration, TellsWhichFurtherPartsAreDamaged) {
  root_.Write(L"C:\\plant\\Cfg\\default.xcal", "<variablesGroups/>");
  root_.Write(L"C:\\plant\\Cfg\\2.Yard.XSCN", "<scadaLayout/>");
  for (const wchar_t* file : {L"default.xeve", L"Security.xcfg", L"1.Hall.XSCN", L"Day.XDCT"}) {
    root_.Write(Format(L"C:\\plant\\Cfg\\%s", file).c_str(), "<main><eve");
  }
  QDWString problem;
  EXPECT_TRUE(LoadConfiguration(&problem));
  EXPECT_GE(problem.Find(L"default.xeve.1"), 0);
  EXPECT_GE(problem.Find(L"Security.xcfg.1"), 0);
  EXPECT_GE(problem.Find(L"1.Hall.XSCN.1"), 0);
  EXPECT_GE(problem.Find(L"Day.XDCT.1"), 0);
  EXPECT_LT(problem.Find(L"default.xcal"), 0);
  EXPECT_LT(problem.Find(L"2.Yard.XSCN"), 0);
  EXPECT_EQ(root_.Read(L"C:\\plant\\Cfg\\default.xeve.1"), "<main><eve");
}

TEST_F(Configuration, FindsAStartScreenWhoseRenamingWasCutShort) {
  const auto start_screen = [&](const std::string& name) {
    root_.Write(kFile,
                "<main><Information><Version>2.7.2a</Version></Information><Preferences>"
                "<StartScreen>" +
                    name + "</StartScreen></Preferences></main>");
    EXPECT_TRUE(LoadConfiguration());
    EXPECT_TRUE(configuration_.Load(kFile));
    return configuration_.Value(L"Preferences/StartScreen");
  };
  root_.Write(L"C:\\plant\\Cfg\\1.Hall.XSCN", "<scadaLayout><name>Yard</name></scadaLayout>");
  EXPECT_EQ(start_screen("Yard"), L"Hall");
  EXPECT_EQ(start_screen("Gone"), L"Gone");
  root_.Write(L"C:\\plant\\Cfg\\2.Yard.XSCN", "<scadaLayout><name>Yard</name></scadaLayout>");
  EXPECT_EQ(start_screen("Yard"), L"Yard");
}

TEST_F(Configuration, HandsItsPartsToTheEngine) {
  root_.Write(
      kFile,
      "<main><Information><Version>2.7.2a</Version></Information><CommSystem>"
      "<Device><Driver>COM_GMBTCP</Driver><Id>1</Id><Name>Link</Name>"
      "<Address>127.0.0.1</Address><Socket>1</Socket><ChildDevices><ChildDevice>"
      "<Driver>GMODBUS</Driver><Id>2</Id><Name>Plc</Name><variables><variable><id>T1</id>"
      "</variable></variables></ChildDevice></ChildDevices></Device></CommSystem>"
      "<UnitSetups><UnitSetup><DriverId>gone</DriverId></UnitSetup><UnitSetup><DriverId>2"
      "</DriverId><Unit><Name>T1</Name><Decimals>1</Decimals></Unit></UnitSetup></UnitSetups>"
      "<Preferences><Authentication>T</Authentication><SaveSystemEvents>T</SaveSystemEvents>"
      "<SMTP><Server>mail.plant</Server></SMTP><RSS><active>T</active></RSS></Preferences>"
      "</main>");
  for (int times = 0; times < 2; ++times) {  // a reload replaces the drivers
    EXPECT_TRUE(LoadConfiguration());
    ASSERT_EQ(devices_.ParentDrivers().size(), 1u);
    EXPECT_EQ(QDWString(devices_.ParentDrivers()[0]->Name()), L"Link");
  }
  const LockedDriver plc(L"Plc");
  ASSERT_TRUE(plc);
  EXPECT_TRUE(WithVariable(*plc, L"T1", [](unsigned, const tagSVariableInfo& info) {
    EXPECT_EQ(info.user_decimals, 1);
  }));
  EXPECT_TRUE(setup_.RssActive());
  EXPECT_TRUE(diary_.saveSystemEvent(kProgramStarted));

  for (const bool run_mode : {true, false}) {
    setup_.SetRuntime(run_mode);
    ApplyUserChecks();
    EXPECT_EQ(QDSecurityManager::Get().Enabled(), run_mode);
  }
}

TEST_F(Configuration, LogsTheUserOutWhenItsUsersAreReadAnew) {
  root_.Write(kFile,
              "<main><Information><Version>2.7.2a</Version></Information><Preferences>"
              "<Authentication>T</Authentication></Preferences></main>");
  root_.Write(L"C:\\plant\\Cfg\\Security.xcfg",
              "<main><Security><Profiles><P><Name>all</Name><Resources/></P></Profiles><Users><U>"
              "<Name>ana</Name><Password>pw</Password><Profiles><P><Name>all</Name></P></Profiles>"
              "</U></Users></Security></main>");
  EXPECT_TRUE(LoadConfiguration());
  setup_.SetRuntime(true);
  ApplyUserChecks();

  CFrameWnd window;
  window.Create(L"Plant", {0, 0, 800, 500});
  UseLoginDialog();
  ui::Script script;
  script.On<QDDlgAuthentified>([](ui::User& user) {
    user.Type(5617, L"ana");
    user.Type(5618, L"pw");
    user.Click(IDOK);
  });
  EXPECT_TRUE(CanAccessResources(QDSecurityManager::kSystem, L"SYSTEM", &window));
  EXPECT_TRUE(IsUserAuthentified());
  ApplyUserChecks();
  EXPECT_FALSE(IsUserAuthentified());
  SetLoginWindow(nullptr);
}

}  // namespace
