#include "plugins/morvath/simulated.h"

namespace {

// "#3329;#32308 1;": the captions of a document's tabs.
std::string Sheets(const XmlDocument& document) {
  std::string captions;
  for (const XmlNode* sheet : All(*document.Root(), L"sheet")) {
    captions += Outline(*All(*sheet, L"text").front()) + ";";
  }
  return captions;
}

void ExpectPart(const std::string& whole, const std::string& part) {
  EXPECT_NE(whole.find(part), whole.npos) << part << "\nis not in\n" << whole;
}

TEST(MorvathScreen, HasASheetForEachContractThatIsShown) {
  const MorvathPlant plant("<ShowContract>5</ShowContract>");
  EXPECT_EQ(Sheets(ScreenOf(plant.Driver())), "#138;#32308 1;#32308 3;");
  EXPECT_EQ(Sheets(ScreenOf(plant.Driver(), L"ANALOG")), "#32308 1;#32308 3;");
  const std::string screen = Outline(*ScreenOf(plant.Driver()).Root());
  ExpectPart(screen,
             "10:label(T9) -3 15:value(AEC3T9) -3 15:value(NAEC3T9) -3 15:value(IE1QC3T9) -3 "
             "15:value(CE2QC3T9) -3 15:value(IE3QC3T9) -3 15:value(CE4QC3T9) -3] 11");
  ExpectPart(screen, "10:label(Total) -3 15:value(AEC1TOT)");
  ExpectPart(screen, "label(#130 4Q (kvarCh)) -2 16:value(CE4Q1)");
}

TEST(MorvathScreen, MarksTheRunningTariffAndTheEnergiesOfTheQuadrant) {
  const MorvathPlant plant("<ShowContract>2</ShowContract>");
  const XmlDocument screen = ScreenOf(plant.Driver());
  std::vector<QDWString> pictures;
  for (const XmlNode* child : screen.Root()->Childs()) {
    if (child->Node(L"imageId")) pictures.push_back(child->Value(L"imageId"));
  }
  ASSERT_EQ(pictures.size(), 2u);
  std::string quadrants, tariffs;
  for (const XmlNode* condition : All(*screen.Root(), L"condition")) {
    if (!condition->Node(L"begin")) continue;
    const bool of_tariff = condition->Value(L"variable/id") == L"Meter.TC2";
    EXPECT_EQ(All(*condition, L"imageId").at(0)->Value(), pictures[of_tariff ? 0 : 1]);
    (of_tariff ? tariffs : quadrants) +=
        Format("%d-%d ", ReadInt(condition->Value(L"begin")), ReadInt(condition->Value(L"end")));
  }
  EXPECT_EQ(quadrants, "1-1 4-4 2-3 1-1 2-2 3-3 4-4 ");
  EXPECT_EQ(tariffs, "1-1 2-2 3-3 4-4 5-5 6-6 7-7 8-8 9-9 ");
}

TEST(MorvathScreen, DoesNotShowASmallCurrentInRed) {
  MorvathPlant plant("<ShowContract>0</ShowContract>");
  for (const auto& [key, value] : {std::pair(L"Nominal", 100), {L"MaxW", 10}, {L"MaxD", 20}}) {
    plant.configuration.Root()->SetValue(
        Format(L"ViewSetups/ViewSetup?DriverId=2?/Check?Var=A?/%s", key).c_str(), value);
  }
  plant.configuration.Publish();
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  EXPECT_EQ(Zones(ControlOf(screen, L"AI1")), "110-120 120-125 82.5-110") << "the last is normal";
  EXPECT_TRUE(All(*screen.Root(), L"tab").empty());
}

TEST(MorvathSelection, HasTheTabsAndVariablesOfItsUse) {
  const MorvathPlant plant("<ShowContract>2</ShowContract>");
  plant.WriteTariff();
  const struct {
    uint32_t mask;
    const wchar_t* discriminator;
    std::string sheets;
    std::vector<std::string> offered, missing;
  } cases[] = {
      {kFlagReport,
       L"",
       "#3329;#32308 2;",
       {"VI123 HZI AI1", "CE4Q AEINCC2T1", "EXCC2TOT REXCC2T1", "REXCC2T9 PFC2T1"},
       {"CPW", " MD ", "DO1", "C1T1"}},
      {0x22, L"day", "#3329;", {"PFI AE1 DAY.XDCT@Peak:AE1 DAY.XDCT@Valley:AE1 AE2"}, {"C2T1"}},
      {0x22, L"..\\Cfg\\day", "#3329;#32308 2;", {"AE1 AE2"}, {"@"}},
      {kFlagScreen, L"", "#3329;#32260;#32308 2;", {"DO4 AEC2T1", "CE4QC2TOT"}, {"AEINC"}},
      {0x30, L"", "#3329;#32308 2;#32260;#32308 2;", {"PFC2TOT DO1"}, {}},
  };
  for (const auto& c : cases) {
    const XmlDocument selection = SelectionOf(plant.Driver(), c.mask, c.discriminator);
    EXPECT_EQ(Sheets(selection), c.sheets);
    const std::string offered = Offered(selection);
    for (const std::string& part : c.offered) ExpectPart(offered, part);
    for (const std::string& part : c.missing) EXPECT_EQ(offered.find(part), offered.npos) << part;
  }
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagEvent)),
            Offered(SelectionOf(plant.Driver(), kFlagScreen)));
  ExpectPart(Outline(*SelectionOf(plant.Driver(), kFlagReport).Root()),
             "40:multiCheck(#342 VI1 VI2 VI3 VI) -3 -6:multiCheck(VI1 VI2 VI3) -3 15:check(VI1)");
  // The names of the tariffs stand above their columns.
  const std::string energies = Outline(*SelectionOf(plant.Driver(), kFlagScreen).Root());
  ExpectPart(energies, "-3 70:H[10:multiCheck(T1 ");
  ExpectPart(energies, "-3 70:H[10:check(AEC2T1) ");
}

}  // namespace
