#pragma once

#include <span>

#include "driversupport/codes.h"
#include "support/value.h"

// Sums up stored values of one variable into one, as the variable's sample mode wants it. Complex
// values count by their Value(); their average is a plain one with the flags of all.
class SampleSummary {
 public:
  explicit SampleSummary(int sample_mode) : mode_(sample_mode) {}

  // NaNs do not count.
  void Add(std::span<const double> numbers);
  void Add(double number) { Add(std::span(&number, 1)); }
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
