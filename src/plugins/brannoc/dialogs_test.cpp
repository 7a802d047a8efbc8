#include "plugins/testing/dialogs.h"

#include "support/driver_types.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/setup_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

using ui::Script, ui::User;
constexpr auto kRead = SimulatedModbusUnit::kInputRegisters;

// Its first module is station 12; the others have not told their numbers.
struct BrannocPlant : PluginPlant {
  explicit BrannocPlant(int modules) : PluginPlant(driver_type::kBrannoc) {
    unit.Set32(kRead, 10000, 1'110'000'000);
    unit.Set(kRead, 2100, modules);
    for (int n = 1; n <= modules; ++n) unit.Set(kRead, 11 * n + 10, n == 1 ? 12 : 0xFFFF);
    Start();
  }
};

// Of all tabs, each main one before those within it.
std::string Captions(const XmlDocument& document) {
  std::string captions;
  for (const XmlNode* sheet : All(*document.Root(), L"sheet")) {
    captions += Outline(*sheet->Node(L"text")) + "|";
  }
  return captions;
}

TEST(BrannocDocuments, SortModulesIntoTabsOfEight) {
  const BrannocPlant plant(9);
  const std::string captions =
      "#34794|#34795 1 8|#34797 12|#34796 2|#34796 3|#34796 4|#34796 5|#34796 6|#34796 7|"
      "#34796 8|#34796 9|#34796 9|";
  // A station number is a live value: it is missing for a while after a late reply.
  std::string screen, selection;
  ui::WaitFor([&] { return (screen = Captions(ScreenOf(plant.Driver()))) == captions; });
  ui::WaitFor(
      [&] { return (selection = Captions(SelectionOf(plant.Driver(), kFlagReport))) == captions; });
  EXPECT_EQ(screen, captions);
  EXPECT_EQ(selection, captions);
}

TEST(BrannocScreen, ShowsInputsAsStatesAlsoBesideBars) {
  const BrannocPlant plant(1);
  const std::string outline = Outline(*ScreenOf(plant.Driver(), L"ANALOG").Root());
  for (const char* part :
       {"20:box(#157 V[50 -12:H[-3 30:label(Voltage ( V )) -3 70:bar(M01VI) -3] 50])",
        "-12:H[-3 70:label(Digital input 8) -3 30:digitalValue(M01DI8) -3] 11 1])"}) {
    EXPECT_NE(outline.find(part), outline.npos) << part << " in " << outline;
  }
  EXPECT_EQ(outline.find("NPER"), outline.npos);
}

TEST(BrannocSelection, OffersWhatServesAnyUse) {
  const BrannocPlant plant(1);
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagReport)),
            "AI1 AI2 AI3 AI4 AI5 AI6 AI7 AI8 VI "
            "M01AI1 M01AI2 M01AI3 M01AI4 M01AI5 M01AI6 M01AI7 M01AI8 M01VI ");
  const XmlDocument both = SelectionOf(plant.Driver(), kFlagReport | kFlagScreen);
  EXPECT_NE(Offered(both).find(" DI8 M01AI1 "), std::string::npos);
  EXPECT_NE(Outline(*both.Root()).find("80:multiCheck(Station number M01NPER)"), std::string::npos);
}

TEST(BrannocLimitsAndUnits, ReachEveryModule) {
  BrannocPlant plant(3);
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [](Script& script) {
    script.On<LimitsDialog>([](User& user, LimitsDialog& dialog) {
      user.Type(dialog.FieldOf(L"A", kNominal), L"100");
      user.Type(dialog.FieldOf(L"VPN", kNominal), L"200");
      user.Click(IDOK);
    });
  });
  plant.Restart();
  EXPECT_EQ(Zones(ControlOf(ScreenOf(plant.Driver()), L"M03AI1")), "101- 75.75-101");
  EXPECT_EQ(Zones(ControlOf(ScreenOf(plant.Driver()), L"VI")), "-198 202- 198-202");

  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
      user.Click(dialog.UnitButton(L"A", 2));
      user.Click(IDOK);
    });
  });
  EXPECT_STREQ(ControlOf(ScreenOf(plant.Driver()), L"M03AI1")->Value(L"variable/factor"), L"3");
  // The decimals are still those that the driver began with.
  EXPECT_EQ(plant.Stored(L"UnitSetups"), "DriverId=2 Name=A Decimals=2 Factor=-3 ");
}

TEST(BrannocDialogs, Walk) {
  const BrannocPlant plant(9);
  ui::Walk({{"Brannoc variables", [&] { SelectVariables(plant.Driver(), kFlagScreen); }}});
}

TEST(BrannocVariables, LieBehindTheTabOfTheirModule) {
  const BrannocPlant plant(9);
  using Dialog = SelectionDialog;
  Script script;
  script.On<Dialog>([](User& user, Dialog& dialog) {
    const auto shows = [&](const wchar_t* code) {
      return dialog.GetDlgItem(dialog.BoxOf(code))->IsWindowVisible();
    };
    EXPECT_EQ(dialog.BoxOf(L"DI1"), 0);  // it is not logged
    user.Pick(Dialog::kTabs, 2);
    user.Click(dialog.ButtonOf({L"M09VI"}));
    user.Pick(Dialog::kTabs, 1);
    EXPECT_TRUE(shows(L"M01AI1") && !shows(L"M03AI1") && !shows(L"M09AI1"));
    user.Pick(dialog.SubTabsOf(1), 2);
    user.Pick(Dialog::kTabs, 0);
    user.Click(dialog.BoxOf(L"AI8"));
    user.Pick(Dialog::kTabs, 1);
    EXPECT_FALSE(shows(L"M01AI1"));
    user.Click(dialog.BoxOf(L"M03AI1"));
    user.Click(IDOK);
  });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport | kFlagDiscriminable),
            "Meter.AI8 Meter.M03AI1 Meter.M09VI ");
}

TEST(BrannocSetUp, OnlyShows) {
  BrannocPlant plant(0);
  plant.unit.Set(SimulatedModbusUnit::kCoils, 10088, 1);
  plant.unit.Set32(kRead, 1400, 0x00310030);
  plant.unit.Set(kRead, 1402, 0x3200);
  ui::Walk({{"Brannoc set-up", [&] { ShowOptions(plant.Driver()); }, {QDDlgOptions::kDevice}}});
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceSetupDialog>([](User& user) {
      EXPECT_STREQ(user.Text(DeviceSetupDialog::kModel), L"Brannoc-485");
      EXPECT_STREQ(user.Text(DeviceSetupDialog::kVersion), L"1.02");
      user.Click(IDOK);
    });
  });
  EXPECT_FALSE(plant.configuration.Dirty());
}

}  // namespace
