#include "app/main_frame.h"
#include "app/frame_testing.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <fstream>

#include "app/configuration.h"
#include "core/main_cfg.h"
#include "core/ui/edited_document.h"
#include "core/ui/identification_dialog.h"
#include "core/ui/password_dialog.h"
#include "driversupport/save_failures.h"
#include "platform/system/threads.h"
#include "platform/ui/application.h"
#include "platform/ui/testing/script.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "systemevents/diary_testing.h"
#include "systemevents/system_events_server.h"
#include "testing/logged_texts.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "tools/format.h"
#include "tools/stored_password.h"
#include "tools/texts/string_table.h"
#include "user/security_manager.h"
#include "user/user_rights.h"

namespace {

using Log = std::vector<std::string>;

// What views and services are told, in order.
Log log_;
Log TakeLog() { return std::exchange(log_, {}); }
std::string Narrow(const QDWString& text) { return WideToUtf8(text.View()); }

QDWString ScreenFile(const wchar_t* name) { return QDFormat(L"C:\\plant\\Cfg\\7.%s.XSCN", name); }

// A view that writes down what it is told. "denied" cannot be opened, "full" cannot be saved.
class TestView : public CDialog {
 public:
  static constexpr ui::Template kTemplate{{200, 100}, ui::kChildPage};
  explicit TestView(const QDWString& name) : CDialog(kTemplate), name_(Narrow(name)) {
    Tell(WM_STOP_VIEW_UPDATES, "stop");
    Tell(WM_SAVE_CFG, "save", name == L"full" ? kViewNotSaved : 0);
    Tell(WM_CONTROL_HIDE_WARNING, "hide warning");
    Tell(WM_IS_DIRTY, nullptr);
    Tell(WM_QUERY_DEVICE_OPTIONS, nullptr);
    const auto with_text = [this](UINT message, const char* deed) {
      OnMessage(message, [this, deed](WPARAM text, LPARAM) {
        log_.push_back(name_ + " " + deed + " " + Narrow(reinterpret_cast<const wchar_t*>(text)));
        return 0;
      });
    };
    with_text(WM_SELECT_CONTROL_BY_ID, "select");
    OnMessage(WM_SAVE_AS_TEMPLATE, [this](WPARAM text, LPARAM) {
      const auto* copy = reinterpret_cast<const wchar_t*>(text);
      log_.push_back(name_ + " save as " + Narrow(copy));
      std::ofstream(NativePath(ScreenFile(copy))) << "<scadaLayout/>";
      return 0;
    });
    OnMessage(WM_GET_EDIT_MENU_STATE, [](WPARAM state, LPARAM) {
      auto* can = reinterpret_cast<EditMenuState*>(state);
      can->copy = can->undo = true;
      return 0;
    });
    for (const int id : {ID_EDIT_COPY, ID_EDIT_UNDO, ID_FILE_SAVE, ID_DEVICE_OPTIONS}) {
      OnClick(id, [this](const ui::Notice& notice) -> LRESULT {
        log_.push_back(name_ + " does " + std::to_string(notice.id));
        return 0;
      });
    }
  }
  void OnOK() override {}
  void OnCancel() override {}

  template <ViewKind kind>
  static std::unique_ptr<CWnd> Open(CWnd& frame, const QDWString& name) {
    if (name == L"denied") return nullptr;
    auto view = std::make_unique<TestView>(kind == kStatusView ? QDWString(L"status") : name);
    log_.push_back(view->name_ + " opens");
    view->Create(&frame);
    return view;
  }

 private:
  void Tell(UINT message, const char* deed, LRESULT answer = 1) {
    OnMessage(message, [this, deed, answer](WPARAM, LPARAM) {
      if (deed) log_.push_back(name_ + " " + deed);
      return answer;
    });
  }
  const std::string name_;
};

constexpr ViewDocuments kScreens{
    L".XSCN", QDSecurityManager::kScreen, QDDebugInfo::kScreen, 33859, 690, [] {
      log_.push_back("screens changed");
    }};
const std::vector<HostedView> kViews = {
    {kScreenView, &TestView::Open<kScreenView>, &kScreens},
    {kStatusView, &TestView::Open<kStatusView>},
};

const std::vector<RunModeService> kServices = {
    {[] { log_.push_back("events start"); }, [] { log_.push_back("events stop"); }},
    {[] { log_.push_back("screens start"); }, [] { log_.push_back("screens stop"); }},
};

const std::vector<Checker> kCheckers = {
    {QDDebugInfo::kScreen,
     [] {
       if (_waccess(L"C:\\plant\\Cfg\\1.bad.XSCN", 0) != 0) return;
       QDDebugInfo::Get().AddWarning(QDDebugInfo::kScreen + 7, L"bad", L"c5", L"");
     }},
    {QDDebugInfo::kEvent, [] { log_.push_back("events check"); },
     [](CMainFrame&, const QDWString& name, const QDWString& id) {
       log_.push_back("event " + Narrow(name) + " " + Narrow(id));
     }},
};

// Counts up a number of the main configuration, unless it is 2.
constexpr int kCount = 31881;
const std::vector<ConfigurationEditor> kEditors = {
    {kProgramEditors, kCount, 585,
     [](CMainFrame& frame) {
       return EditAndSave(&frame, QDMainCfg::Get(), L"Counter", [](XmlNode& copy) {
         const int count = ReadInt(copy.Value(L"Count"));
         copy.SetValue(L"Count", count + 1);
         return count == 2 ? IDCANCEL : IDOK;
       });
     },
     kPreferencesChanged, [](CMainFrame&) { log_.push_back("applied"); }},
};

class TestTray : public CTrayIcon {
 public:
  bool IsAvailable() const override { return true; }
  bool Show(const CBitmap&, const wchar_t*) override { return shown = true; }
  void SetIcon(const CBitmap&) override { ++icons; }
  void Hide() override { shown = false; }
  void ShowBalloon(const wchar_t*, const wchar_t*, bool, int) override { ++balloons; }
  bool shown = false;
  int balloons = 0;
  int icons = 0;  // how often it was changed
};

class MainFrame : public testing::Test {
 protected:
  MainFrame() {
    setup_.SetProgramName(L"Meridane");
    setup_.SetProgramIDResource(32);
    setup_.SetProgramIDResourceHttpServerError(22);
    Configure(
        "<Device><Driver>COM_GMBTCP</Driver><Id>1</Id><Name>Link</Name>"
        "<Address>127.0.0.1</Address><Socket>1</Socket></Device>");
    TakeLog();
  }
  ~MainFrame() override {
    frame_.reset();
    StopBehindTheFrame(devices_);
    QDSecurityManager::Get().SetEnabled(false);
  }

  void Configure(const std::string& devices, int port = 0, const std::string& preferences = "") {
    root_.Write(L"C:\\plant\\Cfg\\default.xcfg",
                "<main><Information><Version>2.7.2a</Version></Information><CommSystem>" + devices +
                    "</CommSystem><Preferences><SaveSystemEvents>T</SaveSystemEvents>" +
                    "<HTTP><Port>" + std::to_string(port) + "</Port></HTTP>" + preferences +
                    "</Preferences></main>");
  }

  // As the program starts.
  void Start(bool run_mode = false, const std::vector<ConfigurationEditor>& editors = kEditors) {
    setup_.SetRuntime(run_mode);
    ASSERT_TRUE(LoadConfiguration());
    auto tray = std::make_unique<TestTray>();
    tray_ = tray.get();
    frame_ = std::make_unique<CMainFrame>(
        MainFrameParts{kViews, kServices, std::move(tray), kCheckers, editors});
    ASSERT_TRUE(OpenFrame(*frame_));
  }
  bool OpenScreen(const wchar_t* name) {
    root_.Write(ScreenFile(name), "<scadaLayout/>");
    return frame_->OpenView(kScreenView, name);
  }
  void Choose(int command) {
    frame_->SendMessage(WM_COMMAND, command);
    ui::PumpMessages();
  }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDSystemEventsServer diary_;
  QDCommSystem devices_;
  TestTray* tray_ = nullptr;
  std::unique_ptr<CMainFrame> frame_;
};

TEST_F(MainFrame, ChangesModeWithEverythingThatServes) {
  Start();
  EXPECT_EQ(TakeLog(), Log({"status opens"}));
  EXPECT_TRUE(ui::WaitFor([&] { return setup_.HttpServerPort() != 80; }));

  Choose(ID_RUN_MODE);
  EXPECT_TRUE(setup_.Runtime());
  EXPECT_EQ(TakeLog(),
            Log({"status save", "events check", "status stop", "status stop", "events stop",
                 "screens stop", "events start", "screens start", "status opens"}));
  EXPECT_FALSE(frame_->CommandState(ID_VIEW_TOOLBAR).enabled);
  EXPECT_TRUE(frame_->CommandState(ID_RUN_MODE).checked);

  Choose(ID_RUN_MODE);  // is chosen already
  EXPECT_EQ(TakeLog(), Log());
  Choose(ID_EDIT_MODE);
  EXPECT_FALSE(setup_.Runtime());
  EXPECT_TRUE(frame_->CommandState(ID_VIEW_TOOLBAR).checked);
  EXPECT_EQ(DiaryCodes(),
            std::vector<int>({kCommunicationsStarted, kCommunicationsStopped, kRunModeEntered,
                              kCommunicationsStarted, kCommunicationsStopped, kEditModeEntered,
                              kCommunicationsStarted}));
}

TEST_F(MainFrame, SaysWhileHistoryCannotBeStored) {
  Start();
  const auto says_so = [&] { return frame_->GetMessageText() == QDLoadString(61100); };
  NoteSave(L"1", false);
  NoteSave(L"a device that was removed", false);
  EXPECT_TRUE(ui::WaitFor(says_so));
  NoteSave(L"1", true);
  EXPECT_TRUE(ui::WaitFor([&] { return !says_so(); }));
}

TEST_F(MainFrame, KeepsItsModeWhenItShouldNotChange) {
  // As on a full disk, the file cannot be written.
  Start();
  configuration_.SetFileName(L"C:\\plant\\Cfg");  // a folder
  configuration_.SetDirty(true);
  {
    ui::Script script;
    script.OnMessage(60202);
    Choose(ID_RUN_MODE);
  }
  EXPECT_FALSE(setup_.Runtime());
  EXPECT_TRUE(configuration_.Dirty());
  EXPECT_FALSE(devices_.ParentDrivers().empty());

  // A warning that the user wants to see.
  configuration_.SetDirty(false);
  root_.Write(L"C:\\plant\\Cfg\\1.bad.XSCN", "<scadaLayout/>");
  TakeLog();
  {
    ui::Script script;
    script.OnMessage(790, IDYES);
    Choose(ID_RUN_MODE);
  }
  EXPECT_FALSE(setup_.Runtime());
  ui::PumpMessages();
  EXPECT_EQ(TakeLog(), Log({"status save", "events check", "status save", "bad opens",
                            "status stop", "bad select c5"}));
  ui::PumpMessages();  // the list has got the keyboard, and shows the same again
  TakeLog();
  Choose(ID_HIDE_DEBUG_BAR);
  EXPECT_EQ(TakeLog(), Log({"bad hide warning"}));
  {
    ui::Script script;
    script.OnMessage(790, IDNO);
    Choose(ID_RUN_MODE);
  }
  EXPECT_TRUE(setup_.Runtime());
}

TEST_F(MainFrame, LetsACheckerShowThePlaceOfItsWarning) {
  Start();
  TakeLog();
  QDDebugInfo::Get().AddWarning(QDDebugInfo::kEvent + 31, L"Fire", L"e1", L"");
  frame_->SendMessage(WM_SHOW_WARNING_SOURCE, 0, 0);
  EXPECT_EQ(TakeLog(), Log({"event Fire e1"}));
}

TEST_F(MainFrame, NotesAndAppliesOnlyWhatAnEditorHasStored) {
  const wchar_t* const file = L"C:\\plant\\Cfg\\default.xcfg";
  Start();
  TakeLog();
  configuration_.SetFileName(L"C:\\plant\\Cfg");  // a folder cannot be written
  {
    ui::Script script;
    script.OnMessage(61702, IDRETRY).OnMessage(61702, IDCANCEL);
    Choose(kCount);
  }
  EXPECT_EQ(configuration_.Value(L"Counter/Count"), L"");
  EXPECT_EQ(TakeLog(), Log());

  configuration_.SetFileName(file);
  Choose(kCount);
  Choose(kCount);
  Choose(kCount);  // cancelled
  EXPECT_EQ(configuration_.Value(L"Counter/Count"), L"2");
  EXPECT_NE(root_.Read(file).find("<Count>2<"), std::string::npos);
  EXPECT_EQ(TakeLog(), Log({"applied", "applied"}));
  EXPECT_EQ(DiaryCodes(),
            std::vector<int>({kCommunicationsStarted, kPreferencesChanged, kPreferencesChanged}));

  EXPECT_TRUE(frame_->CommandState(kCount).enabled);
  Choose(ID_RUN_MODE);
  EXPECT_FALSE(frame_->CommandState(kCount).enabled);
}

TEST_F(MainFrame, NotesChangedTariffsAndPicturesHoweverTheirDialogsAreClosed) {
  root_.Write(L"C:\\plant\\Cfg\\Day.XDCT", "<main><name>Day</name><hourTypes></hourTypes></main>");
  Start(false, ConfigurationEditors());
  const auto leave = [](ui::User& user) { user.Press(VK_ESCAPE); };
  ui::Script script;
  script.On<CDialog>(leave)
      .On<CDialog>(leave)
      .On<CDialog>([](ui::User& user) {
        for (const int key : {'C', 'V'}) user.Press(key, MK_CONTROL);
        user.Press(VK_ESCAPE);
      })
      .On<CDialog>([](ui::User& user) { user.Click(5677), user.EditLabel(L"Hall"), user.Close(); });
  for (const int command : {31902, 31918, 31902, 31918}) {
    ui::User(*frame_).Choose(command);
    ui::PumpMessages();
  }
  EXPECT_EQ(DiaryCodes(),
            std::vector<int>({kCommunicationsStarted, kDiscriminatorsChanged, kImagesChanged}));
}

TEST_F(MainFrame, AsksForThePasswordOfTheEditMode) {
  QDWString stored = L"Secret";
  EncodePassword(stored);
  Configure("<Device><Driver>COM_GMBTCP</Driver><Id>1</Id><Name>Link</Name></Device>", 0,
            "<EditionPassword><Active>T</Active><Password>" + Narrow(stored) +
                "</Password></EditionPassword>");
  Start(true);
  ui::Script script;
  script.On<CPasswordDlg>([](ui::User& user) { user.Click(IDCANCEL); })
      .On<CPasswordDlg>([](ui::User& user) { user.Type(5068, L"Secret"), user.Click(IDOK); });
  Choose(ID_EDIT_MODE);
  EXPECT_TRUE(setup_.Runtime());
  Choose(ID_EDIT_MODE);
  EXPECT_FALSE(setup_.Runtime());
}

TEST_F(MainFrame, RemembersTheViewsThatWereSeen) {
  Start();
  EXPECT_FALSE(frame_->CommandState(ID_VIEW_BACK).enabled);
  EXPECT_TRUE(OpenScreen(L"Hall"));
  EXPECT_EQ(frame_->GetWindowText(), L"Hall - Meridane");
  TakeLog();

  ui::Script script;
  script.OnMessage(L"\"Attic\" does not exist.");
  EXPECT_FALSE(frame_->OpenView(kScreenView, L"Attic"));
  EXPECT_FALSE(OpenScreen(L"denied"));
  EXPECT_EQ(frame_->GetWindowText(), L"Hall - Meridane");
  EXPECT_EQ(TakeLog(), Log({"Hall save"}));
  Choose(ID_VIEW_REFRESH);
  EXPECT_TRUE(ui::WaitFor([] { return !log_.empty(); }));
  EXPECT_EQ(TakeLog(), Log({"Hall save", "Hall opens", "Hall stop"}));

  Choose(ID_VIEW_BACK);
  EXPECT_EQ(TakeLog(), Log({"Hall save", "status opens", "Hall stop"}));
  EXPECT_FALSE(frame_->CommandState(ID_VIEW_BACK).enabled);
  for (int i = 0; i < 20; ++i) OpenScreen(L"Hall");
  int back = 0;
  for (; frame_->CommandState(ID_VIEW_BACK).enabled; ++back) Choose(ID_VIEW_BACK);
  EXPECT_EQ(back, 14);

  // The next start in edit mode shows what was edited last, if it is still there.
  frame_->DestroyWindow();
  TakeLog();
  Start();
  EXPECT_EQ(TakeLog(), Log({"Hall opens"}));
  frame_->DestroyWindow();
  Start(true);
  EXPECT_EQ(TakeLog().back(), "status opens");
}

TEST_F(MainFrame, HandsEditingCommandsToItsView) {
  Start();
  EXPECT_FALSE(frame_->CommandState(ID_EDIT_COPY).enabled);
  OpenScreen(L"Hall");
  TakeLog();
  EXPECT_TRUE(frame_->CommandState(ID_EDIT_COPY).enabled);
  EXPECT_FALSE(frame_->CommandState(ID_EDIT_CUT).enabled);
  ui::User(*frame_).Press('Z', MK_CONTROL);
  EXPECT_TRUE(frame_->ChooseFromMenu(ID_EDIT_COPY));
  EXPECT_TRUE(frame_->ChooseFromMenu(ID_FILE_SAVE));
  EXPECT_TRUE(frame_->ChooseFromMenu(ID_DEVICE_OPTIONS));
  EXPECT_TRUE(ui::WaitFor([] { return log_.size() == 4; }));
  Choose(ID_EDIT_CUT);  // the view leaves it alone
  EXPECT_EQ(TakeLog(),
            Log({"Hall does 57643", "Hall does 57634", "Hall does 57603", "Hall does 31844"}));

  root_.Write(L"C:\\plant\\Cfg\\7.Cellar.XSCN", "<scadaLayout/>");
  ui::Script script;
  const auto type = [&](const wchar_t* name) {
    script.On<CDlgIntroduceIdentification>(
        [name](ui::User& user) { user.Type(5580, name), user.Click(IDOK); });
  };
  type(L"cellar");
  script.OnMessage(690);
  type(L"Attic");
  Choose(ID_FILE_SAVE_AS);
  EXPECT_EQ(TakeLog(), Log({"Hall save as Attic", "screens changed", "Hall save", "Attic opens",
                            "Hall stop"}));
}

TEST_F(MainFrame, ClosesAfterAQuestion) {
  Start(true);
  const HWND window = frame_->Handle();
  TakeLog();
  ui::Script script;
  script.OnMessage(L"Do you want to close Meridane?", IDNO).OnMessage(L"Do you", IDYES);
  frame_->OnClose();
  EXPECT_TRUE(devices_.Running());
  frame_->OnClose();
  EXPECT_FALSE(devices_.Running());
  EXPECT_FALSE(IsWindow(window));
  EXPECT_EQ(TakeLog(), Log({"status save", "status stop", "events stop", "screens stop"}));
  EXPECT_EQ(DiaryCodes(),
            std::vector<int>({kCommunicationsStarted, kCommunicationsStopped, kProgramClosed}));
}

TEST_F(MainFrame, StaysWhileItsViewHoldsChangesThatCannotBeSaved) {
  Start();
  OpenScreen(L"full");
  ui::Script script;
  script.OnMessage(L"Do you", IDYES);
  frame_->OnClose();
  EXPECT_TRUE(devices_.Running());

  TakeLog();
  Choose(ID_VIEW_REFRESH);
  EXPECT_TRUE(ui::WaitFor([] { return !log_.empty(); }));
  EXPECT_EQ(TakeLog(), Log({"full save"}));
  EXPECT_TRUE(frame_->CommandState(ID_FILE_SAVE_AS).enabled);
}

TEST_F(MainFrame, LivesOnAsAnIcon) {
  SimulatedLine other(kModbusTcp);  // has the port of our server
  ASSERT_TRUE(other.OpenTcp());
  Configure("<Device><Driver>COM_GMBTCP</Driver><Id>1</Id><Name>Link</Name></Device>",
            other.Port());
  Start(true);
  Choose(ID_TRAY_MINIMIZE);
  EXPECT_TRUE(tray_->shown);
  EXPECT_FALSE(frame_->IsWindowVisible());
  EXPECT_TRUE(ui::WaitFor([&] { return tray_->balloons == 1; }));
  other.Close();
  EXPECT_TRUE(ui::WaitFor([&] { return tray_->icons == 2; }));
  EXPECT_EQ(tray_->balloons, 1);
  const std::string port = std::to_string(other.Port());
  EXPECT_EQ(LoggedTexts(root_), "The web server waits for port " + port +
                                    ": Address already in use\nThe web server listens at port " +
                                    port + "\n");

  ui::Script script;
  script.OnMenu(ID_TRAY_EXIT).OnMessage(L"Do you", IDNO).OnMenu(ID_TRAY_RESTORE);
  tray_->on_right_click({5, 5});
  EXPECT_TRUE(tray_->shown);
  tray_->on_right_click({5, 5});
  EXPECT_FALSE(tray_->shown);
  EXPECT_TRUE(frame_->IsWindowVisible());
}

TEST_F(MainFrame, LiesWhereItWasLeft) {
  const RegistryKey settings = UserSettings();
  Start();
  EXPECT_TRUE(frame_->IsMaximized());
  frame_->DestroyWindow();
  EXPECT_EQ(settings.ReadDword(L"XLeft"), 0u);

  const struct {
    const wchar_t* name;
    DWORD value;
  } place[] = {{L"XLeft", 11}, {L"YTop", 12}, {L"XRight", 771}, {L"YBottom", 572}};
  for (const auto& [name, value] : place) settings.WriteDword(name, value);
  for (int times = 0; times < 2; ++times) {
    Start();
    EXPECT_FALSE(frame_->IsMaximized());
    EXPECT_EQ(frame_->GetWindowRect().left, 11);
    EXPECT_EQ(frame_->GetClientRect().Height(), 560);
    frame_->DestroyWindow();
  }
}

TEST_F(MainFrame, StartsProgramsInRunModeOnly) {
  const wchar_t* const told = L"C:\\plant\\bin\\told.txt";
  root_.Write(L"C:\\plant\\bin\\tell", "#!/bin/sh\necho $1 > " + NativePath(told) + "\n");
  chmod(NativePath(L"C:\\plant\\bin\\tell").c_str(), 0755);
  const auto ask = [&](const wchar_t* program) {
    ::PostMessage(frame_->Handle(), WM_EXECUTE_PROGRAM,
                  std::make_shared<ProgramToRun>(ProgramToRun{program, L"fire"}));
    ui::PumpMessages();
  };
  Start();
  ask(L"no program");  // says nothing in edit mode
  Choose(ID_RUN_MODE);
  ask(L"tell");
  EXPECT_TRUE(ui::WaitFor([&] { return _waccess(told, 0) == 0 && root_.Read(told) == "fire\n"; }));
  ui::Script script;
  for (const DWORD hour : {1, 2}) {
    SetTickCountForTest(hour * 3600000);
    script.OnMessage(L"\"no program fire\"");
    // The second request arrives while the first one's message is open, the third behind it.
    ::PostMessage(frame_->Handle(), WM_EXECUTE_PROGRAM,
                  std::make_shared<ProgramToRun>(ProgramToRun{L"no program", L"fire"}));
    ask(L"no program");
    ask(L"no program");
  }
}

}  // namespace
