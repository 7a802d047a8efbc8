#include "plugins/co/documents.h"

#include "plugins/co/simulated.h"
#include "testing/wait_for.h"
#include "user/security_manager.h"
#include "web/server_testing.h"

namespace {

constexpr char kViewer[] = "?id=Meter?cxDpi=96?cyDpi=96?fontHeight=13";

TEST(COSensors, LieOnPagesOfAtMostSixteen) {
  const auto lengths = [](int count) {
    const std::vector<int> sensors = COPlant::FirstSensors(count);
    std::vector<size_t> all;
    int next = 1;
    for (const co::SensorPage page : co::Pages(sensors)) {
      EXPECT_EQ(page.front(), next) << count;
      EXPECT_LE(page.size(), 16u) << count;
      next = page.back() + 1;
      all.push_back(page.size());
    }
    EXPECT_EQ(next, count + 1);
    return all;
  };
  for (int count = 0; count <= 256; ++count) lengths(count);
  const std::pair<int, std::vector<size_t>> cases[] = {
      {16, {16}}, {17, {5, 5, 7}}, {33, {11, 11, 11}}, {77, {12, 12, 12, 12, 12, 8, 9}}};
  for (const auto& [count, pages] : cases) EXPECT_EQ(lengths(count), pages);
}

TEST(COScreen, HasTheControllersValuesStatesAndButtons) {
  COPlant plant({}, {});
  SetNominal(plant, L"TEMPERATURE", 100);
  SetNominal(plant, L"CFAIL", 100);
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  EXPECT_STREQ(screen.Value(L"type"), L"TEXT");
  EXPECT_EQ(Captions(screen), "#34614 ");
  EXPECT_EQ(BoxShares(screen, 0), "66 34 40 40 20 ");
  const std::string outline = Outline(*screen.Root());
  for (const char* part : {
           "H[-3 40:label(#32750 (°C)) -2 20:value(TI) -2 20:value(TMX) -2 20:value(TMN) -3]",
           "H[-3 40:label(#34631 (ppm)) -2 20:value(LEVELEXT2CO) -2 20 -2 20 -3]",
           "H[-3 50:label(#34612) -2 25:value(CEXT1) -2 25:value(CPEXT1) -3]",
           "(condition(STATUS -) condition(STATUS -) condition(MUTE_CO #34646) ",
           "condition(MUTE_CO #34641) condition(MUTE_CO) ",
           "25:forceValues(#34608 tooltip(#34609) RESETCNT requestMsg(#34610)) -3 25:setupDialog(",
       }) {
    EXPECT_TRUE(Holds(outline, part));
  }
  EXPECT_EQ(Zones(ControlOf(screen, L"TMN")), "-99 101- 99-101");
  EXPECT_EQ(Zones(ControlOf(screen, L"CPFAIL")), "101- 75.75-101");
  EXPECT_EQ(Zones(ControlOf(screen, L"COI")), "-");
}

// The text that a screen shows for the present value of that variable.
std::string StateShown(const XmlDocument& screen, const XmlDocument& state, const wchar_t* name) {
  const double value = ReadDouble(state.Root()->NodeV(L"variable?id=%s?", name)->Value(L"value"));
  for (const XmlNode* one : All(*screen.Root(), L"condition")) {
    if (one->Value(L"variable/id") == name && ReadDouble(one->Value(L"begin")) == value) {
      return Outline(*All(*one, L"text").at(0));
    }
  }
  return "none";
}

class COOnTheWeb : public testing::Test {
 protected:
  XmlDocument Get(const std::string& path) const {
    XmlDocument document;
    EXPECT_TRUE(document.Parse(web_.Ask(path).body.c_str())) << path;
    return document;
  }
  int Put(const std::vector<std::pair<const char*, const char*>>& values,
          const std::string& parameters = "?setup=1") const {
    std::string body = "<any><note/>";
    for (const auto& [id, value] : values) {
      body += Format("<variable><id>%s</id><value>%s</value></variable>", id, value);
    }
    return web_.Ask("devices/writeSetup.xml?id=Meter" + parameters, body + "</any>").status;
  }

  COPlant plant_;
  QDSecurityManager security_;
  const ServedWeb web_;
};

TEST_F(COOnTheWeb, ListsEachSensorUnderItsKindAndTellsItsState) {
  const XmlDocument screen = Get(std::string("devices/varsViewer.xml") + kViewer);
  EXPECT_EQ(Captions(screen), "#34614 #34615 #34592 1 -  #34592 2 #34616 #34592 7 -  #34592 7 ");
  EXPECT_TRUE(Holds(Sheet(screen, 3), "25:label(#34592 7) -2 25:value(TI7) -2 25:value(COI7) 25:"));
  const auto shown = [&](const wchar_t* name) {
    return StateShown(screen, Get("user/values.xml?id=Meter"), name);
  };
  EXPECT_EQ(shown(L"Meter.STATUS7"), "#34653");

  plant_.Hold(COPlant::kTable + 7, 0x6000);
  plant_.Hold(18, 2);
  plant_.Hold(19, 0x08);
  plant_.AwaitPass();
  EXPECT_EQ(shown(L"Meter.STATUS7"), "#303");
  EXPECT_EQ(shown(L"Meter.STATUS2"), "#34653");
  EXPECT_EQ(shown(L"Meter.MODECO"), "#34623");
  EXPECT_EQ(shown(L"Meter.RELAY_ALARM_CO"), "#34638");
  EXPECT_EQ(shown(L"Meter.RELAY_EXT2_CO"), "#34648");
}

TEST_F(COOnTheWeb, WarnsInTheStatusTreeOfASensorInAlarm) {
  plant_.Hold(COPlant::kTable + 7, 0x6000);
  plant_.AwaitPass();
  const std::string tree = web_.Ask("devices/statusTree.xml").body;
  EXPECT_TRUE(XmlDocument().Parse(tree.c_str()));
  EXPECT_TRUE(Holds(tree, "<imageId>STATUS_OK</imageId></device><imageId>COSENSOR_OK</imageId>"));
  EXPECT_TRUE(Holds(tree,
                    "<id>2_CONVENTIONAL</id><device><id>2_STATUS7</id><imageId>STATUS_WARNING"
                    "</imageId></device><imageId>COSENSOR_WARNING</imageId>"));
}

TEST_F(COOnTheWeb, IsSilencedByItsScreensButton) {
  const XmlDocument screen = ScreenOf(plant_.Driver());
  const std::vector<const XmlNode*> buttons = All(*screen.Root(), L"forceValues");
  ASSERT_EQ(buttons.size(), 2u) << Outline(*screen.Root());
  const XmlNode& forced = *buttons[1]->Node(L"variable");
  const std::string body = Format(
      "<forceVariables><forceVar><forceName>%s</forceName><forceValue>%s</forceValue></forceVar>"
      "</forceVariables>",
      WideToUtf8(forced.Value(L"id").View()), WideToUtf8(forced.Value(L"value").View()));
  EXPECT_EQ(web_.Ask("devices/forceVariables.xml?id=Meter", body).status, 204);
  EXPECT_TRUE(WaitFor([&] { return plant_.unit.Get(SimulatedModbusUnit::kCoils, 10) == 1; }));
}

TEST_F(COOnTheWeb, OffersItsSetUpWhileItAnswers) {
  plant_.Hold(17, 301);
  plant_.AwaitPass();
  const std::string path = std::string("devices/readSetup.xml") + kViewer + "?setup=1";
  const XmlDocument form = Get(path);
  EXPECT_TRUE(Outline(*form.Root()).starts_with("requestMsg(#326) requestMsg(#32897) H["));
  std::string lists;
  for (const XmlNode* list : All(*form.Root(), L"comboBox")) {
    const XmlNode* selected = list->Node(L"option?selected=T?");
    lists += Format("%s %d of %d; ", WideToUtf8(list->Value(L"id").View()),
                    selected ? ReadInt(selected->Value(L"value")) : -1,
                    static_cast<int>(All(*list, L"option").size()));
  }
  EXPECT_EQ(lists,
            "Meter.MODECO 1 of 4; Meter.LEVELALARMCO 120 of 300; Meter.LEVELEXT1CO -1 of 0; "
            "Meter.LEVELEXT2CO 80 of 300; ");

  plant_.unit.Misbehave(SimulatedUnit::kException, 4);
  ASSERT_TRUE(WaitFor([&] { return plant_.Driver().Status() != kStatusCommunicating; }));
  EXPECT_EQ(web_.Ask(path).status, 503);
}

TEST_F(COOnTheWeb, TakesOnlyAWholeSetUpWhoseLevelsRise) {
  const auto put = [this](const char* id, const char* value, const char* parameters = "?setup=1") {
    return Put({{"Meter.LEVELEXT1CO", "50"},
                {"Meter.LEVELEXT2CO", "100"},
                {"Day.XDCT@Peak:Meter.LEVELALARMCO", "150"},
                {"Meter.TI1", "abc"},
                {id, value}},
               parameters);
  };
  EXPECT_EQ(put("Other.MODECO", "2"), 400);
  for (const char* mode : {"", "abc", "2x", "nan", "0x2", "-0.5", "3.5", "4294967298"}) {
    EXPECT_EQ(put("Meter.MODECO", mode), 400) << mode;
  }
  EXPECT_EQ(put("Meter.MODECO", "2", "?setup=1?ch=1"), 400);
  for (const char* ext2 : {"50.5", "150"}) {
    EXPECT_EQ(Put({{"Meter.MODECO", "2"},
                   {"Meter.LEVELEXT1CO", "50"},
                   {"Meter.LEVELEXT2CO", ext2},
                   {"Meter.LEVELALARMCO", "150"}}),
              400);
  }
  EXPECT_EQ(plant_.Settings(), (std::vector{0, 0, 0, 0}));

  EXPECT_EQ(put("Meter.MODECO", "2.9"), 204);
  EXPECT_EQ(plant_.Settings(), (std::vector{150, 100, 50, 2}));

  plant_.Hold(17, 80);  // the controller has both extractions at 80
  plant_.AwaitPass();
  EXPECT_EQ(Put({{"Meter.MODECO", "3"},
                 {"Meter.LEVELEXT1CO", "80"},
                 {"Meter.LEVELEXT2CO", "80"},
                 {"Meter.LEVELALARMCO", "120"}}),
            204);
}

TEST(COSelection, OffersWhatIsStoredWithTariffsForTheCounters) {
  const COPlant plant;
  plant.WriteTariff();
  plant.WriteTariff(L"C:\\X.XDCT");
  const std::string values = "TI TMX TMN COI COMX COMN PWMCO ";
  const std::string counters = "CALARM CFAIL CEXT1 CEXT2 ", sensors = "TI1 COI1 TI2 COI2 TI7 COI7 ";
  std::string with_tariffs;
  for (const char* code : {"CALARM", "CFAIL", "CEXT1", "CEXT2"}) {
    with_tariffs += Format("%s DAY.XDCT@Peak:%s DAY.XDCT@Valley:%s ", code, code, code);
  }
  const struct {
    uint32_t mask;
    const wchar_t* discriminator;
    std::string offered;
  } cases[] = {
      {kFlagScreen, L"", values + counters + sensors},
      {0x22, L"Day", values + with_tariffs + sensors},
      {0x22, L"..\\X", values + counters + sensors},
      {kFlagMaxMin | kFlagScreen, L"", "TMX COMX TMN COMN "},
      {kFlagDiscriminable | kFlagForcible, L"Day", "refused"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Offered(SelectionOf(plant.Driver(), c.mask, c.discriminator)), c.offered) << c.mask;
  }
  EXPECT_EQ(Sheet(SelectionOf(plant.Driver(), kFlagReport), 2),
            "sheet(#34592 1 -  #34592 2 V[50 "
            "-2 -6:H[-3 34 -3 66:multiCheck(#183 TI1 TI2 COI1 COI2) -3] "
            "-2 -6:H[-3 34 -3 33:multiCheck(#32750 TI1 TI2) -3 33:multiCheck(#34568 COI1 COI2) -3] "
            "-2 -6:H[-3 34:multiCheck(#34592 1 TI1 COI1) -3 66:H[50:check(TI1) -3 50:check(COI1)] "
            "-3] "
            "-2 -6:H[-3 34:multiCheck(#34592 2 TI2 COI2) -3 66:H[50:check(TI2) -3 50:check(COI2)] "
            "-3] -2 50])");
}

}  // namespace
