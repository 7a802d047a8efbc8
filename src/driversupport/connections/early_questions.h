#pragma once

#include <chrono>
#include <climits>
#include <optional>
#include <vector>

// Whom a line asks between two turns whether it is there: where a pass takes long, one that has
// died would else be noticed a whole pass later.
//
// Each is asked about halfway between two of its turns, or more often where the pass is very long;
// not where it would take more than about a quarter longer. After a record each instrument is told
// to begin its extremes anew, which takes up to a third longer: they are asked more often
// meanwhile.
//
// The polling thread's. Devices are known by their places on the line.
class EarlyQuestions {
 public:
  using Time = std::chrono::steady_clock::time_point;
  using Milliseconds = std::chrono::milliseconds;

  void BeginPass(Milliseconds last_pass, int devices);
  void NoteTurn(int device, Time now);
  // After a turn: who is to be asked now, if any.
  std::optional<int> Next(Time now, bool is_after_record);
  // A question and its answer took so long.
  void NoteAnswer(Milliseconds took);
  // One left its question unanswered for long. After two in a pass nobody is asked until each has
  // had a turn.
  void NoteSilence() {
    if (++silent_ > 1) pause_ = static_cast<int>(asked_.size());
  }

 private:
  static constexpr Milliseconds kUnknown{INT_MAX};

  std::vector<Time> asked_;  // in its turn or between
  int turn_ = 0;             // whose it was last
  int left_ = 0;             // questions after this turn
  int most_ = 0;             // after each; 0 where they take too long
  int silent_ = 0;           // questions of this pass that were left unanswered for long
  int pause_ = 0;            // for so many turns
  int soon_ = 1;             // so many have their turn soon enough
  Milliseconds longest_{};   // that the others may wait
  Milliseconds pass_before_ = kUnknown;
  Milliseconds asking_{};  // all answered questions of this pass together
  int answers_ = 0;
  Milliseconds question_before_ = kUnknown;  // the mean one of the pass before
};
