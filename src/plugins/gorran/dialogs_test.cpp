#include "plugins/testing/dialogs.h"

#include "core/ui/password_dialog.h"
#include "plugins/gorran/device_cfg.h"
#include "plugins/gorran/simulated.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/output_dialog.h"

namespace {

using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgGorran;

TEST(GorranDialogs, Walk) {
  const GorranPlant plant;
  ui::Walk({
      {"Gorran set-up", [&] { ShowOptions(plant.Driver()); }, {QDDlgOptions::kDevice}},
      {"Gorran variables", [&] { SelectVariables(plant.Driver(), 0x12); }},
      {"Gorran outputs", [&] { SelectVariables(plant.Driver(), kFlagForcible); }},
  });
}

TEST(GorranSetUp, AsksForItsPasswordAndChangesTheDistortion) {
  const GorranPlant plant(1234);
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<CPasswordDlg>([](User& user) {
          user.Type(5068, L"1234");
          user.Click(IDOK);
        })
        .On<DeviceCfg>([](User& user) {
          user.Click(DeviceCfg::kThd + 1);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1100, 6), (std::vector{0, 400, 110, 100, 0, 256}));
  EXPECT_EQ(plant.Stored(L"CommSystem/Device/ChildDevices/ChildDevice/Distortion"),
            "Distortion=D ");
}

TEST(GorranSetUp, RefusesAWindowBeyondTheSavePeriodAndWritesNothingUnchanged) {
  const GorranPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    const auto period = [](const wchar_t* minutes) {
      return [minutes](User& user) {
        user.Type(DeviceCfg::kPeriod, minutes);
        user.Click(IDOK);
      };
    };
    script.On<DeviceCfg>(period(L"15")).OnMessage(32928).On<DeviceCfg>(period(L"10"));
  });
  EXPECT_EQ(Written(plant.unit, 1250, 2), (std::vector{0, 0}));
}

TEST(GorranSetUp, TakesNoPeriodFromTheGreyField) {
  const GorranPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Type(DeviceCfg::kPeriod, L"99");
          user.Pick(DeviceCfg::kDemandVariable, 0);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(Written(plant.unit, 1250, 2), (std::vector{0, 10}));
}

TEST(GorranLimits, HaveNoLineVoltage) {
  const GorranPlant plant;
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [](Script& script) {
    script.On<LimitsDialog>([](User& user, LimitsDialog& dialog) {
      user.Type(dialog.FieldOf(L"VPN", kNominal), L"230");
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(LimitKeys(plant), "VPN HZ A DA DV MD ");
}

TEST(GorranVariables, OfferThePresentDemandAndTheOutputOnlyLive) {
  const GorranPlant plant;
  const auto tick = [](User& user, SelectionDialog& dialog) {
    for (const wchar_t* code : {L"DO1", L"MDI1", L"MDMX1", L"HZMN"}) {
      if (dialog.BoxOf(code)) user.Click(dialog.BoxOf(code));
    }
    user.Click(IDOK);
  };
  Script script;
  script.On<SelectionDialog>(tick).On<SelectionDialog>(tick).On<OutputDialog>(
      [](User& user) { user.Click(IDOK); });
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent),
            "Meter.HZMN Meter.MDI1 Meter.MDMX1 Meter.DO1 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagStandard), "Meter.HZMN Meter.MDMX1 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "Meter.DO1 ");
}

}  // namespace
