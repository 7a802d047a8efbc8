#include "plugins/testing/dialogs.h"
#include "platform/ui/item_controls.h"

#include "plugins/falko/device_cfg.h"
#include "plugins/testing/analysers.h"
#include "tools/texts/string_table.h"
#include "usrsupport/output_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgFalko;

// With two outputs, a demand, and the card of these option bits.
struct FalkoPlant : AnalyserPlant {
  explicit FalkoPlant(const std::vector<int>& card, const wchar_t* type = driver_type::kFalko)
      : AnalyserPlant(type, 343'000'000, "F1.04 ", {10091, 10002, 10003, 10006}) {
    for (const int option : card) unit.Set(SimulatedModbusUnit::kCoils, option ^ 7, 1);
    Start();
  }
};
const std::vector<int> kAnalogCard{10031, 10036}, kLeakageCard{10030},
    kDigitalCard{10030, 10031, 10036};

TEST(FalkoDialogs, Walk) {
  for (const std::vector<int>& card : {kAnalogCard, kLeakageCard}) {
    const FalkoPlant plant(card);
    const std::string name = card == kAnalogCard ? "Falko analog " : "Falko leakage ";
    const auto options = [&] { ShowOptions(plant.Driver()); };
    ui::Walk({{name + "set-up", options, {QDDlgOptions::kDevice}},
              {name + "units", options, {QDDlgOptions::kUnits}},
              {name + "output", [&] { SelectVariables(plant.Driver(), kFlagForcible); }},
              {name + "variables", [&] { SelectVariables(plant.Driver(), 0xD2); }}});
  }
}

TEST(FalkoDocuments, ShowWhatTheCardBrings) {
  const std::pair<std::vector<int>, std::string> cases[] = {
      {kAnalogCard, "AII3"}, {kLeakageCard, "AELI"}, {kDigitalCard, "DI4"}};
  for (const auto& [card, brought] : cases) {
    const FalkoPlant plant(card, driver_type::kFalkoTCP);
    for (const std::string code : {"AII3", "AELI", "DI4"}) {
      for (const wchar_t* form : {L"TEXT", L"ANALOG"}) {
        EXPECT_EQ(ControlOf(ScreenOf(plant.Driver(), form), Utf8ToWide(code).c_str()) != nullptr,
                  code == brought)
            << code;
      }
      EXPECT_EQ(bool{Holds(Offered(SelectionOf(plant.Driver(), kFlagScreen)), code)},
                code == brought)
          << code;
    }
  }
}

TEST(FalkoSetUp, WritesItsChannelsAndKeepsTheirNames) {
  FalkoPlant plant(kAnalogCard);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Pick(FormDialog::kTabs, 2);
          user.Pick(OutputFields::Id(0, OutputFields::kVariable), 1);
          user.Click(IDOK);
        })
        .OnMessage(Message({Words(548, 1).text, QDLoadString(64600)}))
        .On<DeviceCfg>([](User& user) {
          user.Type(OutputFields::Id(0, OutputFields::kFullScale), L"230.5");
          user.Pick(FormDialog::kTabs, 1);
          user.Type(DeviceCfg::InputId(1, DeviceCfg::kName), L"Tank");
          user.Type(DeviceCfg::InputId(1, DeviceCfg::kZero), L"20");
          user.Click(IDOK);
        })
        .OnMessage(Message({Words(560, 2).text, QDLoadString(553)}))
        .On<DeviceCfg>([](User& user) {
          user.Type(DeviceCfg::InputId(1, DeviceCfg::kFullScale), L"900");
          user.Pick(DeviceCfg::InputId(1, DeviceCfg::kDecimals), 2);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1160, 5), (std::vector{1 << 8, 0, 0, 0, 2305}));
  EXPECT_EQ(Written(plant.unit, 2050, 3), (std::vector{20, 900, 2 << 8}));
  EXPECT_STREQ(
      plant.configuration.DeviceNode(L"2")->Value(L"AnalogInputs/AnalogInput?Input=1?/VarName"),
      L"Tank");
  EXPECT_TRUE(Holds(Sheet(ScreenOf(plant.Driver()), 0), "label(Tank"));
}

TEST(FalkoSetUp, SwitchesAnOutputOnAgainWithItsScaleAndStaysOnTheUsersTab) {
  FalkoPlant plant(kAnalogCard);
  static constexpr int kOutputsPage = 2;
  const std::vector<int> off{0, 0, 0, 0, 2305};  // of 230.5 V
  for (size_t i = 0; i < off.size(); ++i) plant.Hold(1160 + static_cast<int>(i), off[i]);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Pick(FormDialog::kTabs, kOutputsPage);
          user.Pick(OutputFields::Id(0, OutputFields::kVariable), 1);
          EXPECT_STREQ(user.Text(OutputFields::Id(0, OutputFields::kFullScale)), L"230.5");
          user.Click(IDOK);
        })
        .OnMessage(326, IDNO)
        .On<DeviceCfg>([](User& user, DeviceCfg& dialog) {
          EXPECT_EQ(dialog.Item<CTabCtrl>(FormDialog::kTabs).GetCurSel(), kOutputsPage);
          EXPECT_TRUE(
              dialog.GetDlgItem(OutputFields::Id(0, OutputFields::kZero))->IsWindowVisible());
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1160, 5), (std::vector{1 << 8, 0, 0, 0, 2305}));
}

TEST(FalkoSetUp, WritesTheRatiosOfTheLeakageCard) {
  const FalkoPlant plant(kLeakageCard, driver_type::kFalkoTCP);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user, DeviceCfg& dialog) {
          dialog.ShowPageOf(DeviceCfg::kNeutralRatio);
          user.Type(DeviceCfg::kNeutralRatio, L"250");
          user.Type(DeviceCfg::kEarthLeakage, L"3");
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1110, 2), (std::vector{250, 3}));
}

TEST(FalkoUnits, HaveDecimalsForItsInputs) {
  const FalkoPlant plant(kAnalogCard);
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
      dialog.ShowPageOf(dialog.DecimalsButton(L"AI2", 2));
      user.Click(dialog.DecimalsButton(L"AI2", 2));
      user.Click(IDOK);
    });
  });
  EXPECT_TRUE(Holds(plant.Stored(L"UnitSetups"), "Name=AI2 Decimals=2 "));
}

TEST(FalkoVariables, OfferTheCardsInputsAndTheOutputs) {
  const FalkoPlant plant(kDigitalCard);
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_EQ(dialog.BoxOf(L"AII1"), 0);
        dialog.ShowPageOf(dialog.BoxOf(L"DI4"));
        user.Click(dialog.BoxOf(L"DI4"));
        user.Click(IDOK);
      })
      .On<OutputDialog>([](User& user, OutputDialog& dialog) {
        user.Click(dialog.ButtonOf(L"DO2"));
        user.Click(IDOK);
      });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent), "Meter.DI4 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "Meter.DO2 ");
}

}  // namespace
