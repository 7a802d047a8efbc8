#include "plugins/parking/simulated.h"
#include "usrsupport/documents/plugin_documents.h"

namespace {

using CarParkDocuments = SimulatedCarPark;

std::string Values(const XmlDocument& document, const wchar_t* tag, const wchar_t* path) {
  std::string values;
  for (const XmlNode* node : All(*document.Root(), tag)) {
    values += WideToUtf8(node->Value(path).View()) + " ";
  }
  return values;
}

TEST_F(CarParkDocuments, TheSensorShowsItsStateAndItsStay) {
  Start();
  const XmlDocument screen = ScreenOf(Driver(L"Place"), L"ANALOG");
  EXPECT_EQ(screen.Node(L"type"), nullptr);
  EXPECT_EQ(Outline(*screen.Root()),
            "H[-3 100:V[-3 -4:H[-3 100:status -3] -3 100:H[25 50:V["
            "50:H[50 -51:V[100 -51:parkingSensor] 50] -3 50:V["
            "-4:H[40:label(#33980) -3 60:valueCondition(condition(STATE #33848) "
            "condition(STATE #33987) condition(STATE #33988) condition(#33989))] -3 "
            "-4:H[40:label(#33986) -3 60:value(BUSYDATE condition(STATE))] -3 "
            "-4:H[40:label(#33985) -3 60:value(BUSYTIME condition(STATE))] -3 "
            "-4:H[40:label(#33979) -3 60:valueCondition(condition(MODE #714) "
            "condition(MODE #33973) condition(MODE #33974) condition(#33989))] -3 "
            "-5:showDeviceEvents(#32680) -3 -5:showDeviceEvents(#33982) 100]] 25] -3] -3]");
}

TEST_F(CarParkDocuments, TheMultiDisplayShowsFourDigitsEightTimes) {
  configuration_.DeviceNode(L"Board")->SetValue(L"numDigits", 2);
  Start();
  const XmlDocument screen = ScreenOf(Driver(L"Board"));
  EXPECT_EQ(Values(screen, L"parkingTalvery", L"counter"), "1 2 3 4 5 6 7 8 ");
  EXPECT_EQ(Values(screen, L"parkingTalvery", L"digits"), "4 4 4 4 4 4 4 4 ");
  EXPECT_FALSE(SelectionOf(Driver(L"Board"), kFlagEvent).IsOK());
}

TEST_F(CarParkDocuments, TheDisplayIsDrawnAsItsModelIs) {
  const std::pair<int, const char*> cases[] = {
      {2, "NONE 3 "}, {30, "LEFT 3 "}, {45, "LEFT 2 "}, {46, "NONE 4 "}};
  for (const auto& [model, expected] : cases) {
    system_.Reset();
    bus_.Display(kGate)->model = model;
    Start();
    const XmlDocument screen = ScreenOf(Driver(L"Gate"));
    EXPECT_EQ(Values(screen, L"parkingDisplay", L"arrowType") +
                  Values(screen, L"parkingDisplay", L"digits"),
              expected);
  }
}

TEST_F(CarParkDocuments, SelectionsOfferWhatHasAnyKindAsked) {
  root_.Write(L"C:\\Cfg\\Day.XDCT",
              "<main><hourTypes><hour><name>Peak</name></hour></hourTypes></main>");
  Start();
  const struct {
    const wchar_t* driver;
    uint32_t mask;
    const char* offered;
  } cases[] = {
      {L"Place", kFlagEvent, "STATE MODE BUSYTIME ALARM HANDICAPPED "},
      {L"Place", kFlagStandard | kFlagDiscriminable,
       "MOVEMENTS DAY.XDCT@Peak:MOVEMENTS OCCUPANCY DAY.XDCT@Peak:OCCUPANCY "},
      {kNorth, kFlagsLogged,
       "EMPTYTOTAL FULLTOTAL EMPTYTOTALPERCENT FULLTOTALPERCENT TOTAL MOVEMENTS OCCUPANCY "},
      {kRoof, kFlagScreen, "EMPTY FULL EMPTYPERCENT FULLPERCENT TOTAL "},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Offered(SelectionOf(Driver(c.driver), c.mask, L"Day")), c.offered);
  }
  EXPECT_EQ(Outline(*SelectionOf(Driver(L"Place"), kFlagReport).Root()),
            "H[-3 100:V[-3 100:H[-3 17 33:V[-3 100:box(X V[25 -6 25 "
            "-6:multiCheck(#33982 MOVEMENTS) 25 -6:multiCheck(#33981 OCCUPANCY) 25]) -3] -3 "
            "33:V[-3 100:box(X H[-3 100:V[25 -6:multiCheck(#183 MOVEMENTS OCCUPANCY) 25 "
            "-6:H[50 -6:check(MOVEMENTS) 50] 25 -6:H[50 -6:check(OCCUPANCY) 50] 25] -3]) -3] "
            "17 -3] -3] -3]");
  EXPECT_FALSE(SelectionOf(Driver(kNorth), kFlagForcible).IsOK());
  EXPECT_FALSE(ScreenOf(Driver(kNorth)).IsOK());
}

}  // namespace
