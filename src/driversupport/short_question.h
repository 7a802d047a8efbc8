#pragma once

#include "driversupport/silence.h"

// Between two turns of an instrument: whether it answers a question that changes nothing, neither
// in it nor here. It is asked again if the reply got lost; what it leaves unanswered counts for its
// next turn.
template <typename Ask>
bool AnswersBetweenTurns(Silence& silence, Ask ask) {
  constexpr int kTimes = 2;
  for (int i = 0; i < kTimes; ++i) {
    if (ask()) {
      silence.NoteIdentity();
      return true;
    }
    silence.NoteMiss();
  }
  return false;
}
