#include "driversupport/silence.h"

#include <algorithm>

void Silence::NoteValues() {
  misses_ = 0;
  given_up_ = false;
  silent_since_ = Time::max();
}

bool Silence::EndsTurn(const Line& line, bool is_identified, Time now) const {
  if (silent_since_ != Time::max()) return misses_ >= later_;
  const bool is_cut = line.silent_since <= now && is_identified;
  return misses_ >= (is_cut ? 1 : first_);
}

bool Silence::GiveUp(Time now) {
  misses_ = 0;
  silent_since_ = std::min(silent_since_, now);
  return !given_up_.exchange(true);
}

bool Silence::IsLost(const Line& line, Time now) const {
  return now - line.patience >= std::min(silent_since_, line.silent_since);
}
