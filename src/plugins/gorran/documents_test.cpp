#include "plugins/gorran/setup_forms.h"
#include "plugins/gorran/simulated.h"
#include "plugins/testing/setup_forms.h"

namespace {

TEST(GorranScreen, HasALineOfValueAndExtremesForEachQuantity) {
  const GorranPlant plant;
  const std::string text = Outline(*ScreenOf(plant.Driver()).Root());
  EXPECT_TRUE(Holds(text, "20:value(VI1) -2 20:value(VMX1) -2 20:value(VMN1)"));
  EXPECT_TRUE(Holds(text, "20:value(MDI1) -2 20:value(MDMX1) -2 20 "));
  EXPECT_TRUE(Holds(Outline(*ScreenOf(plant.Driver(), L"ANALOG").Root()), "bar(L1 HZI HZMX HZMN)"));
}

TEST(GorranScreen, TriplesNoNominalAndShowsEnergiesInTheChosenUnit) {
  GorranPlant plant;
  SetNominal(plant, L"AP", 100);
  XmlDocument units;
  units.Parse("<UnitSetup><Unit><Name>AE</Name><Factor>6</Factor></Unit></UnitSetup>");
  plant.Driver().UpdateUserUnits(*units.Root());
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_EQ(Zones(ControlOf(screen, L"APMN1")), Zones(ControlOf(screen, L"API1")));
  EXPECT_NE(Zones(ControlOf(screen, L"API1")), "");
  EXPECT_EQ(All(*ControlOf(screen, L"AE"), L"factor").at(0)->Value(), L"-3");
  for (const wchar_t* form : {L"TEXT", L"ANALOG"}) {
    const XmlDocument asked = ScreenOf(plant.Driver(), form);
    EXPECT_EQ(All(*ControlOf(asked, L"AE"), L"decimals").at(0)->Value(), L"3");
  }
}

TEST(GorranSelection, OffersWhatServesTheUse) {
  const GorranPlant plant;
  plant.WriteTariff();
  EXPECT_TRUE(Holds(Offered(SelectionOf(plant.Driver(), kFlagEvent)), "MDI1 AE CE IE DO1 VMX1 "));
  EXPECT_TRUE(
      Holds(Offered(SelectionOf(plant.Driver(), 0x42, L"day")), "PFI1 AE DAY.XDCT@Peak:AE"));
  EXPECT_TRUE(Holds(Offered(SelectionOf(plant.Driver(), kFlagMaxMin)), "PFMX1 MDMX1 VMN1 "));
}

TEST(GorranForms, AskForTheBoxesOfWhatItHas) {
  const GorranPlant plant;
  EXPECT_EQ(LimitBoxesOf<QDLimitsXmlCreatorGorran>(plant.Driver()),
            "A AP CP DA DV HZ IP MD PF VA VPN VPP ");
  EXPECT_EQ(UnitBoxesOf<QDUnitsXmlCreatorGorran>(plant.Driver()), "V HZ D A AP-VA CP-IP AE CE-IE ");
}

}  // namespace
