#include "plugins/testing/dialogs.h"

#include "deviceconfig/dialog_table.h"
#include "driversupport/devices/common/korvex_testing.h"
#include "plugins/bosk/device_cfg.h"
#include "plugins/bosk/network_dialog.h"
#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"

namespace {

using ui::Script, ui::User;
using DeviceCfg = TariffAnalyserSetupDialog;

TEST(BoskDialogs, Walk) {
  PluginPlant plant(driver_type::kBosk);
  plant.Start();
  XmlNode& node = *plant.configuration.DeviceNode(L"2");
  const auto options = [&] { ShowOptions(plant.Driver()); };
  ui::Walk({{"Bosk variables", [&] { SelectVariables(plant.Driver(), kFlagScreen); }},
            {"Bosk totals", [&] { SelectVariables(plant.Driver(), 0x42); }},
            {"Bosk grey units", options, {QDDlgOptions::kUnits}},
            {"Bosk grey limits", options, {QDDlgOptions::kLimits}},
            {"Bosk over the network", [&] { CDlgModbusTCPCfgBosk(nullptr, node).DoModal(); }}});
}

TEST(BoskOverTheNetwork, IsToldItsModelWhenItIsAdded) {
  constexpr int kName = 5600, kStation = 5606;
  PluginPlant plant(driver_type::kBosk);
  SetVerifiesChildDevices(false);
  XmlDocument added;
  added.Parse("<ChildDevice><Id>3</Id><Driver>Bosk</Driver></ChildDevice>");
  XmlNode& node = *added.Root();
  Script script;
  script
      .On<QDDlgChildDeviceBoskCfg>([](User& user) {
        user.Type(kName, L"Second");
        user.Type(kStation, L"7");
        user.Click(IDOK);
      })
      .OnMessage(33840)
      .On<CDlgModbusTCPCfgBosk>([](User& user, CDlgModbusTCPCfgBosk& dialog) {
        for (const wchar_t* value : {L"T8k1", L"REDMAX"}) user.Click(dialog.ButtonOf(value));
        user.Click(IDOK);
      });
  XmlNode& converter = *plant.configuration.Node(L"CommSystem/Device");
  const auto edit = [&] {
    return EditChildDriver(nullptr, &node, &converter, plant.configuration.Root());
  };
  EXPECT_TRUE(edit());
  EXPECT_STREQ(node.Value(L"Model"), L"T8k1");
  EXPECT_STREQ(node.Value(L"Card"), L"REDMAX");
  EXPECT_STREQ(node.Value(L"Scale"), L"LOW");

  // A wrong answer is corrected while the station stays, below any converter.
  converter.SetValue(L"Driver", driver_type::kComGenericModbusTcp);
  script.On<QDDlgChildDeviceBoskCfg>([](User& user) { user.Click(IDOK); })
      .OnMessage(33840)
      .On<CDlgModbusTCPCfgBosk>([](User& user, CDlgModbusTCPCfgBosk& dialog) {
        user.Click(dialog.ButtonOf(L"HIGH"));
        user.Click(IDOK);
      });
  EXPECT_TRUE(edit());
  EXPECT_STREQ(node.Value(L"Scale"), L"HIGH");
}

// On a serial line.
class TariffSetUp : public KorvexTest {
 protected:
  void Poll(QDDriverDevice& device, const char* version, const char* card, int counters) {
    SetupLocalize();
    node_.Create(L"Device");
    unit_.Say("VER", version);
    unit_.Say("TAR", card);
    unit_.Say("RPE", "1521");
    unit_.Say("RRT", "00040011000100");
    unit_.Say("RDA",
              "0102000000000"
              "0000000000000");
    unit_.Say("RFE", "000050000000000000");
    for (const std::string kind : {"RWH", "RLH", "RCH"}) {
      unit_.Say(kind + (counters > 1 ? "X3" : "X0"), std::string(9 * counters, '0'));
    }
    Configure(device);
    Pass(device);
  }
  // Gives the commands from the first that writes, without those by which the instrument may have
  // been identified afterwards.
  template <typename Dialog>
  std::string Open(QDDriverDevice& device) {
    WhilePolled(device, line_, [&] {
      return Dialog({nullptr, device, node_.Root()}).DoModal() == IDOK;
    });
    const std::string commands = unit_.TakeCommands();
    const size_t begin = std::min(commands.find("WRT"), commands.size());
    const std::string written = commands.substr(begin);
    return written.substr(0, written.find(" VER"));
  }

  XmlDocument node_;
};

TEST_F(TariffSetUp, OfABoskWritesOnlyWhatTheInstrumentHolds) {
  QDDriverDeviceBosk bosk;
  Poll(bosk, "E231", "02510", 1);
  Script script;
  script.On<DeviceCfg>([](User& user) {
    ui::Inspect(user.Window(), "Bosk set-up");
    user.Pick(DeviceCfg::kWindow, 0);
    user.Click(IDOK);
  });
  script
      .On<DeviceCfg>([](User& user) {
        user.Type(RatioFields::kPrimaryVoltage, L"20000");
        user.Type(RatioFields::kPrimaryCurrent, L"40");
        user.Type(DeviceCfg::CounterId(1, 0), L"7o");
        user.Click(DeviceCfg::kLoad);
        user.Click(IDOK);
      })
      .OnMessage(Words(548, 1).text)  // its full scale is 50 A
      .On<DeviceCfg>([](User& user) {
        user.Type(RatioFields::kPrimaryCurrent, L"500");
        user.Click(IDOK);
      })
      .OnMessage(L"The value must lie between 0 and 999999999")
      .On<DeviceCfg>([](User& user) {
        user.Type(DeviceCfg::CounterId(1, 0), L"70");
        user.Click(IDOK);
      })
      .OnMessage(326, IDYES);
  EXPECT_EQ(Open<QDDeviceCfgBosk>(bosk), "");
  EXPECT_STREQ(node_.Value(L"MDWindow"), L"Slicing");
  EXPECT_EQ(
      Open<QDDeviceCfgBosk>(bosk),
      "WRT02000011000500 WPE1521 WCE000000000000000000000000070 WDA010102000000000000050000 MBS");
}

TEST_F(TariffSetUp, LetsTheOtherCountersRunOn) {
  QDDriverDeviceBosk bosk;
  Poll(bosk, "E231", "02510", 1);
  unit_.Say("RWHX0", "000100000");
  Script script;
  script
      .On<DeviceCfg>([this](User& user) {
        unit_.Say("RWHX0", "000100500");
        user.Type(DeviceCfg::CounterId(1, 0), L"70");
        user.Click(DeviceCfg::kLoad);
        user.Click(IDOK);
      })
      .OnMessage(326, IDYES);
  EXPECT_EQ(Open<QDDeviceCfgBosk>(bosk),
            "WRT00040011000100 WPE1521 WCE000100500000000000000000070 "
            "WDA010102000000000000050000 MBS");
}

TEST_F(TariffSetUp, KeepsAnAlarmThatItsListLacks) {
  QDDriverDeviceBosk bosk;
  Poll(bosk, "E231", "02420", 1);
  unit_.Say("RCA",
            "420000002500000001000005x"
            "010000002400000002000003x");
  Script script;
  script
      .On<DeviceCfg>([](User& user) {
        const int maximum = DeviceCfg::AlarmId(1, AlarmFields::kMaximum);
        EXPECT_STREQ(user.Window().GetDlgItemText(maximum), L"240");
        user.Type(maximum, L"253");
        user.Click(IDOK);
      })
      .OnMessage(326, IDYES);
  EXPECT_EQ(
      Open<QDDeviceCfgBosk>(bosk),
      "WRT00040011000100 WPE1521 WCA01420000002500000001000005 WCA02010000002530000002000003 MBS");
}

TEST_F(TariffSetUp, KeepsAThresholdBeyondItsRangeThatTheInstrumentHolds) {
  QDDriverDeviceBosk bosk;
  Poll(bosk, "E231", "02420", 1);
  unit_.Say("RCA",
            "420000002500000001000005x"
            "010000215000000000200003x");
  Script script;
  script
      .On<DeviceCfg>([](User& user) {
        user.Type(DeviceCfg::AlarmId(1, AlarmFields::kDelay), L"5");
        user.Click(IDOK);
      })
      .OnMessage(326, IDYES);
  EXPECT_EQ(
      Open<QDDeviceCfgBosk>(bosk),
      "WRT00040011000100 WPE1521 WCA01420000002500000001000005 WCA02010000215000000000200005 MBS");
}

TEST_F(TariffSetUp, KeepsTheThresholdsOfAnAlarmThatIsOff) {
  QDDriverDeviceBosk bosk;
  Poll(bosk, "E231", "02420", 1);
  unit_.Say("RCA",
            "000000050000000010000005x"
            "010000002400000002000003x");
  unit_.Say("RCC", std::string(22, '0'));
  Script script;
  script
      .On<DeviceCfg>([](User& user) {
        user.Type(DeviceCfg::AlarmId(1, AlarmFields::kDelay), L"4");
        user.Click(IDOK);
      })
      .OnMessage(326, IDYES)
      .On<DeviceCfg>([](User& user) {
        user.Pick(DeviceCfg::AlarmId(0, AlarmFields::kVariable), 2);
        user.Click(IDOK);
      })
      .OnMessage(326, IDYES);
  EXPECT_EQ(
      Open<QDDeviceCfgBosk>(bosk),
      "WRT00040011000100 WPE1521 WCA01000000050000000010000005 WCA02010000002400000002000004 MBS");
  EXPECT_EQ(
      Open<QDDeviceCfgBosk>(bosk),
      "WRT00040011000100 WPE1521 WCA01020000050000000010000005 WCA02010000002400000002000003 MBS");
}

TEST_F(TariffSetUp, JudgesNothingThatTheUserHasLeftAlone) {
  QDDriverDeviceBosk bosk;
  Poll(bosk, "E231", "02510", 1);
  unit_.Say("RPE", "9900");            // a demand that is off
  unit_.Say("RRT", "95000010000040");  // beyond the dialog's range; the output goes up to 50 A
  Script script;
  script
      .On<DeviceCfg>([](User& user) {
        user.Pick(OutputFields::Id(0, OutputFields::kType), 0);
        user.Click(IDOK);
      })
      .OnMessage(326, IDYES)
      .On<DeviceCfg>([](User& user) {
        user.Type(RatioFields::kPrimaryCurrent, L"45");
        user.Click(IDOK);
      })
      .OnMessage(326, IDYES);
  EXPECT_EQ(Open<QDDeviceCfgBosk>(bosk),
            "WRT95000010000040 WPE9900 WDA010002000000000000050000 MBS");
  EXPECT_EQ(Open<QDDeviceCfgBosk>(bosk),
            "WRT95000010000045 WPE9900 WDA010102000000000000050000 MBS");
}

TEST_F(TariffSetUp, OfADunmarHasTwoOutputsInThousandthsOfAVolt) {
  QDDriverDeviceDunmar dunmar;
  Poll(dunmar, "Bi31", "000C0", 6);
  Script script;
  script
      .On<DeviceCfg>([](User& user) {
        ui::Inspect(user.Window(), "Dunmar set-up");
        user.Pick(OutputFields::Id(1, OutputFields::kVariable), 1);
        user.Type(OutputFields::Id(1, OutputFields::kFullScale), L"230.5");
        user.Click(IDOK);
      })
      .OnMessage(326, IDYES);
  EXPECT_EQ(
      Open<QDDeviceCfgDunmar>(dunmar),
      "WRT00040011000100 WPE1521 WDA010102000000000000050000 WDA020001000000000000230500 MBS");
}

}  // namespace
