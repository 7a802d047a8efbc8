#include "driversupport/counters/counter_readings.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tools/format.h"

namespace {

constexpr double kOff = -1;  // the record has no reading
constexpr auto kFile = CounterReadings::Zero::kIsAReading,
               kPolled = CounterReadings::Zero::kMayBeNone,
               kUsers = CounterReadings::Zero::kMayBeNoneAtFirst;

TEST(CounterReadings, CountEachUnitOnce) {
  constexpr CounterRange kWattHours = {L"AE", 999'999.999, 979'999.99902, 0.001},
                         kPulses = {L"C1", 999, 980, 1, 1000};
  static constexpr double kStoredForNone[] = {64.534};
  constexpr CounterRange kPutTogether = {L"AE", 999, 980, 1, 1000, kStoredForNone};
  struct {
    const char* what;
    CounterRange counter;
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
       "- - 0.000 20.000 1.000 "},
      {"off, or set back and at rest",
       kPulses,
       kUsers,
       {510, 0, 0, 530, 0, 0, 0, 7},
       "- - 0.000 20.000 - 0.000 0.000 7.000 "},
      {"one or two a day",
       kPulses,
       kUsers,
       {1, 0, 0, 1, 2, 0, 1},
       "- - 0.000 1.000 1.000 - 1.000 "},
      {"slow, and wraps", kPulses, kUsers, {998, 0, 1, 2}, "- - 3.000 1.000 "},
      {"with a sign, and wraps", kPulses, kUsers, {498, 499, -500, -498}, "- - - 4.000 "},
      {"a balance below its lowest", kPulses, kUsers, {-497, 498, 497, 498}, "- - - 1.000 "},
      {"a balance that passes 0",
       kPulses,
       kUsers,
       {5, 0, -3, 0, 0, 5, 7, 0, -7, 0, 1},
       "- - - - 0.000 8.000 2.000 - - - 8.000 "},
      {"off, at a balance below 0", kPulses, kUsers, {-400, 0, -398, 0, -399}, "- - 2.000 - - "},
      {"reset to 0", kPulses, kPolled, {500, 0, 7, 9}, "- - 7.000 2.000 "},
      {"exchanged, and not heard at first", kPulses, kPolled, {500, 0, 400, 402}, "- - - 2.000 "},
      {"new", kPulses, kPolled, {0, 0, 7}, "- 0.000 7.000 "},
      {"not heard at first", kPulses, kPolled, {0, 0, 700, 702}, "- 0.000 - 2.000 "},
      {"new, with much use", kPulses, kPolled, {0, 250}, "- 250.000 "},
      {"new, as it has recorded itself", kPulses, kFile, {0, 700}, "- 700.000 "},
      {"not heard at first, or new", kPulses, kUsers, {0, 0, 7, 9}, "- 0.000 - 2.000 "},
      {"new for sure", kPulses, kUsers, {0, 1, 7}, "- 1.000 6.000 "},
      {"all bits were set", kPulses, kUsers, {510, 999, 530}, "- - 20.000 "},
      {"the lowest number of a sign", kPulses, kUsers, {400, 500, 420}, "- - 20.000 "},
      {"the same of 32 bits", kPulses, kPolled, {500, 4'294'967'295, 520}, "- - 20.000 "},
      {"the highest number of a sign",
       kWattHours,
       kPolled,
       {500, 2'147'483.647, 520},
       "- - 20.000 "},
      {"all bits, in hundredths", kPulses, kPolled, {500, 42'949'672.95, 520}, "- - 20.000 "},
      {"what was put together without a reading",
       kPutTogether,
       kPolled,
       {500, 64.534, 520},
       "- - 20.000 "},
      {"back to what it had saved before a power cut",
       kPulses,
       kPolled,
       {500, 495, 504, 510},
       "- - 9.000 6.000 "},
      {"the same near its top", kPulses, kPolled, {995, 985, 990, 3}, "- - 5.000 13.000 "},
      {"the same behind a gateway that says 0 for it",
       kPulses,
       kPolled,
       {500, 0, 0, 495, 504},
       "- - 0.000 - 9.000 "},
  };
  for (const auto& c : cases) {
    CounterReadings readings(c.counter, c.zero);
    readings.Found({}, 0);
    std::string increases;
    int64_t seconds = 0;
    for (const double reading : c.readings) {
      readings.Next(readings.Known(reading == kOff ? std::nullopt : std::optional(reading)),
                    seconds += 900);
      const auto& increase = readings.Increase();
      increases += increase ? Format("%.3f ", *increase) : "- ";
    }
    EXPECT_EQ(increases, c.increases) << c.what;
  }
}

}  // namespace
