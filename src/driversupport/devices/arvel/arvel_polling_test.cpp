#include <set>

#include "driversupport/devices/arvel/arvel.h"
#include "driversupport/devices/common/polling_testing.h"
#include "driversupport/history/std_file.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/format.h"

namespace {

class TestArvel : public QDDriverDeviceArvel {
 public:
  using QDDriver::Variable;
};

class ArvelTest : public testing::Test {
 protected:
  ArvelTest() {
    instrument_.FillWithAddresses(3300);
    instrument_.Set(11100, '0' << 8 | '4');
    instrument_.Set(11101, '3' << 8 | '0');
    SetClock(QDDateTime::UTC());
    instrument_.Set(10072, 9);  // tariffs
    instrument_.Set(10031, 0);  // a sliding window
    Configure(device_);
  }
  void SetClock(const QDDateTime& time) {
    const int fields[] = {time.Day(),  time.Month(),  time.Year(),
                          time.Hour(), time.Minute(), time.Second()};
    for (int i = 0; i < 6; ++i) instrument_.Set(10060 + i, fields[i]);
  }

  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  PolledInstrument instrument_;
  TestArvel device_;
};

// Every register holds its own address, so a pair at n reads n * 65536 + n + 1.
TEST_F(ArvelTest, ReadsEveryValueFromItsPlace) {
  instrument_.Pass(device_);
  ASSERT_EQ(device_.Status(), 1);
  ExpectReadings(device_, {{L"VI1", 0.01},
                           {L"AI1", 13.1075},
                           {L"API1", 26.2149},
                           {L"VI3", 20971.85},
                           {L"COSI3", 3014.703},
                           {L"VNI", 31457.77},
                           {L"API", 432.5443},
                           {L"DANI", 602940.5},
                           {L"KDVI", 825766.3},
                           {L"CFVI3", 103548.47},
                           {L"VMX1", 167774.73},
                           {L"PFMX1", 18350.361},
                           // The larger one of the signed extremes is a minimum in the instrument.
                           {L"APMX1", 5085.6713},
                           {L"APMN1", 1730.1769},
                           {L"NAPMX1", 0},
                           {L"VMN1", 503324.17},
                           {L"HZMN", 571482.65},
                           {L"TMN", 6789633.3},
                           {L"ARM1V1", 1703962.01},
                           {L"ARM1AN", 20008.4462},
                           {L"ARM2V1", 260.2},
                           {L"ARM50V1", 265.0},
                           {L"ARM2AN", 305.5},
                           {L"ARM50AN", 310.3},
                           {L"AE", 98043354.498},
                           {L"NVAE", 99419631.519},
                           {L"AET1", 83887362.282},
                           {L"NVAET9", 97846743.495},
                           {L"MDAPIT1", 13421.9777},
                           {L"MDAI3T9", 14116.6699},
                           {L"MDAMX3T9", 16489.1093}});
  // Nothing that the instrument measures is forgotten. The rest belongs to cards and to the
  // history.
  std::set<std::wstring> missing;
  for (int i = 0; i < 1054; ++i) {
    if (!device_.HasValue(i)) missing.insert(device_.Variable(i)->Name());
  }
  std::set<std::wstring> expected = {L"PLT1",  L"PLT2",  L"PLT3",  L"HEVQ1", L"HEVQ2",
                                     L"HEVQ3", L"DEVQ1", L"DEVQ2", L"DEVQ3", L"TEVE"};
  for (int i = 655; i < 663; ++i) expected.insert(device_.Variable(i)->Name());
  for (int i = 750; i < 910; ++i) expected.insert(device_.Variable(i)->Name());
  EXPECT_EQ(missing, expected);
}

TEST_F(ArvelTest, SendsExportedPowerToItsOwnVariables) {
  const auto set = [this](int address, int value) {
    instrument_.unit.Set32(SimulatedModbusUnit::kInputRegisters, address,
                           static_cast<uint32_t>(value));
  };
  set(4, -123456);  // active power of L1, its power factor and cosine
  set(12, 950);
  set(14, -900);
  set(134, -52);  // a temperature, and its minimum
  set(1036, -81);
  instrument_.Pass(device_);
  ExpectReadings(device_, {{L"API1", 0},
                           {L"NAPI1", 12.3456},
                           {L"PFI1", 0},
                           {L"NPFI1", 0.95},
                           {L"COSI1", 0},
                           {L"NCOSI1", -0.9},
                           {L"TI", -5.2},
                           {L"TMN", -8.1}});
}

TEST_F(ArvelTest, HasNoSignWhereNothingWasExported) {
  constexpr int kActivePowerOfL1 = 264;  // its maximum
  instrument_.unit.Set32(SimulatedModbusUnit::kInputRegisters, kActivePowerOfL1, 0);
  instrument_.Pass(device_);
  for (const wchar_t* name : {L"NAPMX1", L"NAPMN1"}) {
    unsigned index = 0;
    QDValue value;
    ASSERT_TRUE(device_.LockVariable(name, index) && device_.ReadValue(index, value));
    EXPECT_EQ(Format("%.1f", value.Numeric()), "0.0") << WideToUtf8(name);
  }
}

TEST_F(ArvelTest, KnowsItsModelAndKeepsItsClock) {
  struct {
    int minutes_off;
    bool corrected;
  } cases[] = {{5, false}, {7, true}, {-7, true}};
  for (const auto& c : cases) {
    SetClock(QDDateTime::UTC() + QDDateTimeSpan(0, 0, c.minutes_off, 0, 0, 0));
    instrument_.unit.Set(SimulatedModbusUnit::kHoldingRegisters, 10062, 0);
    EXPECT_TRUE(device_.ReadVersion(instrument_.connection, false));
    const int year = instrument_.unit.Get(SimulatedModbusUnit::kHoldingRegisters, 10062);
    EXPECT_EQ(year != 0, c.corrected) << c.minutes_off;
  }
  instrument_.Set(11101, '4' << 8 | '0');
  device_.Start();
  instrument_.Pass(device_);
  EXPECT_EQ(device_.Status(), 66);
  instrument_.unit.Misbehave(SimulatedUnit::kException, 4);
  instrument_.Pass(device_);
  EXPECT_EQ(device_.Status(), 34) << "the other model has gone too";
}

TEST_F(ArvelTest, ResetsTheExtremesOnlyAfterTheyWereStored) {
  const QDDateTime start(2024, 5, 1, 10, 0, 0, 0, 0);
  const auto save = [&](int quarter) {
    device_.DoOneHzCall(start + QDDateTimeSpan(0, 0, 15 * quarter, 3, 0, 0));
  };
  instrument_.Pass(device_);
  save(0);  // the clock is far from the next save: only that is set
  device_.SetSTDPath(L"C:\\plant\\file\\");
  root_.Write(L"C:\\plant\\file", "no folder");
  save(1);
  device_.Work(instrument_.connection);
  EXPECT_FALSE(instrument_.Coil(2103)) << "nothing was stored";

  device_.SetSTDPath(L"C:\\data\\");
  save(2);
  instrument_.Pass(device_);
  EXPECT_TRUE(instrument_.Coil(2103) && instrument_.Coil(2104) && instrument_.Coil(2111));

  QDStdFile file;
  ASSERT_TRUE(file.Open(L"C:\\data\\2024\\05\\Line 1 05-2024.std", true));
  EXPECT_STREQ(file.SerialNumber(), "DrvArvel");
  ASSERT_EQ(file.NRecords(), 1);
  ASSERT_TRUE(file.GoFirst());
  QDDateTime date;
  EXPECT_TRUE(file.RecordDate(date));
  EXPECT_EQ(date, QDDateTime(2024, 5, 1, 10, 30, 0, 0, 0));
  // Files cut numbers off.
  EXPECT_NEAR(file.VarValue(file.StdCode2VarIndex(2072)), 98043354.498, 0.0011);
  EXPECT_NEAR(file.VarValue(file.StdCode2VarIndex(104)), 167774.73, 0.1);
}

TEST_F(ArvelTest, StoresEveryDigitThatItShows) {
  constexpr struct {
    int address, number, code;
    double value;
  } kCases[] = {{0, 23019, 4, 230.19},     {52, 4998, 44, 49.98},      {48, 97, 1015, 0.97},
                {126, 17, 1041, 1.7},      {508, 19, 1141, 1.9},       {148, 123, 1029, 1.23},
                {136, 797, 182, 79.7},     {2600, 12349, 500, 123.49}, {2755, 1336, 1902, 133.6},
                {2900, 1267, 650, 0.1267}, {3053, 1234, 1950, 0.1234}, {3055, 1354, 1952, 135.4}};
  for (const auto& c : kCases)
    instrument_.unit.Set32(instrument_.unit.kInputRegisters, c.address, c.number);
  device_.DoOneHzCall(QDDateTime(2024, 5, 1, 10, 14, 59, 0, 0));
  instrument_.Pass(device_);
  device_.DoOneHzCall(QDDateTime(2024, 5, 1, 10, 15, 1, 0, 0));
  QDStdFile file;
  ASSERT_TRUE(file.Open(L"C:\\data\\2024\\05\\Line 1 05-2024.std", true) && file.GoFirst());
  for (const auto& c : kCases) {
    EXPECT_NEAR(file.VarValue(file.StdCode2VarIndex(c.code)), c.value, 1e-6) << c.code;
  }
}

}  // namespace
