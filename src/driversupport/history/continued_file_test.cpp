#include "driversupport/history/continued_file.h"

#include <gtest/gtest.h>

#include "driversupport/history/monthly_files.h"
#include "platform/system/storage/files.h"
#include "testing/processes.h"
#include "testing/temporary_root.h"

namespace {

constexpr const wchar_t* kPath = L"C:\\Data\\2024\\03\\Board 03-2024.std";
constexpr const wchar_t* kAside = L"C:\\Data\\2024\\03\\Board 03-2024.st1";
constexpr const wchar_t* kSource = L"C:\\Data\\Card.std";
constexpr uint16_t kVolts = 0x1000 | 0, kCount = 0x1000 | 1750, kDemand = 0x0000 | 820;

struct Header {
  uint16_t word;
  double value;
};

class ContinuedFile : public testing::Test {
 protected:
  static StdFileTemplate Template(const std::vector<uint16_t>& columns,
                                  const std::vector<Header>& more = {}, int period = 900) {
    StdFileTemplate header("Drv", "Alpha", 1);
    header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, period);
    for (const Header& variable : more) {
      header.AddHeaderVariable(0, variable.word, variable.value);
    }
    for (uint16_t word : columns) header.AddRecordVariable(0, word);
    return header;
  }
  static QDDateTime Minute(int minute) { return QDDateTime(2024, 3, 1, 1, minute, 0, 0, 0); }

  // A record of that minute, whose values are this and the next numbers.
  static bool Store(const StdFileTemplate& wanted, int minute, double value) {
    StdLayout layout;
    QDStdFile file;
    if (!layout.Take(wanted) || !OpenToContinue(file, kPath, layout, Minute(minute))) return false;
    if (!file.IsOpen() || !file.NewRecord()) return false;
    file.SetValue(0, Minute(minute).OleDateTime());
    for (const StdRecordVariable& column : layout.Record()) {
      const uint16_t code = column.word & kStdCodeMask;
      if (code != kStdDate) file.SetValue(file.StdCode2VarIndex(code), value++);
    }
    return file.Update();
  }
  // An instrument's own records of these minutes, whose value is the minute.
  static void Take(const StdFileTemplate& header, const std::vector<int>& minutes) {
    QDStdFile source;
    ASSERT_TRUE(QDStdFile::Create(kSource, header) && source.Open(kSource, false));
    MonthlyRecords months(source, [](const QDDateTime&) { return QDWString(kPath); });
    for (int minute : minutes) {
      ASSERT_TRUE(source.NewRecord());
      source.SetValue(0, Minute(minute).OleDateTime());
      source.SetValue(1, minute);
      ASSERT_TRUE(months.Store(Minute(minute)));
    }
    EXPECT_TRUE(months.Close());
  }
  // "minute:value,value ..." of these codes; "-" where a record lacks one.
  static std::string Records(const std::vector<uint16_t>& words) {
    QDStdFile file;
    if (!file.Open(kPath, true)) return "closed";
    std::string out;
    for (int i = 0; i < file.NRecords(); ++i) {
      QDDateTime date;
      if (!file.GoRecord(i) || !file.RecordDate(date)) return "damaged";
      out += std::to_string((date - Minute(0)).TotalMinutes()) + ":";
      for (uint16_t word : words) {
        const auto number = file.Number(file.StdCode2VarIndex(word & kStdCodeMask));
        out += number ? Format("%.2f,", *number) : "-,";
      }
      out.back() = ' ';
    }
    return out;
  }
  static bool Exists(const wchar_t* path) { return _waccess(path, 0) == 0; }

  TemporaryRoot root_;
};

}  // namespace

TEST_F(ContinuedFile, HasEachRecordWithTheValuesOfItsTime) {
  const Header tenths = {0x2000 | 394, -1}, hundredths = {0x2000 | 394, -2};
  ASSERT_TRUE(Store(Template({kVolts}), 15, 230));
  ASSERT_TRUE(Store(Template({kVolts}), 5, 229));
  ASSERT_TRUE(Store(Template({kVolts, kCount}, {tenths}), 30, 231));
  ASSERT_TRUE(Store(Template({kCount}, {hundredths}), 45, 233.25));
  ASSERT_TRUE(Store(Template({kVolts, kCount}, {tenths}), 60, 234));
  EXPECT_EQ(Records({kVolts, kCount}),
            "5:229.00,- 15:230.00,- 30:231.00,232.00 45:-,233.25 60:234.00,235.00 ");
  EXPECT_FALSE(Exists(kAside));

  // What it cannot tell apart is moved aside, but not for what only comes again.
  const StdFileTemplate events = Template({0x5000 | kStdEvent});
  EXPECT_FALSE(Store(events, 10, 1));
  EXPECT_FALSE(Exists(kAside));
  EXPECT_TRUE(Store(events, 61, 1));
  EXPECT_TRUE(Exists(kAside));
}

// As on a disk without room for another file.
TEST_F(ContinuedFile, GoesOnAsItIsWhenItCannotBeWrittenAnew) {
  ASSERT_TRUE(Store(Template({kVolts, kDemand}), 15, 230));
  const std::string next = NativePath(kPath) + '~';
  std::filesystem::create_directory(next);
  EXPECT_TRUE(Store(Template({kVolts, kDemand, kCount}), 30, 231));
  EXPECT_FALSE(Store(Template({kVolts, kCount}), 45, 232)) << "it would have a demand of 0";
  EXPECT_FALSE(Store(Template({kVolts, kDemand, kCount}, {{0x5000 | 391, 11}}), 45, 232))
      << "its demand is of something else";
  EXPECT_FALSE(Store(Template({kVolts, kDemand, 0x1000 | kStdCountersAnew}), 45, 232))
      << "a counter that begins anew would have counted";
  EXPECT_EQ(Records({kVolts, kDemand}), "15:230.00,231.00 30:231.00,232.00 ");
  std::filesystem::remove(next);
  EXPECT_TRUE(Store(Template({kVolts, kCount}), 45, 232));
  EXPECT_EQ(Records({kVolts, kDemand, kCount}),
            "15:230.00,231.00,- 30:231.00,232.00,- 45:232.00,-,233.00 ");
}

TEST_F(ContinuedFile, ReplacesAnEmptyOneWithoutAWord) {
  root_.Write(kPath, "");  // as a power cut leaves it
  EXPECT_TRUE(Store(Template({kVolts}), 15, 230));
  EXPECT_EQ(Records({kVolts}), "15:230.00 ");
  EXPECT_FALSE(Exists(kAside));
  EXPECT_FALSE(Exists(L"C:\\log.txt"));
}

// As when the counters of a new device get their marks.
TEST_F(ContinuedFile, GetsOtherColumnsBeforeItsFirstRecordWithoutAWord) {
  ASSERT_TRUE(QDStdFile::Create(kPath, Template({kVolts})));
  EXPECT_TRUE(Store(Template({kVolts, kCount}), 15, 230));
  EXPECT_EQ(Records({kVolts, kCount}), "15:230.00,231.00 ");
  EXPECT_FALSE(Exists(L"C:\\log.txt"));
}

// As when a memory card brings tenths into a month that the program began with hundredths.
TEST_F(ContinuedFile, KeepsAllDigitsBesideACoarserScale) {
  constexpr uint16_t kNeutral = 0x1000 | 1015;
  const std::vector<Header> fine = {{0x2000 | 320, -2}, {0x2000 | 466, -2}};
  ASSERT_TRUE(Store(Template({kVolts, kNeutral}, fine), 15, 230.19));
  ASSERT_TRUE(Store(Template({kVolts, kNeutral}, {{0x2000 | 320, -1}}), 30, 231.1));
  ASSERT_TRUE(Store(Template({kVolts, kNeutral}, fine), 45, 229.97));
  EXPECT_EQ(Records({kVolts, kNeutral}), "15:230.19,231.19 30:231.10,232.10 45:229.97,230.97 ");
}

TEST_F(ContinuedFile, LeavesOutWhatWasOfSomethingElse) {
  const Header amperes = {0x5000 | 391, 11}, watts = {0x5000 | 391, 16};
  ASSERT_TRUE(Store(Template({kVolts, kDemand}, {amperes}), 15, 50));
  ASSERT_TRUE(Store(Template({kVolts, kDemand}, {watts}), 30, 60));
  EXPECT_EQ(Records({kVolts, kDemand}), "15:50.00,- 30:60.00,61.00 ");
  QDStdFile former;
  ASSERT_TRUE(former.Open(kAside, true) && former.GoLast());
  EXPECT_EQ(former.VarValue(2), 51);
}

TEST_F(ContinuedFile, KeepsWaveformsAsLongAsTheyMeanTheSame) {
  constexpr uint16_t kWave = 0xE000;  // with the code of the voltage
  const auto store = [](int minute, const std::vector<uint16_t>& columns, double primary,
                        double scale) {
    StdLayout layout;
    QDStdFile file;
    const StdFileTemplate wanted =
        Template(columns, {{kStdSampleCount, 2}, {316, primary}, {0x2000 | 320, scale}});
    if (!layout.Take(wanted) || !OpenToContinue(file, kPath, layout, Minute(minute))) return false;
    if (!file.NewRecord()) return false;
    file.SetValue(0, Minute(minute).OleDateTime());
    QDValueComplexFO wave;
    for (int i = 1; i <= 2; ++i) wave.AddValue(minute * i, i);
    QDValue value;
    value.SetComplex(wave);
    file.SetValue(file.StdSample2VarIndex(0), value);
    return file.Update();
  };
  // "minute:first,second sample"
  const auto waves = [] {
    QDStdFile file;
    std::string out;
    if (!file.Open(kPath, true)) return out;
    const int column = file.StdSample2VarIndex(0);
    for (int i = 0; i < file.NRecords(); ++i) {
      QDDateTime date;
      QDValue value;
      if (!file.GoRecord(i) || !file.RecordDate(date)) return out;
      out += Format("%d:", date.Minute());
      if (!file.LacksValue(column)) {
        file.VarValue(column, value);
        const auto& wave = static_cast<const QDValueComplexFO&>(*value.Complex());
        out += Format("%.0f,%.0f", wave.Value(0), wave.Value(1));
      }
      out += ' ';
    }
    return out;
  };
  ASSERT_TRUE(store(10, {kWave}, 100, -1));
  ASSERT_TRUE(store(20, {kVolts, kWave}, 100, -1));
  EXPECT_EQ(waves(), "10:10,20 20:20,40 ");
  EXPECT_EQ(Records({kVolts}), "10:- 20:- ") << "a voltage is no waveform";
  EXPECT_FALSE(Exists(kAside));

  ASSERT_TRUE(store(30, {kVolts, kWave}, 200, -1));
  EXPECT_EQ(waves(), "10: 20: 30:30,60 ");
  EXPECT_TRUE(Exists(kAside));
  ASSERT_TRUE(store(40, {kVolts, kWave}, 200, -2)) << "it has no place there";
  EXPECT_EQ(waves(), "40:40,80 ");
}

TEST_F(ContinuedFile, LosesNoRecordWhenKilledOrWrittenByTwo) {
  const auto columns = [](int count) {
    std::vector<uint16_t> words;
    for (int i = 0; i <= count; ++i) words.push_back(static_cast<uint16_t>(0x1000 | (2000 + i)));
    return words;
  };
  int stored = 0;
  for (int round = 0; round < 25; ++round) {
    stored = WorkUntilKilled(stored, round % 3 + 1, round * 97 % 1000,
                             [&](int minute) { Store(Template(columns(minute)), minute, minute); });
    ASSERT_GT(stored, 0) << round;
    QDStdFile file;
    ASSERT_TRUE(file.Open(kPath, round % 2 == 0));
    ASSERT_GE(file.NRecords(), stored) << round;
    for (int i = 0; i < stored; ++i) {
      ASSERT_TRUE(file.GoRecord(i));
      ASSERT_EQ(file.VarValue(1), i + 1) << round;
    }
  }

  // Who has the former file open stores nothing there, where nobody would find it.
  QDStdFile before;
  ASSERT_TRUE(before.Open(kPath, false) && before.GoFirst());
  ASSERT_TRUE(Store(Template({kVolts}), 1000, 1));
  EXPECT_TRUE(before.GoLast());
  ASSERT_TRUE(before.NewRecord());
  before.SetValue(0, Minute(1001).OleDateTime());
  EXPECT_FALSE(before.Update());
}

TEST_F(ContinuedFile, TakesRecordsOfAnotherPeriodByTheirBeginning) {
  Take(Template({kVolts}), {15, 30});
  for (int i = 0; i < 2; ++i) Take(Template({kVolts}, {}, 300), {35, 40});
  Take(Template({kVolts}), {30, 60});
  EXPECT_EQ(Records({kVolts}), "15:15.00 30:30.00 45:35.00 50:40.00 60:60.00 ");
}

TEST_F(ContinuedFile, LeavesOutWhatWasOfSomethingElseAlsoInAnotherPeriod) {
  const Header amperes = {0x5000 | 391, 11}, watts = {0x5000 | 391, 16};
  Take(Template({kDemand}, {amperes}), {15, 30});
  Take(Template({kDemand}, {amperes}, 300), {35});
  Take(Template({kDemand}, {watts}, 300), {40});
  EXPECT_EQ(Records({kDemand}), "15:- 30:- 45:- 50:40.00 ");
}

TEST_F(ContinuedFile, TakesEventsThatFollowOneFromBeforeAChange) {
  const uint16_t event = 0x5000 | kStdEvent;
  ASSERT_TRUE(Store(Template({event}), 15, 1));
  QDStdFile source;
  ASSERT_TRUE(QDStdFile::Create(kSource, Template({event, kVolts})) && source.Open(kSource, false));
  MonthlyRecords months(source, [](const QDDateTime&) { return QDWString(kPath); });
  for (int minute : {15, 30, 45}) {
    ASSERT_TRUE(source.NewRecord());
    source.SetValue(0, Minute(minute).OleDateTime());
    source.SetValue(2, minute);
    ASSERT_TRUE(months.Store(Minute(minute)));
  }
  EXPECT_TRUE(months.Close());
  EXPECT_EQ(Records({kVolts}), "30:30.00 45:45.00 ");
  EXPECT_TRUE(Exists(kAside));
}
