#include "driversupport/virtual/calculated_variables.h"

#include <gtest/gtest.h>

#include <cmath>

#include "driversupport/logged/loading_watch.h"
#include "support/meridane_setup.h"
#include "support/value.h"
#include "testing/stored_driver.h"

namespace {

QDDateTimeSpan Seconds(int seconds) { return {0, 0, 0, seconds, 0, 0}; }
const QDDateTime kMidnight(2024, 3, 4, 0, 0, 0, 0, 0);

// "name=formula", or "name:=formula" for a variable that is forced; "MAX name=formula" names the
// sample mode.
std::unique_ptr<QDDriverVirtualCalculatedVariables> Load(
    const wchar_t* name, const std::vector<std::wstring>& variables) {
  XmlDocument group;
  group.Create(L"variablesGroup");
  group.Root()->SetValue(L"name", name);
  XmlNode* list = group.Root()->NewChild(L"variables");
  for (const std::wstring& text : variables) {
    const size_t equals = text.find(L'=');
    const bool forced = text[equals - 1] == ':';
    const std::wstring written = text.substr(0, equals - forced);
    const size_t blank = written.find(L' ');
    XmlNode* variable = list->NewChild(L"variable");
    if (blank != std::wstring::npos) {
      variable->SetValue(L"sampleMode", written.substr(0, blank).c_str());
    }
    variable->SetValue(L"name", written.substr(blank + 1).c_str());
    variable->SetValue(L"value", text.substr(equals + 1).c_str());
    variable->SetValue(L"isForced", forced ? L"T" : L"F");
  }
  auto driver = std::make_unique<QDDriverVirtualCalculatedVariables>();
  EXPECT_TRUE(driver->LoadCfg(*group.Root()));
  return driver;
}

auto Started(const wchar_t* name, const std::vector<std::wstring>& variables) {
  auto driver = Load(name, variables);
  EXPECT_TRUE(driver->Start());
  return driver;
}

// The present values by name: "6", or "-" without one.
std::wstring Values(std::initializer_list<const wchar_t*> names) {
  std::wstring values;
  for (const wchar_t* name : names) {
    QDDriverVariable variable(name);
    EXPECT_TRUE(variable.Lock());
    QDValue value;
    const bool has_value = variable.ReadValue(value);
    EXPECT_EQ(variable.HasValue(), has_value);
    values += has_value ? Format(L"%.2f ", value.Numeric()) : L"- ";
  }
  return values;
}

struct Plant {
  QDMeridaneSetup setup;
  StoredDriver meter{L"M", {{L"P"}, {L"AE"}}, Seconds(900)};
};

TEST(CalculatedVariables, AreReadLikeADevices) {
  const QDMeridaneSetup setup;
  const auto costs = Load(L"Costs", {L"A=2*3", L"B:=5", L"=7"});
  EXPECT_EQ(costs->Status(), kStatusStarting);
  costs->Start();
  EXPECT_STREQ(costs->Name(), L"R$CAL_Costs");
  EXPECT_EQ(costs->NVars(), 3);
  EXPECT_EQ(costs->Flags(), 0x7Eu);
  EXPECT_EQ(Values({L"R$CAL_Costs.STATUS", L"R$CAL_Costs.A", L"R$CAL_Costs.B"}),
            L"1.00 6.00 5.00 ");
  EXPECT_TRUE(costs->CanLockDriver(L"R$CAL_Costs"));
  EXPECT_FALSE(costs->CanLockDriver(L"R$CAL_Costs2"));

  struct {
    uint32_t flags;
    double minimum;
    const wchar_t* formula;
  } expected[] = {{0x76, 0, L"2*3"}, {0x7E, -2147483648.0, L"1"}};
  for (unsigned i = 1; i <= 2; ++i) {
    tagSVariableValueInfo info;
    ASSERT_TRUE(costs->VariableValueInfo(i, info));
    EXPECT_EQ(info.flags, expected[i - 1].flags);
    EXPECT_EQ(info.minimum, expected[i - 1].minimum);
    EXPECT_EQ(info.maximum, 2147483647);
    EXPECT_EQ(info.period, 60);
    EXPECT_STREQ(costs->VariableFormule(i), expected[i - 1].formula);
  }
  EXPECT_EQ(costs->VariableFormule(0), nullptr);
  EXPECT_EQ(costs->VariableFormule(3), nullptr);

  const auto empty = Started(L"Empty", {});
  EXPECT_EQ(empty->Status(), kStatusStarting);
  XmlDocument without_variables;
  without_variables.Create(L"variablesGroup");
  EXPECT_FALSE(QDDriverVirtualCalculatedVariables().LoadCfg(*without_variables.Root()));
}

TEST(CalculatedVariables, AreShownAsTheUserDescribedThem) {
  const QDMeridaneSetup setup;
  XmlDocument group;
  ASSERT_TRUE(
      group.Parse("<variablesGroup><name>G</name><variables>"
                  "<variable><name>A</name><title>Cost &amp; \xE2\x82\xAC</title>"
                  "<units>\xE2\x82\xAC/h</units><sampleMode>MAX</sampleMode>"
                  "<userDecimals>1</userDecimals><value>1</value></variable>"
                  "<variable><name>B</name><sampleMode>AVERAGE</sampleMode></variable>"
                  "</variables></variablesGroup>"));
  QDDriverVirtualCalculatedVariables driver;
  ASSERT_TRUE(driver.LoadCfg(*group.Root()));
  tagSVariableInfo info;
  ASSERT_TRUE(driver.VariableInfo(1, info));
  EXPECT_STREQ(info.title_xml, "<textStr>Cost &amp; \xE2\x82\xAC</textStr>");
  EXPECT_EQ(info.measure_units, QDDriver::RegisterUnitsText(L"\x20AC/h"));
  EXPECT_EQ(info.sample_mode, kSampleMax);
  EXPECT_EQ(info.user_decimals, 1);
  ASSERT_TRUE(driver.VariableInfo(2, info));
  EXPECT_STREQ(info.title_xml, "<textStr>B</textStr>");
  EXPECT_EQ(info.measure_units, kUnitsNone);
  EXPECT_EQ(info.sample_mode, kSampleAverage);
  EXPECT_EQ(info.user_decimals, 3);
}

TEST(CalculatedVariables, TakeForcedValuesAtOnce) {
  const QDMeridaneSetup setup;
  const auto group =
      Started(L"G", {L"A=[R$CAL_G.B]*2", L"MAX B:=5", L"C:=[Nowhere.VI1]", L"D:=2+"});
  EXPECT_EQ(Values({L"R$CAL_G.A", L"R$CAL_G.C", L"R$CAL_G.D"}), L"10.00 - 0.00 ");
  QDValue value;
  value.SetNumeric(-7);
  EXPECT_TRUE(group->SetValue(2, value));
  EXPECT_TRUE(group->SetValue(3, value));
  EXPECT_EQ(Values({L"R$CAL_G.A", L"R$CAL_G.B", L"R$CAL_G.C"}), L"-14.00 -7.00 -7.00 ");
  for (const unsigned refused : {0u, 1u, 5u}) EXPECT_FALSE(group->SetValue(refused, value));
}

TEST(CalculatedVariables, HaveNoValueWithoutWhatTheyNeed) {
  Plant plant;
  plant.meter.Variable(0)->SetValue(2);
  const auto other = Load(L"Other", {L"back=[R$CAL_G.forth]", L"price:=3", L"twice=[M.P]*2"});
  const auto group =
      Load(L"G", {L"forth=[R$CAL_Other.back]+1", L"after=[R$CAL_G.forth]+1", L"self=[R$CAL_G.self]",
                  L"condition=[M.P]>3", L"wrong=2+", L"name=x+1", L"lost=[Nowhere.VI1]",
                  L"unknown=[R$CAL_G.none]", L"filter=[Day.XDCT@Peak:M.P]", L"nothing=[M.AE]+1",
                  L"cost=[R$CAL_Other.twice]*[R$CAL_Other.price]", L"zero=1/0"});
  other->Start();
  group->Start();
  for (int i = 1; i < group->NVars(); ++i) {
    tagSVariableInfo info;
    group->VariableInfo(i, info);
    QDValue value;
    EXPECT_EQ(group->ReadValue(i, value), std::wstring_view(info.name) == L"cost")
        << WideToUtf8(info.name);
  }
  EXPECT_EQ(Values({L"R$CAL_G.cost"}), L"12.00 ");

  // A device that comes later is found.
  StoredDriver late(L"Nowhere", {{L"VI1"}});
  late.Variable(0)->SetValue(9);
  EXPECT_EQ(Values({L"R$CAL_G.lost"}), L"9.00 ");
}

TEST(CalculatedVariables, CanBeUsedForWhatAllTheyNeedCan) {
  Plant plant;
  plant.meter.Variable(0)->SetFlags(kFlagScreen | kFlagReport);
  plant.meter.Variable(1)->SetFlags(kFlagReport | kFlagStandard);
  const auto group = Started(
      L"G", {L"P=[M.P]", L"both=[R$CAL_G.P]+[M.AE]", L"B=[R$CAL_G.both]", L"DIFFERENTIAL D=[M.P]"});
  uint32_t flags[] = {0x30, 0x20, 0x20, 0x32};
  for (int i = 0; i < 4; ++i) {
    tagSVariableInfo info;
    group->VariableInfo(i + 1, info);
    EXPECT_EQ(info.flags, flags[i]);
  }
  EXPECT_EQ(group->Flags(), 0x32u);
}

// Each needs the one before twice, or the two before: one by one this would take years.
TEST(CalculatedVariables, AreReadSoonHoweverManyTheyNeed) {
  const QDMeridaneSetup setup;
  for (const int apart : {0, 1}) {
    std::vector<std::wstring> variables = {L"V0:=1"};
    std::vector<double> expected = {1};
    for (int i = 1; i < 60; ++i) {
      const int first = i - 1, second = std::max(first - apart, 0);
      variables.push_back(Format(L"V%d=[R$CAL_G.V%d]+[R$CAL_G.V%d]", i, first, second));
      expected.push_back(expected[first] + expected[second]);
    }
    const auto group = Started(L"G", variables);
    QDValue value;
    EXPECT_TRUE(group->ReadValue(60, value));
    EXPECT_EQ(value.Numeric(), expected.back());
  }
}

TEST(CalculatedVariables, NeitherWaitForEachOtherNorTakeALostDeviceForZero) {
  Plant plant;
  plant.meter.Variable(0)->SetValue(5);
  const auto first = Started(L"A", {L"own=[M.P]*1", L"far=[R$CAL_B.own]+[R$CAL_B.own]-[M.P]"});
  const auto second = Started(L"B", {L"own=[M.P]*1", L"far=[R$CAL_A.own]+[R$CAL_A.own]-[M.P]"});
  std::atomic<int> reading{4};
  std::atomic<int> zeros{0}, values{0};
  const auto read = [&](const wchar_t* name) {
    // On a busy machine the meter may have lost its value during all of the first reads.
    for (int i = 0; i < 3000 || (values == 0 && i < 1'000'000); ++i) {
      QDDriverVariable variable(name);
      QDValue value;
      if (!variable.Lock() || !variable.ReadValue(value)) continue;
      ++values;
      if (value.Numeric() != 5) ++zeros;
    }
    --reading;
  };
  std::vector<std::thread> threads;
  for (const wchar_t* name : {L"R$CAL_A.far", L"R$CAL_B.far", L"R$CAL_A.own", L"R$CAL_B.far"}) {
    threads.emplace_back(read, name);
  }
  QDValue value;
  value.SetNumeric(5);
  while (reading > 0) {
    plant.meter.ResetVariableValue(0);
    std::this_thread::yield();
    plant.meter.Take(0, 5);
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(zeros, 0);
  EXPECT_GT(values, 0);
}

struct History {
  History(std::initializer_list<const wchar_t*> names, const QDDateTime& from,
          const QDDateTime& to) {
    QDLoggerInfo info;
    for (const wchar_t* name : names) info.AddVariable(name);
    data.Setup(info);
    EXPECT_TRUE(data.SelectData(from, to));
  }
  // "15:6,-" for each record: minutes since midnight, and the values.
  std::string Shown() {
    std::string shown;
    for (const QDLoggerData::CDataRecord& record : data.RecordGroup({})) {
      AppendFormat(shown, "%d:", (record.Time() - kMidnight).TotalMinutes());
      for (unsigned i = 0; i < data.Info().NVars(); ++i) {
        if (i > 0) shown += ",";
        record.IsValid(i) ? AppendFormat(shown, "%.1f", record.Value(i)) : void(shown += "-");
      }
      shown += " ";
    }
    return shown;
  }
  QDLoggerData data;
};

TEST(CalculatedVariables, HaveTheHistoryOfWhatTheyNeed) {
  Plant plant;
  for (int i = 0; i < 4; ++i) {
    plant.meter.records.push_back({kMidnight + Seconds(i * 900), {1.0 * i, 10.0 * i}});
  }
  const auto group = Started(L"G", {L"cost=[M.AE]*[R$CAL_G.price]+[R$CAL_G.part]", L"price:=2",
                                    L"part=[M.P]/[M.P]", L"hours=hoursinperiod*[M.P]",
                                    L"length=hoursinperiod", L"same=[R$CAL_G.length]*[M.P]"});
  const QDDateTime end = kMidnight + Seconds(3600);
  History costs({L"R$CAL_G.cost", L"M.P"}, kMidnight + Seconds(7), end);
  EXPECT_EQ(costs.Shown(), "15:21.0,1.0 30:41.0,2.0 45:61.0,3.0 ");
  EXPECT_EQ(costs.data.Period(), Seconds(900));
  tagSVariableInfo info;
  group->VariableInfo(1, info);
  EXPECT_EQ(info.period, 900);

  EXPECT_EQ(History({L"R$CAL_G.part"}, kMidnight, end).Shown(), "0:- 15:1.0 30:1.0 45:1.0 ");
  for (const wchar_t* hours : {L"R$CAL_G.hours", L"R$CAL_G.same"}) {
    EXPECT_EQ(History({hours}, kMidnight, end + Seconds(3600)).Shown(),
              "0:0.0 15:2.0 30:4.0 45:6.0 ");
  }
  EXPECT_EQ(Values({L"R$CAL_G.hours", L"R$CAL_G.same"}), L"- - ")
      << "the period was that of the history";
}

// Whenever somebody asks, also by way of a price that is a variable of its own.
TEST(CalculatedVariables, TakeTheTimeOfTheRecordForThePresentOne) {
  Plant plant;
  for (const int hour : {7, 8, 31}) {
    plant.meter.records.push_back({kMidnight + Seconds(hour * 3600), {0, 10}});
  }
  ASSERT_TRUE(SetLocalTimeZone("Europe/Madrid"));
  const auto group =
      Started(L"G", {L"cost=[M.AE]*if(hour>=9 && dayofweek==1, 3, 2)", L"price=if(hour>=9, 3, 2)",
                     L"taxed=[R$CAL_G.price]*2", L"sum=[M.AE]*[R$CAL_G.taxed]", L"present=year"});
  const QDDateTime end = kMidnight + Seconds(2 * 86400);
  EXPECT_EQ(History({L"R$CAL_G.cost", L"R$CAL_G.sum"}, kMidnight, end).Shown(),
            "420:20.0,40.0 480:30.0,60.0 1860:20.0,40.0 ");
  EXPECT_EQ(History({L"R$CAL_G.taxed"}, kMidnight + Seconds(7 * 3600 + 3540),
                    kMidnight + Seconds(8 * 3600 + 60))
                .Shown(),
            "479:4.0 480:6.0 ");
  EXPECT_EQ(Values({L"R$CAL_G.present"}), Format(L"%d.00 ", QDDateTime::LTC().Year()));

  // Its mean is that of all hours, in however long steps it is read.
  QDLoggerInfo info;
  info.AddVariable(L"R$CAL_G.price");
  QDLoggerData day;
  day.Setup(info);
  day.ExpectSteps({1, 0, 0, 0, 0, 0});
  day.SelectData(kMidnight, kMidnight + Seconds(86400));
  EXPECT_EQ(day.DataRecord(kMidnight, end)->Value(0), (9 * 2 + 15 * 3) / 24.0);
  ASSERT_TRUE(SetLocalTimeZone("UTC"));
}

// It says how often it stores, as devices do.
struct Meter : StoredDriver {
  Meter(const wchar_t* name, int seconds)
      : StoredDriver(name, {{L"P", kSampleAverage}, {L"AE", kSampleDifferential}},
                     Seconds(seconds)),
        seconds(seconds) {}
  bool VariableInfo(unsigned index, tagSVariableInfo& info) override {
    const bool is_there = StoredDriver::VariableInfo(index, info);
    info.period = seconds;
    return is_there;
  }
  const int seconds;
};

TEST(CalculatedVariables, AddWhatIsStoredAtDifferentPeriods) {
  const QDMeridaneSetup setup;
  Meter slow(L"S", 900), quick(L"Q", 60);
  for (int i = 0; i < 60; ++i) {
    quick.records.push_back({kMidnight + Seconds(i * 60), {2.0 * (i % 15), 1.0}});
  }
  for (int i = 0; i < 4; ++i) {
    slow.records.push_back({kMidnight + Seconds(i * 900), {100, 10.0}});
  }
  const auto group = Started(L"G", {L"DIFFERENTIAL both=[S.AE]+[Q.AE]", L"P=[Q.P]+[S.P]",
                                    L"alone=[Q.AE]", L"DIFFERENTIAL cost=([S.AE]+[Q.AE])*[Q.P]"});
  const QDDateTime end = kMidnight + Seconds(3600);
  // All minutes of a quarter count, also those behind the time that is asked for.
  EXPECT_EQ(History({L"R$CAL_G.both", L"R$CAL_G.P"}, kMidnight + Seconds(420), end - Seconds(840))
                .Shown(),
            "15:25.0,114.0 30:25.0,114.0 45:25.0,114.0 ");
  // One that says nothing for a while does not keep the others from counting.
  slow.records.erase(slow.records.begin() + 1);
  EXPECT_EQ(History({L"R$CAL_G.both", L"R$CAL_G.P", L"R$CAL_G.cost"}, kMidnight, end).Shown(),
            "0:25.0,114.0,350.0 15:15.0,-,210.0 30:25.0,114.0,350.0 45:25.0,114.0,350.0 ");
  History alone({L"R$CAL_G.alone"}, kMidnight, end);
  EXPECT_EQ(alone.data.RecordGroup({}).NRecords(), 60);
}

TEST(CalculatedVariables, AddUpOverBreaksToo) {
  const QDMeridaneSetup setup;
  const auto total = [](std::initializer_list<const wchar_t*> names, int from, int to) {
    History history(names, kMidnight + Seconds(900 * from), kMidnight + Seconds(900 * to));
    double sum = 0;
    for (const QDLoggerData::CDataRecord& record : history.data.RecordGroup({})) {
      for (unsigned i = 0; i < history.data.Info().NVars(); ++i) sum += record.Value(i);
    }
    return sum;
  };
  Meter main(L"M", 900), shop(L"S", 900);
  constexpr int kQuarters = 2 * 96;
  for (int i = 0; i < kQuarters; ++i) {
    const QDDateTime time = kMidnight + Seconds(900 * i);
    main.records.push_back({time, {0, 1.0 + i}});
    // By day it is away, and now and then for three quarters.
    if (i % 96 < 12 || (i % 96 > 80 && i % 3 == 0)) shop.records.push_back({time, {0, 0.5 * i}});
  }
  const auto group = Started(L"G", {L"DIFFERENTIAL both=[M.AE]+[S.AE]"});
  for (int from = 0; from < kQuarters; from += 5) {
    for (int to = from + 1; to <= kQuarters; to += 7) {
      EXPECT_EQ(total({L"R$CAL_G.both"}, from, to), total({L"M.AE", L"S.AE"}, from, to))
          << from << " to " << to;
    }
  }
}

TEST(CalculatedVariables, HaveAValueEachMinuteWhenTheyNeedNoDevice) {
  const QDMeridaneSetup setup;
  const auto group =
      Started(L"G", {L"A=2*3", L"B:=5", L"C=[R$CAL_G.B]+[R$CAL_G.D]", L"D=minutesinperiod"});
  History history({L"R$CAL_G.A", L"R$CAL_G.B", L"R$CAL_G.C", L"R$CAL_G.D", L"R$CAL_G.STATUS"},
                  kMidnight, kMidnight + Seconds(121));
  EXPECT_EQ(history.Shown(), "0:6.0,5.0,7.0,2.0,- 1:6.0,5.0,7.0,2.0,- 2:6.0,5.0,7.0,2.0,- ");
  EXPECT_EQ(history.data.Period(), Seconds(60));
  // The future has none.
  const QDDateTime now = QDDateTime::UTC();
  History today({L"R$CAL_G.A"}, now - Seconds(90), now + Seconds(3600));
  EXPECT_EQ(today.data.RecordGroup({}).NRecords(), 2);
}

TEST(CalculatedVariables, TakeLittleRoomWhenTheyNeverChange) {
  const QDMeridaneSetup setup;
  const auto group = Started(L"G", {L"price:=5"});
  const QDDateTime since(2000, 1, 1, 0, 0, 0, 0, 0), until(2024, 1, 1, 0, 0, 0, 0, 0);
  QDLoggerInfo info;
  info.AddVariable(L"R$CAL_G.price");
  QDLoggerData by_day;
  by_day.Setup(info);
  by_day.ExpectSteps({1, 0, 0, 0, 0, 0});
  EXPECT_TRUE(by_day.SelectData(since, until));
  EXPECT_LE(by_day.RecordGroup({}).NRecords(), 8768);
  const auto& days = by_day.RecordGroup({1, 0, 0, 0, 0, 0});
  EXPECT_GE(days.NRecords(), 8766);
  EXPECT_EQ(days.Begin()->Value(0), 5);

  // Beside a meter, too.
  Meter meter(L"M", 900);
  meter.records.push_back({until - Seconds(900), {0, 7}});
  info.AddVariable(L"M.AE");
  QDLoggerData bill;
  bill.Setup(info);
  bill.ExpectSteps(until - since);
  EXPECT_TRUE(bill.SelectData(since, until));
  EXPECT_LE(bill.RecordGroup({}).NRecords(), 26);
  const QDLoggerData::CDataRecord* all_years = bill.DataRecord(since, until);
  ASSERT_TRUE(all_years);
  EXPECT_EQ(all_years->Value(0) * all_years->Value(1), 35);

  // Each minute of them all is more than anybody can use.
  QDLoggerInfo all;
  std::vector<std::wstring> prices;
  for (int i = 0; i < 10; ++i) {
    prices.push_back(Format(L"p%d:=5", i));
    all.AddVariable(Format(L"R$CAL_Many.p%d", i).c_str());
  }
  const auto many = Started(L"Many", prices);
  QDLoggerData minutes;
  minutes.Setup(all);
  EXPECT_FALSE(minutes.SelectData(since, until));
  EXPECT_TRUE(minutes.WasTooMuch());
  EXPECT_EQ(minutes.RecordGroup({}).NRecords(), 0);

  // And nobody waits for these.
  const LoadingWatch watch([] { return false; });
  QDLoggerData year;
  year.Setup(all);
  EXPECT_FALSE(year.SelectData(QDDateTime(2023, 1, 1, 0, 0, 0, 0, 0), until));
  EXPECT_LT(year.RecordGroup({}).NRecords(), 1025);
}

}  // namespace
