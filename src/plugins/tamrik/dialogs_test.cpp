#include "plugins/testing/dialogs.h"
#include "platform/ui/testing/steps.h"

#include "plugins/tamrik/device_cfg.h"
#include "plugins/tamrik/simulated.h"
#include "testing/wait_for.h"
#include "tools/texts/string_table.h"
#include "usrsupport/driver_page.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgTamrik;
using DriverPage = QDDlgDriverDeviceCfg;
constexpr auto kRead = SimulatedModbusUnit::kInputRegisters;
constexpr auto kWritten = SimulatedModbusUnit::kHoldingRegisters;
constexpr auto kCoils = SimulatedModbusUnit::kCoils;

TEST(TamrikDialogs, Walk) {
  const TamrikPlant plant;
  plant.WriteTariff();
  const auto options = [&] { ShowOptions(plant.Driver()); };
  ui::Walk({
      {"Tamrik options", options},
      {"Tamrik driver", options, {QDDlgOptions::kDriver}},
      {"Tamrik set-up", options, {QDDlgOptions::kDevice}},
      {"Tamrik variables", [&] { SelectVariables(plant.Driver(), 0x12); }},
  });
}

TEST(TamrikSetUp, AsksWhatASignInAThresholdMeans) {
  const TamrikPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Pick(DeviceCfg::kVariable, 3);  // the power
          user.Type(DeviceCfg::kMaximum, L"1,250");
          user.Click(IDOK);
        })
        .OnMessage(L"1,250 is 1250.", IDNO)
        .On<DeviceCfg>(PressCancel);
  });
}

TEST(TamrikOptions, AsAPageTellItsHostOfAChange) {
  struct Host : CDialog {
    Host() : CDialog({{300, 300}, ui::kFixedFrame}) {}
    bool OnCommand(int id) override { return (command = id) != 0; }
    int command = 0;
  } host;
  const TamrikPlant plant;
  host.Create(nullptr);
  const std::unique_ptr<CDialog> page(
      QDDriverServices::CreateChildOptionsDlg(&host, &plant.Driver()));
  ASSERT_TRUE(page && page->IsPage());
  page->MoveWindow(host.GetClientRect());
  page->ShowWindow();
  ui::Inspect(host, "Tamrik options page");
  Script script;
  script.On<LimitsDialog>(PressOk);
  page->SendMessage(WM_COMMAND, QDDlgOptions::kLimits);
  EXPECT_TRUE(ui::WaitFor([&] { return host.command == 31869; }));
}

TEST(TamrikUnits, ReachTheScreenAtOnceAndAfterARestart) {
  TamrikPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& s) { s.On<UnitsDialog>(PressOk); });
  EXPECT_FALSE(plant.configuration.Dirty());

  // No button stands for five decimals.
  plant.configuration.Root()->SetValue(L"UnitSetups/UnitSetup?DriverId=2?/Unit?Name=HZ?/Decimals",
                                       5);
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
      user.Click(dialog.UnitButton(L"V", 0));
      user.Click(IDOK);
    });
  });
  for (const bool restarted : {false, true}) {
    if (restarted) plant.Restart();
    EXPECT_EQ(plant.Stored(L"UnitSetups"),
              "DriverId=2 Name=HZ Decimals=5 Name=V Decimals=1 Factor=3 ");
    const XmlDocument screen = ScreenOf(plant.Driver());
    EXPECT_STREQ(ControlOf(screen, L"VI1")->Value(L"variable/factor"), L"-3");
    EXPECT_NE(Outline(*screen.Root()).find("#157 ( kV )"), std::string::npos);
  }
}

TEST(TamrikLimits, ColourTheScreenOnceTheyAreValid) {
  TamrikPlant plant;
  const auto type = [](const std::vector<std::pair<LimitField, const wchar_t*>>& fields) {
    return [fields](User& user, LimitsDialog& dialog) {
      for (const auto& [field, text] : fields) user.Type(dialog.FieldOf(L"VPN", field), text);
      user.Click(IDOK);
    };
  };
  PressOption(plant.Driver(), QDDlgOptions::kLimits,
              [](Script& s) { s.On<LimitsDialog>(PressOk); });
  EXPECT_EQ(plant.Stored(L"ViewSetups"), "");

  PressOption(plant.Driver(), QDDlgOptions::kLimits, [&](Script& script) {
    script
        .On<LimitsDialog>(type(
            {{kNominal, L"230"}, {kMaxW, L"10"}, {kMaxD, L"100"}, {kMinW, L"10"}, {kMinD, L"20"}}))
        .OnMessage(L"Phase voltage\n\nThe margin must")
        .On<LimitsDialog>(type({{kMaxD, L"20"}}));
  });
  plant.Restart();
  EXPECT_EQ(plant.Stored(L"ViewSetups/ViewSetup/Check?Var=A?"),
            "Var=A Nominal=0.000000 MaxW=1.000000 MaxD=1.000000 ");
  EXPECT_EQ(Zones(ControlOf(ScreenOf(plant.Driver()), L"VI1")),
            "-184 184-207 253-276 276- 207-253");
}

TEST(DriverPage, ChangesWhatTheUserChangedAndNothingElse) {
  TamrikPlant plant(true, "<SavePeriod>90</SavePeriod><Discriminator>Da</Discriminator>");
  plant.WriteTariff();
  const auto edit = [&](void (*steps)(Script&)) {
    PressOption(plant.Driver(), QDDlgOptions::kDriver, steps);
    return plant.Stored(L"CommSystem/Device/ChildDevices") + plant.Stored(L"ViewSetups");
  };
  const std::string device = "Driver=Tamrik Id=2 Name=Meter StNum=1 ";
  EXPECT_EQ(edit([](Script& script) { script.On<DriverPage>(PressOk); }),
            device + "SavePeriod=90 Discriminator=Da ");
  // The tariff "Da" is gone, and "Day" does not take its place.
  EXPECT_EQ(edit([](Script& script) {
              script.On<DriverPage>([](User& user) {
                user.Click(DriverPage::kAnalog);
                user.Click(IDOK);
              });
            }),
            device + "SavePeriod=90 DriverId=2 Representation=Analog ");
  EXPECT_EQ(edit([](Script& script) {
              script
                  .On<DriverPage>([](User& user) {
                    user.Type(DriverPage::kPeriod, L"61");
                    user.Click(IDOK);
                  })
                  .OnMessage(180)
                  .On<DriverPage>([](User& user) {
                    user.Type(DriverPage::kPeriod, L"60");
                    user.Pick(DriverPage::kDiscriminator, L"Day");
                    user.Click(IDOK);
                  });
            }),
            device + "SavePeriod=3600 Discriminator=Day DriverId=2 Representation=Analog ");
  EXPECT_EQ(plant.Device().Period().TotalSeconds(), 3600);
}

TEST(DriverPage, TellsThatThePastStaysInTheFormerFolder) {
  const TamrikPlant plant;
  plant.Device().SetPeriod({});  // no record of its own
  struct {
    const wchar_t* folder;
    int answer;  // 0: nothing is asked
    const wchar_t* stored;
  } cases[] = {
      {L"C:\\Empty", 0, L"\\Empty\\"},
      {L"C:\\New", IDNO, L"\\Empty\\"},
      {L"C:\\New", IDYES, L"\\New\\"},
  };
  for (const auto& c : cases) {
    std::filesystem::create_directories(NativePath(c.folder));
    if (c.answer) plant.root.Write(L"C:\\Empty\\2020\\02\\Meter 02-2020.std", "");
    PressOption(plant.Driver(), QDDlgOptions::kDriver, [&](Script& script) {
      script
          .On<DriverPage>([](User& user, DriverPage& page) {
            page.CheckDlgButton(DriverPage::kAutomatic, true);
            user.Click(DriverPage::kAutomatic);
            user.Click(DriverPage::kSearch);
          })
          .OnPath(c.folder)
          .On<DriverPage>(PressOk);
      if (c.answer) script.OnMessage(64815, c.answer);
      if (c.answer == IDNO) script.On<DriverPage>(Clicks(IDCANCEL));
    });
    const QDWString stored = plant.Device().STDPath();
    EXPECT_TRUE(stored.EndsWith(c.stored)) << stored.Text();
  }
}

TEST(TamrikVariables, ComeBackInOrderWithoutThoseChosenBefore) {
  const TamrikPlant plant;
  Script script;
  script.On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
    EXPECT_FALSE(dialog.GetDlgItem(dialog.BoxOf(L"HZMX"))->IsWindowEnabled());
    user.Click(dialog.BoxOf(L"DO1"));
    user.Click(dialog.ButtonOf({L"VMX1", L"HZMX", L"AMX1", L"APMX1"}));
    user.Click(dialog.ButtonOf({L"AI1", L"AMX1"}));  // fills the line
    user.Click(dialog.ButtonOf({L"API1", L"APMX1"}));
    user.Click(dialog.ButtonOf({L"API1", L"APMX1"}));  // and clears this one
    user.Click(IDOK);
  });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent, 0, {L"Meter.HZMX", L"Other.VMX1"}),
            "Meter.VMX1 Meter.AI1 Meter.AMX1 Meter.DO1 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible, 1, {L"Other.DO1"}),
            "Other.DO1 Meter.DO1 ");
}

TEST(TamrikVariables, AreNoMoreThanTheCallerTakesAndOfHisKind) {
  const TamrikPlant plant(false);
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_EQ(dialog.BoxOf(L"DO1"), 0);
        user.Click(dialog.ButtonOf({L"VI1", L"VMX1"}));
      })
      .OnMessage(32336)
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        user.Click(dialog.BoxOf(L"PAE"));
        user.Click(dialog.BoxOf(L"VI1"));
      })
      .OnMessage(32336)
      .On<SelectionDialog>(PressOk)
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_EQ(dialog.BoxOf(L"PAE"), 0);
        user.Click(IDCANCEL);
      })
      .OnMessage(32239);
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagScreen, 1), "Meter.PAE ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport), "cancelled");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagHarmonics), "cancelled");
}

auto TypeAlarm(const wchar_t* maximum, const wchar_t* minimum, const wchar_t* delay) {
  return [=](User& user) {
    user.Pick(DeviceCfg::kVariable, 3);
    user.Type(DeviceCfg::kMaximum, maximum);
    user.Type(DeviceCfg::kMinimum, minimum);
    user.Type(DeviceCfg::kDelay, delay);
    user.Click(IDOK);
  };
}

std::vector<int> AlarmRegisters(const PluginPlant& plant) {
  std::vector<int> registers;
  for (int at = 1150; at <= 1155; ++at) registers.push_back(plant.unit.Get(kWritten, at));
  return registers;
}

TEST(TamrikSetUp, WritesAValidAlarm) {
  const TamrikPlant plant;
  const auto refusal = [](int text) { return Message({QDLoadString(32228), QDLoadString(text)}); };
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script
        .On<DeviceCfg>(
            [](User& user) { EXPECT_STREQ(user.Text(DeviceCfg::kModel), L"Tamrik-K (60A)"); })
        .On<DeviceCfg>(TypeAlarm(L"1.0005", L"0", L"0"))
        .OnMessage(refusal(659))
        .On<DeviceCfg>(TypeAlarm(L"1", L"", L"0"))
        .OnMessage(refusal(660))
        .On<DeviceCfg>(TypeAlarm(L"1", L"0", L"0.5"))
        .OnMessage(refusal(309))
        .On<DeviceCfg>(TypeAlarm(L"1", L"0", L"10000"))
        .OnMessage(refusal(319))
        .On<DeviceCfg>(TypeAlarm(L"1.005", L"0.5", L"7"))
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(AlarmRegisters(plant), (std::vector{0, 1005, 0, 500, 7, 0x0300}));
  EXPECT_EQ(plant.unit.Get(kCoils, 2000), 1);
  EXPECT_EQ(plant.Driver().Status(), kStatusCommunicating);
}

TEST(TamrikSetUp, LeavesAnUnknownAlarmAloneAndResetsTheEnergy) {
  TamrikPlant plant;
  plant.unit.Set(kRead, 1155, 0x0900);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>([](User& user) { user.Click(DeviceCfg::kResetEnergy); })
        .OnMessage(328, IDYES)
        .OnMessage(34596)
        .On<DeviceCfg>(PressOk);
  });
  EXPECT_EQ(plant.unit.Get(kCoils, 2100), 1);
  EXPECT_EQ(plant.unit.Get(kCoils, 2000), 0);
}

TEST(TamrikSetUp, WritesOnlyTheMaximumOfAnEnergyAndTriesAgain) {
  TamrikPlant plant;
  for (const auto& [at, value] : {std::pair(1153, 4), {1154, 5}, {1155, 0x0500}}) {
    plant.unit.Set(kRead, at, value);
  }
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script
        .On<DeviceCfg>([&](User& user) {
          user.Type(DeviceCfg::kMaximum, L"12.345");
          plant.unit.Misbehave(SimulatedUnit::kException, 4);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES)
        .On<CDialog>([&](User& user) {
          plant.unit.Misbehave(SimulatedUnit::kHealthy);
          user.Click(IDRETRY);
        });
  });
  EXPECT_EQ(AlarmRegisters(plant), (std::vector{0, 12345, 0, 0, 0, 0x0500}));
}

}  // namespace
