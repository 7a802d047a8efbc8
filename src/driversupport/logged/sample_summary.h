#pragma once

#include <cmath>

#include "driversupport/codes.h"
#include "support/value.h"

// Sums up stored values of one variable into one, as the variable's sample mode wants it. Complex
// values count by their Value(); their average is a plain one with the flags of all.
class SampleSummary {
 public:
  explicit SampleSummary(int sample_mode) : mode_(sample_mode) {}

  void Add(double value) {
    if (std::isnan(value)) return;
    if (mode_ != kSampleAverage && mode_ != kSampleDifferential) return Add(value, nullptr);
    // Most of what is ever summed up.
    number_ += value;
    ++count_;
  }
  // A value that is no number; it stays alive until Result().
  void Add(const QDValue& value);

  // Whether anything was added that the sample mode sums up.
  bool HasResult() const { return count_ > 0; }
  void Result(QDValue& result) const;
  void Reset() { *this = SampleSummary(mode_); }

 private:
  void Add(double number, const QDValue* whole);

  int mode_;
  int count_ = 0;
  double number_ = 0;               // the sum, or the one that was chosen
  const QDValue* whole_ = nullptr;  // the one that was chosen, when it is no number
  uint32_t flags_ = 0;              // of complex values
};
