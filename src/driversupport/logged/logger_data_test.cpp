#include "driversupport/logged/logger_data.h"

#include <map>
#include <random>

#include "support/meridane_setup.h"
#include "testing/stored_driver.h"
#include "testing/temporary_root.h"

namespace {

constexpr QDDateTimeSpan Seconds(int seconds) { return {0, 0, 0, seconds, 0, 0}; }
QDDateTimeSpan Days(int days) { return {days, 0, 0, 0, 0, 0}; }
QDDateTime At(int month, int day, int hour = 0, int minute = 0, int second = 0) {
  return {2024, month, day, hour, minute, second, 0, 0};
}

QDLoggerInfo Wanted(std::initializer_list<const wchar_t*> names) {
  QDLoggerInfo info;
  for (const wchar_t* name : names) info.AddVariable(name);
  return info;
}

// "3.05 10:00=1,-" for each record: month.day, time, values.
std::string Shown(const QDLoggerData::CRecordGroup& group) {
  std::string shown;
  for (const QDLoggerData::CDataRecord& record : group) {
    const QDDateTime& time = record.Time();
    char text[64];
    snprintf(text, sizeof text, "%s%d.%02d %02d:%02d=", shown.empty() ? "" : " ", time.Month(),
             time.Day(), time.Hour(), time.Minute());
    shown += text;
    for (int i = 0; i < static_cast<int>(group.Info().NVars()); ++i) {
      snprintf(text, sizeof text, "%s%g", i > 0 ? "," : "", record.Value(i));
      shown += record.IsValid(i) ? text : i > 0 ? ",-" : "-";
    }
  }
  return shown;
}

TEST(QDLoggerData, MergesTheRecordsOfItsDriversByDate) {
  StoredDriver meter(L"Meter", {{L"A", kSampleLast}, {L"B", kSampleLast}}, Seconds(900));
  StoredDriver other(L"Other", {{L"A", kSampleLast}}, Seconds(600));
  for (const int minute : {0, 15, 30}) meter.records.push_back({At(3, 5, 10, minute), {1, 2}});
  for (const int minute : {0, 10, 20, 30}) other.records.push_back({At(3, 5, 10, minute), {7}});

  QDLoggerData data;
  data.Setup(Wanted({L"Meter.B", L"Nowhere.A", L"[Other.A]", L"", L"Meter.A"}));
  ASSERT_EQ(data.Info().NVars(), 3u);
  EXPECT_EQ(data.Info().VariableIndex(L"Other.A"), 1);
  EXPECT_EQ(data.Info().VariableIndex(L"other.A"), -1);

  EXPECT_TRUE(data.SelectData(At(3, 5, 10), At(3, 5, 11)));
  EXPECT_EQ(data.Period(), Seconds(600));
  QDLoggerData::CRecordGroup& group = data.RecordGroup({});
  EXPECT_EQ(Shown(group),
            "3.05 10:00=2,7,1 3.05 10:10=-,7,- 3.05 10:15=2,-,1 3.05 10:20=-,7,- 3.05 10:30=2,7,1");
  EXPECT_EQ(group.MinIntersampleTime(), Seconds(300));
  EXPECT_EQ(meter.loads.size(), 1u);

  struct {
    QDDateTime time;
    int nearest;
  } cases[] = {{At(3, 4), 0},         {At(3, 5, 10, 10), 1}, {At(3, 5, 10, 12), 1},
               {At(3, 5, 10, 14), 2}, {At(3, 5, 10, 25), 3}, {At(3, 6), 4}};
  for (const auto& c : cases) EXPECT_EQ(group.NearestRecord(c.time) - group.Begin(), c.nearest);
  group.SelectData(At(3, 5, 12), At(3, 5, 13));
  EXPECT_EQ(group.NearestRecord(At(3, 5)), group.End());
}

TEST(QDLoggerData, LoadsOnlyWhatIsMissing) {
  StoredDriver meter(L"Meter", {{L"A", kSampleLast}});
  for (int day = 1; day <= 9; ++day) meter.records.push_back({At(3, day), {double(day)}});
  QDLoggerData data;
  data.Setup(Wanted({L"Meter.A"}));
  EXPECT_TRUE(data.SelectData(At(3, 4), At(3, 6)));
  QDLoggerData::CRecordGroup* by_day = &data.RecordGroup(Days(1));
  EXPECT_TRUE(data.SelectData(At(3, 5), At(3, 6)));
  EXPECT_EQ(&data.RecordGroup(Days(1)), by_day);
  EXPECT_EQ(meter.loads.size(), 1u);

  meter.loads_well = false;
  EXPECT_FALSE(data.SelectData(At(3, 2), At(3, 8)));
  const decltype(meter.loads) loads = {
      {At(3, 4), At(3, 6)}, {At(3, 2), At(3, 4)}, {At(3, 6), At(3, 8)}};
  EXPECT_EQ(meter.loads, loads);
  EXPECT_EQ(Shown(data.RecordGroup({})),
            "3.02 00:00=2 3.03 00:00=3 3.04 00:00=4 3.05 00:00=5 3.06 00:00=6 3.07 00:00=7");

  data.ResetRecords();
  EXPECT_EQ(data.RecordGroup({}).NRecords(), 0);
  data.SelectData(At(3, 9), At(3, 10));
  EXPECT_EQ(Shown(data.RecordGroup({})), "3.09 00:00=9");
}

// Whatever order records and values come in, the group holds what a map of them holds.
TEST(QDLoggerData, KeepsRecordsInOrderOfTime) {
  std::mt19937 random(1);
  StoredDriver meter(L"Meter", {{L"A", kSampleLast}, {L"B", kSampleLast}});
  QDLoggerData data;
  data.Setup(Wanted({L"Meter.A", L"Meter.B"}));
  std::map<QDDateTime, std::pair<std::optional<double>, std::optional<QDString>>> expected;
  const QDDateTime start = At(1, 1);
  const auto add = [&](int seconds) {
    const QDDateTime time = start + Seconds(seconds);
    QDLoggerData::CDataRecord record = data.NewRecord(time);
    auto& known = expected[time];
    if (random() % 4 != 0) record.SetValue(0, *(known.first = seconds * 0.5));
    if (random() % 8 == 0) {
      QDValue text;
      known.second = std::to_string(random()).c_str();
      text.SetXmlString(*known.second);
      record.SetValue(1, text);
    }
  };
  for (int i = 0; i < 20000; i += 2) add(i);
  for (int i = 1; i < 20000; i += 3) add(i);
  for (int i = 20000; i > 0; i -= 5) add(i);
  for (int i = 0; i < 20000; ++i) add(static_cast<int>(random() % 40000));

  const QDLoggerData::CRecordGroup& group = data.RecordGroup({});
  ASSERT_EQ(group.NRecords(), static_cast<int>(expected.size()));
  auto known = expected.begin();
  for (const QDLoggerData::CDataRecord& record : group) {
    ASSERT_EQ(record.Time(), known->first);
    ASSERT_EQ(record.IsValid(0), known->second.first.has_value());
    ASSERT_EQ(record.Value(0), known->second.first.value_or(0));
    ASSERT_EQ(record.IsValid(1), known->second.second.has_value());
    QDValue text;
    record.Value(1, text);
    ASSERT_STREQ(text.XmlString(), known->second.second.value_or(""));
    ++known;
  }
}

TEST(QDLoggerData, SumsUpByTheSampleModes) {
  struct {
    int mode;
    std::vector<double> values;
    const char* by_hour;
    double all;
  } cases[] = {
      {kSampleMax, {-3, -1, -2}, "3.05 10:00=-1", -1},
      {kSampleMin, {3, 1, 2}, "3.05 10:00=1", 1},
      {kSampleAverage, {1, 2, 6}, "3.05 10:00=3", 3},
      {kSampleLast, {1, 2, 6}, "3.05 10:00=6", 6},
      {kSampleFirst, {1, 2, 6}, "3.05 10:00=1", 1},
      {kSampleDifferential, {1, 2, 6}, "3.05 10:00=9", 9},
      {kSampleSamples, {1, 2, 6}, "3.05 10:00=6", 6},
      {kSampleDiscrete, {1, 2, 6}, "3.05 10:10=1 3.05 10:20=2 3.05 10:30=6", 9},
      {kSamplePfAverage, {0.9, -0.9}, "3.05 10:00=1", 1},
      {kSamplePfMax, {0.9, -0.9}, "3.05 10:00=-0.9", -0.9},
      {kSamplePfMin, {0.9, -0.9}, "3.05 10:00=0.9", 0.9},
  };
  for (const auto& c : cases) {
    StoredDriver meter(L"Meter", {{L"A", c.mode}});
    for (size_t i = 0; i < c.values.size(); ++i) {
      meter.records.push_back({At(3, 5, 10, 10 + 10 * static_cast<int>(i)), {c.values[i]}});
    }
    QDLoggerData data;
    data.Setup(Wanted({L"Meter.A"}));
    data.SelectData(At(3, 5), At(3, 6));
    EXPECT_EQ(Shown(data.RecordGroup(Seconds(3600))), c.by_hour) << c.mode;
    QDLoggerData::CDataRecord* all = data.DataRecord(At(3, 5), At(3, 6));
    ASSERT_TRUE(all);
    EXPECT_NEAR(all->Value(0), c.all, 1e-12) << c.mode;
    EXPECT_EQ(all->Time(), At(3, 5, 10, 10));
    EXPECT_EQ(data.DataRecord(At(3, 5), At(3, 6)), all);
    EXPECT_FALSE(data.DataRecord(At(3, 6), At(3, 7)));
    EXPECT_EQ(data.RecordGroup({}).NRecords(), static_cast<int>(c.values.size()));
  }
}

// Long periods, with gaps of every length, some values with flags and records that came late.
TEST(QDLoggerData, SumsUpManyRecordsWhereverTheyLie) {
  constexpr int kMinutesADay = 1440, kDays = 4;
  StoredDriver meter(L"Meter", {{L"A", kSampleDifferential}, {L"B", kSampleMax}});
  QDLoggerData data;
  data.Setup(Wanted({L"Meter.A", L"Meter.B"}));
  data.SetPeriod(Seconds(60));
  const QDDateTime start = At(1, 10);
  std::vector<double> sums(kDays), maxima(kDays);
  for (const bool late : {false, true}) {
    for (int minute = 0; minute < kDays * kMinutesADay; ++minute) {
      if ((minute % 701 == 700) != late) continue;
      QDLoggerData::CDataRecord record = data.NewRecord(start + Seconds(60 * minute));
      if (minute % 7 == 0 || (minute > 1900 && minute < 3200)) continue;
      record.SetValue(0, minute);
      sums[minute / kMinutesADay] += minute;
      if (minute > 4500) continue;
      maxima[minute / kMinutesADay] = std::max<double>(maxima[minute / kMinutesADay], minute);
      QDValue value;
      value.SetNumeric(minute);
      if (minute % 1000 == 5) value.SetComplex(QDValueComplex());
      record.SetValue(1, value);
    }
  }
  const auto by_day = data.RecordGroup(Days(1)).Begin();
  for (int day = 0; day < kDays; ++day) {
    EXPECT_EQ((by_day + day)->Time(), start + Days(day));
    EXPECT_EQ((by_day + day)->Value(0), sums[day]) << day;
    EXPECT_EQ((by_day + day)->Value(1), maxima[day]) << day;
    const auto* summary = data.DataRecord(start + Days(day), start + Days(day + 1));
    ASSERT_TRUE(summary);
    EXPECT_EQ(summary->Value(0), sums[day]) << day;
    EXPECT_EQ(summary->Value(1), maxima[day]) << day;
  }
}

TEST(QDLoggerData, AveragesValuesWithFlags) {
  StoredDriver meter(L"Meter", {{L"A", kSampleAverage}});
  QDLoggerData data;
  data.Setup(Wanted({L"Meter.A"}));
  data.SetPeriod(Seconds(60));
  for (int i = 1; i <= 3; ++i) {
    QDValueComplex flagged;
    flagged.SetValue(i * i);
    flagged.SetFlags(1u << i);
    QDValue value;
    value.SetComplex(flagged);
    data.NewRecord(At(3, 5, 10, i)).SetValue(0, value);
  }
  QDValue average;
  data.RecordGroup(Seconds(3600)).Begin()->Value(0, average);
  ASSERT_TRUE(average.Complex());
  EXPECT_NEAR(average.Complex()->Value(), 14.0 / 3, 1e-12);
  EXPECT_EQ(average.Complex()->Flags(), 14u);
}

// A year of records, each worth 1: whatever the periods and the clock do, their sum is the number
// of records.
TEST(QDLoggerData, CountsEachRecordOnceOverBothChangesOfClock) {
  StoredDriver meter(L"Meter", {{L"A", kSampleDifferential}}, Seconds(300));
  const QDDateTime begin = QDDateTime(2012, 12, 20, 7, 5, 0, 0, 0);
  constexpr int kRecords = 390 * 288;
  for (int i = 0; i < kRecords; ++i) meter.records.push_back({begin + Seconds(300 * i), {1}});
  const int periods[] = {600,        3600,       7 * 3600,        86400,      2 * 86400,  7 * 86400,
                         30 * 86400, 31 * 86400, 31 * 86400 + 60, 92 * 86400, 365 * 86400};
  // In Havana both changes are at midnight.
  for (const char* zone : {"Europe/Madrid", "America/Havana", "Australia/Lord_Howe", "UTC"}) {
    ASSERT_TRUE(SetLocalTimeZone(zone));
    for (const int period : periods) {
      QDLoggerData data;
      data.Setup(Wanted({L"Meter.A"}));
      data.SelectData(begin, begin + Days(400));
      data.SelectData(begin + Days(3) + Seconds(1000), begin + Days(200));
      double sum = 0;
      for (const QDLoggerData::CDataRecord& record : data.RecordGroup(Seconds(period))) {
        sum += record.Value(0);
      }
      EXPECT_EQ(sum, kRecords) << zone << ' ' << period;
    }
  }
  ASSERT_TRUE(SetLocalTimeZone("Europe/Madrid"));
  QDLoggerData data;
  data.Setup(Wanted({L"Meter.A"}));
  data.SelectData(begin, begin + Days(400));
  const auto records_of = [&](const QDDateTime& local_start, int period_days) {
    return data.RecordGroup(Days(period_days)).NearestRecord(local_start.LTC2UTC())->Value(0);
  };
  EXPECT_EQ(records_of({2013, 3, 31, 0, 0, 0, 0, 0}, 1), 23 * 12);
  EXPECT_EQ(records_of({2013, 10, 27, 0, 0, 0, 0, 0}, 1), 25 * 12);
  EXPECT_EQ(records_of({2013, 3, 1, 0, 0, 0, 0, 0}, 31), (31 * 24 - 1) * 12);
  EXPECT_EQ(records_of({2013, 10, 1, 0, 0, 0, 0, 0}, 91), (92 * 24 + 1) * 12);
  EXPECT_EQ(records_of({2013, 1, 1, 0, 0, 0, 0, 0}, 365), 365 * 24 * 12);
  ASSERT_TRUE(SetLocalTimeZone("UTC"));
}

// Peak from 8 to 22 on most days of a week in March, in Madrid.
struct TariffPlant {
  TariffPlant() {
    setup.SetCfgPath(L"C:\\plant\\cfg\\");
    root.Write(L"C:\\plant\\cfg\\Day.XDCT", R"(<d>
      <hourTypes><hour><id>p</id><name>Peak</name></hour><hour><id>o</id><name>Off</name></hour>
      </hourTypes>
      <dayTypes>
        <day><id>w</id><name>Work</name>
          <slot><id>o</id><from>00:00</from><to>08:00</to></slot>
          <slot><id>p</id><from>08:00</from><to>22:00</to></slot>
          <slot><id>o</id><from>22:00</from><to>24:00</to></slot></day>
        <day><id>n</id><name></name><slot><id>p</id><from>00:00</from><to>24:00</to></slot></day>
      </dayTypes>
      <calendar>
        <y><year>2024</year><month3><day5>w</day5><day6>n</day6><day8>w</day8><day9>w</day9>
          <day11>w</day11><day30>w</day30><day31>w</day31></month3></y>
        <y><year>1998</year><month3><day5>w</day5></month3></y>
      </calendar></d>)");
    EXPECT_TRUE(SetLocalTimeZone("Europe/Madrid"));
  }
  ~TariffPlant() { EXPECT_TRUE(SetLocalTimeZone("UTC")); }

  const TemporaryRoot root;
  QDMeridaneSetup setup;
};

TEST(QDLoggerData, SplitsVariablesByTariff) {
  const TariffPlant plant;
  plant.root.Write(L"C:\\plant\\cfg\\Day.XDCTI",
                   "<h><hour><name>Peak</name></hour><hour><name>Off</name></hour></h>");
  StoredDriver meter(L"Meter", {{L"AE", kSampleDifferential}}, Seconds(60));
  struct {
    int day, hour, minute;  // local
    double value;
  } records[] = {{5, 7, 59, 1}, {5, 8, 0, 2},    {5, 21, 59, 4},
                 {5, 22, 0, 8}, {5, 23, 59, 16}, {6, 0, 30, 32}};
  for (const auto& r : records) {
    meter.records.push_back({At(3, r.day, r.hour, r.minute).LTC2UTC(), {r.value}});
  }
  // It was silent most of the time.
  StoredDriver other(L"Other", {{L"AE", kSampleDifferential}}, Seconds(60));
  other.records = {meter.records[3]};
  QDLoggerData data;
  data.Setup(Wanted({L"Gone.AE", L"Day.XDCT@Peak:Meter.AE", L"Day.XDCT@Off:Meter.AE", L"Meter.AE",
                     L"..\\cfg\\Day.XDCT@Off:Meter.AE", L"Day.XDCT@Peak:Other.AE"}));
  EXPECT_TRUE(data.SelectData(At(3, 1), At(3, 30)));
  EXPECT_EQ(Shown(data.RecordGroup({})),
            "3.05 06:59=0,1,1,- 3.05 07:00=2,0,2,- 3.05 20:59=4,0,4,- 3.05 21:00=0,8,8,0 "
            "3.05 22:59=0,16,16,- 3.05 23:30=0,0,32,-");
  EXPECT_TRUE(FindFiles(L"C:\\log.txt").empty());

  // Behind the calendar's last year, which nobody may have noticed.
  for (const int year : {2025, 2025, 2026}) {
    meter.records = {{QDDateTime(year, 1, 1, 12, 0, 0, 0, 0), {1}}};
    data.SelectData(QDDateTime(year, 1, 1, 0, 0, 0, 0, 0), QDDateTime(year, 1, 2, 0, 0, 0, 0, 0));
  }
  const std::string log = plant.root.Read(L"C:\\log.txt");
  EXPECT_EQ(std::ranges::count(log, '\n'), 2) << log;
  EXPECT_NE(log.find("\"Day.XDCT\" ends before 2026"), log.npos) << log;
}

TEST(QDLoggerData, SharesWhatACounterGainedInABreakAmongTheHoursOfIt) {
  const TariffPlant plant;
  StoredDriver meter(L"Meter", {{L"AE", kSampleDifferential}, {L"P", kSampleLast}}, Seconds(900));
  const struct {
    int day, hour;  // local
    double gained;
  } records[] = {{8, 20, 1}, {11, 10, 62}, {11, 12, 4}};
  for (const auto& r : records) {
    meter.records.push_back({At(3, r.day, r.hour).LTC2UTC(), {r.gained, r.gained}});
  }
  const auto shown = [](const QDDateTime& from) {
    QDLoggerData data;
    data.Setup(
        Wanted({L"Day.XDCT@Peak:Meter.AE", L"Day.XDCT@Off:Meter.AE", L"Day.XDCT@Peak:Meter.P"}));
    data.SelectData(from, At(4, 1));
    return Shown(data.RecordGroup({}));
  };
  // From 20 to 22, on a whole day, and from 8 to 10; the tenth has no hours.
  const std::string after = "3.11 09:00=18,20,62 3.11 11:00=4,0,4";
  EXPECT_EQ(shown(At(3, 1)), "3.08 19:00=1,0,1 " + after);
  // Whether a month or a page begins within the break or behind it.
  EXPECT_EQ(shown(At(3, 10)), after);
  EXPECT_EQ(shown(At(3, 11, 9)), after);
  EXPECT_EQ(shown(At(3, 11, 10)), "3.11 11:00=4,0,4");
  // It was there for the first time.
  meter.records.erase(meter.records.begin());
  EXPECT_EQ(shown(At(3, 1)), "3.11 09:00=62,0,62 3.11 11:00=4,0,4");
  // Between two breaks, it was back for one record. In the last one, summer time begins.
  const struct {
    int day, hour, minute;
    double gained;
  } twice[] = {{8, 7, 45, 1},   {8, 8, 0, 1},   {9, 4, 0, 20},  {9, 12, 0, 8},
               {30, 21, 45, 0}, {30, 22, 0, 1}, {31, 12, 0, 13}};
  meter.records.clear();
  for (const auto& r : twice) {
    meter.records.push_back({At(3, r.day, r.hour, r.minute).LTC2UTC(), {r.gained, 0}});
  }
  const std::string last =
      "3.09 11:00=4.25,3.75,0 3.30 20:45=0,0,0 3.30 21:00=0,1,0 3.31 10:00=4.25,8.75,0";
  EXPECT_EQ(shown(At(3, 1)), "3.08 06:45=0,1,0 3.08 07:00=1,0,0 3.09 03:00=13.75,6.25,0 " + last);
  EXPECT_EQ(shown(At(3, 9, 5)), last);
  // One that always records every four hours.
  meter.records.clear();
  for (int hour = 0; hour <= 12; hour += 4) {
    meter.records.push_back({At(3, 11, hour).LTC2UTC(), {4, 0}});
  }
  EXPECT_EQ(shown(At(3, 11, 5)), "3.11 07:00=4,0,0 3.11 11:00=4,0,0");
}

// An hourly meter was back for a single record between three outages, the last the shortest.
TEST(QDLoggerData, SharesABreakByTheMetersOwnPeriodWhateverIsAskedForBesideIt) {
  const TariffPlant plant;
  const std::vector<StoredDriver::Column> counter = {{L"AE", kSampleDifferential}};
  StoredDriver meter(L"Meter", counter, Seconds(3600));
  // The same in a head office, which does not know how often it is stored.
  StoredDriver far(L"Far", counter, Seconds(60));
  const struct {
    int day, hour;  // local
    double gained;
  } records[] = {{8, 0, 1}, {8, 1, 1}, {8, 14, 13}, {9, 4, 14}, {9, 10, 6}};
  for (const auto& r : records) {
    far.records.push_back({At(3, r.day, r.hour).LTC2UTC(), {r.gained}});
  }
  meter.records.assign(far.records.begin() + 1, far.records.end());
  const auto shown = [](const QDDateTime& from) {
    QDLoggerData data;
    data.Setup(
        Wanted({L"Day.XDCT@Peak:Meter.AE", L"Day.XDCT@Off:Meter.AE", L"Day.XDCT@Peak:Far.AE"}));
    data.SelectData(from, At(3, 10));
    return Shown(data.RecordGroup({}));
  };
  const std::string last = "3.09 03:00=7,7,7 3.09 09:00=3,3,3";
  EXPECT_EQ(shown(At(3, 7)), "3.07 23:00=-,-,0 3.08 00:00=0,1,0 3.08 13:00=7,6,7 " + last);
  EXPECT_EQ(shown(At(3, 9)), last);
}

TEST(QDEveLoggerData, KeepsAllEventsOfAMoment) {
  StoredDriver meter(L"Meter", {{L"TEVE", kSampleDiscrete}});
  meter.records = {{At(3, 5), {3, 4}}, {At(3, 6), {5}}};
  QDEveLoggerInfo info;
  info.AddVariable(L"Meter.TEVE");
  info.AddVariable(L"Meter.TEVE");
  QDEveLoggerData data;
  data.Setup(info);
  EXPECT_TRUE(data.SelectData(At(3, 1), At(3, 30)));
  EXPECT_TRUE(data.SelectData(At(3, 2), At(3, 29)));
  ASSERT_EQ(data.RecordGroup().NRecords(), 2);
  const auto first = data.RecordGroup().Begin();
  ASSERT_EQ(first->NValues(0), 2);
  EXPECT_EQ(first->Value(0, 0), 3);
  EXPECT_EQ(first->Value(0, 1), 4);
  EXPECT_FALSE(first->IsValid(1));
}

}  // namespace
