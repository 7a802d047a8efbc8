#pragma once

#include <cstdint>
#include <optional>

// Shows for a few seconds that one of an analyser's counters of events has moved. Times are ticks
// of a millisecond.
class EventIndicator {
 public:
  // The first reading only tells where the counter stands.
  void Count(int counter, uint32_t now) {
    if (counter_ && counter != *counter_) lit_at_ = now;
    counter_ = counter;
  }
  // True when it goes out by this.
  bool Expire(uint32_t now) {
    if (!lit_at_ || now - *lit_at_ <= kHoldTime) return false;
    lit_at_.reset();
    return true;
  }
  bool IsLit() const { return lit_at_.has_value(); }

 private:
  static constexpr uint32_t kHoldTime = 5000;

  std::optional<int> counter_;
  std::optional<uint32_t> lit_at_;
};
