#include "app/configuration.h"
#include "app/frame_testing.h"
#include "app/main_frame.h"
#include "core/main_cfg.h"
#include "core/ui/identification_dialog.h"
#include "platform/ui/application.h"
#include "platform/ui/menu.h"
#include "platform/ui/testing/script.h"
#include "reports/report_testing.h"
#include "reports/text_elements.h"
#include "reports/ui/editor_dialog.h"
#include "reports/ui/style_dialogs.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"

namespace {

enum {
  kFirstReport = 8500,
  kNewReport = 9503,
  kRename,
  kDelete,
  kReports = 31908,
  kStyles = 31887
};
using Names = std::vector<QDWString>;

// Lets a test open the menu of the reports, and press the other button on an item.
class Frame : public CMainFrame {
 public:
  using CMainFrame::OnMenuRButtonUp;
  void OnInitMenuPopup(CMenu& menu) override {
    CMainFrame::OnInitMenuPopup(menu);
    opened = menu;
  }
  CMenu opened;
};

class ReportDocuments : public testing::Test {
 protected:
  ReportDocuments() {
    setup_.SetProgramName(L"Meridane");
    root_.Write(L"C:\\plant\\Cfg\\default.xcfg",
                "<main><Information><Version>2.7.2a</Version></Information><CommSystem><Device>"
                "<Driver>COM_GMBTCP</Driver><Id>1</Id><Name>Link</Name><Address>127.0.0.1</Address>"
                "<Socket>1</Socket></Device></CommSystem><Preferences><HTTP><Port>0</Port></HTTP>"
                "</Preferences></main>");
    EXPECT_TRUE(LoadConfiguration());
    for (const char* name : {"beta", "Alpha"}) WriteReport(root_, name, ElementXml("label", "e"));
    frame_->Create(L"Meridane", {});
    frame_->Show();
    frame_->OpenStartView();
  }
  ~ReportDocuments() override {
    frame_.reset();
    StopBehindTheFrame(devices_);
  }

  // From the tool bar's menu; 0 only opens it.
  void Choose(int command, const std::function<void(ui::Script&)>& then = {}) {
    ui::Script script;
    script.OnMenu(command);
    if (then) then(script);
    frame_->SendMessage(WM_COMMAND, menu_button_);
  }
  // From the small menu of the first report, which stands behind "New" and a separator.
  void ChooseOfFirst(int command, const std::function<void(ui::Script&)>& then) {
    Choose(0);
    CMenu reports = frame_->opened;
    ui::Script script;
    then(script.OnMenu(command));
    frame_->OnMenuRButtonUp(reports, 2);
  }
  static ui::Script& Name(ui::Script& script, const wchar_t* name) {
    return script.On<CDlgIntroduceIdentification>(
        [name](ui::User& user) { user.Type(5580, name), user.Click(IDOK); });
  }
  QDEditControlWnd& Editor() const { return dynamic_cast<CDlgEditor&>(*frame_->GetView()).Frame(); }
  void DeleteElement() const {
    Editor().Canvas().ControlSelectAll();
    Editor().Canvas().ControlDelete();
    ui::PumpMessages();
  }

  int menu_button_ = kReports;
  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  QDMainCfg configuration_;
  QDSystemEventsServer diary_;
  QDCommSystem devices_;
  std::unique_ptr<Frame> frame_ = std::make_unique<Frame>();
};

constexpr wchar_t kSaveBeta[] = L"Do you want to save the changes to \"beta\"?";

TEST_F(ReportDocuments, AreMadeAndListedWithTheActiveOneFirst) {
  Choose(kFirstReport + 1);
  EXPECT_STREQ(Editor().Name(), L"beta");
  DeleteElement();
  Choose(kFirstReport, [](ui::Script& script) { script.OnMessage(kSaveBeta, IDYES); });
  EXPECT_STREQ(frame_->GetWindowText().Left(7), L"beta - ");
  EXPECT_TRUE(Editor().Canvas().Page().elements.empty());

  Choose(kNewReport,
         [](ui::Script& script) { Name(Name(script, L"alpha").OnMessage(32388), L"Gamma"); });
  EXPECT_STREQ(Editor().Name(), L"Gamma");
  EXPECT_FALSE(Editor().IsModified());
  EXPECT_EQ(Editor().Canvas().Properties().height, 297);
  Choose(kFirstReport + 1);
  EXPECT_STREQ(Editor().Name(), L"Alpha");
}

TEST_F(ReportDocuments, AreRenamedAndDeletedWhileTheyAreOpen) {
  Choose(kFirstReport + 1);
  Choose(kFirstReport + 1);
  QDDebugInfo& warnings = QDDebugInfo::Get();
  for (const wchar_t* name : {L"Alpha", L"beta"}) {
    warnings.AddWarning(QDDebugInfo::kReport | 1, name, L"e", {});
  }
  ChooseOfFirst(kRename, [](ui::Script& script) { Name(script, L"Omega"); });
  EXPECT_STREQ(frame_->GetWindowText().Left(8), L"Omega - ");
  EXPECT_STREQ(warnings.Name(0), L"Omega");
  DeleteElement();
  ASSERT_TRUE(Editor().SaveReport());
  EXPECT_EQ(DocumentTitles(L".XRPT"), Names({L"7.beta", L"7.Omega"}));

  Editor().SetModified(true);
  ChooseOfFirst(kDelete, [](ui::Script& script) {
    script.OnMessage(L"Do you want to delete the report \"", IDYES);
  });
  EXPECT_EQ(DocumentNames(L".XRPT"), Names{L"beta"});
  EXPECT_STREQ(Editor().Name(), L"beta");
  ASSERT_EQ(warnings.Size(), 1);
  EXPECT_STREQ(warnings.Name(0), L"beta");
}

// What is still on the screen after a "No" can still be saved.
TEST_F(ReportDocuments, AskEachTimeTheyAreLeftAndOnlyOnce) {
  Choose(kFirstReport + 1);
  DeleteElement();
  configuration_.SetFileName(L"C:\\plant\\Cfg");  // a folder: the mode cannot change
  configuration_.SetDirty(true);
  {
    ui::Script script;
    script.OnMessage(kSaveBeta, IDNO).OnMessage(60202);
    frame_->SendMessage(WM_COMMAND, ID_RUN_MODE);
  }
  EXPECT_TRUE(Editor().IsModified());
  configuration_.SetDirty(false);
  Choose(kFirstReport + 1, [](ui::Script& script) { script.OnMessage(kSaveBeta, IDNO); });
  EXPECT_STREQ(Editor().Name(), L"Alpha");
  Choose(kFirstReport + 1);
  EXPECT_EQ(Editor().Canvas().Page().elements.size(), 1u);
}

using ScreenDocuments = ReportDocuments;

TEST_F(ScreenDocuments, AreMadeRenamedAndDeletedWithTheStartScreenInStep) {
  enum { kNewScreen = 9500, kRenameScreen, kDeleteScreen, kScreens = 31882 };
  menu_button_ = kScreens;
  Choose(kNewScreen, [](ui::Script& script) { Name(script, L"Hall"); });
  EXPECT_STREQ(Editor().Name(), L"Hall");
  EXPECT_FALSE(Editor().IsModified());
  EXPECT_GT(Editor().Canvas().Properties().width, Editor().Canvas().Properties().height);

  constexpr wchar_t kStart[] = L"Preferences/StartScreen";
  configuration_.Root()->SetValue(kStart, L"Hall");
  ChooseOfFirst(kRenameScreen, [](ui::Script& script) { Name(script, L"Yard"); });
  EXPECT_EQ(DocumentNames(L".XSCN"), Names{L"Yard"});
  EXPECT_STREQ(configuration_.Value(kStart), L"Yard");

  ASSERT_TRUE(Editor().SaveReport());
  ChooseOfFirst(kDeleteScreen, [](ui::Script& script) {
    script.OnMessage(L"Do you want to delete the screen \"", IDYES);
  });
  EXPECT_EQ(DocumentNames(L".XSCN"), Names{});
  EXPECT_STREQ(configuration_.Value(kStart), L"");
}

// The open report follows a style up to its end, as those on the disk do.
TEST_F(ReportDocuments, KeepTheLastFontOfAStyle) {
  using List = CDlgAddRemoveStyle;
  WriteTitleStyle(root_);
  WriteReport(root_, "beta", ElementXml("label", "e", "<style>5</style>"));
  Choose(kFirstReport + 1);
  ui::Script script;
  script.On<List>([](ui::User& user) { user.Click(List::kModify); })
      .On<CDlgNewModifyStyle>([](ui::User& user) {
        user.Type(FontControls::kSize, L"30");
        user.Click(IDOK);
      })
      .On<List>([](ui::User& user) { user.Click(List::kDelete); })
      .OnMessage(61904, IDYES)
      .On<List>([](ui::User& user) { user.Click(IDOK); });
  frame_->SendMessage(WM_COMMAND, kStyles);
  const auto& label = dynamic_cast<QDCardLabel&>(*Editor().Canvas().GetControlById(L"e"));
  EXPECT_EQ(label.font.size, 30);
  EXPECT_STREQ(label.style.id, L"");
}

TEST_F(ReportDocuments, HaveTheirStylesInTheMenu) {
  ui::Script script;
  script.On<CDlgAddRemoveStyle>([](ui::User& user) { user.Click(IDOK); });
  frame_->SendMessage(WM_COMMAND, kStyles);
}

}  // namespace
