#include "driversupport/devices/arvel/arvel_testing.h"
#include "driversupport/devices/common/polling_testing.h"
#include "driversupport/history/std_file.h"
#include "driversupport/logged/logger_data.h"
#include "driversupport/logged/month_files.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/format.h"

namespace {

using Arvel = QDDriverDeviceArvel;

class TestArvel : public Arvel {
 public:
  using QDDriver::Variable;
  void MakeDownloadsDue() {
    for (auto& schedule : schedules_) schedule.rounds.Restart();
    clock_checks_.Restart();
  }
  // Whether it looks at the analyser's clock in each hour.
  bool ChecksClockOften() const {
    const QDDateTimeSpan hour(0, 1, 0, 0, 0, 0);
    const QDDateTime now = QDDateTime::UTC();
    return clock_checks_.IsDue(now - hour) && clock_checks_.IsDue(now + hour);
  }
};

class ArvelCards : public testing::Test {
 protected:
  ArvelCards() { Configure(device_); }

  template <typename Request>
  bool Serve(Request request) {
    const std::jthread polling = bench_.Poll(device_);
    return request();
  }
  std::vector<int> Registers(int first, int count) {
    std::vector<int> values;
    for (int i = 0; i < count; ++i) values.push_back(bench_.Get(first + i));
    return values;
  }
  // The variables that the cards have.
  std::wstring Channels() {
    std::wstring names;
    for (int i = kArvelDigital; i < kArvelTime; ++i) {
      if (device_.Variable(i)->Enabled()) names += device_.Variable(i)->Name() + std::wstring(L" ");
    }
    return names;
  }

  QDMeridaneSetup setup_;
  TemporaryRoot root_;
  ArvelBench bench_;
  TestArvel device_;
};

TEST_F(ArvelCards, GiveTheAnalyserTheirVariables) {
  bench_.Fit(0, Arvel::kDigitalCard, 0x0201);
  bench_.SetText(20402, "Door  ");
  bench_.Set(20409, 50);  // the second input counts
  bench_.Set(20410, 2);
  bench_.SetText(20415, "kWh ");
  bench_.Fit(1, Arvel::kMixedCard, 0x0602);
  bench_.Fit(2, 7);
  bench_.Set(3201, 1);
  bench_.unit.Set32(ArvelBench::kInput, 3202, 0xFFFFFFFE);
  bench_.Pass(device_);
  EXPECT_EQ(Channels(), L"DI1 DO1 DO9 DO10 DO11 DO12 C2 C2B C2E ");
  ExpectReadings(device_, {{L"DI1", 1}, {L"C2", 42949672.94}});
  EXPECT_STREQ(device_.Variable(L"DI1")->TitleXml(), "<textStr>Door</textStr>");
  EXPECT_EQ(device_.Variable(L"C2E")->MeasureUnits(), QDDriver::RegisterUnitsText(L"kWh"));
  EXPECT_TRUE(device_.Variable(L"VI1")->Flags() & kFlagStandard) << "without a memory card";
  for (const wchar_t* name : {L"TI", L"TMN", L"CFVI1", L"KFAMX3"}) {
    EXPECT_FALSE(device_.Variable(name)->Flags() & kFlagStandard) << "no file stores it";
  }

  bench_.Fit(0, Arvel::kMemoryCard);
  bench_.Fit(1, Arvel::kAnalogCard, 0x0100);
  bench_.Fit(2, Arvel::kMemoryCard);
  bench_.Set(25605, 3);
  bench_.unit.Set32(ArvelBench::kInput, 3266, -1500);
  bench_.unit.Record(0x8000 | 2072);
  bench_.Set(11120, 5);
  bench_.drops = [](int, int address) { return address == 11120; };
  device_.Start();
  bench_.Pass(device_);
  EXPECT_TRUE(device_.Variable(L"VI1")->Flags() & kFlagStandard) << "no card has told otherwise";
  bench_.drops = nullptr;
  bench_.Pass(device_);
  EXPECT_EQ(Channels(), L"AII9 ");
  ExpectReadings(device_, {{L"AII9", -1.5}});
  EXPECT_FALSE(device_.HasSlot(2));
  EXPECT_EQ(device_.Period().TotalSeconds(), 300);
  EXPECT_TRUE(device_.Variable(L"AEE")->Flags() & kFlagStandard);
  EXPECT_FALSE(device_.Variable(L"VI1")->Flags() & kFlagStandard);
}

TEST_F(ArvelCards, AreNotNeededToKeepTheClockRight) {
  constexpr int kYear = 10062;
  bench_.Pass(device_);
  bench_.Set(kYear, 2020);  // as a computer did whose own clock was wrong at the start
  device_.MakeDownloadsDue();
  bench_.Pass(device_);
  EXPECT_EQ(bench_.Get(kYear), QDDateTime::UTC().Year());
}

// Seldom before: a computer whose clock is wrong for some minutes would disturb a card's records.
TEST_F(ArvelCards, HaveTheirClockComparedOftenOnceItWasSet) {
  bench_.Pass(device_);  // sets it
  EXPECT_TRUE(device_.ChecksClockOften());
  TestArvel later;
  Configure(later);
  bench_.Pass(later);
  EXPECT_FALSE(later.ChecksClockOften());
}

TEST_F(ArvelCards, ShowTheirOwnDecimalsUntilTheUserHasChosen) {
  bench_.Fit(0, Arvel::kDigitalCard, 0x0200);
  bench_.Set(20400, 1);  // the first counts whole litres, the second halves
  bench_.Set(20409, 5);
  bench_.Set(20410, 1);
  bench_.Fit(1, Arvel::kAnalogCard, 0x0100);
  bench_.Set(25605, 2);
  XmlDocument chosen;
  ASSERT_TRUE(chosen.Parse("<U><Unit><Name>C2</Name><Decimals>3</Decimals></Unit></U>"));
  const auto shown = [this] {
    std::string decimals;
    for (const wchar_t* name : {L"C1", L"C1E", L"C2", L"AII9"}) {
      decimals += std::to_string(device_.Variable(name)->UserDecimals());
    }
    return decimals;
  };
  bench_.Pass(device_);
  EXPECT_EQ(shown(), "0012");
  device_.UpdateUserUnits(*chosen.Root());
  EXPECT_EQ(shown(), "0032");
  device_.Start();
  bench_.Pass(device_);
  EXPECT_EQ(shown(), "0032") << "the cards were read again";
}

TEST_F(ArvelCards, TheSetUpGoesBackAsItWasRead) {
  Arvel::CDeviceCfg cfg;
  EXPECT_FALSE(device_.GetDeviceCfg(cfg)) << "it is starting";
  for (int i : {10000, 10001, 10002, 10003, 10004, 10005, 10030, 10040, 10071}) bench_.Set(i, i);
  bench_.unit.Set32(ArvelBench::kInput, 10073, 0x4CEA6B45);
  bench_.Set(10101, 0x0102);
  bench_.Set(10282, 0x0009);
  bench_.Set(10619, 0x0800);
  bench_.SetText(11000, "Arvel-12345678v1.0");
  bench_.SetText(11130,
                 "Ca\xC3\xB1"
                 "ada");
  bench_.Fit(2, Arvel::kMixedCard);
  bench_.Pass(device_);
  const std::vector<int> before = Registers(10000, 2200);

  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg); }));
  XmlNode& root = *cfg.Document().Root();
  const std::pair<const wchar_t*, std::wstring> expected[] = {
      {L"information/id", L"Line 1"},
      {L"information/model", L"Arvel-12345678"},
      {L"information/version", L"v1.0"},
      {L"moduleName", L"Ca\u00F1ada"},
      {L"transformationRelation/primaryVoltage", L"655370001"},
      {L"transformationRelation/primaryCurrentNeutral", L"10005"},
      {L"maxDemand/MDWindow", L"Slicing"},
      {L"tariff/dateChange", L"21032019064505"},
      {L"tariff/calendar", L"0012" + std::wstring(361, L'0') + L"9"},
      {L"tariff/day9", std::wstring(22, L'0') + L"80"},
      {L"slot/code3", L"4"}};
  for (const auto& [path, text] : expected) EXPECT_EQ(root.Value(path).View(), text);

  root.SetValue(L"tariff/modified", L"T");
  ASSERT_TRUE(Serve([&] { return device_.SetDeviceCfg(cfg); }));
  EXPECT_EQ(bench_.unit.Get(SimulatedModbusUnit::kHoldingRegisters, 10619), 0x0800);
  EXPECT_EQ(Registers(10000, 2200), before);
  EXPECT_TRUE(bench_.Coil(2000));

  root.SetValue(L"tariff/modified", L"F");
  root.SetValue(L"tariff/tariffNumber", 9);
  root.SetValue(L"moduleName", L"123456789\u00F1");
  root.SetValue(L"temperatureUnit", 1);
  root.SetValue(L"maxDemand/MDWindow", L"slicing");
  ASSERT_TRUE(Serve([&] { return device_.SetDeviceCfg(cfg); }));
  EXPECT_EQ(bench_.Get(10072), 3);
  EXPECT_EQ(bench_.Get(11134), '9' << 8) << "no half character";
  EXPECT_EQ(device_.MaxDemandWindow(), Arvel::kFixed);
  EXPECT_EQ(device_.Variable(L"TMX")->MeasureUnits(), QDDriver::RegisterUnitsText(L"\u00B0F"));
}

TEST_F(ArvelCards, EachKindGoesBackAsItWasRead) {
  const struct {
    int card;
    const wchar_t* path;
    const wchar_t* text;
    int last;  // the last register that is written
  } cases[] = {
      {Arvel::kDigitalCard, L"alarms/alarm?num=1?/min", L"1094402364", 25417},
      {Arvel::kDigitalCard, L"outputs/output?num=2?/record15", L"16689", 25247},
      {Arvel::kDigitalCard, L"inputs/input?num=1?/unit", L"A5A6A", 25417},
      {Arvel::kAnalogCard, L"outputs/output?num=2?/module", L"16716", 25520},
      {Arvel::kAnalogCard, L"inputs/input?num=1?/name", L"A4A5A6A7", 25625},
      {Arvel::kMixedCard, L"outputsDigital/output?num=1?/record0", L"16699", 25520},
  };
  for (const auto& c : cases) {
    // Register 25000 + n holds 0x4130 + n % 41: as a text, "A0", "A1" and so on.
    for (int i = 25000; i < 25700; ++i) bench_.Set(i, 0x4130 + (i - 25000) % 41);
    for (int i : {25408, 25417, 25612, 25625}) bench_.Set(i, 0x4100);
    for (int i : {25501, 25508, 25515}) bench_.Set(i, 0);
    bench_.unit.Set(SimulatedModbusUnit::kHoldingRegisters, c.last, 0);
    bench_.Fit(1, c.card, 0x0203);
    device_.Start();
    bench_.Pass(device_);
    const std::vector<int> before = Registers(25000, 700);
    Arvel::CDeviceSlotCfg cfg;
    cfg.SetSlot(1);
    ASSERT_TRUE(Serve([&] { return device_.GetDeviceSlotCfg(cfg); }));
    EXPECT_STREQ(cfg.Document().Value(c.path), c.text);
    ASSERT_TRUE(Serve([&] { return device_.SetDeviceSlotCfg(cfg); }));
    EXPECT_EQ(Registers(25000, 700), before);
    EXPECT_NE(bench_.unit.Get(SimulatedModbusUnit::kHoldingRegisters, c.last), 0);
  }
}

TEST_F(ArvelCards, AnInputThatBeginsToCountGetsItsCounter) {
  bench_.Fit(0, Arvel::kDigitalCard, 0x0100);
  bench_.Pass(device_);
  Arvel::CDeviceSlotCfg cfg;
  cfg.SetSlot(0);
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceSlotCfg(cfg); }));
  cfg.Document().Root()->SetValue(L"inputs/input?num=0?/factor", 1);
  ASSERT_TRUE(Serve([&] { return device_.SetDeviceSlotCfg(cfg); }));
  bench_.Pass(device_);
  EXPECT_EQ(Channels(), L"C1 C1B C1E ");
}

TEST_F(ArvelCards, TheMemoryCardsListIsWrittenAfterTheUserWasAskedAboutTheMonth) {
  bench_.Fit(0, Arvel::kMemoryCard);
  for (int word : {0x1004, 0xC005, 0x1FFF}) bench_.unit.Record(word);
  bench_.Pass(device_, 9);
  QDWString month;
  device_.FileName(month, QDDateTime::UTC(), Arvel::kFileStd);
  Arvel::CDeviceSlotCfg cfg;
  cfg.SetSlot(0);
  // The first attempt loses its last request.
  bench_.drops = [lost = false](int, int at) mutable {
    return at == 18001 && !std::exchange(lost, true);
  };
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceSlotCfg(cfg); }));
  XmlNode& variables = *cfg.Document().Node(L"variables");
  ASSERT_EQ(variables.Size(), 1);
  EXPECT_STREQ(variables.Value(L"variable"), L"Line 1.VI1");

  for (const wchar_t* name : {L"Other.AI1", L"Line 1.TI", L"Line 1.AE"}) {
    variables.NewChild(L"variable")->SetValue(name);
  }
  cfg.Document().Root()->SetValue(L"stdChanged", L"T");
  ASSERT_TRUE(Serve([&] { return device_.SetDeviceSlotCfg(cfg); }));
  EXPECT_EQ(Registers(18000, 5), (std::vector{3, 0x1139, 0x1004, 0x8818, 0}));
  EXPECT_EQ(_waccess(month, 0), 0);
}

TEST_F(ArvelCards, StoresWhatTheInstrumentGainsFromTheNextRecordOn) {
  const QDDateTime first = QDDateTime(2024, 5, 10, 12, 0, 0, 0, 0);
  for (int tariffs : {1, 3}) {
    bench_.Set(10072, tariffs);
    device_.Start();
    const QDDateTime date = first + QDDateTimeSpan(0, tariffs, 0, 0, 0, 0);
    device_.DoOneHzCall(date - QDDateTimeSpan(0, 0, 0, 1, 0, 0));
    bench_.Pass(device_, 3);
    device_.DoOneHzCall(date);
  }
  QDWString path;
  device_.FileName(path, first, Arvel::kFileStd);
  QDStdFile file;
  ASSERT_TRUE(file.Open(path, true));
  ASSERT_EQ(file.NRecords(), 2);
  unsigned third = 0;
  ASSERT_TRUE(device_.LockVariable(L"AET3", third));
  const int added = file.StdCode2VarIndex(device_.Variable(static_cast<int>(third))->StdCode());
  EXPECT_TRUE(file.GoRecord(0) && file.LacksValue(added));
  EXPECT_TRUE(file.GoRecord(1) && !file.LacksValue(added));
}

TEST_F(ArvelCards, CommandsEndAlsoWhenTheLineBreaks) {
  bench_.Pass(device_);
  bench_.Set(10062, 0);
  EXPECT_TRUE(Serve([&] { return device_.SendDeviceClock() && device_.SendDeviceFormatMemory(); }));
  EXPECT_GT(bench_.Get(10062), 2000);
  EXPECT_TRUE(bench_.Coil(18002));

  int resets = 0;
  bench_.drops = [&](int, int address) { return address == 2110 && ++resets; };
  EXPECT_FALSE(Serve([&] { return device_.SendDeviceReset(2110); }));
  EXPECT_EQ(resets, 1);

  bench_.drops = [&](int, int address) { return address == 10000 && !(bench_.open = false); };
  Arvel::CDeviceCfg cfg;
  EXPECT_FALSE(Serve([&] { return device_.SetDeviceCfg(cfg); }));
}

TEST_F(ArvelCards, ASetUpThatTheInstrumentDoesNotTakeOverHasFailed) {
  constexpr int kApply = 2000, kBusy = 6;
  bench_.Fit(0, Arvel::kMemoryCard);
  bench_.Pass(device_);
  Arvel::CDeviceCfg cfg;
  Arvel::CDeviceSlotCfg card;
  card.SetSlot(0);
  ASSERT_TRUE(Serve([&] { return device_.GetDeviceCfg(cfg) && device_.GetDeviceSlotCfg(card); }));
  const std::function<bool()> writes[] = {
      [&] { return Serve([&] { return device_.SetDeviceCfg(cfg); }); },
      [&] { return Serve([&] { return device_.SetDeviceSlotCfg(card); }); },
      [&] { return device_.SetupDeviceCommunications(bench_, 7, 0); },
  };
  std::atomic<int> tries = 0;
  const auto applies = [&](int function, int address) {
    return function == 5 && address == kApply && ++tries > 0;
  };
  for (const auto& write : writes) {
    bench_.refuses = [&](int function, int at) { return applies(function, at) ? kBusy : 0; };
    EXPECT_FALSE(write());
    bench_.refuses = [&](int function, int at) {
      return applies(function, at) && tries < 3 ? kBusy : 0;
    };
    tries = 0;
    EXPECT_TRUE(write()) << "it was busy for a moment";
    EXPECT_EQ(tries, 3);

    bench_.refuses = nullptr;
    bench_.drops = applies;
    EXPECT_TRUE(write()) << "it restarts before it answers";
    bench_.drops = nullptr;
  }
}

// The card holds the last two days of a month, and the first of the next one, which is over.
class ArvelDownloads : public ArvelCards {
 protected:
  static constexpr int kHour = 3600;

  ArvelDownloads() {
    bench_.now = month_ + kHour;
    bench_.Fit(0, Arvel::kMemoryCard);
    for (int word : {0x1004, 0x0024, 0x8818}) bench_.unit.Record(word);
  }

  // The end of a save period, so many hours after the month's begin.
  void Store(int hour) {
    device_.DoOneHzCall(QDDateTime::FromSeconds(month_ - QDDateTime::kEpoch + hour * kHour));
  }
  // Records of the month before, and of this one.
  std::pair<int, int> Stored(int type) {
    const auto count = [&](int64_t time) {
      QDStdFile file;
      return file.Open(Path(type, time), true) ? file.NRecords() : 0;
    };
    return {count(month_ - 1), count(month_)};
  }
  QDWString Path(int type, int64_t time) {
    QDWString path;
    device_.FileName(path, QDDateTime::FromSeconds(time - QDDateTime::kEpoch), type);
    return path;
  }

  const QDDateTime today_ = QDDateTime::UTC();
  const int64_t month_ = MonthAway(today_, -1).Seconds() + QDDateTime::kEpoch;
};

TEST_F(ArvelDownloads, BringEachRecordAndEventOnce) {
  bench_.unit.AddEvent(month_ - 5, 100, 0);
  bench_.unit.AddEvent(month_ + 5, 200, 0);
  bench_.unit.AddEvent(month_ + 5, 200, 1);
  bench_.Pass(device_, 12);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 5));
  EXPECT_EQ(Stored(Arvel::kFileEvq), std::pair(1, 2));
  EXPECT_EQ(device_.Status(), 1);

  // Later only what is new is asked for: the header and two blocks of records, and the same of the
  // events, which lie in their first block.
  int blocks = 0;
  bench_.drops = [&](int function, int) { return blocks += function == 20, false; };
  bench_.now = month_ + 20 * kHour;
  bench_.Pass(device_, 3);
  EXPECT_EQ(blocks, 0) << "not before the interval is over";
  device_.MakeDownloadsDue();
  bench_.Pass(device_, 3);
  blocks = 0;
  bench_.now += kHour;
  bench_.unit.AddEvent(month_ + 5, 200, 2);
  device_.MakeDownloadsDue();
  bench_.Pass(device_, 3);
  EXPECT_LE(blocks, 5);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 85));
  EXPECT_EQ(Stored(Arvel::kFileEvq), std::pair(1, 3));

  device_.Start();
  bench_.Pass(device_, 6);
  device_.DoOneHzCall(today_ + QDDateTimeSpan(0, 1, 0, 0, 0, 0));
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 85)) << "nor any of the driver's own";
  QDStdFile file;
  ASSERT_TRUE(file.Open(Path(Arvel::kFileStd, month_), true));
  for (int i = 0; i < file.NRecords(); ++i) {
    ASSERT_TRUE(file.GoRecord(i));
    EXPECT_NEAR(file.VarValue(1), 1.5 * i, 1e-9);
  }
}

TEST_F(ArvelDownloads, BringAnEventThatLastsWhileLaterOnesAreFetched) {
  bench_.unit.AddEvent(month_ + 5, 100, 1);
  bench_.Pass(device_, 12);
  bench_.unit.AddEvent(month_ - 7200, 7'300'000, 0);
  device_.MakeDownloadsDue();
  bench_.Pass(device_, 6);
  EXPECT_EQ(Stored(Arvel::kFileEvq), std::pair(1, 1));
}

TEST_F(ArvelDownloads, LeaveTheLineToTheOthersBetweenSomeBlocks) {
  for (int code = 5; code < 60; ++code) bench_.unit.Record(0x1000 | code);
  int blocks = 0, most = 0, all = 0, turns = 0;
  bench_.drops = [&](int function, int) { return blocks += function == 20, false; };
  for (; Stored(Arvel::kFileStd).first < 96 && turns < 20; ++turns) {
    bench_.Pass(device_);
    most = std::max(most, blocks);
    all += std::exchange(blocks, 0);
  }
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(96, 0));
  EXPECT_EQ(most, 25);
  EXPECT_EQ(turns, 2 + all / most) << "a cycle without a download, then one after the other";
  EXPECT_EQ(device_.Status(), 1);
}

TEST_F(ArvelDownloads, BringTheEventsWhileADayIsStuckInTheMiddle) {
  for (int code = 5; code < 60; ++code) bench_.unit.Record(0x1000 | code);
  bench_.unit.AddEvent(month_ + 5, 200, 0);
  bench_.Pass(device_, 3);
  EXPECT_EQ(device_.Status(), 129);
  bench_.drops = [](int, int address) { return address == 18500; };
  bench_.Pass(device_, 3);
  EXPECT_EQ(Stored(Arvel::kFileEvq), std::pair(0, 1));
  EXPECT_EQ(device_.Status(), 1);
}

TEST_F(ArvelDownloads, BeginAnewWhenTheInstrumentHasDoneSoInTheMiddle) {
  constexpr int kMany = 1000, kFew = 700, kBeginEventsAnew = 18001;
  for (int i = 0; i < kMany; ++i) bench_.unit.AddEvent(month_ - 5, i, 0);
  const auto brings_events = [&] { return device_.Status() == 129; };
  bench_.drops = [](int, int address) { return address == 18500; };
  for (int i = 0; i < 9 && !brings_events(); ++i) bench_.Pass(device_);
  ASSERT_TRUE(brings_events());
  ModbusStation(bench_, 1).WriteCoil(kBeginEventsAnew);
  for (int i = 0; i < kFew; ++i) bench_.unit.AddEvent(month_ + 5, i, 0);
  bench_.Pass(device_, 9);
  EXPECT_EQ(Stored(Arvel::kFileEvq), std::pair(0, kFew));
}

TEST_F(ArvelDownloads, RestartTheInstrumentOnlyWhenItStaysSilent) {
  constexpr int kRestart = 2000, kCount = 18000, kStatus = 18524, kDays = 18500, kEvents = 18521;
  for (const int asked : {kCount, kStatus, kDays, kEvents}) {
    for (const bool lost_twice : {true, false}) {
      bench_.unit.Set(SimulatedModbusUnit::kCoils, kRestart, 0);
      int lost = 0;
      bench_.drops = [&](int, int at) { return at == asked && (++lost <= 2 || !lost_twice); };
      device_.Start();
      bench_.Pass(device_, 4);
      EXPECT_GT(lost, 0) << asked;
      EXPECT_EQ(bench_.Coil(kRestart), !lost_twice) << asked;
    }
  }
}

TEST_F(ArvelDownloads, KeepTheBlocksThatHaveComeThroughSilence) {
  for (int code = 5; code < 60; ++code) bench_.unit.Record(0x1000 | code);
  constexpr int kPasses = 60;
  int requests = 0, silences = 0;
  bench_.drops = [&](int, int) { return ++requests % 100 >= 90; };
  for (int i = 0; i < kPasses && Stored(Arvel::kFileStd).first < 96; ++i) {
    bench_.Pass(device_);
    silences += device_.Status() == 34;
  }
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(96, 0));
  EXPECT_GT(silences, 2);
}

TEST_F(ArvelDownloads, GoOnAfterACutLineAndAStop) {
  int blocks = 0;
  bench_.drops = [&](int function, int) { return function == 20 && ++blocks % 29 >= 27; };
  bench_.Pass(device_, 6);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 0));

  device_.Start();
  std::jthread stopping;
  bench_.drops = [&](int function, int) {
    if (function == 20 && !stopping.joinable()) {
      EXPECT_EQ(device_.Status(), 129);
      EXPECT_FALSE(device_.Stopped());
      stopping = std::jthread([&] { device_.Stop(); });
    }
    return false;
  };
  bench_.Pass(device_, 2);
  stopping.join();
  EXPECT_TRUE(device_.Stopped());

  bench_.drops = [&](int function, int) { return function == 20 && ++blocks % 14 >= 12; };
  device_.Start();
  bench_.Pass(device_, 30);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 5));
}

TEST_F(ArvelDownloads, ReadAFormattedCardFromItsBeginning) {
  bench_.unit.AddEvent(month_ + 5, 200, 0);
  bench_.Pass(device_, 12);
  // Without our copies, what the card holds is as new as if it had been recorded since.
  for (int type : {Arvel::kFileStd, Arvel::kFileEvq}) ASSERT_EQ(_wremove(Path(type, month_)), 0);
  ASSERT_TRUE(Serve([&] { return device_.SendDeviceFormatMemory(); }));
  device_.MakeDownloadsDue();
  bench_.Pass(device_, 3);
  EXPECT_EQ(Stored(Arvel::kFileStd).second, 5);
  EXPECT_EQ(Stored(Arvel::kFileEvq).second, 1);
}

TEST_F(ArvelDownloads, GoOnWithAllDaysWhenTheCardRecordsOtherValues) {
  Arvel::CDeviceSlotCfg cfg;
  cfg.SetSlot(0);
  cfg.Document().Root()->SetValue(L"stdChanged", L"T");
  cfg.Document().Root()->NewChild(L"variables")->NewChild(L"variable")->SetValue(L"Line 1.VI1");
  // After the first day.
  bench_.Pass(device_, 3);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(96, 0));
  ASSERT_TRUE(Serve([&] { return device_.SetDeviceSlotCfg(cfg); }));
  bench_.Pass(device_, 12);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 5));

  // What the card holds from now on is another file, however long it is.
  ASSERT_TRUE(Serve([&] { return device_.SetDeviceSlotCfg(cfg); }));
  bench_.now += kHour;
  device_.MakeDownloadsDue();
  bench_.Pass(device_, 3);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 9));
}

TEST_F(ArvelDownloads, LeaveTheRecordsToTheProgramWhileTheCardIsFaulty) {
  bench_.Pass(device_, 12);
  Store(1);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 5));

  bench_.Set(18524, 3);
  bench_.now += 2 * kHour;
  device_.MakeDownloadsDue();
  bench_.Pass(device_, 6);
  EXPECT_EQ(device_.Status(), 514);
  Store(2);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 6));

  bench_.Set(18524, 0);
  bench_.Pass(device_, 6);
  Store(3);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 13));
}

TEST_F(ArvelDownloads, LeaveTheRecordsToTheProgramWhileTheCardHasNone) {
  bench_.unit.days = SimulatedRecorder::kNone;
  bench_.Pass(device_, 6);
  EXPECT_EQ(device_.Status(), 1);
  Store(1);
  bench_.Pass(device_);
  Store(2);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(0, 1));

  bench_.unit.days = SimulatedRecorder::kByDate;
  device_.MakeDownloadsDue();
  bench_.Pass(device_, 12);
  Store(3);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 6));
}

TEST_F(ArvelDownloads, LeaveTheRecordsToTheProgramWhileTheFilesDoNotCome) {
  constexpr int kReadFile = 20, kIllegalFunction = 1;
  int asked = 0;
  bench_.refuses = [&](int function, int) {
    return function == kReadFile && ++asked ? kIllegalFunction : 0;
  };
  for (int i = 0; i < 100 && device_.Status() != 514; ++i) bench_.Pass(device_);
  EXPECT_EQ(device_.Status(), 514);
  EXPECT_NE(root_.Read(L"C:\\log.txt").find("\"Line 1\""), std::string::npos);
  asked = 0;
  bench_.Pass(device_, 6);
  EXPECT_LE(asked, 4) << "only when an interval ends, a block of the records and one of the events";
  Store(1);
  bench_.Pass(device_);
  Store(2);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(0, 1));
  constexpr int kDay = 24 * kHour;
  for (const int later : {0, kDay}) {
    bench_.now += later;
    device_.MakeDownloadsDue();
    bench_.Pass(device_, 6);
    EXPECT_EQ(device_.Status(), 514) << "also when the card has dropped its first day";
  }

  bench_.refuses = nullptr;
  bench_.now += 2 * kHour - kDay;
  device_.MakeDownloadsDue();
  bench_.Pass(device_, 12);
  EXPECT_EQ(device_.Status(), 1);
  Store(3);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(96, 13));
}

TEST_F(ArvelDownloads, BringTheDaysBeforeWhatWasPolledAlsoAfterANewStart) {
  bench_.refuses = [](int function, int) { return function == 20 ? 1 : 0; };
  for (int i = 0; i < 100 && device_.Status() != 514; ++i) bench_.Pass(device_);
  Store(1);
  bench_.Pass(device_);
  Store(2);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(0, 1));

  device_.Start();
  for (int i = 0; i < 100 && device_.Status() != 514; ++i) bench_.Pass(device_);
  device_.Start();
  bench_.refuses = nullptr;
  bench_.now += 2 * kHour;
  bench_.Pass(device_, 12);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 13));

  ASSERT_EQ(_wremove(Path(Arvel::kFileStd, month_ - 1)), 0);
  device_.Start();
  bench_.Pass(device_, 12);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(0, 13)) << "they are no longer missing";
}

TEST_F(ArvelDownloads, BringTheWholeDayAfterASilenceInWhichTheCardMayHaveBeenExchanged) {
  bench_.Pass(device_, 12);
  ASSERT_EQ(_wremove(Path(Arvel::kFileStd, month_)), 0);  // another card's records are all new
  bench_.drops = [](int, int) { return true; };
  while (device_.Status() != kStatusNoCommunication) bench_.Pass(device_);
  bench_.drops = nullptr;
  device_.MakeDownloadsDue();
  bench_.Pass(device_, 6);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 5));
}

TEST_F(ArvelDownloads, SetTheClockRightAndLookAtTheDaysAnew) {
  constexpr int kYear = 10062;
  bench_.Pass(device_, 12);
  ASSERT_EQ(_wremove(Path(Arvel::kFileStd, month_)), 0);
  bench_.Set(kYear, 2020);
  device_.MakeDownloadsDue();
  bench_.Pass(device_, 6);
  EXPECT_EQ(bench_.Get(kYear), QDDateTime::UTC().Year());
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 5));
}

TEST_F(ArvelDownloads, WaitWhileTheDayHasRecordsOfLaterThanNow) {
  const auto card_is_ahead = [&](int hours) {
    bench_.now = QDDateTime::UTC().Seconds() + QDDateTime::kEpoch + hours * kHour;
    device_.MakeDownloadsDue();
    bench_.Pass(device_, 12);
  };
  card_is_ahead(30);
  EXPECT_LT(NewestStoredDate(device_, Arvel::kFileStd),
            QDDateTime::UTC() + QDDateTimeSpan(0, 0, 7, 0, 0, 0));
  card_is_ahead(0);
  EXPECT_GE(NewestStoredDate(device_, Arvel::kFileStd), today_ - QDDateTimeSpan(0, 0, 15, 0, 0, 0));
}

TEST_F(ArvelDownloads, GoOnFromTheNewestDayWhereTheFirstOneIsOfAClockThatWasAhead) {
  bench_.unit.days = SimulatedRecorder::kFirstIsAhead;
  bench_.Pass(device_, 12);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(0, 5));
  bench_.now += 24 * kHour;
  device_.MakeDownloadsDue();
  bench_.Pass(device_, 12);
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(0, 96 + 5)) << "with the rest of the day before";
}

TEST_F(ArvelDownloads, GoOnWithTheMonthWhenTheCardRecordsMore) {
  bench_.Pass(device_, 12);
  bench_.unit.Record(0x1005);
  bench_.now += kHour;
  device_.Start();
  bench_.Pass(device_, 3);
  QDStdFile file;
  ASSERT_TRUE(file.Open(Path(Arvel::kFileStd, month_), true));
  ASSERT_EQ(file.NRecords(), 9);
  const int added = file.StdCode2VarIndex(5);
  for (int i = 0; i < file.NRecords(); ++i) {
    ASSERT_TRUE(file.GoRecord(i));
    EXPECT_NEAR(file.VarValue(1), 1.5 * i, 1e-9);
    EXPECT_EQ(file.LacksValue(added), i < 5) << i;
  }
}

TEST_F(ArvelDownloads, GainNothingAtACounterThatBeginsAnew) {
  bench_.Fit(0, Arvel::kDigitalCard, 0x0100);
  bench_.Fit(1, Arvel::kMemoryCard);
  bench_.unit.Record(0x1000 | 1750);
  constexpr int kFactor = 20400, kDecimals = 20401;
  bench_.Set(kFactor, 1);
  bench_.Set(kDecimals, 1);
  for (const int hour : {1, 2, 3}) {
    if (hour == 2) bench_.Set(kDecimals, 0);
    Configure(device_, hour == 3 ? 2 : 1);  // at another station, it is another analyser
    bench_.now = month_ + hour * kHour;
    bench_.Pass(device_, 12);
  }
  QDLoggerInfo info;
  info.AddVariable(L"Line 1.AE");
  info.AddVariable(L"Line 1.C1");
  QDLoggerData data;
  data.Setup(info);
  const QDDateTime begin = QDDateTime::FromSeconds(month_ - QDDateTime::kEpoch);
  data.SelectData(begin, begin + QDDateTimeSpan(0, 3, 0, 0, 0, 0));
  std::string gains[2];
  for (const QDLoggerData::CDataRecord& row : data.RecordGroup({})) {
    for (const int i : {0, 1}) gains[i] += row.IsValid(i) ? Format("%.1f ", row.Value(i)) : "- ";
  }
  EXPECT_EQ(gains[0], "15.0 15.0 15.0 15.0 15.0 15.0 15.0 15.0 - 15.0 15.0 15.0 ");
  EXPECT_EQ(gains[1], "1.5 1.5 1.5 1.5 - 15.0 15.0 15.0 - 15.0 15.0 15.0 ");
}

TEST_F(ArvelDownloads, EmptyTheInstrumentsEventsOnlyOnceTheyAreStored) {
  // More than 95000 words, of which the first and the last are events of their own.
  for (int i = 0; i < 19'000; ++i) bench_.unit.AddEvent(month_, 0, 0);
  bench_.unit.AddEvent(month_ + 1, 0, 0);
  root_.Write(L"C:\\data", "no folder");
  constexpr int kWhole = 60;  // such a file takes 39 of them
  bench_.Pass(device_, kWhole);
  EXPECT_FALSE(bench_.Coil(18001));

  ASSERT_EQ(_wremove(L"C:\\data"), 0);
  device_.MakeDownloadsDue();
  bench_.Pass(device_, kWhole);
  EXPECT_TRUE(bench_.Coil(18001));
  EXPECT_EQ(Stored(Arvel::kFileEvq), std::pair(0, 2));
  EXPECT_EQ(Stored(Arvel::kFileStd), std::pair(2 * 96, 5)) << "no day counted as copied";
}

}  // namespace
