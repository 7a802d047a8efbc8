#include "driversupport/connections/late_replies.h"

#include <gtest/gtest.h>

namespace {

using Request = LateReplies::Request;
using std::chrono::milliseconds;
using std::chrono::seconds;

constexpr milliseconds kReplyTime(750);

// The replies to readings of one length begin the same.
Request Reading(int address, int count = 1, bool for_more = false) {
  return {{1, 4, char(address), char(count)}, {1, 4, char(2 * count)}, for_more};
}
Request Command(int address, int value) {
  const std::string bytes = {1, 6, char(address), char(value)};
  return {bytes, bytes};
}

// One station at simulated time.
class LateRepliesTest : public testing::Test {
 protected:
  void Ask(const Request& request) {
    late_.NoteRequest(request, kReplyTime, milliseconds(0), now_);
  }
  bool Answer(const Request& request, bool refusal = false) {
    return late_.NoteReply(request, refusal, now_);
  }
  bool Mistakable(const Request& request) { return late_.CanPassFor(request, now_); }

  LateReplies late_;
  LateReplies::Time now_{seconds(1000)};
};

TEST_F(LateRepliesTest, MayBeTakenOnlyForAnotherRequestWhoseReplyBeginsTheSame) {
  Ask(Reading(32));
  Ask(Command(5, 1));
  const struct {
    const char* what;
    Request request;
    bool mistakable;
  } cases[] = {
      {"the same again", Reading(32), false},
      {"another register", Reading(41), true},
      {"two registers", Reading(41, 2), false},
      {"the same command", Command(5, 1), false},
      {"another value", Command(5, 0), false},
      {"of a length that is not known", {"?", {1, 4}}, true},
  };
  for (const auto& c : cases) EXPECT_EQ(Mistakable(c.request), c.mistakable) << c.what;

  now_ += kReplyTime + seconds(3);
  EXPECT_TRUE(Mistakable(Reading(41)));
  now_ += milliseconds(1);
  EXPECT_FALSE(Mistakable(Reading(41))) << "it does not come any more";
}

TEST_F(LateRepliesTest, ComeInTheOrderOfTheirRequests) {
  Ask(Reading(32));
  Ask(Reading(41, 2));
  EXPECT_TRUE(Answer(Reading(41, 2)));
  EXPECT_FALSE(Mistakable(Reading(50))) << "the first one was lost";

  Ask(Reading(32));
  Ask(Reading(32));
  EXPECT_TRUE(Answer(Reading(32)));
  EXPECT_TRUE(Mistakable(Reading(50))) << "the second one may still come";
}

TEST_F(LateRepliesTest, ComeOneAfterTheOtherWhenTheLineWasStuck) {
  Ask(Reading(32));
  now_ += seconds(5);
  EXPECT_FALSE(Mistakable(Reading(41))) << "a silent line is not waited for";
  Ask(Reading(41));
  EXPECT_FALSE(Answer(Reading(41))) << "this is the first one's";
  Ask(Reading(41));
  EXPECT_TRUE(Answer(Reading(41)));
  EXPECT_TRUE(Mistakable(Reading(50))) << "it was asked twice";
  Ask(Reading(50, 2));
  EXPECT_TRUE(Answer(Reading(50, 2)));
  EXPECT_FALSE(Mistakable(Reading(50))) << "now all have come";

  Ask(Reading(32));
  now_ += seconds(4);
  Ask(Reading(41));
  EXPECT_TRUE(Answer(Reading(41))) << "only one was lost";

  Ask(Reading(41));
  now_ += seconds(6);
  Mistakable(Reading(32));
  Ask(Reading(32));
  EXPECT_FALSE(Answer(Reading(32))) << "this one had been answered before, and was asked again";
}

TEST_F(LateRepliesTest, RefuseTheFirstRequestForMore) {
  Ask(Reading(32));
  Ask(Reading(41, 2, true));
  Ask(Reading(41));
  EXPECT_FALSE(Answer(Reading(41), true));
  Ask(Reading(41));
  EXPECT_TRUE(Answer(Reading(41), true));
}

TEST_F(LateRepliesTest, MayHaveComeTwiceWhereAllBeginTheSame) {
  const auto read = [&](const Request& request) {
    now_ += seconds(1);
    const bool mistakable = Mistakable(request);
    Ask(request);
    EXPECT_TRUE(Answer(request));
    return mistakable;
  };
  const auto checks = [&](const Request& one, const Request& other) {
    int checks = 0;
    for (int i = 0; i < 15; ++i) checks += read(one) + read(other);
    return checks;
  };
  EXPECT_EQ(checks(Reading(32), Reading(41, 2)), 0);
  EXPECT_EQ(checks(Reading(32), Reading(32)), 0);
  EXPECT_EQ(checks(Reading(32), Reading(41)), 3) << "each ten seconds or so";
}

}  // namespace
