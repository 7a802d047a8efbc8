#include "driversupport/devices/modules/pulse_concentrator.h"

#include "driversupport/devices/common/model_testing.h"
#include "driversupport/devices/meters/energy_meter.h"
#include "driversupport/driver_variable.h"
#include "driversupport/forcing.h"
#include "testing/wait_for.h"

namespace {

constexpr char kFlowOn[] = "<Flows><Flow><Num>1</Num><Enabled>T</Enabled></Flow></Flows>";

class Yalden : public ModelTest<QDDriverDeviceYalden> {
 protected:
  Yalden() { Set32(0x3503, 903'999'999); }
  // A second in the life of the device, whose first counter then holds `count`.
  std::optional<double> Second(int second, uint32_t count) {
    Set32(0, count);
    if (second % 10 == 9) Pass();
    device_.DoOneHzCall(At(1, second));
    QDValue flow;
    return device_.ReadValue(Index(L"F1"), flow) ? std::optional(flow.Numeric()) : std::nullopt;
  }
};

TEST_F(Yalden, ReadsEveryValueFromItsPlace) {
  Configure("<Counters><Counter><Num>2</Num><Factor>0.5</Factor></Counter></Counters>");
  Set32(6, 0xFFFFFFFE);
  Set(0x2000, 0x0009);
  Set(0x1000, 0x0002);
  Pass();
  EXPECT_EQ(device_.NVars(), 30);
  ExpectReadings(device_, {{L"C1", 1},
                           {L"C2", 65537.5},
                           {L"C3", 262149},
                           {L"C4", 4294967294},
                           {L"DI1", 1},
                           {L"DI2", 0},
                           {L"DI4", 1},
                           {L"DO1", 0},
                           {L"DO2", 1}});
  EXPECT_FALSE(Offers(L"F1"));
  EXPECT_EQ(Info(L"DOP4").enum_codes, Registers{1});
  EXPECT_EQ(Info(L"DOP4").decimals, 0);
  EXPECT_EQ(Info(L"DI4").enum_codes, (Registers{0, 1}));
  EXPECT_EQ(Info(L"C4").maximum, 4294967295.0);

  Set32(0x3503, 904'000'000);
  device_.Start();
  Pass();
  EXPECT_EQ(device_.Status(), 66);
}

TEST_F(Yalden, ShowsNoSpikeAfterSilenceOrAPreset) {
  Configure(kFlowOn);
  int shown = 0;
  uint32_t count = 1'000'000;
  for (int second = 0; second < 300; ++second, count += 2) {
    unit_.Misbehave(
        second < 60 || second / 20 == 7 ? SimulatedUnit::kException : SimulatedUnit::kHealthy, 4);
    if (second == 225) {
      Force(L"C1", count = 9'000'000);
    }
    const std::optional<double> flow = Second(second, count);
    shown += flow.has_value();
    EXPECT_NEAR(flow.value_or(120), 120, 1e-9) << second;
    EXPECT_FALSE(flow && (second == 170 || second == 240)) << "begins anew";
  }
  EXPECT_GT(shown, 100);
}

TEST_F(Yalden, PresetsSwitchesAndPulses) {
  Configure("<Counters><Counter><Num>2</Num><Factor>10</Factor></Counter></Counters>");
  Set(0x1000, 0x0005);
  Pass();
  Force(L"C1", -1);
  Force(L"C2", 700010);  // in the user's unit
  Force(L"DO2", 1);
  Force(L"DO3", 0);
  Force(L"DOP1", 1);
  Force(L"DOP3", 0);
  Force(L"DOP4", 1);
  constexpr int kGatewayGotNoReply = 11;
  unit_.Misbehave(SimulatedUnit::kException, kGatewayGotNoReply, 3);  // each is tried again
  Pass();
  EXPECT_EQ(Written(0, 5), (Registers{0xFFFF, 0xFFFF, 1, 4465, 4}));
  EXPECT_EQ(Written(0x1000, 1), Registers{0x0003});
  EXPECT_EQ(Written(0x1500, 1), Registers{0x0009});
  EXPECT_EQ(Pass(), 3);
}

TEST_F(Yalden, SwitchesAnOutputAlsoWhileItsNeighbourIsRefused) {
  for (const uint8_t exception : {3, 4}) {  // a wrong value, a failure
    ScriptedUnit locked(1, [&](const Bytes& request) {
      return request[0] == 16 && (request.back() & 4) != 0 ? Bytes{0x90, exception}
                                                           : unit_.Answer(request);
    });
    PolledInstrument instrument(locked);
    for (const int address : {0x1000, 0x1500}) Set(address, 0);
    for (const wchar_t* output : {L"DO2", L"DO3", L"DOP3", L"DOP4"}) Force(output, 1);
    instrument.Pass(device_);
    EXPECT_EQ(Written(0x1000, 1), Registers{0x0002});
    EXPECT_EQ(Written(0x1500, 1), Registers{0x0008});
  }
}

TEST_F(Yalden, ProposesACounterWithAllItsDecimals) {
  Configure(
      "<Counters><Counter><Num>1</Num><Factor>0.5</Factor></Counter>"
      "<Counter><Num>2</Num><Factor>0.0125</Factor></Counter></Counters>");
  Pass();
  for (const auto& [name, decimals] : {std::pair(L"Line 1.C1", 1), {L"Line 1.C2", 4}}) {
    QDDriverVariable counter(name);
    tagSVariableValueInfo info;
    ASSERT_TRUE(CanBeForced(counter, info));
    EXPECT_EQ(info.user_decimals, decimals);
  }
}

TEST_F(Yalden, LoadsIncreasesAndFlowsOverTheTimeBetweenRecords) {
  Configure(
      "<Counters><Counter><Num>1</Num><Factor>2</Factor></Counter></Counters>"
      "<Flows><Flow><Num>1</Num><Enabled>T</Enabled><Factor>3</Factor><Time>3600</Time></Flow></"
      "Flows>");
  const std::pair<int, uint32_t> records[] = {{0, 4294967290}, {15, 5}, {60, 305}, {75, 100}};
  for (const auto& [minute, count] : records) {
    Set32(0, count);
    Store(minute);
  }
  EXPECT_EQ(History({L"C1", L"C1B", L"C1E", L"F1"}),
            "- - 8589934580.00 -;"
            "22.00 8589934580.00 10.00 132.00;"  // wrapped
            "600.00 10.00 610.00 1200.00;"       // after a gap
            "- 610.00 200.00 -;");               // reset
}

// Else all that was used meanwhile would stand in the last record, as if none were missing.
TEST_F(Yalden, StoresNoReadingWhileAGatewaySaysThatThereIsNone) {
  for (const auto& [minute, count] : {std::pair(0, 1000), {15, 0x7FFFFFFF}, {30, 1040}}) {
    Set32(0, count);
    Store(minute);
  }
  EXPECT_EQ(History({L"C1", L"C1E", L"C2"}), "- 1000.00 -;- - 0.00;40.00 1040.00 0.00;");
}

TEST_F(Yalden, GainsNothingByBeingSetToAnotherReading) {
  Set32(0, 1000);
  Set32(2, 1);
  Store(0);
  Set32(0, 1100);
  Set32(2, 7);
  Store(15);
  ASSERT_TRUE(Force(L"C1", 50'000));
  Set32(0, 50'000);  // it obeys
  Store(30);
  Set32(0, 50'040);
  Set32(2, 9);
  Store(45);
  EXPECT_EQ(History({L"C1", L"C1E", L"C2"}),
            "- 1000.00 -;100.00 1100.00 6.00;- 50000.00 0.00;40.00 50040.00 2.00;");
}

// Set-up dialogs exist in edit mode only, and run mode follows at once: with new devices.
TEST_F(Yalden, GainsNothingByBeingSetBeforeItIsMadeAnew) {
  Set32(0, 1000);
  Store(0);
  ASSERT_TRUE(Force(L"C1", 50'000));
  Pass();
  Set32(0, 50'000);
  for (int minute = 15; minute <= 30; minute += 15) {
    QDDriverDeviceYalden renewed;
    ASSERT_TRUE(renewed.LoadCfg(*cfg_.Root()) && renewed.Start());
    renewed.DoOneHzCall(At(minute, -1));
    instrument_.Pass(renewed);
    renewed.DoOneHzCall(At(minute));
    Set32(0, 50'040);
  }
  EXPECT_EQ(History({L"C1", L"C1E"}), "- 1000.00;- 50000.00;40.00 50040.00;");
}

TEST_F(Yalden, StoresWhileCountersThatItLacksAreKeptUnderItsId) {
  Set32(0, 1000);
  Store(0);
  Set32(0, 1040);
  UserSettings().Subkey(L"CounterSources").WriteString(device_.Id(), L"0\n999 0 0 set");
  device_.Stop();
  ASSERT_TRUE(device_.Start());
  Store(15);
  EXPECT_EQ(History({L"C1"}), "-;40.00;");
}

TEST_F(Yalden, WritesOnlyTheCountersThatTheUserChanged) {
  Set32(0x3500, 0x30313233);
  Set(0x3502, 0x3435);
  Set32(0x2500, 0x02010003);
  int reads = 0;
  unit_.Compute(kInput, 1, 1, [&](int) { return ++reads; });  // the first counter runs
  Pass();
  bool failed = false;
  unit_.Compute(kInput, 3, 1, [&](int) {
    if (!std::exchange(failed, true)) unit_.Misbehave(SimulatedUnit::kException, 4, 1);
    return 3;
  });
  QDDriverDeviceYalden::CDeviceCfg cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  EXPECT_STREQ(cfg.Version(), L"12.34");
  EXPECT_STREQ(cfg.Id(), L"Line 1");
  EXPECT_EQ(cfg.CounterValue(1), 131075u);
  EXPECT_FALSE(cfg.CounterChanged(0)) << "by the second attempt";

  cfg.SetCounterValue(2, 65538);
  cfg.SetTimerValue(0, 9);
  const int before = unit_.Requests();
  ASSERT_TRUE(Serve([&] { return device_.SetDeviceCfg(cfg); }));
  EXPECT_EQ(unit_.Requests() - before, 2);
  EXPECT_EQ(Written(4, 2), (Registers{1, 2}));
  EXPECT_EQ(Written(0x2500, 2), (Registers{0x0209, 0x0003}));

  unit_.Misbehave(SimulatedUnit::kException, 4);
  EXPECT_FALSE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
}

TEST_F(Yalden, ChangesItsLine) {
  Set(0x3001, 1);
  EXPECT_FALSE(device_.SetupDeviceCommunications(instrument_.connection, 0, 4800));
  EXPECT_TRUE(device_.SetupDeviceCommunications(instrument_.connection, 0, 9600));
  EXPECT_EQ(Written(0x3000, 2), (Registers{0, 1}));
  EXPECT_TRUE(device_.SetupDeviceCommunications(instrument_.connection, -1, 19200));
  EXPECT_EQ(Written(0x3000, 2), (Registers{1, 2}));
}

using Xarel = ModelTest<QDDriverTCPDeviceXarel>;

TEST_F(Xarel, ReadsEveryValueFromItsPlace) {
  Set32(0x3503, 904'000'000);
  Set32(0x2000, 0x80000101);
  Set(0x1000, 0x0401);
  Force(L"DO12", 1);
  Pass();
  EXPECT_EQ(Index(L"PTIME"), 151u);
  ExpectReadings(device_, {{L"C25", 3145777},
                           {L"DI1", 0},
                           {L"DI16", 1},
                           {L"DI17", 1},
                           {L"DI24", 0},
                           {L"DI25", 1},
                           {L"DO1", 1},
                           {L"DO11", 1}});
  EXPECT_EQ(Written(0x1000, 1), Registers{0x0C01});
  EXPECT_EQ(Info(L"DOP12").decimals, 0);
}

TEST_F(Xarel, KeepsWhatTheUserCallsItsChannels) {
  Configure(
      "<Flows><Flow><Num>25</Num><Enabled>T</Enabled><Window>901</Window><Unit>l/h</Unit></Flow></"
      "Flows>"
      "<Counters><Counter><Num>10</Num><Description>&lt;text&gt;Gas &amp; "
      "oil</Description></Counter></Counters>"
      "<DigitalOutputs><DigitalOutput><Num>12</Num><Description>A&amp;B</Description></"
      "DigitalOutput></DigitalOutputs>");
  EXPECT_STREQ(Info(L"C10").title_xml, "<textStr>&lt;text&gt;Gas &amp; oil</textStr>");
  EXPECT_STREQ(Info(L"C1").title_xml,
               "<textParams><textId>IDS_32065</textId><paramInteger>1</paramInteger></textParams>");
  EXPECT_STREQ(Info(L"DOP12").title_xml,
               "<textId>IDS_34205</textId><textStr> - </textStr><textStr>A&amp;B</textStr>");
  EXPECT_EQ(Info(L"F25").measure_units, QDDriver::RegisterUnitsText(L"l/h"));

  XmlNode& node = *cfg_.Root();
  ASSERT_TRUE(device_.SaveCfg(node));
  const int elements = node.Size();
  ASSERT_TRUE(device_.SaveCfg(node));
  EXPECT_EQ(node.Size(), elements);
  EXPECT_EQ(node.Node(L"DigitalInputs")->Size(), 25);
  EXPECT_EQ(node.Value(L"DigitalOutputs/DigitalOutput?Num=12?/Description"), L"A&B");
  EXPECT_EQ(node.Value(L"Flows/Flow?Num=25?/Window"), L"30");
  EXPECT_EQ(node.Value(L"Flows/Flow?Num=25?/Enabled"), L"T");
  EXPECT_EQ(node.Value(L"Flows/Flow?Num=1?/Time"), L"60");
}

using Zephan = ModelTest<QDDriverTCPDeviceZephan>;

TEST_F(Zephan, ReadsEveryValueFromItsPlace) {
  Set32(10000, 900'000'000);
  Set(3, 0xFFFE);
  Set32(1400, 0x76312E32);
  Pass();
  EXPECT_EQ(device_.NVars(), 252);
  ExpectReadings(device_, {{L"C1", 8388737},
                           {L"C50", 14811363},
                           {L"DI1", 0},
                           {L"DI17", 1},
                           {L"DI34", 1},
                           {L"DI49", 0},
                           {L"DI50", 1}});
  QDDriverTCPDeviceZephan::CDeviceCfg cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  EXPECT_STREQ(cfg.Version(), L"v1.2");
  EXPECT_EQ(cfg.CounterValue(49), 14811363u);
  ASSERT_TRUE(device_.SaveCfg(*cfg_.Root()));
  EXPECT_EQ(cfg_.Node(L"Digitals")->Size(), 50);
  EXPECT_FALSE(cfg_.Node(L"DigitalOutputs"));
}

// Its inputs come in so few registers that they could all be on.
TEST_F(Zephan, HasNoInputsWhileItsGatewaySetsAllBits) {
  Set32(10000, 900'000'000);
  Pass();
  for (int i = 0; i < 4; ++i) Set(i, 0xFFFF);
  Pass();
  ExpectReadings(device_, {{L"DI1", 1}, {L"DI50", 1}});
  Set32(10000, -1);
  Pass();
  EXPECT_FALSE(device_.HasValue(Index(L"DI1")));
  Set32(10000, 900'000'000);
  Set32(128, 7);
  Pass();
  ExpectReadings(device_, {{L"DI1", 1}, {L"C1", 7}});
}

TEST(ZephanOverUdp, IsPolledFirstOnTheLinkOfTheMeterBehindIt) {
  const TemporaryRoot root;
  const QDMeridaneSetup setup;
  SimulatedModbusUnit concentrator(1), meter(2);
  concentrator.Set32(SimulatedModbusUnit::kInputRegisters, 10000, 900'000'000);
  concentrator.Set32(SimulatedModbusUnit::kInputRegisters, 128, 77);
  meter.Set32(SimulatedModbusUnit::kInputRegisters, 10000, 4'260'000'000);
  std::atomic<int> asked_before = -1;
  meter.Compute(SimulatedModbusUnit::kInputRegisters, 1, 1, [&](int) {
    if (asked_before < 0) asked_before = concentrator.Requests();
    return 4200;
  });
  SimulatedLine line(kModbusRtu);
  line.Add(concentrator);
  line.Add(meter);
  ASSERT_TRUE(line.OpenUdp());

  XmlDocument cfg;
  ASSERT_TRUE(
      cfg.Parse("<Device><Driver>Zephan</Driver><Type>UDP</Type><Id>1</Id><Name>Hall</"
                "Name><StNum>1</StNum><Address>127.0.0.1</Address><TimeOut>5000</TimeOut>"
                "<Behind><Id>2</Id><Name>Meter</Name><StNum>2</StNum></Behind></Device>"));
  cfg.Root()->SetValue(L"Socket", line.Port());
  QDDriverDeviceUlvane behind;
  QDDriverTCPDeviceZephan gateway;
  ASSERT_TRUE(gateway.LoadCfg(*cfg.Root()) && behind.LoadCfg(*cfg.Node(L"Behind")));
  gateway.Add(&behind);
  ASSERT_TRUE(gateway.Start());
  QDDriverVariable pass_time(L"Hall.PTIME");
  QDValue value;
  ASSERT_TRUE(WaitFor([&] { return pass_time.Lock() && pass_time.ReadValue(value); }));
  EXPECT_GT(value.Numeric(), 0);
  EXPECT_EQ(asked_before, 3);
  ExpectReadings(gateway, {{L"C1", 77}});
  ExpectReadings(behind, {{L"AE", 42}});
}

using Abrel = ModelTest<QDDriverDeviceAbrel>;

TEST_F(Abrel, ReadsEveryValueFromItsPlaceAndIsPreset) {
  Set(4, 14);
  Pass();
  EXPECT_EQ(device_.Status(), 66);
  Set(4, 15);
  Set32(2, 0x00018000);
  Force(L"C3", 70000.2);
  EXPECT_EQ(Pass(), 4) << "its version, a register a request, and one block";
  ExpectReadings(device_, {{L"C1", 524297},
                           {L"C3", 70000},
                           {L"C24", 3538999},
                           {L"DI1", 0},
                           {L"DI16", 1},
                           {L"DI17", 1},
                           {L"DI18", 0}});
  QDDriverDeviceAbrel::CDeviceCfg cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  EXPECT_STREQ(cfg.Version(), L"15");
  EXPECT_EQ(cfg.CounterValue(23), 3538999u);
}

TEST_F(Abrel, ChangesItsLine) {
  const struct {
    int station, baud, written;
  } cases[] = {
      {0, 0, 0x0102}, {0, 2400, 0x0102}, {5, 4800, 0x0581}, {0, 1200, 0x0183}, {7, 0, 0x0782}};
  for (const auto& c : cases) {
    Set(1, 0x0102);
    EXPECT_TRUE(device_.SetupDeviceCommunications(instrument_.connection, c.station, c.baud));
    EXPECT_EQ(Written(1, 1), Registers{c.written});
  }
}

}  // namespace
