#include "plugins/corrin/setup_forms.h"
#include "plugins/testing/analysers.h"
#include "plugins/testing/setup_forms.h"
#include "support/driver_types.h"

namespace {

class CorrinDocuments : public testing::Test {
 protected:
  CorrinDocuments() { plant_.Start(); }
  PluginPlant plant_{driver_type::kCorrin};
};

TEST_F(CorrinDocuments, ShowFiftyOrdersOfVoltageAndCurrent) {
  const XmlDocument text = ScreenOf(plant_.Driver());
  EXPECT_EQ(Captions(text), "#138 #808 #809 ");
  // The names of the phases stand above their columns.
  EXPECT_TRUE(Holds(Sheet(text, 0), "H[-3 36 16:label(L1) -2 16:label(L2) -2 16:label(L3) -2 16:"));
  EXPECT_TRUE(Holds(Sheet(text, 0), " -2 16:value(AI1) -2 16:value(AI2) -2 16:value(AI3) -2 16 "));
  EXPECT_TRUE(Holds(Sheet(text, 1), "20:value(ARM50V1) -2 20:value(ARM50V2) -2 20:value(ARM50V3)"));
  const std::string analog = Outline(*ScreenOf(plant_.Driver(), L"ANALOG").Root());
  EXPECT_TRUE(Holds(analog, "33:bar(L1 HZI)"));
  EXPECT_TRUE(Holds(analog, "34:bar(50 ARM50A2)"));
}

TEST_F(CorrinDocuments, OfferValuesToReportsAndSpectraToHarmonicGraphs) {
  const XmlDocument report = SelectionOf(plant_.Driver(), kFlagReport);
  EXPECT_EQ(Captions(report), "#3329 #808 #809 ");
  EXPECT_TRUE(Holds(Offered(report), "DVI3 HZI AI1 "));
  EXPECT_TRUE(Holds(Offered(report), "ARM50V3 ARM1A1 "));
  const XmlDocument spectra = SelectionOf(plant_.Driver(), kFlagHarmonics);
  EXPECT_EQ(Captions(spectra), "#562 ");
  EXPECT_EQ(Offered(spectra), "ARMA1 ARMA2 ARMA3 ARMV1 ARMV2 ARMV3 ");
}

TEST_F(CorrinDocuments, OfLimitsAndUnitsAskForEveryBoxOnce) {
  const std::string limits = LimitBoxesOf<QDLimitsXmlCreatorCorrin>(plant_.Driver());
  EXPECT_EQ(std::ranges::count(limits, ' '), 106);
  EXPECT_TRUE(Holds(limits, "A9 DA DV HZ V1 V10 "));
  EXPECT_EQ(UnitBoxesOf<QDUnitsXmlCreatorCorrin>(plant_.Driver()), "V HZ D ARM A ");
}

}  // namespace
