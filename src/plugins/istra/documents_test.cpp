#include "plugins/istra/simulated.h"

using namespace istra;

namespace {

TEST(IstraScreen, WeighsTheBoxesThatTheModelHas) {
  {
    const Plant plant({.morquel = true});
    const XmlDocument screen = ScreenOf(plant.Driver());
    EXPECT_EQ(Captions(screen), "#138 #136 #137 #562 ");
    EXPECT_EQ(BoxShares(screen, 0), "28 28 28 16 33 33 11 11 12 ");
    EXPECT_EQ(BoxShares(screen, 2), "50 50 42 42 16 ");
    EXPECT_TRUE(Holds(Sheet(screen, 0), "33:value(VAE) -3 33:value(NVAE) -3]"));
    EXPECT_TRUE(Holds(Sheet(screen, 2), "64:value(AIMN1)"));
    EXPECT_TRUE(Holds(Sheet(screen, 3), "20:value(ARM15V3) -3] 3 5]) -3] -3 50:V["));
  }
  const Plant plant({.options = {}, .demand = 0});
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_EQ(Captions(screen), "#138 #136 #137 ");
  EXPECT_EQ(BoxShares(screen, 0), "32 32 36 42 42 ");  // a seventh stays empty
  EXPECT_EQ(BoxShares(screen, 1), "50 50 48 52 ");
}

TEST(IstraScreen, ColoursATemperatureByItsLimitsInBothForms) {
  Plant plant({.morquel = true});
  SetNominal(plant, L"AI1", 40);
  EXPECT_EQ(Zones(ControlOf(ScreenOf(plant.Driver()), L"AII1")), "-39.6 40.4- 39.6-40.4");
  EXPECT_NE(Zones(ControlOf(ScreenOf(plant.Driver(), L"ANALOG"), L"AII1")), "-");
}

TEST(IstraScreen, PairsConsumedAndGeneratedEachWithItsOwnLimits) {
  Plant plant({.demand = 2});
  SetNominal(plant, L"AP", 100);
  SetNominal(plant, L"NAP", 200);
  const XmlDocument text = ScreenOf(plant.Driver()), analog = ScreenOf(plant.Driver(), L"ANALOG");
  EXPECT_EQ(Zones(ControlOf(text, L"API1")), "101- 75.75-101");
  EXPECT_EQ(Zones(ControlOf(text, L"NAPI")), "606- 454.5-606");
  EXPECT_EQ(Zones(ControlOf(analog, L"API")), "303-303.75 227.25-303");
  EXPECT_EQ(Zones(ControlOf(analog, L"NAPI2")), "202-202.5 151.5-202");

  const std::string outline = Outline(*analog.Root());
  EXPECT_TRUE(
      Holds(outline, "-2 33:H[-3 50:bar(L3 MDI3 MDMX3) -3 50:bar(L3 NMDI3 NMDMX3) -3] -2 1]"));
  EXPECT_TRUE(Holds(
      outline, "-2 100:H[-3 50:bar(III COSI COSMX COSMN) -3 50:bar(III NCOSI NCOSMX NCOSMN) -3]"));
  EXPECT_TRUE(Holds(outline, "box(#808 V["));
  EXPECT_TRUE(Holds(outline, "33 -4:H[-3 50:label(#32270) -3 50:value(NAE) -3] 33]"));
}

TEST(IstraSelection, HasThePagesOfTheUseAndOutputsForLiveOnesOnly) {
  const Plant plant({.morquel = true, .options = {kHasHarmonics, kHasSecondOutput}});
  plant.WriteTariff();
  const XmlDocument live = SelectionOf(plant.Driver(), kFlagScreen);
  EXPECT_EQ(Captions(live), "#825 #128 #181 #808 #809 ");
  EXPECT_TRUE(Holds(Offered(live), "DAI3 MDI NMDI AII1 DO2 VMX1 "));
  EXPECT_TRUE(Holds(Sheet(live, 0), "multiCheck(#573 2 DO2)"));
  EXPECT_TRUE(Holds(Sheet(live, 1), "multiCheck(#32961 (-) NCOSI NCOSMX NCOSMN)"));
  EXPECT_TRUE(Holds(Offered(SelectionOf(plant.Driver(), kFlagEvent)), "DO2"));
  EXPECT_FALSE(Holds(Offered(SelectionOf(plant.Driver(), kFlagReport)), "DO2"));
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagHarmonics)),
            "ARMA1 ARMA2 ARMA3 ARMV1 ARMV2 ARMV3 ");
  EXPECT_TRUE(
      Holds(Offered(SelectionOf(plant.Driver(), 0x42, L"day")), " NVAE DAY.XDCT@Peak:NVAE "));
  EXPECT_TRUE(
      Holds(Offered(SelectionOf(plant.Driver(), kFlagMaxMin)), "NCOSMX MDMX NMDMX AIMX1 VMN1 "));
}

}  // namespace
