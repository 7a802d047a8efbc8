#include "plugins/testing/dialogs.h"
#include "platform/ui/testing/steps.h"

#include "plugins/energy_meters/device_cfg.h"
#include "plugins/energy_meters/simulated.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "usrsupport/output_dialog.h"

namespace {

using driver_type::kSorvan, driver_type::kUlvane;
using ui::Script, ui::User;
using MeterSetUp = EnergyMeterSetupDialog;
using Sorvan = QDDeviceCfgSorvan;
constexpr auto kCoils = SimulatedModbusUnit::kCoils;
constexpr int kApplyCoil = 12003;

std::vector<int> Written(const PluginPlant& plant, int first, int last) {
  std::vector<int> registers;
  for (int at = first; at <= last; ++at) {
    registers.push_back(plant.unit.Get(SimulatedModbusUnit::kHoldingRegisters, at));
  }
  return registers;
}

void InSetUp(const PluginPlant& plant, const std::function<void(Script&)>& steps) {
  PressOption(plant.Driver(), QDDlgOptions::kDevice, steps);
}

TEST(EnergyMeterDialogs, Walk) {
  for (const wchar_t* type : {kUlvane, kSorvan}) {
    const MeterPlant plant(type, {{MeterPlant::kWorkingMode, 1}});
    const std::string name = WideToUtf8(type);
    ui::Walk({
        {name + " set-up", [&] { ShowOptions(plant.Driver()); }, {QDDlgOptions::kDevice}},
        {name + " variables", [&] { SelectVariables(plant.Driver(), 0x12); }},
        {name + " output", [&] { SelectVariables(plant.Driver(), kFlagForcible); }},
    });
  }
}

TEST(UlvaneSetUp, WritesRatiosThatTheMeterCanTake) {
  const MeterPlant plant(kUlvane);
  static constexpr int kVoltage = RatioFields::kPrimaryVoltage,
                       kCurrent = RatioFields::kPrimaryCurrent;
  static constexpr int kSecondary = RatioFields::kSecondaryVoltage;
  InSetUp(plant, [&](Script& script) {
    script.On<MeterSetUp>(Enters({{kVoltage, L"400000"}, {kCurrent, L"6000"}, {kSecondary, L""}}))
        .OnMessage(QDFormat(QDLoadString(657).Text(), 999))
        .On<MeterSetUp>(Enters({{kSecondary, L"5"}}))
        .OnMessage(891)
        .On<MeterSetUp>(Enters({{kVoltage, L"20000"}, {kCurrent, L"500"}}))
        .OnMessage(QDFormat(QDLoadString(32335).Text(), L"1,971,666.667"))
        .On<MeterSetUp>(Enters({{kSecondary, L"110"}, {MeterSetUp::kBacklight, L"11"}}))
        .OnMessage(QDFormat(QDLoadString(33878).Text(), 0, 10))
        .On<MeterSetUp>([](User& user) {
          user.Pick(RatioFields::kSecondaryCurrent, L"1");
          Enters({{MeterSetUp::kBacklight, L"10"}})(user);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant, 1100, 1109), (std::vector{0, 20000, 110, 0, 500, 1, 1, 10, 0, 1}));
}

TEST(UlvaneSetUp, MovesExportedFunctionsToImportedOnesInTwoQuadrants) {
  const MeterPlant plant(kUlvane, {{1114, 1}, {1115, 1}});
  InSetUp(plant, [](Script& script) {
    script
        .On<MeterSetUp>([](User& user) {
          user.Click(MeterSetUp::kQuadrants);
          EXPECT_FALSE(
              user.Window().GetDlgItem(MeterSetUp::kReactiveFunction + 2)->IsWindowEnabled());
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant, 1114, 1115), (std::vector{0, 3}));
  EXPECT_EQ(Written(plant, 1106, 1106), (std::vector{0}));
}

TEST(MeterSetUp, LeavesAloneWhatItWouldNotOffer) {
  for (const wchar_t* type : {kUlvane, kSorvan}) {
    // No backlight is so long, nothing is exported in two quadrants, and no function is called 7.
    const MeterPlant plant(
        type, {{1105, 5}, {1106, 0}, {1107, 200}, {1110, 99}, {1114, 1}, {1115, 7}, {1121, 5}});
    InSetUp(plant, [](Script& script) { script.On<MeterSetUp>(Enters({})); });
    EXPECT_EQ(plant.unit.Get(kCoils, kApplyCoil), 0);
    InSetUp(plant, [](Script& script) {
      script.On<MeterSetUp>(Enters({{MeterSetUp::kReactivePulses, L"10"}})).OnMessage(326, IDYES);
    });
    EXPECT_EQ(Written(plant, 1105, 1115), (std::vector{5, 0, 200, 0, 1, 99, 0, 0, 10, 1, 7}));
  }
}

TEST(UlvaneSetUp, WritesTheFormerSecondaryCurrentOverWhatAFailedWriteHasLeft) {
  MeterPlant plant(kUlvane, {{1105, 1}});
  const auto pick = [](const wchar_t* current) {
    return [current](User& user) {
      user.Pick(RatioFields::kSecondaryCurrent, current);
      user.Click(IDOK);
    };
  };
  InSetUp(plant, [&](Script& script) {
    script
        .On<MeterSetUp>([&](User& user) {
          plant.unit.Misbehave(SimulatedUnit::kException, 4);
          pick(L"5")(user);
        })
        .OnMessage(326, IDYES)
        .On<CDialog>([&](User& user) {
          plant.unit.Misbehave(SimulatedUnit::kHealthy);
          user.Click(IDCANCEL);
        })
        .On<MeterSetUp>(pick(L"1"))
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant, 1105, 1105), std::vector{1});
}

TEST(UlvaneSetUp, KeepsTheMetersCodeOfFourQuadrants) {
  const MeterPlant plant(kUlvane, {{MeterPlant::kQuadrants, 4}});
  InSetUp(plant, [](Script& script) {
    script.On<MeterSetUp>(Enters({{MeterSetUp::kActivePulses, L"5"}})).OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant, 1106, 1106), (std::vector{4}));
}

TEST(SorvanSetUp, WritesAPulseWeightAsItWasTyped) {
  const MeterPlant plant(kSorvan);
  static constexpr int kWeight = Sorvan::InputId(0, Sorvan::kWeight);
  const auto refusal = [](const QDWString& reason) { return Message({L"Input 1\n\n", reason}); };
  InSetUp(plant, [&](Script& script) {
    script.On<MeterSetUp>(Enters({{kWeight, L"x"}}))
        .OnMessage(refusal(QDFormat(QDLoadString(551).Text(), 4)))
        .On<MeterSetUp>(Enters({{kWeight, L"123456"}}))
        .OnMessage(refusal(QDLoadString(32254)))
        .On<MeterSetUp>([](User& user) {
          user.Click(MeterSetUp::kReactiveFunction + 3);
          user.Click(Sorvan::kDirection + 1);
          user.Type(Sorvan::InputId(1, Sorvan::kWeight), L"1..5");
          user.Click(Sorvan::InputId(1, Sorvan::kHasState));
          Enters({{kWeight, L"0.29"}, {MeterSetUp::kBacklight, L"99"}})(user);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant, 1115, 1126), (std::vector{1, 0, 0, 0, 0, 29, 2, 1, 0, 0, 0, 1}));
  EXPECT_EQ(plant.unit.Get(kCoils, kApplyCoil), 1);
}

TEST(SorvanSetUp, ResetsItsCountersAndWritesNothingWithoutAChange) {
  // Weights of 0.29 and of 9999.9, which shows with more characters than can be typed.
  const MeterPlant plant(kSorvan, {{1120, 29}, {1121, 2}, {1123, 1}, {1124, 0x869F}, {1125, 1}});
  InSetUp(plant, [&](Script& script) {
    script.On<MeterSetUp>([](User& user) { user.Click(Sorvan::kResetPulses); })
        .OnMessage(34542, IDYES)
        .OnMessage(34600)
        .On<MeterSetUp>([&](User& user) {
          EXPECT_EQ(plant.unit.Get(kCoils, 2103), 1);
          EXPECT_EQ(plant.unit.Get(kCoils, 2101), 0);
          user.Click(MeterSetUp::kResetEnergy);
        })
        .OnMessage(33881, IDYES)
        .OnMessage(34598)
        .On<MeterSetUp>([](User& user) {
          user.Click(Sorvan::kWorkingMode);
          EXPECT_FALSE(user.Window().GetDlgItem(Sorvan::kResetPulses)->IsWindowEnabled());
          user.Click(Sorvan::kWorkingMode + 1);
          user.Click(IDOK);
        });
  });
  EXPECT_EQ(plant.unit.Get(kCoils, 2101), 1);
  EXPECT_EQ(plant.unit.Get(kCoils, 11000), 0);
  EXPECT_EQ(plant.unit.Get(kCoils, kApplyCoil), 0);
}

TEST(SorvanVariables, StayInTheirLinesWhereCellsAreMissing) {
  const MeterPlant plant(kSorvan, {{MeterPlant::kQuadrants, 0}, {MeterPlant::kWorkingMode, 1}});
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        const auto top = [&](const wchar_t* code) {
          return dialog.GetDlgItem(dialog.BoxOf(code))->GetWindowRect().top;
        };
        EXPECT_GT(top(L"DO1"), top(L"NCET1"));
        user.Click(dialog.ButtonOf({L"PAE", L"PIE", L"PCE"}));
        user.Click(dialog.BoxOf(L"NIET2"));
        user.Click(IDOK);
      })
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_EQ(dialog.BoxOf(L"PAE"), 0);
        EXPECT_EQ(dialog.ButtonOf({L"AE", L"IE", L"CE"}), 0);
        user.Click(IDCANCEL);
      });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagScreen, 0, {L"Meter.PAE"}),
            "Meter.PIE Meter.PCE Meter.NIET2 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport, 1), "cancelled");
}

TEST(EnergyMeterOutput, IsAskedForOnlyWhenBothCanBeForced) {
  static constexpr int kPulsesOfFirst = 1111, kPulsesOfSecond = 1113;
  const auto chosen = [](const MeterPlant::Registers& registers) {
    return SelectVariables(MeterPlant(kUlvane, registers).Driver(), kFlagForcible, 1, {L"A.DO1"});
  };
  EXPECT_EQ(chosen({{kPulsesOfFirst, 10}}), "A.DO1 Meter.DO2 ");
  EXPECT_EQ(chosen({{kPulsesOfSecond, 10}}), "A.DO1 Meter.DO1 ");
  Script script;
  script.On<OutputDialog>([](User& user, OutputDialog& dialog) {
    user.Click(dialog.ButtonOf(L"DO2"));
    user.Click(IDOK);
  });
  EXPECT_EQ(chosen({}), "A.DO1 Meter.DO2 ");
}

}  // namespace
