#include "core/driver_services.h"
#include "plugins/tamrik/simulated.h"

namespace {

TEST(TamrikScreen, HasItsRowsInOrder) {
  const TamrikPlant plant;
  EXPECT_EQ(Outline(*ScreenOf(plant.Driver()).Root()),
            "H[-3 100:V[-3 -4:H[-3 100:status -3] -3 15 70:H[-3 15 70:V["
            "-4:box(H[-3 40 -2 30:label(#138) -2 30:label(#136) -3]) 100:V["
            "75:box(#3329 V[2 8 "
            "-4:H[-3 40:label(#157 ( V )) -2 30:value(VI1) -2 30:value(VMX1) -3] 16 "
            "-4:H[-3 40:label(#135 ( Hz )) -2 30:value(HZI) -2 30:value(HZMX) -3] 16 "
            "-4:H[-3 40:label(#126 ( A )) -2 30:value(AI1) -2 30:value(AMX1) -3] 16 "
            "-4:H[-3 40:label(#240 ( kW )) -2 30:value(API1) -2 30:value(APMX1) -3] 16 "
            "-4:H[-3 40:label(#129 ( kWh )) -3 30:value(AE) -3 30 -3] 16 "
            "-4:H[-3 40:label(#32247 ( kWh )) -3 30:value(PAE) -3 30 -3] 8 2]) -3 "
            "25:box(#571 V[50 -4:H[-3 36:label(#573 1) -3 64:digitalValue(DO1) -3] 50])"
            "]] 15 -3] -3 -5:H[-3 15 -3 35:resetMaxMin(#182) 50 -3] 15 -3] -3]");
}

TEST(TamrikScreen, ClosesUpWithoutTheOutput) {
  const TamrikPlant plant(false);
  const std::string text = Outline(*ScreenOf(plant.Driver()).Root());
  EXPECT_NE(text.find("100:V[100:box(#3329"), text.npos) << text;
  const std::string analog = Outline(*ScreenOf(plant.Driver(), L"ANALOG").Root());
  EXPECT_NE(analog.find("33:box(#342 ( V ) V[50 -12:bar(VI1 VMX1) 50])"), analog.npos) << analog;
  EXPECT_TRUE(analog.ends_with("-3 25 -3 -5:H[-3 50:resetMaxMin(#182) 50] -3]")) << analog;
  EXPECT_EQ((text + analog).find("DO1"), text.npos);
}

TEST(TamrikScreen, TakesTheFormAskedForOrElseTheUsers) {
  TamrikPlant plant;
  const struct {
    const wchar_t *stored, *asked, *type;
  } cases[] = {{L"Analog", L"", L"ANALOG"},
               {L"Analog", L"TEXT", L"TEXT"},
               {L"ANALOG", L"other", L"TEXT"},
               {L"Text", L"ANALOG", L"ANALOG"}};
  for (const auto& c : cases) {
    plant.configuration.Root()->SetValue(L"ViewSetups/ViewSetup?DriverId=2?/Representation",
                                         c.stored);
    plant.configuration.Publish();
    EXPECT_STREQ(ScreenOf(plant.Driver(), c.asked).Value(L"type"), c.type);
  }
}

TEST(TamrikScreen, ShowsEnergiesInTheUsersUnit) {
  const TamrikPlant plant;
  XmlDocument units;
  units.Parse("<u><Unit><Name>AE</Name><Decimals>1</Decimals><Factor>6</Factor></Unit></u>");
  plant.Driver().UpdateUserUnits(*units.Root());
  for (const wchar_t* form : {L"TEXT", L"ANALOG"}) {
    const XmlDocument screen = ScreenOf(plant.Driver(), form);
    EXPECT_STREQ(ControlOf(screen, L"AE")->Value(L"variable/factor"), L"-3");
    EXPECT_STREQ(ControlOf(screen, L"AE")->Value(L"variable/decimals"), L"3");
  }
}

TEST(TamrikDocuments, ShowOnlyTheStatusAndNoExtremesWhileTheMeterStarts) {
  const PluginPlant plant(driver_type::kTamrik);
  plant.Driver().SetFlags(0x7F);
  EXPECT_EQ(Outline(*ScreenOf(plant.Driver()).Root()),
            "H[-3 100:V[-3 -4:H[-3 100:status -3] 100] -3]");
  EXPECT_EQ(SelectionOf(plant.Driver(), kFlagMaxMin).Root()->Size(), 2);
  EXPECT_NE(Offered(SelectionOf(plant.Driver(), kFlagReport)), "");
}

TEST(TamrikSelection, OffersWhatFitsTheUse) {
  const TamrikPlant plant;
  plant.WriteTariff();
  plant.WriteTariff(L"C:\\X.XDCT");
  const std::string maxima = "VMX1 HZMX AMX1 APMX1 ", values = "VI1 HZI AI1 API1 AE ";
  const struct {
    uint32_t mask;
    const wchar_t* discriminator;
    std::string offered;
  } cases[] = {
      {kFlagReport, L"", values + maxima},
      {kFlagEvent, L"", values + "PAE DO1 " + maxima},
      {kFlagScreen, L"", values + "PAE DO1 " + maxima},
      {kFlagMaxMin | kFlagScreen, L"", maxima},
      {0x22, L"day", values + "DAY.XDCT@Peak:AE DAY.XDCT@Valley:AE " + maxima},
      {0x22, L"..\\X", values + maxima},
      {kFlagForcible, L"", "refused"},
      {kFlagHarmonics, L"", "refused"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Offered(SelectionOf(plant.Driver(), c.mask, c.discriminator)), c.offered) << c.mask;
  }
  EXPECT_TRUE(FindFiles(L"C:\\*.XDCTI").empty());
}

TEST(TamrikSelection, KeepsLabelsAndBoxesLevel) {
  const TamrikPlant plant;
  plant.WriteTariff();
  const auto cell = [](const std::string& code) {
    return "-2 -6:H[-3 100:check(" + code + ") -3] ";
  };
  EXPECT_EQ(
      Outline(*SelectionOf(plant.Driver(), 0x22, L"Day").Root()),
      "H[-3 100:V[-3 100:H[-3 34:V[-3 100:box(X V[-2 -6 50 -2 -6:multiCheck(#342 VI1 VMX1) "
      "-2 -6:multiCheck(#135 HZI HZMX) -2 -6:multiCheck(#126 AI1 AMX1) "
      "-2 -6:multiCheck(#240 API1 APMX1) -2 -6:multiCheck(#566 * AE) -2 50]) -3] -3 "
      "33:V[-3 100:box(#138 V[-2 -6:H[-3 100:multiCheck(#183 VI1 HZI AI1 API1 AE) -3] 50 " +
          cell("VI1") + cell("HZI") + cell("AI1") + cell("API1") +
          cell("AE DAY.XDCT@Peak:AE DAY.XDCT@Valley:AE") +
          "-2 50]) -3] -3 "
          "33:V[-3 100:box(#184 V[-2 -6:H[-3 100:multiCheck(#183 VMX1 HZMX AMX1 APMX1) -3] 50 " +
          cell("VMX1") + cell("HZMX") + cell("AMX1") + cell("APMX1") +
          "-2 -6 -2 50]) -3] -3] -2 -4:label(#32400) -2] -3]");
}

TEST(TamrikDocuments, HaveNoSetUpForm) {
  const TamrikPlant plant;
  ScreenOf(plant.Driver());
  QDDriverServices::Parameters parameters{L"type=UNIT"};
  QDString xml;
  EXPECT_FALSE(QDDriverServices::ProcessHttpDeviceReadSetup(&plant.Driver(), parameters, xml, {}));
  EXPECT_FALSE(
      QDDriverServices::ProcessHttpDeviceWriteSetup(&plant.Driver(), parameters, XmlDocument()));
}

}  // namespace
