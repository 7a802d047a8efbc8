#include "plugins/gmodbus/simulated.h"
#include "usrsupport/documents/plugin_documents.h"

namespace {

// "#34206|N001 - N030|": the captions of all tabs.
std::string Tabs(const XmlDocument& document) {
  std::string captions;
  for (const XmlNode* sheet : All(*document.Root(), L"sheet")) {
    captions += WideToUtf8((*sheet->Node(L"text")->ChildsBegin())->Value().View()) + "|";
  }
  return captions;
}

// How many values lie in each column that has any.
std::vector<int> Columns(const XmlDocument& screen) {
  std::vector<int> columns;
  for (const XmlNode* column : All(*screen.Root(), L"vertical")) {
    const size_t values = All(*column, L"value").size() + All(*column, L"digitalValue").size();
    if (values > 0 && All(*column, L"vertical").empty()) columns.push_back(values);
  }
  return columns;
}

TEST(GenericModbusScreen, ShowsWhatIsReadByTitleWithUnitsAndLimits) {
  GenericModbusPlant plant(Register("DOSE", 1, "<name>beta &amp; co</name><units>#V</units>") +
                           Register("A", 2, "<name>Gamma</name>") +
                           Register("SET", 3, "<wr>WRITE</wr>") + Coil("PUMP", 1));
  plant.configuration.Root()->SetValue(L"ViewSetups/ViewSetup?DriverId=2?/Check?Var=DOSE?/Nominal",
                                       100);
  plant.configuration.SetDirty(true);

  const std::string text = Outline(*ScreenOf(plant.Driver()).Root());
  EXPECT_NE(text.find("70:label(beta & co ( V )) -3 30:value(DOSE)"), text.npos) << text;
  EXPECT_LT(text.find("value(DOSE)"), text.find("value(A)"));
  for (const wchar_t* type : {L"TEXT", L"ANALOG"}) {
    const XmlDocument screen = ScreenOf(plant.Driver(), type);
    EXPECT_NE(Zones(ControlOf(screen, L"DOSE")).find("99-101"), std::string::npos);
    EXPECT_TRUE(ControlOf(screen, L"PUMP")->Tag() == L"digitalValue");
    EXPECT_EQ(ControlOf(screen, L"SET"), nullptr);
    EXPECT_EQ(ControlOf(screen, L"STATUS"), nullptr);
  }
}

TEST(GenericModbusScreen, SaysWhenThereIsNothingToShow) {
  const GenericModbusPlant plant(Register("SET", 3, "<wr>WRITE</wr>"));
  for (const wchar_t* type : {L"TEXT", L"ANALOG"}) {
    EXPECT_NE(Outline(*ScreenOf(plant.Driver(), type).Root()).find("#34246"), std::string::npos);
  }
}

TEST(GenericModbusScreen, BreaksLongListsIntoColumnsAndPages) {
  const struct {
    int numbers, coils;
    const wchar_t* type;
    std::vector<int> columns;
    const char* tabs;
  } cases[] = {
      {15, 0, L"TEXT", {15}, "IDS_34206|"},
      {0, 17, L"TEXT", {9, 8}, "IDS_34207|"},
      {31, 1, L"TEXT", {15, 15, 1, 1}, "IDS_34206|Title N001 - Title N030|Title N031|IDS_34207|"},
      {4, 10, L"ANALOG", {10}, ""},
      {0, 11, L"ANALOG", {6, 5}, ""},
  };
  for (const auto& c : cases) {
    const GenericModbusPlant plant(Many(c.numbers, c.coils));
    const XmlDocument screen = ScreenOf(plant.Driver(), c.type);
    EXPECT_EQ(Columns(screen), c.columns) << c.numbers << " " << c.coils;
    EXPECT_EQ(Tabs(screen), c.tabs);
  }
}

TEST(GenericModbusSelection, OffersAnyKindAskedAndCarriesTariffsOnTheSingleCheck) {
  const GenericModbusPlant plant(Register("E", 1, "<sampleMode>differential</sampleMode>") +
                                 Register("V", 2, "<save>F</save>") + Coil("C", 1));
  plant.WriteTariff();
  plant.WriteTariff(L"C:\\Out.XDCT");
  const auto offered = [&](uint32_t mask, const wchar_t* tariff = L"") {
    return Offered(SelectionOf(plant.Driver(), mask, tariff));
  };
  EXPECT_EQ(offered(kFlagReport), "E ");
  EXPECT_EQ(offered(kFlagReport | kFlagEvent), "E V C ");
  EXPECT_EQ(offered(kFlagReport | kFlagDiscriminable, L"day"),
            "E DAY.XDCT@Peak:E DAY.XDCT@Valley:E ");
  EXPECT_EQ(offered(kFlagReport | kFlagDiscriminable, L"..\\Out"), "E ");
  EXPECT_EQ(offered(kFlagDiscriminable, L"day"), "refused");
}

TEST(GenericModbusSelection, HasOnePageSizeForBothTabs) {
  const GenericModbusPlant plant(Many(16, 40));
  EXPECT_EQ(Tabs(SelectionOf(plant.Driver(), kFlagScreen)),
            "IDS_34206|Title N001 - Title N013|Title N014 - Title N016|IDS_34207|"
            "Title B001 - Title B013|Title B014 - Title B026|Title B027 - Title B039|Title B040|");
}

}  // namespace
