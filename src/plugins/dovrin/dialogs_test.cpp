#include "plugins/testing/dialogs.h"

#include "support/driver_types.h"
#include "testing/wait_for.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "user/security_manager.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/setup_dialog.h"
#include "web/server_testing.h"

namespace {

using ui::Script, ui::User;

struct DovrinPlant : PluginPlant {
  DovrinPlant() : PluginPlant(driver_type::kDovrin) {
    unit.Set32(SimulatedModbusUnit::kHoldingRegisters, 10000, 901'000'000);
    unit.Set32(SimulatedModbusUnit::kHoldingRegisters, 1400, 0x312E3037);
    Start();
  }
};

TEST(DovrinScreen, IsAlwaysTextWithTheStateInWordsAndAsALamp) {
  const DovrinPlant plant;
  const XmlDocument screen = ScreenOf(plant.Driver(), L"ANALOG");
  EXPECT_STREQ(screen.Value(L"type"), L"TEXT");
  const std::string outline = Outline(*screen.Root());
  for (const char* part : {"70:box(V[2 16 -4:H[-3 50:label(#32238) -3 50:valueCondition(",
                           "16 -4:H[-3 50:label(#32237 (s)) -3 50:value(RT) -3] 16 -12:H[",
                           "16 2 -5:H[-3 50:force", "#32244", "???"}) {
    EXPECT_NE(outline.find(part), outline.npos) << part << " in " << outline;
  }
  const QDWString lamp = screen.Value(L"image/imageId");
  const auto ids = All(*screen.Root(), L"imageId");
  EXPECT_EQ(std::ranges::count(ids, lamp, [](auto* id) { return id->Value(); }), 1 + 5);
}

class DovrinOnTheWeb : public testing::Test {
 protected:
  ServedWeb::Answer Get(const std::string& name, const std::string& parameters = "") const {
    return web_.Ask("devices/" + name + "?id=Meter?cxDpi=96?cyDpi=96?fontHeight=13" + parameters);
  }
  static XmlDocument Parsed(const ServedWeb::Answer& answer) {
    XmlDocument document;
    EXPECT_TRUE(document.Parse(answer.body.c_str())) << answer.status;
    return document;
  }

  const DovrinPlant plant_;
  QDSecurityManager security_;
  const ServedWeb web_;
};

TEST_F(DovrinOnTheWeb, HasButtonsThatSwitchBothCoils) {
  const XmlDocument screen = Parsed(Get("varsViewer.xml"));
  const auto buttons = All(*screen.Root(), L"forceValues");
  ASSERT_EQ(buttons.size(), 2u);
  for (const int coil : {0, 1}) {
    const auto is_on = [&] { return plant_.unit.Get(SimulatedModbusUnit::kCoils, coil) == 1; };
    const XmlNode* forced = All(*buttons[coil], L"variable").at(0);
    EXPECT_EQ(ReadDouble(forced->Value(L"value")), 16 + coil);
    EXPECT_FALSE(is_on());
    const std::string body = Format(
        "<forceVariables><forceVar><forceName>%s</forceName><forceValue>%s</forceValue>"
        "</forceVar></forceVariables>",
        WideToUtf8(forced->Value(L"id").Text()).c_str(),
        WideToUtf8(forced->Value(L"value").Text()).c_str());
    EXPECT_EQ(web_.Ask("devices/forceVariables.xml?id=Meter", body).status, 204);
    EXPECT_TRUE(WaitFor(is_on));
  }
}

TEST_F(DovrinOnTheWeb, OffersItsVariablesToScreensAndEvents) {
  EXPECT_EQ(Offered(Parsed(Get("varsSelection.xml", "?type=SCADA?type=REPORT"))), "RC RN RT ST ");
  EXPECT_EQ(Offered(Parsed(Get("varsSelection.xml", "?type=EVENT"))), "RC RN RT ST ");
  EXPECT_EQ(Get("varsSelection.xml", "?type=REPORT").status, 404);
}

TEST(DovrinDialogs, Walk) {
  const DovrinPlant plant;
  ui::Walk({{"Dovrin set-up", [&] { ShowOptions(plant.Driver()); }},
            {"Dovrin variables", [&] { SelectVariables(plant.Driver(), kFlagEvent); }}});
}

TEST(DovrinOptions, AreWhatTheDeviceSaysOfItself) {
  const DovrinPlant plant;
  Script script;
  script.On<DeviceSetupDialog>([](User& user) {
    EXPECT_STREQ(user.Text(DeviceSetupDialog::kVersion), L"1.07");
    user.Click(IDOK);
  });
  EXPECT_TRUE(QDDriverServices::ShowOptionsDlg(nullptr, &plant.Driver()));
}

TEST(DovrinVariables, GoByTheirTitles) {
  const DovrinPlant plant;
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_STREQ(user.Text(dialog.BoxOf(L"RN")), QDLoadString(32144));
        user.Click(dialog.BoxOf(L"RN"));
        user.Click(IDOK);
      })
      .OnMessage(32239);
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent, 0, {L"Meter.ST"}), "Meter.RN ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport), "cancelled");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible, 1, {L"A.DO1"}), "A.DO1 Meter.ST ");
}

}  // namespace
