#include "driversupport/devices/analysers/lomant.h"

#include "driversupport/devices/common/korvex_testing.h"

namespace {

struct Lomant : Opened<QDDriverDeviceLomant> {
  using QDDriverDevice::identity_lasts_;
};

// A pass has 42 requests: the line that takes no time serves here too.
class LomantTest : public KorvexTest {
 protected:
  LomantTest() {
    for (int i = 0; i < 0x3300; ++i) Set(i, i);
    Set(0x3031, '4');
    Set(0x3032, '7' << 8 | '4');
    Set(0x3050, 47);
    Configure(device_);
  }
  void Set(int address, int value) {
    unit_.Set(SimulatedModbusUnit::kInputRegisters, address, value);
  }
  int Written(int address) const {
    return unit_.Get(SimulatedModbusUnit::kHoldingRegisters, address);
  }
  bool TakeCoil(int address) {
    const bool on = unit_.Get(SimulatedModbusUnit::kCoils, address) != 0;
    unit_.Set(SimulatedModbusUnit::kCoils, address, 0);
    return on;
  }

  Lomant device_;
};

TEST_F(LomantTest, HasItsVariablesInTheirPlaces) {
  ExpectVariables(device_, 588,
                  {{7, L"VI123", 0x1000, 3, 3, 2, 0x74},
                   {36, L"NVAI1", 0xC000, 0, 3, 0, 0x14},
                   {75, L"VMX", 0x1000, 107, 1, 2, 0x74},
                   {108, L"NVAMX1", 0x7000, 1119, 1, 0, 0x74},
                   {128, L"NCOSMX1", 0x0000, 1134, 1, 3, 0x74},
                   {131, L"NCOSMX", 0x0000, 1137, 133, 3, 0x74},
                   {138, L"HZMX", 0x5000, 144, 1, 0, 0x74},
                   {151, L"COSMN", 0x0000, 1233, 134, 3, 0x74},
                   {156, L"NCE", 0x1000, 2078, 8, 0, 0x76},
                   {219, L"ARM17V2", 0x1000, 566, 3, 1, 0x74},
                   {266, L"ARM1A1", 0x7000, 650, 3, 1, 0x74},
                   {411, L"ARM17AC2", 0x1000, 0, 3, 1, 0x74},
                   {479, L"ALARM_COS_VALUE", 0xC000, 0, 7, 2, 0x14},
                   {517, L"ALARM_LEAKAGE_RELAY", 0xC000, 0, 7, 0, 0x14},
                   {551, L"ALARM_RELAY", 0xC000, 0, 7, 0, 0x14},
                   {576, L"C16", 0xC000, 0, 7, 0, 0x14},
                   {585, L"ARMAC3", 0xC000, 0, 9, 1, 0x80}});
}

TEST_F(LomantTest, ReadsEveryValueFromItsPlace) {
  Set32(24, -16), Set32(26, -30), Set32(30, -50), Set32(32, 1000);  // the second phase generates
  Set32(40, 0);
  Set32(0x0404, -900);
  Pass(device_);
  EXPECT_EQ(device_.Status(), 1);
  ExpectReadings(device_, {{L"VI1", 0.01},
                           {L"VI31", PairAt(38) / 100},
                           {L"AI1", PairAt(4) / 10},
                           {L"CPI1", PairAt(10) / 10},
                           {L"COSI3", PairAt(52) / 1000},
                           {L"API2", 0},
                           {L"NAPI2", 1.6},
                           {L"NIPI2", 3},
                           {L"NVAI2", 5},
                           {L"NPFI2", 1},
                           {L"VI123", PairAt(0x3C) / 100},
                           {L"VAI", PairAt(0x46) / 10},
                           {L"DAI2", PairAt(0x54) / 10},
                           {L"DAI3", 0},
                           {L"VMX23", PairAt(0x228) / 100},
                           {L"PFMX3", PairAt(0x264) / 1000},
                           {L"IPMX", PairAt(0x284) / 10},
                           {L"DAMX3", PairAt(0x2AC) / 10},
                           {L"COSMN1", -0.9},
                           {L"PFMN", PairAt(0x418) / 1000},
                           {L"ARM1A2", PairAt(0xB40) / 10},
                           {L"ARM32V3", 0xAA0 / 10.0},
                           {L"CE", PairAt(0x602)},
                           {L"NIE", PairAt(0x60A)},
                           {L"C8", 0x1737},
                           {L"ACPI", PairAt(0x1706) / 100},
                           {L"ACPMX3", PairAt(0x1710) / 100},
                           {L"ALARM_RELAY", 0x18F8}});
  EXPECT_EQ(Offered(device_, "C8 C9 ARM5AC1"), "C8");

  Set(0x3050, 57);  // exchanged for one with 14 steps
  device_.Start();
  Pass(device_);
  EXPECT_EQ(Offered(device_, "C8 C9 C14 C15 ARM5AC1"), "C8 C9 C14");

  Set(0x3032, '7' << 8 | '5');
  device_.Start();
  Pass(device_);
  EXPECT_EQ(device_.Status(), 66);
}

TEST_F(LomantTest, TellsTheStateOfItsAlarms) {
  Set32(0x3216, 0);  // that of the voltage is switched off
  Set32(0x1820, 1000), Set32(0x1822, 7), Set32(0x1826, 2);
  Set32(0x1870, -60), Set32(0x1876, 2);
  Set32(0x1880, -5), Set32(0x1882, 1000), Set32(0x1886, 2);
  Set32(0x1830, 1000), Set32(0x1832, 1000), Set32(0x1836, 2);
  Set(0x1890, 2), Set(0x1891, 1), Set(0x18A1, 2), Set(0x1892, 1), Set(0x18A2, 1), Set(0x18E0, 1);
  Set32(0x1900, 1000), Set32(0x1902, 4 << 26 | 8 << 22 | 26 << 17 | 5 << 12 | 25 << 6 | 56);
  Pass(device_);
  EXPECT_EQ(Offered(device_, "ALARM_VOLTAGE_OUT"), "");
  EXPECT_EQ(device_.AlarmLow(10), PairAt(0x32A2));
  EXPECT_FALSE(device_.HasValue(IndexOf(device_, L"ALARM_TEMP_VALUE"))) << "it rests";
  EXPECT_FALSE(device_.HasValue(IndexOf(device_, L"ALARM_THDIXI_VALUE"))) << "no reading";
  ExpectReadings(device_, {{L"ALARM_TEMP_RELAY", PairAt(0x1808)},
                           {L"ALARM_THDV_VALUE", 0.7},
                           {L"ALARM_COS_VALUE", -0.6},
                           {L"ALARM_UNDERCURRENT_VALUE", -5},
                           {L"ALARM_LEAKAGE_C1_OUT", 2},
                           {L"ALARM_LEAKAGE_C1_SHUT", 1},
                           {L"ALARM_LEAKAGE_C2_SHUT", 2},
                           {L"ALARM_LEAKAGE_C3_OUT", 1},
                           {L"ALARM_LEAKAGE_C4_OUT", 0},
                           {L"ALARM_LEAKAGE_RELAY", 0},
                           {L"ALARM_LOSTIC_RELAY", 1},
                           {L"ALARM_TEMP_DT", 38225 + (5 * 3600 + 25 * 60 + 56) / 86400.0}});

  Set32(0x1886, 1);  // it has ended
  Pass(device_);
  EXPECT_FALSE(device_.HasValue(IndexOf(device_, L"ALARM_UNDERCURRENT_VALUE")));
  EXPECT_EQ(device_.LastAlarmReading(8), -5);
  EXPECT_TRUE(std::isnan(device_.LastAlarmReading(0)));
}

TEST_F(LomantTest, FollowsTheAlarmsThatAreSetAtItsKeys) {
  device_.identity_lasts_ = {};  // it is checked in each pass
  Set32(0x1800, 55), Set32(0x1806, 2);
  Set32(0x1870, -60), Set32(0x1876, 2);
  Pass(device_);
  Set32(0x1806, 1);
  Pass(device_);
  const GUID shown = device_.DriverGUID();

  // Nothing is set there: whichever request gets lost, all stays as it is.
  for (int before = 0; before < 30; ++before) {
    line_.frames_to_loss = before;
    do {
      EXPECT_EQ(device_.Status(), 1) << before;
      ExpectReadings(device_, {{L"ALARM_COS_VALUE", -0.6}, {L"ALARM_TEMP_OUT", 1}});
      EXPECT_EQ(device_.LastAlarmReading(0), 55) << before;
    } while (device_.Work(line_) == 1);
  }
  EXPECT_EQ(device_.DriverGUID(), shown);

  Set32(0x3200, 80);
  Pass(device_);
  EXPECT_EQ(device_.AlarmHigh(0), 80);
  EXPECT_NE(device_.DriverGUID(), shown) << "views ask for the new limits";
  EXPECT_TRUE(std::isnan(device_.LastAlarmReading(0))) << "it was of another alarm";
  EXPECT_EQ(device_.LastAlarmReading(7), -0.6);

  line_.is_cut = true;
  Pass(device_);
  EXPECT_TRUE(std::isnan(device_.LastAlarmReading(7))) << "the next to answer may be another one";
}

TEST_F(LomantTest, StoresMegawattsAndResetsItsExtremes) {
  Set32(6, 44'000'000), Set32(4, 50'000'000), Set32(0x600, 5'000'000);
  Pass(device_);
  EXPECT_FALSE(TakeCoil(0x3010));
  Save(device_);
  Set32(0x600, 5'000'012);
  Pass(device_);
  EXPECT_TRUE(TakeCoil(0x3010));
  Save(device_);
  EXPECT_EQ(History({L"API1", L"AI1", L"AE"}),
            "4400000.000 5000000.000 -\n4400000.000 5000000.000 12.000\n");
}

TEST_F(LomantTest, StoresEveryDigitThatItTells) {
  Set32(0, 23019), Set32(16, 989), Set32(0x36, 4998);
  Pass(device_);
  Save(device_);
  EXPECT_EQ(History({L"VI1", L"COSI1", L"HZI"}), "230.190 0.989 49.980\n");
}

TEST_F(LomantTest, KeepsAFileWhoseColumnsHave32Bits) {
  StdFileTemplate older("DrvLomant", "Alpha", 1);
  older.AddRecordVariable(0x1000, 12);
  ASSERT_TRUE(QDStdFile::Create(Path(device_), older));
  Set32(6, 25'000);
  Pass(device_);
  Save(device_);
  EXPECT_EQ(History({L"API1"}), "2500.000\n");
}

TEST_F(LomantTest, SetsAClockThatIsMoreThanFiveMinutesOff) {
  for (int minutes : {-3, 7}) {
    const QDDateTime t = QDDateTime::LTC() + QDDateTimeSpan(0, 0, minutes, 0, 0, 0);
    int at = 0x30A0;
    for (int field : {t.Day(), t.Month(), t.Year(), t.Hour(), t.Minute(), t.Second()})
      Set(at++, field);
    EXPECT_TRUE(device_.ReadVersion(line_, false));
    EXPECT_EQ(Written(0xE302) != 0, minutes == 7);
  }
}

TEST_F(LomantTest, ServesItsUsersRequests) {
  Pass(device_);
  EXPECT_TRUE(WhilePolled(device_, line_, [&] { return device_.SendDeviceReset(0); }));
  EXPECT_TRUE(TakeCoil(0x3020));
  EXPECT_TRUE(device_.SetupDeviceCommunications(line_, 9, 0));
  EXPECT_EQ(std::pair(Written(0x3091), Written(0x3092)), std::pair(9, 1));

  QDDriverDeviceLomant::CDeviceCfg cfg;
  ASSERT_TRUE(Read(device_, cfg));
  EXPECT_EQ(
      std::tuple(cfg.Model(), cfg.CapacitorPowerDecimal(13), cfg.CurrentDir(2), cfg.TimeRec()),
      std::tuple(4, 0x310B, 0x30D5, 0x3122));
  cfg.SetAlarmLow(7, -60);
  Set32(0x3206, 0);  // as if the first alarm had been switched off
  for (const int date : {0x1970, 0x1972}) Set32(date, 1000);  // and another had none any more
  EXPECT_NE(Write(device_, cfg), "failed");
  EXPECT_EQ(std::tuple(Written(0x3272), Written(0x3273), Written(0x32A9)),
            std::tuple(0xFFFF, 0xFFC4, 0x32A9));
  Pass(device_);
  EXPECT_EQ(Offered(device_, "ALARM_TEMP_OUT ALARM_COS_OUT"), "ALARM_COS_OUT")
      << "identified again";
  EXPECT_FALSE(device_.HasValue(IndexOf(device_, L"ALARM_COS_DT"))) << "all begins anew";

  Set32(0x3206, 1);
  line_.is_cut = true;
  EXPECT_EQ(Write(device_, cfg), "failed");
  line_.is_cut = false;
  for (int pass = 0; pass < 2; ++pass) Pass(device_);
  EXPECT_EQ(Offered(device_, "ALARM_TEMP_OUT"), "ALARM_TEMP_OUT") << "a part may have arrived";
}

}  // namespace
