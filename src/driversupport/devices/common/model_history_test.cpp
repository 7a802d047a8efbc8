// The increases of counters, as a month's records are loaded.
#include "driversupport/counters/counter_marks.h"
#include "driversupport/devices/common/model_testing.h"
#include "driversupport/devices/meters/energy_meter.h"

namespace {

class CounterHistoryTest : public ModelTest<QDDriverDeviceUlvane> {
 protected:
  static constexpr int kCode = 46;  // of AE

  // Writes the month's file, with a record for each reading. The counter begins anew with the
  // record `marked`.
  void Write(int month, const std::vector<double>& readings, int marked = -1, int minutes = 15) {
    QDWString path;
    const QDDateTime first(2024, month, 3, 0, 0, 0, 0, 0);
    device_.FileName(path, first, QDDriverDevice::kFileStd);
    StdFileTemplate header("Drv", "Alpha", 1);
    header.AddHeaderVariable(kStdUnsigned16, kStdPeriod, 900);
    header.AddRecordVariable(kStdDouble, kCode);
    header.AddRecordVariable(kStdUnsigned32, MarkColumnOf(kCode));
    QDStdFile file;
    ASSERT_TRUE(QDStdFile::Create(path, header) && file.Open(path, false));
    for (int i = 0; i < std::ssize(readings); ++i) {
      ASSERT_TRUE(file.NewRecord());
      file.SetValue(0, (first + QDDateTimeSpan(0, 0, minutes * i, 0, 0, 0)).OleDateTime());
      file.SetValue(1, readings[i]);
      if (i == marked) Mark(file, kCode);
      ASSERT_TRUE(file.Update());
    }
  }
  // What the month's records have gained, which is loaded alone.
  std::string Gained(int month) {
    QDLoggerInfo info;
    info.AddVariable(L"Line 1.AE");
    QDLoggerData data;
    data.Setup(info);
    data.SelectData(QDDateTime(2024, month, 1, 0, 0, 0, 0, 0),
                    QDDateTime(2024, month + 1, 1, 0, 0, 0, 0, 0));
    std::string gained;
    for (const QDLoggerData::CDataRecord& record : data.RecordGroup({})) {
      gained += record.IsValid(0) ? Format("%.0f ", record.Value(0)) : "- ";
    }
    return gained;
  }
};

TEST_F(CounterHistoryTest, GoesOnFromTheLastReadingHoweverLongAgo) {
  Write(1, {1000, 1005});
  Write(4, {1100, 0});  // the next month, it is off
  Write(5, {0, 0});
  Write(7, {0, 1130, 1131, 0});
  Write(8, {1140, 1141});
  EXPECT_EQ(Gained(1), "- 5 ");
  EXPECT_EQ(Gained(4), "95 - ");
  EXPECT_EQ(Gained(5), "0 0 ");
  EXPECT_EQ(Gained(7), "- 30 1 - ");  // nothing tells a 0 from none until it is back
  EXPECT_EQ(Gained(8), "9 1 ");
}

TEST_F(CounterHistoryTest, FindsWhatComesNextAfterWeeksAtZero) {
  constexpr int kOff = 60, kSixHours = 360;
  std::vector<double> readings(kOff, 0);
  readings.resize(kOff + 50, 1010);
  Write(8, {1000, 0});
  Write(9, readings, -1, kSixHours);
  const std::string gained = Gained(9);
  EXPECT_EQ(gained.find("10 0 "), 2 * kOff) << gained;
  EXPECT_EQ(gained.find('0'), 2 * kOff + 1) << gained;

  readings[kOff] = 5;  // it was reset
  Write(10, {1000});
  Write(11, readings, -1, kSixHours);
  EXPECT_EQ(Gained(11).find("5 1005 0 "), 2 * kOff) << Gained(11);
}

TEST_F(CounterHistoryTest, CountsFromTheZeroWithWhichItBeganAnew) {
  Write(1, {3, 0, 0}, 1);
  Write(2, {0, 40});
  Write(4, {3, 0}, 1);
  Write(5, {40});
  EXPECT_EQ(Gained(1), "- - 0 ");
  EXPECT_EQ(Gained(2), "0 40 ");
  EXPECT_EQ(Gained(5), "40 ");
}

}  // namespace
