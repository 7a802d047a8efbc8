#include "driversupport/devices/protection/ostrak.h"

#include "driversupport/devices/common/relay_testing.h"

namespace {

using Relay = QDLoggingRelay;

template <typename Device>
class LoggingRelayTest : public RelayTest<Device> {
 protected:
  explicit LoggingRelayTest(uint32_t model) {
    for (int i = 2; i < 600; ++i) this->Put(i, {i});
    this->Put32(10000, model);
    this->Put(27, {0});
    this->Put(258, {1});
    this->Put(259, {1, 2, 2, 1, 0, 7, 1, 1, 25, 300, 30});
    this->Put(520, {0, 1, 0, 0, 0, 0, 0, 0, 1, 0});
  }

  // With a driver that knows nothing but the files.
  void PollAfterRestart() {
    Device restarted;
    ::Configure(restarted);
    for (int i = 0; i < 8; ++i) {
      while (restarted.Work(this->line_) == 1) {
      }
    }
  }
};

struct OstrakTest : LoggingRelayTest<QDDriverDeviceOstrak> {
  OstrakTest() : LoggingRelayTest(395'999'999) {}
};
struct PelmarTest : LoggingRelayTest<QDDriverDevicePelmar> {
  PelmarTest() : LoggingRelayTest(338'000'000) {}
};

TEST_F(OstrakTest, ReadsTheChannelsThatItHas) {
  StoreAt(15);
  ExpectReadings(device_, {{L"AELI1", 0.002},
                           {L"ST8", 17},
                           {L"AELD2", 0.02},
                           {L"DO3", 33},
                           {L"DO0", 18},
                           {L"WM", 28},
                           {L"RFC4", 547},
                           {L"STATUS", 1}});
  EXPECT_EQ(History({L"AELI8"}), "0.01;");
  EXPECT_TRUE(!Offers(L"AELI5") && !Offers(L"RFC5") && Offers(L"HST5"));
  EXPECT_EQ(device_.ChannelType(5), 1);
  EXPECT_DOUBLE_EQ(device_.ChannelThreshold(0), 0.025);
  EXPECT_DOUBLE_EQ(device_.ChannelThreshold(1), 0.3);
  EXPECT_DOUBLE_EQ(device_.ChannelThreshold(2), 0.3);
  EXPECT_TRUE(device_.ChannelIsLatch(1));
  EXPECT_EQ(Info(L"AELI1").user_unit_factor, -3);
  EXPECT_EQ(Info(L"ST1", true).enum_codes, Registers{16});
  EXPECT_EQ(Info(L"DO8").enum_codes, (Registers{0, 1}));

  Put32(10000, 396'000'000);
  device_.Start();
  Poll();
  EXPECT_EQ(device_.Status(), 66);
}

TEST_F(OstrakTest, FramesTripsButNotResets) {
  Poll();
  EXPECT_TRUE(Force(L"ST4", 16));
  EXPECT_FALSE(Force(L"ST3", 3)) << "no command";
  EXPECT_EQ(Poll(), "772=65535 ");
  Force(L"RFC2", 1), Force(L"RFC6", 1), Force(L"RFC6", 0);  // the newest request counts
  relay_.deaf_to = 777;
  EXPECT_EQ(Poll(), "");
  relay_.deaf_to = -1;
  EXPECT_EQ(Poll(), "777=65535 545=1 549=0 778=65535 ");
  device_.ResetAllChannels();
  EXPECT_EQ(Poll(2), "768=65535 ");
}

TEST_F(OstrakTest, BringsTripsAndThresholdsThroughTheLossOfAnyFrame) {
  std::map<int, int> edited;  // what it takes over only when it is told to
  relay_.pointers = [&](int address, int value) {
    if (address == 778) {
      for (const auto& [changed, to] : edited) relay_.Set(kInput, changed, to);
    }
    address < 777 ? void(edited[address] = value) : edited.clear();
    return std::pair(3000, value);
  };
  constexpr int kFrames = 10;
  for (int i = 0; i < 2 * kFrames; ++i) {
    SCOPED_TRACE(i);
    relay_.frames_to_loss = -1;
    Put(267, {25});
    Put(544, {0});
    Poll();
    relay_.only_answer_lost = i % 2;
    relay_.frames_to_loss = i / 2;
    Relay::CChannelCfg cfg(1);
    cfg.SetThreshold(300), cfg.SetDelay(400);
    EXPECT_EQ(Ask([&] { return device_.ServiceWriteChannel(cfg); }).ends_with("failed"), false);
    EXPECT_EQ(relay_.Get(kInput, 267), 300);

    relay_.frames_to_loss = -1;
    Poll();
    relay_.frames_to_loss = i / 2;
    Force(L"RFC1", 1);
    Poll(3);
    EXPECT_EQ(relay_.Get(kInput, 544), 1);
  }
}

TEST_F(OstrakTest, TellsThatASetUpWasNotTakenOver) {
  Poll();
  relay_.deaf_to = 778;
  Relay::CChannelCfg cfg(1);
  cfg.SetThreshold(300), cfg.SetDelay(400);
  EXPECT_EQ(Ask(&Relay::ServiceWriteChannel, cfg), "777=65535 267=300 275=400 779=65535 failed");
  Force(L"RFC1", 1);
  EXPECT_TRUE(Poll().ends_with("777=65535 544=1 779=65535 "));
  relay_.deaf_to = -1;
  EXPECT_EQ(Poll(), "777=65535 544=1 778=65535 ");
}

TEST_F(OstrakTest, IsTrippedAlsoWhenItHasRefusedUntilItRestarted) {
  EXPECT_EQ(ForceThroughARestart({{L"RFC1", 1}, {L"ST2", 16}}),
            "770=65535 777=65535 544=1 778=65535 ");
}

TEST_F(OstrakTest, SetsItsClockToLocalTime) {
  Poll();
  const uint32_t before = PackRelayTime(QDDateTime::LTC());
  const std::string line = Ask([&] { return device_.SendDeviceClock(); });
  EXPECT_TRUE(line.starts_with("777=65535 0=[") && line.ends_with("] 778=65535 ")) << line;
  const uint32_t sent = relay_.Get(kHolding, 0) * 65536u + relay_.Get(kHolding, 1);
  EXPECT_GE(sent, before);
  EXPECT_LE(sent, PackRelayTime(QDDateTime::LTC()));
}

TEST_F(OstrakTest, StoresEveryTripOnce) {
  std::string expected = "0.03 0.50;0.04 -;";
  LogTrip(0, 1, 30), LogTrip(0, 2, 500), LogTrip(0, 1, 40), LogTrip(1, 1, 999, 1);
  const auto add = [&](int first, int last) {
    for (int i = first; i <= last; ++i) {
      LogTrip(i, 1, 10 * i);
      expected += Format("%.2f -;", i / 100.0);
    }
  };
  add(4, 29);
  Poll();
  add(30, 30);  // comes while the driver still goes back
  Poll(3);
  EXPECT_EQ(History({L"HST1", L"HST2"}), expected);
  add(31, 110);  // round the ring's end
  Poll(5);
  PollAfterRestart();
  EXPECT_EQ(History({L"HST1", L"HST2"}), expected);
  add(111, 199);
  PollAfterRestart();
  EXPECT_EQ(History({L"HST1", L"HST2"}), expected);
}

TEST_F(OstrakTest, StoresTripsThatCameAfterItsClockWasPutBack) {
  LogTrip(600, 1, 30);
  Poll(3);
  LogTrip(0, 2, 500);
  LogTrip(60, 2, 400);
  PollAfterRestart();
  EXPECT_EQ(History({L"HST1", L"HST2"}), "- 0.50;- 0.40;0.03 -;");
}

TEST_F(OstrakTest, ReadsAFullRingOnce) {
  for (int i = 0; i < 100; ++i) LogTrip(i, 3, 100);
  Poll();
  LogTrip(100, 3, 100);  // takes the oldest slot before that was read
  Poll(8);
  EXPECT_EQ(std::ranges::count(History({L"HST3"}), ';'), 100);
  Put(27, {101});
  Poll();
  EXPECT_EQ(relay_.reads, "0+39 544+8 ");
}

TEST_F(OstrakTest, AddsToAFileThatHoldsOneTripASecond) {
  StdFileTemplate header("DrvOstrak", "Alpha", 1);
  header.AddRecordVariable(0x2000, 4000);
  header.AddRecordVariable(0x1000, 1782);
  ASSERT_TRUE(QDStdFile::Create(L"C:\\data\\2024\\05\\Line 1 05-2024.hst", header));
  LogTrip(0, 1, 30), LogTrip(0, 2, 500), LogTrip(1, 2, 600);
  Poll(3);
  EXPECT_EQ(History({L"HST1", L"HST2"}), "0.03 -;- 0.60;");
}

TEST_F(OstrakTest, WritesBackTheSetUpThatItRead) {
  Poll();
  Relay::CDeviceCfg cfg;
  EXPECT_EQ(Ask(&Relay::GetDeviceCfg, cfg), "");
  cfg.SendReconnection(true);
  EXPECT_EQ(
      Ask(&Relay::SetDeviceCfg, cfg),
      "777=65535 553=553 554=554 257=[257] 258=[1] 259=[1,2,2,1,0,7,1,1,"
      "25,300,30,270,271,272,273,274,275,276,277,278,279,280,281,282,"
      "283,284,285,286,287,288,289,290] 307=[43690] "
      "520=[0,1,0,0,0,0,0,0,1,0,1,1,1,1,1,1,1,1,1,1,1,1,1,1] "
      "555=[555,556,557,558,559,560,561,562,563,564,565,566,567,568,569,570] 552=552 778=65535 ");
  EXPECT_EQ(device_.Status(), 4);
  Poll();
  relay_.deaf_to = 554;
  EXPECT_EQ(Ask(&Relay::SetDeviceCfg, cfg), "777=65535 553=553 553=553 779=65535 failed");
  EXPECT_EQ(Ask([&] { return device_.SetupDeviceCommunications(line_, 9, 0); }),
            "777=65535 332=[9,19200,8,0,1] 778=65535 ");
}

TEST_F(OstrakTest, NeverDelaysWhatProtectsPeopleWhereverASetUpEnds) {
  for (const int work_mode : {0, 1}) {  // of the set-up: the relay is in the second
    for (const int lost : {259, 520, 555, 556}) {
      SCOPED_TRACE(testing::Message() << work_mode << " " << lost);
      Put(268, {300});
      Put(521, {1});
      Put(556, {400});
      Poll();
      Relay::CDeviceCfg cfg;
      EXPECT_EQ(Ask(&Relay::GetDeviceCfg, cfg), "");
      cfg.SetChannelWorkMode(1, work_mode);
      cfg.SetChannelThreshold(1, 30), cfg.SetChannelDelay(1, 1);
      cfg.SetChannelFirstModeDelay(1, 1), cfg.SetChannelSecondModeDelay(1, 1);
      relay_.deaf_to = lost;
      EXPECT_TRUE(Ask(&Relay::SetDeviceCfg, cfg).ends_with("failed"));
      relay_.deaf_to = -1;
      EXPECT_TRUE(relay_.Get(kInput, 268) == 300 || relay_.Get(kInput, 556) == 1);
    }
  }
}

TEST_F(OstrakTest, WritesOnlyWhatAChannelOffers) {
  const struct {
    int channel, threshold, delay, delay_off;
    const char* line;
  } cases[] = {
      {1, 300, 400, 0, "777=65535 267=300 275=400 778=65535 "},
      {1, 553, 554, 0, "777=65535 267=553 275=554 778=65535 "},  // the user's own
      {2, 3000, 400, 554, "777=65535 268=3000 556=400 564=554 778=65535 "},
      {2, 3000, 60000, 100, "777=65535 268=3000 556=60000 564=100 778=65535 "},
      {1, 300, 60000, 0, "failed"},
      {2, 3000, 400, 2, "failed"},
      // It protects people: no delay, also after a change of the work mode at the relay.
      {1, 30, 1, 0, "777=65535 275=1 555=1 267=30 778=65535 "},
      {1, 30, 400, 0, "failed"},
      {1, 30, 554, 0, "failed"},
      {3, 250, 400, 0, "failed"},
      {4, 270, 400, 0, "777=65535 270=270 278=400 778=65535 "},  // as the relay has it
      {9, 300, 400, 0, "failed"},
  };
  for (const auto& c : cases) {
    Poll();
    Relay::CChannelCfg cfg(c.channel);
    cfg.SetThreshold(c.threshold), cfg.SetDelay(c.delay), cfg.SetDelayOFF(c.delay_off);
    EXPECT_EQ(Ask(&Relay::ServiceWriteChannel, cfg), c.line);
  }
  Relay::CChannelCfg read(2);
  EXPECT_EQ(Ask(&Relay::GetChannelCfg, read), "");
  EXPECT_EQ((Registers{read.Threshold(), read.Delay(), read.ReconnectionType(), read.UserDelay()}),
            (Registers{3000, 60000, 317, 554}));
}

TEST_F(OstrakTest, TakesTheUsersCurrentAsItIs) {
  Put(268, {7500});
  Put(553, {7500});
  Poll();
  EXPECT_DOUBLE_EQ(device_.ChannelThreshold(1), 7.5);
}

TEST_F(OstrakTest, BeginsAnewTheMeanOfAChannelThatTheMonthsFileLacks) {
  StoreAt(15);
  Put(263, {1});
  Put(6, {1000});
  device_.Start();
  StoreAt(30);
  std::filesystem::remove_all(root_.Path() + "/drive_c/data");
  Put(6, {3000});
  StoreAt(45);
  EXPECT_EQ(History({L"AELI5"}), "3.00;");
}

TEST_F(OstrakTest, ShowsItsCurrentsInTheUsersUnit) {
  Poll();
  XmlDocument units;
  units.Parse("<u><Unit><Name>AEL</Name><Factor>-3</Factor><Decimals>1</Decimals></Unit></u>");
  device_.UpdateUserUnits(*units.Root());
  for (const wchar_t* name : {L"AELI2", L"AELD3"}) {
    EXPECT_EQ((Registers{Info(name).user_unit_factor, Info(name).user_decimals}),
              (Registers{-3, 1}));
  }
}

TEST_F(OstrakTest, WritesAChannelsDelayWhereItsWorkModeHasIt) {
  Poll();
  Relay::CChannelCfg cfg(3);
  cfg.SetThreshold(250), cfg.SetDelay(400), cfg.SetDelayOFF(100), cfg.SetWorkMode(1);
  EXPECT_EQ(Ask(&Relay::SetChannelCfg, cfg), "777=65535 269=250 557=400 565=100 778=65535 ");
  EXPECT_EQ(device_.Status(), 4);
  Poll();
  EXPECT_EQ(device_.Status(), 1);
}

TEST_F(PelmarTest, IsIdentifiedThoughOneOfItsRepliesIsLost) {
  Put(30, {510});
  constexpr int kFrames = 13;
  for (int lost = 1; lost < kFrames; ++lost) {
    relay_.frames_to_loss = lost;
    EXPECT_TRUE(device_.ReadVersion(line_, false)) << lost;
    EXPECT_LT(relay_.frames_to_loss, 0);
  }
}

TEST_F(PelmarTest, NeedsItsVersionAndHasNoWorkModes) {
  Put(30, {509});
  Poll();
  EXPECT_EQ(device_.Status(), 34);
  Put(30, {510});
  Poll();
  ExpectReadings(device_, {{L"AELI2", 0.003}, {L"STATUS", 1}});
  EXPECT_EQ(device_.ChannelWorkMode(1), 0);

  Put(256, {50, 70, 1});
  Relay::CDeviceCfg cfg;
  Ask(&Relay::GetDeviceCfg, cfg);
  EXPECT_EQ(Ask(&Relay::SetDeviceCfg, cfg),
            "777=65535 553=553 554=554 256=[50,70,1,1,2,2,1,0,7,1,1,"
            "25,300,30,270,271,272,273,274,275,276,277,278,279,280,281,282,"
            "283,284,285,286,287,288,289,290] 778=65535 ");
}

}  // namespace
