#include "plugins/iomodules/simulated.h"
#include "plugins/testing/posted.h"
#include "tools/pictures.h"
#include "web/server_testing.h"

namespace {

// "DI1 DI2 "
std::string Codes(const char* prefix, int first, int last) {
  std::string codes;
  for (int n = first; n <= last; ++n) codes += Format("%s%d ", prefix, n);
  return codes;
}

using Fields = std::vector<std::pair<const char*, const char*>>;

Fields Scaled(const char* zero, const char* full_scale, const char* type) {
  return {{"zero", zero}, {"fullScale", full_scale}, {"type", type}};
}

class ModulesOnTheWeb : public testing::Test {
 protected:
  int Put(const std::string& items, const std::string& type = "INPUTSOUTPUTS") const {
    return web_
        .Ask("devices/writeSetup.xml?type=OTHER?id=Meter?type=" + type,
             "<form>" + items + "</form>")
        .status;
  }
  ServedWeb::Answer Get(const std::string& type = "INPUTSOUTPUTS") const {
    return web_.Ask("devices/readSetup.xml?id=Meter?cxDpi=1?cyDpi=1?fontHeight=1?type=" + type);
  }

  const ServedWeb web_;
};

TEST(HadrelScreen, HasABoxForEachAnalogInputAboveTheDigitals) {
  HadrelPlant plant("5T10",
                    "<Inputs><Input><Num>1</Num><Description>Tank</Description><Unit>bar</Unit>"
                    "</Input></Inputs>");
  plant.configuration.Root()->SetValue(L"ViewSetups/ViewSetup?DriverId=2?/Check?Var=AII2?/Nominal",
                                       100);
  plant.configuration.Publish();
  const XmlDocument text = ScreenOf(plant.Driver()), analog = ScreenOf(plant.Driver(), L"ANALOG");
  EXPECT_TRUE(Shows(text,
                    "-15:H[50:box(Tank V[50 -4:H[-3 40:label(Tank ( bar )) -3 60:value(AII1) -3] "
                    "50]) -3 50:box(#565 2 V["));
  EXPECT_TRUE(Shows(text, "100:H[50:box(#570 V["));
  EXPECT_TRUE(Shows(text, "36:label(#573 18) -3 64:digitalValue(DO18)"));
  EXPECT_EQ(ControlOf(text, L"AII3"), nullptr);
  EXPECT_EQ(Zones(ControlOf(text, L"AII2")), "-99 101- 99-101");
  EXPECT_TRUE(Shows(analog, "-25:H[50:box(Tank V[-2 100:H["));
  EXPECT_TRUE(Shows(analog, "60:bar(AII2)"));
}

TEST(HadrelSelection, OffersOutputsAndDigitalsOnlyForLiveUses) {
  const HadrelPlant plant;
  const std::string inputs = Codes("AII", 1, 8);
  const XmlDocument screens = SelectionOf(plant.Driver(), kFlagScreen);
  EXPECT_EQ(Offered(screens), inputs + "AOI1 AOI2 " + Codes("DI", 7, 18) + Codes("DO", 9, 18));
  for (const char* part :
       {"V[28:H[100:box(#540", "14:H[100:box(#541", "30:H[100:box(#571 -  Quarnel V[",
        "-4:H[2 16:check(13 DI13) -2 16:check(14 DI14)"}) {
    EXPECT_TRUE(Shows(screens, part));
  }
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagEvent)), Offered(screens));
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagReport)), inputs);
  EXPECT_FALSE(Shows(SelectionOf(plant.Driver(), kFlagStandard), "multiCheck"));
  EXPECT_TRUE(Shows(SelectionOf(plant.Driver(), 0x1FFC0), "H[25 50:multiCheck(#183 AII1 "));
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagForcible)), "refused");
}

TEST_F(ModulesOnTheWeb, HadrelMergesTheValidChannelsOfAForm) {
  HadrelPlant plant("T510", "<Inputs><Input><Num>5</Num><Unit>m</Unit></Input></Inputs>");
  Fields level = Scaled("4", "4", "1.9");
  level.insert(level.end(), {{"description", "Old"}, {"description", "Level"}, {"unit", "cm"}});
  const std::string refused[] = {
      PostedChannel("analogOutput", 3, level),
      PostedChannel("analogOutput", 1, level),  // without a span
      PostedChannel("analogOutput", 1,
                    Scaled("0", "0.0000001", "0")),  // whose span would not be stored
      PostedChannel("analogInput", 9, level),
      PostedChannel("analogInput", 1, level, "meter"),
      PostedChannel("analogInput", 1, Scaled("20", "4", "0")),
      PostedChannel("analogInput", 1, Scaled("0", "65536", "0")),
      PostedChannel("analogInput", 1, Scaled("-65536", "0", "0")),
      PostedChannel("analogInput", 1, Scaled("0", "1", "3")),
      PostedChannel("analogInput", 1, Scaled("0", "1", "-1")),
      PostedChannel("analogInput", 1, {{"fullScale", "1"}, {"type", "0"}}),
      PostedChannel("analogInput", 1, {{"zero", "0"}, {"fullScale", "1"}}),
  };
  std::string form = PostedChannel("analogInput", 3, level) +
                     PostedChannel("analogOutput", 2, Scaled("", "10", "2"));  // from 0
  for (const std::string& item : refused) form += item;

  EXPECT_EQ(Get().status, 501);
  EXPECT_EQ(Put(form, "LIMIT"), 400);
  EXPECT_EQ(Put(form + PostedChannel("analogInput", 1, Scaled("0,5", "2", "0"))), 400);
  EXPECT_FALSE(plant.configuration.Dirty());
  EXPECT_EQ(Put(form), 204);
  EXPECT_TRUE(Shows(ScreenOf(plant.Driver()), "label(Level ( cm ))"));
  plant.Restart();
  EXPECT_EQ(Channels(plant, L"Inputs"),
            "Num=5 Unit=m Num=3 Description=Level Unit=cm Zero=4.000000 FullScale=4.000000 "
            "Type=4-20 mA ");
  EXPECT_EQ(Channels(plant, L"Outputs"), "Num=2 Zero=0.000000 FullScale=10.000000 Type=0-? V ");
}

TEST(FennickScreen, ShowsEachContactOpenOrClosed) {
  const FennickPlant plant;
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  EXPECT_STREQ(screen.Value(L"type"), L"TEXT");
  EXPECT_TRUE(Shows(screen, "100:H[50:box(#570 V[2 12:H[-3 70:label(#572 1) -3 -19:"));
  EXPECT_TRUE(Shows(screen, "50:box(#571 V[25:H[-3 70:label(#573 1)"));
  EXPECT_NE(ControlOf(screen, L"DO4"), nullptr);

  const std::vector<const XmlNode*> conditions = All(*screen.Root(), L"condition");
  ASSERT_EQ(conditions.size(), 24u);
  for (const auto& [value, number] : {std::pair(0, 1659), {1, 1658}}) {
    EXPECT_EQ(ReadDouble(conditions[value]->Value(L"begin")), value);
    const std::vector<const XmlNode*> ids = All(*conditions[value], L"imageId");
    ASSERT_EQ(ids.size(), 1u);
    const XmlNode* image = screen.Root()->NodeV(L"image?imageId=%s?", ids[0]->Value().Text());
    ASSERT_NE(image, nullptr);
    QDString expected;
    EncodedBmpImage(expected, number);
    EXPECT_EQ(WideToUtf8(image->Value(L"image64").View()), expected.View());
  }
}

TEST(FennickSelection, OffersAllChannelsForLiveUses) {
  const FennickPlant plant;
  const XmlDocument screens = SelectionOf(plant.Driver(), kFlagScreen);
  EXPECT_EQ(Offered(screens), Codes("DI", 1, 8) + Codes("DO", 1, 4));
  EXPECT_TRUE(Shows(screens, "25:check(4 DI4)] 33 -4:H[25:check(5 DI5)"));
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagEvent)), Offered(screens));
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagReport)), "refused");
}

TEST_F(ModulesOnTheWeb, FennickTakesOnlyDescriptions) {
  const FennickPlant plant;
  const Fields fan{{"description", "Fan"}, {"unit", "m"}};
  EXPECT_EQ(Get().status, 501);
  EXPECT_EQ(Put(PostedChannel("analogOutput", 4, fan) + PostedChannel("analogOutput", 5, fan)),
            204);
  EXPECT_EQ(Channels(plant, L"Outputs"), "Num=4 Description=Fan ");
  EXPECT_TRUE(Shows(ScreenOf(plant.Driver()), "label(Fan)"));
}

TEST(GaldorScreen, HasTheCountersThatExistBelowTheOutputs) {
  for (const bool both_ways : {false, true}) {
    const GaldorPlant plant("", 16, both_ways);
    const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
    EXPECT_STREQ(screen.Value(L"type"), L"TEXT");
    EXPECT_TRUE(Shows(screen, "-3 100:H[-3 50:box(#570 V[2 12:H[-3 70:label(#572 1) -3 -19:"));
    EXPECT_TRUE(Shows(screen, "-3 50:V[50:box(#571 V[25:H[-3 70:label(#573 1)"));
    EXPECT_TRUE(Shows(screen, both_ways ? "-3 50:box(#34011 V[2 12:H[-3 70:label(#34618 1) -3 30:"
                                        : "-3 50:box(#34011 V[25:H[-3 70:label(#34013 1) -3 30:"));
    EXPECT_EQ(ControlOf(screen, L"CDP5") != nullptr, both_ways);
    EXPECT_EQ(All(*screen.Root(), L"condition").size(), 24u);
    EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagScreen)),
              Codes("DI", 1, 8) + Codes("DO", 1, 4));
    EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagReport)), "refused");
  }
}

TEST(GaldorScreen, ShowsAContactThatRestsClosedTheOtherWayRound) {
  const GaldorPlant plant(
      "<Outputs><Output><Num>2</Num><State>NORMALLY_CLOSE</State></Output></Outputs>");
  const XmlDocument screen = ScreenOf(plant.Driver());
  const auto pictures = [&](const char* output) {
    std::vector<QDWString> ids;
    for (const XmlNode* condition : All(*screen.Root(), L"condition")) {
      if (Outline(*condition).find(output) == std::string::npos) continue;
      ids.push_back(All(*condition, L"imageId").at(0)->Value());
    }
    return ids;
  };
  const std::vector<QDWString> open = pictures("DO1"), closed = pictures("DO2");
  ASSERT_EQ(open.size(), 2u);
  EXPECT_EQ(closed, (std::vector{open[1], open[0]}));
}

TEST_F(ModulesOnTheWeb, GaldorTakesThePostedListsInPlaceOfAllItsOwn) {
  const std::string outputs = "<Outputs><Output><Num>7</Num></Output></Outputs>";
  const std::string inputs =
      "<Inputs><Input><Num>3</Num><Description>A &amp; B</Description></Input></Inputs>";
  GaldorPlant plant(outputs + "<Inputs><Old>1</Old></Inputs><Inputs><Older>1</Older></Inputs>");
  EXPECT_TRUE(Get().body.ends_with("<main><Inputs><Old>1</Old></Inputs>" + outputs + "</main>"));
  EXPECT_EQ(Get("inputsoutputs").status, 501);
  EXPECT_EQ(Put(inputs, "LIMIT"), 400);
  std::string deep;
  for (int i = 0; i < 499; ++i) deep = "<Inputs>" + deep + "</Inputs>";
  EXPECT_EQ(Put(deep), 400) << "the configuration could not be loaded again";

  EXPECT_EQ(Put("<StNum>9</StNum>" + inputs), 204);
  EXPECT_TRUE(Shows(ScreenOf(plant.Driver()), "label(A & B)"));
  plant.Restart();
  EXPECT_TRUE(Get().body.ends_with("<main>" + inputs + "</main>")) << Get().body;
}

}  // namespace
