#include "plugins/testing/dialogs.h"
#include "platform/ui/testing/steps.h"

#include "core/ui/identification_dialog.h"
#include "discriminator/fast_selection_dialog.h"
#include "plugins/arvel/card_dialogs.h"
#include "plugins/arvel/device_cfg.h"
#include "plugins/arvel/output_dialogs.h"
#include "plugins/arvel/simulated.h"
#include "plugins/arvel/tariff_dialogs.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "usrsupport/driver_page.h"
#include "usrsupport/limits_dialog.h"
#include "usrsupport/selection_dialog.h"
#include "usrsupport/units_dialog.h"

namespace {

using ui::Script, ui::User;
using Arvel = QDDriverDeviceArvel;
using DeviceCfg = QDDeviceCfgArvel;
using Calendar = QDDeviceTariffCfgArvel;
using Profiles = QDDeviceTariffDaysProfilesDlgArvel;
using Files = QDDeviceTariffSelectionDlgArvel;
using Card = CardDialog;
using Memory = QDDeviceSlotMemoryCfgArvel;
using Alarms = QDDeviceSlotDigitalOutputAlarmsCfgArvel;
using Equation = QDDeviceSlotDigitalOutputEquationCfgArvel;
using Registers = std::vector<int>;

constexpr int kSlot = 5805;  // the first one's button
constexpr int kNameField = 5580;

template <typename... Values>
QDWString Filled(int text, Values... values) {
  return QDFormat(QDLoadString(text).Text(), values...);
}
QDDateTime Date(int year, int month, int day) { return {year, month, day, 0, 0, 0, 0, 0}; }

void ClickDay(User& user, const QDDateTime& day, int keys = 0) {
  auto& year = user.Window().Item<CYear>(Calendar::kYear);
  year.SetDateValue(day);
  user.ClickAt(Calendar::kYear, Middle(year.DayRect(day)), keys);
}

// A walk through all dialogs, in several tests, as the analyser is slow to read.

TEST(ArvelOptions, Walk) {
  ArvelPlant plant;
  plant.FitThree();
  plant.Run();
  const auto options = [&] { ShowOptions(plant.Driver()); };
  ui::Walk({{"Arvel options", options},
            {"Arvel units with cards", options, {QDDlgOptions::kUnits}},
            {"Arvel limits with cards", options, {QDDlgOptions::kLimits}}});
}

TEST(ArvelVariables, Walk) {
  ArvelPlant plant;
  plant.FitThree();
  plant.Set(10072, {9});
  plant.Run();
  ui::Walk({{"Arvel variables", [&] { SelectVariables(plant.Driver(), 0x96); }}});
}

TEST(ArvelSetUp, Walk) {
  ArvelPlant plant;
  plant.Run();
  plant.root.Write(L"C:\\Cfg\\Arvel Tariff\\Winter.XTAR", "<tariff></tariff>");
  XmlDocument tariff;
  tariff.Parse("<tariff><calendar>0112</calendar><day1>000000001111222211110000</day1></tariff>");
  const auto calendar = [&] { Calendar(nullptr, plant.Device(), *tariff.Root(), 9).DoModal(); };
  ui::Walk({{"Arvel set-up", [&] { ShowOptions(plant.Driver()); }, {QDDlgOptions::kDevice}},
            {"Arvel calendar", calendar},
            {"Arvel day profiles", calendar, {Calendar::kProfiles}},
            {"Arvel tariff files", calendar, {Calendar::kLoad}}});
}

TEST(ArvelCards, Walk) {
  ArvelPlant plant;
  plant.FitThree();
  plant.Run();
  const auto options = [&] { ShowOptions(plant.Driver()); };
  XmlDocument entry;
  entry.Create(L"entry");
  ui::Walk({{"Arvel digital card", options, {kSlot}},
            {"Arvel analog card", options, {kSlot + 1}},
            {"Arvel mixed card", options, {kSlot + 2}},
            {"Arvel alarms", [&] { Alarms(nullptr, *entry.Root()).DoModal(); }},
            {"Arvel equation", [&] { Equation(nullptr, *entry.Root()).DoModal(); }}});
}

TEST(ArvelMemoryCard, Walk) {
  ArvelPlant plant;
  plant.Fit(1, Arvel::kMemoryCard);
  plant.Run();
  ui::Walk({{"Arvel memory card", [&] { ShowOptions(plant.Driver()); }, {kSlot + 1}}});
}

TEST(ArvelUnitsAndLimits, ReachTheConfigurationAndTheScreen) {
  ArvelPlant plant(driver_type::kArvelTCP);
  plant.FitThree();
  plant.Run();
  PressOption(plant.Driver(), QDDlgOptions::kUnits, [](Script& script) {
    script.On<UnitsDialog>([](User& user, UnitsDialog& dialog) {
      for (const wchar_t* name : {L"V", L"HZ"}) {
        EXPECT_EQ(dialog.GetCheckedRadio(dialog.DecimalsButton(name, 0)), 2) << "as it shows";
      }
      user.Click(dialog.UnitButton(L"AE", 0));
      user.Pick(FormDialog::kTabs, 1);
      user.Click(dialog.DecimalsButton(L"C1", 6));
      user.Click(IDOK);
    });
  });
  EXPECT_EQ(plant.Stored(L"UnitSetups"),
            "DriverId=2 Name=AE Decimals=1 Factor=6 Name=C1 Decimals=6 ");
  EXPECT_STREQ(ControlOf(ScreenOf(plant.Driver()), L"C1")->Value(L"variable/decimals"), L"6");

  const auto type = [](int tab, const wchar_t* key, LimitField field, const wchar_t* text) {
    return [=](User& user, LimitsDialog& dialog) {
      user.Pick(FormDialog::kTabs, tab);
      user.Type(dialog.FieldOf(key, field), text);
    };
  };
  const auto paragraphs = [](int head, const QDWString& second, int third) {
    return QDFormat(L"%s\n\n%s\n\n%s", QDLoadString(head), second, QDLoadString(third));
  };
  PressOption(plant.Driver(), QDDlgOptions::kLimits, [&](Script& script) {
    script.On<LimitsDialog>(type(0, L"VPN", kNominal, L"200"))
        .On<LimitsDialog>(type(0, L"VPN", kMaxD, L"100"))
        .On<LimitsDialog>(Clicks(IDOK))
        .OnMessage(paragraphs(342, QDLoadString(32274), 351))
        .On<LimitsDialog>(type(0, L"VPN", kMaxD, L"10"))
        .On<LimitsDialog>(type(4, L"ARM50A", kMaxD, L"100"))
        .On<LimitsDialog>(type(4, L"ARM50A", kNominal, L"100"))
        .On<LimitsDialog>(Clicks(IDOK))
        .OnMessage(paragraphs(809, Filled(564, 50), 563))
        .On<LimitsDialog>(type(4, L"ARM50A", kNominal, L"5"))
        .On<LimitsDialog>(type(5, L"AI9", kNominal, L"0.000125"))
        .On<LimitsDialog>(Clicks(IDOK));
  });
  EXPECT_STREQ(plant.configuration.Value(L"ViewSetups/ViewSetup/Check?Var=AI9?/Nominal"),
               L"0.000125");
  plant.Restart();
  EXPECT_EQ(Zones(ControlOf(ScreenOf(plant.Driver()), L"VI1")), "-198 202-220 220- 198-202");
  // A bar ends a quarter beyond its limits.
  EXPECT_EQ(Zones(ControlOf(ScreenOf(plant.Driver(), L"ANALOG"), L"VI1")),
            "197.5-198 202-220 220-225 198-202");
}

TEST(ArvelVariables, ComeBackPageByPageWithoutThoseChosenBefore) {
  ArvelPlant plant;
  plant.FitThree();
  plant.Run();
  Script script;
  script
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        for (const wchar_t* code : {L"TI", L"CFVI1", L"KFAMX1", L"MDAMXT1", L"AET4", L"DI2"}) {
          EXPECT_EQ(dialog.BoxOf(code), 0) << WideToUtf8(code);
        }
        user.Pick(FormDialog::kTabs, 6);
        user.Click(dialog.BoxOf(L"C1"));
        user.Pick(FormDialog::kTabs, 3);
        user.Click(dialog.ButtonOf({L"NIET1", L"NIET2", L"NIET3", L"NIE"}));
        user.Pick(FormDialog::kTabs, 0);
        user.Click(dialog.BoxOf(L"PLT2"));
        user.Click(dialog.ButtonOf({L"VMX12", L"VMX23", L"VMX31"}));
        user.Click(IDOK);
      })
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        EXPECT_EQ(dialog.BoxOf(L"VI1"), 0);
        user.Click(dialog.ButtonOf({L"ARMAN", L"ARMVN"}));
        user.Click(IDOK);
      })
      .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
        user.Click(dialog.BoxOf(L"DEVQ2"));
        user.Click(IDOK);
      })
      .OnMessage(32239);
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagStandard, 0, {L"Meter.VMX23"}),
            "Meter.VMX12 Meter.VMX31 Meter.PLT2 Meter.NIET1 Meter.NIET2 Meter.NIET3 Meter.NIE "
            "Meter.C1 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagHarmonics), "Meter.ARMAN Meter.ARMVN ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagDurationEvents), "Meter.DEVQ2 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagWaveform), "cancelled");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagDeviceEvents, 0, {L"Meter.AE"}), "Meter.TEVE ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagDeviceEvents, 0, {L"Meter.TEVE"}), "");
}

TEST(ArvelSetUp, WritesValidValuesAndLeavesTheHiddenDates) {
  ArvelPlant plant;
  plant.Set(10077, {0x4CEA, 0x6B45});
  plant.Set(10500, {0x0205});  // the tariffs 3 and 6
  plant.Run();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>(Enters({{DeviceCfg::kPrimaryCurrent, L"30001"}}))
        .OnMessage(Filled(323, 1, 30000))
        .On<DeviceCfg>(
            Enters({{DeviceCfg::kPrimaryCurrent, L"200"}, {DeviceCfg::kPrimaryVoltage, L"225001"}}))
        .OnMessage(Filled(34628, 45'000'000))
        .On<DeviceCfg>([](User& user) {
          user.Pick(DeviceCfg::kTariffs, L"4");
          Enters({{DeviceCfg::kPrimaryVoltage, L"225000"}})(user);
        })
        .OnMessage(34188, IDYES)
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Written(10000, 6), (Registers{3, 28392, 110, 200, 5, 50}));
  EXPECT_EQ(plant.Written(10030, 2), (Registers{15, 1}));
  EXPECT_EQ(plant.Written(10075, 4), (Registers{0, 0, 0x4CEA, 0x6B45}));
  EXPECT_EQ(plant.Written(10500, 1), Registers{0x0200});
  EXPECT_TRUE(plant.Coil(2000));
}

TEST(ArvelSetUp, ChangesNothingThatItsUserLeftAlone) {
  for (const int by_input : {0, 1}) {
    ArvelPlant plant;
    plant.Set(10030, {0});                        // no period of demand
    plant.Set(10070, {by_input, 2003, 2, 0, 0});  // without that input's card, and without a date
    plant.Set(10500, {0x0205});                   // a third and a sixth tariff, of two
    plant.Run();
    PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
      script.On<DeviceCfg>([&](User& user, DeviceCfg& dialog) {
        EXPECT_EQ(dialog.GetCheckedRadio(DeviceCfg::kByClock), by_input);
        user.Click(IDOK);
      });
    });
    EXPECT_FALSE(plant.Coil(2000));

    PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
      script.On<DeviceCfg>(Enters({{DeviceCfg::kPrimaryCurrent, L"200"}})).OnMessage(326, IDYES);
    });
    EXPECT_EQ(plant.Written(10003, 1), Registers{200});
    EXPECT_EQ(plant.Written(10030, 1), Registers{0});
    EXPECT_EQ(plant.Written(10070, 5), (Registers{by_input, 2003, 2, 0, 0}));
    EXPECT_EQ(plant.Written(10500, 1), Registers{0x0205});
  }
}

TEST(ArvelSetUp, SendsCommandsAtOnceAndOffersTheInputsThatFit) {
  ArvelPlant plant;
  plant.Fit(2, Arvel::kDigitalCard);
  plant.Run();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<DeviceCfg>(Clicks(DeviceCfg::kResetDemand, DeviceCfg::kSendClock))
        .OnMessage(327, IDYES)
        .OnMessage(34594)
        .OnMessage(32921, IDYES)
        .OnMessage(32924)
        .On<DeviceCfg>([](User& user) {
          const auto& inputs = user.Window().Item<CComboBox>(DeviceCfg::kInput);
          user.Pick(DeviceCfg::kTariffs, L"9");
          EXPECT_EQ(inputs.GetCount(), 1);
          user.Pick(DeviceCfg::kTariffs, L"3");
          EXPECT_EQ(inputs.GetItemData(inputs.GetCount() - 1), 3007);
          user.Click(IDOK);
        });
  });
  EXPECT_TRUE(plant.Coil(2110));
  EXPECT_FALSE(plant.Coil(2000)) << "nothing was changed";
}

TEST(ArvelSetUp, SwitchesTariffsByAnInputWithoutADate) {
  ArvelPlant plant;
  plant.Fit(1, Arvel::kDigitalCard);
  plant.Run();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script
        .On<DeviceCfg>([](User& user) {
          EXPECT_FALSE(user.Window().GetDlgItem(DeviceCfg::kInput)->IsWindowEnabled());
          user.Click(DeviceCfg::kByInput);
          EXPECT_FALSE(user.Window().GetDlgItem(DeviceCfg::kCalendar)->IsWindowEnabled());
          user.Pick(DeviceCfg::kInput, 2);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Written(10070, 5), (Registers{1, 2003, 3, 0, 0}));
}

TEST(ArvelSetUp, EndsWithAMessageWhenTheLineIsCut) {
  ArvelPlant plant;
  plant.Run();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script
        .On<DeviceCfg>([&](User& user) {
          plant.CutLine();
          Enters({{DeviceCfg::kModuleName, L"Hall"}})(user);
        })
        .OnMessage(326, IDYES)
        .OnMessage(329, IDCANCEL)
        .On<DeviceCfg>(Clicks(IDCANCEL));
  });
  EXPECT_FALSE(plant.configuration.Dirty());
}

TEST(ArvelCalendar, IsSavedLoadedAndWritten) {
  ArvelPlant plant;
  plant.Set(10100, {0x0102});
  plant.Run();
  const auto paints_all = [](User& user) {
    const QDDateTime today = user.Window().Item<CYear>(Calendar::kYear).GetDateValue();
    user.Click(Calendar::kDayType + 9);
    ClickDay(user, today);
    ClickDay(user, today + QDDateTimeSpan(364, 0, 0, 0, 0, 0), MK_SHIFT);
    user.Click(Calendar::kLoad);
  };
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script.On<DeviceCfg>(Clicks(DeviceCfg::kCalendar, IDOK))
        .On<Calendar>([](User& user) {
          EXPECT_FALSE(user.Window().GetDlgItem(Calendar::kLoad)->IsWindowEnabled());
          Clicks(Calendar::kProfiles, Calendar::kSave)(user);
        })
        .On<Profiles>([](User& user) {
          const auto& strips = user.Window().Item<QDDayProfilesCtrl>(Profiles::kStrips);
          user.Click(Profiles::kTariff + 2);
          user.ClickAt(Profiles::kStrips, Middle(strips.HourRect(1, 5)));
          user.ClickAt(Profiles::kStrips, Middle(strips.HourRect(1, 3)), MK_SHIFT);
          user.Close();
        })
        .OnMessage(32472, IDYES)
        .On<CDlgIntroduceIdentification>(Enters({{kNameField, L"Winter"}}))
        .On<Calendar>(paints_all)
        .On<Files>([](User& user) { user.DoubleClick(Files::kFiles, 0); })
        .On<Calendar>([](User& user) { user.Close(); })
        .OnMessage(32472, IDYES)
        .OnMessage(326, IDYES);
  });
  Registers days(183);
  days[0] = 0x0102;
  EXPECT_EQ(plant.Written(10100, 183), days);
  EXPECT_EQ(plant.Written(10512, 4), (Registers{0, 0x0002, 0x0202, 0}));
  EXPECT_EQ(_waccess(L"C:\\Cfg\\Arvel Tariff\\Winter.XTAR", 0), 0);
}

TEST(ArvelCalendar, ChangesOnlyTheDaysOfTheComingYear) {
  const ArvelPlant plant;
  XmlDocument tariff;
  tariff.Create(L"tariff");
  tariff.Root()->SetValue(L"calendar", (std::wstring(59, L'0') + L"7").c_str());
  Script script;
  script
      .On<Calendar>([](User& user) {
        user.Click(Calendar::kDayType + 1);
        ClickDay(user, Date(2025, 6, 14));  // is past
        ClickDay(user, Date(2026, 3, 1));
        ClickDay(user, Date(2026, 2, 28), MK_SHIFT);
        user.Click(Calendar::kDayType + 2);
        ClickDay(user, Date(2026, 3, 3), MK_SHIFT);
        Clicks(Calendar::kFastSelection, IDOK)(user);
      })
      .On<CDlgFastSelection>(Clicks(IDCANCEL));
  EXPECT_EQ(Calendar(nullptr, plant.Device(), *tariff.Root(), 9, Date(2025, 6, 15)).DoModal(),
            IDOK);
  EXPECT_EQ(tariff.Value(L"calendar").View(),
            std::wstring(58, L'0') + L"17102" + std::wstring(303, L'0'));
}

TEST(ArvelDigitalCard, KeepsAFactorsZerosAndRoundsLimits) {
  ArvelPlant plant;
  plant.FitThree();
  plant.Run();
  const auto alarm = [](int text) { return Message({Filled(313, 1), QDLoadString(text)}); };
  PressOption(plant.Driver(), kSlot, [&](Script& script) {
    script
        .On<Card>([](User& user) {
          EXPECT_STREQ(user.Text(Card::kFactor), L"0.50");
          user.Type(Card::kName, L"Gas");
          user.Pick(FormDialog::kTabs, 1);
          Clicks(Card::kAlarms, Card::kEditEquation + 1)(user);
          EXPECT_STREQ(user.Text(Card::kEquation + 1), L"01+00*00*00*00*00*00*00*");
          user.Click(IDOK);
        })
        .On<Alarms>([](User& user) {
          EXPECT_EQ(user.Window().Item<CComboBox>(Alarms::kQuantity).GetCount(), 275);
          user.Pick(Alarms::kQuantity, 2);
          Enters({{Alarms::kMaximum, L"214749"}})(user);
        })
        .OnMessage(Message({alarm(659), L"\n", Filled(32926, -214748, 214748)}))
        .On<Alarms>([](User& user) {
          user.Pick(Alarms::kQuantity, 1);
          Enters({{Alarms::kMaximum, L"1.15"}, {Alarms::kMinimum, L"0.001"}})(user);
        })
        .OnMessage(alarm(660))
        .On<Alarms>(Enters({{Alarms::kMinimum, L"-1"}, {Alarms::kDelayOff, L"9"}}))
        .On<Equation>([](User& user) {
          user.Pick(Equation::kRecord, 1);
          user.Pick(Equation::kRecord + 1, 1);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Written(20000, 8), (Registers{1, 0, 115, 0xFFFF, 0xFF9C, 0, 9, 0}));
  EXPECT_EQ(plant.Written(20216, 3), (Registers{1, 1, 0}));
  EXPECT_EQ(plant.Written(20400, 3), (Registers{50, 2, 'G' << 8 | 'a'}));
}

TEST(ArvelDigitalCard, WatchesATemperatureOfMoreThanAHundredDegrees) {
  constexpr int kTemperature = 68;
  ArvelPlant plant;
  plant.FitThree();
  plant.Run();
  PressOption(plant.Driver(), kSlot, [](Script& script) {
    script
        .On<Card>([](User& user) {
          user.Pick(FormDialog::kTabs, 1);
          Clicks(Card::kAlarms, IDOK)(user);
        })
        .On<Alarms>([](User& user) {
          user.Pick(Alarms::kQuantity, kTemperature);
          Enters({{Alarms::kMaximum, L"104"}})(user);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Written(20000, 3), (Registers{kTemperature, 0, 1040}));
}

TEST(ArvelDigitalCard, SwitchesAnAlarmOffAndOnAgainWithTheSameLimits) {
  constexpr int kPowerFactor = 7, kVoltageDistortion = 40;
  const Registers distortion{kVoltageDistortion, 0, 1500, 0, 1200, 12000, 2, 1};  // 150 %
  ArvelPlant plant;
  plant.FitThree();
  plant.Set(20000, {kPowerFactor, 0, 950, 0, 800, 5, 7, 3});
  plant.Set(20008, distortion);
  plant.Run();
  for (const int quantity : {0, kPowerFactor}) {
    PressOption(plant.Driver(), kSlot, [&](Script& script) {
      script
          .On<Card>([](User& user) {
            user.Pick(FormDialog::kTabs, 1);
            Clicks(Card::kAlarms, IDOK)(user);
          })
          .On<Alarms>([&](User& user) {
            user.Pick(Alarms::kQuantity, quantity);
            EXPECT_STREQ(user.Text(Alarms::kMaximum), L"0.95");
            user.Click(IDOK);
          })
          .OnMessage(326, IDYES);
    });
    const Registers written = plant.Written(20000, 8);
    EXPECT_EQ(written, (Registers{quantity, 0, 950, 0, 800, 5, 7, 3}));
    EXPECT_EQ(plant.Written(20008, 8), distortion);
    plant.Set(20000, written);
  }
}

TEST(ArvelDigitalCard, TellsHowFarACountersFactorGoes) {
  ArvelPlant plant;
  plant.FitThree();
  plant.Run();
  PressOption(plant.Driver(), kSlot, [](Script& script) {
    script.On<Card>(Enters({{Card::kFactor, L"100.00"}}))
        .OnMessage(Message({Filled(572, 1), L"\n\n", QDLoadString(34396), L"\n\n",
                            Filled(34395, 2, L"0.01", L"99.99")}))
        .On<Card>(Enters({{Card::kFactor, L"0.5"}}))
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Written(20400, 2), (Registers{5, 1}));
}

TEST(ArvelAnalogCards, ScaleTheirOutputsByTheQuantity) {
  ArvelPlant plant;
  plant.FitThree();
  plant.Set(25500, {2, 1, 0, 0, 0, 50000, 7});
  plant.Set(30500, {39, 0, 0, 0, 0, 1000});
  plant.Run();
  PressOption(plant.Driver(), kSlot + 2, [](Script& script) { script.On<Card>(Clicks(IDOK)); });
  EXPECT_FALSE(plant.Coil(2000)) << "nothing was changed";

  PressOption(plant.Driver(), kSlot + 1, [](Script& script) {
    script.On<Card>(Enters({{Card::kInputZero, L"2000"}, {Card::kInputFullScale, L"1000"}}))
        .OnMessage(Message({Filled(560, 1), QDLoadString(553)}))
        .On<Card>([](User& user) {
          user.Type(Card::kInputZero, L"-5");
          user.Pick(Card::kDecimals, 2);
          user.Pick(FormDialog::kTabs, 1);
          const auto& variables = user.Window().Item<CComboBox>(Card::kVariable);
          EXPECT_EQ(variables.GetCount(), 195);
          EXPECT_EQ(variables.GetItemData(92), 92);
          EXPECT_EQ(variables.GetItemData(194), 447);
          EXPECT_STREQ(user.Text(Card::kFullScale), L"5.0000");
          Enters({{Card::kFullScale, L"999999"}})(user);
        })
        .OnMessage(Message({Filled(548, 1), QDLoadString(552)}))
        .On<Card>(Enters({{Card::kFullScale, L"0"}}))
        .OnMessage(Message({Filled(548, 1), QDLoadString(64600)}))
        .On<Card>(Enters({{Card::kFullScale, L"7.5"}}))
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Written(25500, 7), (Registers{2, 1, 0, 0, 1, 9464, 7}));
  EXPECT_EQ(plant.Written(25600, 6), (Registers{0, 0xFFFF, 0xFFFB, 0, 1000, 2}));
}

TEST(ArvelAnalogCards, LeaveWhatTheirUserLeftAlone) {
  constexpr int kUnlisted = 130, kPowerFactor = 7;
  const Registers reversed{1, 0, 100, 0, 0, 1}, unlisted{kUnlisted, 1, 0, 5, 0, 44000, 1};
  ArvelPlant plant;
  plant.FitThree();
  plant.Set(25500, {kPowerFactor, 1, 0, 0, 0, 950, 1});
  plant.Set(25507, unlisted);
  plant.Set(25600, reversed);
  plant.Run();
  PressOption(plant.Driver(), kSlot + 1, [](Script& script) { script.On<Card>(Clicks(IDOK)); });
  EXPECT_FALSE(plant.Coil(2000));

  PressOption(plant.Driver(), kSlot + 1, [](Script& script) {
    script
        .On<Card>([](User& user) {
          user.Pick(FormDialog::kTabs, 1);
          user.Pick(Card::kVariable, 0);
          user.Click(IDOK);
        })
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Written(25500, 7), (Registers{0, 1, 0, 0, 0, 950, 1}));
  EXPECT_EQ(plant.Written(25507, 7), unlisted);
  EXPECT_EQ(plant.Written(25600, 6), reversed);
}

TEST(ArvelMemoryCard, TakesACounterAndIsFormatted) {
  ArvelPlant plant;
  plant.FitThree();
  plant.Fit(2, Arvel::kMemoryCard);
  plant.Set(18000, {3, 0x1139, 0x8818, 0x1004});
  plant.Set(18527, {512, 1234});
  plant.Run();
  PressOption(plant.Driver(), kSlot + 2, [](Script& script) {
    script
        .On<Memory>([](User& user) {
          EXPECT_TRUE(user.Text(Memory::kFree).EndsWith(L": 12.34 %"));
          EXPECT_TRUE(user.Window().GetDlgItem(IDOK)->HasFocus()) << "not the one that erases";
          Clicks(Memory::kFormat, Memory::kChoose)(user);
          user.Close();
        })
        .OnMessage(34415, IDYES)
        .OnMessage(34417)
        .On<SelectionDialog>([](User& user, SelectionDialog& dialog) {
          EXPECT_EQ(dialog.BoxOf(L"PLT1"), 0);
          user.Pick(FormDialog::kTabs, 6);
          user.Click(dialog.BoxOf(L"C1"));
          user.Click(IDOK);
        })
        .OnMessage(32472, IDYES)
        .OnMessage(326, IDYES);
  });
  EXPECT_TRUE(plant.Coil(18002));
  EXPECT_EQ(plant.Written(18000, 6), (Registers{4, 0x1139, 0x1004, 0x8818, 0x1000 | 1750, 0}));

  PressOption(plant.Driver(), QDDlgOptions::kDriver, [](Script& script) {
    script.On<QDDlgDriverDeviceCfg>([](User& user) {
      EXPECT_FALSE(user.Window().GetDlgItem(QDDlgDriverDeviceCfg::kPeriod)->IsWindowVisible());
      user.Click(IDCANCEL);
    });
  });
}

}  // namespace
