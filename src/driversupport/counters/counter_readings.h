#pragma once

#include <cstdint>
#include <optional>
#include <span>

// Whether a counter of so many bits says with these that it has no reading. Converters and gateways
// that have not heard their meter set all bits, or say the highest or the lowest number with a
// sign. A true counter only passes these: its next reading makes up for them.
constexpr bool IsNoReading(uint64_t bits, int width, bool has_sign = false) {
  const uint64_t all = UINT64_MAX >> (64 - width), highest = all / 2;
  // Without a sign, 16 bits may well have come to half of what they count, and stay there.
  const bool is_end = bits == highest || bits == highest + 1;
  return bits == all || (is_end && (has_sign || width > 16));
}

// More than is used in an hour: the energy of a megawatt, or the pulses of the fastest inputs.
constexpr double kEnergyAnHour = 1000, kPulsesAnHour = 100'000;

// How far a counter counts. One that falls from above the threshold has wrapped at its top. In a
// model's table each is a row: every counter that is stored has one, and loads as increases.
struct CounterRange {
  const wchar_t* variables;  // patterns of the counters' names, set apart by spaces
  double top;
  double wraps_above;
  double step = 1;  // from the top to 0
  double most_an_hour = kEnergyAnHour;
  // What earlier releases have put together of the registers of a gateway without a reading.
  std::span<const double> stored_for_none = {};
};

// That of an instrument which counts in such steps, when its table gives the steps alone.
CounterRange InSteps(CounterRange counter, double step);

// What a counter has added from one reading to the next; empty when it was reset in between.
std::optional<double> CounterIncrease(const CounterRange& counter, double previous, double current);

// One counter's stored readings in order of time, and what it has gained from each to the next.
// Nothing is counted twice, and what it gained while there was no reading counts at the next one.
class CounterReadings {
 public:
  // Some files hold 0 while a counter is off: a 0 behind another reading then is none. It may also
  // have been set back and rest, or begin anew each day where users say what a counter is: each
  // further 0 is no gain. The first ones may be of a converter that has not heard its meter yet: of
  // a user's counter they tell no reading either, of a model's none if what comes next is more than
  // can have been used.
  enum class Zero { kIsAReading, kMayBeNone, kMayBeNoneAtFirst };
  CounterReadings(const CounterRange& range, Zero zero) : range_(range), zero_(zero) {}

  // What a record holds, unless it says that there was no reading.
  std::optional<double> Known(const std::optional<double>& stored) const;

  // What has to be found among the earlier records before this reading can come next.
  enum class Search { kNothing, kReading, kNotZero };
  Search Missing(const std::optional<double>& next) const;
  // What was found, and when it was read; nothing when there is none.
  void Found(const std::optional<double>& earlier, int64_t seconds);

  // The reading of the next record, if it has one. A counter that was set to another reading since
  // the last record begins anew.
  void Next(const std::optional<double>& reading, int64_t seconds, bool was_set = false);
  // Whether it counts on there from its last reading, though there was a 0 in between.
  bool GoesOnAt(double reading) const;

  // Of the present record: what was gained in its period, and the readings at both ends of it.
  const std::optional<double>& Increase() const { return increase_; }
  const std::optional<double>& Begin() const { return begin_; }
  const std::optional<double>& End() const { return end_; }
  // The increase in a second: a gap makes the period longer.
  std::optional<double> Rate() const;
  // The reading doesn't go on from the one before.
  bool BeganAnew() const { return begin_ && end_ && !increase_; }

 private:
  CounterRange range_;
  Zero zero_;
  std::optional<double> last_;  // the reading from which it counts on
  int64_t last_seconds_ = 0;
  int64_t zero_seconds_ = 0;  // when it showed 0 last
  bool searched_ = false;
  bool doubtful_zero_ = false;  // `last_` is a 0 which earlier records may turn out to be none
  bool fell_to_zero_ = false;   // since `last_`

  std::optional<double> increase_, begin_, end_;
  int64_t seconds_ = 0;
};
