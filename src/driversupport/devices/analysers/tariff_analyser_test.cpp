#include "driversupport/devices/analysers/tariff_analyser.h"

#include <set>
#include <thread>

#include "driversupport/devices/common/korvex_testing.h"

namespace {

struct Dunmar : Opened<QDDriverDeviceDunmar> {
  using QDDriverDevice::identity_lasts_;
};

class DunmarTest : public KorvexTest {
 protected:
  DunmarTest() {
    unit_.Say("VER", "Bi31");
    unit_.Say("RPE", "1521");
    unit_.Say("TAR", "00060");
    unit_.Say("RRT", "00040011000100");
    Configure(device_);
  }
  // Over a gateway, which carries no Korvex.
  void OpenGateway() {
    network_.Add(unit_);
    ASSERT_TRUE(network_.OpenTcp());
    XmlDocument cfg;
    cfg.Parse(
        Format("<L><Address>127.0.0.1</Address><Socket>%d</Socket></L>", network_.Port()).c_str());
    ASSERT_TRUE(gateway_.LoadCfg(*cfg.Root()) && gateway_.Open());
  }
  // It says no more than this over the gateway; 0 volts: it has no frequency.
  void PassBehindGateway(QDDriver& device, int volts, int watt_hours) {
    for (int address = 0; address < 300; address += 2) Set32(address, 0);
    Set32(2, volts), Set32(50, volts == 0 ? 0 : 500), Set32(202, watt_hours);
    PassOver(gateway_, device);
    EXPECT_EQ(device.Status(), 1);
  }
  void SaveBehindGateway(QDDriver& device, int volts, int watt_hours) {
    PassBehindGateway(device, volts, watt_hours);
    Save(device);
  }
  // The three tariffs' active energies, as a record.
  void Store(int64_t first, int64_t second, int64_t third) {
    Set32(202, first), Set32(220, second), Set32(238, third);
    Pass(device_);
    Save(device_);
  }

  Dunmar device_;
  SimulatedLine network_{kModbusTcp};
  QDDriverConnectionGMBTCP gateway_;
};

TEST_F(DunmarTest, ReadsEveryValueFromItsPlace) {
  ExpectVariables(device_, 121,
                  {{7, L"VI123", 0xC000, 0, 3, 1, 0x74},
                   {15, L"VAI", 0x0000, 45, 3, 1, 0x74},
                   {38, L"IET3", 0x1000, 248, 8, 1, 0x74},
                   {68, L"NCET3B", 0xC000, 0, 11, 3, 0x60},
                   {87, L"MDIT1", 0xC000, 0, 1, 1, 0x14},
                   {92, L"MDMXT3", 0x0000, 819, 1, 1, 0x76},
                   {101, L"IE", 0xC000, 0, 8, 1, 0x62},
                   {118, L"MDMX", 0xC000, 0, 1, 1, 0x60}});
  Set32(6, -1000);
  Pass(device_);
  EXPECT_EQ(unit_.TakeCommands(), "VER RPE RPE TAR TAR VER MBS");
  EXPECT_EQ(device_.Status(), 1);
  ExpectReadings(device_, {{L"VI1", 131075},
                           {L"VI", 917519},
                           {L"AI2", PairAt(16) / 1000},
                           {L"VAI1", 131075 * 262.149 / 1000},
                           {L"API", -1 + (PairAt(18) + PairAt(30)) / 1000},
                           {L"IPI3", PairAt(32) / 1000},
                           {L"CPI1", PairAt(10) / 1000},
                           {L"PFI", PairAt(48) / 100},
                           {L"VI123", PairAt(56)},
                           {L"CET2", PairAt(224) / 1000},
                           {L"NCET3", PairAt(248) / 1000},
                           {L"MDIT3", PairAt(254) / 1000},
                           {L"ANI", PairAt(82) / 1000},
                           {L"DAI3", PairAt(94) / 10}});
  EXPECT_FALSE(device_.HasValue(90)) << "a fixed window's maximum comes with the save";

  unit_.Say("VER", "BX31");
  QDDriverDeviceDunmar other;
  Configure(other);
  Pass(other);
  Save(other);
  EXPECT_EQ(other.Status(), 66);
  EXPECT_FALSE(other.HasValue(87) || other.HasValue(90)) << "no demand was read";
}

TEST_F(DunmarTest, TakesPowersButNoCurrentsInTheHighScale) {
  unit_.Say("RPE", "1520");
  unit_.Say("TAR", "00061");
  Set32(6, -1000), Set32(52, 1000), Set32(218, 2500);
  Store(5'000'000, 0, 0);
  ExpectReadings(device_, {{L"API1", -1000}, {L"VAI", 1}, {L"MDIT1", 2.5}});
  Store(999'999'998, 0, 0);
  Store(3, 0, 0);
  EXPECT_EQ(Header(device_), "DrvDunmar 310=900 320=-1 321=-3 307=0 392=1 393=-3 391=11");
  EXPECT_EQ(History({L"AET1", L"AET1E"}),
            "- 5000000.000\n994999998.000 999999998.000\n5.000 3.000\n");
}

TEST_F(DunmarTest, LoadsTotalsOverItsTariffs) {
  Set32(218, 1000), Set32(236, 7000), Set32(254, -5000);
  Store(100'000, 20'000, 0);
  Store(150'000, 20'000, 5000);
  Store(150'000, 999'999'000, 4000);
  Store(150'000, 2000, 4000);
  EXPECT_EQ(History({L"AE", L"AEB", L"AEE", L"MDMX"}),
            "- - 120.000 7.000\n"
            "55.000 120.000 175.000 7.000\n"
            "- 175.000 1000153.000 7.000\n"
            "3.000 1000153.000 156.000 7.000\n");
  EXPECT_EQ(History({L"AE", L"AEB", L"AEE"}, 3), "3.000 1000153.000 156.000\n");
}

TEST_F(DunmarTest, CountsATariffThatBeginsWithTheUseOfALargePlant) {
  Store(100'000, 0, 0);
  Store(100'000, 1'250'000, 0);
  EXPECT_EQ(History({L"AE", L"AET2"}), "- -\n1250.000 1250.000\n");
}

TEST_F(DunmarTest, LoadsAFileOfThousandthsInTheHighScale) {
  Store(100'000, 0, 0);
  unit_.Say("TAR", "00061");
  device_.Start();
  Store(130, 0, 0);
  Store(160, 0, 0);
  EXPECT_EQ(History({L"AET1", L"AET1E"}), "- 100.000\n- 130.000\n30.000 160.000\n");
}

TEST_F(DunmarTest, FollowsWhatIsSetAtItsKeys) {
  device_.identity_lasts_ = {};  // it is checked in each pass
  Set32(6, 2000), Set32(218, 2500);
  Store(5'000'000, 0, 0);
  Pass(device_);
  unit_.Say("RPE", "1520");
  unit_.Say("TAR", "00061");
  Store(5002, 0, 0);
  ExpectReadings(device_, {{L"API1", 2000}, {L"MDIT1", 2.5}});
  EXPECT_EQ(InfoOf(device_, L"MDMXT1").measure_units, kUnitsAmpere);
  Store(5005, 0, 0);
  EXPECT_EQ(History({L"AET1", L"AET1E", L"API1"}),
            "- 5000.000 2.000\n- 5002.000 2000.000\n3.000 5005.000 2000.000\n");
}

TEST_F(DunmarTest, GainsNothingByAnotherScaleThatIsSetBetweenTwoChecks) {
  unit_.Say("TAR", "00061");
  Store(28'400, 0, 0);
  Store(28'405, 0, 0);
  unit_.Say("TAR", "00060");
  Store(28'406'000, 0, 0);
  Store(28'408'000, 0, 0);
  unit_.Say("TAR", "00061");
  Store(28'410, 0, 0);
  Store(28'413, 0, 0);
  EXPECT_EQ(History({L"AET1", L"AET1E"}),
            "- 28400.000\n5.000 28405.000\n- 28406.000\n2.000 28408.000\n"
            "- 28410.000\n3.000 28413.000\n");
}

TEST_F(DunmarTest, GainsNothingWhenItKeepsItsDigitsInAnotherScale) {
  const auto power = [this](int digits) {
    for (const int phase : {0, 12, 24}) {
      Set32(phase + 6, digits), Set32(phase + 8, 0), Set32(phase + 10, 0);
    }
  };
  unit_.Say("TAR", "00061");
  power(36);
  Store(28'400, 0, 0);
  Store(28'409, 0, 0);
  power(0);
  Store(28'409, 0, 0);
  power(1);
  Store(28'410, 0, 0);
  unit_.Say("TAR", "00060");
  power(1100);
  Store(28'900, 0, 0);
  Store(29'900, 0, 0);
  EXPECT_EQ(History({L"AET1", L"AET1E", L"API"}),
            "- 28400.000 108.000\n9.000 28409.000 108.000\n0.000 28409.000 0.000\n"
            "1.000 28410.000 3.000\n- 28.900 3.300\n1.000 29.900 3.300\n");
}

TEST_F(DunmarTest, IsPolledOnWhenItsLoadLeaps) {
  const auto power = [this](int watts) {
    for (const int phase : {0, 12, 24}) {
      Set32(phase + 4, watts * 4);  // mA
      Set32(phase + 6, watts), Set32(phase + 8, watts / 2), Set32(phase + 10, 0);
    }
    Pass(device_);
  };
  power(18);
  unit_.TakeCommands();
  for (const int watts : {5000, 15, 5000, 0, 5000, 6, 5000, 5}) {
    power(watts);
    ExpectReadings(device_, {{L"API1", watts / 1000.0}});
  }
  EXPECT_EQ(unit_.TakeCommands(), "");
}

TEST_F(DunmarTest, StaysInModbusWhileOneOfItsRepliesSaysNothing) {
  Pass(device_);
  unit_.TakeCommands();
  for (int address = 82; address < 96; address += 2) Set32(address, -1);
  Pass(device_);
  EXPECT_EQ(device_.Status(), 1);
  EXPECT_EQ(unit_.TakeCommands(), "");
}

TEST_F(DunmarTest, IsFoundAgainWhateverItsUnusedRegistersHold) {
  Set32(0, -1);
  Pass(device_);
  line_.is_cut = true;
  Pass(device_);
  line_.is_cut = false;
  Pass(device_);
  EXPECT_TRUE(device_.IsHeard());
}

TEST_F(DunmarTest, IsNotMistakenForWhatTakesItsPlaceDuringItsIdentification) {
  struct Exchange : InstantLine {
    Exchange(KorvexUnit& unit) : InstantLine(unit), unit(unit) {}
    void DoTransaction(QDDeviceTransaction& transaction, bool wait) override {
      InstantLine::DoTransaction(transaction, wait);
      if (unit.in_korvex && frames_until_bosk-- == 0) unit.Say("VER", "E231");
    }
    KorvexUnit& unit;
    int frames_until_bosk = 0;
  } line(unit_);
  for (const int frames : {1, 2, 4}) {
    unit_.Say("VER", "Bi31");
    device_.Start();
    line.frames_until_bosk = frames;
    PassOver(line, device_);
    EXPECT_EQ(device_.Status(), 66) << frames;
  }
}

TEST_F(DunmarTest, StaysAsItIsWhicheverRequestOfACheckGetsLost) {
  device_.identity_lasts_ = {};
  Pass(device_);
  line_.waited = 0;
  Pass(device_);
  EXPECT_EQ(line_.waited, 0) << "it holds nobody up while all is well";
  for (int before = 0; before < 10; ++before) {
    line_.frames_to_loss = before;
    do {
      EXPECT_EQ(device_.Status(), 1) << before;
      ExpectReadings(device_, {{L"API1", PairAt(6) / 1000}, {L"AET1", PairAt(202) / 1000}});
    } while (device_.Work(line_) == 1);
  }
}

// All requests arrive, but some replies get lost.
struct LosingReplies : InstantLine {
  using InstantLine::InstantLine;
  void DoTransaction(QDDeviceTransaction& transaction, bool wait) override {
    InstantLine::DoTransaction(transaction, wait);
    if (lost.contains(replies++)) transaction.SetState(QDDeviceTransaction::kTimeout);
  }
  void Lose(std::set<int> which) {
    lost = std::move(which);
    replies = 0;
  }
  std::set<int> lost;
  int replies = 0;
};

TEST_F(DunmarTest, ComesBackAtOnceWhicheverTwoRepliesOfACheckGetLost) {
  LosingReplies line(unit_);
  device_.identity_lasts_ = {};
  for (int first = 0; first < 10; ++first) {
    for (int second = first + 1; second < 14; ++second) {
      PassOver(line, device_);
      line.Lose({first, second});
      for (int pass = 0; pass < 3; ++pass) PassOver(line, device_);
      EXPECT_EQ(device_.Status(), 1) << first << " " << second;
    }
  }
}

TEST_F(DunmarTest, ComesBackWithALineThatWasStuck) {
  LosingReplies line(unit_);
  PassOver(line, device_);
  line.Lose({0, 1, 2, 3, 4, 5, 6, 7});
  while (line.replies < 8) PassOver(line, device_);
  EXPECT_EQ(device_.Status(), 34);
  PassOver(line, device_);
  EXPECT_EQ(device_.Status(), 1);
}

TEST_F(DunmarTest, ComesBackWhicheverReplyGetsLostAfterASilence) {
  LosingReplies line(unit_);
  for (int lost = 2; lost < 16; ++lost) {
    PassOver(line, device_);
    line.Lose({0, 1, lost});
    for (int pass = 0; pass < 6; ++pass) PassOver(line, device_);
    EXPECT_EQ(device_.Status(), 1) << lost;
  }
}

TEST_F(DunmarTest, ResetsItsDemandInKorvex) {
  ConfigureWith(device_, "<MDWindow>Slicing</MDWindow>");
  Set32(216, 4000);
  Store(0, 0, 0);
  unit_.TakeCommands();
  Pass(device_);
  EXPECT_EQ(unit_.TakeCommands(), "CMD MBS");
  EXPECT_EQ(History({L"MDMXT1"}), "4.000\n");

  EXPECT_TRUE(WhilePolled(device_, line_, [&] { return device_.SendDeviceReset(0); }));
  Pass(device_);
  EXPECT_EQ(unit_.TakeCommands(), "CMD VER CMD MBS");
}

TEST_F(DunmarTest, LeavesItsLineToTheOthersWhileItIsSilent) {
  for (const bool was_there : {false, true}) {
    device_.Start();
    if (was_there) Pass(device_);
    device_.ResetVariableValue(90);
    line_.is_cut = true;
    Pass(device_);
    line_.waited = 0;
    Pass(device_);
    EXPECT_LT(line_.waited, 1000) << was_there;
    line_.is_cut = false;
    Pass(device_);
    EXPECT_EQ(device_.Status(), 1) << was_there;
  }
}

TEST_F(DunmarTest, ComesBackAtOnceWhicheverRequestGetsLost) {
  for (const bool was_there : {false, true}) {
    for (int before = 0; before < 12; ++before) {
      device_.Start();
      if (was_there) Pass(device_);
      line_.is_cut = true;
      for (int pass = 0; pass < 2; ++pass) Pass(device_);
      line_.is_cut = false;
      if (was_there) device_.ResetVariableValue(90);
      line_.frames_to_loss = before;
      for (int pass = 0; pass < 3; ++pass) Pass(device_);
      EXPECT_EQ(device_.Status(), 1) << was_there << " " << before;
      line_.frames_to_loss = -1;
    }
  }
}

// On a real line an attempt in Modbus takes a second, and the next one follows at once.
TEST_F(DunmarTest, IsCalledInKorvexAgainWhenThePauseEndsDuringAnAttempt) {
  struct Silence : InstantLine {
    using InstantLine::InstantLine;
    void DoTransaction(QDDeviceTransaction& transaction, bool wait) override {
      InstantLine::DoTransaction(transaction, wait);
      if (transaction.State() == QDDeviceTransaction::kTimeout) std::this_thread::sleep_for(kLong);
    }
    const std::chrono::milliseconds kLong{60};
  } line(unit_);
  struct Analyser : Opened<QDDriverDeviceDunmar> {
    Analyser() { korvex_pause_ = std::chrono::milliseconds(50); }
  } analyser;
  Configure(analyser);
  line.is_cut = true;
  PassOver(line, analyser);
  line.is_cut = false;
  unit_.in_korvex = true;
  for (int pass = 0; pass < 4; ++pass) PassOver(line, analyser);
  EXPECT_EQ(analyser.Status(), 1);
}

TEST_F(DunmarTest, IsAskedOnceInEachProtocolWhenItIsCalledInKorvexAgain) {
  struct Analyser : Opened<QDDriverDeviceDunmar> {
    Analyser() { korvex_pause_ = {}; }
  } analyser;
  Configure(analyser);
  line_.is_cut = true;
  Pass(analyser);
  line_.waited = 0;
  Pass(analyser);
  EXPECT_LT(line_.waited, 4000 + 1000);
}

// A line of thirty of them would else be back minutes later.
TEST_F(DunmarTest, HoldsItsLineUpNoLongerWhenItIsBackAfterALongSilence) {
  struct Analyser : Opened<QDDriverDeviceDunmar> {
    Analyser() { korvex_pause_ = {}; }
  } analyser;
  Configure(analyser);
  Pass(analyser);
  line_.is_cut = true;
  for (int pass = 0; pass < 2; ++pass) Pass(analyser);
  EXPECT_EQ(analyser.Status(), 34);
  line_.is_cut = false;
  line_.waited = 0;
  Pass(analyser);
  EXPECT_EQ(analyser.Status(), 1);
  EXPECT_EQ(line_.waited, 0);
}

TEST_F(DunmarTest, IsWhatItsConfigurationSaysOverModbusTcp) {
  OpenGateway();
  const std::tuple<const char*, int, const char*> cases[] = {{"", 1, ""},
                                                             {"NVkk", 1, "DVI1"},
                                                             {"G6kk", 66, "DVI1"},
                                                             {"Bi", 1, "DVI1 ANI"},
                                                             {"NJkk", 1, "DVI1 ANI"}};
  for (const auto& [model, status, offered] : cases) {
    ConfigureWith(device_, Format("<Model>%s</Model><MDWindow>Slicing</MDWindow>", model));
    PassOver(gateway_, device_);
    EXPECT_EQ(device_.Status(), status) << model;
    EXPECT_EQ(Offered(device_, "DVI1 ANI"), offered) << model;
  }
  EXPECT_EQ(device_.MaxDemandWindow(), 2);
  device_.ResetVariableValue(90);
  PassOver(gateway_, device_);
  EXPECT_EQ(device_.Status(), 1) << "a reset that cannot be sent is dropped";
}

TEST_F(DunmarTest, BeginsItsHistoryWhenAGatewayHasHeardIt) {
  OpenGateway();
  for (int i = 0; i < 2; ++i) SaveBehindGateway(device_, 0, 0);
  for (const int watt_hours : {5'000'000, 5'002'000}) SaveBehindGateway(device_, 230, watt_hours);
  EXPECT_EQ(History({L"AET1", L"VI1"}), "- 230.000\n2.000 230.000\n");
}

TEST_F(DunmarTest, AveragesAnOutageBehindAGatewayBeforeItHasCounted) {
  OpenGateway();
  SaveBehindGateway(device_, 230, 0);
  for (const int volts : {230, 0}) PassBehindGateway(device_, volts, 0);
  SaveBehindGateway(device_, 220, 0);
  EXPECT_EQ(History({L"AET1", L"VI1"}), "- 230.000\n0.000 150.000\n");
}

TEST_F(DunmarTest, StoresNoDemandOfAGatewayThatLosesItRightBeforeARecord) {
  OpenGateway();
  SaveBehindGateway(device_, 230, 5'000'000);
  for (int address = 202; address < 256; address += 2) Set32(address, INT32_MAX);
  PassOver(gateway_, device_);
  Save(device_);
  EXPECT_EQ(History({L"MDMXT1"}), "0.000\n0.000\n");
}

TEST_F(DunmarTest, ReadsAndWritesItsSetUp) {
  const auto counters = [](int first) {
    std::string data;
    for (int i = 0; i < 6; ++i) data += Format("%09d", first + i);
    return data;
  };
  unit_.Say("RWHX3", counters(10));
  unit_.Say("RLHX3", counters(20));
  unit_.Say("RCHX3", counters(30));
  unit_.Say("RCA",
            "42000000250-000000100005x"
            "00000000000000000000000x0");
  unit_.Say("RCC",
            "01000000001"
            "40000000500");
  unit_.Say("RDA",
            "0121000000004"
            "0000000000000");
  unit_.Say("RFE", "000000900000000000");
  Pass(device_);
  QDDriverDeviceDunmar::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg));
  EXPECT_EQ(std::tuple(cfg.Model(), cfg.Card(), cfg.VoltageInput(), cfg.EnergyCounter(5, 1),
                       cfg.IsAlarm(0)),
            std::tuple(3, 3, 3, 23, false));

  cfg.SetEnergyCounterLoad(true);
  cfg.SetMaxDemandVar(26);
  unit_.Say("RPE", "1526");
  unit_.Say("TAR", "00061");
  EXPECT_EQ(
      Write(device_, cfg),
      "WRT00040011000100 WPE1526 "
      "WCEX3000000010000000020000000030000000012000000022000000032000000014000000024000000034 "
      "WCeX3000000011000000021000000031000000013000000023000000033000000015000000025000000035 "
      "WCA0142000000250-000000100005 WCC0240000000500 WDA010121000000004000000900 MBS");
  EXPECT_EQ(InfoOf(device_, L"MDMXT1").measure_units, kUnitsVoltAmpere);

  Pass(device_);
  ExpectReadings(device_, {{L"API1", PairAt(6)}});  // the new ratios gave it the high scale

  cfg.SetMaxDemandVar(20);
  unit_.Say("TAR", "00060");
  unit_.Say("WPE1520", "");
  EXPECT_EQ(Write(device_, cfg), "failed");
  Pass(device_);
  ExpectReadings(device_, {{L"API1", PairAt(6) / 1000}});  // but the ratios had arrived
  EXPECT_EQ(InfoOf(device_, L"MDMXT1").measure_units, kUnitsVoltAmpere);
}

using BoskTest = DunmarTest;

TEST_F(BoskTest, OffersWhatItsModelAndItsCardHave) {
  struct {
    const char *version, *card;
    int status;
    const char* offered;
  } cases[] = {
      {"B431", "00050", 66, nullptr},
      {"E231", "00020", 1, "MDIT1"},
      {"P431", "00050", 1, "AE AET1 NAET1 MDIT1 MDMXT1"},
      {"3230", "02310", 1, "AE AET1 AET3 MDIT1 MDMXT1 MDMXT2"},
      {"343C", "02310", 1, "AE AET1 AET3 NAET1 NCET3 MDIT1 MDMXT1 MDMXT2 DVI1 ANI"},
      {"h231", "00030", 1, "MDIT1 DVI1"},
  };
  for (const auto& c : cases) {
    unit_.Say("VER", c.version);
    unit_.Say("TAR", c.card);
    QDDriverDeviceBosk bosk;
    Configure(bosk);
    Pass(bosk);
    EXPECT_EQ(bosk.Status(), c.status) << c.version;
    if (!c.offered) continue;
    EXPECT_EQ(Offered(bosk, "AE AET1 AET3 NAET1 NCET3 MDIT1 MDMXT1 MDMXT2 DVI1 ANI"), c.offered)
        << c.version;
    ExpectReadings(bosk, {{L"HZI", PairAt(50) / 10}, {L"MDIT1", PairAt(218) / 1000}});
  }
}

TEST_F(BoskTest, TakesTheCodesOfItsDialogOverModbusTcp) {
  PolledInstrument network;
  for (const auto& [model, offered] :
       {std::pair("W6kk", ""), {"T8kk", "NAET2"}, {"T6k3", "DVI1 ANI"}, {"V8kk", "NAET2 DVI1"}}) {
    QDDriverDeviceBosk bosk;
    ConfigureWith(bosk, Format("<Model>%s</Model><Card>REDMAX</Card>", model));
    network.Pass(bosk);
    EXPECT_EQ(Offered(bosk, "NAET2 DVI1 ANI"), offered) << model;
  }
}

TEST_F(BoskTest, StoresAnOutageBehindAGatewayWhenItsCardCountsNothing) {
  OpenGateway();
  QDDriverDeviceBosk bosk;
  ConfigureWith(bosk, "<Card>485</Card>");
  for (int address = 0; address < 300; address += 2) Set32(address, -1);  // not heard yet
  PassOver(gateway_, bosk);
  Save(bosk);
  for (const int volts : {230, 0, 231}) SaveBehindGateway(bosk, volts, 0);
  EXPECT_EQ(History({L"VI1"}), "230.000\n0.000\n231.000\n");
}

TEST_F(BoskTest, HasOneTariffAndOneOutputInItsSetUp) {
  unit_.Say("VER", "E431");
  unit_.Say("TAR", "02510");
  unit_.Say("RWHX0", "000000001000000002");
  unit_.Say("RLHX0", "000000003000000004");
  unit_.Say("RCHX0", "000000005000000006");
  unit_.Say("RDA",
            "0121000000004"
            "0122000000005");
  unit_.Say("RFE", "000000900000000800");
  QDDriverDeviceBosk bosk;
  Configure(bosk);
  Pass(bosk);
  QDDriverDeviceBosk::CDeviceCfg cfg;
  ASSERT_TRUE(Read(bosk, cfg));
  EXPECT_TRUE(cfg.HasEnergy() && !cfg.HasThreeTariff() && cfg.IsAnalogOutput());
  cfg.SetEnergyCounterLoad(true);
  EXPECT_EQ(Write(bosk, cfg),
            "WRT00040011000100 WPE1521 WCE000000001000000003000000005 "
            "WCe000000002000000004000000006 WDA010121000000004000000900 MBS");
}

}  // namespace
