#include "driversupport/devices/analysers/eskel.h"

#include "driversupport/devices/common/analyser_testing.h"
#include "support/value_complex.h"
#include "testing/wait_for.h"

namespace {

class Eskel : public Opened<QDDriverDeviceEskel> {
 public:
  using Opened::Opened;
  using QDDriverDevice::identity_lasts_;
};
using Words = std::vector<int>;

class EskelTest : public AnalyserTest {
 protected:
  EskelTest() {
    Become(297'123'456, "F1.04 ", {10095, 10002, 10003, 10006});
    analyser_.Set(1250, 16);
    Configure(device_);
  }

  Eskel device_;
};

TEST_F(EskelTest, HasItsVariablesInTheirPlaces) {
  ExpectVariables(device_, 231,
                  {{5, L"VI31", 0x1000, 2, 3, 1, 0x74},
                   {9, L"VAI1", 0xC000, 0, 3, 1, 0x74},
                   {50, L"VAMX", 0x1000, 145, 1, 1, 0x74},
                   {54, L"APMX", 0xC000, 0, 1, 1, 0x74},
                   {104, L"PFMN", 0x0000, 242, 134, 2, 0x74},
                   {113, L"COSMN", 0x0000, 1233, 134, 2, 0x74},
                   {115, L"CE", 0x1000, 50, 8, 1, 0x76},
                   {119, L"IEB", 0xC000, 0, 11, 3, 0x60},
                   {126, L"MDI", 0x1000, 820, 1, 1, 0x76},
                   {127, L"MDMX1", 0xC000, 0, 1, 1, 0x14},
                   {223, L"ARM31A3", 0x1000, 780, 3, 1, 0x74},
                   {225, L"DO2", 0xC000, 0, 3, 0, 0x1C},
                   {226, L"ARMA1", 0xC000, 0, 9, 1, 0x80}});
}

TEST_F(EskelTest, ReadsEveryValueFromItsPlace) {
  analyser_.unit.Set(SimulatedModbusUnit::kCoils, 1, 1);
  EXPECT_EQ(Pass(device_), 7 + 13);
  EXPECT_EQ(device_.Status(), 1);
  ExpectReadings(device_, {{L"VI1", 0.1},
                           {L"AI1", 131.075},
                           {L"VAI2", 65537.1 * 786.445 / 1000},
                           {L"API3", 1572.889},
                           {L"API", 262.149 + 917.519 + 1572.889},
                           {L"IPI1", 393.223},
                           {L"CPI1", 0},
                           {L"PFI2", PairAt(18) / 100},
                           {L"COSI", PairAt(36) / 100},
                           {L"PFMX", PairAt(134) / 100},
                           {L"HZMN", PairAt(232) / 10},
                           {L"VI31", PairAt(46) / 10},
                           {L"DVMX2", PairAt(146) / 10},
                           {L"DAI3", PairAt(58) / 10},
                           {L"AE", PairAt(60) / 1000},
                           {L"IE", PairAt(62) / 1000},
                           {L"CE", PairAt(64) / 1000},
                           {L"VAMN", PairAt(258) / 1000},
                           {L"MDI", PairAt(68) / 1000},
                           {L"ANMX", PairAt(168) / 1000},
                           {L"IPMN3", PairAt(218) / 1000},
                           {L"ARM1A2", PairAt(530) / 1000},
                           {L"ARM15A3", PairAt(588)},
                           {L"ARM16A1", PairAt(590)},
                           {L"ARM31A3", PairAt(684)},
                           {L"DO1", 0},
                           {L"DO2", 1}});
}

TEST_F(EskelTest, StoresTheExtremesOfAPeriod) {
  for (int cosine : {60, 80, 100}) {
    Set32(96 + 36, cosine);
    Set32(192 + 36, 110 - cosine);
    Pass(device_);
  }
  Save(device_);
  EXPECT_EQ(History({L"COSMX", L"COSMN"}), "1.000 0.100\n");
}

TEST_F(EskelTest, TellsItselfFromVestrinAndFindsItsOptions) {
  struct {
    int variant;
    uint32_t code;
    const char* firmware;
    Words options;
    int demand, status;
    const char* offered;
  } cases[] = {
      {0, 343, "F1.04 ", {10095}, 0, 66, nullptr},
      {0, 353, "F1.04 ", {10095}, 0, 66, nullptr},
      {1, 297, "F1.04 ", {10095}, 0, 66, nullptr},
      {0, 297, "F1.04 ", {10092}, 0, 66, nullptr},
      {0, 297, "F1.04 ", {}, 0, 34, nullptr},
      {0, 297, " 5.11 ", {10095, 10006}, 2, 1, "MDI"},
      {0, 332, "  610 ", {10095, 10002}, 2, 1, "ARM15A3 ANI DO1"},
      {0, 315, "F1.04 ", {10095, 10002, 10003, 10006}, 2, 1, "ARM15A3 ARM16A1 ANI MDI1 DO1 DO2"},
      {0, 315, "F1.04 ", {10095, 10006}, 2, 1, "ARM15A3 ARM16A1 ANI MDI1"},
      {1, 297, "F1.04 ", {10092, 10006}, 7, 1, ""},
      {1, 353, " 7.02 ", {10095, 10006}, 2, 1, "ANI"},
      {1, 353, " 7.03 ", {10095, 10006}, 2, 1, "ANI MDI1"},
  };
  Eskel exchanged[] = {Eskel(0), Eskel(1)};
  for (const auto& c : cases) {
    Become(c.code * 1'000'000, c.firmware, c.options);
    analyser_.Set(1250, c.demand);
    Eskel first_seen(c.variant);
    for (Eskel* device : {&first_seen, &exchanged[c.variant]}) {
      Configure(*device);
      Pass(*device);
      EXPECT_EQ(device->Status(), c.status) << c.code << c.firmware;
      if (!c.offered) continue;
      EXPECT_EQ(Offered(*device, "ARM15A3 ARM16A1 ANI MDI1 MDI DO1 DO2"), c.offered) << c.firmware;
    }
  }
}

TEST_F(EskelTest, TakesNegativePowerForABadPhase) {
  Set32(102, -5000);  // the first phase's reactive extremes, both capacitive
  Set32(198, -9000);
  Set32(110, -1);  // among the maxima it is no matter of status
  Set32(22, 0);    // no current, no distortion
  Pass(device_);
  EXPECT_EQ(device_.Status(), 1);
  ExpectReadings(device_, {{L"IPMX1", 0},
                           {L"IPMN1", 0},
                           {L"CPMX1", 9},
                           {L"CPMN1", 5},
                           {L"APMX2", 0},
                           {L"IPMX2", 0},
                           {L"CPMX", 9},
                           {L"DAI3", 0}});
  Set32(14, -1);
  Pass(device_);
  EXPECT_EQ(device_.Status(), 130);
  ExpectReadings(device_, {{L"API2", 0},
                           {L"VAI2", 0},
                           {L"IPI2", 0},
                           {L"PFI2", 0},
                           {L"PFI", 0},
                           {L"COSI", 0},
                           {L"API1", 262.149}});
  Set32(14, 1);
  Pass(device_);
  EXPECT_EQ(device_.Status(), 1);
}

TEST_F(EskelTest, StoresASlidingWindowAndLoadsWhatFollowsFromTheRecords) {
  ConfigureWith(device_, "<MDWindow>Slicing</MDWindow><Distortion>D</Distortion>");
  Set32(0, {2300, 10'000, 2000, 0, 90, 2300, 5000, 1000, 0, 90, 2300, 0, 0, 0, 0});
  Set32(502, {7, 0, 4});
  for (const auto& [energy, demands] :
       {std::pair(1'000'000, Words{4000}), {1'002'500, {6000, 5000}}, {1'003'000, {1000}}}) {
    Set32(60, energy);
    for (int demand : demands) {
      Set32(164, demand);
      Pass(device_);
    }
    TakeCoil(2102), TakeCoil(2104);
    Save(device_);
    Pass(device_);
    EXPECT_TRUE(TakeCoil(2102) && TakeCoil(2104));
    EXPECT_FALSE(TakeCoil(2101));
    Set32(164, 0);  // as the reset does
  }
  EXPECT_EQ(Header(device_), "DrvEskel 310=900 320=-1 321=-3 307=1 392=1 393=-3 391=12");
  EXPECT_EQ(History({L"AE", L"AEB", L"VAI1", L"API", L"MDI"}),
            "- - 2.300 3.000 4.000\n"
            "2.500 1000.000 2.300 3.000 6.000\n"
            "0.500 1002.500 2.300 3.000 5.000\n");

  History({L"ARMA1"});
  const QDLoggerData::CDataRecord first = *data_.RecordGroup({}).begin();
  EXPECT_EQ(first.Time(), Quarter(0));
  QDValue value;
  first.Value(0, value);
  const auto& spectrum = dynamic_cast<const QDValueComplexARM&>(*value.Complex());
  ASSERT_EQ(spectrum.Size(), 30);
  EXPECT_EQ(spectrum.Harmonic(2), 4);
  EXPECT_NEAR(spectrum.Value(2), 4, 1e-9);
}

TEST_F(EskelTest, WithoutASlidingWindowResetsTheDemandWithTheExtremes) {
  Become(297'000'000, " 5.11 ", {10095, 10006});
  ConfigureWith(device_, "<MDWindow>Slicing</MDWindow>");
  Set32(68, 1500);
  EXPECT_EQ(Pass(device_), 7 + 6);
  EXPECT_EQ(device_.MaxDemandWindow(), 2);
  Save(device_);
  Pass(device_);
  EXPECT_TRUE(TakeCoil(2102) && TakeCoil(2101));
  EXPECT_FALSE(TakeCoil(2104));
  ExpectReadings(device_, {{L"MDMX", 1.5}});
}

TEST_F(EskelTest, IsPolledAlsoWhenItRefusesTheReset) {
  // As behind a gateway that lets nobody write.
  ScriptedUnit unit(1, [&](const Bytes& request) {
    return request[0] == 5 ? Bytes{0x85, 1} : analyser_.unit.Answer(request);
  });
  PolledInstrument read_only(unit);
  for (int voltage : {2300, 2310}) {
    Set32(0, voltage);
    read_only.Pass(device_);
    Save(device_);
  }
  EXPECT_EQ(device_.Status(), 1);
  EXPECT_EQ(History({L"VI1"}), "230.000\n231.000\n");
}

TEST_F(EskelTest, IsLostWhileItsGatewaySetsAllBitsForIt) {
  bool is_off = false, is_lost = false;  // it, and the next reply
  ScriptedUnit unit(1, [&](const Bytes& request) {
    Bytes reply = analyser_.unit.Answer(request);
    if (std::exchange(is_lost, false) || is_off)
      std::fill(reply.begin() + 2, reply.end(), 0xFF);  // behind function and length
    return reply;
  });
  PolledInstrument gateway(unit);
  device_.identity_lasts_ = {};  // it is checked in each pass
  Set32(14, -1);
  for (const int status : {kStatusBadPhase, kStatusNoCommunication, kStatusNoCommunication,
                           kStatusBadPhase, kStatusBadPhase}) {
    is_off = status == kStatusNoCommunication;
    gateway.Pass(device_);
    EXPECT_EQ(device_.Status(), status);
    EXPECT_EQ(device_.HasValue(IndexOf(device_, L"VI1")), !is_off);
  }
  device_.identity_lasts_ = std::chrono::minutes(4);
  gateway.Pass(device_);
  is_lost = true;
  gateway.Pass(device_);
  EXPECT_TRUE(device_.HasValue(IndexOf(device_, L"VI1")));
  gateway.connection.patience = std::chrono::seconds(5);
  is_off = true;
  gateway.Pass(device_);
  EXPECT_EQ(device_.Status(), kStatusBadPhase) << "it may have lost a reply";
}

TEST_F(EskelTest, LeavesItsLineToTheOthersWhenItsResetsGetLost) {
  constexpr uint8_t kGatewayGotNoReply = 11;
  std::atomic<int> lost = 0;
  ScriptedUnit unit(1, [&](const Bytes& request) {
    const bool loses = request[0] == 5 && lost < 20 && ++lost > 0;
    return loses ? Bytes{0x85, kGatewayGotNoReply} : analyser_.unit.Answer(request);
  });
  PolledInstrument without_writing(unit);
  without_writing.Pass(device_);
  Save(device_);
  without_writing.Pass(device_);
  EXPECT_LT(lost, 5);
}

TEST_F(EskelTest, TakesItsSetUpOverAlsoThroughALostFrame) {
  constexpr uint8_t kGatewayGotNoReply = 11;
  constexpr int kApply = 2000;
  bool lost = false;
  ScriptedUnit unit(1, [&](const Bytes& request) {
    const bool applies = request[0] == 5 && (request[1] << 8 | request[2]) == kApply;
    return applies && !std::exchange(lost, true) ? Bytes{0x85, kGatewayGotNoReply}
                                                 : analyser_.unit.Answer(request);
  });
  PolledInstrument behind_gateway(unit);
  behind_gateway.Pass(device_);
  QDDriverDeviceEskel::CDeviceCfg cfg;
  EXPECT_TRUE(WhilePolled(device_, behind_gateway.connection,
                          [&] { return device_.GetDeviceCfg(cfg) && device_.SetDeviceCfg(cfg); }));
  EXPECT_TRUE(lost && TakeCoil(kApply));
}

TEST_F(EskelTest, TellsWhenItDoesNotTakeItsSetUpOver) {
  constexpr int kApply = 2000;
  const struct {
    uint8_t exception;
    bool done;
  } cases[] = {
      {2, true},  // it has no such command: what is written is in force
      {4, false},
      {5, true},   // it is at it
      {11, true},  // a gateway's: the analyser may be restarting
  };
  std::atomic<uint8_t> exception = 0;
  ScriptedUnit unit(1, [&](const Bytes& request) {
    const bool applies = request[0] == 5 && (request[1] << 8 | request[2]) == kApply;
    return applies ? Bytes{0x85, exception} : analyser_.unit.Answer(request);
  });
  PolledInstrument refusing(unit);
  refusing.Pass(device_);
  QDDriverDeviceEskel::CDeviceCfg cfg;
  const auto write = [&] { return device_.SetDeviceCfg(cfg); };
  ASSERT_TRUE(WhilePolled(device_, refusing.connection, [&] { return device_.GetDeviceCfg(cfg); }));
  for (const auto& c : cases) {
    exception = c.exception;
    EXPECT_EQ(WhilePolled(device_, refusing.connection, write), c.done) << int{c.exception};
  }
  exception = 4;
  EXPECT_FALSE(device_.SetupDeviceCommunications(refusing.connection, 5, 0));
}

TEST_F(EskelTest, ShowsNoDemandWhileItIsLost) {
  Pass(device_);
  analyser_.unit.Misbehave(SimulatedUnit::kException);
  Pass(device_);
  ASSERT_EQ(device_.Status(), 34);
  Save(device_);
  EXPECT_FALSE(device_.HasValue(IndexOf(device_, L"MDI")));
}

TEST_F(EskelTest, StoresNoDemandFromBeforeItsValuesWereRestarted) {
  ConfigureWith(device_, "<MDWindow>Slicing</MDWindow>");
  Set32(164, 90'000);
  Pass(device_);
  EXPECT_TRUE(WhilePolled(device_, analyser_.connection, [&] {
    Set32(164, 900);  // as another ratio gives it
    return device_.RestartValues();
  }));
  Pass(device_);
  EXPECT_TRUE(analyser_.Coil(2102)) << "its extremes are of the old ratio, too";
  Save(device_);
  EXPECT_EQ(History({L"MDI"}), "0.900\n");
}

TEST_F(EskelTest, GainsNothingByAResetJustBeforeItsCounterRollsOver) {
  const auto store = [&](uint32_t watt_hours) {
    Set32(60, watt_hours);
    Pass(device_);
    Save(device_);
  };
  store(990'000'000);
  store(990'006'000);
  EXPECT_TRUE(WhilePolled(device_, analyser_.connection, [&] {
    Set32(60, 0);
    return device_.SendDeviceReset(QDDriverDeviceEskel::kResetEnergies);
  }));
  Pass(device_);  // the one that was under way
  store(2000);
  store(5000);
  EXPECT_EQ(History({L"AE"}), "-\n6.000\n-\n3.000\n");
}

TEST_F(EskelTest, ShowsItsDemandInTheUnitsOfItsQuantity) {
  device_.identity_lasts_ = {};  // it is checked in each pass
  analyser_.Set(1250, 36);
  Pass(device_);
  XmlDocument units;
  units.Parse(
      "<U><Unit><Name>A</Name><Factor>3</Factor><Decimals>2</Decimals></Unit>"
      "<Unit><Name>AP-VA</Name><Factor>6</Factor></Unit><Unit><Name>ARM</Name></Unit></U>");
  device_.UpdateUserUnits(*units.Root());
  const tagSVariableInfo demand = InfoOf(device_, L"MDMX");
  EXPECT_EQ(std::tuple(demand.measure_units, demand.units_factor, demand.user_unit_factor,
                       demand.user_decimals),
            std::tuple(int{kUnitsAmpere}, 0, 3, 2));
  EXPECT_EQ(InfoOf(device_, L"ARM15A3").user_decimals, 0);
  EXPECT_EQ(InfoOf(device_, L"ARM16A1").user_decimals, 1);

  analyser_.Set(1250, 16);  // at its keys
  Pass(device_);
  EXPECT_EQ(InfoOf(device_, L"MDMX").measure_units, int{kUnitsWatt});
}

TEST_F(EskelTest, ReadsAndWritesItsSetUp) {
  Become(297'000'000, "F1.04 ", {10095, 10002, 10006, 10079, 10013, 10011, 10073});
  Pass(device_);
  QDDriverDeviceEskel::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg));
  EXPECT_EQ(std::tuple(cfg.Version(), cfg.NumSerie(), cfg.Model(), cfg.CurrentInput(),
                       cfg.VoltageInput(), int{cfg.Special()}, cfg.DataPeriod()),
            std::tuple(104, 297, 1, 4, 1, 16, 15));
  EXPECT_EQ(cfg.PrimaryVoltage(), PairAt(1100));
  EXPECT_EQ(cfg.AlarmDelayOff(1), 1205);
  EXPECT_EQ(cfg.AlarmMax(0), 0);

  cfg.SetAlarmMin(1, -2);
  cfg.SetAlarmCode(1, 7);
  cfg.SetPassword(1234, 1);
  ASSERT_TRUE(Write(device_, cfg));
  EXPECT_EQ(Written(1100, 6), (Words{1100, 1101, 1102, 1103, 1104, 256}));
  EXPECT_EQ(Written(1200, 7), (Words{1200, 1201, 0xFFFF, 0xFFFE, 1204, 1205, 0x0700}));
  EXPECT_EQ(Written(1150, 1), Words{0});
  EXPECT_EQ(Written(1050, 2), (Words{1234, 256}));
  EXPECT_TRUE(TakeCoil(2000));
}

TEST_F(EskelTest, IsNotSetUpOrResetWhileAnotherModelHasItsStation) {
  Pass(device_);
  QDDriverDeviceEskel::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg));
  Become(343'000'000, "F1.04 ", {10095});
  Configure(device_);
  Pass(device_);
  EXPECT_FALSE(Read(device_, cfg));
  EXPECT_FALSE(Write(device_, cfg));
  EXPECT_FALSE(TakeCoil(2000));
}

TEST_F(EskelTest, FollowsASetUpOnlyOnceItIsWritten) {
  Pass(device_);
  QDDriverDeviceEskel::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg));
  cfg.SetMaxDemandVar(2);
  analyser_.unit.Misbehave(SimulatedUnit::kException, 4);
  EXPECT_FALSE(Write(device_, cfg));
  EXPECT_EQ(Offered(device_, "MDI1 MDI"), "MDI");

  // It may have been taken for silent, and is then identified again by what it held before.
  analyser_.unit.Misbehave(SimulatedUnit::kHealthy);
  do {
    Pass(device_);
  } while (device_.Status() != kStatusCommunicating);
  EXPECT_TRUE(Write(device_, cfg));
  EXPECT_EQ(Offered(device_, "MDI1 MDI"), "MDI1");

  cfg.SetMaxDemandVar(0);
  EXPECT_TRUE(Write(device_, cfg));
  EXPECT_EQ(Offered(device_, "MDI1 MDI"), "");
}

TEST_F(EskelTest, IsPolledAndForcedOnALineOfItsOwn) {
  SimulatedLine network(kModbusRtu);
  network.Add(analyser_.unit);
  ASSERT_TRUE(network.OpenUdp());
  QDDriverContainerEskelTCP container;
  ConfigureWith(container, Format("<Type>UDP</Type><Address>127.0.0.1</Address><Socket>%d</Socket>",
                                  network.Port()));
  ASSERT_TRUE(WaitFor([&] { return container.HasValue(0); }));
  EXPECT_TRUE(Force(container, L"DO2", 1));
  EXPECT_TRUE(WaitFor([&] { return analyser_.Coil(1); }));
}

TEST(EskelReplies, OfAnotherLengthOrFunctionChangeNothing) {
  QDMeridaneSetup setup;
  SimulatedModbusUnit eskel(1);
  eskel.Set32(SimulatedModbusUnit::kInputRegisters, 10000, 297'000'000);
  eskel.Set(SimulatedModbusUnit::kCoils, 10088, 1);
  eskel.Set32(SimulatedModbusUnit::kInputRegisters, 0, 2300);
  constexpr void (*kFaults[])(Bytes&) = {
      [](Bytes& reply) { reply.pop_back(); }, [](Bytes& reply) { reply.push_back(0); },
      [](Bytes& reply) { reply[0] = 3; }, [](Bytes& reply) { reply[1] += 2; }};
  for (auto fault : kFaults) {
    ScriptedUnit unit(1, [&](const Bytes& request) {
      Bytes reply = eskel.Answer(request);
      if (request == Bytes{4, 0, 0, 0, 40}) fault(reply);
      return reply;
    });
    PolledInstrument line(unit);
    QDDriverDeviceEskel device;
    Configure(device);
    EXPECT_EQ(device.Work(line.connection), 1);
    EXPECT_FALSE(device.HasValue(0));
    line.Pass(device);
    EXPECT_EQ(device.Status(), 34);
  }
}

}  // namespace
