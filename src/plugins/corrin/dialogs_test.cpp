#include "plugins/testing/dialogs.h"

#include "driversupport/devices/common/korvex_testing.h"
#include "plugins/corrin/device_cfg.h"
#include "plugins/testing/analysers.h"
#include "tools/format.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"

namespace {

using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgCorrin;

struct CorrinPlant : PluginPlant {
  CorrinPlant() : PluginPlant(driver_type::kCorrin) { Start(); }
};

TEST(CorrinDialogs, Walk) {
  const CorrinPlant plant;
  ui::Walk({{"Corrin variables", [&] { SelectVariables(plant.Driver(), 0xA0); }}});
}

TEST(CorrinLimits, StoreEveryRowAfterOneChange) {
  const CorrinPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [](Script& script) {
    const auto danger = [](const wchar_t* text) {
      return [text](User& user, LimitsDialog& dialog) {
        user.Pick(FormDialog::kTabs, 2);
        user.Type(dialog.FieldOf(L"ARM50A", kMaxD), text);
        user.Click(IDOK);
      };
    };
    script.On<LimitsDialog>(danger(L"101"))
        .OnMessage(Message({QDLoadString(562), L"\n\n", QDLoadString(351)}))
        .On<LimitsDialog>(danger(L"100"));
  });
  EXPECT_EQ(All(*plant.configuration.Root(), L"Check").size(), 106);
}

TEST(CorrinVariables, CountOverAllPages) {
  const CorrinPlant plant;
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        int page = 0;
        for (const wchar_t* code : {L"VI23", L"ARM35V2", L"ARM1A1"}) {
          user.Pick(FormDialog::kTabs, page++);
          user.Click(dialog.BoxOf(code));
        }
      })
      .OnMessage(QDFormat(QDLoadString(197), 2))
      .On<SelectionDialog>([](User& user) { user.Click(IDOK); });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport, 2), "Meter.VI23 Meter.ARM35V2 ");
}

// On a serial line, with the alarm card.
class CorrinSetUp : public KorvexTest {
 protected:
  CorrinSetUp() {
    SetupLocalize();
    unit_.Say("VER", "r405");
    unit_.Say("TAR", "02420");
    unit_.Say("RRT", "00040011000100");
    unit_.Say("RMA", "1");
    unit_.Say("RCO", "00500100080020");
    node_.Parse("<Device/>");
    Configure(device_);
    Pass(device_);
  }
  bool Edit() {
    return WhilePolled(device_, line_, [this] {
      return Open<DeviceCfg>(OptionsCall{nullptr, device_, node_.Root()});
    });
  }

  Opened<QDDriverDeviceCorrin> device_;
  XmlDocument node_;
};

TEST_F(CorrinSetUp, Walk) {
  ui::Walk({{"Corrin set-up", [this] { Edit(); }}});
}

TEST_F(CorrinSetUp, RefusesWhatTheFramesCannotHoldAndWritesTheRest) {
  const auto type = [](int field, const wchar_t* text) {
    return [=](User& user) {
      user.Type(field, text);
      user.Click(IDOK);
    };
  };
  Script script;
  script
      .On<DeviceCfg>([&](User& user) {
        user.Type(DeviceCfg::kDelay + 1, L"1000");
        user.Type(DeviceCfg::kMaximum, L"8.7");
        user.Type(RatioFields::kPrimaryCurrent, L"10000");
        type(RatioFields::kPrimaryVoltage, L"220000")(user);
      })
      .OnMessage(891)
      .On<DeviceCfg>(type(RatioFields::kPrimaryVoltage, L"400"))
      .OnMessage(L"Current THD\n\nThe value must lie between 0 and 999.")
      .On<DeviceCfg>(type(DeviceCfg::kDelay + 1, L"999"))
      .OnMessage(326, IDYES);
  EXPECT_TRUE(Edit());
  EXPECT_TRUE(Holds(unit_.TakeCommands(), "WRT00040011010000 WMA1 WCO00870100080999 MBS"));
}

TEST_F(CorrinSetUp, JudgesNothingThatTheUserHasLeftAlone) {
  unit_.Say("RRT", "06600011000400");
  unit_.Say("RCO", "15000100080020");  // 150 %
  Script script;
  script
      .On<DeviceCfg>([](User& user) {
        user.Type(DeviceCfg::kDelay, L"11");
        user.Type(RatioFields::kSecondaryVoltage, L"100");
        user.Click(IDOK);
      })
      .OnMessage(326, IDYES);
  EXPECT_TRUE(Edit());
  EXPECT_TRUE(Holds(unit_.TakeCommands(), "WRT06600010000400 WMA1 WCO15000110080020 MBS"));
}

}  // namespace
