#include "plugins/arvel/simulated.h"

namespace {

testing::AssertionResult Has(const std::string& whole, const std::string& part) {
  if (whole.find(part) != whole.npos) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "no " << part << " in " << whole.substr(0, 6000);
}

// Of all tabs.
std::string Captions(const XmlDocument& document) {
  std::string captions;
  for (const XmlNode* tab : All(*document.Root(), L"sheet")) {
    if (const XmlNode* text = tab->Node(L"text")) captions += Outline(*text) + "|";
  }
  return captions;
}

// What the enabled checks offer.
std::string Enabled(const XmlDocument& selection) {
  std::string names = " ";
  for (const XmlNode* check : All(*selection.Root(), L"check")) {
    if (check->Value(L"enabled") != L"T") continue;
    for (const XmlNode* id : All(*check, L"id")) names += Outline(*id) + " ";
  }
  return names;
}

TEST(ArvelScreen, ShowsTheTariffsAndCardsThatTheAnalyserHas) {
  ArvelPlant plant;
  plant.FitThree();
  plant.Run();
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_EQ(Captions(screen), "#138|#136|#137|#181|#271|#138|#136|#808|#809|#570 /  #487|#540|");
  const std::string text = Outline(*screen.Root());
  for (const char* part : {
           "34:label(#122) -3 33:value(KDVMX) -3 33:value(KAVMX)",
           "34:label(#129 (kWh)) -3 33:value(AE) -3 33:value(NAE)",
           ("36:label(#564 50 (%)) -2 16:value(ARM50A1) -2 16:value(ARM50A2) -2 16:value(ARM50A3) "
            "-2 16:value(ARM50AN)"),
           "4:label(T3) -1 12:value(AET3) -1 12:value(IET3) -1 12:value(CET3)",
           "12:value(NVAET3) -2] 33 -4:H[-2 4:label(#32312) -1 12:value(AE)",
           "12:value(NMDVAMXT2) -1 12:value(MDAMXT2) -1 12:value(MDAMX1T2)",
           "55:label(#32065 1 (kWh)) -2 45:value(C1)",
           "36:label(Door) -3 64:digitalValue(DI2)",
       }) {
    EXPECT_TRUE(Has(text, part));
  }
  EXPECT_EQ(ControlOf(screen, L"AET4"), nullptr);

  const std::string analog = Outline(*ScreenOf(plant.Driver(), L"ANALOG").Root());
  for (const char* part : {"50:bar(III CPI CPMX CPMN) -3 50:bar(III NCPI NCPMX NCPMN)",
                           "box(#809 V[", "33:bar(15 ARM15V3)", "50:bar(AII9)", "value(C1)"}) {
    EXPECT_TRUE(Has(analog, part));
  }
}

TEST(ArvelScreen, TakesTheUsersUnitsAndLimitsInBothForms) {
  ArvelPlant plant;
  plant.Run();
  XmlNode& root = *plant.configuration.Root();
  for (const wchar_t* key : {L"A", L"NAP", L"MD_A", L"ARM7V"}) {
    root.SetValue(Format(L"ViewSetups/ViewSetup?DriverId=2?/Check?Var=%s?/Nominal", key).c_str(),
                  100);
  }
  plant.configuration.Publish();
  root.SetValue(L"UnitSetups/UnitSetup/Unit?Name=AE?/Factor", 6);
  plant.Driver().UpdateUserUnits(*root.Node(L"UnitSetups/UnitSetup"));

  for (const wchar_t* form : {L"TEXT", L"ANALOG"}) {
    const XmlDocument screen = ScreenOf(plant.Driver(), form);
    for (const wchar_t* code : {L"AE", L"NAE"}) {
      EXPECT_STREQ(ControlOf(screen, code)->Value(L"variable/factor"), L"-3");
    }
    // Danger above 101, and none below: a bar's ends a quarter beyond the limit.
    const bool bars = form == std::wstring(L"ANALOG");
    for (const wchar_t* code : {L"AI1", L"NAPI2", L"ARM7V3"}) {
      EXPECT_EQ(Zones(ControlOf(screen, code)), bars ? "101-101.25 75.75-101" : "101- 75.75-101");
    }
    EXPECT_EQ(Zones(ControlOf(screen, L"MDAI2T1")), "101- 75.75-101");
    EXPECT_TRUE(Zones(ControlOf(screen, L"NAPI")).starts_with("303-"));
    EXPECT_EQ(Zones(ControlOf(screen, L"API")), "-");
  }
}

TEST(ArvelSelection, OffersWhatIsOfTheKindAskedFor) {
  ArvelPlant plant;
  plant.FitThree();
  plant.Run();
  plant.WriteTariff();
  const auto selection = [&](uint32_t mask, const wchar_t* tariff = L"") {
    return SelectionOf(plant.Driver(), mask, tariff);
  };
  EXPECT_EQ(Captions(selection(0x40)), "#825|#128|#271|#181|#808|#809|#487|");
  EXPECT_EQ(Captions(selection(0x50)), "#825|#128|#271|#181|#808|#809|#570 /  #487|#540|");
  EXPECT_EQ(Captions(selection(0x10)), Captions(selection(0x50)));
  EXPECT_EQ(Offered(selection(0x80)), "ARMA1 ARMA2 ARMA3 ARMAN ARMV1 ARMV2 ARMV3 ARMVN ");
  EXPECT_EQ(Offered(selection(0x400)), "DEVQ1 DEVQ2 DEVQ3 ");

  const std::string stored = Offered(selection(0x40));
  for (const char* part : {"VI1 VI2 VI3 VI VI12 ", " PLT3 ", " HEVQ1 ",
                           " MDAI3T3 AET1 AET2 AET3 AE CET1", " ARM50VN ", " C1 "}) {
    EXPECT_TRUE(Has(stored, part));
  }
  EXPECT_TRUE(Has(Outline(*selection(0x40).Root()), "multiCheck(VI1 VI2 VI3) -2 25:check(VI1)"));
  EXPECT_TRUE(
      Has(Offered(selection(0x42, L"day")), " AE DAY.XDCT@Peak:AE DAY.XDCT@Valley:AE CET1"));
  plant.WriteTariff(L"C:\\x.XDCT");
  EXPECT_EQ(Offered(selection(0x42, L"..\\x")), stored);
}

TEST(ArvelSelection, DisablesWhatTheMemoryCardDoesNotRecord) {
  ArvelPlant plant;
  plant.Fit(0, QDDriverDeviceArvel::kMemoryCard);
  plant.Set(18000, {4, 0x1139, 0x1005, 0x8818, 0x1000 | 501});
  plant.Run();
  const XmlDocument selection = SelectionOf(plant.Driver(), kFlagStandard);
  EXPECT_EQ(Enabled(selection), " VI2 HEVQ1 HEVQ2 HEVQ3 AE ARM2V1 ");
  const std::string named = Offered(selection);
  EXPECT_TRUE(Has(named, "VI1 VI2 "));
  EXPECT_TRUE(named.ends_with(" NCOSMN AE ARM2V1 ")) << "only tables of phases keep such names";

  const std::string extremes = Outline(*SelectionOf(plant.Driver(), 0x41).Root());
  for (const char* part : {"multiCheck(HZMN) -3 25:check(HZMN) -3 25 ",
                           "25:check(MDAMX2T1 MDAMX2T1 MDAMX2T2 MDAMX2T3)",
                           "multiCheck(TMX) -3 25 -3 25 -3 25 -3 25:check(TMX)"}) {
    EXPECT_TRUE(Has(extremes, part));
  }
}

}  // namespace
