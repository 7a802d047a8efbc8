#include "driversupport/devices/analysers/novrel.h"

#include "driversupport/devices/common/analyser_testing.h"

namespace {

using Words = std::vector<int>;

class NovrelTest : public AnalyserTest {
 protected:
  NovrelTest() {
    Become(386'500'000, "F1.04 ", {10095});
    analyser_.Set(1250, 16);
    Configure(device_);
  }
  Opened<QDDriverDeviceNovrel> device_;
};

TEST_F(NovrelTest, ReadsEveryValueFromItsPlace) {
  ExpectVariables(device_, 121,
                  {{9, L"AI", 0x1000, 11, 3, 1, 0x74},
                   {14, L"API", 0x0000, 18, 3, 1, 0x74},
                   {48, L"APMX", 0x1000, 118, 1, 1, 0x74},
                   {74, L"AMN1", 0xC000, 0, 2, 1, 0x74},
                   {94, L"PFMN", 0x0000, 242, 134, 2, 0x74},
                   {118, L"MDMX", 0x1000, 820, 1, 1, 0x76}});
  EXPECT_EQ(Pass(device_), 7 + 6);
  ExpectReadings(device_, {{L"API2", PairAt(14) / 1000},
                           {L"API", PairAt(30) / 1000},
                           {L"IPI", PairAt(32) / 1000},
                           {L"CPMX", PairAt(130) / 1000},
                           {L"PFMN", PairAt(230) / 100},
                           {L"VAI", PairAt(66) / 1000},
                           {L"AMX", PairAt(166) / 1000},
                           {L"IE", PairAt(62) / 1000}});
  EXPECT_EQ(Offered(device_, "MDI MDI1 AMN1 DAMN3 VMN1 HZMN"), "MDI VMN1 HZMN");
  EXPECT_FALSE(device_.HasValue(114)) << "a fixed window shows at the save";

  Become(385'999'999, "F1.04 ", {10095});
  device_.Start();
  Pass(device_);
  EXPECT_EQ(device_.Status(), 66);
}

TEST_F(NovrelTest, ShowsTheCurrentOfTheThreePhasesInTheUnitsOfEachPhase) {
  XmlDocument units;
  units.Parse("<U><Unit><Name>A</Name><Factor>3</Factor><Decimals>2</Decimals></Unit></U>");
  device_.UpdateUserUnits(*units.Root());
  for (const wchar_t* name : {L"AI1", L"AI", L"AMX"}) {
    const tagSVariableInfo info = InfoOf(device_, name);
    EXPECT_EQ(std::pair(info.user_unit_factor, info.user_decimals), std::pair(3, 2));
  }
}

TEST_F(NovrelTest, CountsNegativePowersOfTheThreePhasesAsNone) {
  for (int set : {0, 96}) Set32(set + 30, {-18418, -700, -1}), Set32(set + 66, -18500);
  Pass(device_);
  Save(device_);
  ExpectReadings(device_,
                 {{L"API", 0}, {L"APMX", 0}, {L"IPI", 0}, {L"CPMX", 0}, {L"VAI", 0}, {L"VAMX", 0}});
  EXPECT_EQ(History({L"API", L"APMX", L"VAI"}), "0.000 0.000 0.000\n");
}

TEST_F(NovrelTest, ReadsThePhasesDemandsAsItsWindowNeeds) {
  analyser_.Set(1250, 2);
  EXPECT_EQ(Pass(device_), 7 + 7);
  device_.SetMaxDemandWindow(1);
  EXPECT_EQ(Pass(device_), 8);
  ExpectReadings(device_, {{L"MDI3", PairAt(84) / 1000}, {L"MDMX2", PairAt(178) / 1000}});
  Set32(68, -1);
  Pass(device_);
  ExpectReadings(device_, {{L"MDI1", 0}, {L"MDI2", 0}, {L"MDI3", 0}});
}

TEST_F(NovrelTest, WritesBackTheSetUpThatItRead) {
  analyser_.Set(1105, 256);
  Pass(device_);
  QDDriverDeviceNovrel::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg));
  ASSERT_TRUE(Write(device_, cfg));
  EXPECT_EQ(Written(1100, 6), (Words{1100, 1101, 1102, 1103, 1104, 256}));
  EXPECT_EQ(Written(1250, 2), (Words{16, 1251}));
  EXPECT_EQ(Offered(device_, "MDI"), "MDI");
}

TEST_F(NovrelTest, GivesAStationToASerialNumber) {
  SimulatedModbusUnit everybody(0);
  PolledInstrument line(everybody);
  EXPECT_TRUE(device_.SetupStnumFromSerialNumber(line.connection, 5, 386123123, 19200));
  const auto written = [&](int at) {
    return everybody.Get(SimulatedModbusUnit::kHoldingRegisters, at);
  };
  EXPECT_EQ((Words{written(3000), written(3001), written(3002)}), (Words{0x1703, 0xC573, 0x0501}));
}

}  // namespace
