#include "driversupport/devices/quality/long_term_flicker.h"

namespace {

constexpr uint32_t kTooFew = 1, kTooMany = 2, kUneven = 4;
// By the bits of the analyser's marks.
constexpr uint32_t kMarkFlags[] = {0x40, 0x08, 0x10, 0x20};

}  // namespace

void LongTermFlicker::Add(const QDDateTime& time, double short_term, uint16_t marks) {
  samples_.push_back({time, short_term, marks});
  while (time - samples_.front().time >= kWindow) samples_.pop_front();
}

QDValueComplex LongTermFlicker::Value(const QDDateTimeSpan& period) const {
  const auto count = static_cast<int>(samples_.size());
  const int expected = kWindow.TotalSeconds() / std::max(period.TotalSeconds(), 1);
  uint32_t flags = count < expected ? kTooFew : count > expected ? kTooMany : 0;
  double cubes = 0;
  for (int i = 0; i < count; ++i) {
    const Sample& sample = samples_[i];
    cubes += sample.value * sample.value * sample.value;
    if (i > 0 && sample.time - samples_[i - 1].time != period) flags |= kUneven;
    for (int bit = 0; bit < std::ssize(kMarkFlags); ++bit) {
      if (sample.marks >> bit & 1) flags |= kMarkFlags[bit];
    }
  }
  QDValueComplex flicker;
  flicker.SetValue(std::cbrt(cubes / count));
  flicker.SetFlags(flags);
  return flicker;
}
