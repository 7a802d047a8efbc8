#include "plugins/testing/dialogs.h"
#include "deviceconfig/dialog_table.h"
#include "deviceconfig/setup_testing.h"
#include "driversupport/locked_driver.h"
#include "plugins/co/device_cfg.h"
#include "plugins/co/selection.h"
#include "plugins/co/simulated.h"
#include "plugins/co/units.h"
#include "plugins/common/serial_number_dialog.h"
#include "support/value.h"
#include "user/security_manager.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"
#include "web/server_testing.h"

namespace {

using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgCO;

TEST(CODialogs, Walk) {
  const COPlant plant(COPlant::FirstSensors(17), {200});
  const auto options = [&] { ShowOptions(plant.Driver()); };
  const SerialNumberModel model{driver_type::kCO, {}, 0, nullptr, nullptr};
  bool taken = false;
  ui::Walk({
      {"CO options", options},
      {"CO set-up", options, {QDDlgOptions::kDevice}},
      {"CO variables", [&] { SelectVariables(plant.Driver(), 0x12); }},
      {"CO history", [&] { SelectVariables(plant.Driver(), kFlagStandard); }},
      {"CO outputs", [&] { SelectVariables(plant.Driver(), kFlagForcible); }},
      {"CO serial number",
       [&] { SerialNumberDialog(nullptr, model, 5, nullptr, taken).DoModal(); }},
  });
}

auto TypeLevels(const wchar_t* ext1, const wchar_t* ext2, const wchar_t* alarm) {
  return Enters({{DeviceCfg::kExt1Level, ext1},
                 {DeviceCfg::kExt2Level, ext2},
                 {DeviceCfg::kAlarmLevel, alarm}});
}

TEST(COSetUp, WritesLevelsThatRise) {
  const COPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>([](User& user) {
      std::wstring shown;
      for (const int id : std::initializer_list<int>{
               DeviceCfg::kIdentifier, DeviceCfg::kVersion, DeviceCfg::kAnalogueSensors,
               DeviceCfg::kConventionalSensors, DeviceCfg::kExt1Level, DeviceCfg::kMode}) {
        (shown += user.Text(id).View()) += L';';
      }
      EXPECT_EQ(shown, L"Meter;1.2;2;1;40;Mode 1;");
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(plant.Settings(), (std::vector{0, 0, 0, 0}));

  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>(TypeLevels(L"", L"0", L"301"))
        .OnMessage(L"The alarm level must lie between 1 and 300")
        .On<DeviceCfg>(TypeLevels(L"", L"0", L"300"))
        .OnMessage(L"The level of extraction 2 must lie")
        .On<DeviceCfg>(TypeLevels(L"", L"100", L"300"))
        .OnMessage(L"The level of extraction 1 must lie")
        .On<DeviceCfg>(TypeLevels(L"100", L"100", L"100"))
        .OnMessage(34644)
        .On<DeviceCfg>(TypeLevels(L"50", L"100", L"100"))
        .OnMessage(34645)
        .On<DeviceCfg>([](User& user) { user.Pick(DeviceCfg::kMode, L"Mode 2"); })
        .On<DeviceCfg>(TypeLevels(L"50", L"100", L"150"))
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Settings(), (std::vector{150, 100, 50, 2}));
}

TEST(COSetUp, JudgesNoLevelsThatStay) {
  COPlant plant;
  plant.Hold(17, 80);  // both extractions at once
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>(Enters({{DeviceCfg::kAlarmLevel, L"150"}})).OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Settings(), (std::vector{150, 80, 80, 1}));
}

TEST(COSetUp, KeepsWhatIsSetAtTheControllerMeanwhile) {
  const struct {
    int field;
    const wchar_t* level;
    bool fails_first;
    std::vector<int> written;
  } cases[] = {{DeviceCfg::kExt1Level, L"30", false, {90, 80, 30, 1}},
               {DeviceCfg::kExt1Level, L"30", true, {90, 80, 30, 1}},
               {DeviceCfg::kExt2Level, L"100", false, {120, 100, 40, 1}}};  // above the alarm's 90
  for (const auto& c : cases) {
    COPlant plant;
    PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
      script
          .On<DeviceCfg>([&](User& user) {
            plant.Hold(15, 90);  // the alarm's
            if (c.fails_first) plant.unit.Misbehave(SimulatedUnit::kException, 4);
            user.Type(c.field, c.level);
            user.Click(IDOK);
          })
          .OnMessage(326, IDYES);
      if (!c.fails_first) return;
      script.On<CDialog>([&](User& user) {
        plant.unit.Misbehave(SimulatedUnit::kHealthy);
        user.Click(IDRETRY);
      });
    });
    EXPECT_EQ(plant.Settings(), c.written);
  }
}

TEST(COUnits, ReachValuesScreenAndLimitsAlsoAfterARestart) {
  COPlant plant;
  const QDSecurityManager security;
  const ServedWeb web;
  const auto choose = [&](int unit, int button) {
    PressOption(plant.Driver(), QDDlgOptions::kUnits, [=](Script& script) {
      script.On<CDlgUnitsCO>([=](User& user) { user.Click(unit), user.Click(button); });
    });
  };
  choose(CDlgUnitsCO::kCelsius, IDOK);
  choose(CDlgUnitsCO::kFahrenheit, IDCANCEL);
  EXPECT_FALSE(plant.configuration.Dirty());

  choose(CDlgUnitsCO::kFahrenheit, IDOK);
  for (const bool restarted : {false, true}) {
    if (restarted) plant.Restart(), plant.AwaitPass();
    EXPECT_EQ(plant.Stored(L"UnitSetups"), "DriverId=2 Name=TI Factor=1 ");
    EXPECT_TRUE(Holds(web.Ask("user/values.xml?var=Meter.TI").body, "<value>77.0"));
    EXPECT_TRUE(Holds(Sheet(ScreenOf(plant.Driver()), 2), "label(#32750 (°F))"));
  }
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [](Script& script) {
    script.On<LimitsDialog>([](User& user, LimitsDialog& dialog) {
      const int nominal = dialog.FieldOf(L"TEMPERATURE", kNominal);
      bool names_unit = false;
      for (int id = nominal; dialog.GetDlgItem(id); ++id) names_unit |= user.Text(id) == L"(°F)";
      EXPECT_TRUE(names_unit);
      user.Type(nominal, L"-4");
      user.Click(IDOK);
    });
  });
  EXPECT_TRUE(Holds(plant.Stored(L"ViewSetups"), "Var=TEMPERATURE Nominal=-4.000000 MaxW=1.0"));

  choose(CDlgUnitsCO::kCelsius, IDOK);
  EXPECT_EQ(plant.Stored(L"UnitSetups"), "DriverId=2 Name=TI Factor=0 ");
}

TEST(COVariables, ComeBackPageAfterPageWithCountersBeforePartialOnes) {
  const COPlant plant(COPlant::FirstSensors(17), {200});
  Script script;
  script.On<CDlgSelectVarCO>([](User& user, CDlgSelectVarCO& dialog) {
    const auto shows = [&](const wchar_t* code) {
      return dialog.GetDlgItem(dialog.BoxOf(code))->IsWindowVisible();
    };
    for (const wchar_t* code : {L"CPFAIL", L"CEXT2", L"MODECO", L"TMN"}) {
      user.Click(dialog.BoxOf(code));
    }
    user.Pick(FormDialog::kTabs, 2);
    EXPECT_TRUE(shows(L"TI8") && !shows(L"TI9"));
    user.Pick(dialog.SubTabsOf(2), 2);
    EXPECT_TRUE(shows(L"TI17") && !shows(L"TI16") && !shows(L"TI1"));
    user.Click(dialog.BoxOf(L"ALARM_17"));
    user.Pick(FormDialog::kTabs, 3);
    EXPECT_FALSE(shows(L"TI17"));
    user.Click(dialog.ButtonOf({L"TI200", L"COI200", L"ERR_COMM_200", L"ERR_200", L"REPOSE_200",
                                L"ALARM_200", L"EXT2_200", L"EXT1_200"}));
    user.Pick(FormDialog::kTabs, 1);
    user.Click(dialog.BoxOf(L"MUTE_CO"));
    user.Click(IDOK);
  });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent, 0, {L"Meter.ERR_200"}),
            "Meter.TMN Meter.MODECO Meter.CEXT2 Meter.CPFAIL Meter.MUTE_CO Meter.ALARM_17 "
            "Meter.TI200 Meter.COI200 Meter.ERR_COMM_200 Meter.REPOSE_200 Meter.ALARM_200 "
            "Meter.EXT2_200 Meter.EXT1_200 ");
}

TEST(COVariables, ReachTheLastOfAFullController) {
  const COPlant plant(COPlant::FirstSensors(255), {});
  Script script;
  script.On<CDlgSelectVarCO>([](User& user, CDlgSelectVarCO& dialog) {
    user.Pick(FormDialog::kTabs, 2);
    user.Pick(dialog.SubTabsOf(2), 16);  // fifteen on each
    user.Click(dialog.BoxOf(L"EXT1_255"));
    user.Click(IDOK);
  });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent), "Meter.EXT1_255 ");
}

TEST(COVariables, AreOnlyTheStoredOnesForTablesAndTwoCommandsForForcing) {
  const COPlant plant({}, {7});
  Script script;
  script
      .On<CDlgSelectVarCO>([](User& user, CDlgSelectVarCO& dialog) {
        for (const wchar_t* code : {L"MODECO", L"CPALARM", L"MUTE_CO", L"ALARM_7"}) {
          EXPECT_EQ(dialog.BoxOf(code), 0);
        }
        user.Click(dialog.BoxOf(L"CALARM"));
        user.Pick(FormDialog::kTabs, 1);
        user.Click(dialog.ButtonOf({L"TI7", L"COI7"}));
        user.Click(IDOK);
      })
      .On<CDlgSelectVarCO>(Clicks(IDOK))
      .On<OutputDialog>([](User& user, OutputDialog& dialog) {
        user.Click(dialog.ButtonOf(L"TESTCO"));
        user.Click(IDOK);
      });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagStandard), "Meter.CALARM Meter.TI7 Meter.COI7 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagMaxMin, 0, {L"Meter.TI"}), "");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible, 1, {L"Other.DO1"}),
            "Other.DO1 Meter.TESTCO ");
}

using COOnALine = SetupTest;

TEST_F(COOnALine, IsGivenItsStationByItsSerialNumber) {
  enum { kName = 5600, kStation = 5606 };
  SimulatedModbusUnit controller(5);
  controller.Set32(SimulatedModbusUnit::kInputRegisters, 0, 16909060);
  controller.Set(SimulatedModbusUnit::kInputRegisters, 2, 12 << 8);  // its version
  controller.Misbehave(SimulatedUnit::kException, 11);               // a gateway's word for silence
  ScriptedUnit everybody(0, [&](const Bytes& request) {
    if (request == Bytes{100, 0, 0, 0, 0x01, 0x02, 0x03, 0x04, 5}) {
      controller.Misbehave(SimulatedUnit::kHealthy);
    }
    return request;  // real ones keep silent, which only makes the dialog wait
  });
  SimulatedLine line(kModbusTcp);
  line.Add(controller);
  line.Add(everybody);
  ASSERT_TRUE(line.OpenTcp());
  Configure(Parent("COM_MBTCP", "Bus",
                   Format("<Address>127.0.0.1</Address><Socket>%d</Socket>", line.Port())));
  XmlDocument device;
  device.Parse("<Device><Id>new</Id><Driver>CO</Driver></Device>");
  PluginEntry::RegisterAll();

  Script script;
  script.On<QDDlgChildDeviceCfg>(Enters({{kName, L"Garage"}, {kStation, L"5"}}))
      .OnMessage(33804, IDYES)
      .On<SerialNumberDialog>(Enters({{SerialNumberDialog::kSerialNumber, L"16909060"}}))
      .OnMessage(L"The serial number must have 9 digits")
      .On<SerialNumberDialog>(Enters({{SerialNumberDialog::kSerialNumber, L"016909060"}}));
  EXPECT_TRUE(EditChildDriver(nullptr, device.Root(), Named(L"Bus"), Root()));
  EXPECT_EQ(device.Value(L"StNum"), L"5");

  *Named(L"Bus")->Node(L"ChildDevices")->NewChild(L"ChildDevice") = *device.Root();
  controller.Set(SimulatedModbusUnit::kInputRegisters, 15, 120);
  setup_.SetDataPath(L"C:\\Data\\");
  QDCommSystem system;
  system.LoadCfg(*System());
  system.Start();
  EXPECT_TRUE(ui::WaitFor([] {
    const LockedDriver garage(L"Garage");
    unsigned index = 0;
    QDValue level;
    return garage && garage->LockVariable(L"LEVELALARMCO", index) &&
           garage->ReadValue(index, level) && level.Numeric() == 120;
  }));
  system.Reset();
}

}  // namespace
