#include "app/meridane_app.h"

#include <gtest/gtest.h>

#include <csignal>
#include <future>
#include <thread>

#include "app/frame_testing.h"
#include "app/main_frame.h"
#include "app/program_setup.h"
#include "app/splash_window.h"
#include "driversupport/locked_driver.h"
#include "driversupport/outside/outside_device.h"
#include "platform/system/storage/registry.h"
#include "platform/ui/application.h"
#include "platform/ui/testing/script.h"
#include "remote/tcp_socket.h"
#include "reports/ui/editor_dialog.h"
#include "testing/dde_client.h"
#include "testing/free_port.h"
#include "testing/processes.h"
#include "testing/scripted_host.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"
#include "tools/paths.h"
#include "tools/texts/string_table.h"

namespace {

constexpr wchar_t kConfiguration[] = L"C:\\ProgramData\\Halvorn\\Meridane\\Cfg\\default.xcfg";

bool Answers(int port) { return QDTcpSocket().Connect("127.0.0.1", port); }

// One life of the program after another, in this process.
class MeridaneApp : public testing::Test {
 protected:
  MeridaneApp() : port_(FreePort()) {
    root_.Write(L"program.xcfg", "<main><Base/></main>");
    root_.Write(L"C:\\plant\\lng\\Merdan.en.stc", std::string_view("\0\0", 2));
    Configure("<Socket>1</Socket>");
    RegistryKey(HKEY_CURRENT_USER, L"Software\\Halvorn\\Halvorn Meridane")
        .WriteDword(L"Runtime", 1);
  }
  ~MeridaneApp() override {
    if (program_) program_->ExitInstance();
    WaitForLastQuestions();
  }

  // A line with these elements, and further drivers.
  void Configure(const std::string& line, const std::string& drivers = "") const {
    root_.Write(kConfiguration,
                Format("<main><Information><Version>2.7.2a</Version></Information><CommSystem>"
                       "<Device><Driver>COM_GMBTCP</Driver><Id>1</Id><Name>Link</Name>"
                       "<Address>127.0.0.1</Address>%s</Device>%s</CommSystem>"
                       "<Preferences><HTTP><Port>%d</Port></HTTP></Preferences></main>",
                       line, drivers, port_));
  }
  void Start() {
    program_.emplace(L"C:\\plant\\bin\\");
    ASSERT_TRUE(program_->InitInstance(true));
  }
  void Choose(int command) { program_->MainFrame().SendMessage(WM_COMMAND, command); }

  // By the close box.
  void Close() {
    ui::Script script;
    script.OnMessage(34195, IDYES);
    const HWND window = program_->MainFrame().Handle();
    ui::Post(window, [this] { program_->MainFrame().OnClose(); });
    EXPECT_EQ(program_->Run(), 0);
    program_->ExitInstance();
    WaitForLastQuestions();
    program_.reset();
  }

  const TemporaryRoot root_;
  const int port_;
  std::optional<CMeridaneApp> program_;
};

TEST_F(MeridaneApp, ServesOthersInRunModeOnlyAndRemembersTheMode) {
  Start();
  EXPECT_TRUE(ui::WaitFor([&] { return Answers(port_); }));
  Choose(ID_EDIT_MODE);
  for (int start = 0; start < 2; ++start) {
    const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
    EXPECT_FALSE(setup.Runtime());
    EXPECT_TRUE(ui::WaitFor(
        [&] { return setup.HttpServerPort() != port_ && Answers(setup.HttpServerPort()); }));
    EXPECT_FALSE(Answers(port_));
    if (start == 0) {
      Close();
      Start();
    }
  }
  Choose(ID_RUN_MODE);
  EXPECT_TRUE(ui::WaitFor([&] { return Answers(port_); }));
}

TEST_F(MeridaneApp, HasItsPicturesWithoutASetUpFile) {
  std::filesystem::remove(NativePath(L"program.xcfg"));
  program_.emplace(L"C:\\plant\\bin\\");
  InitProgramSetup();
  EXPECT_EQ(QDMeridaneSetup::Get().SplashBmpName(), L"Merdan.bmp");
}

TEST_F(MeridaneApp, KeepsTheLastChangeOfTheConfiguration) {
  Start();
  QDMainCfg& configuration = QDMainCfg::Get();
  // Another thread's change, made between two dialogs, reaches the disk when the program is idle.
  std::thread other([&] {
    EXPECT_TRUE(configuration.Change([](QDMainCfg& document) {
      document.Root()->SetValue(L"Preferences/First", L"1");
      document.SetDirty(true);
      return true;
    }));
  });
  EXPECT_TRUE(ui::WaitFor(
      [&] { return root_.Read(kConfiguration).find("<First>1<") != std::string::npos; }));
  other.join();

  configuration.Root()->SetValue(L"Preferences/Last", L"2");
  configuration.SetDirty(true);
  program_->ExitInstance();
  EXPECT_NE(root_.Read(kConfiguration).find("<Last>2<"), std::string::npos);
  WaitForLastQuestions();
  program_.reset();
}

TEST_F(MeridaneApp, TellsThatItsModeIsNotStoredUntilItIs) {
  Start();
  const RegistryKey settings(HKEY_CURRENT_USER, L"Software\\Halvorn\\Halvorn Meridane");
  const std::string next = root_.Path() + "/user.reg~";
  std::filesystem::create_directory(next);  // as on a full disk, it cannot be written
  Choose(ID_EDIT_MODE);
  const std::string text = WideToUtf8(QDLoadString(64400).View());
  EXPECT_TRUE(ui::WaitFor([&] {
    std::string log;
    return ReadFileBytes(L"C:\\log.txt", log) && log.find(text + '\n') != std::string::npos;
  })) << text;
  EXPECT_EQ(settings.ReadDword(L"Runtime"), 1u);
  EXPECT_EQ(ui::ModalDepth(), 0) << "nobody need answer";
  std::filesystem::remove(next);
  EXPECT_TRUE(ui::WaitFor([&] { return settings.ReadDword(L"Runtime") == 0u; }, 60000));
}

TEST_F(MeridaneApp, WatchesThePlantThoughNobodyReadsWhatIsDamaged) {
  const std::string part = "C:\\ProgramData\\Halvorn\\Meridane\\Cfg\\default.xcal";
  root_.Write(Utf8ToWide(part).c_str(), "<main><variablesGroup>");
  Start();
  EXPECT_TRUE(ui::WaitFor([&] { return Answers(port_); }));
  EXPECT_EQ(ui::ModalDepth(), 0);
}

// Who adds devices then, because there seem to be none, learns too late that they are only damaged.
TEST_F(MeridaneApp, OffersNoNewPlantInPlaceOfADamagedOne) {
  RegistryKey(HKEY_CURRENT_USER, L"Software\\Halvorn\\Halvorn Meridane").WriteDword(L"Runtime", 0);
  root_.Write(kConfiguration, "<main><CommSystem>");
  QDWString texts;
  GetAppPath(texts) += L"..\\meridane\\lng\\Merdan.en.stc";
  std::filesystem::copy_file(NativePath(texts), NativePath(L"C:\\plant\\lng\\Merdan.en.stc"),
                             std::filesystem::copy_options::overwrite_existing);
  const ui::Script nothing_is_asked;
  Start();
}

TEST_F(MeridaneApp, TakesAndSavesASetUpWhileADialogIsOpenInRunMode) {
  Start();
  ui::Script script;
  bool is_closed = false;
  script.On<CSplashDlg>([&](ui::User& user) {
    auto change = std::async(std::launch::async, [] {
      return QDMainCfg::Get().Change([](QDMainCfg& document) {
        document.Root()->SetValue(L"Preferences/First", L"1");
        document.SetDirty(true);
        return true;
      });
    });
    EXPECT_TRUE(ui::WaitFor(
        [&] { return root_.Read(kConfiguration).find("<First>1<") != std::string::npos; }));
    EXPECT_TRUE(change.get());
    user.Close();
    is_closed = true;
  });
  Choose(ID_APP_ABOUT);
  EXPECT_TRUE(ui::WaitFor([&] { return is_closed; }));
}

// When nobody answers any more.
class MeridaneAppAtItsEnd : public MeridaneApp, public testing::WithParamInterface<void (*)()> {};
TEST_P(MeridaneAppAtItsEnd, SavesWhatIsBeingEdited) {
  const wchar_t* const report = L"C:\\ProgramData\\Halvorn\\Meridane\\Cfg\\7.Bill.XRPT";
  root_.Write(report, "<reportLayout><id>7</id><name>Bill</name></reportLayout>");
  const RegistryKey settings(HKEY_CURRENT_USER, L"Software\\Halvorn\\Halvorn Meridane");
  settings.WriteDword(L"Runtime", 0);
  settings.WriteString(L"lastDriver", L"Bill");
  program_.emplace(L"C:\\plant\\bin\\");
  std::jthread user([this] {
    bool has_edited = false;
    const auto edit = [&] {
      auto* editor = dynamic_cast<CDlgEditor*>(program_->MainFrame().GetView());
      if (!editor || ui::ModalDepth() > 0) return;
      editor->Frame().SetModified(true);
      has_edited = true;
    };
    EXPECT_TRUE(WaitFor([&] {
      if (ui::MainWindowHandle() != HWND()) ui::Call(edit);
      return has_edited;
    }));
    GetParam()();
  });
  EXPECT_EQ(program_->Main(true), 0);
  WaitForLastQuestions();
  program_.reset();
  EXPECT_NE(root_.Read(report).find("<page>"), std::string::npos);
}
INSTANTIATE_TEST_SUITE_P(When, MeridaneAppAtItsEnd,
                         testing::Values([] { raise(SIGTERM); },
                                         [] { ui::Call(&ui::EndSession); }));

// It polls "Plc", whose variable "Level" is an input register.
class MeridaneAppWithPlc : public MeridaneApp {
 protected:
  void StartWith(const std::string& drivers) {
    line_.Add(plc_);
    ASSERT_TRUE(line_.OpenTcp());
    SetLevel(1);
    Configure(Format("<Socket>%d</Socket><ChildDevices><ChildDevice><Driver>GMODBUS</Driver>"
                     "<Id>2</Id><Name>Plc</Name><StNum>1</StNum><variables><variable><id>Level</id>"
                     "<type>NUMERIC</type><initAddress>0</initAddress><registers>1</registers>"
                     "<wr>READ</wr></variable></variables></ChildDevice></ChildDevices>",
                     line_.Port()),
              drivers);
    Start();
  }
  void SetLevel(int level) { plc_.Set(plc_.kInputRegisters, 0, level); }

  static constexpr int kLongWait = 60000;
  SimulatedModbusUnit plc_{1};
  SimulatedLine line_{kModbusTcp};
};

TEST_F(MeridaneAppWithPlc, LetsADdeClientFollowAValueThroughModesAndAReload) {
  StartWith("");
  DdeClient client(&ui::PumpMessages);
  ASSERT_TRUE(client.Connect(L"RNSTDValues", L"Plc") && client.Ask(XTYP_ADVSTART, L"Level"));
  const auto follows = [&](int level) {
    SetLevel(level);
    return ui::WaitFor(
        [&] {
          const std::optional<DdeMessage> message = client.TakeData();
          return message && message->data.starts_with(Format("%d\r\n", level));
        },
        kLongWait);
  };
  EXPECT_TRUE(follows(1));
  Choose(ID_EDIT_MODE);
  EXPECT_FALSE(QDMeridaneSetup::Get().Runtime());
  EXPECT_TRUE(follows(2));
  Choose(ID_RUN_MODE);
  EXPECT_TRUE(follows(3));
  EXPECT_TRUE(program_->MainFrame().ReloadAll(601));
  EXPECT_TRUE(follows(4));
}

TEST_F(MeridaneAppWithPlc, AnswersWhileAnotherInstallationIsSilent) {
  // It is reached once, when the test is ready, and then says nothing until its client goes.
  std::atomic<bool> is_ready = false, is_asked = false;
  const ScriptedHost silent([&](const ScriptedHost::Request& request) {
    if (request.target.ends_with("status.xml"))
      return request.Reply(is_ready.exchange(false) ? 200 : 503, "<systemStatus/>");
    return is_asked = true;
  });
  StartWith(
      Format("<Device><Driver>MERDAN</Driver><Id>3</Id><Name>Far</Name><Address>127.0.0.1"
             "</Address><Socket>%d</Socket><variables><variable><id>V</id><idMerdan>M.V"
             "</idMerdan><wr>READ</wr><hasScada>T</hasScada></variable></variables></Device>",
             silent.Port()));
  const auto ask = [this](const char* path) {
    return RunCommand(Format("curl -sg -m 60 'http://127.0.0.1:%d/services/%s'", port_, path));
  };
  const auto has_level = [&] {
    return ask("user/values.xml?var=Far.V?var=Plc.Level").find("Level</id><value>1.") !=
           std::string::npos;
  };
  ASSERT_TRUE(ui::WaitFor(has_level, kLongWait));
  is_ready = true;
  ASSERT_TRUE(ui::WaitFor([&] { return is_asked.load(); }, kLongWait));
  EXPECT_TRUE(has_level());
  EXPECT_NE(ask("devices/deviceState.xml?id=Far").find("Far.STATUS"), std::string::npos);
  EXPECT_TRUE(QDOutsideDevice::IsReached(*LockedDriver(L"Far"))) << "it has given up waiting";
  Choose(ID_EDIT_MODE);  // the driver ends in the middle of its request
}

using MeridaneAppDeathTest = MeridaneApp;

TEST_F(MeridaneAppDeathTest, SavesItsConfigurationWhenItsDisplayGoes) {
  const auto lose_display = [this] {
    Start();
    ui::Post(program_->MainFrame().Handle(), [] {
      static const struct InUseByOtherThreads {
        ~InUseByOtherThreads() { std::abort(); }
      } made_while_it_runs;
      QDMainCfg::Get().Root()->SetValue(L"Preferences/Last", L"3");
      QDMainCfg::Get().SetDirty(true);
      std::exit(1);  // as the toolkit does
    });
    program_->Run();
  };
  EXPECT_EXIT(lose_display(), testing::ExitedWithCode(1), "");
  EXPECT_NE(root_.Read(kConfiguration).find("<Last>3<"), std::string::npos);
}

TEST_F(MeridaneApp, EndsInOrderAfterAnExceptionThatNobodyCaught) {
  Start();
  ui::Post(program_->MainFrame().Handle(), [] { throw std::runtime_error("a fault"); });
  EXPECT_EQ(program_->Run(), 1);
  program_->ExitInstance();
  EXPECT_FALSE(QDCommSystem::Get().Running());
  WaitForLastQuestions();
  program_.reset();
}

}  // namespace
