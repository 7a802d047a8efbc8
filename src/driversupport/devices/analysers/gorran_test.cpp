#include "driversupport/devices/analysers/gorran.h"

#include "driversupport/devices/common/analyser_testing.h"

namespace {

using Words = std::vector<int>;

class GorranTest : public AnalyserTest {
 protected:
  GorranTest() {
    Become(306'999'999, "1.23a ", {10093, 10002, 10006});
    analyser_.Set(1250, 13);
    Configure(device_);
  }
  Opened<QDDriverDeviceGorran> device_;
};

TEST_F(GorranTest, ReadsEveryValueFromItsPlace) {
  ExpectVariables(device_, 45,
                  {{12, L"VAMX1", 0x1000, 1109, 1, 1, 0x74},
                   {28, L"DAMN1", 0x5000, 1212, 2, 1, 0x74},
                   {39, L"MDI1", 0xC000, 0, 1, 1, 0x14},
                   {40, L"MDMX1", 0x1000, 817, 1, 1, 0x76}});
  Set32(102, 500);
  Set32(198, -200);
  EXPECT_EQ(Pass(device_), 7 + 7);
  ExpectReadings(device_, {{L"AI1", 131.075},
                           {L"API1", 262.149},
                           {L"PFI1", PairAt(8) / 100},
                           {L"HZI", PairAt(12) / 10},
                           {L"DAMX1", PairAt(112) / 10},
                           {L"CE", PairAt(22) / 1000},
                           {L"VAMN1", PairAt(216) / 1000},
                           {L"IPMX1", 0.5},
                           {L"CPMX1", 0.2},
                           {L"CPMN1", 0}});
  EXPECT_EQ(Offered(device_, "DO1 DO2"), "DO1");
  Set32(4, -1);
  Pass(device_);
  EXPECT_EQ(device_.Status(), 130);

  Become(305'999'999, "1.23a ", {10093});
  device_.Start();
  Pass(device_);
  EXPECT_EQ(device_.Status(), 66);
}

TEST_F(GorranTest, KeepsItsApparentPowerWhileItsActiveOneIsNegative) {
  for (int set : {0, 96, 192}) Set32(set + 4, -12000), Set32(set + 24, 15516);
  Pass(device_);
  ExpectReadings(device_, {{L"VAI1", 15.516}, {L"VAMN1", 15.516}});
  Save(device_);
  EXPECT_EQ(History({L"VAI1", L"VAMN1"}), "15.516 15.516\n");
}

TEST_F(GorranTest, ShowsItsDemandOnlyAtASave) {
  Set32(26, 2500);
  Pass(device_);
  EXPECT_FALSE(device_.HasValue(39));
  Save(device_);
  ExpectReadings(device_, {{L"MDI1", 2.5}, {L"MDMX1", 2.5}});
  EXPECT_EQ(Header(device_), "DrvGorran 310=900 320=-1 321=-3 307=0 392=1 393=-3 391=1009");
  EXPECT_EQ(History({L"MDMX1"}), "2.500\n");

  Pass(device_);
  EXPECT_TRUE(TakeCoil(2102));
  device_.ResetVariableValue(40);
  Pass(device_);
  EXPECT_FALSE(TakeCoil(2102) || TakeCoil(2104));
}

TEST_F(GorranTest, TakesItsFastestRate) {
  analyser_.Set(1001, 3 << 8);
  EXPECT_TRUE(device_.SetupDeviceCommunications(analyser_.connection, 0, 38400));
  EXPECT_EQ(Written(1000, 3), (Words{1, 5 << 8, 256}));
  EXPECT_TRUE(TakeCoil(2000));
}

TEST_F(GorranTest, HasOneAlarmInItsSetUp) {
  Become(306'000'000, "1.23a ", {10094, 10003, 10006});
  Pass(device_);
  QDDriverDeviceGorran::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg));
  EXPECT_TRUE(cfg.ProgramVTransformation());
  EXPECT_EQ(std::tuple(cfg.Version(), cfg.Model(), cfg.MaxDemandVar()), std::tuple(123, 2, 13));
  cfg.SetMaxDemandVar(0);
  ASSERT_TRUE(Write(device_, cfg));
  EXPECT_EQ(Written(1150, 6), (Words{1150, 1151, 1152, 1153, 1154, 0x0400}));
  EXPECT_EQ(Written(1200, 1), Words{0});
  EXPECT_EQ(Offered(device_, "MDI1 MDMX1"), "");
}

}  // namespace
