// Dovrin, Elmara, Fennick and Wendra.
#include "driversupport/devices/common/model_testing.h"
#include "driversupport/devices/meters/dovrin.h"
#include "driversupport/devices/meters/wendra.h"
#include "driversupport/devices/modules/elmara.h"
#include "driversupport/devices/modules/fennick.h"

namespace {

using Dovrin = ModelTest<QDDriverDeviceDovrin>;

TEST_F(Dovrin, ShowsItsStateAndTakesTwoCommands) {
  unit_.Set32(kHolding, 10000, 901'999'999);
  Store(0);
  ExpectReadings(device_, {{L"RC", 1}, {L"RN", 2}, {L"RT", 3}, {L"ST", 4}});
  QDStdFile file;
  EXPECT_FALSE(file.Open(L"C:\\data\\2024\\05\\Line 1 05-2024.std", true));
  EXPECT_EQ(Info(L"ST").enum_codes, (Registers{0, 1, 2, 4, 8, 10}));
  EXPECT_EQ(Info(L"ST", true).enum_codes, (Registers{16, 17}));

  EXPECT_FALSE(Force(L"ST", 1)) << "no command";
  EXPECT_EQ(Pass(), 1);
  Force(L"ST", 17.7);
  Pass();
  EXPECT_TRUE(!instrument_.Coil(0) && instrument_.Coil(1));
  EXPECT_TRUE(device_.SetupDeviceCommunications(instrument_.connection, 9, 0));
  EXPECT_EQ(Written(0, 1), Registers{9});

  unit_.Set32(kHolding, 1400, 0x61626364);
  unit_.Set32(kHolding, 1402, 0x65666768);
  QDDriverDeviceDovrin::CDeviceCfg cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  EXPECT_STREQ(cfg.Version(), L"abcdef");
}

using Elmara = ModelTest<QDDriverTCPDeviceElmara>;

TEST_F(Elmara, ReadsAndNamesItsInputs) {
  Configure(
      "<Inputs><Input><Num>50</Num><Description>Old</Description></Input><Input><Num>51</Num></"
      "Input>"
      "<Other><Num>50</Num><Description>Door</Description></Other><Input><Num>2</Num></Input></"
      "Inputs>");
  unit_.Set(kHolding, 3, 0xFFFE);
  Pass();
  ExpectReadings(device_, {{L"DI1", 0}, {L"DI17", 1}, {L"DI34", 1}, {L"DI49", 0}, {L"DI50", 1}});
  EXPECT_STREQ(Info(L"DI50").title_xml, "<textStr>Door</textStr>");
  EXPECT_STREQ(Info(L"DI2").title_xml,
               "<textParams><textId>IDS_32066</textId><paramInteger>2</paramInteger></textParams>");
  ASSERT_TRUE(device_.SaveCfg(*cfg_.Root()));
  EXPECT_EQ(cfg_.Node(L"Inputs")->Size(), 50);
  EXPECT_EQ(cfg_.Value(L"Inputs/Input?Num=50?/Description"), L"Door");
}

using Fennick = ModelTest<QDDriverDeviceFennick>;

TEST_F(Fennick, ReadsStatesAndCommandsFromTwoHalvesOfARegister) {
  Set(1000, 0x1C07);
  Pass();
  EXPECT_EQ(device_.Status(), 66);
  Set(1000, 0x1B07);
  Set(41, 0x09F1);
  Pass();
  ExpectReadings(device_, {{L"DI1", 0}, {L"DI6", 1}, {L"DO1", 1}, {L"DO2", 0}, {L"DO4", 1}});

  Force(L"DO2", 1.7);
  unit_.Misbehave(SimulatedUnit::kException, 4, 1);
  Pass();
  EXPECT_EQ(Written(41, 1), Registers{0x00F3});
  Force(L"DO1", 0.4);
  Force(L"DO3", 1);
  Pass();
  EXPECT_EQ(Written(41, 1), Registers{0x0004});

  QDDriverDeviceFennick::CDeviceCfg cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  EXPECT_EQ(std::pair(cfg.Model(), cfg.Version()), std::pair(27, 7));
  Configure(
      "<Outputs><Output><Num>4</Num><Description>Fan</Description></Output><Output><Num>5</"
      "Num><Description>None</Description></Output></Outputs>");
  EXPECT_STREQ(Info(L"DO4").title_xml, "<textStr>Fan</textStr>");
}

TEST_F(Fennick, SwitchesAnOutputAlsoWhileItsNeighbourIsRefused) {
  ScriptedUnit locked(1, [this](const Bytes& request) {
    if (request[0] != 6) return unit_.Answer(request);
    if ((request[4] & 4) != 0) return Bytes{0x86, 3};
    Set(41, request[4]);
    return request;
  });
  PolledInstrument instrument(locked);
  Set(1000, 0x1B07);
  Set(41, 0);
  for (const wchar_t* output : {L"DO2", L"DO3", L"DO4"}) Force(output, 1);
  instrument.Pass(device_);
  EXPECT_EQ(Written(41, 1), Registers{0x000A});
}

// Its first reading of the outputs gets the late content of another register.
TEST_F(Fennick, SwitchesOnlyWhatWasForcedAfterAWrongReading) {
  int reads = 0;
  ScriptedUnit late(1, [&](const Bytes& request) {
    const bool outputs = request[0] == 4 && request[2] == 41;
    return outputs && ++reads == 1 ? Bytes{4, 2, 0x0F, 0x0F} : unit_.Answer(request);
  });
  PolledInstrument instrument(late);
  Set(1000, 0x1B07);
  Set(41, 0x0202);
  Force(L"DO1", 1);
  instrument.Pass(device_);
  EXPECT_EQ(Written(41, 1), Registers{0x0003});
}

using Wendra = ModelTest<QDDriverDeviceWendra>;

TEST_F(Wendra, ScalesItsCurrentByItsTransformer) {
  Set(1, 95);
  Set(2, 2468);
  Set(110, 6);
  Set(113, 0x8004);
  for (const auto& [primary, current] :
       {std::pair(9, 24.68), {10, 246.8}, {99, 246.8}, {100, 2468}}) {
    Set(101, primary);
    device_.Start();
    EXPECT_EQ(Pass(), 11);
    ExpectReadings(device_, {{L"AI", current}});
  }
  ExpectReadings(device_, {{L"COSI", 0.95},
                           {L"DAI", 3},
                           {L"QUADRANT", 4},
                           {L"ALARM", 7},
                           {L"DO0", 1},
                           {L"DO1", 0},
                           {L"DO3", 1},
                           {L"DO6", 0}});
  EXPECT_FALSE(Offers(L"DO7"));
  Set(2, 0xFFFF);  // as a gateway says that has lost it
  Pass();
  EXPECT_FALSE(device_.HasValue(Index(L"AI")));
  Set(1, 50);
  Set(2, 2468);
  device_.Start();
  Store(0);
  EXPECT_EQ(History({L"AI", L"DAI", L"COSI"}), "2468.00 3.00 0.50;");

  Set(102, 2);
  Set(103, 1250);
  QDDriverDeviceWendra::CDeviceCfg cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  EXPECT_EQ(cfg.FirstCapacitorCurrent(), 12.5);
  EXPECT_EQ((Registers{cfg.PrimaryCurrent(), cfg.VoltagePhase(), cfg.ConnectionSequence(),
                       cfg.DistortionFactor(), cfg.ConnectionTime(), cfg.DisconnectionTime(),
                       cfg.CapacitorsNumber()}),
            (Registers{100, 104, 105, 107, 108, 109, 6}));
}

TEST_F(Wendra, StoresNoCurrentOfTheFormerTransformer) {
  Set(2, 100);
  Set(101, 50);
  Store(0);
  Pass();
  Set(101, 150);
  Store(15);
  EXPECT_EQ(History({L"AI"}), "10.00;100.00;");
}

TEST_F(Wendra, AsksAgainHowManyStepsItHasWhenTheReplyWasLost) {
  Set(110, 6);
  unit_.Misbehave([request = 0]() mutable {
    constexpr int kNoReplyToGateway = 11;
    return std::pair(++request == 2 ? SimulatedUnit::kException : SimulatedUnit::kHealthy,
                     kNoReplyToGateway);
  });
  Pass();
  EXPECT_TRUE(Offers(L"DO6"));
  EXPECT_FALSE(Offers(L"DO7"));
}

}  // namespace
