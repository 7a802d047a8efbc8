#include "plugins/testing/dialogs.h"
#include "platform/ui/testing/steps.h"

#include "plugins/varrow/device_cfg.h"
#include "plugins/varrow/inputs_dialog.h"
#include "plugins/varrow/simulated.h"
#include "tools/texts/string_table.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

using ui::Script, ui::User;
using Inputs = CDlgInputsVarrow;
using DeviceCfg = QDDeviceCfgVarrow;
constexpr wchar_t kNode[] = L"CommSystem/Device/ChildDevices/ChildDevice";

std::string Stored(const PluginPlant& plant, const wchar_t* element) {
  return plant.Stored((QDWString(kNode) += L"/") += element);
}

TEST(VarrowDialogs, Walk) {
  for (const int model :
       {VarrowPlant::kSingleMeasure, VarrowPlant::kPowerMeter, VarrowPlant::kPulseCounter}) {
    const VarrowPlant plant(model, kVarrowFlow);
    const auto options = [&] { ShowOptions(plant.Driver()); };
    const std::string name = "Varrow " + std::to_string(model);
    ui::Walk({{name + " set-up", options, {QDDlgOptions::kDevice}},
              {name + " variables", [&] { SelectVariables(plant.Driver(), 0x12); }}});
    if (model != VarrowPlant::kPulseCounter) continue;
    ui::Walk({{"Varrow options", options},
              {"Varrow inputs", options, {QDDlgOptions::kInOut}},
              {"Varrow flow limits", options, {QDDlgOptions::kLimits}}});
  }
}

TEST(VarrowInputs, SwitchTheFlowOfANewCounterOnAndItsLimitsWithIt) {
  VarrowPlant plant(VarrowPlant::kPulseCounter);
  const auto has_limits = [](User& user) {
    return user.Window().GetDlgItem(QDDlgOptions::kLimits)->IsWindowEnabled();
  };
  PressOption(plant.Driver(), QDDlgOptions::kInOut,
              [](Script& script) { script.On<Inputs>(PressOk); });
  EXPECT_FALSE(plant.configuration.Dirty());

  Script script;
  script
      .On<QDDlgOptions>([&](User& user) {
        EXPECT_FALSE(has_limits(user));
        user.Click(QDDlgOptions::kInOut);
      })
      .On<Inputs>([](User& user) {
        user.Click(Inputs::kFlowEnabled);
        user.Click(IDOK);
      })
      .On<QDDlgOptions>([&](User& user) {
        EXPECT_TRUE(has_limits(user));
        user.Close();
      });
  ShowOptions(plant.Driver());
  EXPECT_EQ(Stored(plant, L"Flow"), "Enabled=T Factor=1.000000 Time=60 Window=30 ");
  EXPECT_NE(ControlOf(ScreenOf(plant.Driver()), L"F1"), nullptr);
}

TEST(VarrowInputs, KeepASmallFactorAndWhatAFlowThatIsOffHad) {
  VarrowPlant plant(VarrowPlant::kPulseCounter,
                    "<Flow><Enabled>T</Enabled><Time>120</Time><Window>0</Window></Flow>");
  PressOption(plant.Driver(), QDDlgOptions::kInOut, [](Script& script) {
    script.On<Inputs>(Enters(Inputs::kCounter + Inputs::kFactor, L""))
        .OnMessage(349)
        .On<Inputs>([](User& user) {
          user.Type(Inputs::kCounter + Inputs::kFactor, L"0.0001");
          user.Type(Inputs::kMinutes, L"0");
          Enters(Inputs::kWindow, L"901")(user);
        })
        .OnMessage(32987)
        .On<Inputs>(Enters(Inputs::kWindow, L"900"))
        .OnMessage(666)
        .On<Inputs>([](User& user) {
          user.Click(Inputs::kFlowEnabled);
          user.Click(IDOK);
        });
  });
  plant.Restart();
  PressOption(plant.Driver(), QDDlgOptions::kInOut, [](Script& script) {
    script.On<Inputs>(Enters(Inputs::kCounter + Inputs::kUnit, L"m3"));
  });
  EXPECT_EQ(Stored(plant, L"Counter"), "Unit=m3 Factor=0.000100 ");
  EXPECT_EQ(Stored(plant, L"Flow"), "Enabled=F Time=120 Window=0 Factor=1.000000 ");
}

TEST(VarrowSetUp, KeepsWhatTheModelHasInItsNodeWithoutAsking) {
  const struct {
    int model;
    const wchar_t* name;
    int button, missing;
    const char* stored;
  } cases[] = {
      {7, L"Varrow-YJ", DeviceCfg::kMeasureDecimals + 1, DeviceCfg::kVoltageDecimals,
       "DeviceMeasureDecimals=1 "},
      {3, L"Varrow-RVK", DeviceCfg::kCurrentDecimals + 2, DeviceCfg::kUnit,
       "DeviceVoltageDecimals=1 DeviceCurrentDecimals=2 "},
      {9, L"Varrow-QSN", 0, DeviceCfg::kMeasureDecimals, "UserUnit=bar "},
  };
  for (const auto& c : cases) {
    const VarrowPlant plant(c.model);
    PressOption(plant.Driver(), QDDlgOptions::kDevice,
                [](Script& script) { script.On<DeviceCfg>(PressOk); });
    EXPECT_FALSE(plant.configuration.Dirty());
    PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
      script.On<DeviceCfg>([&](User& user) {
        EXPECT_STREQ(user.Text(DeviceCfg::kModel), c.name);
        EXPECT_EQ(user.Window().GetDlgItem(c.missing), nullptr);
        c.button ? user.Click(c.button) : user.Type(DeviceCfg::kUnit, L"bar");
        user.Click(IDOK);
      });
    });
    EXPECT_NE(plant.Stored(kNode).find(c.stored), std::string::npos) << plant.Stored(kNode);
  }
}

TEST(VarrowUnits, AreStoredForWhatTheModelHas) {
  const VarrowPlant plant(VarrowPlant::kPulseCounter, kVarrowFlow);
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
      user.Click(dialog.DecimalsButton(L"F1", 1));
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(plant.Stored(L"UnitSetups"), "DriverId=2 Name=F1 Decimals=1 Factor=0 ");
}

TEST(VarrowVariables, AreWhateverTheModelHas) {
  const VarrowPlant plant(VarrowPlant::kPulseCounter, kVarrowFlow);
  Script script;
  script.On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
    user.Click(dialog.ButtonOf({L"C1", L"F1"}));
    user.Click(IDOK);
  });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport), "Meter.C1 Meter.F1 ");
}

}  // namespace
