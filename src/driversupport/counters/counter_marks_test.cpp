#include "driversupport/counters/counter_marks.h"

#include <gtest/gtest.h>

#include "driversupport/history/monthly_files.h"
#include "support/meridane_setup.h"
#include "testing/temporary_root.h"

namespace {

constexpr int kCounter = 1750;
constexpr const wchar_t* kPath = L"C:\\Data\\Hall.std";

class KeptRecords : public testing::Test {
 protected:
  // Stores a meter's records of these minutes, which are in the future.
  void Take(CounterSources& sources, uint32_t meter, std::initializer_list<int> minutes) {
    StdFileTemplate header("Drv", "Alpha", 1);
    header.AddRecordVariable(kStdUnsigned32, kCounter);
    QDStdFile source;
    ASSERT_TRUE(QDStdFile::Create(L"C:\\Card.std", header) && source.Open(L"C:\\Card.std", false));
    MonthlyRecords months(
        source, [](const QDDateTime&) { return QDWString(kPath); },
        [&](const StdLayout&) {
          return KeptRecordMarks(sources, {{kCounter, {meter, 1, L"*1"}}});
        });
    for (const int minute : minutes) {
      const QDDateTime date = begin_ + QDDateTimeSpan(0, 0, minute, 0, 0, 0);
      ASSERT_TRUE(source.NewRecord());
      source.SetValue(0, date.OleDateTime());
      ASSERT_TRUE(months.Store(date));
    }
    EXPECT_TRUE(months.Close());
  }
  // The minutes of all records, those with a mark in brackets.
  std::string Stored() const {
    QDStdFile file;
    EXPECT_TRUE(file.Open(kPath, true));
    std::string out;
    for (int i = 0; i < file.NRecords(); ++i) {
      QDDateTime date;
      EXPECT_TRUE(file.GoRecord(i) && file.RecordDate(date));
      out += Format(IsMarked(file, kCounter) ? "[%d] " : "%d ", (date - begin_).TotalMinutes());
    }
    return out;
  }

  const QDMeridaneSetup setup_;
  const TemporaryRoot root_;
  const QDDateTime begin_ = QDDateTime::UTC() + QDDateTimeSpan(1, 0, 0, 0, 0, 0);
};

TEST_F(KeptRecords, MarkTheFirstOneOfAnotherMeter) {
  CounterSources sources;
  Take(sources, 7, {1, 2});
  Take(sources, 7, {2, 3});
  CounterSources unnoted = sources;
  Take(unnoted, 8, {3, 5});  // the program ended before it had noted that
  Take(sources, 8, {5, 6});
  Take(sources, 8, {4, 7});
  Take(sources, 7, {8, 9});
  EXPECT_EQ(Stored(), "1 2 3 [4] [5] 6 7 [8] 9 ");
}

TEST_F(KeptRecords, MarkItAlsoWhenAnotherCounterHasToldOfTheMeterBefore) {
  CounterSources sources;
  Take(sources, 7, {1, 2});
  sources.Stored({{kCounter + 1, {8, 1, L"*1"}}}, begin_ + QDDateTimeSpan(0, 1, 0, 0, 0, 0));
  Take(sources, 8, {3, 4});
  Take(sources, 8, {5, 6});
  EXPECT_EQ(Stored(), "1 2 [3] 4 5 6 ");
}

TEST_F(KeptRecords, MarkAResetBehindThoseFromBeforeIt) {
  CounterSources sources;
  Take(sources, 7, {-3000, -2990});
  sources.WereSet({kCounter});
  Take(sources, 7, {-2980, -2970, 10, 20});
  EXPECT_EQ(Stored(), "-3000 -2990 -2980 -2970 [10] 20 ");
}

TEST_F(KeptRecords, MarkThoseOfANewDeviceOnceMoreFromItsAdditionOn) {
  CounterSources sources;
  sources.Load(L"1");
  Take(sources, 0, {-3000, -2990});
  CounterSources::BeginAnew(L"1", L"1");
  sources.Load(L"1");
  Take(sources, 0, {-2980, -2970, 10, 20});
  EXPECT_EQ(Stored(), "-3000 -2990 [-2980] -2970 [10] 20 ");
}

TEST_F(KeptRecords, GoOnOverTheAdditionOfADeviceWithoutAPast) {
  CounterSources::BeginAnew(L"1", L"");
  CounterSources sources;
  sources.Load(L"1");
  Take(sources, 0, {-2980, -2970, 10, 20});
  EXPECT_EQ(Stored(), "[-2980] -2970 10 20 ");
}

}  // namespace
