#include "plugins/testing/dialogs.h"
#include "deviceconfig/dialog_table.h"
#include "deviceconfig/setup_testing.h"
#include "plugins/common/serial_number_dialog.h"
#include "plugins/novrel/device_cfg.h"
#include "plugins/novrel/simulated.h"
#include "tools/texts/string_table.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"

namespace {

using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgNovrel;
using SerialNumber = SerialNumberDialog;

TEST(NovrelDialogs, Walk) {
  const NovrelPlant plant;
  ui::Walk({
      {"Novrel set-up", [&] { ShowOptions(plant.Driver()); }, {QDDlgOptions::kDevice}},
      {"Novrel variables", [&] { SelectVariables(plant.Driver(), 0x12); }},
  });
}

TEST(NovrelSetUp, ChangesTheDistortionAndKeepsTheDemand) {
  const NovrelPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Click(DeviceCfg::kThd + 1);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1100, 6), (std::vector{0, 400, 110, 100, 0, 0x0100}));
  EXPECT_EQ(Written(plant.unit, 1250, 2), (std::vector{16, 10}));
  EXPECT_EQ(plant.Stored(L"CommSystem/Device/ChildDevices/ChildDevice/Distortion"),
            "Distortion=D ");
}

TEST(NovrelSetUp, OfOldFirmwareHasFewerDemandsAndAWindowWithinTheSavePeriod) {
  const NovrelPlant plant(" 5.00 ");
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user, DeviceCfg& dialog) {
          EXPECT_EQ(dialog.Item<CComboBox>(DeviceCfg::kDemandVariable).GetCount(), 3);
          EXPECT_FALSE(dialog.GetDlgItem(DeviceCfg::kWindow)->IsWindowEnabled());
          user.Pick(DeviceCfg::kDemandVariable, 2);
          user.Type(DeviceCfg::kPeriod, L"15");
          user.Click(IDOK);
        })
        .OnMessage(32928)
        .On<DeviceCfg>(Enters({{DeviceCfg::kPeriod, L"14"}}))
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1250, 2), (std::vector{34, 14}));
}

TEST(NovrelSetUp, ChangesTheDistortionThoughTheDemandIsLongerThanTheSavePeriod) {
  NovrelPlant plant(" 5.00 ");  // without a sliding window
  plant.Hold(1251, 15);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>(Clicks(DeviceCfg::kThd + 1, IDOK)).OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1250, 2), (std::vector{16, 15}));
}

TEST(NovrelLimits, RefuseAPowerFactorInTheirOwnWordsAndStoreTheChangedPage) {
  const NovrelPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [](Script& script) {
    const auto nominal = [](const wchar_t* text) {
      return [text](User& user, LimitsDialog& dialog) {
        user.Pick(FormDialog::kTabs, 1);
        user.Type(dialog.FieldOf(L"PF", kNominal), text);
        user.Click(IDOK);
      };
    };
    script.On<LimitsDialog>(nominal(L"0.5"))
        .OnMessage(Message({QDLoadString(133), L"\n\n", QDLoadString(918)}))
        .On<LimitsDialog>(nominal(L"1"));
  });
  EXPECT_EQ(LimitKeys(plant), "PF AP IP CP VA ");
  EXPECT_EQ(Zones(ControlOf(ScreenOf(plant.Driver()), L"PFI1")),
            "0-0.8 0.8-0.9 1.1-1.2 1.2-2 0.9-1.1")
      << "the nominal value alone leaves a usual range";
}

TEST(NovrelVariables, OfferTablesTheDemandThatIsStoredAndNoOutput) {
  const NovrelPlant plant;
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        for (const wchar_t* code : {L"MDI", L"AMN1", L"VAI1"}) EXPECT_EQ(dialog.BoxOf(code), 0);
        for (const wchar_t* code : {L"IE", L"MDMX", L"VMN31"}) user.Click(dialog.BoxOf(code));
        user.Click(IDOK);
      })
      .OnMessage(32239);
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagStandard | kFlagDiscriminable),
            "Meter.VMN31 Meter.MDMX Meter.IE ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "cancelled");
}

class NovrelOnALine : public SetupTest {
 protected:
  enum { kName = 5600, kStation = 5606 };

  // Opens the dialog of a new one.
  bool IsAddedTo(SimulatedLine& line) {
    EXPECT_TRUE(line.OpenTcp());
    Configure(Parent("COM_MBTCP", "Bus",
                     Format("<Address>127.0.0.1</Address><Socket>%d</Socket>", line.Port())));
    device_.Parse("<Device><Id>new</Id><Driver>Novrel</Driver></Device>");
    return EditChildDriver(nullptr, device_.Root(), Named(L"Bus"), Root());
  }

  XmlDocument device_;
};

TEST_F(NovrelOnALine, IsGivenItsStationByItsSerialNumber) {
  SimulatedModbusUnit analyser(5), told(0);
  AnalyserPlant::Identify(analyser, 386'123'123, "F1.04 ", {10095});
  analyser.Misbehave(SimulatedUnit::kException, 11);  // a gateway's word for silence
  ScriptedUnit everybody(0, [&](const Bytes& request) {
    analyser.Misbehave(SimulatedUnit::kHealthy);
    return told.Answer(request);
  });
  SimulatedLine line(kModbusTcp);
  line.Add(analyser);
  line.Add(everybody);

  Script script;
  script.On<QDDlgChildDeviceCfg>(Enters({{kName, L"Meter"}, {kStation, L"5"}}))
      .OnMessage(33804, IDYES);
  for (const wchar_t* wrong : {L"", L"38612312", L"387000000"}) {
    script.On<SerialNumber>(Enters({{SerialNumber::kSerialNumber, wrong}}))
        .OnMessage(L"The serial number is not valid. It has 9 digits and begins like 386123123");
  }
  script.On<SerialNumber>(Enters({{SerialNumber::kSerialNumber, L"386123123"}}));
  EXPECT_TRUE(IsAddedTo(line));
  EXPECT_EQ(Written(told, 3000, 3), (std::vector{0x1703, 0xC573, 0x0501}));
  EXPECT_EQ(device_.Value(L"StNum"), L"5");
}

TEST_F(NovrelOnALine, IsNotMistakenForAnotherAtItsNewStation) {
  SimulatedModbusUnit meter(5), late(6);
  AnalyserPlant::Identify(meter, 343'000'001, "F1.04 ", {});
  AnalyserPlant::Identify(late, 386'000'001, "F1.04 ", {10095});
  late.Misbehave(SimulatedUnit::kException, 11);
  ScriptedUnit everybody(0, [&](const Bytes& request) {
    late.Misbehave(SimulatedUnit::kHealthy);
    return request;
  });
  SimulatedLine line(kModbusTcp);
  line.Add(meter), line.Add(late), line.Add(everybody);

  Script script;
  for (const wchar_t* station : {L"5", L"6"}) {
    script
        .On<QDDlgChildDeviceCfg>([&, station](User& user) {
          EXPECT_EQ(everybody.Requests(), 0) << "the first station is another model's";
          user.Type(kName, L"Meter"), user.Type(kStation, station), user.Click(IDOK);
        })
        .OnMessage(33804, IDYES)
        .On<SerialNumber>(Enters({{SerialNumber::kSerialNumber, L"386123123"}}))
        .OnMessage(365, IDNO);
  }
  script.On<QDDlgChildDeviceCfg>(Clicks(IDCANCEL));
  EXPECT_FALSE(IsAddedTo(line));
}

}  // namespace
