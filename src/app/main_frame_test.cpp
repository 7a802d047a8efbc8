#include "app/main_frame.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "app/configuration.h"
#include "app/web_server.h"
#include "core/main_cfg.h"
#include "core/ui/identification_dialog.h"
#include "core/ui/password_dialog.h"
#include "platform/system/registry.h"
#include "platform/system/threads.h"
#include "platform/ui/application.h"
#include "platform/ui/testing/script.h"
#include "remote/tcp_socket.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "systemevents/system_event_file.h"
#include "systemevents/system_events_server.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "tools/stored_password.h"
#include "tools/string_table.h"
#include "user/security_manager.h"

namespace {

using Log = std::vector<std::string>;

// What views and services are told, in order.
Log log_;
Log TakeLog() { return std::exchange(log_, {}); }
std::string Narrow(const QDWString& text) { return WideToUtf8(text.View()); }

// A view that writes down what it is told. "denied" cannot be opened.
class TestView : public CDialog {
 public:
  static constexpr ui::Template kTemplate{{200, 100}, ui::kChildPage};
  explicit TestView(const QDWString& name) : CDialog(kTemplate), name_(Narrow(name)) {
    Tell(WM_STOP_VIEW_UPDATES, "stop");
    Tell(WM_SAVE_CFG, "save");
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
    with_text(WM_SAVE_AS_TEMPLATE, "save as");
    OnMessage(WM_GET_EDIT_MENU_STATE, [](WPARAM state, LPARAM) {
      reinterpret_cast<EditMenuState*>(state)->copy = true;
      return 0;
    });
    for (const int id : {ID_EDIT_COPY, ID_FILE_SAVE, ID_DEVICE_OPTIONS}) {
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
  void Tell(UINT message, const char* deed) {
    OnMessage(message, [this, deed](WPARAM, LPARAM) {
      if (deed) log_.push_back(name_ + " " + deed);
      return 1;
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
    {[] { log_.push_back("events start"); }, [] { log_.push_back("events stop"); },
     [] { log_.push_back("events check"); }},
    {[] { log_.push_back("screens start"); }, [] { log_.push_back("screens stop"); },
     [] {
       if (_waccess(L"C:\\plant\\Cfg\\1.bad.XSCN", 0) != 0) return;
       QDDebugInfo::Get().AddWarning(QDDebugInfo::kScreen + 7, L"bad", L"c5", L"");
     }},
};

class TestTray : public CTrayIcon {
 public:
  bool IsAvailable() const override { return true; }
  bool Show(const CBitmap&, const wchar_t*) override { return shown = true; }
  void SetIcon(const CBitmap&) override {}
  void Hide() override { shown = false; }
  void ShowBalloon(const wchar_t*, const wchar_t*, bool, int) override { ++balloons; }
  bool shown = false;
  int balloons = 0;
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
    StopHttpServer();
    devices_.Stop();
    QDSecurityManager::Get().SetEnabled(false);
  }

  void Configure(const std::string& devices, const std::string& preferences = "") {
    root_.Write(L"C:\\plant\\Cfg\\default.xcfg",
                "<main><Information><Version>2.7.2a</Version></Information><CommSystem>" + devices +
                    "</CommSystem><Preferences><SaveSystemEvents>T</SaveSystemEvents>" +
                    "<HTTP><Port>0</Port></HTTP>" + preferences + "</Preferences></main>");
  }

  // As the program starts.
  void Start(bool run_mode = false) {
    setup_.SetRuntime(run_mode);
    ASSERT_TRUE(LoadConfiguration());
    auto tray = std::make_unique<TestTray>();
    tray_ = tray.get();
    frame_ = std::make_unique<CMainFrame>(MainFrameParts{kViews, kServices, std::move(tray)});
    ui::SetMainWindow(frame_.get());
    ASSERT_TRUE(frame_->Create(L"Meridane", {}));
    frame_->Show();
    frame_->StartCommSystem();
    frame_->OpenStartView();
  }
  void Choose(int command) {
    frame_->SendMessage(WM_COMMAND, command);
    ui::PumpMessages();
  }

  // The codes of the diary of this month.
  std::vector<int> Diary() const {
    QDWString path;
    QDSystemEventsServer::systemEventFileName(path, QDDateTime::UTC());
    QDSystemEventFile file;
    std::vector<int> codes;
    if (!file.Open(path, true)) return codes;
    for (int i = 0; file.GoRecord(i); ++i) codes.push_back(file.EventCode());
    return codes;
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
            Log({"status save", "events check", "status stop", "status stop", "status save",
                 "events stop", "screens stop", "events start", "screens start", "status opens"}));
  EXPECT_FALSE(frame_->CommandState(ID_VIEW_TOOLBAR).enabled);
  EXPECT_TRUE(frame_->CommandState(ID_RUN_MODE).checked);

  Choose(ID_RUN_MODE);  // is chosen already
  EXPECT_EQ(TakeLog(), Log());
  Choose(ID_EDIT_MODE);
  EXPECT_FALSE(setup_.Runtime());
  EXPECT_TRUE(frame_->CommandState(ID_VIEW_TOOLBAR).checked);
  EXPECT_EQ(Diary(), std::vector<int>({kRunModeEntered, kEditModeEntered}));
}

}  // namespace
