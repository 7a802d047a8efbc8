#include "user/wrong_logins.h"

#include <gtest/gtest.h>

TEST(WrongLogins, AreRefusedOneAfterTheOther) {
  constexpr auto kStep = WrongLogins::kRefusal;
  constexpr uint32_t kHere = 1, kElsewhere = 2;
  const WrongLogins::Clock::time_point begin{std::chrono::hours(1)};
  const struct {
    const char* says;
    int steps;  // from the beginning, when it asks
    uint32_t address;
    const wchar_t* name;
    bool is_right, has_come;
    int answer;  // steps from the beginning
  } cases[] = {
      {"a right one", 0, kHere, L"ana", true, true, 0},
      {"the first wrong one", 0, kHere, L"ana", false, true, 1},
      {"another with that name", 0, kHere, L"ana", false, false, 1},
      {"a right one with that name", 0, kHere, L"ana", true, false, 1},
      {"that user elsewhere", 0, kElsewhere, L"ana", true, true, 0},
      {"another user there", 0, kHere, L"bob", true, true, 0},
      {"another user's wrong one there", 0, kHere, L"bob", false, true, 2},
      {"a wrong one elsewhere", 0, kElsewhere, L"bob", false, true, 1},
      {"the next, when the first is refused", 1, kHere, L"ana", false, true, 3},
      {"a right one when all are refused", 3, kHere, L"ana", true, true, 3},
  };
  WrongLogins logins;
  for (const auto& c : cases) {
    const auto turn = logins.Take(c.address, c.name, c.is_right, begin + c.steps * kStep);
    EXPECT_EQ(turn.has_come, c.has_come) << c.says;
    EXPECT_EQ((turn.at - begin) / kStep, c.answer) << c.says;
  }
}

TEST(WrongLogins, ShutNobodyOutForLong) {
  WrongLogins logins;
  const WrongLogins::Clock::time_point now{std::chrono::hours(1)};
  for (int i = 0; i < 1000; ++i) logins.Take(1, std::to_wstring(i), false, now);
  EXPECT_EQ(logins.Take(1, L"999", true, now).at, now + WrongLogins::kLongestWait);
}
