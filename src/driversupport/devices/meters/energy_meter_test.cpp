#include "driversupport/devices/meters/energy_meter.h"

#include "driversupport/devices/common/korvex_testing.h"
#include "driversupport/devices/common/model_testing.h"
#include "testing/wait_for.h"

namespace {

// Four quadrants, partial counters and both outputs.
template <typename Device, uint32_t kCode>
class Meter : public ModelTest<Device> {
 protected:
  Meter() {
    this->Set32(10000, kCode * 10'000'000 + 9'999'999);
    this->Set(1106, 1);
    this->Set(1109, 1);
    for (int coil : {10004, 10005}) this->unit_.Set(this->kCoils, coil, 1);
  }
  int Identify() {
    this->device_.Start();
    this->Pass();
    return this->Pass();
  }
};
using Ulvane = Meter<QDDriverDeviceUlvane, 426>;
using Sorvan = Meter<QDDriverDeviceSorvan, 101>;

TEST_F(Ulvane, ReadsEveryValueFromItsPlace) {
  unit_.Set(kCoils, 1, 1);
  Pass();
  EXPECT_EQ(device_.NVars(), 28);
  ExpectReadings(device_, {{L"AE", 0.01},
                           {L"NAE", 1310.75},
                           {L"IE", 2621.49},
                           {L"NCE", 3932.23},
                           {L"NIE", 5242.97},
                           {L"CE", 6553.71},
                           {L"PAE", 31457.77},
                           {L"PNIE", 36700.73},
                           {L"PCE", 38011.47},
                           {L"DO1", 1},
                           {L"DO2", 0}});
  Force(L"DO1", 1);
  Force(L"DO2", 0);
  Pass();
  EXPECT_TRUE(instrument_.Coil(0));
  EXPECT_FALSE(instrument_.Coil(1));
}

TEST_F(Ulvane, OffersAndAsksForWhatTheMeterHas) {
  Set32(1110, 1000);
  Set(1106, 0);
  EXPECT_EQ(Identify(), 3);
  EXPECT_FALSE(Offers(L"DO1") || Offers(L"NAE") || Offers(L"PNAE"));
  EXPECT_TRUE(Offers(L"DO2") && Offers(L"PAE") && Offers(L"NAEB"));
  unit_.Set(kCoils, 10005, 0);
  Set(1109, 0);
  EXPECT_EQ(Identify(), 1);
  EXPECT_EQ(device_.Flags(), 0x76u);
  Set32(10000, 4'259'999'999);
  Identify();
  EXPECT_EQ(device_.Status(), 66);
}

TEST_F(Ulvane, StoresAllThatItCanCount) {
  const std::pair<int, uint32_t> records[] = {{0, 500'000'000}, {15, 999'999'900}, {30, 500}};
  for (const auto& [minute, hundredths] : records) {
    Set32(0, hundredths);
    Store(minute);
  }
  EXPECT_EQ(History({L"AE", L"AEE"}), "- 5000000.00;4999999.00 9999999.00;6.00 5.00;");
}

TEST_F(Ulvane, CountsOnceWhatAClockThatWasAheadHasStoredToo) {
  int hundredths = 0;
  for (const int minute : {60, 75, 90, 0, 15, 30, 45, 60, 75, 90, 105}) {
    const bool silent = minute == 75 && hundredths > 300;
    Set32(0, hundredths += 100);
    silent ? device_.DoOneHzCall(At(minute)) : Store(minute);
  }
  EXPECT_EQ(History({L"AE"}), "-;1.00;1.00;1.00;1.00;2.00;1.00;");
}

TEST_F(Ulvane, CountsOnceWhenTheClockIsSetBackIntoASilence) {
  Set32(0, 100);
  Store(0);
  for (const int minute : {15, 30, 45, 60}) device_.DoOneHzCall(At(minute));
  int hundredths = 500;
  for (const int minute : {75, 90, 45, 60, 75, 90, 105}) {
    Set32(0, hundredths += 100);
    Store(minute);
  }
  EXPECT_EQ(History({L"AE"}), "-;5.00;1.00;4.00;1.00;");
}

TEST_F(Ulvane, CountsNothingAtAnExchangeWhileTheClockWasAhead) {
  int hundredths = 0;
  for (const int minute : {0, 15, 90, 30, 45, 60, 75, 90, 105}) {
    if (minute == 90 && hundredths < 300) {
      Set32(10000, 4'260'000'001);
      Identify();
      hundredths = 5'000'000;
    }
    Set32(0, hundredths += 100);
    Store(minute);
  }
  EXPECT_EQ(History({L"AE"}), "-;1.00;-;1.00;1.00;1.00;1.00;1.00;");
}

TEST_F(Ulvane, TellsItsNumberBeforeTheCounterOfAnotherNewMeterIsTaken) {
  Set32(0, 1'000);
  Identify();
  Set32(10000, 4'260'000'001);
  Set32(0, 6'000);
  Pass();
  EXPECT_EQ(device_.SerialNumber(), 4'260'000'001u);
}

TEST_F(Ulvane, CountsGeneratedEnergyWheneverItHasIt) {
  const struct {
    int minute, quadrants, hundredths;
  } records[] = {{0, 2, 0}, {15, 4, 5'000'000}, {30, 4, 5'000'100}, {45, 2, 0}, {60, 4, 5'000'300}};
  for (const auto& record : records) {
    Set(1106, record.quadrants == 4);
    Identify();
    Set32(0, 100 * (record.minute + 1));
    Set32(2, record.hundredths);
    Store(record.minute);
  }
  EXPECT_EQ(History({L"AE", L"NAE"}), "- -;15.00 -;15.00 1.00;15.00 -;15.00 2.00;");
}

TEST_F(Ulvane, GoesOnWithAFileOfThousandths) {
  WriteFile({0x1000 | 46}, {{100}, {112.5}});
  Set32(0, 12000);
  Store(30);
  EXPECT_EQ(History({L"AE", L"AEB"}), "- -;12.50 100.00;7.50 112.50;");
}

TEST_F(Ulvane, WritesBackWhatItReadAndIsIdentifiedAgain) {
  const Registers setup = {1, 1101, 1102, 2, 1104, 1105, 1, 1107, 0, 1, 0, 0, 3, 1113, 1114, 1115};
  for (int i = 0; i < 16; ++i) instrument_.Set(1100 + i, setup[i]);
  Set32(1400, 0x30312E32);
  Set(1402, 0x3361);
  for (int coil : {10012, 10014, 10015}) unit_.Set(kCoils, coil, 1);
  Pass();
  QDDriverDeviceUlvane::CDeviceCfg cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  EXPECT_EQ(cfg.Version(), 123);
  EXPECT_EQ(cfg.VoltageInput(), 5);
  EXPECT_EQ(cfg.PrimaryCurrent(), 2 * 65536 + 1104);
  EXPECT_EQ(cfg.ReactiveOutPulses(), 3 * 65536 + 1113);
  EXPECT_TRUE(cfg.HideReactive() && !cfg.HidePartial());

  const int before = unit_.Requests();
  ASSERT_TRUE(Serve([&] { return device_.SetDeviceCfg(cfg); }));
  EXPECT_EQ(unit_.Requests() - before, 13);
  EXPECT_EQ(Written(1100, 16), setup);
  EXPECT_TRUE(instrument_.Coil(12003));
  EXPECT_EQ(device_.Status(), 4);
  Set(1106, 0);
  Pass();
  EXPECT_FALSE(Offers(L"NAE"));
}

TEST_F(Ulvane, HasItsWholeSetUpThoughItStartsAnewMeanwhile) {
  Pass();
  constexpr int kRequests = 13;  // the last one makes it take over the others
  for (const int lost : {5, kRequests}) {
    int requests = 0;
    ScriptedUnit restarting(1, [&](const Bytes& request) {
      constexpr int kWriteCoil = 5, kWrite = 16;
      const bool writes = request[0] == kWriteCoil || request[0] == kWrite;
      if (!writes || ++requests != lost) return unit_.Answer(request);
      for (int i = 0; i < 16; ++i) unit_.Set(kHolding, 1100 + i, 9);  // not yet taken over
      return Bytes();
    });
    InstantLine line(restarting);
    QDDriverDeviceUlvane::CDeviceCfg cfg;
    cfg.SetPrimaryCurrent(1000);
    EXPECT_TRUE(WhilePolled(device_, line, [&] { return device_.SetDeviceCfg(cfg); }));
    EXPECT_EQ(Written(1103, 2), (Registers{0, 1000})) << lost;
    EXPECT_EQ(std::ranges::count(Written(1100, 16), 9), 0) << lost;
    EXPECT_LE(requests, 2 * kRequests + 1);
  }
}

TEST_F(Ulvane, ChangesItsLine) {
  Set(1001, 4);
  EXPECT_TRUE(device_.SetupDeviceCommunications(instrument_.connection, 0, 19200));
  EXPECT_FALSE(instrument_.Coil(12003));
  EXPECT_TRUE(device_.SetupDeviceCommunications(instrument_.connection, 9, 2400));
  EXPECT_EQ(Written(1000, 5), (Registers{9, 1, 0, 1, 0}));
  EXPECT_TRUE(instrument_.Coil(12003));
}

TEST_F(Sorvan, ReadsEveryValueFromItsPlace) {
  Set(1117, 1);
  unit_.Set(kCoils, 0, 1);
  unit_.Set(kCoils, 20, 1);
  EXPECT_EQ(Identify(), 7);
  ExpectReadings(device_, {{L"CE", 6553.71},
                           {L"AET1", 7864.45},
                           {L"IET2", 18350.37},
                           {L"NCET3", 27525.55},
                           {L"CET3", 30147.03},
                           {L"PAE", 31457.77},
                           {L"DO1", 1},
                           {L"DO2", 0},
                           {L"ACTTARIFF", 1}});
  EXPECT_FALSE(Offers(L"C1") || Offers(L"DI2"));
  EXPECT_EQ(device_.NVars(), 91);
  EXPECT_EQ(Index(L"CET1B"), 29u);
  EXPECT_EQ(Index(L"NIET3E"), 71u);
}

TEST_F(Sorvan, CountsPulsesWithTheirDecimals) {
  Set(1121, 2);
  Set(1122, 1);
  Set32(60, 123456);
  EXPECT_EQ(Identify(), 5);
  ExpectReadings(device_, {{L"C1", 1234.56}, {L"DI2", 1}});
  EXPECT_FALSE(Offers(L"AET1") || Offers(L"DI1") || Offers(L"C2"));
  EXPECT_FALSE(Force(L"C1", 1) || Force(L"DI2", 1));
  Store(0);
  Set32(60, 123457);
  Set32(10, 700'099);
  Store(15);
  EXPECT_EQ(History({L"C1", L"C1E", L"CE"}), "- 1234.56 -;0.01 1234.57 447.28;");
}

TEST_F(Sorvan, CountsOnInAFileOfOtherDecimals) {
  Set(1121, 2);
  Set32(60, 123457);
  EXPECT_EQ(Identify(), 5);
  Store(0);
  Set(1121, 1);
  Set32(60, 12347);
  EXPECT_EQ(Identify(), 5);
  Store(15);
  EXPECT_EQ(History({L"C1", L"C1E"}), "- 1234.57;- 1234.70;");
}

TEST_F(Sorvan, GainsNothingByOtherDecimalsThatAreSetBetweenTwoChecks) {
  Set(1121, 1);
  Set32(60, 1234);
  EXPECT_EQ(Identify(), 5);
  Store(0);
  Set(1121, 2);
  Set32(60, 12340);  // no water runs meanwhile
  Store(15);
  Set(1121, 1);
  Set32(60, 1234);
  Store(30);
  Set32(60, 1239);
  Store(45);
  EXPECT_EQ(History({L"C1", L"C1E"}), "- 123.40;- 123.40;- 123.40;0.50 123.90;");
}

TEST_F(Sorvan, GainsNothingWhenItKeepsItsDigitsWithOtherDecimals) {
  Set(1121, 1);
  Set32(60, 1000);
  EXPECT_EQ(Identify(), 5);
  Store(0);
  Set32(60, 1300);
  Store(15);
  Set(1121, 2);  // from now on it counts ten times as many
  Set32(60, 4300);
  Store(30);
  Set32(60, 7300);
  Store(45);
  EXPECT_EQ(History({L"C1", L"C1E"}), "- 100.00;30.00 130.00;- 43.00;30.00 73.00;");
}

TEST_F(Sorvan, LoadsTariffsAndWholeCountsOfOlderFiles) {
  WriteFile({0x1000 | 2010, 0x1000 | 1751}, {{10, 1234}, {25, 1240}});
  EXPECT_EQ(History({L"CET2", L"CET2B", L"C2"}), "- - -;15.00 10.00 6.00;");
}

TEST_F(Sorvan, WritesFixedRatiosAndItsInputs) {
  const Registers inputs = {0, 0, 1, 2, 3, 1, 4, 5, 2, 0};
  for (int i = 0; i < 10; ++i) instrument_.Set(1117 + i, inputs[i]);
  Pass();
  QDDriverDeviceSorvan::CDeviceCfg cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  EXPECT_TRUE(!cfg.WorkingMode() && cfg.Input1Mode() && !cfg.Input2Mode() &&
              cfg.CurrentDirection());
  EXPECT_EQ(cfg.Input2Pulses(), 4 * 65536 + 5);
  ASSERT_TRUE(Serve([&] { return device_.SetDeviceCfg(cfg); }));
  EXPECT_EQ(Written(1100, 6), (Registers{0, 1, 1, 0, 1, 5}));
  EXPECT_EQ(Written(1117, 10), inputs);
}

TEST_F(Sorvan, TakesItsSetUpThoughRepliesGetLost) {
  Pass();
  unit_.Misbehave([request = 0]() mutable {
    constexpr int kNoReplyToGateway = 11;
    return std::pair(++request % 3 ? SimulatedUnit::kException : SimulatedUnit::kHealthy,
                     kNoReplyToGateway);
  });
  QDDriverDeviceSorvan::CDeviceCfg cfg;
  EXPECT_TRUE(Serve([&] { return device_.SetDeviceCfg(cfg); }));
  EXPECT_TRUE(instrument_.Coil(12003));
}

TEST(SorvanReset, IsFramedByTheGuardAlsoWhenItFails) {
  const QDMeridaneSetup setup;
  std::mutex mutex;
  Registers coils;  // negative: switched off
  ScriptedUnit unit(1, [&](const Bytes& request) {
    const int coil = request[1] << 8 | request[2];
    const std::lock_guard lock(mutex);
    if (request[0] == 5) coils.push_back(request[3] ? coil : -coil);
    return request[0] != 5 || coil == 2101 ? Bytes{uint8_t(request[0] | 0x80), 4} : request;
  });
  SimulatedLine line(kModbusTcp);
  line.Add(unit);
  ASSERT_TRUE(line.OpenTcp());
  XmlDocument cfg;
  ASSERT_TRUE(cfg.Parse("<Line><Address>127.0.0.1</Address><TimeOut>5000</TimeOut></Line>"));
  cfg.Root()->SetValue(L"Socket", line.Port());
  QDDriverDeviceSorvan device;
  Configure(device);
  QDDriverConnectionModbusTCP connection;
  connection.Add(&device);
  ASSERT_TRUE(connection.LoadCfg(*cfg.Root()) && connection.Start());
  ASSERT_TRUE(WaitFor([&] { return device.Status() == 34; }));

  EXPECT_TRUE(device.SendDeviceReset(2103));
  EXPECT_FALSE(device.SendDeviceReset(2101));
  EXPECT_TRUE(device.SendDeviceReset(2100));
  const std::lock_guard lock(mutex);
  EXPECT_EQ(coils, (Registers{11000, 2103, -11000, 11000, 2101, -11000, 2100}));
}

}  // namespace
