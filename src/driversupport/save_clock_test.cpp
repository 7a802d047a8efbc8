#include "driversupport/save_clock.h"

#include <gtest/gtest.h>

#include "support/meridane_setup.h"
#include "testing/temporary_root.h"
#include "tools/format.h"

namespace {

QDDateTime At(int minute) { return {2020, 5, 1, minute / 60, minute % 60, 0, 0, 0}; }
int MinuteOf(const QDDateTime& time) { return (time - At(0)).TotalSeconds() / 60; }
constexpr QDDateTimeSpan Minutes(int minutes) { return {0, 0, minutes, 0, 0, 0}; }
void Ignore(const SaveClock::Times&) {}

TEST(SaveClock, IsDueOnceInEachPeriodWhateverTheClockDoes) {
  struct {
    const char* what;
    int now, period, due;
  } cases[] = {
      {"before the first one ends", 614, 15, -1},
      {"as it ends", 615, 15, 615},
      {"jumped ahead: one record, not one a second", 920, 15, 915},
      {"the next second", 920, 15, -1},
      {"set back", 590, 15, -1},
      {"goes on there", 600, 15, 600},
      {"a shorter period", 602, 1, 602},
      {"that one goes on", 603, 1, 603},
      {"a longer period", 607, 15, -1},
      {"as that one ends", 615, 15, 615},
      {"nothing is stored", 700, 0, -1},
      {"and again", 701, 15, -1},
      {"with the next boundary", 705, 15, 705},
  };
  SaveClock clock;
  clock.Start(At(613), Minutes(15));
  for (const auto& c : cases) {
    const auto due = clock.Due(At(c.now), Minutes(c.period), Ignore);
    EXPECT_EQ(due ? MinuteOf(*due) : -1, c.due) << c.what;
  }
}

// The records that leave the history at those that are due, one after the other, as
// "due:first-last ".
std::string Removed(bool (*is_right)(), const QDDateTimeSpan& period, const std::vector<int>& due) {
  SaveClock clock(is_right);
  std::string removed;
  for (const int number : due) {
    const int length = period.TotalSeconds() / 60;
    clock.Start(At((number - 1) * length), period);
    const auto remove = [&](const SaveClock::Times& stored) {
      removed += Format("%d:%d-%d ", number, MinuteOf(stored.first) / length,
                        MinuteOf(stored.last) / length);
    };
    EXPECT_TRUE(clock.Due(At(number * length), period, remove));
  }
  return removed;
}

TEST(SaveClock, TellsInTheLastMinuteThatARecordIsNear) {
  constexpr QDDateTimeSpan kSecond(0, 0, 0, 1, 0, 0);
  EXPECT_FALSE(SaveClock::IsNearlyDue(At(614) - kSecond, Minutes(15)));
  EXPECT_TRUE(SaveClock::IsNearlyDue(At(614), Minutes(15)));
  EXPECT_TRUE(SaveClock::IsNearlyDue(At(615) - kSecond, Minutes(15)));
  EXPECT_FALSE(SaveClock::IsNearlyDue(At(615), Minutes(15)));
  EXPECT_TRUE(SaveClock::IsNearlyDue(At(615), Minutes(1)));
  EXPECT_FALSE(SaveClock::IsNearlyDue(At(615), Minutes(0)));
}

TEST(SaveClock, TakesOutWhatAClockThatWasAheadHasStored) {
  struct {
    const char* what;
    std::vector<int> due;                // quarters since midnight
    std::string taken;                   // at which of them, from where to where
    std::string taken_if_right = taken;  // when the clock follows a time server
  } cases[] = {
      {"right", {4, 5, 7}, ""},
      {"ahead at first", {8, 9, 4, 5, 7, 8, 9, 10, 9}, "8:8-8 9:9-9 ", "5:8-9 "},
      {"ahead at first, and corrected twice",
       {12, 13, 8, 9, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13},
       "8:8-8 9:9-9 10:10-10 11:11-11 12:12-12 13:13-13 ",
       "9:12-13 5:8-9 "},
      {"ahead for a while", {4, 5, 9, 10, 6, 7, 8, 9, 10, 11}, "9:9-9 10:10-10 ", "7:9-10 "},
      {"within what it has stored", {8, 9, 10, 9, 10, 11}, ""},
      {"for hours",
       {9, 10, 11, 12, 13, 14, 7, 8, 9, 10, 11, 12, 13, 14, 15},
       "9:9-9 10:10-10 11:11-11 12:12-12 13:13-13 14:14-14 "},
      {"right for hours, and behind for a while", {9, 10, 11, 12, 13, 14, 7, 8, 15, 16}, ""},
      {"behind for a minute", {8, 9, 10, 4, 10, 11}, ""},
      {"behind for a minute after a sleep", {4, 5, 9, 10, 6, 11, 12}, ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Removed([] { return false; }, Minutes(15), c.due), c.taken) << c.what;
    EXPECT_EQ(Removed([] { return true; }, Minutes(15), c.due), c.taken_if_right) << c.what;
  }
}

// A month ahead by mistake: until that month has come, the program has certainly ended once. It may
// end as soon as the clock was set back.
TEST(SaveClock, TakesOutWhatAnEarlierStartHasStoredAhead) {
  QDMeridaneSetup setup;
  const TemporaryRoot root;
  std::string removed;
  for (const std::vector<int>& due : {std::vector{1, 2, 40, 41, 3}, {10, 11}, {40, 41, 42}, {41}}) {
    SaveClock clock([] { return false; });
    clock.Start(At(15 * (due.front() - 1)), Minutes(15));
    clock.Load(L"7");
    for (const int quarter : due) {
      clock.Due(At(15 * quarter), Minutes(15), [&](const SaveClock::Times& stored) {
        removed +=
            Format("%d:%d-%d ", quarter, MinuteOf(stored.first) / 15, MinuteOf(stored.last) / 15);
      });
    }
  }
  EXPECT_EQ(removed, "40:40-40 41:41-41 ");
}

TEST(SaveClock, TakesNothingOutWhenItWasSetBackByMistake) {
  static int asked;
  asked = 0;
  // The time server corrects the clock at the eighth of these minutes.
  const auto is_right = [] { return ++asked > 3; };
  EXPECT_EQ(Removed(is_right, Minutes(1), {30, 31, 32, 10, 11, 12, 13, 33, 34}), "");
}

}  // namespace
