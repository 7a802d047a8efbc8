#include "plugins/testing/dialogs.h"

#include "plugins/lomant/device_cfg.h"
#include "plugins/lomant/simulated.h"
#include "testing/wait_for.h"
#include "tools/texts/string_table.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgLomant;
constexpr int kAlarmsPage = 1;

TEST(LomantDialogs, Walk) {
  const LomantPlant plant({{1, 450, 100, 10, 1, 0}, {7, 95, 90, 10, 2, 1}});
  const auto options = [&] { ShowOptions(plant.Driver()); };
  ui::Walk({
      {"Lomant set-up", options, {QDDlgOptions::kDevice}},
      {"Lomant units with harmonics", options, {QDDlgOptions::kUnits}},
      {"Lomant variables", [&] { SelectVariables(plant.Driver(), 0xD2); }},
  });
}

TEST(LomantSetUp, SwitchesAnAlarmOnWhoseBarTheScreenThenShows) {
  constexpr int kThdV = 2;
  // The fourth alarm has an output that no list knows.
  LomantPlant plant({{kThdV, 15, 0, 30, 0, 0}, {3, 5, 0, 10, 3, 1}, {7, 60, -60, 10, 0, 0}});
  PressOption(plant.Driver(), QDDlgOptions::kDevice,
              [](Script& script) { script.On<DeviceCfg>([](User& user) { user.Click(IDOK); }); });
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script
        .On<DeviceCfg>([&](User& user) {
          user.Pick(FormDialog::kTabs, kAlarmsPage);
          user.Pick(DeviceCfg::AlarmId(kThdV, DeviceCfg::kOutput), 1);
          user.Type(DeviceCfg::AlarmId(kThdV, DeviceCfg::kMaximum), L"12.5");
          plant.Hold({kThdV, 125, 0, 30, 1, 0});  // what it will tell when it is identified again
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 0x3220, 10), (std::vector{0, 125, 0, 0, 0, 30, 0, 1, 0, 0}));
  EXPECT_EQ(Written(plant.unit, 0x3230, 10), (std::vector{0, 5, 0, 0, 0, 10, 0, 3, 0, 1}));
  EXPECT_EQ(Written(plant.unit, 0x3270, 4), (std::vector{0, 60, 0xFFFF, 0x10000 - 60}));
  ASSERT_TRUE(WaitFor([&] { return plant.Driver().Status() == kStatusCommunicating; }));
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_EQ(Zones(All(*screen.Root(), L"bar").at(0)), "-12.5-0 0-12.5 12.5-25");
}

TEST(LomantSetUp, SwitchesOffAnAlarmWhoseOutputNoListKnows) {
  const LomantPlant plant({{3, 5, 0, 10, 3, 1}});
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Pick(FormDialog::kTabs, kAlarmsPage);
          for (const int entry : {1, 0})
            user.Pick(DeviceCfg::AlarmId(3, DeviceCfg::kOutput), entry);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 0x3230, 10), (std::vector{0, 5, 0, 0, 0, 10, 0, 0, 0, 1}));
}

TEST(LomantSetUp, RefusesLimitsOutsideTheirRanges) {
  const LomantPlant plant({{0, 50, 10, 10, 1, 0}, {7, 60, -60, 10, 1, 0}});
  const struct {
    int id;
    const wchar_t *bad, *good;
    QDWString message;
  } cases[] = {
      {DeviceCfg::AlarmId(0, DeviceCfg::kMaximum), L"-1", L"100",
       Message(
           {QDLoadString(34482), QDLoadString(659), L"\n\nThe value must lie between 0 and 100."})},
      {DeviceCfg::AlarmId(0, DeviceCfg::kMinimum), L"-101", L"-100",
       Message({QDLoadString(34482), QDLoadString(660)})},
      {DeviceCfg::AlarmId(7, DeviceCfg::kMaximum), L"0.955", L"1",
       Message({QDLoadString(34488), Words(551, 2).text})},
      {DeviceCfg::AlarmId(7, DeviceCfg::kMinimum), L"1.5", L"-1",
       Message({QDLoadString(34488), QDLoadString(660),
                L"\n\nThe value must lie between -1.00 and 1.00."})},
  };
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    MendEach<DeviceCfg>(script, cases,
                        [](User& user, const auto&) { user.Pick(FormDialog::kTabs, kAlarmsPage); });
    script.On<DeviceCfg>([](User& user) { user.Click(IDCANCEL); });
  });
  EXPECT_EQ(Written(plant.unit, 0x3201, 1)[0], 0);
}

TEST(LomantSetUp, ShowsWiringAndStepsAndSendsClockAndResetAtOnce) {
  LomantPlant plant;
  for (const auto& [at, value] :
       {std::pair(0x30D0, 2), {0x30D1, 0}, {0x30D2, 1}, {0x30D3, 1}, {0x30F1, 125}, {0x30FF, 1}}) {
    plant.Hold(at, value);
  }
  plant.unit.Set(SimulatedModbusUnit::kHoldingRegisters, 0xE302, 0);  // identification has set it
  const QDDateTime before = QDDateTime::LTC();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          EXPECT_EQ(user.Text(DeviceCfg::kModel), L"Lomant KX2-JW");
          EXPECT_EQ(user.Text(DeviceCfg::kPhaseLabels + 2), L"V3  I1     S2 - S1");
          EXPECT_EQ(user.Text(DeviceCfg::kStepPowers + 1), L"12.5");
          user.Click(DeviceCfg::kSendClock);
        })
        .OnMessage(32921, IDYES)
        .OnMessage(32924)
        .On<DeviceCfg>([](User& user) { user.Click(DeviceCfg::kResetEnergy); })
        .OnMessage(328, IDYES)
        .OnMessage(34596)
        .On<DeviceCfg>([](User& user) { user.Click(IDCANCEL); });
  });
  const std::vector<int> clock = Written(plant.unit, 0xE300, 6);
  const QDDateTime sent(clock[2], clock[1], clock[0], clock[3], clock[4], clock[5], 0, 0);
  ASSERT_TRUE(sent.Valid());
  EXPECT_LE((sent - before).Abs(), QDDateTimeSpan(0, 0, 2, 0, 0, 0));
  EXPECT_EQ(plant.unit.Get(SimulatedModbusUnit::kCoils, 0x3020), 1);
}

TEST(LomantSetUp, LeavesALimitAloneThatTheRegulatorHoldsBeyondItsRange) {
  constexpr int kThdV = 2, kLeakage = 6;
  const LomantPlant plant({{kThdV, 15, 0, 30, 1, 0}, {kLeakage, 30000, 0, 10, 1, 0}});
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Pick(FormDialog::kTabs, kAlarmsPage);
          user.Type(DeviceCfg::AlarmId(kThdV, DeviceCfg::kMaximum), L"12.5");
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 0x3220, 2), (std::vector{0, 125}));
  EXPECT_EQ(Written(plant.unit, 0x3260, 2), (std::vector{0, 30000}));
}

TEST(LomantUnits, OpenOnWhatShowsAndStoreOnlyWhatWasChanged) {
  const LomantPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
      EXPECT_EQ(dialog.GetCheckedRadio(dialog.UnitButton(L"A", 0)), 2) << "mA";
      for (const wchar_t* name : {L"AP-VA", L"CP-IP"})
        EXPECT_EQ(dialog.GetCheckedRadio(dialog.UnitButton(name, 0)), 2) << "W and var";
      EXPECT_EQ(dialog.GetCheckedRadio(dialog.DecimalsButton(L"COS", 0)), 3);
      user.Click(dialog.DecimalsButton(L"V", 0));
      user.Click(dialog.DecimalsButton(L"AP-VA", 2));
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(plant.Stored(L"UnitSetups"),
            "DriverId=2 Name=V Decimals=0 Factor=0 Name=AP-VA Decimals=2 Factor=0 ");
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_STREQ(ControlOf(screen, L"API1")->Value(L"variable/decimals"), L"2");
  EXPECT_STREQ(ControlOf(screen, L"COSI1")->Value(L"variable/decimals"), L"3");
}

TEST(LomantUnits, OfferMilliamperesAndDecimalsOfThePowerFactor) {
  const LomantPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
      user.Click(dialog.UnitButton(L"A", 1));
      user.Click(dialog.UnitButton(L"AP-VA", 1));
      user.Click(dialog.DecimalsButton(L"COS", 2));
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(plant.Stored(L"UnitSetups/UnitSetup/Unit?Name=A?"), "Name=A Decimals=1 Factor=0 ");
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_STREQ(ControlOf(screen, L"API1")->Value(L"variable/factor"), L"-3");
  EXPECT_STREQ(ControlOf(screen, L"COSI1")->Value(L"variable/decimals"), L"2");
}

TEST(LomantUnits, LeadFromWattsToKilowattsAndBack) {
  const LomantPlant plant;
  for (const auto& [choice, stored] : {std::pair(1, "Factor=3 "), {2, "Factor=0 "}}) {
    PressOption(plant.Driver(), QDDlgOptions::kUnits, [choice](Script& script) {
      script.On<UnitsDialog>([choice](User& user, UnitsDialog& dialog) {
        user.Click(dialog.UnitButton(L"AP-VA", choice));
        user.Click(dialog.UnitButton(L"CP-IP", choice));
        user.Click(IDOK);
      });
    });
    for (const char* name : {"AP-VA", "CP-IP"}) {
      const std::string path = std::string("UnitSetups/UnitSetup/Unit?Name=") + name + "?";
      EXPECT_EQ(plant.Stored(Utf8ToWide(path).c_str()),
                std::string("Name=") + name + " Decimals=1 " + stored);
    }
  }
}

TEST(LomantLimits, AreLabelledWithTheVariablesOwnUnitsAndStoredByPage) {
  const LomantPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [](Script& script) {
    script.On<LimitsDialog>([](User& user, LimitsDialog& dialog) {
      // A box ends with its last field and its unit.
      EXPECT_EQ(user.Text(dialog.FieldOf(L"A", kMaxD) + 1), L"(mA)");
      EXPECT_EQ(user.Text(dialog.FieldOf(L"AP", kMaxD) + 1), L"(W)");
      user.Pick(FormDialog::kTabs, 3);
      user.Type(dialog.FieldOf(L"ARM32A", kMaxD), L"100");
      user.Click(IDOK);
    });
  });
  EXPECT_TRUE(LimitKeys(plant).starts_with("ARM1A ARM2A "));
  EXPECT_TRUE(LimitKeys(plant).ends_with(" ARM32A "));
}

TEST(LomantVariables, ReturnWhatIsNewAndTheCurrentsHarmonicsFirst) {
  const LomantPlant plant({{7, 95, 90, 10, 2, 1}});
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_EQ(dialog.BoxOf(L"ALARM_TEMP_OUT"), 0);
        int page = 3;
        for (const wchar_t* code : {L"ARM32V3", L"ARM2A1", L"ALARM_COS_VALUE"}) {
          user.Pick(FormDialog::kTabs, page++);
          user.Click(dialog.BoxOf(code));
        }
        user.Click(IDOK);
      })
      .OnMessage(32239);
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagScreen, 3,
                            {L"Meter.VI1", L"Meter.NAE", L"Meter.ALARM_COS_OUT"}),
            "Meter.ARM2A1 Meter.ARM32V3 Meter.ALARM_COS_VALUE ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "cancelled");
}

}  // namespace
