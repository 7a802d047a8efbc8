#include "driversupport/logged/sample_summary.h"

#include <cmath>

#include "driversupport/variable.h"

void SampleSummary::Add(std::span<const double> numbers) {
  if (mode_ != kSampleAverage && mode_ != kSampleDifferential) {
    for (const double number : numbers) {
      if (!std::isnan(number)) Add(number, nullptr);
    }
    return;
  }
  // Most of what is ever summed up.
  double sum = number_;
  for (const double number : numbers) {
    if (std::isnan(number)) continue;
    sum += number;
    ++count_;
  }
  number_ = sum;
}

void SampleSummary::Add(const QDValue& value) {
  const QDValueComplex* complex = value.Complex();
  switch (mode_) {
    case kSampleMax:
    case kSampleMin:
    case kSampleAverage:
      if (!complex) return;
      flags_ |= complex->Flags();
      break;
    case kSampleFirst:
    case kSampleLast:
    case kSampleSamples:
      break;
    default:
      return;
  }
  Add(complex ? complex->Value() : 0, &value);
}

void SampleSummary::Add(double number, const QDValue* whole) {
  const bool first = count_ == 0;
  bool chosen = false;
  switch (mode_) {
    case kSampleMax:
      chosen = first || number > number_;
      break;
    case kSampleMin:
      chosen = first || number < number_;
      break;
    case kSampleLast:
    case kSampleSamples:
      chosen = true;
      break;
    case kSampleFirst:
      chosen = first;
      break;
    case kSampleAverage:
      whole_ = whole ? whole : whole_;
      number_ += number;
      break;
    case kSampleDifferential:
      number_ += number;
      break;
    case kSamplePfAverage:
      number_ += FoldPowerFactor(number);
      break;
    case kSamplePfMax:
      number = FoldPowerFactor(number);
      chosen = first || number > number_;
      break;
    case kSamplePfMin:
      number = FoldPowerFactor(number);
      chosen = first || number < number_;
      break;
    default:
      return;
  }
  if (chosen) {
    number_ = number;
    whole_ = whole;
  }
  ++count_;
}

void SampleSummary::Result(QDValue& result) const {
  switch (mode_) {
    case kSampleAverage:
      if (whole_) {
        QDValueComplex average;
        average.SetValue(number_ / count_);
        average.SetFlags(flags_);
        result.SetComplex(average);
      } else {
        result.SetNumeric(number_ / count_);
      }
      break;
    case kSamplePfAverage:
      result.SetNumeric(PowerFactorFromStd(number_ / count_));
      break;
    case kSamplePfMax:
    case kSamplePfMin:
      result.SetNumeric(PowerFactorFromStd(number_));
      break;
    default:
      if (whole_) {
        result = *whole_;
      } else {
        result.SetNumeric(number_);
      }
  }
}
