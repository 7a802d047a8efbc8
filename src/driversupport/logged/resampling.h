#pragma once

#include "driversupport/logged/logger_data.h"
#include "driversupport/logged/sample_summary.h"

// Sums up records into one, each variable by its sample mode.
class VariableSummaries {
 public:
  // Discrete values stand for themselves at their own dates, unless they are to be added up.
  enum Discrete { kLeaveDiscrete, kAddDiscrete };

  // False when a variable has no description.
  bool Setup(const QDLoggerInfo& info, Discrete discrete);
  bool IsDiscrete(int i) const { return is_discrete_[i]; }
  // Whether there are only such variables.
  bool AllDiscrete() const;

  void Add(const QDLoggerData::CDataRecord& record);
  // Puts the results into a record and begins anew.
  void Store(QDLoggerData::CDataRecord record);

 private:
  std::vector<SampleSummary> summaries_;
  std::vector<bool> is_discrete_;
};
