#include "driversupport/silence.h"

#include <algorithm>

void Silence::NoteValues() {
  misses_ = 0;
  is_given_up_ = is_lost_ = false;
  silent_since_ = Time::max();
}

void Silence::NoteIdentity() {
  misses_ = 0;
  is_given_up_ = false;
}

bool Silence::EndsTurn(const Line& line, bool is_identified, Time now) const {
  if (is_lost_) return misses_ >= attempts_.once_lost;
  // Asking it once more would tell nothing.
  if (is_given_up_ && now - line.patience >= line.silent_since) return true;
  const bool is_cut = line.silent_since <= now && is_identified;
  return misses_ >= (is_cut ? attempts_.on_silent_line : attempts_.usual);
}

bool Silence::GiveUp(const Line& line, Time now) {
  misses_ = 0;
  silent_since_ = std::min(silent_since_, now);
  const bool had_answered = !is_given_up_.exchange(true) && !is_lost_;
  is_lost_ |= HasLasted(line, now);
  return had_answered;
}

bool Silence::IsDue(const Line& line, Time now) const {
  return is_given_up_ && !is_lost_ && HasLasted(line, now);
}

bool Silence::HasLasted(const Line& line, Time now) const {
  return now - line.patience >= std::min(silent_since_, line.silent_since);
}
