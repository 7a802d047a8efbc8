#pragma once

#include <atomic>
#include <chrono>

// Whether an instrument that does not answer is asked again, and when it is lost. The whole rule:
//
// - It is asked again at once. After two attempts in a row it is given up: its turn ends.
// - Once it has been silent for the line's patience, it gets a turn between those of two others,
//   and is lost unless it answers. From then on each turn has one attempt.
// - Where nobody on the line has answered since another one was given up, one attempt is enough.
//   All that were given up are lost once the line has been silent for its patience. A single lost
//   reply that was awaited for so long does not count as the line's silence.
// - Values end its silence. Telling what it is brings new attempts only, as a gateway can answer
//   for it.
//
// The polling thread's, but for IsGivenUp.
class Silence {
 public:
  using Time = std::chrono::steady_clock::time_point;

  // What the line knows of all its instruments.
  struct Line {
    Time silent_since;  // the first one was given up then, and none has answered; or Time::max()
    std::chrono::milliseconds patience;
  };
  // How many end a turn, where a model needs others than the rule has.
  struct Attempts {
    int usual = 2, once_lost = 1, on_silent_line = 1;
  };

  void SetAttempts(const Attempts& attempts) { attempts_ = attempts; }

  // An attempt got no answer.
  void NoteMiss() { ++misses_; }
  // It has told values, or starts.
  void NoteValues();
  // It has told what it is.
  void NoteIdentity();
  // Its last attempt was answered, and it has told values since it was given up.
  bool IsOver() const { return misses_ == 0 && silent_since_ == Time::max(); }

  // Before each attempt: whether the turn ends without it.
  bool EndsTurn(const Line& line, bool is_identified, Time now) const;
  // The turn has ended so. True when it had answered until then.
  bool GiveUp(const Line& line, Time now);
  bool IsGivenUp() const { return is_given_up_; }
  bool IsLost() const { return is_lost_; }
  // Between two turns: whether it shall have one before its own, which may be a minute away.
  bool IsDue(const Line& line, Time now) const;

 private:
  bool HasLasted(const Line& line, Time now) const;

  Attempts attempts_;
  int misses_ = 0;  // in a row, in this turn
  std::atomic<bool> is_given_up_ = false;
  bool is_lost_ = false;
  Time silent_since_ = Time::max();  // when it was given up first since it has told values
};
