#include "plugins/quality/documents_phasors.h"
#include "plugins/quality/simulated.h"
#include "support/data_bytes.h"
#include "testing/wait_for.h"

namespace {

using State = QualityPlant::State;

std::string Whole(const XmlDocument& document) { return Outline(*document.Root()); }

// These leaves of each such element.
std::string Each(const XmlDocument& screen, const wchar_t* tag,
                 std::initializer_list<const wchar_t*> leaves) {
  std::string line;
  for (const XmlNode* element : All(*screen.Root(), tag)) {
    for (const wchar_t* leaf : leaves) line += WideToUtf8(element->Value(leaf).View()) + " ";
  }
  return line;
}

auto WithInputs(int count) {
  return [count](State& state) {
    state.options.replace(2, 2, "15");
    auto* block = reinterpret_cast<uint8_t*>(&state.setup[state.setup.size() - 2]);
    block[0] = static_cast<uint8_t>(count);
    SealBlock(block, 2);
  };
}

TEST(QualityScreen, HasTwoColumnsOfText) {
  const QualityPlant plant(kKestrom);
  const XmlDocument screen = ScreenOf(plant.Driver());
  const std::string text = Whole(screen);
  for (const char* part : {
           ("50:V[-4:box(H[-3 36 16:label(L1) -2 16:label(L2) -2 16:label(L3) -2 16:label(III) -2 "
            "-3]) 100:V[30:box(#122 "),
           "36:label(#127 (%)) -2 16:value(DAI1)",
           "36:label(#132 (kVA)) -2 16 -2 16 -2 16 -2 16:value(NVAI) -3]",
           "-2 16:H[100 -7:valueCondition(condition(ALEVEO3) condition)] -2 16 -3] 25])",
           "H[-3 34 -3 33:label(+) -3 33:label(-) -3]",
           "-3 33:value(IE) -3 33:value(NIE) -3]",
           "H[-3 36:label(V \u00b0) -2 16:label(0) -2 16:value(FDV12) -2 16:value(FDV13) -2 16 -3]",
           "-2 16:value(FDVI3) -2 16 -3] -2 -2 100:fasorGraph",
           "showGraph(#562 ARMV1 ARMA1 ARMV2 ARMA2 ARMV3 ARMA3)",
           ("showGraph(#33078 FOXV1 FOXA1 FOXV2 FOXA2 FOXV3 FOXA3) -3] -3 -5:H[-3 25 "
            "50:showTable(#32680 TEVE) 25 -3] 50]"),
       }) {
    EXPECT_TRUE(Holds(text, part));
  }
  for (const char* missing : {"VI12", "VNI", "ANI", "DI1"}) EXPECT_FALSE(Holds(text, missing));
}

TEST(QualityScreen, LeavesOutAllThatNeedsCurrents) {
  const QualityPlant plant(kJandorin);
  for (const wchar_t* form : {L"TEXT", L"ANALOG"}) {
    const XmlDocument screen = ScreenOf(plant.Driver(), form);
    const std::string outline = Whole(screen);
    for (const char* missing : {"#126", "#181", "#401", "#240", "#32269", "V ^ I"}) {
      EXPECT_FALSE(Holds(outline, missing)) << missing;
    }
    EXPECT_TRUE(Holds(outline, "showGraph(#33078 FOV1 FOV2 FOV3)"));
    EXPECT_TRUE(Holds(outline, "showGraph(#33121 VEVQ1 VEVQ2 VEVQ3)"));
    EXPECT_EQ(Each(screen, L"fasor", {L"module"}), "Meter.VI1 Meter.VI2 Meter.VI3 ");
  }
}

TEST(QualityScreen, ShowsConsumedBesideGeneratedBars) {
  QualityPlant plant(kKestrom);
  SetNominal(plant, L"NVA", 100);
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  // Half gaps of 2, bars of 12, texts of 4 and lamps of 6 mm; whole pixels then add one more.
  std::string heights;
  for (const XmlNode* line : screen.Node(L"vertical")->Childs()) {
    if (line->Tag() != L"gap") heights += WideToUtf8(line->Value(L"size").View()) + " ";
  }
  EXPECT_EQ(heights, "-4 -47 -47 -35 -61 -61 -33 -27 -45 -73 -37 ");
  EXPECT_TRUE(Holds(Whole(screen),
                    "V[-4:H[-3 50:label(#32271) -3 50:label(#32270) -3] -2 -2 "
                    "100:H[-3 50:bar(III VAI) -3 50:bar(III NVAI) -3] -2]"));
  EXPECT_TRUE(Holds(Whole(screen), "33:H[-3 50:bar(L3 CPI3) -3 50:bar(L3 NCPI3) -3] -2 1]"));
  EXPECT_EQ(Zones(ControlOf(screen, L"NVAI")), "303-303.75 227.25-303");
  EXPECT_STREQ(ControlOf(screen, L"NPFI1")->Value(L"type"), L"PF");
}

TEST(QualityScreen, HasRoomForBothKindsOfVoltageUntilTheAnalyserIsKnown) {
  const PluginPlant plant(driver_type::kTamrik);
  WithDriverOf(driver_type::kJandoral, [](QDDriver& driver) {
    const std::string analog = Whole(ScreenOf(driver, L"ANALOG"));
    for (const char* box : {"25:box(#342", "25:box(#343", "25:box(#32929", "25:box(#346"}) {
      EXPECT_TRUE(Holds(analog, box));
    }
  });
}

TEST(QualityScreen, ShowsMoreThanTenInputsInTwoRows) {
  const auto outline = [](int inputs) {
    return Whole(ScreenOf(QualityPlant(kJandoral, WithInputs(inputs)).Driver()));
  };
  EXPECT_TRUE(Holds(outline(10), "-4:label(10) 50] -3])"));
  const std::string eleven = outline(11);
  EXPECT_TRUE(Holds(eleven, "-4:label(6) 50] -3 2] 50:H[2 -3 16:V["));
  EXPECT_TRUE(Holds(eleven, "-4:label(11) 50] -3 16 -3 2]])"));
}

TEST(QualityScreen, LightsItsLampsRed) {
  const QualityPlant plant(kJandoral, WithInputs(1));
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  std::vector<QDWString> pictures;  // grey, red, green
  for (const XmlNode* child : screen.Root()->Childs()) {
    if (child->Tag() == L"image") pictures.push_back(child->Value(L"imageId"));
  }
  ASSERT_EQ(pictures.size(), 3);
  std::string lamps;
  for (const XmlNode* id : All(*screen.Node(L"vertical"), L"imageId")) {
    lamps += std::to_string(std::ranges::find(pictures, id->Value()) - pictures.begin());
  }
  EXPECT_EQ(lamps, "101010101010101010120");
}

TEST(QualityPhasors, PointWhereTheAnglesAddUpTo) {
  const QualityPlant plant(kKestrom, [](State& state) {
    const int angles[] = {120, 241, 30, 15, -10};
    for (int i = 0; i < 5; ++i) state.SetValue(274 + 8 * i, 8, angles[i]);
  });
  std::string expected;
  for (const auto& [code, degrees] : {std::pair("VI1", "-30.00"),
                                      {"V12", "-120.00"},
                                      {"VI2", "-135.00"},
                                      {"V13", "-241.00"},
                                      {"VI3", "-231.00"},
                                      {"V11", "0.0"}}) {
    expected += Format(
        "<variable><id>Meter.FasDeg%s</id><text><textValue><value>%s</value></textValue></text>"
        "</variable>",
        code, degrees);
  }
  QDString values;
  EXPECT_TRUE(WaitFor([&] {
    return CreateSupportValues(&plant.Driver(), values) && values.View() == expected;
  })) << values.Text();
  EXPECT_EQ(Each(ScreenOf(plant.Driver()), L"fasor", {L"module", L"degrees"}),
            "Meter.VI1 Meter.FasDegV11 Meter.AI1 Meter.FasDegVI1 "
            "Meter.VI2 Meter.FasDegV12 Meter.AI2 Meter.FasDegVI2 "
            "Meter.VI3 Meter.FasDegV13 Meter.AI3 Meter.FasDegVI3 ");
}

TEST(QualityPhasors, AreMissingWithoutAngles) {
  const QualityPlant plant(kJandoral, [](State& state) { state.options.replace(2, 2, "10"); });
  QDString values = "old";
  EXPECT_TRUE(CreateSupportValues(&plant.Driver(), values));
  EXPECT_STREQ(values.Text(), "");
  EXPECT_FALSE(Holds(Whole(ScreenOf(plant.Driver())), "fasor"));
}

TEST(QualityPhasors, EscapeTheNameOfTheDevice) {
  const PluginPlant plant(driver_type::kTamrik);
  WithDriverOf(driver_type::kKestrom, [](QDDriver& driver) {
    QDString values;
    CreateSupportValues(&driver, values);
    XmlDocument document;
    ASSERT_TRUE(document.Parse(Format("<all>%s</all>", values.Text()).c_str()));
    EXPECT_STREQ(document.Value(L"variable/id"), L"A&B <1>.FasDegVI1");
  });
}

TEST(QualitySelection, HasThePagesOfTheUse) {
  const struct {
    SimulatedAnalyser::Model model;
    uint32_t mask;
    const char *captions, *offered = nullptr;
  } cases[] = {
      {kKestrom, 0x10, "#3329 "},
      {kKestrom, 0x26, "#3329 #562 #808 #809 #825 "},  // there is no such tariff
      {kKestrom, 0x1000, "#32680 ", "TEVE "},
      {kKestrom, 0x1080, "#562 ", "ARMA1 ARMA2 ARMA3 ARMV1 ARMV2 ARMV3 "},
      {kKestrom, 0x8000, "#33078 ", "FOXV1 FOXV2 FOXV3 FOXA1 FOXA2 FOXA3 "},
      {kKestrom, 0x10000, nullptr, "refused"},
      {kJandoral, 0x100, "#33078 ", "FOV1 FOV2 FOV3 FOA1 FOA2 FOA3 "},
      {kJandorin, 0xC00, "#32680 ", "DEVQ1 DEVQ2 DEVQ3 VEVQ1 VEVQ2 VEVQ3 "},
      {kJandorin, 0x20, "#3329 #562 #808 #825 "},
  };
  std::optional<QualityPlant> plant;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.mask);
    if (!plant || plant->model != c.model) plant.emplace(c.model);
    const XmlDocument selection = SelectionOf(plant->Driver(), c.mask, L"none");
    if (c.captions) {
      EXPECT_EQ(Captions(selection), c.captions);
    }
    if (c.offered) {
      EXPECT_EQ(Offered(selection), c.offered);
    }
  }
}

TEST(QualitySelection, PutsEachVariableInItsCell) {
  const QualityPlant plant(kJandoral);
  const std::string outline = Whole(SelectionOf(plant.Driver(), 0x74));
  for (const char* part : {
           ("H[-3 50:multiCheck(#33020 FDV12 FDV13) -3 50:H[25 -3 25:check(FDV12) -3 "
            "25:check(FDV13) -3 25] -3]"),
           "25:multiCheck(#156 VAI NVAI)] -3]",
           "H[-3 50:multiCheck(#568 (-) NIE) -3 50:check(NIE) -3] -2 50]",
           "50:H[33:check(ALEVES1) -3 34:check(ALEVES2) -3 33:check(ALEVES3)]",
           // Seventeen lines a column, of which the last is empty.
           "33:check(ARM17V3)] -3] 50] -3 34:V[",
           "33:check(ARM50V3)] -3] -2 -6 50] -3]",
           "H[70:multiCheck(#33029 KAV) -3 30:H[25 -3 25 -3 25 -3 25:check(KAV)]]",
       }) {
    EXPECT_TRUE(Holds(outline, part));
  }
}

TEST(QualitySelection, SplitsOnlyEnergiesAndOnlyByTariffsOfTheConfigurationFolder) {
  const QualityPlant plant(kKestrom);
  plant.WriteTariff();
  plant.WriteTariff(L"C:\\Day.XDCT");
  const XmlDocument selection = SelectionOf(plant.Driver(), 0x42, L"day");
  EXPECT_EQ(Captions(selection), "#3329 ");
  EXPECT_TRUE(Offered(selection).starts_with("AE DAY.XDCT@Peak:AE DAY.XDCT@Valley:AE CE "));
  EXPECT_TRUE(Holds(Whole(selection), "multiCheck(#566 (+) * AE)"));
  EXPECT_TRUE(Holds(Whole(selection), "label(#32400)"));
  EXPECT_FALSE(Holds(Offered(SelectionOf(plant.Driver(), 0x42, L"..\\day")), "@"));
}

}  // namespace
