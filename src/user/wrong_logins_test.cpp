#include "user/wrong_logins.h"

#include <gtest/gtest.h>

#include <list>
#include <optional>

namespace {

constexpr auto kStep = WrongLogins::kRefusal;
constexpr uint32_t kHere = 1, kElsewhere = 2;
constexpr WrongLogins::Clock::time_point kBegin{std::chrono::hours(1)};

TEST(WrongLogins, AreRefusedOneAfterTheOther) {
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
    const auto turn =
        WrongLogins::Login(logins, c.address, c.name, c.is_right).Ask(kBegin + c.steps * kStep);
    EXPECT_EQ(turn.has_come, c.has_come) << c.says;
    EXPECT_EQ((turn.at - kBegin) / kStep, c.answer) << c.says;
  }
}

TEST(WrongLogins, AreAnsweredInTheOrderInWhichTheyCame) {
  WrongLogins logins;
  WrongLogins::Login guess(logins, kHere, L"ana", false), next(logins, kHere, L"ana", false),
      right(logins, kHere, L"ana", true), late(logins, kHere, L"ana", false);
  std::optional<WrongLogins::Login> given_up(std::in_place, logins, kHere, L"ana", false);
  EXPECT_TRUE(guess.Ask(kBegin).has_come);
  for (WrongLogins::Login* login : {&next, &*given_up, &right, &late}) {
    EXPECT_FALSE(login->Ask(kBegin).has_come);
  }
  EXPECT_FALSE(right.Ask(kBegin + kStep).has_come);
  EXPECT_TRUE(next.Ask(kBegin + kStep).has_come);
  given_up.reset();
  EXPECT_FALSE(late.Ask(kBegin + 2 * kStep).has_come);
  EXPECT_TRUE(right.Ask(kBegin + 2 * kStep).has_come);
  EXPECT_TRUE(late.Ask(kBegin + 2 * kStep).has_come);
}

TEST(WrongLogins, ShutNobodyOutForLong) {
  WrongLogins logins;
  for (int i = 0; i < 1000; ++i) {
    WrongLogins::Login(logins, kHere, std::to_wstring(i), false).Ask(kBegin);
  }
  EXPECT_EQ(WrongLogins::Login(logins, kHere, L"999", true).Ask(kBegin).at,
            kBegin + WrongLogins::kLongestWait);
}

TEST(WrongLogins, MakeRoomForOthersOfTheirAddress) {
  WrongLogins logins;
  std::list<WrongLogins::Login> waiting;
  std::vector<int> gone;
  const auto add = [&](uint32_t address, bool is_right) {
    const int number = static_cast<int>(waiting.size());
    waiting.emplace_back(logins, address, std::to_wstring(number), is_right,
                         [&gone, number] { gone.push_back(number); });
  };
  add(kElsewhere, false);
  add(kHere, true);
  for (int i = 0; i < WrongLogins::kMostWaiting; ++i) add(kHere, false);
  add(kHere, true);
  add(kElsewhere, false);
  EXPECT_EQ(gone, std::vector<int>());
  waiting.erase(std::next(waiting.begin(), 2));  // is answered
  add(kHere, false);
  EXPECT_EQ(gone, std::vector<int>());
  add(kHere, false);
  add(kHere, false);
  EXPECT_EQ(gone, (std::vector{3, 4}));
}

}  // namespace
