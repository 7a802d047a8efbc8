#pragma once

#include "tools/dates/date_time.h"

// Tells when something is due: at once, and then once in each period. Periods that the computer
// slept through are not made up for, and a clock that is set back puts nothing off.
class OncePerPeriod {
 public:
  explicit OncePerPeriod(const QDDateTimeSpan& period) : period_(period) {}

  bool IsDue(const QDDateTime& now) const { return BeginOf(now) != done_; }
  void Done(const QDDateTime& now) { done_ = BeginOf(now); }
  void Restart() { done_.Invalidate(); }

 private:
  QDDateTime BeginOf(QDDateTime time) const {
    time.AdjustToPeriod(period_);
    return time;
  }

  QDDateTimeSpan period_;
  QDDateTime done_;  // the begin of the period in which it was done last
};
