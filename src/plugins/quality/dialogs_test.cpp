#include "plugins/testing/dialogs.h"
#include "platform/ui/testing/steps.h"

#include "core/ui/password_dialog.h"
#include "platform/ui/item_controls.h"
#include "plugins/quality/device_cfg.h"
#include "plugins/quality/select_variables.h"
#include "plugins/quality/simulated.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

using ui::Script, ui::User;
using DeviceCfg = QDDeviceCfgQuality;
using State = QualityPlant::State;
const auto &kReading = AnalyserPasswordFields::kReading,
           &kWriting = AnalyserPasswordFields::kWriting;

auto Answering(const wchar_t* password) { return Enters({{5068, password}}); }

QDWString Complaint(int name, const Words& reason) {
  return Message({QDLoadString(name), L"\n\n", reason.text});
}

// A Jandoral that has not been identified, and so has all variables; with every page.
void SelectWithAllPages(uint32_t mask, QDDriverServices::Selection& selection) {
  WithDriverOf(driver_type::kJandoral, [&](QDDriver& driver) {
    driver.SetName(L"Q");
    CDlgSelectVarQuality({nullptr, driver, selection, mask, 0}, quality::kJandorModel, {true, true})
        .DoModal();
  });
}

TEST(KestromDialogs, Walk) {
  const QualityPlant plant(kKestrom);
  const auto options = [&] { ShowOptions(plant.Driver()); };
  ui::Walk({
      {"Kestrom set-up", options, {QDDlgOptions::kDevice}},
      {"Kestrom variables", [&] { SelectVariables(plant.Driver(), 0x8076); }},
  });
}

TEST(JandorDialogs, Walk) {
  const QualityPlant plant(kJandorin);
  const auto options = [&] { ShowOptions(plant.Driver()); };
  ui::Walk({
      {"Jandorin set-up", options, {QDDlgOptions::kDevice}},
      {"Jandorin variables", [&] { SelectVariables(plant.Driver(), kFlagScreen); }},
  });
}

TEST(JandorVariables, Walk) {
  const PluginPlant plant(driver_type::kTamrik);
  QDDriverServices::Selection selection;
  ui::Walk({{"Jandoral variables", [&] { SelectWithAllPages(0xDD0, selection); }}});
}

TEST(QualityUnits, ShowEnergiesInMegawattHours) {
  for (const auto model : {kJandoral, kKestrom}) {
    const QualityPlant plant(model);
    PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
      script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
        user.Click(dialog.UnitButton(L"AE", 0));
        user.Click(dialog.DecimalsButton(L"AE", 2));
        user.Click(dialog.DecimalsButton(L"HZ", 1));
        user.Click(IDOK);
      });
    });
    EXPECT_EQ(plant.Stored(L"UnitSetups/UnitSetup"),
              "DriverId=2 Name=HZ Decimals=1 Name=AE Decimals=2 Factor=6 ");
    for (const wchar_t* form : {L"TEXT", L"ANALOG"}) {
      const XmlDocument screen = ScreenOf(plant.Driver(), form);
      EXPECT_STREQ(ControlOf(screen, L"NAE")->Value(L"variable/factor"), L"-3");
      EXPECT_STREQ(ControlOf(screen, L"NAE")->Value(L"variable/decimals"), L"2");
      EXPECT_TRUE(Holds(Outline(*screen.Root()), "MWh"));
    }
  }
}

TEST(QualityLimits, StoreTheChangedPageAndColourTheScreen) {
  QualityPlant plant(kKestrom);
  const auto type = [](const wchar_t* key, LimitField field, const wchar_t* text) {
    return [=](User& user, LimitsDialog& dialog) {
      dialog.ShowPageOf(dialog.FieldOf(key, field));
      Enters({{dialog.FieldOf(key, field), text}})(user);
    };
  };
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [&](Script& script) {
    script.On<LimitsDialog>(type(L"NPF", kNominal, L"0.5"))
        .OnMessage((QDLoadString(133) += L" (-)\n\n") += QDLoadString(918))
        .On<LimitsDialog>([&](User& user, LimitsDialog& dialog) {
          user.Type(dialog.FieldOf(L"NPF", kNominal), L"0");
          type(L"NAP", kNominal, L"100")(user, dialog);
        });
  });
  EXPECT_EQ(LimitKeys(plant), "PF NPF AP IP CP VA NAP NIP NCP NVA ");
  PressOption(plant.Driver(), QDDlgOptions::kLimits,
              [&](Script& script) { script.On<LimitsDialog>(type(L"VN", kMinD, L"100")); });
  EXPECT_EQ(LimitKeys(plant), "PF NPF AP IP CP VA NAP NIP NCP NVA VPN VN HZ A DA DV ");

  plant.Restart();
  for (const wchar_t* form : {L"TEXT", L"ANALOG"}) {
    const XmlDocument screen = ScreenOf(plant.Driver(), form);
    EXPECT_TRUE(Holds(Zones(ControlOf(screen, L"NAPI2")), "75.75-101"));
    EXPECT_FALSE(Holds(Zones(ControlOf(screen, L"API2")), "101"));
  }
}

TEST(QualityVariables, ListsOfEventsNeedNoDialog) {
  const QualityPlant plant(kKestrom);
  EXPECT_EQ(SelectVariables(plant.Driver(), 0x11000, 0, {L"Meter.VI1"}), "Meter.TEVE ");
  EXPECT_EQ(SelectVariables(plant.Driver(), 0x10000, 0, {L"Meter.TEVE"}), "Meter.HXEVQ ");
  EXPECT_EQ(SelectVariables(plant.Driver(), 0x10000, 0, {L"A.B", L"Meter.HXEVQ"}), "");
  Script script;
  script.OnMessage(32239);
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagWaveform), "cancelled");
}

TEST(QualityVariables, AreThoseOfTheKindAskedFor) {
  const struct {
    SimulatedAnalyser::Model model;
    uint32_t mask;
    int tabs;
    std::vector<const wchar_t*> offered, not_offered;
  } cases[] = {
      {kKestrom, 0x74, 4, {L"FDV13", L"NVAI", L"ALEVEO3", L"ARM50A3", L"KAA"}, {L"VI12", L"PST1"}},
      {kKestrom, 0x8000, 1, {L"FOXV1", L"FOXA3"}, {L"ARMV1"}},
      {kJandoral, 0x20, 5, {L"ANI", L"NIE", L"PLT2", L"ARM2MXCV1"}, {L"FDV12", L"HEVQ1", L"KDA"}},
      {kJandoral, 0x500, 1, {L"FOA2", L"DEVQ3"}, {L"ARMMXPV1", L"VEVQ1"}},
      {kJandorin, 0x40, 5, {L"VPNOMI3", L"STCIV1", L"KDV"}, {L"AI1", L"AE", L"ARM1A1"}},
  };
  std::optional<QualityPlant> plant;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.mask);
    if (!plant || plant->model != c.model) plant.emplace(c.model);
    Script script;
    script.On<SelectionDialog>([&c](User& user, SelectionDialog& dialog) {
      EXPECT_EQ(dialog.Item<CTabCtrl>(FormDialog::kTabs).GetItemCount(), c.tabs);
      for (const wchar_t* code : c.offered) EXPECT_NE(dialog.BoxOf(code), 0) << WideToUtf8(code);
      for (const wchar_t* code : c.not_offered)
        EXPECT_EQ(dialog.BoxOf(code), 0) << WideToUtf8(code);
      user.Click(IDCANCEL);
    });
    EXPECT_EQ(SelectVariables(plant->Driver(), c.mask), "cancelled");
  }
}

TEST(JandorVariables, StandInTheMiddleWhenTheirLineHasNoOtherGroup) {
  const PluginPlant plant(driver_type::kTamrik);
  Script script;
  script.On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
    const auto left = [&](const wchar_t* code) {
      return dialog.GetDlgItem(dialog.ButtonOf({code}))->GetWindowRect().left;
    };
    EXPECT_GT(left(L"AE"), left(L"HZI"));
    user.Click(IDCANCEL);
  });
  QDDriverServices::Selection selection;
  SelectWithAllPages(kFlagReport, selection);
}

TEST(JandorVariables, ComeBackInTheOrderOfTheirFamilies) {
  const PluginPlant plant(driver_type::kTamrik);
  enum { kMultiFlicker = 5, kDayMaxima, kStatistics, kDigital, kSpecial };
  Script script;
  script.On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
    const auto tick = [&](int page, int sub_page, const wchar_t* code) {
      user.Pick(FormDialog::kTabs, page);
      if (dialog.SubTabsOf(page)) user.Pick(dialog.SubTabsOf(page), sub_page);
      user.Click(dialog.BoxOf(code));
    };
    user.Click(dialog.ButtonOf({L"VAI", L"NVAI"}));
    tick(kDigital, 0, L"DI20");
    tick(kSpecial, 0, L"ARMMXCV2");
    tick(kStatistics, 3, L"CVPLT2EVQ");
    tick(kStatistics, 2, L"DVSUPV");
    tick(kStatistics, 1, L"HZINFT");
    tick(kStatistics, 0, L"V3MAXV");
    tick(kDayMaxima, 1, L"ARM2MXCV1");
    tick(kDayMaxima, 0, L"ARM50MXPV3");
    EXPECT_FALSE(dialog.GetDlgItem(dialog.BoxOf(L"ARM2MXCV1"))->IsWindowVisible());
    tick(kMultiFlicker, 0, L"PST2DI7");
    user.Click(IDOK);
  });
  QDDriverServices::Selection selection{L"Q.VAI"};
  SelectWithAllPages(0xD0, selection);
  std::string names;
  for (const QDWString& name : selection) names += WideToUtf8(name.View()) + " ";
  EXPECT_EQ(names,
            "Q.NVAI Q.PST2DI7 Q.ARM50MXPV3 Q.ARM2MXCV1 Q.V3MAXV Q.HZINFT Q.DVSUPV Q.CVPLT2EVQ "
            "Q.ARMMXCV2 Q.DI20 ");
}

TEST(QualitySetUp, SendsTheFileBackWithNothingChangedButWhatWasTyped) {
  // A period that whole minutes cannot show, a text that is no UTF-8, and an overvoltage of 160 %.
  QualityPlant plant(kJandoral, [](State& state) {
    state.SetSetup(68, 2, 1600);
    state.SetSetup(142, 2, 90);
    state.SetSetup(80, 1, 0xD1);
  });
  State expected = plant.Now();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>([](User& user) {
      EXPECT_STREQ(user.Text(DeviceCfg::kSerialNumber), L"PQ12345678");
      EXPECT_STREQ(user.Text(DeviceCfg::kCommentary), L"Main busbar");
      EXPECT_EQ(user.Window().GetDlgItem(DeviceCfg::kNominalPower), nullptr);
      Enters({{DeviceCfg::kNominalVoltage, L"230.00"}})(user);
    });
  });
  EXPECT_EQ(plant.Now().Count("RZC"), 0);

  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>(Enters({{DeviceCfg::kPrimaryVoltage, L"132000"}}))
        .OnMessage(326, IDYES)
        .OnMessage(33083, IDNO)
        .On<DeviceCfg>(Enters({}))
        .OnMessage(326, IDYES)
        .OnMessage(33083, IDYES);
  });
  const char old_seal = expected.setup[67];
  expected.SetSetup(32, 4, 132'000);
  const State now = plant.Now();
  EXPECT_EQ(now.setup, expected.setup);
  EXPECT_NE(now.setup[67], old_seal);
  EXPECT_EQ(now.Count("AST"), 1);
  EXPECT_EQ(now.Count("WPS"), 0);

  // With its separator the number is longer than what can be typed.
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>([](User& user) {
      EXPECT_STREQ(user.Text(DeviceCfg::kPrimaryVoltage), L"132,000");
      user.Click(IDCANCEL);
    });
  });
}

TEST(QualitySetUp, LeavesAWordOfTheConnectionThatMeansStarAsItIs) {
  constexpr int kConnectionWord = 64;
  QualityPlant plant(kKestrom, [](State& state) { state.SetSetup(kConnectionWord, 2, 2); });
  State expected = plant.Now();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user, DeviceCfg& dialog) {
          EXPECT_EQ(dialog.GetCheckedRadio(DeviceCfg::kTriangle), 1);
          Enters({{DeviceCfg::kPrimaryVoltage, L"132000"}})(user);
        })
        .OnMessage(326, IDYES)
        .OnMessage(33083, IDYES);
  });
  expected.SetSetup(32, 4, 132'000);
  EXPECT_EQ(plant.Now().setup, expected.setup);
}

TEST(QualitySetUp, PutsEachFieldInItsPlace) {
  QualityPlant plant(kKestrom);
  const int wind_farm = static_cast<int>(plant.Now().setup.size()) - 14;
  const struct {
    int id;
    const wchar_t* typed;
    int at, bytes, stored;
  } cases[] = {
      {DeviceCfg::kPeriod, L"15", 142, 2, 900},
      {DeviceCfg::kSecondaryVoltage, L"57.7", 36, 4, 577},
      {DeviceCfg::kPrimaryCurrent, L"1,250", 40, 4, 1250},
      {DeviceCfg::kSecondaryCurrent, L"1", 44, 4, 1},
      {DeviceCfg::kNominalVoltage, L"64.10", 56, 4, 6410},
      {DeviceCfg::kNominalFrequency, L"60", 60, 2, 600},
      {DeviceCfg::kOverVoltage, L"120.5", 68, 2, 1205},
      {DeviceCfg::kSag, L"97", 70, 2, 970},
      {DeviceCfg::kInterruption, L"1", 72, 2, 10},
      {DeviceCfg::kOverVoltageHysteresis, L"0", 74, 2, 0},
      {DeviceCfg::kSagHysteresis, L"1.1", 76, 2, 11},
      {DeviceCfg::kInterruptionHysteresis, L"5", 78, 2, 50},
      {DeviceCfg::kLowestFrequency, L"49.50", wind_farm, 2, 4950},
      {DeviceCfg::kHighestFrequency, L"49.51", wind_farm + 2, 2, 4951},
      {DeviceCfg::kNominalPower, L"2000000000", wind_farm + 4, 4, 2'000'000'000},
      {DeviceCfg::kNominalCurrent, L"7", wind_farm + 8, 4, 7},
  };
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script
        .On<DeviceCfg>([&](User& user) {
          for (const auto& c : cases) user.Type(c.id, c.typed);
          user.Click(DeviceCfg::kThreePhase + 1);
          user.Click(DeviceCfg::kTriangle);
          Enters({{DeviceCfg::kMeasurePoint, L"Ca\u00f1ada"}, {DeviceCfg::kCommentary, L"x"}})(
              user);
        })
        .OnMessage(L"1,250 is 1250.", IDYES)
        .OnMessage(326, IDYES)
        .OnMessage(33083, IDYES);
  });
  const State now = plant.Now();
  for (const auto& c : cases) EXPECT_EQ(now.SetupField(c.at, c.bytes), c.stored) << c.id;
  EXPECT_EQ(now.SetupField(62, 2), 1);
  EXPECT_EQ(now.SetupField(64, 2), 0);
  EXPECT_EQ(now.setup.substr(80, 24), "Ca\u00f1ada x               ");
  EXPECT_NE(ControlOf(ScreenOf(plant.Driver()), L"VI12"), nullptr);
}

TEST(QualitySetUp, RefusesWhatTheAnalyserCannotTake) {
  QualityPlant plant(kKestrom, [](State& state) {
    state.options.replace(4, 2, "30");  // built for 690 V
    state.SetSetup(56, 4, 69'000);
  });
  const auto range = [](int least, int most) {
    return Words(QDFormat(QDLoadString(32926).Text(), least, most));
  };
  const auto password = [](const auto& use, const wchar_t* text) {
    return TypedFields{{use.Password(), text}, {use.Confirmation(), text}};
  };
  const struct {
    TypedFields bad, good;
    QDWString message;
  } cases[] = {
      {{{kReading.Password(), L"abcd"}}, {}, Complaint(33059, 584)},
      {password(kReading, L"abc"), {}, Complaint(33059, {33064, 4})},
      {password(kReading, L"3817"), {}, Complaint(33059, 33065)},
      {password(kReading, L"8573"), {}, Complaint(33059, 33065)},
      {password(kReading, L"a-cd"), password(kReading, L"Ab12"), Complaint(33059, 33065)},
      {password(kWriting, L"ni\u00f1o"), password(kWriting, L"nino"), Complaint(33060, 33065)},
      {{{DeviceCfg::kPeriod, L""}}, {{DeviceCfg::kPeriod, L"120"}}, Complaint(174, 32254)},
      {{{DeviceCfg::kSecondaryVoltage, L"1.25"}}, {}, Complaint(33038, {551, 1})},
      {{{DeviceCfg::kSecondaryVoltage, L"0.5"}},
       {{DeviceCfg::kSecondaryVoltage, L"999.9"}},
       Complaint(33038, range(1, 999))},
      {{{DeviceCfg::kNominalVoltage, L"500"}},
       {{DeviceCfg::kNominalVoltage, L"759"}},
       Complaint(33043, range(621, 759))},
      {{{DeviceCfg::kLowestFrequency, L"51.51"}},
       {{DeviceCfg::kLowestFrequency, L"51.5"}},
       Complaint(34498, 34500)},
      {{{DeviceCfg::kMeasurePoint, L"1234567\u00f1"}},
       {{DeviceCfg::kMeasurePoint, L"123456\u00f1"}},
       Complaint(33052, {62850, 8})},
  };
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    TypedFields mended;
    for (const auto& c : cases) {
      mended.insert(mended.end(), c.bad.begin(), c.bad.end());
      script
          .On<DeviceCfg>([mended, first = &c == cases](User& user) {
            if (first) user.Click(kReading.enabled_box), user.Click(kWriting.enabled_box);
            Enters(mended)(user);
          })
          .OnMessage(c.message);
      mended = c.good;
    }
    script.On<DeviceCfg>(Enters(mended)).OnMessage(326, IDNO).On<DeviceCfg>(PressCancel);
  });
  EXPECT_EQ(plant.Now().Count("RZC") + plant.Now().Count("WPS"), 0);
}

TEST(QualitySetUp, AsksForBothPasswordsAndChangesThemAlone) {
  QualityPlant plant(kJandorin, [](State& state) {
    state.read_password = "Read";
    state.write_password = "W123";
  });
  PressOption(plant.Driver(), QDDlgOptions::kDevice,
              [](Script& script) { script.On<CPasswordDlg>(PressCancel); });
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<CPasswordDlg>(Answering(L"Read"))
        .On<DeviceCfg>([](User& user) {
          EXPECT_EQ(user.Window().GetDlgItem(DeviceCfg::kPrimaryCurrent), nullptr);
          user.Click(kWriting.enabled_box);
          Enters({{kReading.Password(), L"New1"}, {kReading.Confirmation(), L"New1"}})(user);
        })
        .OnMessage(326, IDYES)
        .On<CPasswordDlg>(PressCancel)
        .On<DeviceCfg>(Enters({}))
        .OnMessage(326, IDYES)
        .On<CPasswordDlg>(Answering(L"W123"));
  });
  const State now = plant.Now();
  EXPECT_EQ(now.read_password + now.write_password, "New18573");
  EXPECT_EQ(now.Count("WPS"), 1);
  EXPECT_EQ(now.Count("RZC"), 0);
}

TEST(QualitySetUp, TakesThePasswordBackThatAFailedWriteHasSet) {
  QualityPlant plant(kJandorin, [](State& state) {
    state.ignores = [&state](const std::string& command) {
      if (command == "AST") state.sent_setup.clear();  // it then refuses to apply it
      return false;
    };
  });
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          user.Click(kReading.enabled_box);
          Enters({{kReading.Password(), L"New1"},
                  {kReading.Confirmation(), L"New1"},
                  {DeviceCfg::kPrimaryVoltage, L"2"}})(user);
        })
        .OnMessage(326, IDYES)
        .OnMessage(33083, IDYES)
        .OnMessage(329, IDCANCEL)
        .On<DeviceCfg>([&](User& user) {
          plant.analyser.With([](State& state) {
            EXPECT_EQ(state.read_password, "New1");
            state.ignores = {};
          });
          user.Click(kReading.enabled_box);
          Enters({{DeviceCfg::kPrimaryVoltage, L"1"}})(user);
        })
        .OnMessage(326, IDYES)
        .OnMessage(33083, IDYES);
  });
  EXPECT_EQ(plant.Now().read_password, "8573");
}

}  // namespace
