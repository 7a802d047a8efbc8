#include <filesystem>

#include "imagelibrary/image_library_dialog.h"
#include "imagesupport/image.h"
#include "imagesupport/image_text.h"
#include "platform/ui/clipboard.h"
#include "reports/ui/conditioned_page.h"
#include "reports/ui/editor_testing.h"
#include "reports/ui/formula_dialogs.h"
#include "reports/ui/graph_page.h"
#include "reports/ui/image_pages.h"
#include "reports/ui/page_setup_dialog.h"
#include "reports/ui/report_name_dialog.h"
#include "reports/ui/text_pages.h"
#include "systemevents/diary_testing.h"

namespace {

using ui::User;
using Names = std::vector<QDWString>;

enum { kLabel = 32496, kPicture, kDate, kFormula, kConditioned = 32489, kGraph = 34119 };
enum { kAddPage = 32513, kDeletePage, kNextPage, kPreviousPage, kLandscape = 32524 };
constexpr int kFormulas = 32523;
constexpr wchar_t kBill[] = L"C:\\Cfg\\7.Bill.XRPT";
constexpr int kLibraryPictures = 5659;

class Editor : public EditorTest {
 protected:
  void OpenBill(const std::string& elements, const std::string& after_page = "") {
    WriteReport(root_, "Bill", elements, after_page);
    Open(L"Bill");
  }
  void Add(int tool, double x, double y) {
    Do(tool);
    Click(x, y);
  }
  static int Saves() { return CountInDiary(kReportSaved); }
  static Names Files() { return DocumentTitles(L".XRPT"); }
};

TEST_F(Editor, MakesAReportOfEveryKindAndSavesItTheSameAgain) {
  CxImage logo(40, 20, RGB(0, 0, 255));
  SHPathPrepareForWriteW(setup_.ImagesPath());
  ASSERT_TRUE(Image2XMLFile(L"logo", &logo));
  OpenBill("");
  Add(kLabel, 10, 10);
  Page().Type(TextPropertyPage::kValue, L"Tenant & co");
  Add(kDate, 10, 30);
  Page().Pick(TextPropertyPage::kField, 2);
  Add(kFormula, 10, 50);
  Page().Type(TextPropertyPage::kValue, L"1/4");
  EXPECT_STREQ(Page().Text(TextPropertyPage::kValueLabel), L"Formula (0.25)");
  Do(kAddPage);
  Do(kLandscape);
  Add(kConditioned, 10, 50);
  Page().Type(QDCardConditionedProperties::kCondition, L"2>1");
  Page().Click(QDCardConditionedProperties::kAdd);
  Add(kGraph, 100, 50);
  Add(kPicture, 10, 10);
  {
    ui::Script script;
    script.On<CDlgManagerImage>([](User& user) { user.DoubleClick(kLibraryPictures, 0); });
    Page().Click(QDCardImageProperties::kSearch);
  }
  const GUID before = setup_.ReportId();
  Do(ID_FILE_SAVE);
  EXPECT_FALSE(IsModified());
  EXPECT_EQ(Saves(), 1);
  EXPECT_NE(setup_.ReportId(), before);

  const std::string first = root_.Read(kBill);
  for (const char* part : {"Tenant &amp; co", "<field>BEGIN_DATE<", "<value>1/4<", "<width>297.00<",
                           "2&gt;1</condition><label>", "<reportGraph>", "<imageId>logo<"}) {
    EXPECT_NE(first.find(part), first.npos) << part;
  }
  Open(L"Bill");
  Do(kNextPage);
  const POINT middle = At(25, 25);
  EXPECT_GT(GetBValue(Canvas().Grab().Pixel(middle.x, middle.y)), 240);
  EXPECT_LT(GetRValue(Canvas().Grab().Pixel(middle.x, middle.y)), 20);
  EXPECT_EQ(Canvas().Grab().Pixel(middle.x, At(0, 12).y),
            RGB(255, 255, 255));  // it keeps its ratio
  ASSERT_TRUE(Frame().SaveReport());
  EXPECT_EQ(root_.Read(kBill), first);
}

TEST_F(Editor, WritesNothingIntoWhatItOnlyShows) {
  const std::string font = "<font><name>Deja</name><style>BOLD</style><size>10.5</size></font>";
  OpenBill(ElementXml("label", "a", font) + ElementXml("date", "b", font + "<value>never</value>") +
           FormulaXml("c", "1+", (font + "<integers>15</integers>").c_str()) +
           ElementXml("conditioned", "d",
                      CaseXml("1", ElementXml("label", "e", font)) + CaseXml("2", "")) +
           ElementXml("staticImage", "f", "<image><imageId>gone</imageId></image>") +
           ElementXml("reportGraph", "g", font + "<period>7</period>"));
  ASSERT_TRUE(Frame().SaveReport());
  const std::string before = root_.Read(kBill);
  for (const wchar_t* id : {L"a", L"b", L"c", L"d", L"f", L"g", L""}) {
    Canvas().Select({id});
    if (*id == L'd') Page().Pick(QDCardConditionedProperties::kList, 1);
    EXPECT_FALSE(IsModified()) << id;
  }
  EXPECT_FALSE(Canvas().IsActionUndoEnabled());
  ASSERT_TRUE(Frame().SaveReport());
  EXPECT_EQ(root_.Read(kBill), before);
}

TEST_F(Editor, MovesSizesAndSelectsWithMouseAndKeys) {
  OpenBill("<xgrid>5</xgrid><ygrid>5</ygrid>" + ElementXml("label", "a") +
           ElementXml("label", "b", "", 100, 100));
  Drag(At(20, 15), At(41, 34));
  EXPECT_EQ(Get(L"a").box, (PageBox{30, 30, 30, 10}));
  Drag(At(60, 40), At(81, 54));
  EXPECT_EQ(Get(L"a").box, (PageBox{30, 30, 50, 25}));
  Click(110, 105, MK_CONTROL);
  User keys(Canvas());
  keys.Press(VK_LEFT);
  EXPECT_EQ(Get(L"a").box.x, 25);
  EXPECT_EQ(Get(L"b").box.x, 95);

  keys.MouseDown(0, At(110, 105));
  keys.MouseMove(0, At(150, 150));
  keys.Press(VK_ESCAPE);
  keys.MouseUp(0, At(150, 150));
  EXPECT_EQ(Get(L"b").box.x, 95);

  Drag(At(150, 150), At(120, 105));
  EXPECT_EQ(Canvas().Selection(), Names{L"b"});
  keys.Press('X', MK_CONTROL);
  EXPECT_FALSE(Canvas().GetControlById(L"b"));
  keys.Press('V', MK_CONTROL);
  EXPECT_EQ(Get().box, (PageBox{95, 100, 30, 10}));
  const unsigned char torn[] = "<controlsClipboard><label>";
  PutToClipboard(torn, sizeof torn);
  keys.Press('V', MK_CONTROL);
  for (int step = 0; step < 5; ++step) keys.Press('Z', MK_CONTROL);
  EXPECT_EQ(Get(L"a").box, (PageBox{10, 10, 30, 10}));
  EXPECT_FALSE(Canvas().IsActionUndoEnabled());
  EXPECT_TRUE(IsModified());
}

TEST_F(Editor, TurnsPagesZoomsAndFindsAnElementOnAnyPage) {
  OpenBill("", "<page/><page>" + ElementXml("date", "far") + "</page>");
  editor_->SendMessage(WM_SELECT_CONTROL_BY_ID, reinterpret_cast<WPARAM>(L"far"));
  EXPECT_EQ(Frame().CurrentPage(), 2);
  EXPECT_TRUE(dynamic_cast<QDCardDateProperties*>(&Page().Window()));
  EXPECT_FALSE(Frame().CommandState(kNextPage).enabled);
  Do(kPreviousPage);
  ui::Script script;
  script.OnMessage(34193, IDYES);
  Do(kDeletePage);
  EXPECT_EQ(Frame().CurrentPage(), 1);
  EXPECT_TRUE(Canvas().GetControlById(L"far"));

  ASSERT_TRUE(Canvas().Zoom() < -0.5 && Canvas().Zoom() > -1) << Canvas().Zoom();
  Do(ID_ZOOM_IN);
  EXPECT_EQ(Canvas().Zoom(), 1);
  Do(ID_ZOOM_OUT);
  Do(ID_ZOOM_OUT);
  EXPECT_EQ(Canvas().Zoom(), 0.5);
}

TEST_F(Editor, GivesTheKeyboardToThePageThatItShows) {
  OpenBill("", "<page/>");
  EXPECT_TRUE(Canvas().HasFocus());
  Do(kNextPage);
  EXPECT_TRUE(Canvas().HasFocus());
  ui::Script script;
  script.OnMessage(34193, IDYES);
  Do(kDeletePage);
  EXPECT_TRUE(ui::WaitFor([&] { return Canvas().HasFocus(); }));
}

TEST_F(Editor, KeepsItsChangesWhenTheyCannotBeWritten) {
  OpenBill("");
  Add(kLabel, 10, 10);
  const std::string folder = NativePath(L"C:\\Cfg");
  std::filesystem::rename(folder, folder + ".away");
  root_.Write(L"C:\\Cfg", "no folder");
  ui::Script script;
  script.OnMessage(L"Do you want to save the changes to \"Bill\"?", IDYES)
      .OnMessage(61702, IDCANCEL)
      .OnMessage(61702, IDCANCEL);
  ASSERT_TRUE(IsModified());
  EXPECT_EQ(editor_->SendMessage(WM_SAVE_CFG), kViewNotSaved);
  EXPECT_EQ(editor_->SendMessage(WM_SAVE_AS_TEMPLATE, reinterpret_cast<WPARAM>(L"Copy")),
            kViewNotSaved);
  EXPECT_TRUE(IsModified());
  EXPECT_EQ(Saves(), 0);

  std::filesystem::remove(folder);
  std::filesystem::rename(folder + ".away", folder);
  Do(ID_FILE_SAVE);
  EXPECT_NE(root_.Read(kBill).find("<label>"), std::string::npos);
  editor_->SendMessage(WM_SAVE_AS_TEMPLATE, reinterpret_cast<WPARAM>(L"Copy"));
  EXPECT_EQ(DocumentNames(L".XRPT"), Names({L"Bill", L"Copy"}));
}

TEST_F(Editor, SavesBesideWhatWasStoredWhenTheProgramEndsBeforeAnAnswer) {
  OpenBill("");
  const std::string stored = root_.Read(kBill);
  Add(kLabel, 10, 10);
  ASSERT_TRUE(IsModified());
  ui::Script script;
  script.On<CDialog>([](User&, CDialog& question) { question.EndDialog(IDCANCEL); });
  EXPECT_EQ(editor_->SendMessage(WM_SAVE_CFG), 0);
  EXPECT_NE(root_.Read(kBill).find("<label>"), std::string::npos);
  EXPECT_EQ(root_.Read(L"C:\\Cfg\\7.Bill.XRPT.1"), stored);
}

TEST_F(Editor, LeavesOneFileOfANameWhateverIdItHad) {
  constexpr int kNewId = 36;
  const struct {
    const char* head;
    int id_length;
  } cases[] = {{"<name>Bill</name>", kNewId},
               {"<id>7</id><name>Source</name>", 1},  // a renaming that was cut short
               {"<id>..\\out</id><name>Bill</name><dpiFont>0</dpiFont>", kNewId}};
  for (const auto& [head, id_length] : cases) {
    root_.Write(kBill, Format("<reportLayout>%s</reportLayout>", head));
    Open(L"Bill");
    ASSERT_TRUE(Frame().SaveReport());
    ASSERT_EQ(Files().size(), 1u) << head;
    EXPECT_EQ(Files()[0].Find(L".Bill"), id_length) << head;
    DeleteFileW(FindDocumentFile(L"Bill", L".XRPT"));
  }
}

TEST_F(Editor, NeverWritesOverADamagedReport) {
  root_.Write(kBill, "<reportLayout><pa");
  const auto type = [](const wchar_t* name) {
    return [name](User& user) { user.Type(CDlgInformesList::kName, name), user.Click(IDOK); };
  };
  ui::Script script;
  script.OnMessage(61903).On<CDlgInformesList>([](User& user) { user.Click(IDCANCEL); });
  script.On<CDlgInformesList>(type(L"bill")).OnMessage(32473);
  script.On<CDlgInformesList>(type(L"a b")).OnMessage(32474).On<CDlgInformesList>(type(L"Other"));
  Open(L"Bill");
  editor_->SendMessage(WM_RENAME_TEMPLATE, reinterpret_cast<WPARAM>(L"Bill"));
  Do(ID_FILE_SAVE);
  EXPECT_TRUE(IsModified());
  Do(ID_FILE_SAVE);
  EXPECT_EQ(DocumentNames(L".XRPT"), Names({L"Bill", L"Other"}));
  EXPECT_EQ(root_.Read(kBill), "<reportLayout><pa");
}

TEST_F(Editor, ChangesPaperAndGridButNeitherOrientationNorVisibility) {
  using Dialog = CDlgGlobalProperties;
  for (const wchar_t* step : {L"0.05", L"1.25", L"1.2.3", L"25", L"", L"-1"}) {
    EXPECT_FALSE(Dialog::CheckGridStep(step)) << step;
  }
  localeInformationWide.thousandSeparator = L".";
  localeInformationWide.decimalSeparator = L",";
  EXPECT_TRUE(Dialog::CheckGridStep(L"2,5"));
  SetupLocalize();
  OpenBill("<width>297</width><height>210</height><xgrid>2.65</xgrid><ygrid>-30.00</ygrid>");
  const QDGlobalProperties& page = Canvas().Properties();
  ui::Script script;
  script.On<Dialog>([](User& user) { user.Click(IDOK); });
  editor_->OnCommand(ID_DEVICE_OPTIONS);
  EXPECT_EQ(page.xgrid, 2.65);
  EXPECT_EQ(page.ygrid, -30);
  script
      .On<Dialog>([](User& user) {
        EXPECT_STREQ(user.Text(Dialog::kPaper), L"A4");
        user.Pick(Dialog::kPaper, L"A3");
        user.Type(Dialog::kAcross, L"7.");
        user.Type(Dialog::kDown, L"21");
        user.Click(IDOK);
      })
      .OnMessage(32555)
      .On<Dialog>([](User& user) { user.Type(Dialog::kDown, L"0.1"), user.Click(IDOK); });
  editor_->OnCommand(ID_DEVICE_OPTIONS);
  EXPECT_EQ(page.background.box, (PageBox{0, 0, 420, 297}));
  EXPECT_EQ(page.xgrid, 7);
  EXPECT_TRUE(IsModified());
  Page().Click(QDCardNullProperties::kGrid);
  EXPECT_EQ(page.ygrid, 0.1);
}

TEST_F(Editor, HasNothingToSaveAfterAWindowThatChangesNothing) {
  OpenBill("");
  const auto accept = [](User& user) { user.Click(IDOK); };
  ui::Script script;
  script.On<CDlgGlobalProperties>(accept).On<CDlgFormules>(accept);
  editor_->OnCommand(ID_DEVICE_OPTIONS);
  Do(kFormulas);
  EXPECT_FALSE(IsModified());
  script.On<CDlgFormules>([](User& user) { user.Click(CDlgFormules::kAdd); })
      .On<CDlgNewFormule>([](User& user) {
        user.Type(CDlgNewFormule::kName, L"rate");
        user.Type(CDlgNewFormule::kText, L"7");
        user.Click(IDOK);
      })
      .On<CDlgFormules>(accept);
  Do(kFormulas);
  EXPECT_TRUE(IsModified());
}

TEST_F(Editor, RemembersItsBars) {
  OpenBill("");
  Frame().Properties().SetDockSize(333);
  ui::Script script;
  script.OnMenu(QDEditTemplateWnd::kFirstBarCommand + QDEditControlWnd::kZoom);
  Canvas().OnContextMenu({});
  ui::PumpMessages();
  Open(L"Bill");
  EXPECT_FALSE(Frame().IsEditorBarVisible(QDEditControlWnd::kZoom));
  EXPECT_TRUE(Frame().IsEditorBarVisible(QDEditControlWnd::kPages));
  EXPECT_EQ(Frame().Properties().GetDockSize(), 333);
}

}  // namespace
