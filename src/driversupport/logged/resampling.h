#pragma once

#include <optional>

#include "driversupport/logged/logger_data.h"
#include "driversupport/logged/sample_summary.h"

// Sums up records into others, each variable by its sample mode.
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

  // Its values must stay as they are until Finish().
  void Add(const QDLoggerData::CDataRecord& record);
  // Ends a sum of at least one record, which `result` has after Finish(), and begins the next.
  void Store(const QDLoggerData::CDataRecord& result) { runs_.back().result = result; }
  void Finish();

 private:
  // Records whose rows follow each other.
  struct Run {
    uint32_t first_row, rows;
    std::optional<QDLoggerData::CDataRecord> result;  // of a sum that ends here
  };

  void AddOneByOne(const Run& run, int place);

  // Of one stretch, each right behind the other: they are read a column at a time, as they lie.
  std::vector<Run> runs_;
  const RecordCells* cells_ = nullptr;
  uint32_t next_row_ = 0;
  std::vector<SampleSummary> summaries_;
  std::vector<int> summed_, discrete_;  // places
};
