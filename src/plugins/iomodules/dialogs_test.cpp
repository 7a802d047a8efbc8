#include "plugins/testing/dialogs.h"
#include "platform/ui/testing/steps.h"

#include "plugins/iomodules/inputs_dialog.h"
#include "plugins/iomodules/simulated.h"
#include "support/value.h"
#include "testing/wait_for.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"
#include "usrsupport/setup_dialog.h"

namespace {

using ui::Script, ui::User;
using InOut = ChannelsDialog;
enum { kDescription, kUnit, kZero, kFullScale, kType };

bool IsEnabled(CDialog& dialog, int id) { return dialog.GetDlgItem(id)->IsWindowEnabled(); }

void Walk(const std::string& model, QDDriver& driver) {
  const auto options = [&] { ShowOptions(driver); };
  ui::Walk({
      {model + " options", options},
      {model + " set-up", options, {QDDlgOptions::kDevice}},
      {model + " channels", options, {QDDlgOptions::kInOut}},
      {model + " variables", [&] { SelectVariables(driver, kFlagScreen); }},
      {model + " outputs", [&] { SelectVariables(driver, kFlagForcible); }},
  });
}

TEST(HadrelDialogs, Walk) {
  const HadrelPlant plant("5T10");
  Walk("Hadrel", plant.Driver());
  ui::Walk({{"Hadrel limits", [&] { ShowOptions(plant.Driver()); }, {QDDlgOptions::kLimits}}});
}

TEST(FennickDialogs, Walk) {
  const FennickPlant plant;
  Walk("Fennick", plant.Driver());
}

auto TypeScale(const wchar_t* tag, int number, const wchar_t* zero, const wchar_t* full_scale) {
  return [=](User& user, InOut& dialog) {
    user.Type(dialog.ShowChannel(tag, number) + kZero, zero);
    user.Type(dialog.ShowChannel(tag, number) + kFullScale, full_scale);
    user.Click(IDOK);
  };
}

double Reading(QDDriver& driver, const wchar_t* code) {
  unsigned index = 0;
  QDValue value;
  return driver.LockVariable(code, index) && driver.Value(index, value) ? value.Numeric() : -1;
}

TEST(HadrelChannels, AreScaledAtOnceWhenTheyAreValid) {
  HadrelPlant plant("T510", "<Inputs><Input><Num>2</Num><Zero>0.0004</Zero></Input></Inputs>");
  ASSERT_TRUE(ui::WaitFor([&] { return Reading(plant.Driver(), L"AII1") == 20; }));
  PressOption(plant.Driver(), QDDlgOptions::kInOut, [](Script& s) { s.On<InOut>(PressOk); });
  EXPECT_FALSE(plant.configuration.Dirty());
  const GUID screens = plant.Driver().DriverGUID();

  const auto input = [](const Words& why) { return Message({Words(560, 1).text, why.text}); };
  PressOption(plant.Driver(), QDDlgOptions::kInOut, [&](Script& script) {
    script.On<InOut>(TypeScale(L"Output", 2, L"7", L"7.0000001"))
        .OnMessage(Message({Words(548, 2).text, Words(553).text}));
    const std::tuple<const wchar_t*, const wchar_t*, Words> refusals[] = {
        {L"", L"", 32258},   {L"x", L"", 32259}, {L"x", L"1", 32325},
        {L"0", L"x", 32326}, {L"10", L"5", 553}, {L"0", L"65536", {679, 65535}}};
    for (const auto& [zero, full_scale, why] : refusals) {
      script.On<InOut>(TypeScale(L"Input", 1, zero, full_scale)).OnMessage(input(why));
    }
    script.On<InOut>([](User& user, InOut& dialog) {
      user.Type(dialog.ShowChannel(L"Output", 2) + kFullScale, L"8");
      user.Type(dialog.ShowChannel(L"Input", 1) + kDescription, L"Tank");
      user.Type(dialog.ShowChannel(L"Input", 1) + kUnit, L"bar");
      user.Pick(dialog.ShowChannel(L"Input", 1) + kType, L"4-20 mA");
      TypeScale(L"Input", 1, L"0", L"100")(user, dialog);
    });
  });
  EXPECT_EQ(Reading(plant.Driver(), L"AII1"), 0);
  EXPECT_FALSE(plant.Driver().DriverGUID() == screens) << "viewers would keep the old unit";
  EXPECT_TRUE(Shows(ScreenOf(plant.Driver()), "box(Tank V["));
  plant.Restart();
  EXPECT_EQ(Channels(plant, L"Inputs/Input"),
            "Num=1 Description=Tank Unit=bar Zero=0.000000 FullScale=100.000000 Type=4-20 mA ");
  EXPECT_EQ(Channels(plant, L"Inputs/Input?Num=2?"),
            "Num=2 Zero=0.000400 FullScale=100.000000 Type=0-20 mA ");
}

TEST(HadrelChannels, LeaveTheOutputsOfAVariantWithoutAnyAlone) {
  const HadrelPlant plant("5T10", "<Outputs><Output><Num>1</Num></Output></Outputs>");
  PressOption(plant.Driver(), QDDlgOptions::kInOut, [](Script& script) {
    script.On<InOut>([](User& user, InOut& dialog) {
      EXPECT_FALSE(IsEnabled(dialog, dialog.ShowChannel(L"Input", 3) + kZero));
      TypeScale(L"Input", 2, L"-5", L"-5")(user, dialog);
    });
  });
  EXPECT_TRUE(Channels(plant, L"Inputs").ends_with("FullScale=-5.000000 Type=0-20 mA "));
  EXPECT_EQ(Channels(plant, L"Outputs"), "Num=1 ");
  EXPECT_EQ(InOut({nullptr, plant.Device(), nullptr}, HadrelInputs(plant.Device())).DoModal(),
            IDCANCEL);
}

TEST(HadrelLimits, ColourTheScreen) {
  const HadrelPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [](Script& script) {
    script.On<LimitsDialog>([](User& user, LimitsDialog& dialog) {
      user.Type(dialog.FieldOf(L"AII8", kNominal), L"100");
      user.Type(dialog.FieldOf(L"AII8", kMinD), L"20");
      user.Type(dialog.FieldOf(L"AII8", kMaxD), L"10");
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(Zones(ControlOf(ScreenOf(plant.Driver()), L"AII8")), "-80 80-99 101-110 110- 99-101");
}

TEST(HadrelVariables, AreTheAnalogInputsUnlessTheyAreWantedLive) {
  const HadrelPlant plant("5T10");
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_FALSE(IsEnabled(dialog, dialog.BoxOf(L"DI7")));
        user.Click(dialog.ButtonOf({L"AII1", L"AII2"}));
        user.Click(IDOK);
      })
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_FALSE(IsEnabled(dialog, dialog.ButtonOf({L"AII1", L"AII2"})));
        EXPECT_FALSE(IsEnabled(dialog, dialog.BoxOf(L"AOI1")));
        for (const wchar_t* code : {L"DO18", L"DI6", L"AII2"}) user.Click(dialog.BoxOf(code));
        user.Click(IDOK);
      });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagStandard), "Meter.AII1 Meter.AII2 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent), "Meter.AII2 Meter.DI6 Meter.DO18 ");
}

TEST(HadrelVariables, OfTheDigitalVariantHaveNoHistory) {
  const HadrelPlant plant("K210");
  Script script;
  script.OnMessage(32239).On<OutputDialog>(PressOk);
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagStandard), "cancelled");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "Meter.DO1 ");
}

TEST(HadrelOutputs, BeginWithTheFirstDigitalOneThatExists) {
  const HadrelPlant plant;
  Script script;
  script.On<OutputDialog>(PressOk).On<OutputDialog>([](User& user, OutputDialog& dialog) {
    user.Click(dialog.ButtonOf(L"AOI2"));
    user.Click(IDOK);
  });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "Meter.DO9 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "Meter.AOI2 ");
}

TEST(FennickChannels, KeepTheirUsualNamesUnlessTheyAreDescribed) {
  const FennickPlant plant;
  for (const int button : {IDCANCEL, IDOK}) {
    EXPECT_EQ(Channels(plant, L"Inputs"), "");
    PressOption(plant.Driver(), QDDlgOptions::kInOut, [button](Script& script) {
      script.On<InOut>([button](User& user, InOut& dialog) {
        user.Type(dialog.ShowChannel(L"Input", 1) + kDescription, L"Door");
        user.Click(button);
      });
    });
  }
  EXPECT_EQ(Channels(plant, L"Inputs/Input"), "Num=1 Description=Door ");
  Script script;
  script.On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
    EXPECT_STREQ(user.Text(dialog.BoxOf(L"DI1")), L"Door");
    EXPECT_STREQ(user.Text(dialog.BoxOf(L"DI2")), L"Digital input 2");
    user.Click(dialog.BoxOf(L"DO4"));
    user.Click(IDOK);
  });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent), "Meter.DO4 ");
  script.OnMessage(32239);
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport), "cancelled");
}

TEST(FennickIdentity, IsReadFromTheModule) {
  const FennickPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceSetupDialog>([](User& user) {
      EXPECT_STREQ(user.Text(DeviceSetupDialog::kModel), L"Fennick");
      EXPECT_STREQ(user.Text(DeviceSetupDialog::kVersion), L"1.2");
      user.Click(IDOK);
    });
  });
}

}  // namespace
