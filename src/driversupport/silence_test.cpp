#include "driversupport/silence.h"

#include <gtest/gtest.h>

namespace {

using std::chrono::seconds;

// An instrument that is asked twice a second until its turn ends, and how often that was.
struct Asked {
  int Turn(const Silence::Line& line, int unanswered) {
    int attempts = 0;
    for (; attempts < unanswered && !silence.EndsTurn(line, true, now); ++attempts) {
      silence.NoteMiss();
      now += std::chrono::milliseconds(500);
    }
    if (silence.EndsTurn(line, true, now)) silence.GiveUp(now);
    return attempts;
  }

  Silence silence;
  Silence::Time now{seconds(1000)};
};

}  // namespace

TEST(Silence, EndsATurnAfterSomeAttemptsInARow) {
  const Silence::Line line{Silence::Time::max(), seconds(5)};
  const Silence::Line cut{Silence::Time(seconds(900)), seconds(5)};
  for (const auto& [first, later] : {std::pair(2, 1), std::pair(4, 3)}) {
    Asked meter, other;
    meter.silence.SetAttempts(first, later);
    EXPECT_EQ(meter.Turn(line, first - 1), first - 1);
    EXPECT_FALSE(meter.silence.IsGivenUp());
    meter.silence.NoteValues();
    EXPECT_EQ(meter.Turn(line, 9), first) << "only those in a row count";
    EXPECT_EQ(meter.Turn(line, 9), later);
    meter.silence.NoteValues();
    EXPECT_EQ(meter.Turn(line, 9), first);

    other.silence.SetAttempts(first, later);
    EXPECT_EQ(other.Turn(cut, 9), 1) << "nobody answers any more";
  }
}
