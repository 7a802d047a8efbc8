#pragma once

#include <cstdint>
#include <deque>

#include "support/value_complex.h"

// The long-term flicker of one phase: the cubic mean of the short-term values of two hours.
class LongTermFlicker {
 public:
  static constexpr QDDateTimeSpan kWindow = {0, 2, 0, 0, 0, 0};

  // In order of time. `marks` is what the analyser has noted of that period.
  void Add(const QDDateTime& time, double short_term, uint16_t marks);
  // Up to the last one added; its flags tell how far it can be trusted.
  QDValueComplex Value(const QDDateTimeSpan& period) const;

 private:
  struct Sample {
    QDDateTime time;
    double value;
    uint16_t marks;
  };
  std::deque<Sample> samples_;
};
