#pragma once

#include <optional>
#include <unordered_map>

#include "driversupport/formulas/evaluator.h"
#include "driversupport/variable.h"
#include "driversupport/virtual/calculated_variables.h"

// What one request has in common with all that it makes its thread compute: each variable gives one
// value, however many formulas need it, and all formulas have one period and time.
class QDDriverVirtualCalculatedVariables::Reading {
 public:
  // Of the present, which has no period.
  Reading() : Reading({}, {}) {}
  // The time is that of a record; without one it is the present.
  Reading(const QDDateTime& from, const QDDateTime& to, const QDDateTime& time = {});
  ~Reading() { current_ = outer_; }
  Reading(const Reading&) = delete;
  Reading& operator=(const Reading&) = delete;

  // This thread's innermost one, or null.
  static Reading* Current() { return current_; }

  const QDDateTime from, to, time;
  std::unordered_map<const CCalculatedVariable*, std::optional<double>> values;

 private:
  static thread_local Reading* current_;
  Reading* const outer_;
};

// A variable that is computed when somebody reads it. Any thread may; one at a time computes.
class QDDriverVirtualCalculatedVariables::CCalculatedVariable : public QDDriver::CVariable {
 public:
  // The owner outlives the variable.
  CCalculatedVariable(const QDDriver& owner, const wchar_t* name, const char* title_xml,
                      int sample_mode, int measure_units, const wchar_t* formula);

  // The formula's text.
  const wchar_t* Formule() const { return evaluator_.Expr(); }

  // While the formula is not ready, each read tries to prepare it: a device may have come since.
  // Without a value the last one is 0.
  bool ReadLast(double& last) override;

  // Makes the formula ready if it gives a number, reaches only drivers that exist, and doesn't need
  // itself. The variable's flags become the uses that all it reaches have in common.
  bool PrepareFormule();
  bool IsReady() const { return ready_; }
  // Whether the formula is ready and reaches no device.
  bool IsSteady() const { return ready_ && steady_; }
  // Whether its value depends on the hour or the like.
  bool FollowsTime() const { return follows_time_; }

  // The value for a record, whose places `info` tells; false when there is none. The reading is
  // this thread's innermost one.
  bool LoadValue(const Reading& reading, const QDLoggerData::CDataRecord& record,
                 const QDLoggerInfo& info, double& value);

 private:
  std::optional<double> Evaluate(const Reading& reading);

  const QDDriver& owner_;
  std::atomic<bool> ready_{false};
  std::atomic<bool> steady_{false};
  std::atomic<bool> follows_time_{false};
  CMutex evaluating_;  // guards the evaluator, but for its text
  QDEvaluator evaluator_;
};
