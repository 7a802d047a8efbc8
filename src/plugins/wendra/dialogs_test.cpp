#include "plugins/testing/dialogs.h"

#include "plugins/wendra/device_cfg.h"
#include "support/driver_types.h"
#include "tools/texts/string_table.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"

namespace {

using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgWendra;
constexpr auto kRead = SimulatedModbusUnit::kInputRegisters;

// A regulator with six steps.
struct WendraPlant : PluginPlant {
  WendraPlant() : PluginPlant(driver_type::kWendra) {
    unit.Set(kRead, 101, 500);
    unit.Set(kRead, 110, 6);
    Start();
  }
};

TEST(WendraScreen, LightsTheStepsThatItHas) {
  const WendraPlant plant;
  const XmlDocument screen = ScreenOf(plant.Driver());
  std::vector<QDWString> pictures;
  for (const XmlNode* child : screen.Root()->Childs()) {
    if (child->Tag() == L"image") pictures.push_back(child->Value(L"imageId"));
  }
  ASSERT_EQ(pictures.size(), 6u);
  const XmlNode& steps = *All(*screen.Root(), L"box").back();
  const auto columns = All(steps, L"vertical");
  ASSERT_EQ(columns.size(), 14u);
  for (int step = 1; step <= 14; ++step) {
    const XmlNode& column = *columns[step - 1];
    std::vector<QDWString> shown;
    for (const XmlNode* id : All(column, L"imageId")) shown.push_back(id->Value());
    std::ranges::sort(shown, {}, [&](auto& id) { return std::ranges::find(pictures, id); });
    const bool fitted = step <= 6;
    EXPECT_EQ(shown, fitted ? std::vector({pictures[0], pictures[1]}) : std::vector({pictures[2]}));
    EXPECT_EQ(Outline(column).find("DO" + std::to_string(step)) != std::string::npos, fitted);
  }
}

TEST(WendraSelection, OffersOutputsToScreensAndAllAtOnceToReports) {
  const WendraPlant plant;
  const XmlDocument live = SelectionOf(plant.Driver(), kFlagScreen);
  EXPECT_EQ(Offered(live), "AI DAI COSI QUADRANT ALARM DO0 DO1 DO2 DO3 DO4 DO5 DO6 ");
  const std::string outline = Outline(*live.Root());
  EXPECT_EQ(outline.find("#183"), outline.npos);
  EXPECT_NE(outline.find("20:check(6 DO6) -3 20 -3 20 -3 20 -3 20 "), outline.npos) << outline;

  const XmlDocument report = SelectionOf(plant.Driver(), kFlagReport);
  EXPECT_EQ(Offered(report), "AI DAI COSI ");
  EXPECT_NE(Outline(*report.Root())
                .find("100:box(#3329 V[20 -5:H[60 20:multiCheck(#183 AI DAI COSI) 20] 20 "),
            outline.npos);
  EXPECT_EQ(Offered(SelectionOf(plant.Driver(), kFlagEvent)), Offered(live));
}

TEST(WendraDialogs, Walk) {
  const WendraPlant plant;
  ui::Walk({
      {"Wendra set-up", [&] { ShowOptions(plant.Driver()); }, {QDDlgOptions::kDevice}},
      {"Wendra live variables", [&] { SelectVariables(plant.Driver(), kFlagScreen); }},
      {"Wendra logged variables", [&] { SelectVariables(plant.Driver(), kFlagReport); }},
  });
}

TEST(WendraVariables, HaveOutputsOrElseAButtonForAll) {
  const WendraPlant plant;
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_EQ(dialog.BoxOf(L"DO7"), 0);
        EXPECT_EQ(dialog.ButtonOf({L"AI", L"DAI", L"COSI", L"QUADRANT", L"ALARM"}), 0);
        for (const wchar_t* code : {L"DO6", L"DO0", L"ALARM"}) user.Click(dialog.BoxOf(code));
        user.Click(IDOK);
      })
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_EQ(dialog.BoxOf(L"DO0") + dialog.BoxOf(L"ALARM"), 0);
        user.Click(dialog.ButtonOf({L"AI", L"DAI", L"COSI"}));
        user.Click(IDOK);
      });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent), "Meter.ALARM Meter.DO0 Meter.DO6 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport, 0, {L"Meter.AI"}),
            "Meter.DAI Meter.COSI ");
}

TEST(WendraSetUp, ShowsItsCodesInWordsAndChangesNothing) {
  WendraPlant plant;
  const struct {
    int at, value, field;
    const wchar_t* text;
  } cases[] = {
      {106, 95, DeviceCfg::kCosPhi, L"0.95   -   (Inductive)"},
      {106, 105, DeviceCfg::kCosPhi, L"0.95   -   (Capacitive)"},
      {106, 100, DeviceCfg::kCosPhi, L"1"},
      {104, 5, DeviceCfg::kPhase, L"t-6"},
      {105, 5, DeviceCfg::kSequence, L"?"},
      {108, 12, DeviceCfg::kConnection, L"12"},
  };
  for (const auto& c : cases) {
    plant.unit.Set(kRead, c.at, c.value);
    PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
      script.On<DeviceCfg>([&](User& user) {
        EXPECT_STREQ(user.Text(c.field), c.text);
        user.Click(IDOK);
      });
    });
  }
  EXPECT_FALSE(plant.configuration.Dirty());
}

TEST(WendraLimits, CheckCosPhiLastAndByItsOwnRules) {
  WendraPlant plant;
  struct Typed {
    const wchar_t* key;
    LimitField field;
    const wchar_t* text;
  };
  const auto type = [](const std::vector<Typed>& fields) {
    return [fields](User& user, LimitsDialog& dialog) {
      for (const Typed& one : fields) user.Type(dialog.FieldOf(one.key, one.field), one.text);
      user.Click(IDOK);
    };
  };
  const auto of_cos = [](int text) {
    return Message({QDLoadString(3329), L"\n\n", QDLoadString(text)});
  };
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [&](Script& script) {
    script
        .On<LimitsDialog>(
            type({{L"COS", kNominal, L"0.5"}, {L"COS", kMinD, L"x"}, {L"DA", kNominal, L"100"}}))
        .OnMessage(L"Current THD\n\nThe nominal")
        .On<LimitsDialog>(type({{L"DA", kNominal, L"99"}}))
        .OnMessage(of_cos(32964))
        .On<LimitsDialog>(
            type({{L"COS", kNominal, L"1"}, {L"COS", kMinD, L"-0.9"}, {L"COS", kMinW, L"0.9"}}))
        .OnMessage(of_cos(352))
        .On<LimitsDialog>(type({{L"COS", kMinD, L"0.8"}, {L"COS", kMaxD, L"-0.9"}}));
  });
  plant.Restart();
  EXPECT_EQ(Zones(ControlOf(ScreenOf(plant.Driver(), L"ANALOG"), L"COSI")),
            "0-0.8 0.8-0.9 1.1-2 0.9-1.1");
}

}  // namespace
