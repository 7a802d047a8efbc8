#include "driversupport/devices/meters/varrow.h"

#include "driversupport/devices/common/model_testing.h"

namespace {

class Varrow : public ModelTest<QDDriverDeviceVarrow> {
 protected:
  void Identify(int code) {
    Set32(10000, code);
    device_.Start();
    Pass();
  }
};

TEST_F(Varrow, ReadsEachKindOfPanelAndZeroesItsExtremes) {
  const struct {
    int code;
    Reading readings[3];
    Registers zeroed;
  } cases[] = {
      {1, {{L"ME", 0.002}, {L"VL", 0.004}, {L"PK", 0.006}}, {1, 2, 3, 0, 5, 0, 7, 8, 9}},
      {2, {{L"ME", 0.002}, {L"VL", 0.004}, {L"PK", 0.006}}, {1, 2, 3, 0, 5, 0, 7, 8, 9}},
      {7, {{L"ME", 0.002}, {L"VL", 0.004}, {L"PK", 0.006}}, {1, 2, 3, 0, 5, 0, 7, 8, 9}},
      {4, {{L"ME", 65.538}, {L"PK", 0.262149}, {L"VL", 0.00045876}}, {1, 2, 3, 0, 0, 6, 0, 0, 9}},
      {9, {{L"ME", 65.538}, {L"VL", 262.149}, {L"PK", 393.223}}, {1, 2, 3, 0, 0, 0, 0, 8, 9}},
      {10, {{L"ME", 65.538}, {L"VL", 262.149}, {L"PK", 393.223}}, {1, 2, 3, 0, 0, 0, 0, 8, 9}},
  };
  int minute = 0;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.code);
    for (int i = 0; i < 10; ++i) Set(i, i);
    Identify(c.code);
    ExpectReadings(device_, c.readings);
    EXPECT_FALSE(Offers(L"VI") || Offers(L"C1"));
    EXPECT_EQ(device_.Flags(), 0x75u);
    Store(minute += 15);
    Pass();
    EXPECT_EQ(Written(1, 9), c.zeroed);
  }
  Set32(1, 0xFFFFFFFE);
  Identify(9);
  ExpectReadings(device_, {{L"ME", -0.002}});
  Identify(10);
  ExpectReadings(device_, {{L"ME", 4294967.294}});
  Store(minute + 15);
  EXPECT_TRUE(History({L"ME"}).ends_with(";4294967.29;"));
  for (int code : {0, 6, 8, 11}) {
    Identify(code);
    EXPECT_EQ(device_.Status(), 66) << code;
  }
}

TEST_F(Varrow, StoresNoValuesOfTheFormerScale) {
  Set(2, 2350);
  Identify(1);
  Store(0);
  Pass();
  QDDriverDeviceVarrow::CDeviceCfg cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  cfg.SetDeviceMeasureDecimals(1);
  ASSERT_TRUE(Serve([&] { return device_.SetDeviceCfg(cfg); }));
  Store(15);
  EXPECT_EQ(History({L"ME"}), "2.35;235.00;");
}

TEST_F(Varrow, MeasuresPowerAndStoresLargeEnergies) {
  Configure(
      "<DeviceVoltageDecimals>0</DeviceVoltageDecimals><DeviceCurrentDecimals>7</"
      "DeviceCurrentDecimals>");
  Set(5, 5000);
  Identify(3);
  ExpectReadings(device_, {{L"VI", 1},
                           {L"AI", 0.002},
                           {L"API", 3.004},
                           {L"AE", 5'000'006.007},
                           {L"VMX", 8},
                           {L"VMN", 9},
                           {L"AMX", 0.010},
                           {L"AMN", 0.011},
                           {L"APMX", 12.013},
                           {L"APMN", 14.015}});
  Store(0);
  EXPECT_EQ(History({L"AEE", L"VMN"}), "5000006.01 9.00;");
  Pass();
  EXPECT_EQ(Written(7, 10), (Registers{7, 0, 0, 0, 0, 0, 0, 0, 0, 16}));

  cfg_.Root()->SetValue(L"DeviceMeasureDecimals", 2);
  ASSERT_TRUE(device_.SaveCfg(*cfg_.Root()));
  EXPECT_EQ(cfg_.Value(L"DeviceCurrentDecimals"), L"3");
  EXPECT_FALSE(cfg_.Node(L"DeviceMeasureDecimals") || cfg_.Node(L"Counter"));
}

TEST_F(Varrow, HoldsItsLineUpForFewOfItsExtremesWhenItHasDied) {
  Identify(3);
  Store(0);
  constexpr int kGatewayGotNoReply = 11;
  unit_.Misbehave(SimulatedUnit::kException, kGatewayGotNoReply);
  EXPECT_EQ(Pass(), 2 + 2) << "and as many for its values";
}

TEST_F(Varrow, TakesNothingFromAGatewayThatSetsAllBits) {
  Identify(3);
  for (int i = 1; i < 16; ++i) Set(i, 0xFFFF);
  Pass();
  for (const wchar_t* name : {L"VI", L"AI", L"API", L"AE", L"VMX", L"APMX"}) {
    EXPECT_FALSE(device_.HasValue(Index(name))) << WideToUtf8(name);
  }
  Set(1, 230);
  Pass();
  EXPECT_TRUE(device_.HasValue(Index(L"VI")));
}

TEST_F(Varrow, CountsItsEnergyOnFromTheEndOfItsRegisters) {
  Set(5, 65'535), Set(6, 999), Set(7, 500);
  Identify(3);
  Store(0);
  Set(5, 0), Set(6, 1), Set(7, 0);
  Store(15);
  EXPECT_EQ(History({L"AE"}), "-;1.50;");
}

TEST_F(Varrow, CountsPulsesInTheUsersUnit) {
  Configure(
      "<DeviceMeasureDecimals>1</DeviceMeasureDecimals><Counter><Factor>2</Factor></"
      "Counter><Flow><Enabled>T</Enabled><Factor>5</Factor></Flow>");
  Set32(1, 99'990);
  Identify(5);
  Store(0);
  Set32(1, 100'000);
  Pass();
  ExpectReadings(device_, {{L"C1", 19998}});
  Set32(1, 20);
  Store(15);
  EXPECT_EQ(History({L"C1", L"C1B", L"C1E", L"F1"}), "- - 19998.00 -;6.00 19998.00 4.00 1.00;");
  EXPECT_STREQ(Info(L"F1").title_xml, "<textId>IDS_00669</textId>");

  QDDriverDeviceVarrow::CDeviceCfg cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  EXPECT_EQ(cfg.Model(), 5);
  EXPECT_EQ(cfg.DeviceMeasureDecimals(), 1);
  cfg.SetDeviceMeasureDecimals(0);
  cfg.SetUserUnit(L"bar");
  ASSERT_TRUE(Serve([&] { return device_.SetDeviceCfg(cfg); }) && device_.SaveCfg(*cfg_.Root()));
  Pass();
  ExpectReadings(device_, {{L"C1", 40}});
  EXPECT_EQ(cfg_.Value(L"UserUnit"), L"bar");
  EXPECT_EQ(cfg_.Value(L"Flow/Time"), L"60");
}

}  // namespace
