#pragma once

#include <atomic>
#include <chrono>

// Whether an instrument that does not answer is asked again, and when it is lost. The whole rule:
//
// - It is asked again at once. After some attempts in a row (most models: two) it is given up: its
//   turn ends, and each later turn has fewer of them (one).
// - Where nobody on the line has answered since another one was given up, one attempt is enough.
// - It is lost once it, or the whole line, has been silent for the line's patience.
// - Values end its silence. What it is it may tell meanwhile, as a gateway can answer for it.
//
// The polling thread's, but for IsGivenUp.
class Silence {
 public:
  using Time = std::chrono::steady_clock::time_point;

  // What the line knows of all its instruments.
  struct Line {
    Time silent_since;  // the first one was given up then, and none has answered since; or
                        // Time::max()
    std::chrono::milliseconds patience;
  };

  void SetAttempts(int first, int later = 1) {
    first_ = first;
    later_ = later;
  }

  // An attempt got no answer.
  void NoteMiss() { ++misses_; }
  // It has told values, or starts.
  void NoteValues();
  // It has told what it is.
  void NoteIdentity() { given_up_ = false; }
  // Its last attempt was answered, and it has told values since it was given up.
  bool IsOver() const { return misses_ == 0 && silent_since_ == Time::max(); }

  // Before each attempt: whether the turn ends without it.
  bool EndsTurn(const Line& line, bool is_identified, Time now) const;
  // The turn has ended so. True for the first time since it has answered.
  bool GiveUp(Time now);
  bool IsGivenUp() const { return given_up_; }
  bool IsLost(const Line& line, Time now) const;

 private:
  int first_ = 2, later_ = 1;
  int misses_ = 0;  // in a row, in this turn
  std::atomic<bool> given_up_ = false;
  Time silent_since_ = Time::max();  // when it was given up first since it has told values
};
