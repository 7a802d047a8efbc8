#include "plugins/eskel/simulated.h"

namespace {

TEST(EskelScreen, HasTextPagesForEachKindOfValue) {
  const EskelPlant plant;
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_EQ(BoxShares(screen, 0), "33 33 34 33 33 34 ");
  EXPECT_EQ(BoxShares(screen, 1), "50 50 50 50 ");
  EXPECT_EQ(BoxShares(screen, 2), "50 50 100 ");
  const std::string values = Sheet(screen, 0);
  EXPECT_TRUE(Holds(values,
                    "sheet(#138 H[-3 50:V[-3 -4:box(H[-3 36 16:label(L1) -2 16:label(L2) -2 "
                    "16:label(L3) -2 16:label(III) -2 -3]) 100:V[33:box(#122 V[12 -4:H[-3 "
                    "36:label(#123 (V)) -2 16:value(VI1) -2 16:value(VI2) -2 16:value(VI3) -2 "));
  EXPECT_TRUE(Holds(values, "36:label(#135 (Hz)) -2 16:value(HZI) -2 16 -2 16 -2 16 -3] 13])"));
  EXPECT_TRUE(Holds(values, "36:label(#169 (A)) -2 16 -2 16 -2 16 -2 16:value(ANI) -3]"));
  EXPECT_TRUE(Holds(values, "H[-3 36:label(#573 2) -3 64:digitalValue(DO2) -3]"));
  // Sixteen orders at the left; fifteen and an empty line at the right.
  const std::string harmonics = Sheet(screen, 3);
  EXPECT_TRUE(Holds(harmonics, "box(#569 H[50:V[5 -4:H[-3 40:label(#816 (A)) -2 20:value(ARM1A1)"));
  EXPECT_TRUE(Holds(harmonics, "value(ARM16A3) -3] 5] -3 50:V[5 -4:H[-3 40:label(#564 17 (%))"));
  EXPECT_TRUE(Holds(harmonics, "value(ARM31A3) -3] 6 -5 5]]"));
}

TEST(EskelScreen, LeavesOutWhatTheAnalyserLacksAndStillFillsItsColumns) {
  EskelModel model;
  model.firmware = " 6.00 ";  // fifteen harmonics
  model.options = {10095, 10006};
  {
    const EskelPlant plant(model);
    const XmlDocument screen = ScreenOf(plant.Driver());
    EXPECT_EQ(BoxShares(screen, 0), "33 33 34 33 33 ");
    EXPECT_TRUE(Holds(Sheet(screen, 0), "]) -3 34] -3] -3])"));  // the third place stays empty
    EXPECT_TRUE(Holds(Sheet(screen, 3), "100:box(#569 V[5 3 -4:H["));
  }
  const EskelPlant plant(PlainEskel());
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_EQ(BoxShares(screen, 0), "33 33 34 100 ");
  EXPECT_EQ(Sheet(screen, 3), "no such sheet");
  const std::string analog = Outline(*ScreenOf(plant.Driver(), L"ANALOG").Root());
  EXPECT_TRUE(
      Holds(analog, "H[-3 33 -3 34:box(#135 (Hz) V[34 33:bar(L1 HZI HZMX HZMN) 33]) -3 33"));
  for (const char* missing : {"ANI", "MDI", "ARM", "DO1"}) EXPECT_FALSE(Holds(analog, missing));
}

TEST(EskelScreen, GivesItsAnalogLinesTheHeightOfTheirBars) {
  EskelModel model;
  model.demand = 2;  // of each phase
  const EskelPlant plant(model);
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  // Half gaps of 2, bars of 12 and texts of 4 mm; whole pixels then add one more.
  std::string heights;
  for (const XmlNode* line : screen.Node(L"vertical")->Childs()) {
    if (line->Tag() != L"gap") heights += WideToUtf8(line->Value(L"size").View()) + " ";
  }
  EXPECT_EQ(heights, "-4 -47 -47 -47 -61 -61 -439 -21 -39 -5 ");
  const std::string outline = Outline(*screen.Root());
  EXPECT_TRUE(
      Holds(outline, "V[33:bar(L1 MDI1 MDMX1) 33:bar(L2 MDI2 MDMX2) 33:bar(L3 MDI3 MDMX3) 1]"));
  EXPECT_TRUE(Holds(
      outline, "-2 4:H[-3 33:bar(7 ARM7A1) -3 34:bar(7 ARM7A2) -3 33:bar(7 ARM7A3) -3] -2 3:H["));
}

TEST(EskelScreen, GivesTheThreePhasePowerThreeTimesTheNominal) {
  EskelPlant plant;
  XmlNode& view = *plant.configuration.Root();
  for (const wchar_t* key : {L"AP", L"A", L"PF"}) {
    view.SetValue(Format(L"ViewSetups/ViewSetup?DriverId=2?/Check?Var=%s?/Nominal", key).c_str(),
                  100);
  }
  plant.configuration.Publish();
  const XmlDocument text = ScreenOf(plant.Driver()), analog = ScreenOf(plant.Driver(), L"ANALOG");
  EXPECT_EQ(Zones(ControlOf(text, L"API3")), "101- 75.75-101");
  EXPECT_EQ(Zones(ControlOf(text, L"APMX")), "303- 227.25-303");
  EXPECT_EQ(Zones(ControlOf(analog, L"API3")), "101-101.25 75.75-101");
  EXPECT_EQ(Zones(ControlOf(analog, L"API")), "303-303.75 227.25-303");
  EXPECT_STREQ(ControlOf(analog, L"PFI1")->Value(L"type"), L"PF");
  EXPECT_EQ(Zones(ControlOf(text, L"PFI")), "0-1 1-2 1-1");
}

TEST(EskelSelection, HasTheTabsOfTheUse) {
  const EskelPlant plant;
  const std::pair<uint32_t, const char*> cases[] = {{kFlagStandard, "#3329 #562 "},
                                                    {kFlagEvent, "#3329 #562 #32260 "},
                                                    {kFlagHarmonics, "#562 "}};
  for (const auto& [mask, expected] : cases) {
    const XmlDocument selection = SelectionOf(plant.Driver(), mask);
    std::string captions;
    for (const XmlNode* sheet : All(*selection.Root(), L"sheet")) {
      captions += Outline(*sheet->Node(L"text")) + " ";
    }
    EXPECT_EQ(captions, expected);
  }
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagHarmonics)), "ARMA1 ARMA2 ARMA3 ");
  EXPECT_TRUE(Holds(Offered(SelectionOf(plant.Driver(), kFlagScreen)), "MDMX "));
  EXPECT_FALSE(Holds(Offered(SelectionOf(plant.Driver(), kFlagReport)), "MDMX "));
}

TEST(EskelSelection, PutsEachVariableInItsCell) {
  const EskelPlant plant;
  const XmlDocument selection = SelectionOf(plant.Driver(), kFlagScreen);
  const std::string general = Sheet(selection, 0);
  EXPECT_TRUE(
      Holds(general, "25:V[-3 100:box(X V[-2 -6 -2 -6 50 -2 -6:multiCheck(#342 VI1 VI2 VI3 "));
  EXPECT_TRUE(Holds(general, "H[-3 -6:multiCheck(HZI) -3 25:check(HZI) -3 25 -3 25 -3 25 -3]"));
  EXPECT_TRUE(Holds(general, "H[-3 -6 -3 25 -3 25 -3 25 -3 25:check(AE) -3]"));
  EXPECT_TRUE(Holds(general,
                    "-6:multiCheck(API1 API2 API3) -3 25:check(API1) -3 25:check(API2) -3 "
                    "25:check(API3) -3 25:check(API) -3]"));
  EXPECT_TRUE(Holds(general, "25:check(MDMX) -3] -2 -6 -2 -6 -2 -6 -2 50]"));
  EXPECT_TRUE(Holds(Sheet(selection, 1),
                    "H[-3 -6:multiCheck(ARM31A1 ARM31A2 ARM31A3) 1 -3 33:check(ARM31A1) -3 "
                    "33:check(ARM31A2) -3 33:check(ARM31A3) -3] -2 -6 -2 50]"));
  EXPECT_EQ(Sheet(selection, 2),
            "sheet(#32260 H[30 40:V[20 60:box(#571 V[33 -5:H[-3 100:check(#573 1 DO1) -3] 33 "
            "-5:H[-3 100:check(#573 2 DO2) -3] 33 1]) 20] 30])");

  const XmlDocument extremes = SelectionOf(plant.Driver(), kFlagMaxMin | kFlagStandard);
  EXPECT_TRUE(Holds(Offered(extremes), "COSMX MDMX VMN1 "));
  EXPECT_FALSE(Holds(Offered(extremes), "VI1"));
}

TEST(EskelSelection, SplitsEnergiesByTariffsOfTheConfigurationFolderOnly) {
  const EskelPlant plant;
  plant.WriteTariff();
  plant.WriteTariff(L"C:\\Day.XDCT");
  EXPECT_TRUE(Holds(Offered(SelectionOf(plant.Driver(), 0x42, L"day")),
                    " AE DAY.XDCT@Peak:AE DAY.XDCT@Valley:AE CE "));
  EXPECT_FALSE(Holds(Offered(SelectionOf(plant.Driver(), 0x42, L"..\\day")), "@"));
  EXPECT_TRUE(FindFiles(L"C:\\*.XDCTI").empty());
}

}  // namespace
