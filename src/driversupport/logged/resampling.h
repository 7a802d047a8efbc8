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
  // The places of those that are left as they are.
  const std::vector<int>& DiscretePlaces() const { return discrete_; }
  // Whether there are only such variables.
  bool AllDiscrete() const { return summed_.empty(); }

  // Its values must stay as they are until Store().
  void Add(const QDLoggerData::CDataRecord& record);
  // Puts the results into a record and begins anew.
  void Store(QDLoggerData::CDataRecord record);

 private:
  // Records whose rows follow each other. They are added together, a column at a time.
  struct Run {
    const RecordCells* cells = nullptr;
    uint32_t first_row = 0, rows = 0;
  };
  static constexpr uint32_t kLongestRun = 256;

  void AddRun();
  void AddOneByOne(int place);

  Run run_;
  std::vector<SampleSummary> summaries_;
  std::vector<int> summed_, discrete_;  // places
};
