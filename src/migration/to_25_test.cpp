#include "migration/to_25.h"

#include "imagesupport/image_text.h"
#include "migration/migration_testing.h"
#include "platform/system/time/time.h"
#include "scada/screen_kind.h"

using namespace old_installations;

namespace {

std::string Tag(const std::string& tag, const std::string& content) {
  return "<" + tag + ">" + content + "</" + tag + ">";
}

class OldLayout : public testing::Test, protected Plant {
 protected:
  // Ten dots a millimetre are drawn; the glass has twenty across and five down.
  OldLayout() { display = {{2000, 254, 100}, {500, 254, 100}}; }

  void Convert(const std::string& content, bool is_screen = false) {
    ASSERT_TRUE(document.Parse(Tag("design", content).c_str()));
    QDTransformScadaReportTo25(display, journal).Transform(document, is_screen);
  }
  // The tag of the page's last element, and its texts behind those that all have.
  std::string Element(const std::string& old) {
    Convert(Tag("page", old));
    const XmlNode& element = **document.Node(L"page")->ReverseChildsBegin();
    const std::string texts = Texts(element), last_common = "color=000000 ";
    return WideToUtf8(element.Tag().View()) + ": " +
           texts.substr(texts.find(last_common) + last_common.size());
  }

  Journal journal{L"C:\\Journal\\"};
  XmlDocument document;
};

TEST_F(OldLayout, IsScaledOnlyAsAScreen) {
  const std::string old =
      "<id>i</id><name>n</name><page><xgrid>5</xgrid><label><id>l</id><x>12.5</x><y>4</y>"
      "<color>a0z</color><horizontalAlign>3</horizontalAlign><verticalAlign>8</verticalAlign>"
      "<styleFile>Big</styleFile></label></page><page><width>20</width></page>"
      "<formules><formule><text>[A#B.V]</text></formule></formules>";
  Convert(old);
  EXPECT_EQ(document.Root()->Tag(), L"reportLayout");
  const std::string background =
      "color=000000 maintainAspectRatio=T maintainRealSize=T horizontalAlign=CENTER "
      "verticalAlign=CENTER ";
  EXPECT_EQ(IdNumbers()(Texts(*document.Root())),
            "id=i name=n version=2.5 hasZoom=T dpiFont=254 id=#1 name=page1 width=800.000 "
            "height=600.000 xGrid=5.000 yGrid=0.000 id=#2 x=0.00 y=0.00 width=10.00 height=10.00 " +
                background +
                "id=l x=12.50 y=4.00 width=10.00 height=10.00 color=0000A0 verticalAlign=BOTTOM "
                "style=Big id=#3 name=page2 width=20.000 height=600.000 xGrid=0.000 yGrid=0.000 "
                "id=#4 x=0.00 y=0.00 width=20.00 height=10.00 " +
                background + "text=[A:B.V] ");
  Convert(old, true);
  EXPECT_TRUE(IdNumbers()(Texts(*document.Root()))
                  .starts_with("id=i name=n version=2.5 hasZoom=F cxDpi=254 cyDpi=254 id=#1 "
                               "name=page1 width=1600.000 height=300.000 xGrid=5.000 "));
  EXPECT_TRUE(Texts(*document.Node(L"page/label")).starts_with("id=l x=25.00 y=2.00 width=20.00"));
  Convert("<version>2.5</version><page><x>1</x></page>");
  EXPECT_EQ(Texts(*document.Root()), "version=2.5 x=1 ");
}

TEST_F(OldLayout, HasItsElementsInLayersThatScreensRead) {
  Convert(
      "<page><date><id>d</id></date><label><id>l1</id></label><show><id>none</id></show>"
      "<command><id>c</id></command><image><id>i</id></image><label><id>l2</id></label>"
      "<floodfill><hotX>1</hotX></floodfill><conditioned><id>k</id></conditioned><Label/>"
      "<floodfill><id>f</id><hotX>-9</hotX><hotY>1</hotY></floodfill></page>",
      true);
  const std::vector<TemplatePage> pages = ReadPages(ScreenKind(), document);
  std::wstring order;
  for (const auto& element : pages.at(0).elements) order += element->id.Text() + std::wstring(L" ");
  EXPECT_EQ(order, L"f k l1 i l2 c d ");
  EXPECT_TRUE(Logs("left out"));
}

TEST_F(OldLayout, KeepsWhatEachKindSays) {
  ASSERT_TRUE(SetLocalTimeZone("Europe/Madrid"));
  const auto formule = [](const char* format) { return Tag("formule", Tag("format", format)); };
  const auto digits = [](int integers, int decimals, int left, int right) {
    return Format(
        "formule: integers=%d decimals=%d leftPadding=%d rightPadding=%d "
        "thousandSeparator=F ",
        integers, decimals, left, right);
  };
  const std::pair<std::string, std::string> cases[] = {
      {"<label><value>a#b</value><font>F</font><style>7</style><size>10.9</size></label>",
       "label: name=F style=NORMAL size=10 color=000000 orientation=0.00 textStr=a#b "},
      {formule("05.02"), digits(5, 2, 5, 2)},
      {formule("12.1"), digits(2, 1, -1, -1)},
      {formule("123."), digits(-1, -1, -1, -1)},
      {formule(""), digits(-1, 3, -1, -1)},
      {"<date><value>01072009120000</value><format>hh\"'o'h\"\"\"MM</format></date>",
       "date: value=01072009100000 pattern=HH'''o''h'MM "},
      {"<date><value>NOW</value><field>f</field></date>", "date: value=NOW field=f "},
      {"<screen><value>PLANT.XSCN</value></screen>", "showScada: scada=PLANT.XSCN "},
      {"<command><value>a</value><valueParam>b</valueParam></command>",
       "launchApp: appName=a appParam=b "},
      {"<show><event/><report/></show>", "showActivedEvents: "},
      {"<show><event><logger>T</logger><groupId>ALL</groupId><totalize>T</totalize></event></show>",
       "showHistoricEvents: totalized=T "},
      {"<show><report><value>R</value><groupBy>DAY</groupBy><begin>01012009000000</begin>"
       "<end>soon</end></report></show>",
       "showReport: report=R groupBy=DAY begin=31122008230000 "},
      {"<show><logger><mode>TABLE</mode><period>900</period><var>x[DEV#V1]y</var><var>A.B</var>"
       "</logger></show>",
       "showTable: type=TSTD period=900 id=DEV:V1 id=A.B "},
      {"<forceVariables><variable><name>[A#B]</name><value>1</value></variable></forceVariables>",
       "forceValues: id=A#B value=1 "},
      {"<conditioned><control><condition>[A#B]</condition></control><control><formule/>"
       "<label><id>l</id></label></control></conditioned>",
       "conditioned: condition=[A:B] id=l x=0.00 y=0.00 width=10.00 height=10.00 color=000000 "},
      {"<floodfill><hotX>900</hotX><hotY>1</hotY><control><condition>[A#B]</condition>"
       "<color>ff</color></control></floodfill>",
       "floodFill: condition=[A#B] color=ff "},
  };
  for (const auto& [old, converted] : cases) EXPECT_EQ(Element(old), converted);
}

TEST_F(OldLayout, GivesItsPicturesToTheImagesFolder) {
  Put(Cfg(L"Images\\image1.img"), "another one");
  Put(Cfg(L"Old\\image1.bmp"), BoxPicture());
  const std::string inside = Tag("image", Tag("value", BoxPictureText()));
  Convert(Tag("page", inside + "<image><value>no picture</value></image>" + inside +
                          "<image><valueFile>Old\\image1.bmp</valueFile></image>"
                          "<image><valueFile>Gone.bmp</valueFile></image>"));
  std::wstring names;
  for (const XmlNode* element : document.Node(L"page")->Childs()) {
    if (element->Tag() == L"staticImage") names += element->Value(L"image/imageId") += L" ";
  }
  EXPECT_EQ(names, L"image2 image3 image4 image1 Gone ");
  EXPECT_EQ(Listing(Cfg(L"Images\\")),
            "image1.img|image2.img|image2.limg|image2.ximg|image4.img|image4.limg|image4.ximg|");
  EXPECT_EQ(root.Read(Cfg(L"Images\\image1.img").c_str()), "another one");
  EXPECT_TRUE(Logs("Gone.bmp"));
}

TEST_F(OldLayout, GivesAFillTheAreaAroundItsPoint) {
  Put(Cfg(L"Images\\Box.img"), BoxPictureText());  // stands in for the file
  const std::string box = "<backgroundFile>Box.bmp</backgroundFile>";
  const std::string stretched = "<maintainRealSize>F</maintainRealSize>";
  const auto fill = [](double x, double y, int tolerance = 0) {
    return Format("<floodfill><hotX>%f</hotX><hotY>%f</hotY><tolerance>%d</tolerance></floodfill>",
                  x, y, tolerance);
  };
  // The page has 80 x 80 pixels.
  const struct {
    std::string page, box;
    int mask_width;
  } cases[] = {
      {fill(1, 1), "x=0.00 y=0.00 width=8.00 height=8.00 color=000000 hotX=1.00 hotY=1.00 ", 80},
      {box + fill(3, 3.5, 441) + fill(3, 3.5),
       "x=2.80 y=3.40 width=2.00 height=0.80 color=000000 hotX=3.00 hotY=3.50 ", 20},
      {box + fill(3, 3.5, 442),
       "x=0.00 y=0.00 width=8.00 height=8.00 color=000000 hotX=3.00 hotY=3.50 ", 80},
      {box + stretched + "<verticalAlign>8</verticalAlign>" + fill(2.15, 5),
       "x=1.60 y=4.80 width=4.00 height=1.60 color=000000 hotX=2.00 hotY=5.00 ", 40},
      {box + stretched + "<maintainAspectRatio>F</maintainAspectRatio>" + fill(2, 2),
       "x=1.60 y=1.60 width=4.00 height=3.20 color=000000 hotX=2.00 hotY=2.00 ", 40},
  };
  for (const auto& c : cases) {
    Convert(Tag("page", "<width>8</width><height>8</height>" + c.page));
    const XmlNode& element = **document.Node(L"page")->ReverseChildsBegin();
    const std::string texts = Texts(element);
    EXPECT_EQ(texts.substr(texts.find(' ') + 1), c.box);
    CBitmap mask;
    ASSERT_TRUE(DecodeBase64Image(element.Value(L"image/image64"), mask));
    EXPECT_EQ(mask.Width(), c.mask_width);
    EXPECT_LT(GetRValue(mask.Pixel(3, 3)), 20);
  }
}

}  // namespace
