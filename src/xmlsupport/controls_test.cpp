#include <gtest/gtest.h>

#include "tools/xml/xml_document.h"
#include "tools/xml/xml_testing.h"
#include "xmlsupport/button_controls.h"
#include "xmlsupport/drawn_controls.h"
#include "xmlsupport/input_controls.h"

namespace {

using namespace screen;

// "tag: child=text ...", for a screen of 96 dots an inch. Fonts are told by their name alone.
std::string Written(const Piece& piece) {
  QDDriverLayoutMetrics metrics;
  metrics.SetupMetrics(96, 96, 13);
  QDScreenWriter out(metrics);
  piece.Get()->CreateXmlDocument(out, 7);
  XmlDocument document;
  if (!document.Parse(std::string(out.Xml()).c_str())) return "damaged: " + std::string(out.Xml());
  std::string text = Texts(*document.Root());
  const std::string usual =
      " size=100.00 style=NORMAL horizontalAlign=CENTER verticalAlign=CENTER color=000000";
  for (size_t at; (at = text.find(usual)) != std::string::npos;) text.erase(at, usual.size());
  return WideToUtf8(document.Root()->Tag().View()) + ": " + text;
}

template <typename Control>
Piece Filled(void (*fill)(Control&)) {
  Control control;
  fill(control);
  return control;
}

TEST(QDText, WritesEachKindOfPiece) {
  const std::pair<QDText, const char*> cases[] = {
      {TextId(436) + L"ids_ <", "<textId>IDS_00436</textId><textStr>ids_ &lt;</textStr>"},
      {QDText(L"a") + TextId(573).AddTextParam(L"IDS_00001").AddTextParam(5),
       "<textStr>a</textStr><textParams><textId>IDS_00573</textId><paramId>IDS_00001</paramId>"
       "<paramInteger>5</paramInteger></textParams>"},
      {QDText(12.345, 1, true, 0, 3),
       "<textValue><value>12.345000</value><decimals>1</decimals><thousandSeparator>T"
       "</thousandSeparator><rightPadding>3</rightPadding></textValue>"},
      {QDText(QDDateTime()), ""},
      {QDText::FromUtf8("<textStr>a&amp;b</textStr>"), "<textStr>a&amp;b</textStr>"},
      {QDText::FromUtf8("<text>abc</text>"), ""},
      {QDText::FromUtf8("<text"), "<textStr>&lt;text</textStr>"},
  };
  for (const auto& [text, xml] : cases) EXPECT_EQ(text.Xml(), xml);
}

TEST(QDDriverLayout, TurnsLengthsIntoWholeMillimetresOfItsAxis) {
  const Piece label = Label();
  const std::string written = " enabled=T name=Arial ";
  EXPECT_EQ(Written(Horizontal{-5, 0, 50, kGap, LAYOUT_GAP_LABEL_EDIT, {kLabelLine, label}}),
            "horizontal: size=7 size=-6 size=0 size=50 size=-3 size=0 size=0" + written);
  EXPECT_EQ(Written(Vertical{LAYOUT_GAP_LABEL_EDIT, {30, Piece()}, {kBarLine, label}}),
            "vertical: size=7 size=-1 size=30 size=-12" + written);
  const Vertical inner{kGap, 10, {20, Vertical{LAYOUT_GAP_BIG}}};
  EXPECT_TRUE(Written(Vertical{{kOwnSize, inner}}).starts_with("vertical: size=7 size=-14 "));
  EXPECT_TRUE(Written(Horizontal{{kOwnSize, inner}}).starts_with("horizontal: size=7 size=0 "));
  const Box frame(L"Title", Horizontal{{50, Vertical{-5}}, {50, inner}});
  EXPECT_TRUE(Written(Vertical{{kOwnSize, frame}}).starts_with("vertical: size=7 size=-18 "));
}

TEST(QDDriverLayout, MakesTheEightCommonControlsByTheirType) {
  Vertical column;
  for (int type = 0; type <= 9; ++type) {
    const QDDriverControl* control = column.AddControl(type, 10);
    EXPECT_EQ(control ? control->Type() : 0, type <= 8 ? type : 0);
  }
  EXPECT_EQ(column.RelativeSize(), 80);
}

std::string Bounds(const std::vector<Zone>& zones) {
  const auto bound = [](std::optional<double> x) { return x ? Format("%.1f", *x) : ""; };
  std::string text;
  for (const Zone& zone : zones) {
    const char* colour = zone.bar == kRed ? "red" : zone.bar == kYellow ? "yellow" : "green";
    text += Format("%s %s-%s, ", colour, bound(zone.begin), bound(zone.end));
  }
  return text;
}

TEST(ValueControls, AreColouredByTheirLimits) {
  const struct {
    Limits limits;
    int factor;
    const char *value, *bar;
  } cases[] = {
      {{kBothLimits | kInPercent, 230, 10, 20, 10, 20},
       0,
       "red -184.0, yellow 184.0-207.0, yellow 253.0-276.0, red 276.0-, green 207.0-253.0, ",
       "red 172.5-184.0, yellow 184.0-207.0, yellow 253.0-276.0, red 276.0-287.5, "
       "green 207.0-253.0, "},
      {{kBothLimits | kInPercent, -18, 10, 20, 10, 20},
       0,
       "red --21.6, yellow -21.6--19.8, yellow -16.2--14.4, red -14.4-, green -19.8--16.2, ",
       "red -22.5--21.6, yellow -21.6--19.8, yellow -16.2--14.4, red -14.4--13.5, "
       "green -19.8--16.2, "},
      {{kUpperLimits | kInPercent, -10, 20, 20},
       0,
       "red -8.0-, green -10.0--8.0, ",
       "red -8.0--7.5, green -10.0--8.0, "},
      {{kUpperLimits | kInPercent, 10000, 20, 20},
       -3,
       "red 12.0-, green 9.0-12.0, ",
       "red 12.0-12.5, green 9.0-12.0, "},
      {{kPowerFactor, 1, -0.9, -0.8, 0.9, 0.8},
       3,
       "red 0.0-0.8, yellow 0.8-0.9, yellow 1.1-1.2, red 1.2-2.0, green 0.9-1.1, ",
       "red 0.0-0.8, yellow 0.8-0.9, yellow 1.1-1.2, red 1.2-2.0, green 0.9-1.1, "},
      {{kBothLimits, 0}, 0, "", ""},
  };
  for (const auto& c : cases) {
    QDDriverControlValue value;
    value.AddVariable({L"M.V", 0, c.factor});
    value.SetLimits(c.limits);
    EXPECT_EQ(Bounds(value.zones), c.value);
    QDDriverControlBar bar;
    bar.AddVariable({L"M.V", 0, c.factor}, kTop, kCenter);
    bar.SetLimits(c.limits);
    EXPECT_EQ(Bounds(bar.zones), c.bar);
  }
}

TEST(QDDriverControl, WritesItsChildrenInOrder) {
  const std::pair<Piece, const char*> cases[] = {
      {Filled<Label>([](auto& c) {
         c.id = L"a";
         c.tooltip = L"tip";
         c.border = {{2, kRed}};
       }),
       "label: id=a size=7 enabled=T textStr=tip name=Arial width=2 color=0000FF "},
      {Filled<QDDriverControlValue>([](auto& c) {
         c.AddVariable({L"M.DO1", 0x3F});
       }),
       "digitalValue: type=NORMAL size=7 enabled=T name=Arial id=M.DO1 type=63 isSelectionable=F "},
      {Filled<QDDriverControlValue>([](auto& c) {
         c.mode = kPowerFactor;
         c.AddNumericVariable({L"M.DO1", 0x40, -3, 1});
         c.AddCondition(L"M.ST", std::nullopt, 2);
       }),
       "value: type=PF size=7 enabled=T name=Arial id=M.DO1 type=64 isSelectionable=T factor=-3 "
       "decimals=1 begin=0.0 end=2.0 textColor=000000 id=M.ST end=2.00 "},
      {Filled<QDDriverControlValue>([](auto& c) {
         c.AddNumericVariable({L"M.API", 0, -3, 4});
         c.zones = {{0.0027, 36.66663}, {0, 230}};
       }),
       "value: type=NORMAL size=7 enabled=T name=Arial id=M.API type=0 isSelectionable=F factor=-3 "
       "decimals=4 begin=0.0027 end=36.667 begin=0.000 end=230.000 "},
      {Filled<QDDriverControlBar>([](auto& c) {
         c.horizontal = false;
         c.annotations = {{5, L"x", kLeft, kTop}};
       }),
       "bar: size=7 enabled=T name=Arial orientation=VERTICAL margin=5 width=-4 type=NORMAL "
       "barColor=00FF00 textColor=000000 value=5.000 textStr=x position=LEFT align=TOP "},
      {HiddenBox(Vertical{5}), "box: size=7 enabled=T name=Arial hide=T size=5 "},
      {Filled<QDDriverControlTab>([](auto& c) {
         c.tabs = {{Vertical{5}}};
         c.AddTab({}, 1, L"missing");
       }),
       "tab: size=7 enabled=T defaultSheet=0 size=5 "},
      {Filled<QDDriverControlCheck>([](auto& c) {
         c.variables = {L"A.X", L"A.Y"};
         c.state = false;
       }),
       "check: size=7 enabled=T horizontalAlign=CENTER verticalAlign=CENTER state=UNCHECKED id=A.X "
       "id=A.Y "},
      {Filled<QDDriverControlEdit>([](auto& c) {
         c.value = L"12";
         c.password = true;
         c.SetupNumeric(2, -5, 5);
       }),
       "edit: size=7 enabled=T name=Arial type=NUMERIC password=T value=MQAyAAAAAAA= decimals=2 "
       "maxValue=5.000 minValue=-5.000 "},
      {Filled<QDDriverControlComboBox>([](auto& c) {
         c.options = {{1, L"a", true, "<data><k>v</k></data>"}, {std::nullopt, L"b"}};
       }),
       "comboBox: size=7 enabled=T name=Arial value=1.000 textStr=a selected=T k=v textStr=b "},
      {Filled<QDDriverControlCondition>([](auto& c) {
         c.default_objects = {{.picture = QDWString(L"pic"), .horizontal_align = 3}};
         EXPECT_FALSE(c.NewCondition(L"M.V", 2, 1, {{L"never"}}));
         c.NewCondition(L"M.V", 1, 1, {{L"on"}});
       }),
       "valueCondition: size=7 enabled=T id=M.V begin=1.00 end=1.00 textStr=on name=Arial "
       "imageId=pic verticalAlign=CENTER "},
      {Filled<QDDriverControlForceValues>([](auto& c) {
         c.variables = {{L"M.ST", 16}};
         c.conditions = {{L"M.ST", 3, 3}};
         c.request_message = L"Sure?";
       }),
       "forceValues: size=7 enabled=T name=Arial button=T id=M.ST value=16.00 type=DIRECT id=M.ST "
       "begin=3.00 end=3.00 textStr=Sure? "},
      {Filled<QDDriverControlShowLogger>([](auto& c) {
         c.table = true;
         c.period = 9;
         c.group_by = 3;
         c.begin = c.end = QDDateTime::UTC();
       }),
       "showTable: size=7 enabled=T name=Arial button=T period=2678400 groupBy=3MONTH "},
      {Filled<QDDriverControlFasorGraph>([](auto& c) {
         c.horizontal_align = 3;
         c.fixed_fasors = {{{1, kRed}, 100, 120}};
         c.fasors = {{{2, kGreen, L"V", false}, L"M.V", L"M.D"}};
       }),
       "fasorGraph: size=7 enabled=T name=Arial verticalAlign=CENTER hasXAxis=T hasYAxis=T "
       "scaleId=V width=2 color=00FF00 hasArrow=F module=M.V degrees=M.D width=1 color=0000FF "
       "hasArrow=T module=100.00 degrees=120.00 "},
      {Filled<QDDriverControlParkingDisplay>([](auto& c) { c.arrow_type = 7; }),
       "parkingDisplay: size=7 enabled=T maintainAspectRatio=T horizontalAlign=CENTER "
       "verticalAlign=CENTER arrowType=NONE digits=3 digitColor=00C0FF displayAnimation=F "},
      {Filled<QDDriverControlCfgVarLimit>([](auto& c) { c.limits.kinds = kUpperLimits; }),
       "cfgVarLimit: size=7 enabled=T name=Arial type=2 value=0.000 maxValue=2147483647.000 "
       "minValue=0.000 maxWarning=1.000 maxDanger=1.000 "},
      {QDDriverControlCfgTransformationRelation(L"r", Vertical{5}),
       "cfgTransformationRelation: size=7 enabled=T name=Arial id=r "
       "firstFormuleMaxValue=2147483647.000 secondFormuleMaxValue=2147483647.000 size=5 "},
  };
  for (const auto& [piece, expected] : cases) EXPECT_EQ(Written(piece), expected);
}

}  // namespace
