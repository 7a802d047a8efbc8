#include "scada/ui/scada_editor.h"

#include "platform/system/storage/files.h"
#include "reports/ui/editor_testing.h"
#include "reports/ui/field_page.h"
#include "scada/action_elements.h"
#include "scada/flood_fill.h"
#include "scada/parking_elements.h"
#include "scada/screen_kind.h"
#include "tools/base64.h"
#include "tools/texts/string_table.h"

namespace {

constexpr wchar_t kFile[] = L"C:\\Cfg\\7.Hall.XSCN";

class ScreenEditor : public EditorTest {
 protected:
  void OpenWith(const std::string& elements) {
    root_.Write(kFile,
                "<scadaLayout><id>7</id><name>Hall</name><page><width>200</width>"
                "<height>100</height>" +
                    elements + "</page></scadaLayout>");
    Open(L"Hall", ScreenEditorKind());
  }
  void Add(const wchar_t* tag, double x, double y) {
    Do(ScreenEditorKind().Element(tag)->command);
    Click(x, y);
  }
  std::string Saved() {
    EXPECT_TRUE(Frame().SaveReport());
    std::string text;
    EXPECT_TRUE(ReadFileBytes(kFile, text));
    return text;
  }
  static int Field(int index) { return FieldPage::ControlOf(index); }
};

TEST_F(ScreenEditor, KeepsEveryKindOfElement) {
  OpenWith("");
  int count = 0;
  for (const ElementKind& kind : ScreenKind().elements) {
    const int row = count / 5;
    Add(kind.tag, 5 + count % 5 * 38, 5 + row * 22);
    ++count;
    ui::PumpMessages();
    EXPECT_STREQ(Get().Tag(), kind.tag);
  }
  const GUID before = setup_.ScadaId();
  const std::string first = Saved();
  EXPECT_FALSE(setup_.ScadaId() == before);

  Open(L"Hall", ScreenEditorKind());
  ASSERT_EQ(std::ssize(Canvas().Page().elements), count);
  EXPECT_TRUE(Canvas().Page().elements.front()->Is(QDCardFloodFill::kTag)) << "it covers others";
  for (const auto& element : Canvas().Page().elements) {
    Canvas().Select({element->id});
    EXPECT_FALSE(IsModified()) << "showing changed a " << WideToUtf8(element->Tag());
  }
  EXPECT_EQ(Saved(), first);
}

TEST_F(ScreenEditor, Walk) {
  std::string elements;
  for (const ElementKind& kind : ScreenKind().elements) {
    elements += ElementXml(WideToUtf8(kind.tag).c_str(), WideToUtf8(kind.tag).c_str());
  }
  for (const wchar_t* language : {L"es", L"en"}) {
    ui::SpeakLanguage(language);
    OpenWith(elements);
    for (const ElementKind& kind : ScreenKind().elements) {
      Canvas().Select({kind.tag});
      ui::PumpMessages();
      ui::Inspect(*Frame().Properties().ShownPage(),
                  "screen " + WideToUtf8(kind.tag) + " " + WideToUtf8(language));
    }
  }
}

// Each page is made when its first element is selected.
TEST_F(ScreenEditor, LeavesTheKeyboardToTheCanvasWhenItShowsAPage) {
  OpenWith("");
  for (const ElementKind& kind : ScreenKind().elements) {
    Add(kind.tag, 20, 20);
    ui::PumpMessages();
    EXPECT_TRUE(Canvas().HasFocus()) << WideToUtf8(kind.tag);
  }
}

TEST_F(ScreenEditor, StoresWhatIsEnteredIntoItsPages) {
  WriteReport(root_, "Bill", "");
  OpenWith(ElementXml("showReport", "r", "<report>Gone</report>") +
           ElementXml("forceValues", "f",
                      "<variable><id>A.Out</id><value>0</value></variable>"
                      "<variable><id>B.Out</id><value>7</value></variable>") +
           ElementXml("parkingDisplay", "d"));
  Canvas().Select({L"r"});
  Page().Pick(Field(1), 2);
  EXPECT_STREQ(Get<QDCardShowReport>().report, L"Gone");
  Page().Pick(Field(0), L"Bill");
  Page().Click(Field(2) - 1);
  EXPECT_EQ(Get<QDCardShowReport>().begin.View().size(), 14u);
  Page().Click(Field(2) - 1);

  Canvas().Select({L"f"});
  Page().Type(Field(0), L"1");
  EXPECT_STREQ(Get<QDCardForceValues>().variables[0].value, L"1");
  Page().Click(FieldPage::kRemove);

  Canvas().Select({L"d"});
  Page().Type(Field(0), L"Gate <1>");
  Page().Pick(Field(3), 3);
  Page().Click(Field(4));
  EXPECT_TRUE(IsModified());
  const std::string saved = Saved();
  for (const char* piece :
       {"<report>Bill</report><groupBy>MONTH</groupBy></showReport>",
        "</verticalAlign><variable><id>B.Out</id><value>7</value></variable></forceValues>",
        "<displayName>Gate &lt;1&gt;</displayName>", "<arrowType>LEFT</arrowType>",
        "<displayAnimation>T</displayAnimation>"}) {
    EXPECT_NE(saved.find(piece), saved.npos) << piece << "\n" << saved;
  }
}

TEST_F(ScreenEditor, TakesWholeNumbersWithTheirThousandsSign) {
  localeInformationWide.thousandSeparator = L",";
  OpenWith(ElementXml("parkingSensor", "s"));
  Canvas().Select({L"s"});
  Page().Type(Field(1), L"7,200");
  EXPECT_EQ(Get<QDCardParkingSensor>().busy_time, 7200);
  EXPECT_TRUE(ui::WaitFor([this] { return Page().Tip().IsEmpty(); }));
  Page().Type(Field(1), L"7,5");
  EXPECT_EQ(Page().Tip(), QDLoadString(64811));
}

TEST_F(ScreenEditor, FillsTheAreaThatIsClicked) {
  // Stretched over the page, a pixel is a millimetre. An L, and a square that does not touch it.
  CBitmap plan(200, 100, RGB(255, 255, 255));
  for (const RECT& bar : {RECT{20, 20, 31, 61}, RECT{20, 50, 81, 61}, RECT{60, 20, 70, 30}}) {
    for (int x = bar.left; x < bar.right; ++x) {
      for (int y = bar.top; y < bar.bottom; ++y) plan.SetPixel(x, y, RGB(90, 90, 90));
    }
  }
  const QDString bytes = plan.Encode(CBitmap::kPng);
  QDString text;
  EncodeBase64(text, bytes.View().data(), static_cast<int>(bytes.View().size()));
  root_.Write(L"C:\\Cfg\\Images\\Plan.img", std::string(text.View()));
  OpenWith(ElementXml("backgroundImage", "b",
                      "<maintainAspectRatio>F</maintainAspectRatio>"
                      "<image><imageId>Plan</imageId></image>"));
  Add(QDCardFloodFill::kTag, 25, 30);
  Page().Click(FieldPage::kAdd);
  Page().Type(Field(3), L"1>0");
  EXPECT_TRUE(IsModified());
  ui::Inspect(*Frame().Properties().ShownPage(), "screen_fill_rule");
  Page().Type(Field(0), L"25,5");  // as in Spain
  EXPECT_EQ(Get<QDCardFloodFill>().hot_x, 25.5);
  const QDWString id = Get().id;
  Saved();
  Open(L"Hall", ScreenEditorKind());

  const auto& fill = Get<QDCardFloodFill>(id);
  EXPECT_NEAR(fill.box.x, 20, 0.3);
  EXPECT_NEAR(fill.box.y, 20, 0.3);
  EXPECT_NEAR(fill.box.width, 61, 0.3);
  EXPECT_NEAR(fill.box.height, 41, 0.3);
  ASSERT_EQ(fill.rules.size(), 1u);
  EXPECT_STREQ(fill.rules[0].condition, L"1>0");
  ASSERT_TRUE(fill.mask);
  const CBitmap mask = CBitmap::Decode(fill.mask->data(), fill.mask->size());
  const auto is_filled = [&](int x, int y) {
    return (mask.Pixel((x - 20) * mask.Width() / 61, (y - 20) * mask.Height() / 41) & 0xFF) < 128;
  };
  EXPECT_TRUE(is_filled(75, 55));
  EXPECT_FALSE(is_filled(45, 35));
  EXPECT_FALSE(is_filled(65, 25));
}

}  // namespace
