#include "core/ui/formula_wizard.h"
#include "platform/ui/value_controls.h"
#include "reports/ui/conditioned_page.h"
#include "reports/ui/editor_testing.h"
#include "reports/ui/formula_dialogs.h"
#include "reports/ui/graph_page.h"
#include "reports/ui/image_pages.h"
#include "reports/ui/report_name_dialog.h"
#include "reports/ui/style_dialogs.h"
#include "reports/ui/text_pages.h"
#include "tools/texts/string_table.h"

namespace {

using ui::User;
using Text = TextPropertyPage;
using Formula = QDCardFormuleProperties;
using Conditions = QDCardConditionedProperties;
using Graph = QDCardReportGraphProperties;

constexpr int kFormulas = 32523;

class Pages : public EditorTest {
 protected:
  Pages() { WriteTitleStyle(root_); }
  // Opens a report with that element "e", and selects it.
  void Show(const std::string& element, const char* formulas = "") {
    WriteReport(root_, "Bill", element, Format("<formules>%s</formules>", formulas));
    Open(L"Bill");
    Canvas().Select({L"e"});
  }
  bool IsShown(int id) const { return Page().Window().GetDlgItem(id)->IsWindowVisible(); }
};

TEST_F(Pages, TakeAnElementOffItsStyleOnlyWithItsFont) {
  constexpr int kStyle = 1367, kFamily = 1353;
  const std::pair<std::function<void(User)>, bool> cases[] = {
      {[](User user) { user.Type(Text::kValue, L"text"); }, false},
      {[](User user) {
         user.ClickAt(Text::kAlign, {5, 5});
       },
       false},
      {[](User user) { user.Type(FontControls::kSize, L"23"); }, true},
      {[](User user) { user.Pick(FontControls::kOrientation, 9); }, true},
      {[](User user) { user.Click(FontControls::kItalic); }, true},
      {[](User user) { user.Pick(kFamily, 0); }, true},
  };
  Show(ElementXml("label", "e"));
  for (const auto& [edit, detaches] : cases) {
    Page().Pick(kStyle, L"Title");
    EXPECT_EQ(Get<QDCardLabel>().font, (TextFont{L"Absent Sans", TextFont::kBold, 24}));
    edit(Page());
    EXPECT_STREQ(Page().Text(kStyle), detaches ? L"No style" : L"Title");
    EXPECT_STREQ(Get<QDCardLabel>().style.id, detaches ? L"" : L"5");
  }
  EXPECT_EQ(Get().align.horizontal, kAlignLeft);
  Page().Type(FontControls::kOrientation, L"370");
  EXPECT_EQ(Get<QDCardLabel>().font.orientation, 10);
  Page().Type(FontControls::kSize, L"10.5");  // a whole one: not 105
  EXPECT_EQ(Get<QDCardLabel>().font.size, 10);

  ui::Script script;
  script.OnColour(RGB(1, 2, 3))
      .On<CDlgNewModifyStyle>(
          [](User& user) { user.Type(CDlgNewModifyStyle::kName, L"title"), user.Click(IDOK); })
      .OnMessage(32644, IDYES);
  Page().Click(FontControls::kColor);
  Page().Click(kStyle + 1);
  EXPECT_STREQ(Get<QDCardLabel>().style.id, L"5");
  EXPECT_EQ(TextStyle::Load(L"Title")->color, RGB(1, 2, 3));
  EXPECT_EQ(TextStyle::Names().size(), 1u);
}

TEST_F(Pages, ShowADateInLocalTimeOrBindItToThePeriod) {
  Show(ElementXml("date", "e", "<value>05032010143000</value>"));
  const auto& picker = Page().Window().Item<CDateTimeCtrl>(QDCardDateProperties::kTime);
  EXPECT_EQ(picker.GetTime(), QDDateTime(2010, 3, 5, 14, 30, 0, 0, 0).UTC2LTC());
  Page().Pick(QDCardDateProperties::kPattern, 1);
  EXPECT_STREQ(Get<QDCardDate>().pattern, L"HH:mm:ss");
  Page().Pick(Text::kField, 3);
  EXPECT_STREQ(Get().field, L"END_DATE");
  EXPECT_FALSE(IsShown(QDCardDateProperties::kTime));
  Page().Pick(Text::kField, 0);
  EXPECT_STREQ(Get<QDCardDate>().value, L"05032010143000");
}

TEST_F(Pages, TellWhatAFormulaGivesAndStoreEvenAWrongOne) {
  const std::pair<const wchar_t*, const wchar_t*> cases[] = {
      {L"1<2", L"Formula (Syntax error)"},
      {L"loop", L"Formula (Circular reference)"},
      {L"1/0", L"Formula (Division by zero.)"},
      {L"daysinperiod/2", L"Formula (0.5)*"},
  };
  Show(FormulaXml("e", ""), "<formule><name>loop</name><text>loop</text></formule>");
  EXPECT_STREQ(Page().Text(Text::kValueLabel), L"Formula (Empty expression)");
  EXPECT_FALSE(IsShown(Text::kField));
  for (const auto& [formula, caption] : cases) {
    Page().Type(Text::kValue, formula);
    EXPECT_STREQ(Page().Text(Text::kValueLabel), caption);
    EXPECT_STREQ(Get<QDCardFormule>().value, formula);
  }
  Page().Click(Formula::kPadRight);
  EXPECT_STREQ(Page().Text(Text::kValueLabel), L"Formula (0.500)*");
  Page().Pick(Formula::kDecimals, L"0");
  EXPECT_FALSE(Get<QDCardFormule>().right_padding);

  Page().Window().Item<CEdit>(Text::kValue).SetFocus();
  Page().Window().Item<CEdit>(Text::kValue).SetSel(0, 12);
  ui::Script script;
  script.On<CDlgWizzard>([](User& user) { user.Click(7016), user.Click(IDOK); })
      .On<CDlgAddFormuleWizzard>([](User& user) { user.Click(IDOK); });
  Page().Window().GetDlgItem(Formula::kWizard)->SetFocus();
  Page().Click(Formula::kWizard);
  EXPECT_STREQ(Get<QDCardFormule>().value, L"loop/2");
}

TEST_F(Pages, MakeEachConditionsChildOfTheModelOfItsKind) {
  Show(ElementXml("conditioned", "e"));
  const auto child_page = [this] {
    return User(static_cast<Conditions&>(Page().Window()).ChildPage());
  };
  const auto text_of = [this](int i) {
    return dynamic_cast<QDCardLabel&>(*Get<QDCardConditioned>().cases.at(i).child).text;
  };
  child_page().Type(Text::kValue, L"model");
  Page().Type(Conditions::kCondition, L"1>2");
  EXPECT_STREQ(Page().Text(Conditions::kConditionLabel), L"Condition (False)");
  EXPECT_FALSE(IsModified());
  Page().Click(Conditions::kAdd);
  EXPECT_STREQ(text_of(0), L"model");
  child_page().Type(Text::kValue, L"first");

  Page().ClickAt(Conditions::kList, {20, 80});  // below the rows
  Page().Type(Conditions::kCondition, L"2>1");
  Page().Click(Conditions::kAdd);
  EXPECT_STREQ(text_of(1), L"first");
  Page().Pick(Conditions::kKind, L"Formula");
  EXPECT_TRUE(Get<QDCardConditioned>().cases[1].child->Is(QDCardFormule::kTag));
  Page().Pick(Conditions::kList, 0);
  EXPECT_STREQ(Page().Text(Conditions::kKind), L"Text");
  EXPECT_STREQ(Page().Text(Conditions::kCondition), L"1>2");

  Page().Click(Conditions::kRemove);
  Do(ID_FILE_SAVE);
  Page().Click(Conditions::kRemove);
  EXPECT_TRUE(Get<QDCardConditioned>().cases.empty());
  EXPECT_TRUE(IsModified());
}

TEST_F(Pages, ShowTheWholeReasonWhyAFormulaIsRefused) {
  ui::SpeakLanguage(L"es");
  Show(FormulaXml("e", ""));
  Page().Type(Text::kValue, L"if(1<2,1<2,0)");
  ui::Inspect(window_, "refused formula");
  Show(ElementXml("conditioned", "e"));
  Page().Type(Conditions::kCondition, L"[Gone.V]==7");
  ui::Inspect(window_, "refused condition");
  Frame().Properties().SetDockSize(130);
  const CWnd& page = Page().Window();
  const auto& label = page.Item<CStatic>(Conditions::kConditionLabel);
  EXPECT_GE(label.GetClientRect().Height(), label.HeightFor(label.GetClientRect().Width()));
  EXPECT_GE(page.GetDlgItem(Conditions::kCondition)->GetRectIn(page).top,
            label.GetRectIn(page).bottom);
  ui::SpeakLanguage(L"en");
}

TEST_F(Pages, KeepTheFormulaInViewWhileItIsTyped) {
  Show(FormulaXml("e", ""));
  const CProperties& bar = Frame().Properties();
  const CWnd& field = *Page().Window().GetDlgItem(Text::kValue);
  const int beyond = field.GetRectIn(bar).bottom - bar.GetClientRect().bottom;
  window_.SetClientSize({1100, window_.GetClientRect().Height() + beyond});
  ui::PumpMessages();
  EXPECT_EQ(field.GetRectIn(bar).bottom, bar.GetClientRect().bottom);
  Page().Window().GetDlgItem(Text::kValue)->SetFocus();
  Page().Type(Text::kValue, L"if(1<2,1<2,0)");
  EXPECT_EQ(field.GetRectIn(bar).bottom, bar.GetClientRect().bottom);

  Frame().Properties().OnMouseWheel({}, 9);
  Frame().Properties().SetDockSize(200);
  EXPECT_EQ(Page().Window().GetRectIn(bar).top, 0) << "it jumped while the bar was made narrower";
}

// Its scroll bar takes room, so that the reason may need another line.
TEST_F(Pages, ScrollToTheEndOfAConditionsChild) {
  Show(ElementXml("conditioned", "e", CaseXml("[Gone.V]==7", ElementXml("label", "child"))));
  CProperties& bar = Frame().Properties();
  for (int width = 120; width < 200; width += 10) {
    window_.SetClientSize({1100, 1000});
    bar.SetDockSize(width);
    const int lacking = bar.GetClientRect().Height() - bar.ShownPage()->GetOptimalSize().cy + 1;
    bar.SetDockSize(300);
    window_.SetClientSize({1100, 1000 - lacking});
    bar.SetDockSize(width);
    const int height = Page().Window().GetClientRect().Height();
    bar.Refresh();
    EXPECT_EQ(Page().Window().GetClientRect().Height(), height) << width;
  }
}

TEST_F(Pages, ShowOfAGraphWhatItsChoicesNeed) {
  Show(ElementXml("reportGraph", "e",
                  "<variable><id>M.A</id></variable>"
                  "<variable><id>M.B</id><type>POINT</type><style>PLUS3X3</style></variable>"));
  Page().Pick(Graph::kPeriod, 6);
  EXPECT_STREQ(Get<QDCardReportGraph>().period, L"3600");
  EXPECT_FALSE(IsShown(Graph::kValues) || IsShown(Graph::kType));
  Page().Pick(Graph::kList, 1);
  EXPECT_STREQ(Page().Text(Graph::kStyle), L"Small plus");
  EXPECT_FALSE(IsShown(Graph::kWidth));
  Page().Pick(Graph::kType, 0);
  Page().Pick(Graph::kWidth, 2);
  EXPECT_EQ(Get<QDCardReportGraph>().variables[1].style, 0);
  EXPECT_EQ(Get<QDCardReportGraph>().variables[1].width, 3);
  Page().Pick(Graph::kStyle, L"Dashes");
  Page().Pick(Graph::kType, 2);
  EXPECT_STREQ(Page().Text(Graph::kStyle), L"Circle");
  Page().Click(Graph::kRemove);
  EXPECT_EQ(Get<QDCardReportGraph>().variables.size(), 1u);
  EXPECT_TRUE(IsShown(Graph::kType));

  Page().Pick(Graph::kTextStyle, 1);
  EXPECT_EQ(Get<QDCardReportGraph>().font.size, 24);
  Page().Pick(Graph::kTextStyle, 0);
  EXPECT_EQ(Get<QDCardReportGraph>().font, TextFont());
}

TEST_F(Pages, OutliveTheElementThatTheyShowed) {
  Show(FormulaXml("e", "rate", "<style>5</style>"));
  Do(ID_DELETE_CONTROL);
  ui::Script script;
  script.On<CDlgFormules>([](User& user) { user.Click(CDlgFormules::kAdd); })
      .On<CDlgNewFormule>([](User& user) {
        user.Type(CDlgNewFormule::kName, L"rate");
        user.Type(CDlgNewFormule::kText, L"7");
        user.Click(IDOK);
      })
      .On<CDlgFormules>([](User& user) { user.Click(IDOK); });
  Do(kFormulas);
  WriteTitleStyle(root_, 30);
  editor_->SendMessage(WM_STYLES_MODIFIED);
  Do(ID_EDIT_UNDO);
  EXPECT_STREQ(Page().Text(Text::kValueLabel), L"Formula (7)");
  EXPECT_STREQ(Page().Text(FontControls::kSize), L"30");
}

TEST_F(Pages, JudgeANamedFormulaWhileItIsTyped) {
  const struct {
    const wchar_t *name, *text;
    int verdict;  // a text; 0 for `result`
    bool stands;
    const wchar_t* result = L"";
  } cases[] = {
      {L"own", L"2*3", 0, true, L"6"},
      {L"_a1", L"daysinperiod", 0, true, L"1 *"},
      {L"a", L"x+y", 0, true, L"Uses 2 names that are not defined yet"},
      {L"1a", L"1", 32451, false},
      {L"_7", L"1", 32451, false},
      {L"a.b", L"1", 32451, false},
      {L"sqrt", L"1", 32451, false},
      {L"other", L"1", 32450, false},
      {L"a", L"1<2", 32446, false},
      {L"own", L"other", 32445, false},
      {L"a", L"[No.V]", 32452, false},
      {L"a", L"1/0", 32448, false},
  };
  XmlDocument formulas;
  WriteNamedFormulas({{L"own", L"1"}, {L"other", L"own"}}, formulas);
  CDlgNewFormule dialog;
  dialog.SetData(&formulas);
  dialog.SetFormule({L"own", L"1"});
  ui::Script script;
  script.On<CDlgNewFormule>([&](User& user) {
    for (const auto& c : cases) {
      user.Type(CDlgNewFormule::kName, c.name);
      user.Type(CDlgNewFormule::kText, c.text);
      EXPECT_EQ(user.Text(CDlgNewFormule::kResult),
                c.verdict ? QDLoadString(c.verdict) : QDWString(c.result))
          << c.name;
      EXPECT_EQ(dialog.GetDlgItem(IDOK)->IsWindowEnabled(), c.stands) << c.text;
    }
    user.Click(IDCANCEL);
  });
  dialog.DoModal();
}

TEST_F(Pages, KeepTheNamedFormulasFreeOfCyclesAndOfEqualNames) {
  XmlDocument formulas;
  formulas.Parse(
      "<formules><formule><name>loop</name><text>loop</text></formule><formule><text>0</text></"
      "formule>"
      "<formule><name>a</name><text>1</text></formule><formule><name>A_1</name></formule></"
      "formules>");
  CDlgFormules dialog;
  dialog.SetData(&formulas);
  ui::Script script;
  script.On<CDlgFormules>([](User& user) { user.Click(IDOK); })
      .OnMessage(32445)
      .On<CDlgFormules>([](User& user) {
        user.Window().GetDlgItem(CDlgFormules::kList)->SetFocus();
        user.Press(VK_DELETE);
        user.Press('C', MK_CONTROL);
        user.Press('V', MK_CONTROL);
        user.Click(IDOK);
      });
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(ReadNamedFormulas(&formulas),
            NamedFormulas({{L"a", L"1"}, {L"A_1", L""}, {L"a_2", L"1"}}));
}

TEST_F(Pages, StoreEachChangeOfTheStylesAtOnce) {
  using List = CDlgAddRemoveStyle;
  const auto name = [](const wchar_t* text) {
    return [text](User& user) {
      user.Type(CDlgNewModifyStyle::kName, text);
      user.Pick(FontControls::kSize, L"14");
      user.Click(IDOK);
    };
  };
  const GUID reports = setup_.ReportId(), screens = setup_.ScadaId();
  ui::Script script;
  script.On<List>([](User& user) { user.Click(IDOK); });
  EXPECT_EQ(List(nullptr).DoModal(), IDCANCEL);
  EXPECT_TRUE(reports == setup_.ReportId());
  script.On<List>([](User& user) { user.Click(List::kAdd); });
  script.On<CDlgNewModifyStyle>(name(L"TITLE"))
      .OnMessage(717)
      .On<CDlgNewModifyStyle>(name(L"Body"));
  script.On<List>([](User& user) { user.Pick(List::kList, L"Title"), user.Click(List::kDelete); });
  script.OnMessage(61904, IDYES).On<List>([](User& user) { user.Press(VK_ESCAPE); });
  EXPECT_EQ(List(nullptr).DoModal(), IDOK);
  EXPECT_EQ(TextStyle::Names(), std::vector<QDWString>{L"Body"});
  EXPECT_EQ(TextStyle::Load(L"Body")->font.size, 14);
  EXPECT_FALSE(reports == setup_.ReportId() || screens == setup_.ScadaId());
}

// They followed it: what their file says is of the last time that they were saved.
TEST_F(Pages, KeepTheFontOfADeletedStyle) {
  const auto text = [](const char* tag, const char* style) {
    return ElementXml(tag, tag, Format("<style>%s</style><font><size>12</size></font>", style));
  };
  WriteReport(root_, "Bill",
              text("label", "5") + text("date", "6") +
                  ElementXml("conditioned", "c", CaseXml("1", text("formule", "5"))));
  using List = CDlgAddRemoveStyle;
  ui::Script script;
  script.On<List>([](User& user) { user.Click(List::kDelete); });
  script.OnMessage(61904, IDYES).On<List>([](User& user) { user.Press(VK_ESCAPE); });
  EXPECT_EQ(List(nullptr).DoModal(), IDOK);
  XmlDocument report;
  ASSERT_TRUE(report.Load(FindDocumentFile(L"Bill", L".XRPT")));
  const XmlNode& page = *report.Node(L"page");
  EXPECT_EQ(ReadInt(page.Value(L"label/font/size")), 24);
  EXPECT_STREQ(page.Value(L"label/font/color"), L"0000FF");
  EXPECT_EQ(ReadInt(page.Value(L"conditioned/control/formule/font/size")), 24);
  EXPECT_FALSE(page.Node(L"label/style")) << "the check before run mode would miss it";
  EXPECT_EQ(ReadInt(page.Value(L"date/font/size")), 12);
}

TEST_F(Pages, Walk) {
  const std::pair<const char*, std::string> elements[] = {
      {"label", "<text><textStr>Energy</textStr></text><style>5</style>"},
      {"date", "<value>05032010143000</value><font><orientation>20</orientation></font>"},
      {"formule", "<value>2*3</value>"},
      {"staticImage", ""},
      {"conditioned", CaseXml("2&gt;1", FormulaXml("child", "4"))},
      {"reportGraph", "<variable><id>Meter.AE</id></variable>"},
      {"page", ""},
  };
  std::string page = "<xgrid>5</xgrid><ygrid>5</ygrid>";
  for (int y = 0; const auto& [tag, children] : elements)
    page += ElementXml(tag, tag, children, 20, y += 20);
  WriteReport(root_, "Bill", page);
  for (const char* language : {"es", "en"}) {
    ui::SpeakLanguage(Utf8ToWide(language).c_str());
    Open(L"Bill");
    for (const auto& [tag, children] : elements) {
      Canvas().Select({Utf8ToWide(tag).c_str()});
      if (tag == std::string("reportGraph")) Page().Pick(Graph::kList, 0);
      ui::Inspect(Page().Window(), Format("properties of %s %s", tag, language));
    }
  }
  const auto formulas = [] { CDlgFormules().DoModal(); };
  const auto styles = [] { CDlgAddRemoveStyle(nullptr).DoModal(); };
  ui::Walk({
      {"report formulas", formulas},
      {"report formula", formulas, {CDlgFormules::kAdd}},
      {"text styles", styles},
      {"text style", styles, {CDlgAddRemoveStyle::kModify}},
      {"page set-up", [this] { editor_->OnCommand(ID_DEVICE_OPTIONS); }},
      {"report name", [] { CDlgInformesList(nullptr).DoModal(); }},
  });
}

}  // namespace
