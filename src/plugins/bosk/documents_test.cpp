#include "plugins/bosk/setup_forms.h"
#include "plugins/testing/analysers.h"
#include "plugins/testing/setup_forms.h"
#include "support/driver_types.h"

namespace {

TEST(BoskDocuments, ShowWhatModelAndCardHave) {
  PluginPlant plant(driver_type::kBosk, "<Model>T8k1</Model><Card>REDMAX</Card>");
  plant.Start();
  plant.WriteTariff();
  for (const wchar_t* form : {L"TEXT", L"ANALOG"}) {
    const XmlDocument screen = ScreenOf(plant.Driver(), form);
    for (const wchar_t* code : {L"ANI", L"DVI1", L"NAET3", L"MDIT2"})
      EXPECT_TRUE(ControlOf(screen, code));
  }
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagEvent)),
            Offered(SelectionOf(plant.Driver(), kFlagScreen)));
  EXPECT_TRUE(Holds(Offered(SelectionOf(plant.Driver(), kFlagScreen)), "NIET3 MDIT1 "));
  EXPECT_TRUE(Holds(Offered(SelectionOf(plant.Driver(), kFlagReport)), "NIET3 MDMXT1 "));
  EXPECT_TRUE(Holds(Offered(SelectionOf(plant.Driver(), 0x42, L"Day")),
                    " PFI AE DAY.XDCT@Peak:AE DAY.XDCT@Valley:AE CE "));
}

TEST(BoskDocuments, LeaveOutWhatAPlainOneLacks) {
  PluginPlant plant(driver_type::kBosk, "<Model>G6kk</Model><Card>485</Card>");
  plant.Start();
  EXPECT_EQ(BoxShares(ScreenOf(plant.Driver()), 0), "33 33 34 100 ");
  EXPECT_EQ(LimitBoxesOf<QDLimitsXmlCreatorBosk>(plant.Driver()),
            "A AP CP HZ IP MD PF VA VPN VPP ");
  EXPECT_EQ(UnitBoxesOf<QDUnitsXmlCreatorBosk>(plant.Driver()), "V HZ A AP-VA CP-IP ");
}

}  // namespace
