#include "plugins/energy_meters/simulated.h"

namespace {

using driver_type::kSorvan, driver_type::kUlvane;

void ExpectParts(const XmlDocument& document, std::initializer_list<const char*> parts) {
  const std::string outline = Outline(*document.Root());
  for (const char* part : parts) {
    EXPECT_NE(outline.find(part), outline.npos) << part << " in " << outline;
  }
}

TEST(UlvaneScreen, HasOneFormAndClosesUpInTwoQuadrants) {
  const MeterPlant plant(kUlvane, {{MeterPlant::kQuadrants, 0}});
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  EXPECT_EQ(screen.Node(L"type"), nullptr);
  ExpectParts(screen, {("-3 34:H[25 50:box(#181 -  #32271 V[16 "
                        "-4:H[-3 40:label(#129 (kWh)) -3 60:value(AE) -3] 33 "
                        "-4:H[-3 40:label(#131 (kvarLh)) -3 60:value(IE) -3] 33 "),
                       "-3 33:H[25 50:box(#33867 -  #32271 ", "60:value(PCE)",
                       "-3 33:H[25 50:box(#571 ", "40:label(#573 2) -3 60:digitalValue(DO2)"});
  EXPECT_EQ(ControlOf(screen, L"NAE"), nullptr);
}

TEST(SorvanScreen, MarksTheColumnOfTheTariffThatCounts) {
  const MeterPlant plant(kSorvan, {{MeterPlant::kWorkingMode, 1}});
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_EQ(screen.Node(L"type"), nullptr);
  const auto markers = All(*screen.Root(), L"valueCondition");
  ASSERT_EQ(markers.size(), 6u);
  for (size_t i = 0; i < markers.size(); ++i) {
    EXPECT_EQ(ReadDouble(All(*markers[i], L"begin").at(0)->Value()), i % 3 + 1);
    EXPECT_EQ(All(*markers[i], L"imageId").at(0)->Value(), screen.Value(L"image/imageId"));
  }
  ExpectParts(screen,
              {"-4:label(T2) -3 -4:value(NAET2) 50 -3 -4:value(NIET2) 50 -3 -4:value(NCET2)",
               "20:V[-3 -5 -2 -4:label(#32944) -3 -4:value(PAE) ", "33:H[100:box(#571 "});
}

TEST(SorvanScreen, HasUnitsAlsoWithoutATotal) {
  const MeterPlant plant(kSorvan, {{MeterPlant::kWorkingMode, 1}, {MeterPlant::kQuadrants, 0}});
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_EQ(ControlOf(screen, L"NAE"), nullptr);
  ExpectParts(screen, {"box(#181 -  #32270 H[-3 15:V[-5 -12 -4:label(#129 ( kWh )) "});
}

TEST(SorvanScreen, ShowsEachInputAsItIsUsed) {
  const MeterPlant plant(kSorvan, {{1122, 1}});
  ExpectParts(ScreenOf(plant.Driver()),
              {"50:box(#570 V[25 -4:H[-3 40:label(#32065 1) -3 60:value(C1) -3] "
               "50 -4:H[-3 40:label(#572 2) -3 60:digitalValue(DI2) -3] 25])",
               "85:H[-3 50:V["});
}

TEST(UlvaneSelection, HasAColumnOfPartialsOnlyWhereTheyServe) {
  const MeterPlant plant(kUlvane, {{MeterPlant::kQuadrants, 0}});
  plant.WriteTariff();
  const XmlDocument live = SelectionOf(plant.Driver(), kFlagScreen);
  EXPECT_EQ(Offered(live), "AE IE CE DO1 DO2 PAE PIE PCE ");
  ExpectParts(live, {"34:V[", "-6:multiCheck(#573 2 DO2) 14]", "check(PCE) 50] 14 -6 14 -6 14]"});
  ExpectParts(SelectionOf(plant.Driver(), 0x22, L"day"),
              {"H[-3 17 33:V[", "multiCheck(#568 (+) * IE)",
               "check(IE DAY.XDCT@Peak:IE DAY.XDCT@Valley:IE)", "label(#32400)"});
}

TEST(SorvanSelection, HasAColumnForEachTariff) {
  const MeterPlant plant(kSorvan, {{MeterPlant::kWorkingMode, 1}});
  ExpectParts(SelectionOf(plant.Driver(), kFlagReport),
              {"H[-3 1 30:V[", "multiCheck(#567 (-) NCE NCET1 NCET2 NCET3)",
               "17:V[-3 100:box(Tariff 3 H[-3 100:V[12 "
               "-6:multiCheck(#183 AET3 IET3 CET3 NAET3 NIET3 NCET3) 16 "});
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagForcible)), "refused");
}

}  // namespace
