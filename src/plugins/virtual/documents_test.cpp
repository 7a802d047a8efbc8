#include "plugins/virtual/simulated.h"

namespace {

TEST(CalculatedScreen, ListsWhatScreensMayShowByTitle) {
  const CalculatedPlant plant(Calculated("DOSE", "gamma", "<units>mg</units>") +
                              Calculated("DO1", "beta") + Calculated("DIFF", "Alpha. one") +
                              Calculated("BROKEN", "delta", "<value>1+</value>"));
  const XmlDocument screen = ScreenOf(plant.Group(), L"ANALOG");
  EXPECT_STREQ(screen.Value(L"device"), L"Plant B");
  EXPECT_STREQ(screen.Value(L"type"), L"TEXT");
  EXPECT_EQ(Outline(*screen.Root()),
            "V[-3 -4:H[-3 100:status -3] "
            "25 -3 -4:H[20 40:label(Alpha. one) -3 20:value(DIFF) 20] "
            "25 -3 -4:H[20 40:label(beta) -3 20:digitalValue(DO1) 20] "
            "25 -3 -4:H[20 40:label(gamma ( mg )) -3 20:value(DOSE) 20] 25 -3]");
}

TEST(CalculatedDocuments, SayWhenNoVariableFits) {
  const CalculatedPlant plant(Calculated("BROKEN", "delta", "<value>1+</value>"));
  EXPECT_NE(Outline(*ScreenOf(plant.Group()).Root()).find("#34502"), std::string::npos);
  const XmlDocument selection = SelectionOf(plant.Group(), kFlagForcible);
  ASSERT_TRUE(selection.IsOK());
  EXPECT_EQ(Outline(*selection.Root()), "H[-3 100:label(#34295) -3]");
}

TEST(CalculatedSelection, KeepsTheDriversOrderAndHasAllOnlyForLoggedKinds) {
  const CalculatedPlant plant(Calculated("Z", "z") +
                              Calculated("LIVE", "m", "<value>[Meter.V]</value>") +
                              Calculated("A", "a"));
  plant.WriteTariff();
  plant.WriteTariff(L"C:\\Out.XDCT");
  const struct {
    uint32_t mask;
    const wchar_t* tariff;
    const char* offered;
    size_t labels;
  } cases[] = {
      {kFlagScreen | kFlagReport, L"", "Z LIVE A ", 3},
      {kFlagStandard | kFlagDiscriminable, L"..\\Out", "Z A ", 3},
      {kFlagDiscriminable, L"day",
       "Z DAY.XDCT@Peak:Z DAY.XDCT@Valley:Z A DAY.XDCT@Peak:A DAY.XDCT@Valley:A ", 2},
  };
  for (const auto& c : cases) {
    const XmlDocument selection = SelectionOf(plant.Group(), c.mask, c.tariff);
    EXPECT_STREQ(selection.Value(L"device"), L"R$CAL_Plant B");
    EXPECT_EQ(Offered(selection), c.offered);
    EXPECT_EQ(All(*selection.Root(), L"multiCheck").size(), c.labels) << c.offered;
  }
}

}  // namespace
