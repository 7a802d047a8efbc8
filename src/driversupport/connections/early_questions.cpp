#include "driversupport/connections/early_questions.h"

#include <algorithm>
#include <utility>

void EarlyQuestions::BeginPass(Milliseconds last_pass, int devices) {
  constexpr Milliseconds kLong(26'000);
  constexpr int kFifth = 5;  // of the pass with them: it then takes a quarter longer
  asked_.resize(devices);
  // One with a record tells nothing of the next.
  const Milliseconds pass = std::min(last_pass, std::exchange(pass_before_, last_pass));
  // The mean one: where some answer much sooner than others, the pass would grow and grow.
  const Milliseconds mean = answers_ == 0 ? kUnknown : asking_ / answers_;
  // A reply may have got lost.
  const Milliseconds question = std::min(mean, std::exchange(question_before_, mean));
  asking_ = {};
  answers_ = silent_ = 0;
  const int64_t affordable =
      question == kUnknown ? 1 : pass / question / std::max(devices, 1) / kFifth;
  const auto questions = static_cast<int>(std::min(std::max(affordable, int64_t{1}), pass / kLong));
  // Some more where several are late.
  most_ = affordable > 0 ? questions + 2 : 0;
  left_ = 1;  // tells how long they take now
  // After the start the others wait for their first values.
  if (last_pass == Milliseconds(0)) most_ = left_ = 0;
  // A little sooner: the next chance comes only after another turn.
  longest_ = questions == 0 ? kLong : pass * 19 / 20 / (questions + 1);
  // Who has its turn within a fifth of that can wait for it.
  soon_ = std::max(1, devices / 5 / (questions + 1));
}

void EarlyQuestions::NoteTurn(int device, Time now) {
  turn_ = device;
  asked_[device] = now;
  if (most_ > 0) left_ = most_;
  pause_ = std::max(pause_ - 1, 0);
}

std::optional<int> EarlyQuestions::Next(Time now, bool is_after_record) {
  constexpr Milliseconds kLongestAfterRecord(21'000);
  if (left_ == 0 || pause_ > 0) return {};
  Time before = now - (is_after_record ? std::min(longest_, kLongestAfterRecord) : longest_);
  std::optional<int> longest_ago;
  const int devices = static_cast<int>(asked_.size());
  for (int i = soon_ + 1; i < devices; ++i) {
    const int device = (turn_ + i) % devices;
    if (asked_[device] >= before) continue;
    before = asked_[device];
    longest_ago = device;
  }
  if (!longest_ago) return {};
  asked_[*longest_ago] = now;
  --left_;
  return longest_ago;
}

void EarlyQuestions::NoteAnswer(Milliseconds took) {
  asking_ += std::max(took, Milliseconds(1));
  ++answers_;
}
