#include "plugins/concentrators/simulated.h"
#include "plugins/testing/posted.h"
#include "web/server_testing.h"

namespace {

using namespace driver_type;

void ExpectPieces(const XmlDocument& document, std::initializer_list<const char*> pieces) {
  const std::string outline = Outline(*document.Root());
  for (const char* piece : pieces) {
    EXPECT_NE(outline.find(piece), outline.npos) << piece << " in " << outline.substr(0, 1500);
  }
}

TEST(ConcentratorScreen, HasNoFlowsAndNoFramesUntilOneIsOn) {
  const ConcentratorPlant plant(kXarel);
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  ExpectPieces(screen, {"40:box(#487 V[50 -4:H[-2 55:label(#32065 1) -2 45:value(C1) -2] -3 ",
                        "30:box(#570", "30:box(#571", "-3 -4:V[100] 50])"});
  EXPECT_EQ(All(*screen.Root(), L"box").size(), 3u);
}

TEST(ConcentratorScreen, ShowsAFlowAsABarWithItsLimits) {
  ConcentratorPlant plant(kXarel, kFirstFlowOn);
  plant.configuration.Root()->SetValue(L"ViewSetups/ViewSetup?DriverId=2?/Check?Var=F1?/Nominal",
                                       100);
  plant.configuration.Publish();
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  ExpectPieces(screen, {"30:box(#487 V[50 -12:V[50 -4:H[", "28:box(#32278 V[50 -12:H[",
                        "45:bar(F1) -2] -3 -12:H[100]", "21:box(#570", "21:box(#571"});
  EXPECT_NE(Zones(ControlOf(screen, L"F1")).find("99-101"), std::string::npos);
}

// Of a device that is silent nothing is known.
TEST(ConcentratorScreen, ShowsContactsAndLampsOnlyWhileTheyHaveAValue) {
  for (const wchar_t* type : {kYalden, kElmara}) {
    const ConcentratorPlant plant(type);
    const XmlDocument screen = ScreenOf(plant.Driver());
    const std::vector<const XmlNode*> states = All(*screen.Root(), L"valueCondition");
    ASSERT_FALSE(states.empty());
    for (const XmlNode* state : states) {
      std::string values;
      for (const XmlNode* condition : All(*state, L"condition")) {
        values += condition->Node(L"variable") ? Format("%d ", ReadInt(condition->Value(L"begin")))
                                               : "otherwise ";
      }
      EXPECT_EQ(values, "0 1 ");
    }
  }
}

TEST(ConcentratorSelection, ArrangesEachModelsChecksInItsGrid) {
  const std::pair<const wchar_t*, const char*> cases[] = {
      {kXarel, "-4:H[-3 50:check(#32065 13 C13) -3 50 -3] -3 50]"},
      {kXarel, "H[-3 25 75:V[50 -2 -4:check(#573 1 DO1) -2 "},
      {kZephan, "-4:H[33:check(#32065 17 C17) -3 34:check(#32065 34 C34) -3 33] 50 -3]"},
      {kZephan, "V[-3 50 -4:H[33 67:check(#34204 1 F1)] 50 -3]"},
      {kYalden, "75:V[20 -4:check(#32065 1 C1) 20 "},
      {kYalden, "75:V[50 -4:check(#34204 1 F1) 50]"},
      {kAbrel, "-4:H[50:check(#572 1 DI1) -3 50:check(#572 13 DI13)] -2 "},
  };
  for (const auto& [type, piece] : cases) {
    const ConcentratorPlant plant(type, kFirstFlowOn);
    ExpectPieces(SelectionOf(plant.Driver(), kFlagScreen), {piece});
  }
}

TEST(ConcentratorSelection, OffersWhatFitsTheUse) {
  const ConcentratorPlant plant(kYalden);
  plant.WriteTariff();
  plant.WriteTariff(L"C:\\Day.XDCT");
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagScreen)),
            "C1 C2 C3 C4 DI1 DI2 DI3 DI4 DO1 DO2 DO3 DO4 DOP1 DOP2 DOP3 DOP4 ");
  EXPECT_TRUE(Offered(SelectionOf(plant.Driver(), 0x22, L"day"))
                  .starts_with("C1 DAY.XDCT@Peak:C1 DAY.XDCT@Valley:C1 C2 "));
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), 0x22, L"..\\day")), "C1 C2 C3 C4 ");
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagForcible)), "refused");
}

TEST(ElmaraDocuments, ShowFiftyLampsAndOfferThem) {
  const ConcentratorPlant plant(kElmara);
  EXPECT_EQ(All(*ScreenOf(plant.Driver()).Root(), L"digitalValue").size(), 50u);
  ExpectPieces(SelectionOf(plant.Driver(), kFlagScreen),
               {"-3 10:check(10 DI10) -3] -3 -4:H[-3 10:check(11 DI11)", "check(50 DI50) -3] -3]"});
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagEvent)),
            Offered(SelectionOf(plant.Driver(), kFlagScreen)));
}

std::string PostedInput(int number, const char* device, const char* type) {
  return PostedChannel("QuorvInput", number, {{"description", "Door"}, {"type", type}}, device);
}

TEST(ElmaraSetUp, StoresThePostedInputsThatHaveAType) {
  ConcentratorPlant plant(kElmara);
  const ServedWeb web;
  const std::string false_factor =
      PostedChannel("QuorvInput", 1, {{"type", "NO"}, {"factor", "0,5"}}, "Meter");
  EXPECT_EQ(
      web.Ask("devices/writeSetup.xml?id=Meter?type=INPUTS", "<s>" + false_factor + "</s>").status,
      400);
  const std::string posted = "<setup>" + PostedInput(3, "Meter", "NO") +
                             PostedInput(4, "Meter", "") + PostedInput(5, "Other", "NO") +
                             PostedInput(51, "Meter", "NO") + "</setup>";
  const auto put = [&](const std::string& parameters) {
    return web.Ask("devices/writeSetup.xml?id=Meter" + parameters, posted).status;
  };
  EXPECT_EQ(put("?type=inputs"), 400);
  EXPECT_EQ(put("?type=LIMIT?type=INPUTS"), 400);
  EXPECT_EQ(put("?type=UNIT?type=INPUTS"), 204);
  ExpectPieces(ScreenOf(plant.Driver()), {"label(Door) -2 60:digitalValue(DI3)"});
  plant.Restart();
  EXPECT_EQ(plant.Stored(L"CommSystem/Device/Inputs"),
            "Num=3 Description=Door Factor=2147483647.000000 Time=-1 Type=NO ");
}

}  // namespace
