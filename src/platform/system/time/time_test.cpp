#include "platform/system/time/time.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cmath>

namespace {

// Seconds since 1970 of a calendar time.
int64_t At(int year, int month, int day, int hour, int minute = 0) {
  const std::chrono::sys_days date(std::chrono::year(year) / month / day);
  return std::chrono::seconds(date.time_since_epoch()).count() + hour * 3600 + minute * 60;
}

}  // namespace

TEST(TimeZone, KnowsBothHoursOfEachChangeOfClock) {
  struct {
    const char* zone;
    int64_t utc, local, back;  // and what the wall clock is read as
  } cases[] = {
      {"Europe/Madrid", At(2024, 3, 31, 0, 59), At(2024, 3, 31, 1, 59), At(2024, 3, 31, 0, 59)},
      {"Europe/Madrid", At(2024, 3, 31, 1), At(2024, 3, 31, 3), At(2024, 3, 31, 1)},
      {"Europe/Madrid", At(2024, 10, 27, 0, 30), At(2024, 10, 27, 2, 30), At(2024, 10, 27, 1, 30)},
      {"Europe/Madrid", At(2024, 10, 27, 1, 30), At(2024, 10, 27, 2, 30), At(2024, 10, 27, 1, 30)},
      {"Europe/Madrid", At(2024, 10, 27, 2), At(2024, 10, 27, 3), At(2024, 10, 27, 2)},
      {"America/New_York", At(2024, 3, 10, 6, 59), At(2024, 3, 10, 1, 59), At(2024, 3, 10, 6, 59)},
      {"America/New_York", At(2024, 3, 10, 7), At(2024, 3, 10, 3), At(2024, 3, 10, 7)},
      {"America/New_York", At(2024, 11, 3, 5, 30), At(2024, 11, 3, 1, 30), At(2024, 11, 3, 6, 30)},
      {"America/New_York", At(2024, 11, 3, 6, 30), At(2024, 11, 3, 1, 30), At(2024, 11, 3, 6, 30)},
      {"Asia/Kolkata", At(2024, 3, 31, 1), At(2024, 3, 31, 6, 30), At(2024, 3, 31, 1)},
      // Beyond what the zone's file lists, by its last line.
      {"Europe/Madrid", At(2090, 7, 1, 12), At(2090, 7, 1, 14), At(2090, 7, 1, 12)},
      {"Europe/Madrid", At(2090, 1, 1, 12), At(2090, 1, 1, 13), At(2090, 1, 1, 12)},
      // Ireland's file calls its winter the special season.
      {"Europe/Dublin", At(2040, 7, 1, 12), At(2040, 7, 1, 13), At(2040, 7, 1, 12)},
      {"CET-1CEST,M3.5.0,M10.5.0/3", At(2024, 7, 1, 12), At(2024, 7, 1, 14), At(2024, 7, 1, 12)},
      // Without dates, those of the system's library.
      {"CET-1CEST", At(2024, 7, 1, 12), At(2024, 7, 1, 14), At(2024, 7, 1, 12)},
      {"CET-1CEST", At(2024, 3, 5, 12), At(2024, 3, 5, 13), At(2024, 3, 5, 12)},
  };
  for (const auto& c : cases) {
    const auto zone = TimeZone::Load(c.zone);
    ASSERT_TRUE(zone) << c.zone;
    EXPECT_EQ(zone->ToLocal(c.utc), c.local) << c.zone << c.utc;
    EXPECT_EQ(zone->ToUtc(c.local), c.back) << c.zone << c.utc;
  }
  // 02:30 does not exist that day: standard time, thus an hour later on the changed clock.
  const auto madrid = TimeZone::Load("Europe/Madrid");
  EXPECT_EQ(madrid->ToUtc(At(2024, 3, 31, 2, 30)), At(2024, 3, 31, 1, 30));
}

TEST(TimeZone, RefusesWhatIsNoZone) {
  for (const char* name : {"", "Europe/Nowhere", "../../etc/passwd", "/etc/passwd", "Europe",
                           "CET-1CEST,M13.5.0,M10.5.0"}) {
    EXPECT_FALSE(TimeZone::Load(name)) << name;
  }
}

TEST(TimeZone, GivesTheRegistryItsRules) {
  const TimeZoneKey* romance = nullptr;
  for (const TimeZoneKey& key : TimeZoneKeys()) {
    if (key.key == L"Romance Standard Time") romance = &key;
  }
  EXPECT_EQ(TimeZoneKeys().size(), 75u);
  ASSERT_TRUE(romance);
  EXPECT_EQ(romance->display, L"(GMT+01:00) Brussels");
  EXPECT_EQ(romance->daylight, L"Romance Daylight Time");
  EXPECT_EQ(romance->tzi.Bias, -60);
  EXPECT_EQ(romance->tzi.DaylightBias, -60);
  EXPECT_EQ(romance->tzi.DaylightDate.wMonth, 3);
  EXPECT_EQ(romance->tzi.DaylightDate.wHour, 2);
  EXPECT_EQ(romance->tzi.StandardDate.wMonth, 10);
  EXPECT_EQ(romance->tzi.StandardDate.wDay, 5);
  EXPECT_EQ(romance->tzi.StandardDate.wDayOfWeek, 0);
  EXPECT_EQ(romance->tzi.StandardDate.wHour, 3);
}

TEST(TimeZone, FindsAListedOneForTheComputersZone) {
  const struct {
    const char* zone;
    const wchar_t* olson;
    const wchar_t* key;
  } cases[] = {
      {"America/New_York", L"America/New_York", L"Eastern Standard Time"},
      {"Europe/Madrid", L"Europe/Brussels", L"Romance Standard Time"},
      {"Europe/London", L"Europe/Dublin", L"GMT Standard Time"},
      {"Europe/Lisbon", L"Europe/Dublin", L"GMT Standard Time"},
      {"Atlantic/Canary", L"Europe/Dublin", L"GMT Standard Time"},
      {"Africa/Johannesburg", L"Africa/Harare", L"South Africa Standard Time"},
      // Not Casablanca, whose clocks change with Ramadan.
      {"Africa/Algiers", L"Africa/Lagos", L"W. Central Africa Standard Time"},
      {"Asia/Kolkata", L"Asia/Calcutta", L"India Standard Time"},
      {"Etc/UTC", L"", L""},
  };
  for (const auto& c : cases) {
    ASSERT_TRUE(SetLocalTimeZone(c.zone));
    const TimeZoneKey* listed = ListedLocalZone();
    EXPECT_EQ(listed ? listed->olson : L"", c.olson) << c.zone;
    EXPECT_EQ(listed ? listed->key : L"", c.key) << c.zone;
  }
}

TEST(OleDate, MeansTheNearestSecond) {
  SYSTEMTIME time;
  int wrong = 0;
  for (int quarter = 0; quarter < 96 * 400; ++quarter) {
    ASSERT_TRUE(VariantTimeToSystemTime(45000 + quarter / 96.0, &time));
    wrong += time.wSecond != 0 || time.wMinute != quarter % 4 * 15;
  }
  EXPECT_EQ(wrong, 0);

  ASSERT_TRUE(VariantTimeToSystemTime(-1.25, &time));
  EXPECT_EQ(time.wDay, 29);
  EXPECT_EQ(time.wHour, 6);
  double date = 0;
  ASSERT_TRUE(SystemTimeToVariantTime(&time, &date));
  EXPECT_EQ(date, -1.25);

  for (const double none : {1e9, -1e9, std::nan("")})
    EXPECT_FALSE(VariantTimeToSystemTime(none, &time));
  time.wMonth = 2;
  time.wDay = 30;
  EXPECT_FALSE(SystemTimeToVariantTime(&time, &date));
}
