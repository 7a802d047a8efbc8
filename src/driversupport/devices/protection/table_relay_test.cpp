#include "driversupport/devices/common/relay_testing.h"
#include "driversupport/devices/protection/quenby.h"
#include "driversupport/devices/protection/rastel.h"
#include "tools/texts/locale_information.h"

namespace {

using Quenby = QDDriverDeviceQuenby;
using Rastel = QDDriverDeviceRastel;

std::string Text(const QDTableRelay::QDReconnectionSequence& sequence) {
  QDWString text;
  return WideToUtf8(QDTableRelay::ReconnectionSequenceString(sequence, text).View());
}

TEST(TableRelay, WritesDelaysAndCurrentsAsUsersReadThem) {
  SetupLocalize();
  QDWString text;
  for (const auto& [delay, shown] :
       {std::pair(750, L"750 ms"), {1000, L"1 s"}, {1500, L"1.5 s"}, {10000, L"10 s"}}) {
    EXPECT_STREQ(QDTableRelay::DelayTimeString(delay, text), shown);
  }
  EXPECT_STREQ(QDTableRelay::ThresholdCurrentString(0.03, text), L"0.03");
}

class QuenbyTest : public RelayTest<Quenby> {
 protected:
  QuenbyTest() {
    Put(3, {50, 1, 2, 6, 9, 0, 3, 12, 13, 0b0110, 0b1001, 2, 4, 5, 6, 70});
    Put32(19, 1'780'000'001);
    Put(21, {12});
  }
};

TEST_F(QuenbyTest, ReadsAndStoresItsChannels) {
  Put(25, {0x13, 65535, 20, 30, 40, 500, 600, 700, 800});
  Put(42, {0x2000});
  StoreAt(15);
  ExpectReadings(device_, {{L"AELI1", 65.535},
                           {L"AELI4", 0.04},
                           {L"AELD2", 0.6},
                           {L"DO2", 1},
                           {L"DO3", 0},
                           {L"DO0", 1},
                           {L"ST1", 1},
                           {L"ST2", 2},
                           {L"ST3", 0},
                           {L"STATUS", 1}});
  EXPECT_EQ(History({L"AELI2", L"AELI4"}), "0.02 0.04;");
  // As a gateway says while it is off: neither a leakage nor a trip, and no record.
  Put(25, {0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF});
  Put(42, {0xFFFF});
  Put32(19, 0xFFFFFFFF);
  StoreAt(30);
  EXPECT_EQ(History({L"AELI2", L"AELI4"}), "0.02 0.04;");
  EXPECT_FALSE(device_.HasValue(Index(L"AELI1")) || device_.HasValue(Index(L"ST1")));
  EXPECT_EQ(device_.Status(), kStatusNoCommunication);
  Put32(19, 1'780'000'001);
  Put(25, {0x13});  // back between two requests
  StoreAt(45);
  ExpectReadings(device_, {{L"ST1", 1}, {L"ST2", 2}, {L"ST3", 0}});
  EXPECT_EQ(device_.Threshold(2), 3);
  EXPECT_EQ(device_.Threshold(3), std::nullopt);  // beyond the table
  EXPECT_EQ(device_.DelayTime(2), 10000);
  EXPECT_EQ(device_.PreAlarmValue(), 60);

  Configure(
      "<Channels><Channel><Num>2</Num><Description>A&amp;B</Description></Channel></Channels>");
  EXPECT_TRUE(std::string(Info(L"RST2").title_xml).ends_with("A&amp;B</textStr>"));
  Put32(19, 1'800'000'000);
  Poll();
  EXPECT_EQ(device_.Status(), 66);
}

TEST_F(QuenbyTest, ShowsAThresholdThatSomebodySetAtItsKeys) {
  device_.identity_lasts_ = {};
  Poll();
  const GUID views = device_.DriverGUID();
  Poll();
  EXPECT_EQ(device_.DriverGUID(), views) << "they need not ask anew";
  Put(4, {5});
  Poll();
  EXPECT_EQ(device_.Threshold(0), 1);
  EXPECT_NE(device_.DriverGUID(), views);
}

TEST_F(QuenbyTest, TakesTheRelaysSequencesOrElseTheUsualOnes) {
  std::map<int, int> memory;
  relay_.pointers = [&](int, int pointer) { return std::pair(41, memory[pointer]); };
  Put32(19, 1'770'000'000);
  Poll();
  ASSERT_EQ(device_.ReconnectionSequenceTable().size(), 13u);
  EXPECT_EQ(Text(device_.ReconnectionSequenceTable()[5]), "6 - 2' (1), 4' (1), 8' (4) - 15'");

  memory = {{0, 30}, {2, 15}, {4, 20}, {6, 40}, {8, 300}};
  device_.Start();
  Poll();
  ASSERT_EQ(device_.ReconnectionSequenceTable().size(), 2u);
  EXPECT_EQ(Text(device_.ReconnectionSequenceTable()[1]), "30 - 20\" (1), 40\" (1), 5' (28) - 15'");
}

TEST_F(QuenbyTest, AsksForItsSequencesUntilTheyHaveComeAndThenNoMore) {
  std::map<int, int> memory = {{0, 30}, {2, 15}, {4, 20}, {20, 6}, {22, 5}, {24, 60}};
  relay_.pointers = [&](int, int pointer) { return std::pair(41, memory[pointer]); };
  Put32(19, 1'770'000'000);
  relay_.deaf_to = 40;
  Poll();
  EXPECT_EQ(device_.Status(), 1);
  relay_.deaf_to = -1;
  relay_.frames_to_loss = 15;  // within the second sequence
  Poll();
  EXPECT_TRUE(device_.ReconnectionSequenceTable().empty());
  relay_.silent = true;
  Poll();
  line_.waited = 0;
  Poll();
  EXPECT_LT(line_.waited, 1000) << "the others on its line wait";
  relay_.silent = false;
  EXPECT_TRUE(Poll().starts_with("40=20 "));  // goes on there
  ASSERT_EQ(device_.ReconnectionSequenceTable().size(), 3u);
  EXPECT_EQ(Text(device_.ReconnectionSequenceTable()[1]), "30 - 20\" (30) - 15'");

  Quenby::CChannelCfg channel(2);
  channel.SetThresholdIndex(4);
  EXPECT_FALSE(Ask(&Quenby::ServiceWriteChannel, channel).ends_with("failed"));
  EXPECT_EQ(Poll(), "");
}

TEST_F(QuenbyTest, KeepsEveryCommandUntilItArrives) {
  Poll();
  EXPECT_FALSE(Force(L"RST1", 0.5));
  relay_.deaf_to = 34;
  EXPECT_TRUE(Force(L"RST1", 0) && Force(L"RST3", 1));
  EXPECT_EQ(Poll(), "");
  relay_.deaf_to = -1;
  EXPECT_EQ(Poll(2), "34=1 34=1024 ");

  relay_.frames_to_loss = 0;
  device_.Work(line_);
  EXPECT_TRUE(Force(L"RST1", 1));
  relay_.writes = "";
  device_.Work(line_);
  EXPECT_EQ(relay_.writes, "34=256 ") << "one lost frame is no reason to wait";
  Poll();

  relay_.silent = true;
  EXPECT_TRUE(Force(L"RST1", 1) && Force(L"RST2", 1));
  Poll();
  line_.waited = 0;
  Poll();
  EXPECT_LT(line_.waited, 1000) << "the others on its line wait";
  relay_.silent = false;
  EXPECT_EQ(Poll(2), "34=256 34=512 ");
}

TEST_F(QuenbyTest, WritesItsSetUpWithinTheFrame) {
  Poll();
  Quenby::CDeviceCfg cfg;
  EXPECT_EQ(Ask(&Quenby::GetDeviceCfg, cfg), "");
  EXPECT_EQ(cfg.Version(), 12);
  cfg.SetChannelPolarity(1, 1);
  EXPECT_EQ(Ask(&Quenby::SetDeviceCfg, cfg),
            "35=0 3=[50,1,2,6,9,0,3,12,13,6,11,2,4,5,6,70] (1000) 35=65535 ");
  Poll();

  Quenby::CChannelCfg channel(2);
  EXPECT_EQ(Ask(&Quenby::ServiceReadChannel, channel), "");
  EXPECT_TRUE(channel.ReconnectionEnabled());
  channel.SetThresholdIndex(7);
  EXPECT_EQ(Ask(&Quenby::ServiceWriteChannel, channel), "failed");
  channel.SetThresholdIndex(1);  // 30 mA protect people: no delay
  EXPECT_EQ(Ask(&Quenby::ServiceWriteChannel, channel), "failed");
  channel.SetDelayIndex(0);
  EXPECT_EQ(Ask(&Quenby::ServiceWriteChannel, channel), "35=0 9=0 5=1 (1000) 35=65535 ")
      << "never 30 mA with a delay, wherever it ends";
  Poll();
  channel.SetDelayIndex(3);
  channel.SetThresholdIndex(4);
  EXPECT_EQ(Ask(&Quenby::ServiceWriteChannel, channel), "35=0 5=4 9=3 (1000) 35=65535 ");
  EXPECT_EQ(device_.Status(), 4);
  Poll();
  EXPECT_EQ(device_.Threshold(1), 0.5);
  Quenby::CChannelCfg unknown(4);
  EXPECT_EQ(Ask(&Quenby::ServiceReadChannel, unknown), "");
  EXPECT_EQ(Ask(&Quenby::ServiceWriteChannel, unknown), "") << "rows of a newer relay stay";
}

TEST_F(QuenbyTest, EndsAChangeOfItsLineAtItsOwnStation) {
  const auto change = [&](int station, int baud) {
    return Ask([&] { return device_.SetupDeviceCommunications(line_, station, baud); });
  };
  EXPECT_EQ(change(0, 0), "");
  EXPECT_EQ(change(0, 1200), "failed");
  EXPECT_EQ(change(0, 9600), "35=0 0=[1,2,0] (1000) 35=65535 ");
  EXPECT_EQ(change(7, 0), "35=0 0=[7,2,0] (1000) @7 35=65535 ");
}

class RastelTest : public RelayTest<Rastel> {
 protected:
  RastelTest() {
    Put(3, {50, 1, 3, 1, 5, 300, 1, 1});
    Put(13, {10, 2, 0, 13, 4, 18, 19, 0x11, 21, 22, 23, 24});
    relay_.pointers = [this](int address, int value) {
      if (!tables_.contains(address)) return std::pair(address, value);
      return std::pair(address, tables_[address].at(value >> 11));
    };
  }

  std::map<int, std::vector<int>> tables_ = {
      {34, {40, 80, 0}}, {35, {0}}, {45, {7, 4, 15, 2, 60, 2, 120}}, {46, {6}}};
};

TEST_F(RastelTest, PlainVariantHasAnOutputAndAPreAlarm) {
  Put32(11, 1'500'000'000);
  Put(36, {0x1000});
  EXPECT_EQ(Poll(), "");  // too old to be asked for its tables
  ExpectReadings(device_, {{L"AELI", 0.021}, {L"AELD", 0.022}, {L"DO1", 2}, {L"DO0", 1}});
  EXPECT_FALSE(Offers(L"ST") || Offers(L"RCPD"));
  EXPECT_EQ(device_.Threshold(), 0.1);
  EXPECT_EQ(device_.PreAlarmType(), 0);
  Force(L"RST", 1);
  EXPECT_EQ(Poll(), "25=65535 ");

  Put(13, {11});
  Rastel::CDeviceCfg cfg;
  Ask(&Rastel::GetDeviceCfg, cfg);
  EXPECT_EQ(Ask(&Rastel::SetDeviceCfg, cfg), "26=0 3=[50,1,3,1,5,300,1,1] (500) 26=65535 ");
  Poll();
  EXPECT_EQ(device_.PreAlarmType(), 2);
}

TEST_F(RastelTest, IsResetAlsoWhenItHasRefusedUntilItRestarted) {
  Put32(11, 1'500'000'000);
  EXPECT_EQ(ForceThroughARestart({{L"RST", 1}}), "25=65535 ");
}

TEST_F(RastelTest, ReconnectingVariantHasAStateAndCounters) {
  Put32(11, 1'510'000'000);
  Poll();
  ExpectReadings(device_, {{L"ST", 5}, {L"RCPD", 18}, {L"RCPM", 19}, {L"RCTD", 23}, {L"RCTM", 24}});
  EXPECT_FALSE(Offers(L"DO0") || Offers(L"DO1"));
  Put(36, {0x1000});
  Poll();
  ExpectReadings(device_, {{L"ST", 6}});
  EXPECT_EQ(Text(device_.ReconnectionDifferentialSequenceTable().at(12)), "6 - 8\" (6) - 15'");
  EXPECT_EQ(Text(device_.ReconnectionDifferentialSequenceTable().at(13)),
            "4 - 1' (2), 2' (2) - 15'");
  EXPECT_EQ(device_.ReconnectionShortCircuitSequenceTable().size(), 8u);

  Rastel::CDeviceCfg cfg;
  Ask(&Rastel::ServiceReadChannel, cfg);
  EXPECT_EQ(Ask(&Rastel::SetDeviceCfg, cfg),
            "26=0 3=[50,1,3] 9=[1,1] 14=2 16=[13,4] (500) 26=65535 ");
  EXPECT_EQ(Poll(), "");  // the tables are read once
  EXPECT_EQ(Ask(&Rastel::ServiceWriteChannel, cfg), "26=0 4=[1,3] (500) 26=65535 (5000) ");
  Poll();
  EXPECT_EQ(Ask(&Rastel::SetChannelCfg, cfg), "26=0 4=[1,3] (500) 26=65535 ");
  Poll();
  cfg.SetFiredCurrent(2);  // its table has two rows
  EXPECT_EQ(Ask(&Rastel::ServiceWriteChannel, cfg), "failed");
}

TEST_F(RastelTest, AsksAgainForTablesThatDidNotArrive) {
  Put32(11, 1'510'000'000);
  relay_.deaf_to = 35;
  Poll();
  EXPECT_EQ(device_.Status(), 1);
  EXPECT_EQ(device_.Threshold(), std::nullopt);
  EXPECT_TRUE(device_.ThresholdCurrentTable().empty());
  Rastel::CDeviceCfg cfg;
  EXPECT_EQ(Ask(&Rastel::ServiceWriteChannel, cfg), "failed");
  relay_.deaf_to = -1;
  Poll();
  EXPECT_EQ(device_.Threshold(), 0.08);
  EXPECT_EQ(device_.DelayTime(), 100);
}

}  // namespace
