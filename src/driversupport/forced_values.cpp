#include "driversupport/forced_values.h"

#include <algorithm>
#include <utility>

ForcedValues::Taken::Taken(ForcedValues& owner) : owner_(owner) {
  const std::lock_guard lock(owner_.mutex_);
  for (auto& [index, output] : owner_.outputs_) {
    if (!output.waits) continue;
    push_back({index, output.value});
    output.waits = false;
    output.is_written = true;
  }
}

ForcedValues::Taken::~Taken() {
  const std::lock_guard lock(owner_.mutex_);
  for (const Value& value : *this) {
    Output& output = owner_.outputs_[value.index];
    if (!std::exchange(output.is_written, false)) continue;
    output.patience = {};
    output.has_arrived = true;
  }
}

void ForcedValues::Ask(unsigned index, double value) {
  const std::lock_guard lock(mutex_);
  Output& output = outputs_[index];
  // An alarm that lasts asks for the same value each second. The time for which the instrument has
  // refused that value goes on.
  if (output.value != value) output = {.value = value};
  output.waits = true;
}

std::optional<double> ForcedValues::OnItsWay(unsigned index) const {
  const std::lock_guard lock(mutex_);
  const auto found = outputs_.find(index);
  if (found == outputs_.end()) return {};
  const Output& output = found->second;
  return output.waits || output.is_written ? std::optional(output.value) : std::nullopt;
}

bool ForcedValues::Waiting() const {
  const std::lock_guard lock(mutex_);
  return std::ranges::any_of(outputs_, [](const auto& output) { return output.second.waits; });
}

std::vector<ForcedValues::Value> ForcedValues::Missing() const {
  const std::lock_guard lock(mutex_);
  std::vector<Value> missing;
  for (const auto& [index, output] : outputs_) {
    if (output.waits && !output.has_arrived) missing.push_back({index, output.value});
  }
  return missing;
}

void ForcedValues::Retry(const Value& value) {
  const std::lock_guard lock(mutex_);
  Output& output = outputs_[value.index];
  if (!output.waits && !output.is_written) output.value = value.value;
  output.waits = true;
  output.is_written = false;
}

const wchar_t* ForcedValues::Fail(const Value& value, Failure failure, Time now) {
  // An instrument that has just started, or is being set up, may refuse what it takes a moment
  // later.
  constexpr std::chrono::seconds kPatience(10);
  // An instrument that takes no commands may leave them unanswered, and each one holds up the whole
  // line.
  constexpr int kMostUnconfirmed = 12;
  // A value that was given up may be asked for again at once, and so on for days: the log file
  // tells only this often.
  constexpr std::chrono::minutes kTellAgain(10);
  const std::lock_guard lock(mutex_);
  if (failure != kRefused) silent_ = now;
  Output& output = outputs_[value.index];
  if (!std::exchange(output.is_written, false)) return nullptr;  // another value was asked for
  if (failure == kRefused) output.has_arrived = false;
  Patience& patience = output.patience;
  if (failure == kRefused && (!patience.refused_since || *patience.refused_since <= silent_)) {
    patience.refused_since = now;
  } else if (failure == kUnconfirmed &&
             (!patience.counted || now >= *patience.counted + kPatience)) {
    ++patience.unconfirmed;
    patience.counted = now;
  }
  const bool is_refused = failure == kRefused && now >= *patience.refused_since + kPatience;
  output.waits = !is_refused && patience.unconfirmed <= kMostUnconfirmed;
  if (output.waits) return nullptr;
  patience = {};
  if (output.told && now < *output.told + kTellAgain) return nullptr;
  output.told = now;
  return is_refused ? L"refuses" : L"does not confirm";
}

void ForcedValues::NoteSilence(Time now) {
  const std::lock_guard lock(mutex_);
  silent_ = now;
  for (auto& [index, output] : outputs_) output.has_arrived = false;
}

void ForcedValues::Clear() {
  const std::lock_guard lock(mutex_);
  outputs_.clear();
}
