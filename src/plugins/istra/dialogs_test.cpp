#include "plugins/testing/dialogs.h"

#include "core/ui/password_dialog.h"
#include "plugins/istra/device_cfg.h"
#include "plugins/istra/simulated.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"
#include "usrsupport/units_dialog.h"

using namespace istra;

namespace {

using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgIstra;
using enum AlarmFields::Field;

TEST(IstraDialogs, Walk) {
  const Plant plant({.morquel = true});
  const auto options = [&] { ShowOptions(plant.Driver()); };
  ui::Walk({
      {"Morquel set-up", options, {QDDlgOptions::kDevice}},
      {"Morquel limits with harmonics", options, {QDDlgOptions::kLimits}},
      {"Morquel output", [&] { SelectVariables(plant.Driver(), kFlagForcible); }},
      {"Morquel variables", [&] { SelectVariables(plant.Driver(), 0xD2); }},
  });
}

TEST(IstraSetUp, WritesTheBacklightAndLeavesTheRestAsItWas) {
  Plant plant({.demand = 0});
  // The second alarm has a code that no list knows; the analyser is open, but holds a number.
  for (const auto& [at, value] : {std::pair(1104, 0x0103),
                                  {1105, 0x0102},
                                  {1050, 1234},
                                  {1151, 2305},
                                  {1155, 1 << 8},
                                  {1201, 29},
                                  {1205, 77 << 8}}) {
    plant.Hold(at, value);
  }
  PressOption(plant.Driver(), QDDlgOptions::kDevice,
              [](Script& script) { script.On<DeviceCfg>([](User& user) { user.Click(IDOK); }); });
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Type(DeviceCfg::kBacklight, L"7");
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1104, 2), (std::vector{0x0103, 0x0107}));
  EXPECT_EQ(Written(plant.unit, 1150, 6), (std::vector{0, 2305, 0, 0, 0, 1 << 8}));
  EXPECT_EQ(Written(plant.unit, 1200, 6), (std::vector{0, 29, 0, 0, 0, 77 << 8}));
  EXPECT_EQ(Written(plant.unit, 1050, 2), (std::vector{1234, 0}));
}

TEST(IstraSetUp, RefusesWhatTheAnalyserCannotTake) {
  const Plant plant;
  const auto range = [](int lowest, int highest) {
    return Message({Words(313, 2).text, QDLoadString(659), L"\n",
                    QDFormat(QDLoadString(32926), lowest, highest)});
  };
  const int maximum = DeviceCfg::AlarmId(1, kMaximum);
  const struct {
    int id;
    const wchar_t *bad, *good;
    QDWString message;
    int variable = 0;
  } cases[] = {
      {DeviceCfg::kPrimaryVoltage, L"100001", L"100000",
       L"The primary voltage must lie between 1 and 100000"},
      {DeviceCfg::kSecondaryVoltage, L"5", L"6", Words(32335, L"1,971,666.667").text},
      {DeviceCfg::kBacklight, L"", L"0", QDLoadString(32233)},
      {maximum, L"-1", L"0", range(0, 9999), 2},
      {maximum, L"-10000", L"-9999", range(-9999, 9999), 3},
      {maximum, L"-1", L"-0.99", Message({Words(313, 2).text, QDLoadString(317)}), 19},
      {maximum, L"100.1", L"100", range(0, 100), 25},
  };
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    MendEach<DeviceCfg>(script, cases, [](User& user, const auto& c) {
      if (c.variable) user.Pick(DeviceCfg::AlarmId(1, kVariable), c.variable);
    });
    script.On<DeviceCfg>([](User& user) { user.Click(IDCANCEL); });
  });
}

TEST(IstraSetUp, ShowsTheAlarmsThatTheModelHasAndUnlocksWithItsOwnDefault) {
  for (const bool morquel : {false, true}) {
    Plant plant({.morquel = morquel, .options = {kHasSecondOutput}});
    plant.Hold(1050, 42);
    plant.Hold(1051, 0x0100);
    PressOption(plant.Driver(), QDDlgOptions::kDevice, [morquel](Script& script) {
      script
          .On<CPasswordDlg>([](User& user) {
            user.Type(5068, L"42");
            user.Click(IDOK);
          })
          .On<DeviceCfg>([morquel](User& user, DeviceCfg& dialog) {
            EXPECT_EQ(dialog.GetDlgItem(DeviceCfg::AlarmId(0, kVariable)), nullptr);
            EXPECT_EQ(dialog.Item<CComboBox>(DeviceCfg::AlarmId(1, kVariable)).GetCount(),
                      morquel ? 58 : 57);
            user.Click(PasswordFields::kEnabled);
            user.Click(IDOK);
          })
          .OnMessage(326, IDYES);
    });
    EXPECT_EQ(Written(plant.unit, 1050, 2), (std::vector{7359, 0}));
  }
}

TEST(IstraLimits, NameRowAndFieldAndStoreAllPages) {
  const Plant plant({.morquel = true, .demand = 0});
  const auto lines = [](const QDWString& first, const QDWString& second, int reason) {
    return Message(
        {first, L"\n\n", second, second.IsEmpty() ? L"" : L"\n\n", QDLoadString(reason)});
  };
  const struct {
    int page;
    const wchar_t* key;
    LimitField field;
    const wchar_t *bad, *good;
    QDWString message;
  } cases[] = {
      {0, L"AI1", kMinD, L"100", L"99", lines(QDLoadString(32750), QDLoadString(32275), 351)},
      {0, L"A", kMaxW, L"2", L"1", lines(QDLoadString(126), L"", 352)},
      {1, L"NPF", kMaxW, L"1.5", L"1",
       lines(Message({QDLoadString(133), L" (-)"}), QDLoadString(32272), 911)},
      {3, L"ARM15A", kMaxD, L"101", L"100", lines(QDLoadString(809), Words(564, 15).text, 351)},
  };
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [&](Script& script) {
    for (const auto& c : cases) {
      script
          .On<LimitsDialog>([&c](User& user, LimitsDialog& dialog) {
            user.Pick(FormDialog::kTabs, c.page);
            user.Type(dialog.FieldOf(c.key, c.field), c.bad);
            user.Click(IDOK);
          })
          .OnMessage(c.message)
          .On<LimitsDialog>([&c](User& user, LimitsDialog& dialog) {
            user.Type(dialog.FieldOf(c.key, c.field), c.good);
          });
    }
    script.On<LimitsDialog>([](User& user) { user.Click(IDOK); });
  });
  EXPECT_TRUE(
      Holds(LimitKeys(plant),
            "VPN VPP HZ AI1 A AN DA DV PF NPF COS NCOS AP IP VA CP NAP NIP NVA NCP ARM1V "));
}

TEST(IstraUnits, ReachTheTemperatureAndTheEnergiesOfTheScreen) {
  const Plant plant({.morquel = true});
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
      user.Click(dialog.UnitButton(L"VAE", 0));
      user.Click(dialog.DecimalsButton(L"AI1", 0));
      user.Click(IDOK);
    });
  });
  for (const wchar_t* form : {L"TEXT", L"ANALOG"}) {
    const XmlDocument screen = ScreenOf(plant.Driver(), form);
    EXPECT_STREQ(ControlOf(screen, L"NVAE")->Value(L"variable/factor"), L"-3");
    EXPECT_STREQ(ControlOf(screen, L"AII1")->Value(L"variable/decimals"), L"0");
  }
}

TEST(IstraVariables, ComeInTheOrderOfThePagesAndOnlyIfTheAnalyserHasThem) {
  const Plant plant({.options = {kHasHarmonics, kHasSecondOutput}});
  Script script;
  script.On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
    for (const wchar_t* code : {L"DO1", L"AII1", L"MDI1", L"COSI1"})
      EXPECT_EQ(dialog.BoxOf(code), 0);
    int page = 5;
    for (const wchar_t* code : {L"ARMV2", L"ARM15A1", L"ARM3V2", L"NVAE", L"NCOSMN", L"DO2"}) {
      user.Pick(FormDialog::kTabs, page--);
      user.Click(dialog.BoxOf(code));
    }
    user.Click(IDOK);
  });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent | kFlagHarmonics, 6, {L"Meter.AE"}),
            "Meter.DO2 Meter.NCOSMN Meter.NVAE Meter.ARM3V2 Meter.ARM15A1 Meter.ARMV2 ");
}

TEST(IstraOutput, NeedsADialogOnlyWhereThereIsASecond) {
  Script script;
  script.On<OutputDialog>([](User& user) { user.Click(IDOK); }).OnMessage(32239);
  const auto chosen = [](const std::vector<int>& outputs) {
    return SelectVariables(Plant({.options = outputs}).Driver(), kFlagForcible);
  };
  EXPECT_EQ(chosen({kHasFirstOutput}), "Meter.DO1 ");
  EXPECT_EQ(chosen({kHasSecondOutput}), "Meter.DO2 ");
  EXPECT_EQ(chosen({}), "cancelled");
}

}  // namespace
