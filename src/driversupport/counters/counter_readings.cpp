#include "driversupport/counters/counter_readings.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr double kLastOf32Bits = 4'294'967'295;

}  // namespace

CounterRange InSteps(CounterRange counter, double step) {
  counter.top *= step;
  counter.wraps_above *= step;
  counter.step *= step;
  return counter;
}

std::optional<double> CounterIncrease(const CounterRange& counter, double previous,
                                      double current) {
  constexpr double kNearTheTop = 0.98;
  double top = counter.top, wraps_above = counter.wraps_above;
  // One with a sign goes on from its highest number at its lowest, and a balance may fall back.
  const double whole = top + counter.step, highest = kNearTheTop * whole / 2;
  if (previous > highest && current < -highest) return current + whole - previous;
  if (previous < -highest && current > highest) return std::nullopt;
  if (current >= previous) return current - previous;
  // Some instruments go on behind the digits that they show, up to the end of their 32 bits.
  if (previous >= top + counter.step) {
    top = kLastOf32Bits * counter.step;
    wraps_above = kNearTheTop * top;
  }
  // One that has wrapped is far below.
  if (previous <= wraps_above || current > wraps_above || previous >= top + counter.step) {
    return std::nullopt;
  }
  return current + (top - previous + counter.step);
}

std::optional<double> CounterReadings::Known(const std::optional<double>& stored) const {
  if (!stored || zero_ == Zero::kIsAReading) return stored;
  const auto is = [&stored](double number) {
    return std::abs(*stored - number) < 1e-12 * std::abs(number);
  };
  const double step = range_.step;
  if (zero_ == Zero::kMayBeNone) {
    constexpr double kHighest = 2'147'483'647;
    // Some meters give hundredths of the steps in which they count.
    const auto is_end = [&](double bits) { return is(bits * step) || is(bits * step / 100); };
    const bool is_none = is_end(kLastOf32Bits) || is_end(kHighest) || is_end(kHighest + 1) ||
                         std::ranges::any_of(range_.stored_for_none, is);
    return is_none ? std::nullopt : stored;
  }
  // Of a user's counter, all bits are set at its top, or just below 0 if it has a sign. The lowest
  // number with a sign is half of what it counts if it has none.
  const double half = (range_.top + step) / 2;
  return is(range_.top) || is(-step) || is(half - step) || is(half) || is(-half) ? std::nullopt
                                                                                 : stored;
}

CounterReadings::Search CounterReadings::Missing(const std::optional<double>& next) const {
  if (!searched_) return Search::kReading;
  return doubtful_zero_ && next && *next != 0 ? Search::kNotZero : Search::kNothing;
}

void CounterReadings::Found(const std::optional<double>& earlier, int64_t seconds) {
  const bool first = !std::exchange(searched_, true);
  doubtful_zero_ = first && zero_ != Zero::kIsAReading && earlier == 0;
  fell_to_zero_ = !first && earlier;
  if (!earlier) return;
  if (earlier == 0) zero_seconds_ = seconds;
  last_ = earlier;
  last_seconds_ = seconds;
}

void CounterReadings::Next(const std::optional<double>& reading, int64_t seconds, bool was_set) {
  begin_ = last_;
  end_ = reading;
  increase_.reset();
  seconds_ = seconds - last_seconds_;
  if (!reading) return;
  const int64_t since_zero = seconds - zero_seconds_;
  if (reading == 0) zero_seconds_ = seconds;
  // It was off, or set back to 0; the next reading tells.
  if (zero_ != Zero::kIsAReading && reading == 0 && last_.value_or(0) != 0 && !was_set) {
    if (fell_to_zero_) increase_ = 0;
    fell_to_zero_ = true;
    end_.reset();
    return;
  }
  // Behind a 0, a gateway may only now have heard its meter. Some tell what was used minutes late,
  // and the meters of large plants in steps of as much.
  constexpr int64_t kLate = 360;
  const double hours = static_cast<double>(since_zero + kLate) / 3600;
  const double most = range_.step + (zero_ == Zero::kMayBeNone ? range_.most_an_hour * hours : 0);
  const bool was_used = *reading <= most || zero_ == Zero::kIsAReading;
  if (last_ && !was_set && (last_ != 0 || was_used)) {
    increase_ = CounterIncrease(range_, *last_, *reading);
    const bool counts_from_zero =
        fell_to_zero_ && (was_used || zero_ == Zero::kMayBeNoneAtFirst) && !GoesOnAt(*reading);
    // A balance only passes 0, on its way up or down.
    if (counts_from_zero && *last_ > 0 && *reading > 0 && (!increase_ || *reading >= *last_)) {
      increase_ = reading;
    }
  }
  last_ = reading;
  last_seconds_ = seconds;
  fell_to_zero_ = false;
}

bool CounterReadings::GoesOnAt(double reading) const {
  if (last_.value_or(0) < 0) return reading < 0;
  // One that has few units a day may show as much as the day before: its first has come since.
  if (zero_ == Zero::kMayBeNoneAtFirst && reading <= range_.step) return false;
  // One that was set to 0 has a last reading next to that.
  constexpr double kNextToZero = 1e-9;
  // Back from a power cut, some go on from what they had saved a while before.
  constexpr double kSaved = 0.98;
  return last_.value_or(0) > kNextToZero && reading > kSaved * *last_;
}

std::optional<double> CounterReadings::Rate() const {
  if (!increase_ || seconds_ <= 0) return std::nullopt;
  return *increase_ / static_cast<double>(seconds_);
}
