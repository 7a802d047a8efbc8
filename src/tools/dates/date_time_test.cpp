#include "tools/dates/date_time.h"

#include <gtest/gtest.h>

#include "platform/system/storage/registry.h"
#include "testing/temporary_root.h"
#include "tools/dates/date_text.h"
#include "tools/dates/local_days.h"
#include "tools/dates/machine_clock.h"
#include "tools/texts/locale_information.h"

namespace {

QDDateTime Time(int year, int month, int day, int hour = 0, int minute = 0, int second = 0,
                int microsecond = 0) {
  return QDDateTime(year, month, day, hour, minute, second, 0, microsecond);
}

std::string Text(const QDDateTime& time) {
  QDString text;
  return DateTime2String(text, time, false, false) ? text.Text() : "invalid";
}

class LocalTime : public testing::Test {
 protected:
  ~LocalTime() override { SetLocalTimeZone("UTC0"); }
};

}  // namespace

TEST(QDDateTime, CountsFrom1999) {
  EXPECT_EQ(Time(1999, 1, 1).Seconds(), 0u);
  EXPECT_EQ(Time(2000, 1, 1).Seconds(), 31536000u);
  EXPECT_EQ(Time(2001, 1, 1).Seconds(), 63158400u);
  EXPECT_EQ((Time(2100, 3, 1) - Time(2100, 2, 28)).TotalDays(), 2);
  EXPECT_EQ(Time(2135, 2, 6, 6, 28, 14).Seconds(), 0xFFFFFFFEu);
  EXPECT_TRUE(Time(2005, 4, 31) == Time(2005, 5, 1));
  EXPECT_TRUE(Time(2005, 12, 31, 25) == Time(2006, 1, 1, 1));
  const QDDateTime earlier(2005, 1, 1, 0, 0, 0, -1, 0);
  EXPECT_EQ(Text(earlier), "31122004235959999");
  for (const QDDateTime& none :
       {Time(1998, 12, 31), Time(2136, 1, 1), Time(2005, 13, 1), Time(2005, 1, 0),
        Time(2005, 1, 32), Time(2135, 2, 6, 6, 28, 15)}) {
    EXPECT_FALSE(none.Valid());
    EXPECT_GT(none, Time(2135, 1, 1));
  }
}

TEST(QDDateTime, ReadsBackEveryDay) {
  QDDateTime day(1999, 1, 1, 23, 59, 59, 0, 0);
  int month = 1, in_month = 1, year = 1999;
  for (int i = 0; i < 49000; ++i, day += QDDateTimeSpan(1, 0, 0, 0, 0, 0)) {
    ASSERT_TRUE(day.Year() == year && day.Month() == month && day.Day() == in_month) << i;
    if (++in_month > QDDateTime::DaysInMonth(month, year)) {
      in_month = 1;
      if (++month > 12) {
        month = 1;
        ++year;
      }
    }
  }
}

// Else a machine that has lost its clock would live in 2106, for which nothing can be stored.
TEST(QDDateTime, CountsFrom2001WhileTheClockIsNotSet) {
  EXPECT_EQ(TimeOfClock(0), Time(2001, 1, 1));
  EXPECT_EQ(TimeOfClock(86400 + 61), Time(2001, 1, 2, 0, 1, 1));
  EXPECT_EQ(TimeOfClock(1798761600), Time(2027, 1, 1));
}

TEST(QDDateTime, KnowsWeekdaysAndWeeks) {
  EXPECT_EQ(Time(1999, 1, 1).DayOfWeek(), 6);
  EXPECT_EQ(Time(1999, 1, 1).DayOfWeekISO8601(), 5);
  EXPECT_EQ(Time(2070, 1, 1).DayOfWeek(), 4);
  EXPECT_EQ(Time(2010, 1, 3).WeekOfYearISO8601(), 53);
  EXPECT_EQ(Time(2008, 12, 29).WeekOfYearISO8601(), 1);
  EXPECT_EQ(Time(2012, 12, 31).DayOfYear(), 366);
  EXPECT_EQ(Time(2012, 12, 31).WeekOfYear(), 53);
}

TEST(QDDateTimeSpan, RoundsSecondsDown) {
  const QDDateTimeSpan span(0, 0, 0, 0, 0, -1);
  EXPECT_EQ(span.TotalSeconds(), -1);
  EXPECT_EQ(span.TotalUSeconds(), -1);
  EXPECT_EQ(span.Abs().TotalUSeconds(), 1);
  EXPECT_EQ(QDDateTimeSpan(0, -1, -30, 0, 0, 0).TotalHours(), -1);
  EXPECT_TRUE(Time(2005, 1, 1) - Time(2005, 1, 1, 0, 0, 0, 1) == span);
  EXPECT_TRUE(Time(2005, 1, 1, 0, 0, 0, 1) + span == Time(2005, 1, 1));
  EXPECT_TRUE(Time(2005, 1, 1, 0, 0, 0, 1) - span == Time(2005, 1, 1, 0, 0, 0, 2));
}

TEST_F(LocalTime, ChangesClocksBothWays) {
  struct {
    const char* zone;
    QDDateTime utc, local;
    bool comes_back;
  } cases[] = {
      {"Europe/Madrid", Time(2024, 3, 31, 1), Time(2024, 3, 31, 3), true},
      {"Europe/Madrid", Time(2024, 10, 27, 0, 30), Time(2024, 10, 27, 2, 30), false},
      {"Europe/Madrid", Time(2024, 10, 27, 1, 30), Time(2024, 10, 27, 2, 30), true},
      {"America/New_York", Time(2024, 11, 3, 5, 30), Time(2024, 11, 3, 1, 30), false},
      {"America/New_York", Time(2024, 11, 3, 6, 30), Time(2024, 11, 3, 1, 30), true},
      {"Asia/Kolkata", Time(2024, 6, 1, 20), Time(2024, 6, 2, 1, 30), true},
  };
  for (const auto& c : cases) {
    ASSERT_TRUE(SetLocalTimeZone(c.zone));
    EXPECT_EQ(Text(c.utc.UTC2LTC()), Text(c.local)) << c.zone;
    EXPECT_EQ(c.local.LTC2UTC() == c.utc, c.comes_back) << c.zone;
    QDDateTime again;
    again = c.local.toDouble();
    EXPECT_EQ(Text(again), Text(c.local)) << c.zone;
  }
  EXPECT_FALSE(QDDateTime().UTC2LTC().Valid());
  EXPECT_FALSE(QDDateTime().LTC2UTC().Valid());
}

TEST(QDDateTime, ExchangesOleDates) {
  const QDDateTime time = Time(2010, 3, 5, 14, 45);
  QDDateTime again;
  again = time.OleDateTime();
  EXPECT_TRUE(again == time);
  again = time.OleDateTime().m_dt;
  EXPECT_TRUE(again == time);
  again = -5.0;
  EXPECT_FALSE(again.Valid());
  EXPECT_EQ(Time(2100, 2, 29).OleDateTime().GetStatus(), COleDateTime::invalid);
}

TEST_F(LocalTime, FindsThePeriodsStart) {
  ASSERT_TRUE(SetLocalTimeZone("Europe/Madrid"));
  const QDDateTime time = Time(2024, 10, 31, 23, 7, 31, 250000);  // November 1, 00:07 in Madrid
  const QDDateTime origin = Time(2024, 10, 31, 22, 5);
  struct {
    int days, seconds;
    const QDDateTime* origin;
    QDDateTime start;
  } cases[] = {
      {0, 900, nullptr, Time(2024, 10, 31, 23)}, {0, 900, &origin, Time(2024, 10, 31, 23, 5)},
      {1, 0, &origin, Time(2024, 10, 31, 23)},   {7, 0, nullptr, Time(2024, 10, 27, 23)},  // Monday
      {31, 0, nullptr, Time(2024, 10, 31, 23)},  {91, 0, nullptr, Time(2024, 9, 30, 22)},
      {365, 0, nullptr, Time(2023, 12, 31, 23)}, {0, 0, nullptr, time},
  };
  for (const auto& c : cases) {
    QDDateTime start = time;
    start.AdjustToPeriod(QDDateTimeSpan(c.days, 0, 0, c.seconds, 0, 0), c.origin);
    EXPECT_EQ(Text(start), Text(c.start)) << c.days << " days " << c.seconds << " s";
  }
}

// Clocks that change at midnight skip it in spring, or have it twice in autumn.
TEST_F(LocalTime, BeginsEveryDayOnce) {
  struct {
    const char* zone;
    QDDateTime time, begin, end;  // UTC
  } cases[] = {
      {"America/Havana", Time(2020, 10, 31, 12), Time(2020, 10, 31, 4), Time(2020, 11, 1, 4)},
      {"America/Havana", Time(2020, 11, 1, 4, 30), Time(2020, 11, 1, 4), Time(2020, 11, 2, 5)},
      {"America/Havana", Time(2020, 11, 1, 5, 30), Time(2020, 11, 1, 4), Time(2020, 11, 2, 5)},
      {"America/Santiago", Time(2020, 9, 6, 12), Time(2020, 9, 6, 4), Time(2020, 9, 7, 3)},
  };
  const QDDateTimeSpan day(1, 0, 0, 0, 0, 0);
  for (const auto& c : cases) {
    ASSERT_TRUE(SetLocalTimeZone(c.zone));
    QDDateTime begin = c.time;
    begin.AdjustToPeriod(day);
    EXPECT_EQ(Text(begin), Text(c.begin)) << c.zone;
    EXPECT_EQ(Text(begin.PeriodEnd(day)), Text(c.end)) << c.zone;
    EXPECT_EQ((ToDayClock(c.end) - ToDayClock(c.begin)).TotalSeconds(), 86400) << c.zone;
  }
}

TEST(QDDateTime, MovesOnToTheNextPeriod) {
  struct {
    int days, seconds;
    QDDateTime time, next;
  } cases[] = {
      {0, 900, Time(2024, 10, 6, 10, 0, 1), Time(2024, 10, 6, 10, 15)},
      {1, 0, Time(2024, 10, 6, 10), Time(2024, 10, 7)},
      {7, 0, Time(2024, 10, 6, 10), Time(2024, 10, 7)},
      {31, 0, Time(2024, 12, 6, 10), Time(2025, 1, 1)},
      {91, 0, Time(2024, 8, 6, 10), Time(2024, 10, 1)},
      {91, 0, Time(2024, 11, 6, 10), Time(2025, 1, 1)},
      {365, 0, Time(2024, 1, 1, 0, 0, 1), Time(2025, 1, 1)},
  };
  for (const auto& c : cases) {
    const QDDateTimeSpan span(c.days, 0, 0, c.seconds, 0, 0);
    QDDateTime time = c.time;
    time.AdjustToEndPeriod(span);
    EXPECT_EQ(Text(time), Text(c.next)) << c.days;
    time.AdjustToEndPeriod(span);
    EXPECT_EQ(Text(time), Text(c.next)) << "stays, " << c.days;
  }
}

TEST(DateText, WritesAndReadsTheCompactForm) {
  const QDDateTime time = Time(2024, 2, 29, 12, 5, 9);
  EXPECT_EQ(Text(time), "29022024120509");
  EXPECT_EQ(Text(time + QDDateTimeSpan(0, 0, 0, 0, 3, 0)), "29022024120509003");
  EXPECT_EQ(Text(time + QDDateTimeSpan(0, 0, 0, 0, 3, 7)), "29022024120509003007");
  QDDateTime read;
  EXPECT_TRUE(String2DateTime(read, L"29022024120509"));
  EXPECT_TRUE(read == time);
  for (const char* text : {"29022023120000", "2902202412050", "31121998235959", "00012024000000",
                           "01132024000000", "01012024240000", "0101 024000000", ""}) {
    EXPECT_FALSE(String2DateTime(read, text)) << text;
    EXPECT_FALSE(read.Valid());
  }
  EXPECT_STREQ(DateTime2RFC822(time, true), L"Thu, 29 Feb 2024 12:05:09 GMT");
  EXPECT_STREQ(DateTime2RFC822(time, false), L"Thu, 29 Feb 24 12:05:09 GMT");
}

TEST(DateText, FindsNeighbours) {
  const QDDateTime a = Time(2024, 1, 1, 10), b = Time(2024, 1, 1, 12);
  EXPECT_EQ(&NearestDateTime(Time(2024, 1, 1, 11), a, b), &a);
  EXPECT_EQ(&NearestDateTime(Time(2024, 1, 1, 11), b, a), &a);
  EXPECT_EQ(&NearestDateTime(Time(2024, 1, 1, 11, 1), a, b), &b);
  EXPECT_EQ(&NearestDateTime(Time(2024, 1, 2), a, b), &b);
  EXPECT_EQ(AdjustToSamplePeriod(1000000899, 900), 1000000800);
  EXPECT_EQ(AdjustToSamplePeriod(1000001699.9995, 900), 1000001700);
  EXPECT_EQ(DaysOfMonth(Time(2100, 2, 1)), 28);
}

// The C library keeps the folders of LOCPATH that it has read.
extern "C" const char* __lsan_default_suppressions() { return "leak:argz_add_sep"; }

TEST(LocaleInformation, WritesNumbersAsTheMachineDoesInThatCountry) {
  const TemporaryRoot root;
  setenv("LOCPATH", root.Path().c_str(), 1);
  for (const auto& [country, signs] : {std::pair{"es_DO", L",."}, {"de_CH", L"\u2019."}}) {
    const std::string source = root.Path() + "/numbers", name = std::string(country) + ".UTF-8";
    std::ofstream(source) << "LC_NUMERIC\ncopy \"" << country << "\"\nEND LC_NUMERIC\n";
    // With "-c", as the source has only numbers: localedef then fails, but makes the locale.
    const bool ran = std::system(Format("localedef -c -i %s -f UTF-8 %s/%s > /dev/null 2>&1",
                                        source, root.Path(), name)
                                     .c_str()) != -1;
    if (!ran || !std::filesystem::exists(root.Path() + "/" + name + "/LC_NUMERIC")) {
      unsetenv("LOCPATH");
      GTEST_SKIP() << "this machine has no languages to make";
    }
    setenv("LC_ALL", name.c_str(), 1);
    SetupLocalize();
    const QDWString& thousand = LocaleInformationWide().thousandSeparator;
    EXPECT_STREQ(QDWString(thousand) += LocaleInformationWide().decimalSeparator, signs) << country;
  }
  unsetenv("LOCPATH");
  unsetenv("LC_ALL");
  localeInformationWide = {};
}

TEST(LocaleInformation, FollowsTheUserThenTheEnvironment) {
  const TemporaryRoot root;
  setenv("LC_ALL", "es_ES.UTF-8", 1);
  SetupLocalize();
  EXPECT_STREQ(localeInformation.decimalSeparator, ",");
  EXPECT_EQ(LocaleInformationWide().dateOrder, 1);
  EXPECT_EQ(LocaleInformationWide().firstDayOfWeek, 2);
  EXPECT_EQ(LocaleInformationWide().WeekPosition(Time(2024, 10, 6)), 7);
  // Languages that are not known, and none.
  for (const char* other : {"da_DK.UTF-8", "C.UTF-8", "en_AU"}) {
    setenv("LC_ALL", other, 1);
    SetupLocalize();
    EXPECT_EQ(LocaleInformationWide().dateOrder, 1) << other;
    EXPECT_EQ(LocaleInformationWide().firstDayOfWeek, 2) << other;
  }
  setenv("LC_ALL", "en_US.UTF-8", 1);
  SetupLocalize();
  EXPECT_EQ(LocaleInformationWide().dateOrder, 0);
  EXPECT_STREQ(LocaleInformationWide().decimalSeparator, L".");
  EXPECT_EQ(LocaleInformationWide().firstDayOfWeek, 1);
  EXPECT_EQ(LocaleInformationWide().dayNameLength, 9);
  EXPECT_STREQ(LocaleInformationWide().DayName(Time(2024, 10, 6)), L"Sunday");
  const RegistryKey chosen(HKEY_CURRENT_USER, L"Control Panel\\International");
  ASSERT_TRUE(chosen.WriteString(L"sDecimal", L"'") &&
              chosen.WriteString(L"iFirstDayOfWeek", L"5"));
  SetupLocalize();
  EXPECT_STREQ(LocaleInformationWide().decimalSeparator, L"'");
  EXPECT_EQ(LocaleInformationWide().firstDayOfWeek, 7);
  unsetenv("LC_ALL");
  localeInformationWide = {};
}
