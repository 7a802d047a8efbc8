#include "plugins/testing/dialogs.h"
#include "platform/ui/testing/steps.h"

#include "plugins/concentrators/device_cfg.h"
#include "plugins/concentrators/inputs.h"
#include "plugins/concentrators/simulated.h"
#include "support/value.h"
#include "tools/format.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

using namespace driver_type;
using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgConcentrator;
using Inputs = ChannelsDialog;
constexpr auto kRead = ConcentratorPlant::kRead, kWritten = ConcentratorPlant::kWritten;
enum { kSwitch = -1, kDescription, kUnit, kFactor, kTime, kWindow };

class ConcentratorDialogs : public testing::TestWithParam<std::string> {};

TEST_P(ConcentratorDialogs, Walk) {
  const std::string name = GetParam();
  const ConcentratorPlant plant(std::wstring(name.begin(), name.end()).c_str(), kFirstFlowOn);
  const auto options = [&] { ShowOptions(plant.Driver()); };
  std::vector<ui::WalkRow> rows{
      {name + " set-up", options, {QDDlgOptions::kDevice}},
      {name + " inputs", options, {QDDlgOptions::kInOut}},
      {name + " variables", [&] { SelectVariables(plant.Driver(), kFlagScreen); }},
  };
  if (name != "Elmara") {
    rows.push_back({name + " driver", options, {QDDlgOptions::kDriver}});
    rows.push_back({name + " outputs", [&] { SelectVariables(plant.Driver(), kFlagForcible); }});
  }
  ui::Walk(rows);
}
INSTANTIATE_TEST_SUITE_P(Models, ConcentratorDialogs,
                         testing::Values("Xarel", "Zephan", "Yalden", "Abrel", "Elmara"),
                         [](const auto& model) { return model.param; });

TEST(ConcentratorSetUp, WritesTheTimersAndOnlyTheChangedCounters) {
  ConcentratorPlant plant(kYalden);
  plant.unit.Set32(kRead, 0, 77);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Click(DeviceCfg::kLoad);
          user.Type(DeviceCfg::kCounters + 1, L"4294967296");
          user.Type(DeviceCfg::kTimers, L"256");
          user.Click(IDOK);
        })
        .OnMessage(L"Counter 2")
        .On<DeviceCfg>([](User& user) {
          user.Type(DeviceCfg::kCounters + 1, L"70000");
          user.Click(IDOK);
        })
        .OnMessage(L"Timer 1")
        .On<DeviceCfg>([](User& user) {
          user.Type(DeviceCfg::kTimers, L"100");
          EXPECT_STREQ(user.Text(DeviceCfg::kMilliseconds), L"x 20 ms = 2000 ms");
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.unit.Get(kWritten, 1), 0);
  EXPECT_EQ(plant.unit.Get(kWritten, 2), 1);
  EXPECT_EQ(plant.unit.Get(kWritten, 3), 4464);
  EXPECT_EQ(plant.unit.Get(kWritten, 0x2500) & 0xFF, 100);
}

TEST(ConcentratorSetUp, LeavesATimerOfZeroAlone) {
  ConcentratorPlant plant(kXarel);
  plant.unit.Set(kRead, 0x2500, 7);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          EXPECT_STREQ(user.Text(DeviceCfg::kTimers + 1), L"0");
          user.Type(DeviceCfg::kTimers + 2, L"100");
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.unit.Get(kWritten, 0x2500), 7);
  EXPECT_EQ(plant.unit.Get(kWritten, 0x2501), 100);
}

TEST(ConcentratorSetUp, ForgetsTheCountersOfAnEarlierOkWithoutLoad) {
  const ConcentratorPlant plant(kZephan);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Click(DeviceCfg::kLoad);
          user.Type(DeviceCfg::kCounters, L"5");
          user.Click(IDOK);
        })
        .OnMessage(326, IDNO)
        .On<DeviceCfg>([](User& user) {
          user.Click(DeviceCfg::kLoad);
          user.Click(IDOK);
        });
  });
  EXPECT_EQ(plant.unit.Get(kWritten, 129), 0);
  EXPECT_FALSE(plant.configuration.Dirty());
}

double Reading(QDDriver& driver, const wchar_t* code) {
  unsigned index = 0;
  QDValue value;
  return driver.LockVariable(code, index) && driver.Value(index, value) ? value.Numeric() : -1;
}

TEST(ConcentratorSetUp, TakesACounterBackThatAFailedWriteHasSet) {
  ConcentratorPlant plant(kYalden);
  plant.unit.Set32(kRead, 2, 77);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script
        .On<DeviceCfg>([&](User& user) {
          user.Click(DeviceCfg::kLoad);
          user.Type(DeviceCfg::kCounters + 1, L"5000");
          plant.unit.Misbehave(SimulatedUnit::kException, 4);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES)
        .OnMessage(329, IDCANCEL)
        .On<DeviceCfg>([&](User& user) {
          EXPECT_EQ(plant.unit.Get(kWritten, 3), 5000);
          plant.unit.Misbehave(SimulatedUnit::kHealthy);
          user.Type(DeviceCfg::kCounters + 1, L"77");
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.unit.Get(kWritten, 3), 77);
}

TEST(ConcentratorInputs, RewriteTheChangedFamilyAndKeepSmallFactors) {
  ConcentratorPlant plant(kXarel);
  plant.unit.Set32(kRead, 12, 1000);
  ASSERT_TRUE(ui::WaitFor([&] { return Reading(plant.Driver(), L"C7") == 1000; }));
  PressOption(plant.Driver(), QDDlgOptions::kInOut, [](Script& s) { s.On<Inputs>(PressOk); });
  EXPECT_FALSE(plant.configuration.Dirty());

  PressOption(plant.Driver(), QDDlgOptions::kInOut, [](Script& script) {
    script
        .On<Inputs>([](User& user, Inputs& dialog) {
          user.Type(dialog.ShowChannel(L"Counter", 23) + kFactor, L"x");
          const int seventh = dialog.ShowChannel(L"Counter", 7);
          user.Type(seventh + kDescription, L"Water");
          user.Type(seventh + kUnit, L"m3");
          user.Type(seventh + kFactor, L"0.5");
          dialog.ShowChannel(L"Flow", 1);
          user.Click(IDOK);
        })
        .OnMessage(Message({QDLoadString(487), L"\n\nCounter 23"}))
        .On<Inputs>([](User& user, Inputs& dialog) {
          user.Type(dialog.ShowChannel(L"Counter", 23) + kFactor, L"0.0000004");
          user.Click(IDOK);
        });
  });
  EXPECT_EQ(Reading(plant.Driver(), L"C7"), 500);
  EXPECT_EQ(plant.Stored(L"CommSystem/Device/Flows"), "");
  EXPECT_NE(Outline(*ScreenOf(plant.Driver()).Root()).find("label(Water ( m3 ))"),
            std::string::npos);
  plant.Restart();
  plant.Device().SaveCfg(*plant.configuration.DeviceNode(L"2"));
  EXPECT_EQ(plant.Stored(L"CommSystem/Device/Counters/Counter?Num=7?"),
            "Num=7 Description=Water Unit=m3 Factor=0.500000 ");
  EXPECT_STREQ(plant.configuration.Value(L"CommSystem/Device/Counters/Counter?Num=23?/Factor"),
               L"0.0000004");
}

TEST(ConcentratorInputs, TakeThePointOfTheNumberPadForACommaOnEveryTab) {
  ConcentratorPlant plant(kZephan);
  localeInformationWide.thousandSeparator = L".";
  localeInformationWide.decimalSeparator = L",";
  PressOption(plant.Driver(), QDDlgOptions::kInOut, [](Script& script) {
    script
        .On<Inputs>([](User& user, Inputs& dialog) {
          for (const int counter : {1, 2, 23}) {
            user.Type(dialog.ShowChannel(L"Counter", counter) + kFactor, L"0.25");
          }
          user.Click(IDOK);
        })
        .OnMessage(L"0.25 is 0,25. Is that right?", IDYES);
  });
  for (const int counter : {1, 2, 23}) {
    const QDWString path = QDFormat(L"CommSystem/Device/Counters/Counter?Num=%d?/Factor", counter);
    EXPECT_STREQ(plant.configuration.Value(path), L"0.250000") << counter;
  }
  localeInformationWide = {};
}

TEST(ConcentratorInputs, CheckAndStoreOnlyTheFlowsThatAreOn) {
  ConcentratorPlant plant(kZephan, kFirstFlowOn);
  PressOption(plant.Driver(), QDDlgOptions::kInOut, [](Script& script) {
    script
        .On<Inputs>([](User& user, Inputs& dialog) {
          user.Type(dialog.ShowChannel(L"Digital", 50), L"Door");
          const int first = dialog.ShowChannel(L"Flow", 1);
          user.Type(first + kTime, L"0");
          user.Click(first + kSwitch);
          const int other = dialog.ShowChannel(L"Flow", 37);
          EXPECT_FALSE(dialog.GetDlgItem(other)->IsWindowEnabled());
          user.Click(other + kSwitch);
          user.Type(other + kTime, L"15");
          user.Type(other + kWindow, L"901");
          user.Click(IDOK);
        })
        .OnMessage(Message({QDLoadString(32278), L"\n\nFlow 37\n\n", QDLoadString(32987)}))
        .On<Inputs>([](User& user, Inputs& dialog) {
          user.Type(dialog.ShowChannel(L"Flow", 37) + kWindow, L"900");
          user.Click(IDOK);
        });
  });
  EXPECT_EQ(plant.Stored(L"CommSystem/Device/Flows/Flow?Num=1?"),
            "Enabled=F Num=1 Factor=1.000000 Time=60 Window=30 ");
  EXPECT_EQ(plant.Stored(L"CommSystem/Device/Flows/Flow?Num=37?"),
            "Enabled=T Num=37 Factor=1.000000 Time=900 Window=900 ");
  EXPECT_EQ(plant.Stored(L"CommSystem/Device/Digitals/Digital?Num=50?"),
            "Num=50 Description=Door ");
  const XmlDocument screen = ScreenOf(plant.Driver());
  EXPECT_TRUE(ControlOf(screen, L"F37") && !ControlOf(screen, L"F1"));
}

TEST(ConcentratorUnitsAndLimits, AreStoredForAllChannels) {
  ConcentratorPlant plant(kYalden, kFirstFlowOn);
  plant.configuration.Root()->SetValue(L"ViewSetups/ViewSetup?DriverId=2?/Check?Var=F2?/MaxW", 5);
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
      EXPECT_EQ(dialog.GetCheckedRadio(dialog.DecimalsButton(L"C1", 0)), 0) << "as it shows";
      user.Click(dialog.DecimalsButton(L"F1", 3));
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(plant.Stored(L"UnitSetups"), "DriverId=2 Name=F1 Decimals=3 ");
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [](Script& script) {
    script.On<LimitsDialog>([](User& user, LimitsDialog& dialog) {
      EXPECT_FALSE(dialog.GetDlgItem(dialog.FieldOf(L"F2", kNominal))->IsWindowEnabled());
      const int below_last = dialog.FieldOf(L"F4", kMaxD) + 1;  // a caption of the whole column
      EXPECT_TRUE(dialog.GetDlgItem(below_last)->IsWindowEnabled());
      user.Type(dialog.FieldOf(L"F1", kNominal), L"200");
      user.Click(IDOK);
    });
  });
  const XmlNode& view = *plant.configuration.Node(L"ViewSetups/ViewSetup");
  EXPECT_EQ(All(view, L"Check").size(), 4u);
  EXPECT_STREQ(view.Value(L"Check?Var=F1?/Nominal"), L"200.000000");
  EXPECT_STREQ(view.Value(L"Check?Var=F2?/MaxW"), L"5.000000");
}

TEST(ConcentratorVariables, HaveAKindAskedAndOneIsForced) {
  const ConcentratorPlant plant(kXarel, kFirstFlowOn);
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_NE(dialog.BoxOf(L"DI1"), 0) << "a tariff takes nothing away";
        EXPECT_FALSE(dialog.GetDlgItem(dialog.BoxOf(L"F2"))->IsWindowEnabled());
        EXPECT_STREQ(user.Text(dialog.BoxOf(L"C12")), L"Counter 12 *");
        for (const wchar_t* code : {L"F1", L"C12", L"C3"}) {
          dialog.ShowPageOf(dialog.BoxOf(code));
          user.Click(dialog.BoxOf(code));
        }
        user.Click(IDOK);
      })
      .On<OutputDialog>([](User& user, OutputDialog& dialog) {
        user.Click(dialog.ButtonOf(L"DOP12"));
        user.Click(IDOK);
      });
  EXPECT_EQ(SelectVariables(plant.Driver(), 0x12), "Meter.C3 Meter.C12 Meter.F1 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible, 0, {L"A.B"}), "A.B Meter.DOP12 ");
}

TEST(ElmaraDialogs, NameTheInputsForTheSelection) {
  ConcentratorPlant plant(kElmara);
  PressOption(plant.Driver(), QDDlgOptions::kInOut, [](Script& script) {
    script.On<Inputs>([](User& user, Inputs& dialog) {
      user.Type(dialog.ShowChannel(L"Input", 42), L"Door");
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(plant.Stored(L"CommSystem/Device/Inputs/Input?Num=42?"), "Num=42 Description=Door ");
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_STREQ(user.Text(dialog.BoxOf(L"DI42")), L"Door");
        user.Click(dialog.BoxOf(L"DI42"));
        user.Click(IDOK);
      })
      .OnMessage(32239);
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent, 0, {L"Meter.DI7"}), "Meter.DI42 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport), "cancelled");
}

}  // namespace
