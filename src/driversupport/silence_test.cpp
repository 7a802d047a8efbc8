#include "driversupport/silence.h"

#include <gtest/gtest.h>

namespace {

using std::chrono::seconds;

// An instrument on a line, in simulated time: each attempt that gets no answer takes a second.
struct Instrument {
  // A turn in which it leaves so many attempts unanswered. Gives how many it was asked.
  int Turn(int unanswered = 9) {
    int attempts = 0;
    for (; !silence.EndsTurn(line, is_identified, now); ++attempts, now += seconds(1)) {
      if (attempts == unanswered) return attempts;
      silence.NoteMiss();
    }
    silence.GiveUp(line, now);
    return attempts;
  }

  Silence silence;
  Silence::Line line{Silence::Time::max(), seconds(5)};
  Silence::Time now{seconds(1000)};
  bool is_identified = true;
};

}  // namespace

TEST(Silence, EndsATurnAfterSomeAttemptsInARow) {
  for (const Silence::Attempts& attempts :
       {Silence::Attempts{}, Silence::Attempts{4, 3, 1}, Silence::Attempts{2, 1, 2}}) {
    Instrument meter;
    meter.silence.SetAttempts(attempts);
    EXPECT_EQ(meter.Turn(attempts.usual - 1), attempts.usual - 1);
    meter.silence.NoteValues();
    EXPECT_EQ(meter.Turn(), attempts.usual) << "only those in a row count";
    EXPECT_TRUE(meter.silence.IsGivenUp());
    meter.now += seconds(5);
    EXPECT_EQ(meter.Turn(), attempts.usual);
    EXPECT_EQ(meter.Turn(), attempts.once_lost);

    Instrument other;
    other.silence.SetAttempts(attempts);
    other.line.silent_since = other.now;
    EXPECT_EQ(other.Turn(), attempts.on_silent_line) << "nobody answers any more";
  }
}

TEST(Silence, IsLostOnlyIfItDoesNotAnswerOnceItsPatienceIsOver) {
  Instrument meter;
  meter.Turn();
  EXPECT_FALSE(meter.silence.IsDue(meter.line, meter.now));
  meter.now += seconds(5);
  EXPECT_TRUE(meter.silence.IsDue(meter.line, meter.now));
  meter.Turn(1);
  meter.silence.NoteValues();
  EXPECT_FALSE(meter.silence.IsDue(meter.line, meter.now));

  meter.Turn();
  meter.now += seconds(5);
  meter.Turn(1);
  meter.silence.NoteIdentity();
  EXPECT_FALSE(meter.silence.IsLost());
  EXPECT_EQ(meter.Turn(), 2) << "the attempts before its answer do not count";
  EXPECT_TRUE(meter.silence.IsLost()) << "it tells what it is, and no values";
  EXPECT_FALSE(meter.silence.IsDue(meter.line, meter.now));
}

TEST(Silence, IsLostWithoutAnotherAttemptWhereTheWholeLineIsSilent) {
  Instrument meter;
  meter.Turn();
  meter.line.silent_since = meter.now;
  meter.now += seconds(5);
  EXPECT_EQ(meter.Turn(), 0);
  EXPECT_TRUE(meter.silence.IsLost());
}
