#include "core/driver_services.h"
#include "plugins/lomant/simulated.h"

namespace {

TEST(LomantScreen, ShowsMeasurementsAndStepsAlikeInBothForms) {
  LomantPlant plant;
  SetNominal(plant, L"AP", 100);
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  EXPECT_EQ(screen.Value(L"type"), L"ANALOG");
  EXPECT_EQ(Sheet(screen, 0), Sheet(ScreenOf(plant.Driver()), 0));
  EXPECT_TRUE(Holds(Captions(screen), "#138 #136 #137 #808 #809 #303 "));
  EXPECT_EQ(BoxShares(screen, 0), "20 20 20 40 42 42 16 ");
  EXPECT_EQ(BoxShares(screen, 1), "50 50 42 42 16 ");
  EXPECT_EQ(BoxShares(screen, 2), "100 ");
  EXPECT_EQ(Zones(ControlOf(screen, L"NAPI1")), "101- 75.75-101");
  EXPECT_NE(ControlOf(screen, L"ARM32A3"), nullptr);

  std::string steps;
  for (const XmlNode* label : All(*All(*screen.Root(), L"sheet")[0], L"label")) {
    if (Holds(Outline(*label), "#34728")) steps += Outline(*label);
  }
  EXPECT_TRUE(Holds(steps, "#34728 4)100:label(#34728 8)"));
  EXPECT_FALSE(Holds(steps, "#34728 9"));
}

TEST(LomantScreen, CarriesEachOfItsPicturesOnce) {
  const LomantPlant plant({{0, 50, 10, 10, 1, 1}, {1, 450, 100, 10, 1, 0}});
  const XmlDocument screen = ScreenOf(plant.Driver());
  std::set<QDWString> carried, shown;
  for (const XmlNode* child : screen.Root()->Childs()) {
    if (child->Tag() == L"image") carried.insert(child->Value(L"imageId"));
  }
  for (const XmlNode* id : All(*screen.Node(L"horizontal"), L"imageId")) shown.insert(id->Value());
  EXPECT_EQ(carried.size(), 5u);
  EXPECT_EQ(shown, carried);
}

TEST(LomantScreen, ShowsTheLimitsOfTheAlarmsThatAreOn) {
  LomantPlant plant({{0, 10, 20, 10, 1, 0}, {7, 95, 90, 10, 2, 1}, {10, 30, 0, 10, 1, 0}});
  plant.Hold(0x1801, 60), plant.Hold(0x1807, 2);  // the first has been raised
  const XmlDocument screen = ScreenOf(plant.Driver());
  const std::vector<const XmlNode*> bars = All(*screen.Root(), L"bar");
  ASSERT_EQ(bars.size(), 3u);
  EXPECT_EQ(Zones(bars[0]), "10-10 10-10 10-10");
  EXPECT_EQ(Zones(bars[1]), "0.85-0.9 0.9-0.95 0.95-1");
  EXPECT_EQ(Zones(bars[2]), "-30-0 0-30 30-60");
  EXPECT_TRUE(Holds(Sheet(screen, 6), "label(NC)"));
  EXPECT_TRUE(Holds(Sheet(screen, 7), "5:V[50 -4:label(C16)"));

  // A reading, its caption and its date are shown once there is one.
  std::string ranges;
  for (const XmlNode* range : All(*ControlOf(screen, L"ALARM_TEMP_LAST"), L"end")) {
    ranges += Format("%.2f ", ReadDouble(range->Value()));
  }
  EXPECT_EQ(ranges, "2147483647.00 ");
  EXPECT_TRUE(WaitFor([&] {
    QDString xml;
    QDDriverServices::ProcessHttpDeviceSupportVarsValues(&plant.Driver(), xml);
    return xml.View().find("ALARM_TEMP_LAST</id><text><textValue><value>60.0") != xml.View().npos;
  }));
}

TEST(LomantSelection, OffersValuesAndElseTheSpectra) {
  const LomantPlant plant;
  plant.WriteTariff();
  const XmlDocument values = SelectionOf(plant.Driver(), kFlagStandard | kFlagHarmonics);
  EXPECT_EQ(Captions(values), "#3329 #128 #181 #808 #809 ");
  EXPECT_TRUE(Holds(Offered(values), "DAMX3 API1 "));
  EXPECT_TRUE(Holds(Offered(values), "COSMN AE CE IE NAE NCE NIE ARM1V1 "));
  EXPECT_TRUE(Holds(Offered(values), "ARM32V3 ARM1A1 "));
  EXPECT_TRUE(
      Holds(Sheet(SelectionOf(plant.Driver(), 0x42, L"day"), 2), "20:multiCheck(#568 (-) * NIE)"));
  EXPECT_EQ(Captions(SelectionOf(plant.Driver(), kFlagHarmonics)), "#562 ");
  for (const uint32_t use : {kFlagEvent, kFlagScreen, kFlagReport}) {
    EXPECT_EQ(Captions(SelectionOf(plant.Driver(), use)), "#3329 #128 #181 #808 #809 ");
  }
  EXPECT_TRUE(Holds(Offered(SelectionOf(plant.Driver(), kFlagMaxMin)), "ACPMX3 ACPMX PFMN1 "));
}

}  // namespace
