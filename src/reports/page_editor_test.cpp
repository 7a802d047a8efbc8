#include "reports/page_editor.h"

#include "reports/conditioned_element.h"
#include "reports/graph_element.h"
#include "reports/report_testing.h"
#include "reports/text_elements.h"

namespace {

class Page : public testing::Test {
 protected:
  Page() { setup_.SetCfgPath(L"C:\\Cfg\\"); }

  void Open(const std::string& children) {
    XmlDocument document;
    ASSERT_TRUE(document.Parse(("<page>" + children + "</page>").c_str()));
    editor_.SetTemplate(*document.Root());
  }
  // The children of the page as it is saved.
  std::string Saved() const { return Saved(editor_); }
  static std::string Saved(const PageEditor& editor) {
    XmlDocument document;
    document.Create(L"r");
    editor.SaveTemplate(*document.Root());
    QDString text;
    for (const XmlNode* child : document.Node(L"page")->Childs()) child->CreateXmlCode(text);
    return text.Text();
  }
  template <typename Kind = QDCardControl>
  Kind& Get(const wchar_t* id) const {
    return dynamic_cast<Kind&>(*editor_.GetControlById(id));
  }

  TemporaryRoot root_;
  QDMeridaneSetup setup_;
  PageEditor editor_{ReportKind()};
};

TEST_F(Page, KeepsEveryFieldOfEveryKind) {
  Open(
      "<width>297</width><height>210</height><xGrid>5</xGrid><yGrid>2.5</yGrid>" +
      ElementXml("label", "l",
                 "<color>102030</color><verticalAlign>BOTTOM</verticalAlign><style>gone</style>"
                 "<font><name>Odd</name><style>ITALICBOLD</style><size>10.5</size>"
                 "<color>FFFFFF</color><orientation>90</orientation></font>"
                 "<text><textStr>a &lt; b</textStr></text>") +
      FormulaXml("f", "1+2",
                 "<integers>5</integers><leftPadding>5</leftPadding><rightPadding>-1</rightPadding>"
                 "<enableVariableDefaultValue>T</enableVariableDefaultValue>") +
      ElementXml("date", "d", "<value>05032010143000</value><pattern>HH:mm</pattern>") +
      ElementXml("staticImage", "i",
                 "<maintainAspectRatio>F</maintainAspectRatio><image><imageId>logo</imageId>"
                 "<horizontalAlign>RIGHT</horizontalAlign></image>") +
      ElementXml("conditioned", "c",
                 CaseXml("1&gt;0", ElementXml("date", "cd", "", 99, 99)) + CaseXml("2&gt;0", "")) +
      ElementXml("reportGraph", "g",
                 "<period>900</period><backColor>00FF00</backColor><variable><id>M.E</id>"
                 "<type>POINT</type><style>PLUS3X3</style></variable>") +
      ElementXml("floodFill", "unknown"));
  const std::string first = Saved();
  Open(first);
  EXPECT_EQ(Saved(), first);

  EXPECT_EQ(editor_.GetOrientation(), PageEditor::kWide);
  EXPECT_EQ(editor_.Properties().ygrid, 2.5);
  const auto& label = Get<QDCardLabel>(L"l");
  EXPECT_EQ(label.font, (TextFont{L"Odd", 3, 10.5, 90}));
  EXPECT_EQ(label.color, 0x102030u);
  EXPECT_EQ(label.align.vertical, kAlignBottom);
  EXPECT_STREQ(label.text, L"a < b");
  EXPECT_STREQ(label.style.id, L"gone");
  const auto& formula = Get<QDCardFormule>(L"f");
  EXPECT_EQ(formula.integers, 5);
  EXPECT_TRUE(formula.left_padding && !formula.right_padding && formula.default_value);
  EXPECT_EQ(Get<QDCardDate>(L"d").Moment(), QDDateTime(2010, 3, 5, 14, 30, 0, 0, 0));
  EXPECT_STREQ(Get<QDCardImage>(L"i").image_id, L"logo");
  EXPECT_EQ(Get(L"i").align.horizontal, kAlignRight);
  const auto& cases = Get<QDCardConditioned>(L"c").cases;
  ASSERT_EQ(cases.size(), 2u);
  EXPECT_EQ(cases[0].child->box, Get(L"c").box);
  EXPECT_EQ(Get<QDCardReportGraph>(L"g").variables.at(0).style, 7);
  EXPECT_EQ(Get(L"g").background, 0x00FF00);
  EXPECT_EQ(editor_.Page().elements.size(), 6u);
}

TEST_F(Page, ArrangesTheSelectionAndUndoesEachStep) {
  using Editor = PageEditor;
  const struct {
    const char* deed;
    void (*run)(Editor&);
    PageBox a, b;  // c, the last selected, lies at 150, 100 and is 60 x 20
  } cases[] = {
      {"left",
       [](Editor& e) { e.AlignSelectedControls(kAlignLeft); },
       {150, 10, 30, 10},
       {150, 50, 30, 10}},
      {"bottom",
       [](Editor& e) { e.AlignSelectedControls(kAlignBottom); },
       {10, 110, 30, 10},
       {50, 110, 30, 10}},
      {"width",
       [](Editor& e) { e.ResizeSelectedControls(true, false); },
       {10, 10, 60, 10},
       {50, 50, 60, 10}},
      {"spread",
       [](Editor& e) { e.DistributeSelectedControls(Editor::kAcross); },
       {10, 10, 30, 10},
       {80, 50, 30, 10}},
      {"block",
       [](Editor& e) { e.JustifySelectedControls(Editor::kAcross, true); },
       {5, 10, 30, 10},
       {45, 50, 30, 10}},
      {"each",
       [](Editor& e) { e.JustifySelectedControls(Editor::kAcross, false); },
       {90, 10, 30, 10},
       {90, 50, 30, 10}},
      {"to the edge",
       [](Editor& e) { e.MoveSelectedControls(9, -99); },
       {10, 0, 30, 10},
       {50, 40, 30, 10}},
  };
  Open(ElementXml("label", "a") + ElementXml("label", "b", "", 50, 50) +
       "<label><id>c</id><x>150</x><y>100</y><width>60</width><height>20</height></label>");
  const std::string before = Saved();
  editor_.ControlSelectAll();
  for (const auto& c : cases) {
    c.run(editor_);
    EXPECT_EQ(Get(L"a").box, c.a) << c.deed;
    EXPECT_EQ(Get(L"b").box, c.b) << c.deed;
    editor_.ControlUndo();
    EXPECT_EQ(Saved(), before) << c.deed;
    EXPECT_FALSE(editor_.IsActionUndoEnabled());
  }
}

TEST_F(Page, UndoesATypedTextAtOnce) {
  Open(ElementXml("label", "a", "<text><textStr>T</textStr></text>") + ElementXml("label", "b"));
  const std::string before = Saved();
  editor_.Select({L"b"});
  editor_.ControlDelete();
  const std::string deleted = Saved();
  for (int letter = 0; letter < 150; ++letter) {
    Get<QDCardLabel>(L"a").text += L"t";
    editor_.AddUndoInfo(false);
  }
  const std::string typed = Saved();
  Get<QDCardLabel>(L"a").color = 0x102030;
  editor_.AddUndoInfo(false);
  for (const std::string& step : {typed, deleted, before}) {
    editor_.ControlUndo();
    EXPECT_EQ(Saved(), step);
  }
  EXPECT_FALSE(editor_.IsActionUndoEnabled());
}

TEST_F(Page, BringsADeletedElementBackWithItsStyleAsThatIsNow) {
  WriteTitleStyle(root_);
  Open(FormulaXml("f", "1", "<style>5</style>"));
  EXPECT_EQ(Get<QDCardLabel>(L"f").font.size, 24);
  editor_.Select({L"f"});
  editor_.ControlDelete();
  WriteTitleStyle(root_, 30);
  editor_.StylesModified();
  editor_.ControlUndo();
  EXPECT_EQ(Get<QDCardLabel>(L"f").font.size, 30);
  EXPECT_STREQ(editor_.GetSelectedControl(), L"f");
}

// A page gets it back from its undo list, and another one from the clipboard.
TEST_F(Page, FreesElementsOfADeletedStyleWithItsLastFont) {
  WriteTitleStyle(root_);
  Open(ElementXml("label", "a", "<style>5</style>"));
  editor_.ControlSelectAll();
  XmlDocument clipboard;
  editor_.CopySelection(clipboard);
  editor_.ControlDelete();
  WriteTitleStyle(root_, 30);
  editor_.StylesModified();
  EXPECT_TRUE(TextStyle::Remove(L"Title"));
  editor_.StylesModified();
  editor_.ControlUndo();
  PageEditor other(ReportKind());
  other.PasteElements(*clipboard.Root());
  for (const PageEditor* page : {&editor_, &other}) {
    const auto& label = dynamic_cast<QDCardLabel&>(*page->Page().elements.front());
    EXPECT_EQ(label.font.size, 30);
    EXPECT_STREQ(label.style.id, L"");
  }
}

TEST_F(Page, PastesCopiesWithIdsOfTheirOwnBesideTheOriginals) {
  Open(ElementXml("label", "a") + ElementXml("label", "a", "", 50, 50));
  editor_.ControlSelectAll();
  XmlDocument clipboard;
  editor_.CopySelection(clipboard);
  editor_.PasteElements(*clipboard.Root());
  editor_.PasteElements(*clipboard.Root());
  std::set<QDWString> ids;
  for (const auto& element : editor_.Page().elements) ids.insert(element->id);
  EXPECT_EQ(ids.size(), 6u);
  EXPECT_EQ(Get(editor_.GetSelectedControl()).box, (PageBox{56, 56, 30, 10}));
}

TEST_F(Page, PastesEachCopyWhereItCanBeSeen) {
  const struct {
    int x, y, copies;
  } cases[] = {{10, 10, 40}, {180, 10, 40}, {10, 287, 40}, {180, 287, 40}, {0, 287, 40}};
  for (const auto& c : cases) {
    Open(ElementXml("label", "a", "", c.x, c.y));
    editor_.ControlSelectAll();
    XmlDocument clipboard;
    editor_.CopySelection(clipboard);
    for (int copy = 0; copy < c.copies; ++copy) editor_.PasteElements(*clipboard.Root());
    const auto& elements = editor_.Page().elements;
    for (size_t i = 0; i < elements.size(); ++i) {
      const PageBox& one = elements[i]->box;
      EXPECT_TRUE(one.x >= 0 && one.y >= 0 && one.Right() <= 210 && one.Bottom() <= 297);
      for (size_t j = 0; j < i; ++j) {
        const PageBox& other = elements[j]->box;
        EXPECT_GE(std::abs(one.x - other.x) + std::abs(one.y - other.y), 1)
            << c.x << ' ' << c.y << ": " << j << " below " << i;
      }
    }
  }
  Open("<width>30</width><height>10</height>" + ElementXml("label", "a"));  // no room at all
  editor_.ControlSelectAll();
  XmlDocument clipboard;
  editor_.CopySelection(clipboard);
  editor_.PasteElements(*clipboard.Root());
  EXPECT_EQ(editor_.Page().elements.size(), 2u);
}

TEST_F(Page, PastesNoDateOfAReportIntoAnotherKindOfDocument) {
  const auto date = [](const char* id, const char* field) {
    return ElementXml("date", id, std::string("<field>") + field + "</field>");
  };
  XmlDocument clipboard;
  ASSERT_TRUE(clipboard.Parse(("<page>" + date("b", "BEGIN_DATE") + date("n", "ACTUAL_DATE") +
                               ElementXml("conditioned", "c", CaseXml("1", date("e", "END_DATE"))) +
                               "</page>")
                                  .c_str()));
  const TemplateKind another = ReportKind();
  PageEditor other(another);
  editor_.PasteElements(*clipboard.Root());
  other.PasteElements(*clipboard.Root());
  for (const std::string_view field : {"BEGIN_DATE", "END_DATE", "ACTUAL_DATE"}) {
    EXPECT_NE(Saved(editor_).find(field), std::string::npos) << field;
    EXPECT_EQ(Saved(other).find(field) != std::string::npos, field == "ACTUAL_DATE") << field;
  }
}

TEST(QDCardConditioned, KeepsItsShownIndexValid) {
  const struct {
    int count, shown, deleted, expected;
  } cases[] = {{3, 2, 2, 1}, {3, 1, 1, 1}, {3, 2, 0, 1}, {1, 0, 0, -1}, {2, -1, 0, -1}};
  for (const auto& c : cases) {
    QDCardConditioned element;
    element.cases.resize(c.count);
    element.shown = c.shown;
    EXPECT_FALSE(element.DeleteCondition(c.count));
    EXPECT_TRUE(element.DeleteCondition(c.deleted));
    EXPECT_EQ(element.shown, c.expected);
  }
}

}  // namespace
