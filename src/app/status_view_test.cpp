#include "app/status_view.h"

#include <gtest/gtest.h>

#include "app/configuration.h"
#include "app/frame_testing.h"
#include "app/main_frame.h"
#include "app/web_server.h"
#include "core/driver_services.h"
#include "core/main_cfg.h"
#include "driversupport/codes.h"
#include "driversupport/locked_driver.h"
#include "platform/system/threads.h"
#include "platform/ui/application.h"
#include "platform/ui/testing/script.h"
#include "plugins/plugins.h"
#include "remote/http_testing.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"
#include "testing/simulated_line.h"
#include "testing/temporary_root.h"
#include "toolsmfc/layout.h"
#include "user/internal_requests.h"
#include "user/security_manager.h"
#include "usrsupport/options_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

constexpr int kTree = 10235;
constexpr int kText = 10236;
constexpr int kPicture = 10237;

// The program's main window with two simulated instruments on a line.
class StatusView : public testing::Test {
 protected:
  StatusView() {
    QDLayout::SetupMetrics();
    line_.Add(boiler_);
    line_.Add(pump_);
    EXPECT_TRUE(line_.OpenTcp());
    const auto device = [](int id, const std::string& name, int station) {
      return "<ChildDevice><Driver>GMODBUS</Driver><Id>" + std::to_string(id) + "</Id><Name>" +
             name + "</Name><StNum>" + std::to_string(station) +
             "</StNum><variables><variable><id>T</id><name>T</name><sampleMode>average</sampleMode>"
             "<type>NUMERIC</type><initAddress>0</initAddress><registers>1</registers>"
             "<wr>READ</wr></variable></variables></ChildDevice>";
    };
    root_.Write(L"C:\\plant\\Cfg\\default.xcfg",
                "<main><Information><Version>2.7.2a</Version></Information><CommSystem><Device>"
                "<Driver>COM_GMBTCP</Driver><Id>1</Id><Name>Boiler house</Name>"
                "<Address>127.0.0.1</Address><Socket>" +
                    std::to_string(line_.Port()) + "</Socket><ChildDevices>" +
                    device(2, "pump", 2) + device(3, "Boiler A&amp;B &lt;1&gt;", 1) +
                    "</ChildDevices></Device></CommSystem>"
                    "<Preferences><HTTP><Port>0</Port></HTTP></Preferences></main>");
    setup_.SetProgramName(L"Meridane");
  }
  ~StatusView() override {
    frame_.reset();
    StopHttpServer();
    devices_.Stop();
    EXPECT_TRUE(WaitForThreads(10000));
  }

  void Start(bool run_mode = true) {
    setup_.SetRuntime(run_mode);
    ASSERT_TRUE(LoadConfiguration());
    frame_ = std::make_unique<CMainFrame>();
    ASSERT_TRUE(OpenFrame(*frame_));
    ASSERT_TRUE(ui::WaitFor([&] { return Tree().GetRootItem(); }));
  }

  static int Status(const wchar_t* device) {
    const LockedDriver driver(device);
    return driver ? driver->Status() : 0;
  }

  CWnd& View() { return *frame_->GetView(); }
  CTreeCtrl& Tree() { return View().Item<CTreeCtrl>(kTree); }
  // The first node of that label.
  HTREEITEM Node(const wchar_t* label, HTREEITEM below = nullptr) {
    for (HTREEITEM item = Tree().GetChildItem(below); item;
         item = Tree().GetNextSiblingItem(item)) {
      if (Tree().GetItemText(item) == label) return item;
      if (HTREEITEM found = Node(label, item)) return found;
    }
    return nullptr;
  }

  TemporaryRoot root_;
  SimulatedModbusUnit boiler_{1}, pump_{2};
  SimulatedLine line_{kModbusTcp};
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDSystemEventsServer diary_;
  QDCommSystem devices_;
  std::unique_ptr<CMainFrame> frame_;
};

TEST_F(StatusView, ShowsADeviceLostAndBack) {
  Start();
  const HTREEITEM pump = Node(L"pump");
  Tree().SelectItem(pump);
  EXPECT_TRUE(Tree().HasFocus());
  EXPECT_NE(View().GetDlgItemText(kText).View().find(L"pump"), std::wstring::npos);
  EXPECT_TRUE(View().GetDlgItem(kPicture)->IsWindowVisible());

  const HTREEITEM boiler = Node(L"Boiler A&B <1>");
  const auto is_lost = [&] { return Tree().GetItemImage(pump) != Tree().GetItemImage(boiler); };
  for (const bool lost : {false, true, false}) {
    pump_.Misbehave(lost ? SimulatedUnit::kException : SimulatedUnit::kHealthy);
    ASSERT_TRUE(ui::WaitFor([&] { return (Status(L"pump") != kStatusCommunicating) == lost; }));
    EXPECT_TRUE(ui::WaitFor([&] { return is_lost() == lost; }));
  }
  EXPECT_EQ(Tree().GetSelectedItem(), pump);
  EXPECT_TRUE(Tree().HasFocus());
}

// What a plug-in offers for its devices: a page of options, and the same as a dialog.
class Options : public CDialog {
 public:
  static constexpr ui::Control kControls[] = {{100, ui::kPushButton, L"Units"}};
  static constexpr ui::Template kTemplate{{100, 50}, ui::kFixedFrame, kControls};
  explicit Options(CWnd* parent) : CDialog(kTemplate, parent) { ++alive, ++made; }
  ~Options() override { --alive; }

  static bool Show(CWnd* parent, QDDriver*) { return Options(parent).DoModal() == IDOK; }
  static CDialog* MakePage(CWnd* parent, QDDriver*) {
    auto page = std::make_unique<Options>(parent);
    page->SetFrame(ui::kChildPage);
    page->Create(parent);
    return page.release();
  }
  static inline int alive = 0;
  static inline int made = 0;
};

TEST_F(StatusView, OffersWhatADeviceHasOnceItHasToldIt) {
  const QDDriverServices::TestEntries only_mine;
  pump_.Misbehave(SimulatedUnit::kException);
  Start(false);
  {
    const LockedDriver pump(L"pump");
    QDDriverServices::Add(pump->GetRuntimeClass(), &Options::Show, nullptr, nullptr);
    QDDriverServices::AddCreateChildOptionsDlg(pump->GetRuntimeClass(), &Options::MakePage);
  }
  Tree().SelectItem(Node(L"pump"));
  const int before = Options::made;
  EXPECT_EQ(Options::alive, 1);
  pump_.Misbehave(SimulatedUnit::kHealthy);
  EXPECT_TRUE(ui::WaitFor([&] { return Options::made == before + 1; }));
  EXPECT_EQ(Options::alive, 1);
  EXPECT_TRUE(Tree().HasFocus());
  frame_.reset();
  StopHttpServer();  // which asks the entries too
}

TEST_F(StatusView, OffersTheOptionsOfADeviceInEditMode) {
  const QDDriverServices::TestEntries only_mine;
  Start(false);
  {
    const LockedDriver pump(L"pump");
    QDDriverServices::Add(pump->GetRuntimeClass(), &Options::Show, nullptr, nullptr);
    QDDriverServices::AddCreateChildOptionsDlg(pump->GetRuntimeClass(), &Options::MakePage);
  }
  EXPECT_FALSE(frame_->CommandState(ID_DEVICE_OPTIONS).enabled) << "of a connection";
  Tree().SelectItem(Node(L"pump"));
  EXPECT_EQ(Options::alive, 1);
  EXPECT_TRUE(Tree().HasFocus());
  ui::Script script;
  bool is_closed = false;
  script.On<Options>([&](ui::User& user) { user.Close(), is_closed = true; });
  EXPECT_TRUE(frame_->ChooseFromMenu(ID_DEVICE_OPTIONS));
  EXPECT_TRUE(ui::WaitFor([&] { return is_closed; }));
  Tree().SelectItem(Tree().GetRootItem());
  EXPECT_EQ(Options::alive, 0);
  frame_.reset();
  StopHttpServer();  // which asks the entries too
}

TEST_F(StatusView, ShowsViewersAtOnceWhatWasChangedInAPluginsOptions) {
  std::string file = root_.Read(L"C:\\plant\\Cfg\\default.xcfg");
  root_.Write(L"C:\\plant\\Cfg\\default.xcfg", file.replace(file.find("GMODBUS"), 7, "Tamrik"));
  pump_.Set32(SimulatedModbusUnit::kInputRegisters, 10000, 326'000'000);
  pump_.Set(SimulatedModbusUnit::kCoils, 10048, 1);
  InitializePlugins();
  Start(false);
  ASSERT_TRUE(ui::WaitFor([] { return Status(L"pump") == kStatusCommunicating; }));
  Tree().SelectItem(Node(L"pump"));

  ui::Script script;
  bool is_closed = false;
  script.On<QDDlgOptions>([](ui::User& user) { user.Click(QDDlgOptions::kUnits); })
      .On<UnitsDialog>([](ui::User& user, UnitsDialog& dialog) {
        user.Click(dialog.UnitButton(L"V", 0));
        user.Click(IDOK);
      })
      .On<QDDlgOptions>([&](ui::User& user) { user.Close(), is_closed = true; });
  EXPECT_TRUE(frame_->ChooseFromMenu(ID_DEVICE_OPTIONS));
  EXPECT_TRUE(ui::WaitFor([&] { return is_closed; }));
  EXPECT_TRUE(configuration_.Dirty());

  QDString screen;
  EXPECT_TRUE(HttpGet(QDSecurityManager::kSystem, L"",
                      "/services/devices/varsViewer.xml?id=pump?cxDpi=96?cyDpi=96?fontHeight=13",
                      screen));
  EXPECT_GE(screen.Find("<textStr>kV</textStr>"), 0);
}

TEST_F(StatusView, OpensWhatWasOpenInTheLastView) {
  const wchar_t file[] = L"C:\\plant\\Cfg\\default.xcfg";
  std::string lines;  // too many to show all that they have
  for (int id = 10; id < 40; ++id) {
    lines += "<Device><Driver>COM_GMBTCP</Driver><Id>" + std::to_string(id) + "</Id><Name>Line " +
             std::to_string(id) + "</Name></Device>";
  }
  std::string configuration = root_.Read(file);
  root_.Write(file, configuration.insert(configuration.find("</CommSystem>"), lines));
  Start();
  const auto line = [this] { return Node(L"Boiler house"); };
  ASSERT_TRUE(line());
  Tree().SelectItem(Node(L"Line 10"));
  for (const bool open : {true, false}) {
    Tree().Expand(line(), open);
    frame_->OpenStartView();
    ASSERT_TRUE(ui::WaitFor([&] { return line(); }));
    EXPECT_EQ(Tree().IsExpanded(line()), open);
  }
}

TEST_F(StatusView, ArrangesTheDevicesAsTheUserLikes) {
  Start();
  EXPECT_TRUE(Tree().IsExpanded(Tree().GetRootItem())) << "a small plant shows whole";
  Tree().SelectItem(Node(L"pump"));
  Tree().Expand(Tree().GetRootItem(), false);
  enum { kExpandAll = 5003, kByType = 5011 };
  ui::Script script;
  script.OnMenu(kExpandAll).OnMenu(kByType);
  Tree().OnContextMenu({});
  EXPECT_TRUE(Tree().IsExpanded(Tree().GetRootItem()));
  Tree().OnContextMenu({});
  const auto is_by_type = [&] { return Tree().GetNextSiblingItem(Tree().GetRootItem()); };
  EXPECT_TRUE(ui::WaitFor(is_by_type));
  EXPECT_EQ(Tree().GetItemText(Tree().GetSelectedItem()), L"pump");

  View().SendMessage(WM_COMMAND, ID_VIEW_REFRESH);  // as the options of a device do
  ui::PumpMessages();
  EXPECT_TRUE(ui::WaitFor([&] { return Tree().GetRootItem(); }));
  EXPECT_TRUE(is_by_type()) << "a new view goes on where the last one was";
  EXPECT_EQ(Tree().GetItemText(Tree().GetSelectedItem()), L"pump");
}

std::atomic<bool> is_silent = false;
std::atomic<int> asked = 0;
bool Ponder(QDTcpSocket&, QDHttpRequest&) {
  ++asked;
  is_silent.wait(true);
  return false;
}

TEST_F(StatusView, WaitsForNoServer) {
  is_silent = true;
  const TestServer server(1, &Ponder);
  setup_.SetHttpServerPort(server.server.Port());
  CFrameWnd window;
  window.Create(L"Plant", {0, 0, 800, 500});
  window.ShowWindow();
  const std::unique_ptr<CWnd> view = QDViewStatus::Open(window, {});
  window.SetView(view.get());
  EXPECT_TRUE(ui::WaitFor([] { return asked > 0; }));
  ui::Script script;
  script.OnMenu(0);
  view->Item<CTreeCtrl>(kTree).OnContextMenu({});
  EXPECT_EQ(view->SendMessage(WM_STOP_VIEW_UPDATES), 1);
  view->DestroyWindow();
  is_silent = false;
  is_silent.notify_all();
}

TEST_F(StatusView, TellsWhyTheServerDoesNotAnswer) {
  asked = 0;
  const wchar_t file[] = L"C:\\plant\\Cfg\\default.xcfg";
  std::optional<TestServer> other(std::in_place, 1, &Ponder);
  std::string configuration = root_.Read(file);
  const std::string port = std::to_string(other->server.Port());
  root_.Write(file, configuration.replace(configuration.find("<Port>0") + 6, 1, port));
  setup_.SetRuntime(true);
  ASSERT_TRUE(LoadConfiguration());
  frame_ = std::make_unique<CMainFrame>();
  ASSERT_TRUE(OpenFrame(*frame_));
  constexpr int kNotice = 10239;
  ASSERT_TRUE(ui::WaitFor([&] { return View().GetDlgItem(kNotice)->IsWindowVisible(); }));
  EXPECT_EQ(asked, 0);
  other.reset();
  EXPECT_TRUE(ui::WaitFor([&] { return Tree().GetRootItem(); }));
  EXPECT_FALSE(View().GetDlgItem(kNotice)->IsWindowVisible());
}

}  // namespace
