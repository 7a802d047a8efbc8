#include "plugins/testing/dialogs.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/testing/steps.h"

#include "core/ui/password_dialog.h"
#include "plugins/eskel/device_cfg.h"
#include "plugins/eskel/simulated.h"
#include "testing/wait_for.h"
#include "tools/texts/string_table.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgEskel;
using enum AlarmFields::Field;
constexpr auto kCoils = SimulatedModbusUnit::kCoils;

TEST(EskelDialogs, Walk) {
  const EskelPlant plant;
  const auto options = [&] { ShowOptions(plant.Driver()); };
  ui::Walk({
      {"Eskel set-up", options, {QDDlgOptions::kDevice}},
      {"Eskel units with harmonics", options, {QDDlgOptions::kUnits}},
      {"Eskel limits with harmonics", options, {QDDlgOptions::kLimits}},
      {"Eskel variables", [&] { SelectVariables(plant.Driver(), 0xD2); }},
      {"Eskel output", [&] { SelectVariables(plant.Driver(), kFlagForcible); }},
  });
}

TEST(EskelUnits, ShowEnergiesInMegawattHoursOnALineAndInAContainer) {
  for (const wchar_t* type : {driver_type::kEskel, driver_type::kEskelTCP}) {
    const EskelPlant plant({.type = type});
    PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
      script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
        user.Click(dialog.UnitButton(L"AE", 0));
        user.Click(dialog.DecimalsButton(L"AE", 2));
        user.Click(IDOK);
      });
    });
    EXPECT_EQ(plant.Stored(L"UnitSetups"), "DriverId=2 Name=AE Decimals=2 Factor=6 ");
    for (const wchar_t* form : {L"TEXT", L"ANALOG"}) {
      const XmlDocument screen = ScreenOf(plant.Driver(), form);
      EXPECT_STREQ(ControlOf(screen, L"AE")->Value(L"variable/factor"), L"-3");
      EXPECT_STREQ(ControlOf(screen, L"AE")->Value(L"variable/decimals"), L"2");
      EXPECT_NE(Outline(*screen.Root()).find("(MWh)"), std::string::npos);
    }
  }
}

TEST(EskelLimits, StoreTheChangedPageWithoutTheRowsThatAreGrey) {
  EskelPlant plant(PlainEskel());
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [](Script& script) {
    script
        .On<LimitsDialog>([](User& user, LimitsDialog& dialog) {
          const std::pair<LimitField, const wchar_t*> fields[] = {
              {kNominal, L"230"}, {kMaxW, L"10"}, {kMaxD, L"20"}, {kMinW, L"10"}, {kMinD, L"20"}};
          for (const auto& [field, text] : fields) user.Type(dialog.FieldOf(L"VPN", field), text);
          user.Type(dialog.FieldOf(L"A", kMaxD), L"100");
          user.Pick(FormDialog::kTabs, 1);
          user.Type(dialog.FieldOf(L"PF", kMaxD), L"2");
          user.Pick(FormDialog::kTabs, 0);
          user.Click(IDOK);
        })
        .OnMessage(Message({QDLoadString(133), L"\n\n", QDLoadString(911)}))
        .On<LimitsDialog>([](User& user, LimitsDialog& dialog) {
          EXPECT_EQ(dialog.Item<CTabCtrl>(FormDialog::kTabs).GetCurSel(), 1) << "the wrong field's";
          user.Type(dialog.FieldOf(L"PF", kMaxD), L"-0.8");
          user.Click(IDOK);
        });
  });
  plant.Restart();
  std::string keys;
  for (const XmlNode* key : All(*plant.configuration.Root(), L"Var")) {
    keys += WideToUtf8(key->Value().View()) + " ";
  }
  EXPECT_EQ(keys, "VPN VPP HZ A DA DV ");
  EXPECT_EQ(Zones(ControlOf(ScreenOf(plant.Driver()), L"VI1")),
            "-184 184-207 253-276 276- 207-253");
}

TEST(EskelVariables, AreCountedAndReturnedOverAllPages) {
  const EskelPlant plant({.firmware = " 6.00 "});
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_EQ(dialog.BoxOf(L"ARM16A1"), 0);
        user.Pick(FormDialog::kTabs, 2);
        user.Click(dialog.BoxOf(L"DO2"));
        user.Pick(FormDialog::kTabs, 1);
        user.Click(dialog.BoxOf(L"ARM15A2"));
        user.Pick(FormDialog::kTabs, 0);
        user.Click(dialog.BoxOf(L"MDMX"));
        user.Click(dialog.ButtonOf({L"API1", L"API2", L"API3"}));
        user.Click(dialog.BoxOf(L"HZI"));
      })
      .OnMessage(Words(197, 5).text)
      .On<SelectionDialog>(PressOk)
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_NE(dialog.BoxOf(L"MDI"), 0);
        for (const wchar_t* live : {L"MDMX", L"DO1"}) EXPECT_EQ(dialog.BoxOf(live), 0);
        user.Click(IDOK);
      });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagScreen, 5, {L"Meter.API2"}),
            "Meter.API1 Meter.API3 Meter.MDMX Meter.ARM15A2 Meter.DO2 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport, 0, {L"Meter.VI1"}), "");
}

TEST(EskelOutput, IsAddedToTheCallersIfThereIsOne) {
  Script script;
  script
      .On<OutputDialog>([](User& user, OutputDialog& dialog) {
        user.Click(dialog.ButtonOf(L"DO2"));
        user.Click(IDOK);
      })
      .OnMessage(32239);
  EXPECT_EQ(SelectVariables(EskelPlant().Driver(), kFlagForcible, 1, {L"A.B"}), "A.B Meter.DO2 ");
  EXPECT_EQ(SelectVariables(EskelPlant(PlainEskel()).Driver(), kFlagForcible), "cancelled");
}

TEST(EskelSetUp, WritesTheAlarmThatChangedAndLeavesTheRestAsItWas) {
  EskelPlant plant;
  // The second alarm has a code that no list knows; the instrument is open, but holds a number.
  for (const auto& [at, value] : {std::pair(1201, 29), {1205, 3}, {1206, 77 << 8}, {1050, 1234}}) {
    plant.Hold(at, value);
  }
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& s) { s.On<DeviceCfg>(PressOk); });
  EXPECT_EQ(plant.unit.Get(kCoils, 2000), 0);

  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Pick(DeviceCfg::AlarmId(0, kVariable), 2);
          user.Type(DeviceCfg::AlarmId(0, kMaximum), L"1.005");
          user.Type(DeviceCfg::AlarmId(0, kDelayOff), L"9");
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1150, 7), (std::vector{0, 1005, 0, 0, 0, 9, 2 << 8}));
  EXPECT_EQ(Written(plant.unit, 1200, 7), (std::vector{0, 29, 0, 0, 0, 3, 77 << 8}));
  EXPECT_EQ(Written(plant.unit, 1050, 2), (std::vector{1234, 0}));
  EXPECT_EQ(Written(plant.unit, 1100, 4), (std::vector{0, 400, 110, 100}));
  EXPECT_EQ(Written(plant.unit, 1250, 2), (std::vector{16, 15}));
  EXPECT_EQ(plant.unit.Get(kCoils, 2000), 1);
}

TEST(EskelSetUp, RefusesWhatTheAnalyserCannotTake) {
  const EskelPlant plant;
  const auto alarm = [](int text) { return Message({Words(313, 1).text, QDLoadString(text)}); };
  const int maximum = DeviceCfg::AlarmId(0, kMaximum);
  const struct {
    int id;
    const wchar_t *bad, *good;
    QDWString message;
    int variable = 0;
  } cases[] = {
      {DeviceCfg::kPrimaryCurrent, L"10001", L"10000", L"The primary current"},
      {DeviceCfg::kPrimaryVoltage, L"70001", L"400",
       L"The primary voltage must lie between 1 and 70000"},
      {DeviceCfg::kPrimaryVoltage, L"2001", L"2000", QDLoadString(891)},
      {DeviceCfg::kSecondaryVoltage, L"0", L"1", Words(657, 999).text},
      {DeviceCfg::kPeriod, L"61", L"60", QDLoadString(321)},
      {maximum, L"1.25", L"0", alarm(659), 1},
      {maximum, L"-1", L"-0.99", alarm(317), 5},
      {maximum, L"-0.5", L"1", alarm(315), 19},
      {maximum, L"100.1", L"100", alarm(318), 25},
      {maximum, L"0", L"0.29", alarm(32249), 31},
  };
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    MendEach<DeviceCfg>(script, cases, [](User& user, const auto& c) {
      if (c.variable) user.Pick(DeviceCfg::AlarmId(0, kVariable), c.variable);
    });
    script.On<DeviceCfg>(PressCancel);
  });
  EXPECT_EQ(plant.unit.Get(kCoils, 2000), 0);
}

// Steps of a set-up's dialog that ends with OK.
void ChangeSetUp(const EskelPlant& plant, const std::function<void(User&)>& steps) {
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&steps](Script& script) {
    script
        .On<DeviceCfg>([&steps](User& user) {
          steps(user);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
}

TEST(EskelSetUp, SwitchesAnAlarmOffAndOnAgainWithItsThreshold) {
  EskelPlant plant;
  const int variable = DeviceCfg::AlarmId(0, kVariable), maximum = DeviceCfg::AlarmId(0, kMaximum);
  const auto take_back = [&plant] {  // what it will tell when it is read again
    const std::vector<int> alarm = Written(plant.unit, 1150, 7);
    for (size_t i = 0; i < alarm.size(); ++i) plant.Hold(1150 + static_cast<int>(i), alarm[i]);
  };
  ChangeSetUp(plant, [&](User& user) {
    user.Pick(variable, 1);
    user.Type(maximum, L"230.5");
  });
  EXPECT_EQ(Written(plant.unit, 1150, 2), (std::vector{0, 2305}));
  take_back();
  ChangeSetUp(plant, [&](User& user) { user.Pick(variable, 0); });
  EXPECT_EQ(Written(plant.unit, 1156, 1), std::vector{0});
  take_back();
  ChangeSetUp(plant, [&](User& user) {
    user.Pick(variable, 1);
    EXPECT_STREQ(user.Text(maximum), L"230.5");
  });
  EXPECT_EQ(Written(plant.unit, 1150, 2), (std::vector{0, 2305}));
  take_back();
  // A current has three decimals, a voltage one: the zeros that are left over are no fault.
  ChangeSetUp(plant, [&](User& user) {
    user.Pick(variable, 2);
    user.Type(maximum, L"1.000");
    user.Pick(variable, 1);
  });
  EXPECT_EQ(Written(plant.unit, 1150, 2), (std::vector{0, 10}));
}

TEST(EskelSetUp, LocksTheAnalyserOnlyWithAPasswordThatTheUserHasTyped) {
  EskelPlant plant;
  plant.Hold(1050, 4711);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Click(PasswordFields::kEnabled);
          EXPECT_STREQ(user.Text(PasswordFields::kPassword), L"");
          user.Click(IDOK);
        })
        .OnMessage(33061)
        .On<DeviceCfg>(
            Enters({{PasswordFields::kPassword, L"12"}, {PasswordFields::kConfirmation, L"12"}}))
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1050, 2), (std::vector{12, 0x0100}));
}

TEST(EskelSetUp, TakesVoltagesThatCannotBeChangedAsTheyAre) {
  EskelPlant plant(PlainEskel());
  for (const int voltage : {1100, 1101, 1102}) plant.Hold(voltage, 0);
  plant.unit.Set(SimulatedModbusUnit::kHoldingRegisters, 1250, 34);  // of the demand it lacks
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Type(DeviceCfg::kPrimaryCurrent, L"250");
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1100, 4), (std::vector{0, 0, 0, 250}));
  EXPECT_EQ(Written(plant.unit, 1250, 1), std::vector{34});
}

TEST(EskelSetUp, KeepsTheWindowInTheNodeAndResetsAtOnce) {
  const EskelPlant plant({.type = driver_type::kEskelTCP});
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>([](User& user) { user.Click(DeviceCfg::kResetEnergy); })
        .OnMessage(328, IDYES)
        .OnMessage(34596)
        .On<DeviceCfg>([](User& user) {
          user.Pick(DeviceCfg::kWindow, 0);
          user.Click(IDOK);
        });
  });
  EXPECT_EQ(plant.unit.Get(kCoils, 2100), 1);
  EXPECT_EQ(plant.unit.Get(kCoils, 2000), 0);
  EXPECT_EQ(plant.Stored(L"CommSystem/Device/MDWindow"), "MDWindow=Slicing ");
  EXPECT_TRUE(plant.configuration.Dirty());
}

TEST(EskelSetUp, OpensOnlyWithThePasswordAndUnlocksWithTheDefaultOne) {
  EskelPlant plant;
  plant.Hold(1050, 42);
  plant.Hold(1051, 0x0100);
  PressOption(plant.Driver(), QDDlgOptions::kDevice,
              [](Script& script) { script.On<CPasswordDlg>(PressCancel); });
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<CPasswordDlg>([](User& user) {
          user.Type(5068, L"42");
          user.Click(IDOK);
        })
        .On<DeviceCfg>([](User& user) {
          user.Type(PasswordFields::kPassword, L"43");
          user.Click(IDOK);
        })
        .OnMessage(584)
        .On<DeviceCfg>([](User& user) {
          user.Click(PasswordFields::kEnabled);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1050, 2), (std::vector{7395, 0}));
}

TEST(EskelSetUp, DoesNotOpenWhenTheAnalyserCannotBeRead) {
  EskelPlant plant;
  plant.unit.Misbehave(SimulatedUnit::kException, 4);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) { script.OnMessage(330); });
}

}  // namespace
