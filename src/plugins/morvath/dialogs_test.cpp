#include "plugins/testing/dialogs.h"
#include "platform/ui/testing/steps.h"

#include "plugins/morvath/device_cfg.h"
#include "plugins/morvath/simulated.h"
#include "support/value.h"
#include "testing/simulated_morvath.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

using ui::Script, ui::User;
using DriverPage = CDlgDriverCfgMorvath;
using Powers = QDDeviceContractedPowersCfgMorvath;
constexpr int kPowersButton = 5805;

TEST(MorvathDialogs, Walk) {
  const MorvathPlant plant;
  const auto options = [&] { ShowOptions(plant.Driver()); };
  ui::Walk({
      {"Morvath options", options},
      {"Morvath driver", options, {QDDlgOptions::kDriver}},
      {"Morvath set-up", options, {QDDlgOptions::kDevice}},
      {"Morvath powers", options, {kPowersButton}},
      {"Morvath variables", [&] { SelectVariables(plant.Driver(), 0x32); }},
  });
}

TEST(MorvathDriverPage, SwitchesAContractOffAlsoInAContainer) {
  for (const wchar_t* type :
       {driver_type::kMorvath, driver_type::kMorvathRS, driver_type::kMorvathTCP}) {
    MorvathPlant plant("", type);
    PressOption(plant.Driver(), QDDlgOptions::kDriver,
                [](Script& s) { s.On<DriverPage>(PressOk); });
    EXPECT_FALSE(plant.configuration.Dirty());
    PressOption(plant.Driver(), QDDlgOptions::kDriver, [](Script& script) {
      script.On<DriverPage>([](User& user) {
        user.Click(DriverPage::kContractBoxes[1]);
        user.Click(IDOK);
      });
    });
    EXPECT_EQ(plant.configuration.DeviceNode(L"2")->Value(L"ShowContract"), L"5");
    const XmlDocument screen = ScreenOf(plant.Driver());
    EXPECT_EQ(All(*screen.Root(), L"sheet").size(), 3u);
    EXPECT_FALSE(ControlOf(screen, L"AEC2T1"));
  }
}

TEST(MorvathSetUp, ShowsWhatTheMeterSays) {
  MorvathPlant plant;
  plant.unit.Set32(SimulatedModbusUnit::kInputRegisters, 341, 4005);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<QDDeviceCfgMorvath>([](User& user, QDDeviceCfgMorvath& dialog) {
      EXPECT_EQ(user.Text(dialog.kSerialNumber), L"388038679");
      EXPECT_EQ(user.Text(dialog.kFirmware), L"2.3");
      EXPECT_EQ(user.Text(dialog.kRatios + 2), L"400.5");
      user.Click(IDOK);
    });
  });
  EXPECT_FALSE(plant.configuration.Dirty());
}

double ValueOf(QDDriver& driver, const wchar_t* code) {
  unsigned index = 0;
  QDValue value;
  EXPECT_TRUE(driver.LockVariable(code, index) && driver.ReadValue(index, value));
  return value.Numeric();
}

TEST(MorvathPowers, AreCheckedAndKeptInTheNode) {
  MorvathPlant plant("<ContractedPowersC3T9>1000000000</ContractedPowersC3T9>");
  PressOption(plant.Driver(), kPowersButton, [](Script& s) { s.On<Powers>(PressOk); });
  EXPECT_FALSE(plant.configuration.Dirty());
  PressOption(plant.Driver(), kPowersButton, [](Script& script) {
    script
        .On<Powers>([](User& user) {
          EXPECT_FALSE(user.Window().GetDlgItem(Powers::kRead)->IsWindowEnabled());
          user.Type(Powers::FieldOf(0, 1), L"15000");
          user.Click(IDOK);
        })
        .OnMessage(L"Contract 3\n\nTariff 9\n\n")
        .On<Powers>([](User& user) {
          user.Type(Powers::FieldOf(2, 8), L"999999999");
          user.Click(IDOK);
        });
  });
  plant.Restart();
  EXPECT_EQ(plant.configuration.DeviceNode(L"2")->Value(L"ContractedPowersC1T2"), L"15000");
  EXPECT_EQ(ValueOf(plant.Driver(), L"CPWC1T2"), 15000);
}

TEST(MorvathPowers, AreReadFromTheMeterAndCountOnlyAfterOk) {
  SimulatedMorvath meter;
  meter.With([](auto& state) { state.contracted_powers[1] = {21, 0x98, 0x3A, 0, 0}; });
  SimulatedLine wire(kUnframed);
  wire.Add(meter);
  ASSERT_TRUE(wire.OpenUdp());
  MorvathPlant plant("<ContractedPowersC1T2>7</ContractedPowersC1T2>", driver_type::kMorvathTCP);
  XmlNode& node = *plant.configuration.DeviceNode(L"2");
  node.SetValue(L"Type", L"UDP");
  node.SetValue(L"Socket", wire.Port());
  node.SetValue(L"AddressLink", 1);
  node.SetValue(L"Measure", 1);
  plant.configuration.SetDirty(true);
  plant.Restart();
  plant.configuration.DeviceNode(L"2")->SetValue(L"DownloadIEC", L"T");

  for (const int button : {IDCANCEL, IDOK}) {
    PressOption(plant.Driver(), kPowersButton, [&](Script& script) {
      script.On<Powers>([](User& user) { user.Click(Powers::kRead); }).On<Powers>([&](User& user) {
        EXPECT_EQ(user.Text(Powers::FieldOf(0, 0)), L"15000");
        EXPECT_EQ(user.Text(Powers::FieldOf(0, 1)), L"7");
        user.Click(button);
      });
    });
    EXPECT_EQ(ValueOf(plant.Driver(), L"CPWC1T1"), button == IDOK ? 15000 : 0);
  }
}

TEST(MorvathUnitsAndLimits, ReachTheScreen) {
  MorvathPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
      user.Click(dialog.UnitButton(L"V", 0));
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(plant.Stored(L"UnitSetups"), "DriverId=2 Name=V Decimals=1 Factor=3 ");
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [](Script& script) {
    script.On<LimitsDialog>([](User& user, LimitsDialog& dialog) {
      EXPECT_EQ(user.Text(dialog.FieldOf(L"A", kMaxW)), L"1.000");
      user.Type(dialog.FieldOf(L"A", kNominal), L"100");
      user.Type(dialog.FieldOf(L"A", kMaxD), L"100");
      user.Click(IDOK);
    });
  });
  plant.Restart();
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_EQ(ControlOf(screen, L"VI")->Value(L"variable/factor"), L"-3");
  EXPECT_EQ(Zones(ControlOf(screen, L"AI1")), "101-200 200- 75.75-101");
}

TEST(MorvathVariables, AreThoseOfTheUseAndNoneThatCannotBeSeen) {
  const MorvathPlant plant("<ShowContract>2</ShowContract>");
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        for (const wchar_t* code : {L"DO1", L"AEC2T1", L"MDC1T1", L"REXCC2TOT", L"CPWC2TOT"}) {
          EXPECT_EQ(dialog.BoxOf(code), 0);
        }
        user.Click(dialog.BoxOf(L"MD"));
        dialog.ShowPageOf(dialog.BoxOf(L"CPWC2T9"));
        user.Click(
            dialog.ButtonOf({L"AEINCC2TOT", L"IEINCC2TOT", L"CEINCC2TOT", L"AEABSC2TOT",
                             L"IEABSC2TOT", L"CEABSC2TOT", L"MDC2TOT", L"EXCC2TOT", L"PFC2TOT"}));
        user.Click(dialog.BoxOf(L"CPWC2T9"));
        user.Click(IDOK);
      })
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        for (const wchar_t* code : {L"MD", L"MDC2T1"}) EXPECT_EQ(dialog.BoxOf(code), 0);
        for (const wchar_t* code : {L"CE4QC2TOT", L"DO4", L"VI123"}) {
          dialog.ShowPageOf(dialog.BoxOf(code));
          user.Click(dialog.BoxOf(code));
        }
        user.Click(IDOK);
      })
      .OnMessage(32239);  // its outputs cannot be forced
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport, 0, {L"Meter.IEINCC2TOT"}),
            "Meter.MD Meter.AEINCC2TOT Meter.CEINCC2TOT Meter.AEABSC2TOT Meter.IEABSC2TOT "
            "Meter.CEABSC2TOT Meter.MDC2TOT Meter.EXCC2TOT Meter.CPWC2T9 Meter.PFC2TOT ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent), "Meter.VI123 Meter.DO4 Meter.CE4QC2TOT ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible, 1, {L"Other.DO1"}), "cancelled");
}

}  // namespace
