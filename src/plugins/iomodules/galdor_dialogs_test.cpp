#include "plugins/iomodules/galdor_dialogs.h"

#include "deviceconfig/dialog_table.h"
#include "deviceconfig/setup_testing.h"
#include "plugins/iomodules/inputs_dialog.h"
#include "plugins/iomodules/simulated.h"
#include "plugins/testing/dialogs.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "user/internal_requests.h"
#include "user/security_manager.h"
#include "user/ui/login_dialog.h"
#include "user/user_context.h"
#include "user/user_rights.h"
#include "usrsupport/output_dialog.h"
#include "web/server_testing.h"

namespace {

using ui::Script, ui::User;
using InOut = CDlgInputsGaldor;
using DeviceCfg = QDDeviceCfgGaldor;
using NewModule = QDDlgNewModifyGaldor;

// A Galdor behind the program's web server. As while a dialog is open, the window thread has no
// time for changes of the configuration.
struct ServedGaldor : GaldorPlant {
  explicit ServedGaldor(const std::string& more = "", bool both_ways = false)
      : GaldorPlant(more, 16, both_ways) {
    setup.SetHttpServerPort(web.server.server.Port());
    QDMainCfg::SetWindowThread([](const std::function<void()>&) {});
    UseLoginDialog();
  }
  ~ServedGaldor() {
    SetLoginWindow(nullptr);
    QDMainCfg::SetWindowThread(nullptr);
    UserLoginOut();
    CancelClientManager(nullptr);
    security.SetEnabled(false);
  }

  void Edit(const std::function<void(Script&)>& steps) const {
    PressOption(Driver(), QDDlgOptions::kInOut, steps);
  }

  QDSecurityManager& security = QDSecurityManager::Get();
  const ServedWeb web;
};

TEST(GaldorDialogs, Walk) {
  const ServedGaldor plant("", true);
  const auto options = [&] { ShowOptions(plant.Driver()); };
  XmlDocument copy = plant.configuration;
  XmlNode* line = copy.Node(L"CommSystem/Device");
  ui::Walk({
      {"Galdor options", options},
      {"Galdor set-up", options, {QDDlgOptions::kDevice}},
      {"Galdor channels", options, {QDDlgOptions::kInOut}},
      {"Galdor variables", [&] { SelectVariables(plant.Driver(), kFlagScreen); }},
      {"Galdor outputs", [&] { SelectVariables(plant.Driver(), kFlagForcible); }},
      {"Galdor new",
       [&] {
         EditChildDriver(nullptr, line->Node(L"ChildDevices/ChildDevice"), line, copy.Root());
       }},
  });
}

TEST(GaldorChannels, AreWrittenThroughTheServerWithThoseThatAreNotShown) {
  ServedGaldor plant(
      "<Inputs><Input><Num>3</Num><Description>Old</Description></Input></Inputs>"
      "<Outputs><Output><Num>1</Num></Output></Outputs>"
      "<Counters><Counter><Num>6</Num><Description>Out</Description></Counter></Counters>");
  const GUID screens = plant.Driver().DriverGUID();
  const int port = plant.setup.HttpServerPort();
  plant.Edit([&](Script& script) {
    script
        .On<InOut>([&](User& user, InOut& dialog) {
          EXPECT_EQ(dialog.ShowChannel(L"Counter", 5), 0);
          user.Type(dialog.ShowChannel(L"Input", 3), L"");
          user.Type(dialog.ShowChannel(L"Counter", 4), L"Ramp");
          user.Type(dialog.ShowChannel(L"Output", 2), L"Barrier");
          user.Pick(dialog.ShowChannel(L"Output", 2) + 1, L"Normally closed");
          plant.setup.SetHttpServerPort(1);  // where nobody listens
          user.Click(IDOK);
        })
        .OnMessage(329)
        .On<InOut>([&](User& user) {
          plant.setup.SetHttpServerPort(port);
          user.Click(IDOK);
        });
  });
  EXPECT_FALSE(plant.Driver().DriverGUID() == screens);
  EXPECT_TRUE(Shows(ScreenOf(plant.Driver()), "label(Barrier)"));
  plant.Restart();
  EXPECT_EQ(Channels(plant, L"Inputs"), "");
  EXPECT_EQ(Channels(plant, L"Outputs"),
            "Num=1 State=NORMALLY_OPEN Num=2 Description=Barrier State=NORMALLY_CLOSE "
            "Num=3 State=NORMALLY_OPEN Num=4 State=NORMALLY_OPEN ");
  EXPECT_EQ(Channels(plant, L"Counters"), "Num=4 Description=Ramp Num=6 Description=Out ");

  plant.Edit([](Script& script) { script.On<InOut>(Clicks(IDOK)); });
  EXPECT_FALSE(plant.configuration.Dirty());
}

TEST(GaldorChannels, NeedTheRightToSetTheDeviceUp) {
  ServedGaldor plant;
  plant.root.Write(L"C:\\Cfg\\Security.xcfg",
                   "<main><Security><Profiles><Profile><Name>P</Name><Resources><R>"
                   "<Type>DeviceConfig</Type><Id>2</Id></R></Resources></Profile></Profiles><Users>"
                   "<User><Name>ana</Name><Password>pw</Password><Profiles><P><Name>P</Name></P>"
                   "</Profiles></User></Users></Security></main>");
  plant.security.SetEnabled(true);
  plant.Edit([](Script& script) { script.On<QDDlgAuthentified>(Clicks(IDCANCEL)).OnMessage(330); });
  EXPECT_EQ(Channels(plant, L"Outputs"), "");

  plant.Edit([](Script& script) {
    script.On<QDDlgAuthentified>(Enters({{5617, L"ana"}, {5618, L"pw"}})).On<InOut>(Clicks(IDOK));
  });
  EXPECT_EQ(Channels(plant, L"Outputs/Output?Num=4?"), "Num=4 State=NORMALLY_OPEN ");
}

TEST(GaldorSetUp, OffersWhatTheFirmwareCanChoose) {
  for (const int firmware : {14, 15, 16}) {
    const GaldorPlant plant("", firmware);
    PressOption(plant.Driver(), QDDlgOptions::kDevice, [firmware](Script& script) {
      script.On<DeviceCfg>([firmware](User& user, DeviceCfg& dialog) {
        EXPECT_STREQ(user.Text(DeviceSetupDialog::kStation), L"01");
        EXPECT_EQ(dialog.GetDlgItem(DeviceCfg::kBothWays) != nullptr, firmware >= 15);
        EXPECT_EQ(dialog.GetDlgItem(DeviceCfg::kDirection) != nullptr, firmware >= 16);
        user.Click(IDOK);
      });
    });
  }
}

TEST(GaldorSetUp, LeavesAloneWhatIsGrey) {
  GaldorPlant plant("", 16, true);
  plant.bus.Module(1)->direction = false;
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>([](User& user, DeviceCfg& dialog) {
      EXPECT_FALSE(dialog.GetDlgItem(DeviceCfg::kBothWays)->IsWindowEnabled());
      user.Click(IDOK);
    });
  });
  EXPECT_TRUE(plant.bus.Module(1)->both_ways);
}

TEST(GaldorSetUp, StopsCountingBothWaysWithoutTheDirection) {
  GaldorPlant plant("", 16, true);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user, DeviceCfg& dialog) {
          EXPECT_TRUE(dialog.IsDlgButtonChecked(DeviceCfg::kBothWays));
          user.Click(DeviceCfg::kDirection);
          EXPECT_FALSE(dialog.GetDlgItem(DeviceCfg::kBothWays)->IsWindowEnabled());
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_FALSE(plant.bus.Module(1)->direction);
  EXPECT_FALSE(plant.bus.Module(1)->both_ways);
}

TEST(GaldorVariables, IncludeTheCountersThatExist) {
  const GaldorPlant plant;
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_EQ(dialog.BoxOf(L"CDP5"), 0);
        for (const wchar_t* code : {L"CDP4", L"DO1", L"DI8"}) user.Click(dialog.BoxOf(code));
        user.Click(IDOK);
      })
      .On<OutputDialog>(Clicks(IDOK))
      .OnMessage(32239);
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent), "Meter.DI8 Meter.DO1 Meter.CDP4 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "Meter.DO1 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport), "cancelled");
}

// The module "Gate" is stored as number 5, and has been set to 1A since.
class GaldorNumber : public SetupTest {
 protected:
  GaldorNumber() { bus_.Add(SimulatedParkingBus::kModule, 0x1A); }

  void Connect(const char* type, int timeout) {
    Configure(Parent(type, "Bus",
                     Format("<Address>127.0.0.1</Address><Socket>%d</Socket><TimeOut>%d</TimeOut>",
                            line_.Port(), timeout),
                     Child("Galdor", "Gate", 5) + Child("Galdor", "Ramp", 16)));
  }
  bool Edit() { return EditChildDriver(nullptr, Named(L"Gate"), Named(L"Bus"), Root()); }
  static auto Type(const wchar_t* number) { return Enters({{NewModule::kStation, number}}); }

  SimulatedParkingBus bus_;
  SimulatedParkingController controller_{bus_};
  SimulatedLine line_{kUnframed};
};

TEST_F(GaldorNumber, IsSearchedAsItIsTyped) {
  line_.Add(bus_);
  ASSERT_TRUE(line_.OpenTcp());
  Connect("COM_GTCP", 20000);
  Script script;
  script.On<NewModule>(Type(L"0"))
      .OnMessage(QDFormat(QDLoadString(33969), L"01", L"FF"))
      .On<NewModule>(Type(L"10"))
      .OnMessage(362)
      .On<NewModule>(Type(L"1ga"));
  EXPECT_TRUE(Edit());
  EXPECT_TRUE(bus_.TakeRequests().starts_with("26:"));
  EXPECT_STREQ(Named(L"Gate")->Value(L"StNum"), L"26");

  script.On<NewModule>(Enters({{NewModule::kDescription, L"North"}}));
  EXPECT_TRUE(Edit());
  EXPECT_EQ(bus_.TakeRequests(), "");
}

TEST_F(GaldorNumber, IsSearchedThroughAController) {
  line_.Add(controller_);
  ASSERT_TRUE(line_.OpenUdp());
  Connect("COM_PARKING", 20000);
  Script script;
  script.On<NewModule>(Type(L"1A"));
  EXPECT_TRUE(Edit());
  EXPECT_STREQ(Named(L"Gate")->Value(L"StNum"), L"26");
}

TEST_F(GaldorNumber, ThatNobodyAnswersIsKeptOnlyIfTheUserSaysSo) {
  line_.Add(bus_);
  ASSERT_TRUE(line_.OpenTcp());
  Connect("COM_GTCP", 20);
  Script script;
  script.On<NewModule>(Type(L"7")).OnMessage(581, IDNO).On<NewModule>(Clicks(IDCANCEL));
  EXPECT_FALSE(Edit());
  EXPECT_STREQ(Named(L"Gate")->Value(L"StNum"), L"5");
}

}  // namespace
