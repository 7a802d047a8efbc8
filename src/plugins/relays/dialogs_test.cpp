#include "plugins/testing/dialogs.h"
#include "platform/ui/testing/steps.h"

#include "plugins/relays/relay_cfg.h"
#include "plugins/relays/simulated.h"
#include "tools/progress.h"
#include "usrsupport/output_dialog.h"

namespace {

using driver_type::kOstrak, driver_type::kPelmar;
using ui::Script, ui::User;
using Dialog = relay::RelayCfgDialog;
using Registers = std::vector<int>;
using Deeds = std::function<void(User&)>;

void ShowChannel(User& user, int number) { user.Pick(Dialog::kChannelTabs, number - 1); }

Deeds ThenOk(const Deeds& deeds) {
  return [deeds](User& user) {
    deeds(user);
    user.Click(IDOK);
  };
}

// Does that in the set-up dialog, presses OK and agrees to write.
void Change(RelayPlant& plant, const Deeds& deeds) {
  PressOption(plant.Driver(), QDDlgOptions::kDevice,
              [&](Script& script) { script.On<Dialog>(ThenOk(deeds)).OnMessage(326, IDYES); });
}

void Walk(const std::string& model, RelayPlant&& plant, bool chooses_output = true) {
  plant.Start();
  QDDriver& driver = plant.Driver();
  const auto options = [&] { ShowOptions(driver); };
  ui::Walk({
      {model + " options", options},
      {model + " set-up", options, {QDDlgOptions::kDevice}},
      {model + " variables", [&] { SelectVariables(driver, kFlagScreen); }},
      {model + " history", [&] { SelectVariables(driver, kFlagStandard); }},
  });
  if (chooses_output) {
    ui::Walk({{model + " outputs", [&] { SelectVariables(driver, kFlagForcible); }}});
  }
}

TEST(OstrakDialogs, Walk) { Walk("Ostrak", LoggingPlant(kOstrak)); }
TEST(PelmarDialogs, Walk) { Walk("Pelmar", LoggingPlant(kPelmar)); }
TEST(QuenbyDialogs, Walk) {
  Walk("Quenby", QuenbyPlant(false));
  Walk("Quenby with sequences", QuenbyPlant(true), false);
}
TEST(RastelDialogs, Walk) {
  Walk("Rastel", RastelPlant(false), false);
  Walk("Rastel with sequences", RastelPlant(true), false);
}

TEST(OstrakDialog, WritesWhatTheUserChangedAndKeepsTheRest) {
  LoggingPlant plant(kOstrak);
  plant.Put(257, {45});
  plant.Put(275, {400});  // too slow for its 30 mA
  plant.Put(564, {77});
  plant.Start();
  Change(plant, [](User& user) {
    EXPECT_STREQ(user.Text(Dialog::kVersion), L"5.12");
    user.Type(Dialog::kUserCurrent, L"2.01");
    ShowChannel(user, 2);
    EXPECT_FALSE(IsEnabled(user, Dialog::kDelayOff));
    user.Click(Dialog::kWorkMode + 1);
    user.Pick(Dialog::kDelay, 9);
    user.Click(Dialog::kLatch + 1);
    ShowChannel(user, 3);
    EXPECT_STREQ(user.Text(Dialog::kThreshold), L"? (250)");
    ShowChannel(user, 4);
    EXPECT_STREQ(user.Text(Dialog::kThreshold), L"User");
    ShowChannel(user, 5);
    EXPECT_FALSE(IsEnabled(user, Dialog::kThreshold));
    user.Pick(Dialog::kType, 1);
    EXPECT_FALSE(IsEnabled(user, Dialog::kDelay));
    ShowChannel(user, 6);
    user.Pick(Dialog::kType, 2);
  });
  EXPECT_EQ(plant.Written(257), Registers{45});
  EXPECT_EQ(plant.Written(259, 6), (Registers{1, 2, 1, 1, 1, 2}));
  EXPECT_EQ(plant.Written(267, 6), (Registers{30, 3000, 250, 2010, 30, 5000}));
  EXPECT_EQ(plant.Written(275, 6), (Registers{400, 400, 800, 2500, 1, 100}));
  EXPECT_EQ(plant.Written(552, 5), (Registers{80, 2010, 2500, 0, 60000}));
  EXPECT_EQ(plant.Written(529), Registers{1});
  EXPECT_EQ(plant.Written(564), Registers{100});  // the relay knows no 77
  EXPECT_EQ(plant.Written(307), Registers{0});    // the reconnection was not sent
}

TEST(OstrakDialog, ChangesNoThresholdOrDelayOnTheWayThereAndBack) {
  LoggingPlant plant(kOstrak);
  plant.Put(277, {750});
  plant.Put(271, {3000, 500, 250, 400});  // 5, 7 and 8 are off
  plant.Put(279, {800, 100, 400, 0});
  plant.Put(525, {1});
  plant.Put(560, {60000});
  plant.Start();
  Change(plant, [](User& user) {
    const auto set_types = [&](int channel, std::initializer_list<int> types) {
      ShowChannel(user, channel);
      for (const int type : types) user.Pick(Dialog::kType, type);
    };
    set_types(2, {1, 2});
    set_types(3, {0, 1, 2, 1});
    set_types(5, {2});
    set_types(7, {1});
    set_types(8, {2});
    ShowChannel(user, 6);
    user.Click(Dialog::kWorkMode);
    EXPECT_EQ(user.Text(Dialog::kDelay), Words(32171).text);
    user.Click(Dialog::kWorkMode + 1);
    // What the user has chosen goes along into the other range.
    ShowChannel(user, 1);
    user.Pick(Dialog::kThreshold, L"0.2");
    user.Pick(Dialog::kDelay, L"0.8");
    user.Pick(Dialog::kType, 2);
  });
  EXPECT_EQ(plant.Written(259, 8), (Registers{2, 2, 1, 1, 2, 1, 1, 2}));
  EXPECT_EQ(plant.Written(267, 8), (Registers{2000, 3000, 250, 1250, 3000, 500, 250, 300}));
  EXPECT_EQ(plant.Written(275, 8), (Registers{800, 400, 750, 2500, 800, 100, 400, 1}));
  EXPECT_EQ(plant.Written(560), Registers{60000});
}

TEST(OstrakDialog, WritesTheFormerThresholdOverWhatAFailedWriteHasLeft) {
  LoggingPlant plant(kOstrak);
  plant.Start();
  const auto pick = [](const wchar_t* threshold) {
    return ThenOk([threshold](User& user) { user.Pick(Dialog::kThreshold, threshold); });
  };
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script
        .On<Dialog>([&](User& user) {
          plant.unit.Misbehave(SimulatedUnit::kException, 4);
          pick(L"0.5")(user);
        })
        .OnMessage(326, IDYES)
        .On<CDialog>([&](User& user) {
          plant.unit.Misbehave(SimulatedUnit::kHealthy);
          plant.unit.Set(SimulatedModbusUnit::kHoldingRegisters, 267, 500);
          user.Click(IDCANCEL);
        })
        .On<Dialog>(pick(L"0.03"))
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Written(267), Registers{30});
}

TEST(OstrakDialog, KeepsWhatIsSetAtTheRelayMeanwhile) {
  LoggingPlant plant(kOstrak);
  plant.Start();
  Change(plant, [&](User& user) {
    plant.Put(268, {30});  // channel 2
    plant.Put(276, {1});
    plant.Put(272, {1000});  // and 6, whose delay is changed here
    user.Pick(Dialog::kPreAlarm, 0);
    ShowChannel(user, 6);
    user.Pick(Dialog::kDelay, L"0.8");
  });
  EXPECT_EQ(plant.Written(257), Registers{50});
  EXPECT_EQ(plant.Written(267, 6), (Registers{30, 30, 250, 1250, 0, 500}));
  EXPECT_EQ(plant.Written(275, 6), (Registers{1, 1, 800, 2500, 0, 800}));
}

TEST(OstrakDialog, RefusesWhatTheRelayCannotTake) {
  LoggingPlant plant(kOstrak);
  plant.Reconnect();
  plant.Start();
  const struct {
    int id;
    const wchar_t *bad, *good;
    Words message;
  } cases[] = {
      {Dialog::kUserCurrent, L"", L"1", 32157},
      {Dialog::kUserCurrent, L"1.234", L"1", Message({Words(32153).text, L"\n\n"})},
      {Dialog::kUserCurrent, L"60.01", L"1", 32153},
      {Dialog::kUserCurrent, L"6.01", L"1",
       L"Channel 4 uses the user current, which must then lie between 0.03 and 6 A."},
      {Dialog::kUserDelay, L"", L"1", 32158},
      {Dialog::kUserDelay, L"0.01", L"1", {32154, 60}},
      {Dialog::kUserDelay, L"-1", L"1", {32154, 60}},
      {Dialog::kUserDelay, L"11", L"1",
       L"Channel 4 uses the user delay, which must then be above 0 and at most 10 seconds."},
      {Dialog::kRelayThreshold, L"101", L"100", 32225},
      {Dialog::kChannelName, L"", L"Pump", {32161, 4}},
      {Dialog::kReconnectionTime, L"", L"900", {32155, 4}},
      {Dialog::kReconnectionTime, L"901", L"900", {32151, 4}},
      {Dialog::kReconnectionNumber, L"", L"10", {32156, 4}},
      {Dialog::kReconnectionNumber, L"11", L"10", {32152, 4}},
  };
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    Deeds mend = [](User& user) { ShowChannel(user, 4); };
    for (const auto& c : cases) {
      script
          .On<Dialog>(ThenOk([mend, &c](User& user) {
            mend(user);
            user.Type(c.id, c.bad);
          }))
          .OnMessage(c.message.text);
      mend = [&c](User& user) { user.Type(c.id, c.good); };
    }
    script.On<Dialog>(PressCancel);
  });
  EXPECT_FALSE(plant.configuration.Dirty());
  EXPECT_EQ(plant.Written(777), Registers{0});
}

TEST(OstrakDialog, GivesNoDelayToAUsersCurrentThatProtectsPeople) {
  LoggingPlant plant(kOstrak);
  plant.Start();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script.On<Dialog>(ThenOk([](User& user) { user.Type(Dialog::kUserCurrent, L"0.03"); }))
        .OnMessage(Words(64050, 4).text)
        .On<Dialog>(ThenOk([](User& user) {
          user.Pick(Dialog::kDelay, 3);
          EXPECT_FALSE(IsEnabled(user, Dialog::kDelay));
          ShowChannel(user, 6);
          user.Pick(Dialog::kThreshold, L"User");
          EXPECT_FALSE(IsEnabled(user, Dialog::kDelay));
        }))
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Written(270, 3), (Registers{30, 0, 30}));
  EXPECT_EQ(plant.Written(278, 3), (Registers{1, 0, 1}));
}

TEST(OstrakDialog, SwitchesOnWhatProtectsPeopleWithoutADelayInAnyMode) {
  LoggingPlant plant(kOstrak);
  plant.Put(263, {0});
  plant.Put(271, {30});
  plant.Put(279, {800});
  plant.Put(524, {0});
  plant.Put(559, {3000});
  plant.Start();
  Change(plant, [](User& user) {
    ShowChannel(user, 5);
    user.Pick(Dialog::kType, 1);
  });
  EXPECT_EQ(plant.Written(279), Registers{1});
  EXPECT_EQ(plant.Written(559), Registers{1});
}

TEST(OstrakDialog, JudgesOnlyWhatTheUserTouches) {
  LoggingPlant plant(kOstrak);
  plant.Reconnect();
  plant.Put(308, {0, 901});
  plant.Put(270, {30});
  plant.Put(552, {120, 30, 2500});
  plant.Start();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script.On<Dialog>(ThenOk([](User& user) { user.Type(Dialog::kUserDelay, L"5"); }))
        .OnMessage(Words(64050, 4).text)  // the delay of its 30 mA would follow
        .On<Dialog>(ThenOk([](User& user) {
          user.Type(Dialog::kUserDelay, L"2.5");
          user.Pick(Dialog::kPreAlarm, 0);
        }))
        .OnMessage(326, IDYES);
  });
  EXPECT_EQ(plant.Written(257), Registers{50});
  EXPECT_EQ(plant.Written(278), Registers{2500});
  EXPECT_EQ(plant.Written(552, 3), (Registers{120, 30, 2500}));
}

TEST(PelmarDialog, WarnsBeforeItSwitchesReconnectionOn) {
  LoggingPlant plant(kPelmar);
  plant.Start();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script
        .On<Dialog>(ThenOk([](User& user) {
          ShowChannel(user, 2);
          user.Pick(Dialog::kThreshold, L"0.5");
          EXPECT_FALSE(IsEnabled(user, Dialog::kReconnectionNumber));
          user.Click(Dialog::kReconnection);
          user.Type(Dialog::kReconnectionNumber, L"7");
          ShowChannel(user, 3);
          user.Pick(Dialog::kThreshold, L"0.03");
        }))
        .OnMessage(326, IDYES)
        .OnMessage(32205, IDNO)
        .On<Dialog>(ThenOk([&](User&) { EXPECT_EQ(plant.Written(777), Registers{0}); }))
        .OnMessage(326, IDYES)
        .OnMessage(32205, IDYES)
        .OnMessage(32162);
  });
  EXPECT_EQ(plant.Written(256, 2), (Registers{50, 60}));
  EXPECT_EQ(plant.Written(268, 2), (Registers{500, 30}));
  EXPECT_EQ(plant.Written(276, 2), (Registers{400, 1}));
  EXPECT_EQ(plant.Written(307, 2), (Registers{0x5555, 10}));
  EXPECT_EQ(plant.Written(325), Registers{7});
}

TEST(PelmarDialog, KeepsDescriptionsWithoutWritingToTheRelay) {
  LoggingPlant plant(kPelmar);
  plant.Start();
  const auto leave = [&](const Deeds& deeds) {
    PressOption(plant.Driver(), QDDlgOptions::kDevice,
                [&](Script& script) { script.On<Dialog>(ThenOk(deeds)); });
  };
  leave([](User& user) { ShowChannel(user, 3); });
  EXPECT_FALSE(plant.configuration.Dirty());
  leave([](User& user) {
    ShowChannel(user, 8);
    user.Type(Dialog::kChannelName, L"Pump");
  });
  EXPECT_EQ(plant.Written(777), Registers{0});
  EXPECT_PRED_FORMAT2(testing::IsSubstring, "Pump",
                      std::string(FindVariable(plant.Driver(), L"HST8")->info.title_xml));
  plant.Restart();
  EXPECT_TRUE(plant.Stored(L"CommSystem/Device/ChildDevices/ChildDevice/Channels")
                  .ends_with("Num=7 Description=Channel 7 Num=8 Description=Pump "));
}

TEST(PelmarDialog, SetsTheClock) {
  LoggingPlant plant(kPelmar);
  plant.Start();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script& script) {
    script.On<Dialog>([](User& user) { user.Click(Dialog::kSendClock); })
        .OnMessage(32921, IDYES)
        .OnMessage(32924)
        .On<Dialog>(PressCancel);
  });
  EXPECT_NE(plant.Written(0), Registers{0});
}

TEST(QuenbyDialog, LeavesUnknownRowsAndChannelsThatAreOffAlone) {
  QuenbyPlant plant(true);
  plant.Start();
  Change(plant, [](User& user) {
    EXPECT_STREQ(user.Text(Dialog::kModel), L"Quenby Zel");
    EXPECT_STREQ(user.Text(Dialog::kVersion), L"2.3");
    user.Click(Dialog::kFrequency + 1);
    user.Pick(Dialog::kPreAlarm, L"Main");
    user.Pick(Dialog::kSequence, 12);
    user.Click(Dialog::kPolarity + 1);
    ShowChannel(user, 2);
    user.Pick(Dialog::kDelay, 7);
    user.Pick(Dialog::kThreshold, 0);
    EXPECT_FALSE(IsEnabled(user, Dialog::kSequence));
    ShowChannel(user, 3);
    user.Pick(Dialog::kThreshold, 1);
    EXPECT_FALSE(IsEnabled(user, Dialog::kDelay));
    ShowChannel(user, 4);
  });
  EXPECT_EQ(plant.Written(3, 16),
            (Registers{60, 1, 0, 1, 9, 0, 3, 0, 20, 0b0010, 0b0011, 5, 12, 3, 0, 0}));
}

TEST(QuenbyDialog, KeepsWhatIsSetAtTheRelayMeanwhile) {
  QuenbyPlant plant(false);
  plant.Start();
  Change(plant, [&](User& user) {
    plant.Put(5, {1, 0, 9, 0, 0});  // channel 2 trips at 30 mA at once
    user.Click(Dialog::kFrequency + 1);
  });
  EXPECT_EQ(plant.Written(3, 8), (Registers{60, 1, 1, 0, 9, 0, 0, 5}));
}

TEST(QuenbyDialog, TellsNothingToAUserWhoCancelsWhileItReads) {
  struct : QDSilentProgress {
    bool Cancelled() const override { return true; }
  } cancelled;
  bool cancels = true;
  QDSetJobRunner([&](const QDJobTexts&, const QDJob& job) {
    QDSilentProgress progress;
    return cancels ? job(cancelled) : job(progress);
  });
  QuenbyPlant plant(false);
  plant.Start();
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [](Script&) {});
  cancels = false;
  // It is read once more before it is written.
  PressOption(plant.Driver(), QDDlgOptions::kDevice, [&](Script& script) {
    script
        .On<Dialog>(ThenOk([&](User& user) {
          cancels = true;
          user.Click(Dialog::kFrequency + 1);
        }))
        .OnMessage(326, IDYES)
        .On<Dialog>(PressCancel);
  });
  QDSetJobRunner({});
}

TEST(RastelDialog, OfThePlainVariantSetsThePreAlarm) {
  RastelPlant plant(false);
  plant.Put(6, {2, 5});  // values that this version does not offer
  plant.Start();
  Change(plant, [](User& user) {
    EXPECT_EQ(user.Window().GetDlgItem(Dialog::kSequence), nullptr);
    user.Pick(Dialog::kThreshold, L"0.03");
    user.Pick(Dialog::kPreAlarmDelay, L"3.00");
    user.Click(Dialog::kPreAlarmPolarity + 1);
    user.Click(Dialog::kPreAlarmMode);
  });
  EXPECT_EQ(plant.Written(3, 8), (Registers{50, 0, 0, 2, 5, 10, 1, 0}));
}

TEST(RastelDialog, OfTheOtherVariantSetsTheReconnection) {
  RastelPlant plant(true);
  plant.Start();
  Change(plant, [](User& user) {
    user.Pick(Dialog::kSequence, 4);
    user.Pick(Dialog::kShortCircuitSequence, 6);
    user.Pick(Dialog::kCutElement, 1);
    user.Click(Dialog::kLatch + 1);
    user.Click(Dialog::kWorkMode);
  });
  EXPECT_EQ(plant.Written(3, 15), (Registers{50, 2, 3, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 4, 6}));
}

// Finds no box for the first code, and ticks the others.
auto Ticks(const wchar_t* absent, const std::vector<const wchar_t*>& codes) {
  return [=](User& user, SelectionDialog& dialog) {
    EXPECT_TRUE(dialog.BoxOf(absent) == 0 || !IsEnabled(user, dialog.BoxOf(absent))) << absent;
    for (const wchar_t* code : codes) user.Click(dialog.BoxOf(code));
    user.Click(IDOK);
  };
}

auto Chooses(const wchar_t* code) {
  return [=](User& user, OutputDialog& dialog) {
    if (code) user.Click(dialog.ButtonOf(code));
    user.Click(IDOK);
  };
}

TEST(OstrakVariables, ComeColumnAfterColumn) {
  LoggingPlant plant(kOstrak);
  plant.Put(259, {0});
  plant.Start();
  Script script;
  script.On<SelectionDialog>(Ticks(L"HST2", {L"DO2", L"DO0", L"AELD2", L"ST6", L"AELI3"}))
      .On<SelectionDialog>(Ticks(L"ST2", {L"HST1", L"AELI6"}))
      .On<OutputDialog>(Chooses(nullptr))
      .On<OutputDialog>(Chooses(L"RFC6"));
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent),
            "Meter.ST6 Meter.AELI3 Meter.AELD2 Meter.DO0 Meter.DO2 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport), "Meter.AELI6 Meter.HST1 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "Meter.ST2 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "Meter.RFC6 ");
}

TEST(QuenbyVariables, AreOnlyTheLeakageForReports) {
  QuenbyPlant plant(false);
  plant.Start();
  Script script;
  script.On<SelectionDialog>(Ticks(L"RST1", {L"DO0", L"ST4"}))
      .On<SelectionDialog>(Ticks(L"ST4", {L"AELI4"}))
      .On<OutputDialog>(Chooses(L"RST3"));
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagScreen), "Meter.ST4 Meter.DO0 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagReport), "Meter.AELI4 ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "Meter.RST3 ");
}

TEST(RastelVariables, AreThoseOfItsVariant) {
  RastelPlant plant(true);
  plant.Start();
  Script script;
  script.On<SelectionDialog>(Ticks(L"DO1", {L"RCTM", L"ST"}))
      .On<SelectionDialog>(Ticks(L"AELD", {L"AELI"}));
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagEvent), "Meter.ST Meter.RCTM ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagStandard), "Meter.AELI ");
  EXPECT_EQ(SelectVariables(plant.Driver(), kFlagForcible), "Meter.RST ");
}

}  // namespace
