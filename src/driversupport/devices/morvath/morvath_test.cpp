#include "driversupport/devices/morvath/morvath.h"

#include <filesystem>
#include <fstream>

#include "driversupport/devices/common/polling_testing.h"
#include "driversupport/devices/morvath/morvath_files.h"
#include "driversupport/devices/morvath/morvath_testing.h"
#include "driversupport/history/kvt_file.h"
#include "driversupport/history/std_file.h"
#include "driversupport/logged/logger_data.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "support/protected_password.h"
#include "support/value_complex.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"

namespace {

using Meter = QDDriverDeviceMorvath;
using Numbers = std::vector<int>;
constexpr auto kInput = SimulatedModbusUnit::kInputRegisters;
constexpr QDDateTimeSpan kQuarter(0, 0, 15, 0, 0, 0), kDay(1, 0, 0, 0, 0, 0);
constexpr char kWithIec[] = "<DownloadIEC>T</DownloadIEC><OlsonZone>Europe/Brussels</OlsonZone>";

// Of 2024, in UTC.
QDDateTime At(int month, int day, int hour = 0, int minute = 0) {
  return {2024, month, day, hour, minute, 0, 0, 0};
}
int64_t Unix(const QDDateTime& time) { return time.Seconds() + QDDateTime::kEpoch; }

class MorvathTest : public testing::Test {
 protected:
  // Each pair of registers holds its own address.
  MorvathTest() {
    for (int address = 1794; address < 2582; address += 2) Set32(address, address);
    Configure("");
  }

  void Configure(const std::string& elements) {
    ASSERT_TRUE(
        cfg_.Parse(("<Device>" + elements +
                    "<Name>Mains</Name><Id>1</Id><StNum>1</StNum><AddressLink>1"
                    "</AddressLink><Measure>1</Measure><STDPath>C:\\data\\</STDPath></Device>")
                       .c_str()));
    ASSERT_TRUE(device_.LoadCfg(*cfg_.Root()) && device_.Start());
  }
  void Set32(int address, int value) { line_.meter.modbus.Set32(kInput, address, value); }
  void Set(int address, int value) { line_.meter.modbus.Set(kInput, address, value); }

  // Where the Modbus requests since the last call began.
  Numbers Asked() {
    Numbers addresses;
    for (const Bytes& body : std::exchange(meter_.requests, {})) {
      addresses.push_back(body[1] << 8 | body[2]);
    }
    return addresses;
  }
  Numbers Pass() {
    while (device_.Work(line_) == 1) {
    }
    return Asked();
  }
  void ConfigureSteps(int code, const char* more) {
    line_.meter.SetModel(342, 29);
    Set(336, code);
    Configure(more);
  }
  // Stores a record each period, when the meter and its first phase have counted so much.
  void Store(std::initializer_list<int> energies, QDDateTime time = At(5, 1, 12),
             const QDDateTimeSpan& period = kQuarter) {
    for (const int energy : energies) {
      for (const int address : {1794, 1800}) Set32(address, energy);
      device_.DoOneHzCall(time - period);
      Pass();
      device_.DoOneHzCall(time);
      time += period;
    }
  }
  template <typename Request>
  bool Serve(Request request) {
    std::jthread polling([&](const std::stop_token& stop) {
      while (!stop.stop_requested()) {
        if (!device_.request_.Serve(line_)) std::this_thread::yield();
      }
    });
    return request();
  }
  tagSVariableValueInfo Info(unsigned index) {
    tagSVariableValueInfo info;
    EXPECT_TRUE(device_.VariableValueInfo(index, info));
    return info;
  }

  // The rows as "day hour:minute values;", with "-" for no value.
  std::string History(const QDDateTime& from, const QDDateTime& to,
                      std::initializer_list<const wchar_t*> variables) {
    QDLoggerInfo info;
    for (const wchar_t* name : variables) info.AddVariable(Format(L"Mains.%s", name).c_str());
    QDLoggerData data;
    data.Setup(info);
    data.SelectData(from, to);
    std::string out;
    for (const QDLoggerData::CDataRecord& row : data.RecordGroup({})) {
      out += Format("%d %d:%02d", row.Time().Day(), row.Time().Hour(), row.Time().Minute());
      for (int i = 0; i < std::ssize(variables); ++i) {
        char number[32];
        snprintf(number, sizeof number, " %.9g", row.Value(i));
        out += row.IsValid(i) ? number : " -";
      }
      out += ";";
    }
    return out;
  }
  QDWString Path(const QDDateTime& month, int type) {
    QDWString path;
    device_.FileName(path, month, type);
    return path;
  }
  template <typename File = QDStdFile>
  int Records(const QDDateTime& month, int type) {
    File file;
    return file.Open(Path(month, type), true) ? file.NRecords() : 0;
  }

  struct OpenMeter : Meter {
    using Meter::request_;
  };
  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  MorvathBench line_;
  SimulatedMorvath::State& meter_ = line_.state;
  XmlDocument cfg_;
  OpenMeter device_;
};

TEST_F(MorvathTest, HasItsVariablesWhereTheFilesAndScreensExpectThem) {
  const std::pair<int, const wchar_t*> names[] = {
      {7, L"VI123"},      {32, L"HZI"},        {56, L"CE4Q"},         {57, L"AE1B"},
      {104, L"CE4QE"},    {124, L"AEC2TOT"},   {283, L"CE4QC3T9"},    {285, L"DO1"},
      {293, L"MD"},       {302, L"RES1"},      {363, L"AEINCC3TOT"},  {484, L"AEKVTC1T1B"},
      {708, L"MDDTC2T5"}, {754, L"PFC1T1"},    {1053, L"RES8QC3TOT"}, {1056, L"DT_BEGINC3"},
      {1084, L"CPWC3T9"}, {1085, L"REXCC1T1"}, {1112, L"VDTTM"},      {1113, L"STATUS"}};
  EXPECT_EQ(device_.NVars(), 1114);
  for (const auto& [index, name] : names) EXPECT_STREQ(Info(index).name, name);
  for (const auto& [index, code] : {std::pair(36, 890), {54, 1128}, {724, 3029}, {1053, 3560}}) {
    EXPECT_EQ(morvath::Tables().MakeVariable(index)->StdCode(), code);
  }
  EXPECT_NE(std::string(Info(41).title_xml).find(">1Q<"), std::string::npos);
  EXPECT_NE(std::string(Info(293).title_xml).find(">~<"), std::string::npos);
  EXPECT_EQ((Numbers{Info(303).period, Info(304).period, Info(1056).period, Info(1057).period}),
            (Numbers{900, 3600, 3600, 900}));
  EXPECT_EQ(Info(285).enum_codes, (Numbers{0, 1}));
  QDValue on;
  on.SetNumeric(1);
  EXPECT_FALSE(device_.SetValue(285, on));

  ASSERT_TRUE(
      cfg_.Parse("<U><Unit><Name>V</Name><Factor>3</Factor></Unit>"
                 "<Unit><Name>CE-IE</Name><Factor>6</Factor></Unit></U>"));
  device_.UpdateUserUnits(*cfg_.Root());
  Numbers factors;
  for (int index : {3, 7, 40, 41, 164, 165, 284, 364})
    factors.push_back(Info(index).user_unit_factor);
  EXPECT_EQ(factors, (Numbers{3, 3, 3, 6, 3, 6, 6, 3}));
}

TEST_F(MorvathTest, ReadsEachModelInItsOwnScales) {
  Set32(1850, 0);  // no current in L2
  Set32(1856, 90);
  Set32(1854, -60);
  Set32(1858, 90);
  Set32(1868, -500);  // it exports
  Set32(1870, -10);
  Set(20, 0b1010);
  Set(23, 7);
  EXPECT_EQ(Pass(), (Numbers{768, 769, 769, 1794, 2576, 20, 22, 1886}));
  EXPECT_EQ(line_.paused, 400);
  ExpectReadings(device_, {{L"AE1", 1794}, {L"AE", 1800},     {L"CE4Q", 1840},     {L"VI3", 184.6},
                           {L"VI", 184.4}, {L"AI1", 1.848},   {L"PFI1", -0.6},     {L"PFI2", 0},
                           {L"PFI", 0.1},  {L"HZI", 186},     {L"API", -5},        {L"VAI2", 18.8},
                           {L"CPI1", 0.1}, {L"IPI1", 0},      {L"IPI", 18.76},     {L"CPI", 0},
                           {L"QUAD", 2},   {L"VI123", 257.8}, {L"DO1", 0},         {L"DO4", 1},
                           {L"TC2", 7},    {L"AEC1T2", 1888}, {L"CE4QC1TOT", 2004}});

  line_.meter.SetModel(342, 29);
  Set(336, 3);
  Configure("");
  EXPECT_EQ(Pass(), (Numbers{768, 769, 769, 336, 336, 1794, 2576, 20, 22, 1886}));
  ExpectReadings(device_, {{L"AE", 18000},
                           {L"AI1", 1848},
                           {L"API", -5000},
                           {L"CPI1", 100},
                           {L"VI3", 184.6},
                           {L"NAEC1T1", 19060}});

  line_.meter.SetModel(343, 29);
  Configure("");
  EXPECT_EQ(Pass(), Numbers{768});
  EXPECT_EQ(device_.Status(), kStatusWrongModel);
}

TEST_F(MorvathTest, ReadsTheShownContractsInTurn) {
  Configure("<ShowContract>5</ShowContract>");
  for (int address : {1886, 2246, 1886}) EXPECT_EQ(Pass().back(), address);
  ExpectReadings(device_, {{L"AEC3TOT", 2264}});
  unsigned index = 0;
  EXPECT_FALSE(device_.LockVariable(L"AEC2T1", index));
  EXPECT_TRUE(device_.LockVariable(L"AEINCC2T1", index));
  device_.SetHasContract(8);
  EXPECT_EQ(Pass().back(), 22);
}

TEST_F(MorvathTest, GivesASilentMeterThreeAttemptsAPassAndKeepsTheContractedPowers) {
  Configure("<ContractedPowersC2T3>15000</ContractedPowersC2T3>");
  ExpectReadings(device_, {{L"CPWC2T3", 15000}});
  line_.silent = true;
  for (int attempts : {4, 3, 3}) {
    line_.exchanges = 0;
    Pass();
    EXPECT_EQ(line_.exchanges, attempts);
    EXPECT_EQ(device_.Status(), kStatusNoCommunication);
  }
  cfg_.Create(L"Device");
  ASSERT_TRUE(device_.SaveCfg(*cfg_.Root()));
  EXPECT_EQ(cfg_.Root()->Value(L"ContractedPowersC2T3"), L"15000");
  line_.silent = false;
  Pass();
  ExpectReadings(device_, {{L"CPWC2T3", 15000}});
}

TEST_F(MorvathTest, ChangesItsAddressAsItsFirmwareWants) {
  const struct {
    int model, firmware;
    Numbers asked;
  } cases[] = {{342, 40, {768, 768, 769, 769, 8, 16456}},
               {342, 39, {768, 768, 769, 769, 34, 8, 16397}},
               {388, 22, {768, 768, 769, 769, 8, 16456}},
               {388, 21, {768, 768, 769, 769, 34, 8, 16397}},
               {400, 50, {768, 768}}};
  for (const auto& c : cases) {
    line_.meter.SetModel(c.model, c.firmware);
    EXPECT_EQ(device_.SetupDeviceCommunications(line_, 77, 0), c.model != 400);
    EXPECT_EQ(Asked(), c.asked);
  }
  EXPECT_EQ(line_.meter.modbus.Get(SimulatedModbusUnit::kHoldingRegisters, 8), 77);
  EXPECT_EQ(line_.meter.modbus.Get(SimulatedModbusUnit::kHoldingRegisters, 34), 0xAA);
}

TEST_F(MorvathTest, TellsItsRatiosAndContractedPowers) {
  Pass();
  Set32(337, 250'000);
  Set32(343, 50);
  Meter::CDeviceCfg cfg;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  EXPECT_EQ(cfg.NumSerie() / 1'000'000, 388);
  EXPECT_DOUBLE_EQ(cfg.PrimaryVoltage(), 25'000);
  EXPECT_DOUBLE_EQ(cfg.SecondaryCurrent(), 5);

  meter_.contracted_powers[1] = {20, 1, 0, 0, 0, 21, 0x98, 0x3A, 0, 0,
                                 29, 9, 0, 0, 0, 30, 1,    0,    0, 0};
  meter_.contracted_powers[2] = {21, 5, 0, 0, 0};
  meter_.spoil = [](Bytes& asdu) { asdu[1] += asdu[5] == 135; };  // one object more than it has
  Meter::CDeviceContractedPowersCfg powers;
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceContractedPowersCfg(powers); }));
  ExpectReadings(device_, {{L"CPWC1T1", 15000}, {L"CPWC1T9", 9}, {L"CPWC2T1", 0}});
  EXPECT_EQ(powers.ContractedPower(0, 8), 9);
  EXPECT_EQ(meter_.types, (Numbers{183, 144, 144, 144, 187}));
  meter_.key = 1;
  EXPECT_FALSE(Serve([&] { return device_.GetDeviceContractedPowersCfg(powers); }));
}

TEST_F(MorvathTest, IsPolledAlsoWhileItRefusesItsDownloads) {
  QDWString stored;
  ASSERT_TRUE(ProtectPassword("4294967295", stored));
  Configure(kWithIec + ("<Access>" + WideToUtf8(stored.View()) + "</Access>"));
  for (int i = 0; i < 2; ++i) Pass();
  EXPECT_EQ(device_.Status(), kStatusCommunicating);
  ExpectReadings(device_, {{L"AE", 1800}});
  EXPECT_EQ(meter_.types, Numbers{183}) << "once, until a download is due again";
  MorvathDownloads downloads(device_);
  const MorvathLink link{1, 1, 4294967295};
  EXPECT_FALSE(downloads.Identify(line_, link, {}));
  meter_.key = 4294967295;
  EXPECT_TRUE(downloads.Identify(line_, link, {}));
  for (int type : {142, 131}) {
    meter_.spoil = [type](Bytes& asdu) { asdu.resize(asdu.size() - (asdu[0] == type)); };
    EXPECT_FALSE(downloads.Identify(line_, link, {}));
    EXPECT_FALSE(meter_.in_session);
  }
}

TEST_F(MorvathTest, StoresTheTotalsApartAndLoadsThemAsIncreasesAndDemand) {
  Configure(
      "<ContractedPowersC1T1>30000</ContractedPowersC1T1>"
      "<ContractedPowersC1T2>50000</ContractedPowersC1T2>");
  QDDateTime time = At(2, 29, 23, 30);
  for (int energy : {999'999'980, 999'999'990, 5, 500, 100, 110}) {
    Set32(1800, energy);
    device_.DoOneHzCall(time - kQuarter);
    Pass();
    device_.DoOneHzCall(time);
    time += kQuarter;
  }
  EXPECT_EQ(Records(At(3, 1), Meter::kFileStd), 4);
  EXPECT_EQ(Records(At(3, 1), Meter::kFileZab), 4);
  QDStdFile values;
  ASSERT_TRUE(values.Open(Path(At(3, 1), Meter::kFileStd), true));
  EXPECT_EQ(values.NVars(), 1 + 25 + 18) << "the date, the phases' values and their energies";

  EXPECT_EQ(History(At(2, 29), At(3, 2), {L"AE", L"AEB", L"MD", L"REXCC1T1", L"REXCC1T2"}),
            "29 23:15 - - - - -;29 23:30 10 999999980 40 100 0;29 23:45 15 999999990 60 900 100;"
            "1 0:00 495 5 1980 3802500 3724900;1 0:15 - 500 - - -;1 0:30 10 100 40 100 0;");
  EXPECT_EQ(
      History(At(3, 1, 0, 30), At(3, 2), {L"AE", L"AEE", L"AE1", L"AE1E", L"HZI", L"CPWC1T2"}),
      "1 0:30 10 110 0 1794 186 50000;");
  EXPECT_EQ(History(At(3, 1, 0, 30), At(3, 2), {L"CPWC1T2"}), "1 0:30 50000;");
}

TEST_F(MorvathTest, WorksOutTheDemandOverTheTimeBetweenTwoRecords) {
  Configure("<SavePeriod>30</SavePeriod>");
  for (int seconds : {0, 30, 120}) {  // the last one behind a gap
    const QDDateTime time = At(5, 1, 12) + QDDateTimeSpan(0, 0, 0, seconds, 0, 0);
    Set32(1800, 1000 + seconds);
    device_.DoOneHzCall(time - QDDateTimeSpan(0, 0, 0, 1, 0, 0));
    Pass();
    device_.DoOneHzCall(time);
  }
  EXPECT_EQ(History(At(5, 1, 12), At(5, 2), {L"MD"}), "1 12:00 3600;1 12:01 3600;");
}

TEST_F(MorvathTest, CountsOnFromItsReadingBehindAZeroOrNoReading) {
  Configure("");
  Store({1'000'000, 0, 1'000'030, 0x7FFFFFFF, 1'000'060});
  EXPECT_EQ(History(At(5, 1), At(5, 2), {L"AE", L"AE1", L"MD"}),
            "1 11:45 - - -;1 12:00 - - -;1 12:15 30 30 60;1 12:30 - - -;1 12:45 30 30 60;");
}

TEST_F(MorvathTest, CountsTheFirstStepOfANewMeterThatCountsInLargeOnes) {
  constexpr int kHundreds = 4;
  ConfigureSteps(kHundreds, "");
  Store({0, 1});
  EXPECT_EQ(History(At(5, 1), At(5, 2), {L"AE"}), "1 11:45 -;1 12:00 100;");
}

TEST_F(MorvathTest, CountsTheFirstLargeStepBehindAResetAlsoInAShortPeriod) {
  constexpr int kThousands = 5;
  ConfigureSteps(kThousands, "<SavePeriod>60</SavePeriod>");
  Store({7, 0, 1}, At(5, 1, 12), QDDateTimeSpan(0, 0, 1, 0, 0, 0));
  EXPECT_EQ(History(At(5, 1), At(5, 2), {L"AE"}), "1 11:59 -;1 12:00 -;1 12:01 1000;");
}

TEST_F(MorvathTest, BeginsItsHistoryWithAReadingWhenAGatewayLosesItBeforeTheFirstRecord) {
  Configure("");
  const auto set_energies = [this](int value) {
    for (int address = 1794; address < 1842; address += 2) Set32(address, value);
  };
  QDDateTime time = At(5, 1, 12);
  for (const bool is_lost : {true, false, false}) {
    device_.DoOneHzCall(time - kQuarter);
    set_energies(1'000'000 + time.Minute());
    Pass();
    if (is_lost) set_energies(0);
    Pass();
    device_.DoOneHzCall(time);
    time += kQuarter;
  }
  EXPECT_EQ(History(At(5, 1), At(5, 2), {L"AE"}), "1 12:00 -;1 12:15 15;");
}

TEST_F(MorvathTest, StoresAnEnergyThatIsResetBeforeTheFirstRecordAndStaysZero) {
  constexpr int kImported = 1800, kExported = 1808;
  Configure("");
  Set32(kExported, 5);
  for (QDDateTime time = At(5, 1, 12); time <= At(5, 1, 12) + kQuarter; time += kQuarter) {
    device_.DoOneHzCall(time - kQuarter);
    Set32(kImported, 1'000'000 + time.Minute());
    Pass();
    Set32(kExported, 0);
    Pass();
    device_.DoOneHzCall(time);
  }
  EXPECT_EQ(History(At(5, 1), At(5, 2), {L"AE", L"NAE"}), "1 11:45 - -;1 12:00 15 0;");
}

TEST_F(MorvathTest, CountsOnceWhatAClockThatWasAheadHasStoredToo) {
  Configure("");
  int energy = 0;
  for (const int quarter : {4, 1, 2, 3, 4, 5}) {
    const QDDateTime time = At(5, 1, 12) + QDDateTimeSpan(0, 0, 15 * quarter, 0, 0, 0);
    Set32(1800, ++energy);
    device_.DoOneHzCall(time - kQuarter);
    Pass();
    device_.DoOneHzCall(time);
  }
  EXPECT_EQ(History(At(5, 1, 12), At(5, 2), {L"AE"}),
            "1 12:00 -;1 12:15 1;1 12:30 1;1 12:45 1;1 13:00 1;");
}

TEST_F(MorvathTest, CountsNoEnergyFromOneMeterToTheNext) {
  constexpr int kSerialNumber = 768;  // its high word
  Store({10, 20});
  Set(kSerialNumber, line_.meter.modbus.Get(kInput, kSerialNumber) + 1);
  Configure("");
  Store({50'000, 50'010}, At(5, 1, 12, 30));
  EXPECT_EQ(History(At(5, 1), At(5, 2), {L"AE", L"AE1", L"AEB"}),
            "1 11:45 - - -;1 12:00 10 10 10;1 12:15 - - 20;1 12:30 10 10 50000;");
}

class MorvathDownloadTest : public MorvathTest {
 protected:
  void Restart() {
    downloads_.emplace(device_).Start();
    ASSERT_TRUE(downloads_->Identify(line_, {1, 1, 0}, {-60, 0, -60, {}, {}}));
  }
  // Until neither download is due, or for so many turns.
  void Run(const QDDateTime& now, int meter_behind = 0, int turns = 500) {
    meter_.now = Unix(now) - meter_behind;
    for (int idle = 0; idle < 2 && turns > 0; --turns) {
      idle = downloads_->Due(now) ? 0 : idle + 1;
      downloads_->TakeTurn(line_, now);
    }
  }
  // The curve of these months has each interval once, at its time, up to `end`.
  void ExpectCurve(std::initializer_list<int> months, const QDDateTime& end) {
    int64_t expected = meter_.curve_from;
    for (int month : months) {
      QDStdFile file;
      ASSERT_TRUE(file.Open(Path(At(month, 1), Meter::kFileZab), true));
      EXPECT_EQ(file.Period().TotalMinutes(), meter_.period_minutes);
      for (int i = 0; i < file.NRecords(); ++i) {
        QDDateTime time;
        ASSERT_TRUE(file.GoRecord(i) && file.RecordDate(time));
        expected += 60 * meter_.period_minutes;
        ASSERT_EQ(Unix(time), expected);
        ASSERT_EQ(time.Month(), month);
        const auto value = [&](uint16_t code) {
          return file.VarValue(file.StdCode2VarIndex(code));
        };
        const double minutes = static_cast<double>(expected - meter_.curve_from) / 60;
        ASSERT_NEAR(value(890), minutes, 1e-6);
        ASSERT_NEAR(value(895), 6 * minutes, 1e-6);
        ASSERT_NEAR(value(3022), 8 * minutes, 1e-6);
        ASSERT_EQ(value(3030), 7);
      }
    }
    EXPECT_EQ(expected, Unix(end));
  }
  // While it lasts, a file stands where the month's folder should be.
  std::filesystem::path Block(const char* month) {
    const std::filesystem::path folder = NativePath(L"C:\\data\\2024");
    std::filesystem::create_directories(folder);
    std::ofstream(folder / month) << "";
    return folder / month;
  }
  int Closures(int month) { return Records<QDKvtFile>(At(month, 1), Meter::kFileVop); }

  std::optional<MorvathDownloads> downloads_;
};

TEST_F(MorvathDownloadTest, StoresEachIntervalOnceAcrossTheEndOfSummerTimeAndARestart) {
  meter_.curve_from = Unix(At(10, 25));
  Restart();
  Run(At(10, 27, 0, 20));
  ExpectCurve({10}, At(10, 27, 0, 15));
  int replies = 0;
  meter_.loses = [&](const Bytes& reply) { return reply.size() > 60 && ++replies % 3 == 0; };
  Restart();
  Run(At(10, 28));
  ExpectCurve({10}, At(10, 28));
  EXPECT_EQ(History(At(10, 25), At(10, 25, 0, 30), {L"AEP_Q", L"RQ4_Q", L"RES1", L"RES1_Q"}),
            "25 0:00 0 5 105 6;25 0:15 0 5 210 6;");
}

TEST_F(MorvathDownloadTest, CountsNoEnergyFromOneMetersCurveToTheNexts) {
  constexpr int kSerialNumber = 768;  // its high word
  meter_.curve_from = Unix(At(5, 31, 22));
  Pass();
  Restart();
  Run(At(5, 31, 23));
  // Another meter takes its place, whose curve began in January.
  meter_.curve_from = Unix(At(1, 1));
  Set(kSerialNumber, line_.meter.modbus.Get(kInput, kSerialNumber) + 1);
  Configure("");
  Pass();
  for (const int hour : {1, 2}) {
    Restart();
    Run(At(6, 1, hour));
  }
  EXPECT_EQ(History(At(5, 31, 22, 30), At(5, 31, 23, 45), {L"AE"}),
            "31 22:30 15;31 22:45 15;31 23:00 -;31 23:15 15;31 23:30 15;");
  EXPECT_EQ(History(At(6, 1, 1), At(6, 1, 1, 30), {L"AE"}), "1 1:00 15;1 1:15 15;");
}

TEST_F(MorvathDownloadTest, GivesTheCurveItsTimeInAMonthThatBeganWithAnotherPeriod) {
  meter_.curve_from = Unix(At(5, 31, 12));
  meter_.period_minutes = 60;
  Restart();
  Run(At(5, 31, 15));
  meter_.period_minutes = 15;
  for (const int minute : {20, 40, 60, 120}) {
    Restart();
    Run(At(5, 31, 15, minute));
  }
  Run(At(6, 1, 1));
  EXPECT_EQ(History(At(5, 31, 13), At(5, 31, 16, 30), {L"AE"}),
            "31 13:00 60;31 14:00 60;31 15:00 15;31 15:15 15;31 15:30 15;31 15:45 15;"
            "31 16:00 15;31 16:15 15;");
  EXPECT_EQ(History(At(5, 31, 23, 30), At(6, 1, 0, 30), {L"AE"}),
            "31 23:30 15;31 23:45 15;1 0:00 15;1 0:15 15;");
}

TEST_F(MorvathDownloadTest, TellsOnceThatTheMeterHasNoCurve) {
  root_.Write(L"C:\\log.txt", "");
  // It is new, and then without power for a night: its first interval has yet to end.
  for (const int day : {1, 2}) {
    meter_.curve_from = Unix(At(6, day, 8));
    Restart();
    for (const int minute : {5, 65, 125, 185}) Run(At(6, day, 8, minute));
  }
  EXPECT_EQ(root_.Read(L"C:\\log.txt"), "");
  meter_.curve_from = Unix(At(7, 1));
  for (const int day : {3, 4}) {
    meter_.refuses_curve = day == 4;
    Restart();
    for (int hour = 8; hour < 16; ++hour) Run(At(6, day, hour));
    const std::string log = root_.Read(L"C:\\log.txt");
    EXPECT_EQ(std::ranges::count(log, '\n'), day - 2) << "once after each start";
    EXPECT_NE(log.find("\"Mains\" has no load curve"), log.npos);
  }
}

TEST_F(MorvathDownloadTest, AsksInTheOtherFormAndFilesByTheMonthOfUtc) {
  meter_.curve_in_blocks = false;
  meter_.period_minutes = 60;
  meter_.curve_from = Unix(At(5, 31, 12));
  Restart();
  meter_.types.clear();
  Run(At(6, 1, 3), 0, 1);
  EXPECT_EQ(meter_.types, (Numbers{183, 189, 122, 187}));
  // Monday 1 April, from 02:01 to 03:00 of summer time.
  EXPECT_EQ(meter_.last_window, (Bytes{1, 0x82, 0x21, 4, 24, 0, 0x83, 0x21, 4, 24}));
  Run(At(6, 1, 3));
  ExpectCurve({5, 6}, At(6, 1, 3));

  Run(At(6, 1, 4), 5);
  Run(At(6, 1, 5));
  ExpectCurve({5, 6}, At(6, 1, 5));  // although the meter had not closed its hour at four
}

TEST_F(MorvathDownloadTest, FollowsTheSummerTimeOfTheNextYear) {
  const QDDateTime now(2025, 6, 2, 3, 0, 0, 0, 0);
  meter_.curve_from = Unix(now - kDay);
  Restart();
  meter_.daylight_dates = {0, 2, 30, 3, 25, 0, 0x83, 26, 10, 25};
  Run(now);
  ASSERT_EQ(meter_.last_window.size(), 10u);
  EXPECT_TRUE(meter_.last_window[1] & 0x80);
}

TEST_F(MorvathDownloadTest, LosesNothingToAFullDiskOrABadAnswer) {
  meter_.curve_from = Unix(At(5, 31, 20));
  meter_.closures = {{1, 0, Unix(At(5, 1)), Unix(At(6, 1)), 100},
                     {2, 0, Unix(At(6, 1)), Unix(At(6, 1, 1)), 200}};
  const QDDateTime now = At(6, 4, 2);
  constexpr int kDaylightDates = 131;  // an answer that is no record
  const std::function<void(Bytes&)> faults[] = {
      [](Bytes& asdu) { asdu.resize(asdu[0] == 136 ? 68 : 51); },  // a byte short
      [](Bytes& asdu) { asdu[asdu[0] == 136 ? 67 : 50] = 13; },    // the month
  };
  Restart();
  for (const auto& fault : faults) {
    meter_.spoil = [&fault, times = 0](Bytes& asdu) mutable {
      if (asdu[0] == kDaylightDates) return;
      asdu[9] = static_cast<uint8_t>(++times);  // it is not the meter that has them so
      fault(asdu);
    };
    Run(now, 0, 200);
    EXPECT_EQ(Records(At(5, 1), Meter::kFileZab) + Closures(5), 0);
  }
  meter_.spoil = nullptr;
  const auto blocked = Block("06");
  Run(now, 0, 20);
  EXPECT_EQ(Closures(5), 1);
  std::filesystem::remove(blocked);
  Run(now);
  ExpectCurve({5, 6}, now);
  EXPECT_EQ(Closures(5) + Closures(6), 2);
}

TEST_F(MorvathDownloadTest, PassesOverWhatTheMeterKeepsDamaged) {
  meter_.curve_from = Unix(At(5, 31, 20));
  meter_.closures = {{1, 0, Unix(At(5, 1)), Unix(At(6, 1)), 100},
                     {1, 1, Unix(At(5, 1)), Unix(At(6, 1)), 200},
                     {2, 0, Unix(At(5, 1)), Unix(At(6, 1)), 300}};
  constexpr int kClosure = 136;
  for (const bool in_blocks : {true, false}) {
    meter_.curve_in_blocks = in_blocks;
    meter_.spoil = [](Bytes& asdu) {
      if (asdu[0] == kClosure && asdu[6] == 21) asdu[67] = 13;  // the month of its begin
      if (asdu[0] == kClosure && asdu[6] == 20) std::fill_n(&asdu[48], 5, 0);  // no demand
      if (asdu[0] == kClosure) return;
      // The month in the tags of June's noons, which are at two in summer time.
      for (size_t at = 6; at + 5 <= asdu.size(); ++at) {
        if (asdu[at] == 0 && asdu[at + 1] == (0x80 | 14) && asdu[at + 3] == 6 &&
            asdu[at + 4] == 24) {
          asdu[at + 3] = 13;
        }
      }
    };
    Restart();
    Run(At(6, 3));
    EXPECT_EQ(Records(At(5, 1), Meter::kFileZab), 15);
    EXPECT_EQ(Records(At(6, 1), Meter::kFileZab), 2 * 96 + 1 - 2) << "one is missing each day";
    EXPECT_EQ(Closures(5), 2);
    QDLoggerInfo info;
    info.AddVariable(L"Mains.TKVT");
    QDLoggerData data;
    data.Setup(info);
    data.SelectData(At(5, 1), At(5, 2));
    const QDValue* value = (*data.RecordGroup({}).begin()).OtherValue(0);
    ASSERT_TRUE(value);
    const auto& stored = static_cast<const QDValueComplexKVT*>(value->Complex())->Closures;
    ASSERT_EQ(stored.size(), 2u);
    EXPECT_TRUE(!stored[0].MDDate.Valid() && !stored[1].MDDate.Valid());
    std::filesystem::remove_all(NativePath(L"C:\\data"));
  }
}

TEST_F(MorvathDownloadTest, FetchesAClosureThatIsMadeAfterItHasCaughtUp) {
  meter_.curve_from = Unix(At(12, 1));
  meter_.closures = {{1, 0, Unix(At(4, 1)), Unix(At(5, 1)), 100},
                     {3, 1, Unix(At(4, 1)), Unix(At(5, 1)), 300}};
  Restart();
  Run(At(5, 20, 9));
  EXPECT_EQ(Closures(4), 2);
  meter_.closures.push_back({2, 9, Unix(At(5, 1)), Unix(At(5, 20, 15)), 200});
  Run(At(5, 21, 9));
  EXPECT_EQ(Closures(5), 1);

  // The program had ended between two records of that closure.
  meter_.closures.push_back({2, 0, Unix(At(5, 1)), Unix(At(5, 20, 15)), 400});
  Restart();
  Run(At(5, 21, 9));
  EXPECT_EQ(Closures(4) + Closures(5), 4);

  // The begin lies before a wrap of the counter.
  EXPECT_EQ(History(At(4, 1), At(6, 1),
                    {L"AEABSC2T9", L"CEINCC2T9", L"IEKVTC2T9B", L"IEKVTC2T9E", L"MDC2T9",
                     L"EXCC2T9", L"PFC2T9", L"MDDTC2T9", L"AEINCC1TOT"}),
            "1 0:00 - - - - - - - - 101;1 0:00 200 205 999999999 202 208 209 0.703597631 - -;");

  QDLoggerInfo info;
  info.AddVariable(L"Mains.TKVT");
  QDLoggerData data;
  data.Setup(info);
  data.SelectData(At(4, 1), At(4, 2));
  const QDValue* value = (*data.RecordGroup({}).begin()).OtherValue(0);
  ASSERT_TRUE(value);
  const auto& closures = static_cast<const QDValueComplexKVT*>(value->Complex())->Closures;
  ASSERT_EQ(closures.size(), 2u);
  const auto& last = closures[1];
  EXPECT_EQ((Numbers{last.Contract, last.Tariff, last.AEABS, last.EXC}), (Numbers{3, 1, 300, 309}));
  EXPECT_EQ(Numbers(last.Amounts, last.Amounts + 9), (Numbers{306, 307, 1, 2, 3, 4, 5, 6, 7}));
  EXPECT_EQ(last.MDDate, At(4, 30, 23));
  EXPECT_EQ(last.EndDate, At(5, 1));
}

TEST_F(MorvathDownloadTest, LosesNothingWhileTheMeterIsHoursBehindTheComputer) {
  constexpr int kThreeHours = 3 * 3600;
  meter_.curve_from = Unix(At(6, 1));
  Restart();
  Run(At(6, 1, 4), kThreeHours);
  ExpectCurve({6}, At(6, 1, 1));
  meter_.closures = {{1, 0, Unix(At(6, 1)), Unix(At(6, 1, 2)), 100}};
  Run(At(6, 2, 4));
  ExpectCurve({6}, At(6, 2, 4));
  EXPECT_EQ(Closures(6), 1);
}

TEST_F(MorvathDownloadTest, GoesOnWhenAClockThatWasDaysAheadIsCorrected) {
  constexpr int kTwoDays = 2 * 24 * 3600;
  meter_.curve_from = Unix(At(6, 1));
  Restart();
  Run(At(6, 1, 4));
  Run(At(6, 3, 5), kTwoDays);
  Run(At(6, 1, 6));
  Run(At(6, 1, 7));
  ExpectCurve({6}, At(6, 1, 7));
}

TEST_F(MorvathDownloadTest, CatchesUpOnceAfterASleepAlsoWithoutACurve) {
  meter_.curve_from = Unix(At(12, 1));
  Restart();
  Run(At(6, 1));
  meter_.types.clear();
  Run(At(6, 3));
  EXPECT_LT(std::ranges::count(meter_.types, 189), 20);
}

TEST_F(MorvathTest, AContainerDownloadsOverItsLineAndItsSaveCycleLeavesTheCurveAlone) {
  // The files end two hours ago, so that the first window brings something.
  QDDateTime hour = QDDateTime::UTC();
  hour.AdjustToPeriod({0, 1, 0, 0, 0, 0});
  const MorvathCurveRecord stored[] = {{.time = hour - QDDateTimeSpan(0, 2, 0, 0, 0, 0)}};
  ASSERT_EQ(morvath::StoreCurve(device_, stored, kQuarter), 1u);
  meter_.curve_from = Unix(hour - kDay);
  Configure(kWithIec + std::string("<Type>UDP</Type><Address>127.0.0.1</Address>"));
  SimulatedLine wire(kUnframed);
  wire.Add(line_.meter);
  ASSERT_TRUE(wire.OpenUdp());
  cfg_.Root()->SetValue(L"Socket", wire.Port());
  cfg_.Root()->SetValue(L"Id", 2);
  {
    QDDriverContainerMorvathTCP container;
    ASSERT_TRUE(container.LoadCfg(*cfg_.Root()) && container.Start());
    EXPECT_TRUE(
        WaitFor([&] { return morvath::StoredCurveEnd(device_, hour, kQuarter) > stored[0].time; }));
  }
  wire.Close();

  device_.DoOneHzCall(At(5, 1));
  Pass();
  device_.DoOneHzCall(At(5, 1, 0, 15));
  EXPECT_EQ(Records(At(5, 1), Meter::kFileStd), 1);
  EXPECT_EQ(Records(At(5, 1), Meter::kFileZab), 0);
}

}  // namespace
