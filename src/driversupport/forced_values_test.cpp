#include "driversupport/forced_values.h"

#include <gtest/gtest.h>

#include <string>

namespace {

using Time = ForcedValues::Time;
using std::chrono::seconds;

constexpr unsigned kOutput = 3;
constexpr auto kRefused = ForcedValues::kRefused;
constexpr auto kUnconfirmed = ForcedValues::kUnconfirmed;
constexpr auto kSilent = ForcedValues::kSilent;

// Writes what waits, in vain. Gives what the log file has to tell, or whether it still waits.
std::wstring Fail(ForcedValues& forced, ForcedValues::Failure failure, Time time) {
  const wchar_t* told = nullptr;
  for (const ForcedValues::Value& value : forced.Take()) told = forced.Fail(value, failure, time);
  return told ? told : forced.Waiting() ? L"waits" : L"";
}

TEST(ForcedValues, SendTheNewestRequest) {
  ForcedValues forced;
  EXPECT_FALSE(forced.Waiting());
  // On, then off, while the output shows "off": it must still go off.
  forced.Ask(kOutput, 1);
  forced.Ask(kOutput, 0);
  EXPECT_TRUE(forced.Waiting());
  {
    const auto taken = forced.Take();
    ASSERT_EQ(taken.size(), 1u);
    EXPECT_EQ(taken[0].value, 0);
    EXPECT_TRUE(forced.Take().empty());
    EXPECT_EQ(forced.OnItsWay(kOutput), 0) << "it is being written";
    forced.Retry(taken[0]);
  }
  EXPECT_EQ(forced.OnItsWay(kOutput), 0) << "it has failed";
  {
    const auto taken = forced.Take();
    forced.Ask(kOutput, 1);
    forced.Retry(taken[0]);
  }
  EXPECT_EQ(forced.Take()[0].value, 1) << "the user has changed his mind meanwhile";
  EXPECT_FALSE(forced.OnItsWay(kOutput)) << "it has arrived";
}

// An alarm that lasts asks for the same value each second.
TEST(ForcedValues, MissNoneThatIsOnlyAskedForAgain) {
  ForcedValues forced;
  forced.Ask(kOutput, 1);
  EXPECT_EQ(forced.Missing().size(), 1u);
  forced.Take();
  forced.Ask(kOutput, 1);
  EXPECT_TRUE(forced.Waiting());
  EXPECT_TRUE(forced.Missing().empty());
  Fail(forced, kUnconfirmed, Time() + std::chrono::hours(1));
  EXPECT_TRUE(forced.Missing().empty()) << "one reply got lost, or the program ends meanwhile";
  forced.NoteSilence();
  EXPECT_EQ(forced.Missing().size(), 1u) << "it may have started anew without it";
  forced.Take();
  forced.Ask(kOutput, 0);
  EXPECT_EQ(forced.Missing().size(), 1u);
}

TEST(ForcedValues, GiveUpWhatIsRefusedForLong) {
  ForcedValues forced;
  const Time begin = Time() + std::chrono::hours(1);
  struct {
    int second;
    double value;
    ForcedValues::Failure failure;
    const wchar_t* result;
  } attempts[] = {
      {0, 1, kRefused, L"waits"},     {9, 1, kRefused, L"waits"},    {10, 1, kRefused, L"refuses"},
      {11, 1, kRefused, L"waits"},    {21, 1, kRefused, L""},  // told already
      {22, 2, kRefused, L"waits"},    {31, 2, kSilent, L"waits"},    {32, 2, kRefused, L"waits"},
      {41, 2, kRefused, L"waits"},    {42, 2, kRefused, L"refuses"}, {650, 2, kRefused, L"waits"},
      {660, 2, kRefused, L"refuses"},
  };
  for (const auto& a : attempts) {
    forced.Ask(kOutput, a.value);
    EXPECT_EQ(Fail(forced, a.failure, begin + seconds(a.second)), a.result) << a.second;
  }
}

TEST(ForcedValues, GiveUpWhatIsNeverConfirmed) {
  ForcedValues forced;
  Time time = Time() + std::chrono::hours(1);
  forced.Ask(kOutput, 1);
  for (int i = 0; i < 50; ++i) EXPECT_EQ(Fail(forced, kUnconfirmed, time), L"waits") << "at once";
  for (int i = 0; i < 50; ++i) EXPECT_EQ(Fail(forced, kSilent, time += seconds(10)), L"waits");
  forced.Ask(kOutput, 2);
  int tries = 1;
  for (; Fail(forced, kUnconfirmed, time) == L"waits" && tries < 50; ++tries) time += seconds(10);
  EXPECT_EQ(tries, 13);
}

}  // namespace
