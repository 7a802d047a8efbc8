#include "driversupport/devices/common/counter_readings.h"

#include <gtest/gtest.h>

#include "driversupport/devices/common/model_testing.h"
#include "driversupport/devices/common/quantities.h"
#include "driversupport/devices/meters/energy_meter.h"

namespace {

constexpr double kOff = -1;  // the record has no reading
constexpr auto kFile = CounterReadings::Zero::kIsAReading,
               kPolled = CounterReadings::Zero::kMayBeNone,
               kUsers = CounterReadings::Zero::kMayBeNoneAtFirst;

TEST(CounterReadings, CountEachUnitOnce) {
  constexpr Counter kWattHours = quantity::WattHours(L"AE"), kPulses = {L"C1", 999, 980};
  struct {
    const char* what;
    Counter counter;
    CounterReadings::Zero zero;
    std::vector<double> readings;
    const char* increases;
  } cases[] = {
      {"digits that wrap", kWattHours, kFile, {999'999.990, 0.005}, "- 0.015 "},
      {"behind its digits, the bits wrap", kWattHours, kFile, {4'294'967.290, 0.005}, "- 0.011 "},
      {"reset behind its digits", kWattHours, kFile, {1'200'000, 5, 7}, "- - 2.000 "},
      {"reset from above its top", kPulses, kFile, {5000, 5}, "- - "},
      {"reset", kPulses, kFile, {500, 0, 5}, "- - 5.000 "},
      {"without a reading", kPulses, kFile, {500, kOff, 520}, "- - 20.000 "},
      {"off, where the files have 0",
       kPulses,
       kPolled,
       {500, 0, 0, 520, 521},
       "- - - 20.000 1.000 "},
      {"off, or set back and at rest",
       kPulses,
       kUsers,
       {500, 0, 0, 520, 0, 0, 0, 7},
       "- - 0.000 20.000 - 0.000 0.000 7.000 "},
      {"reset to 0", kPulses, kPolled, {500, 0, 7, 9}, "- - 7.000 2.000 "},
      {"new", kPulses, kPolled, {0, 0, 7}, "- 0.000 7.000 "},
      {"back to what it had saved before a power cut",
       kPulses,
       kPolled,
       {500, 495, 504, 510},
       "- - 9.000 6.000 "},
  };
  for (const auto& c : cases) {
    CounterReadings readings(c.counter, c.zero);
    readings.Found({}, 0);
    std::string increases;
    for (const double reading : c.readings) {
      readings.Next(reading == kOff ? std::nullopt : std::optional(reading), 0);
      const auto& increase = readings.Increase();
      increases += increase ? Format("%.3f ", *increase) : "- ";
    }
    EXPECT_EQ(increases, c.increases) << c.what;
  }
}

class CounterHistoryTest : public ModelTest<QDDriverDeviceUlvane> {
 protected:
  static constexpr int kCode = 46;  // of AE

  // Writes the month's file, with a record for each reading. The counter begins anew with the
  // record `marked`.
  void Write(int month, const std::vector<double>& readings, int marked = -1) {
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
      file.SetValue(0, (first + QDDateTimeSpan(0, 0, 15 * i, 0, 0, 0)).OleDateTime());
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
  EXPECT_EQ(Gained(7), "0 30 1 - ");
  EXPECT_EQ(Gained(8), "9 1 ");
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
