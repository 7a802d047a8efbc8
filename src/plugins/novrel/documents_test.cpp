#include "plugins/novrel/simulated.h"

namespace {

TEST(NovrelScreen, ShowsWhatTheAnalyserMeasures) {
  const NovrelPlant plant;
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_EQ(Captions(screen), "#138 #136 #137 ");
  EXPECT_EQ(BoxShares(screen, 0), "33 33 34 33 33 ");
  EXPECT_EQ(BoxShares(screen, 2), "100 100 ");  // voltages, and the power factor
  const std::string analog = Outline(*ScreenOf(plant.Driver(), L"ANALOG").Root());
  EXPECT_TRUE(Holds(analog, "bar(III MDI MDMX)"));
  EXPECT_TRUE(Holds(analog, "V[100:bar(III VAI VAMX)]"));
}

TEST(NovrelSelection, IsOneGridOfWhatServesTheUse) {
  const NovrelPlant plant;
  plant.WriteTariff();
  const XmlDocument history = SelectionOf(plant.Driver(), kFlagStandard);
  EXPECT_EQ(Captions(history), "");
  EXPECT_TRUE(Holds(Outline(*history.Root()), "H[-3 25:V[-3 100:box(X "));
  EXPECT_TRUE(Holds(Offered(history), "PFI AE CE IE VMX1 "));
  EXPECT_TRUE(Holds(Offered(history), "PFMX MDMX VMN1 "));
  EXPECT_TRUE(Holds(Offered(SelectionOf(plant.Driver(), kFlagScreen)), "PFI MDI AE "));
  EXPECT_TRUE(Holds(Offered(SelectionOf(plant.Driver(), 0x42, L"day")), " IE DAY.XDCT@Peak:IE "));
}

TEST(NovrelSelection, CentresTheFramesOfTheExtremes) {
  const NovrelPlant plant;
  const XmlDocument extremes = SelectionOf(plant.Driver(), kFlagMaxMin);
  // A title of 4 mm, two heads and twelve lines of 6, and fifteen half gaps of 2.
  EXPECT_TRUE(Holds(Outline(*extremes.Root()), "33:V[-3 50 -118:box(#184 V[-2 -6:H["));
  EXPECT_TRUE(Holds(Offered(extremes), "MDMX VMN1 VMN2 VMN3 VMN12 VMN23 VMN31 HZMN PFMN1 "));
}

}  // namespace
