#include "driversupport/logged/resampling.h"

bool VariableSummaries::Setup(const QDLoggerInfo& info, Discrete discrete) {
  for (auto variable = info.VarsBegin(); variable != info.VarsEnd(); ++variable) {
    tagSVariableInfo description;
    if (!(*variable)->Info(description)) return false;
    const bool is_discrete = description.sample_mode == kSampleDiscrete;
    std::vector<int>& places = is_discrete && discrete == kLeaveDiscrete ? discrete_ : summed_;
    places.push_back(static_cast<int>(summaries_.size()));
    summaries_.emplace_back(is_discrete ? kSampleDifferential : description.sample_mode);
  }
  return true;
}

void VariableSummaries::Add(const QDLoggerData::CDataRecord& record) {
  const uint32_t row = record.row_;
  if (record.cells_ != cells_ || row != next_row_ || row % RecordCells::kStretch == 0) Finish();
  if (runs_.empty() || runs_.back().result) runs_.push_back({row, 0, {}});
  ++runs_.back().rows;
  cells_ = record.cells_;
  next_row_ = row + 1;
}

void VariableSummaries::Finish() {
  for (const int i : summed_) {
    SampleSummary& summary = summaries_[i];
    for (Run& run : runs_) {
      if (const auto numbers = cells_->Numbers(run.first_row, run.rows, i)) {
        summary.Add(*numbers);
      } else {
        AddOneByOne(run, i);
      }
      if (!run.result || !summary.HasResult()) continue;
      QDValue result;
      summary.Result(result);
      run.result->SetValue(i, result);
      summary.Reset();
    }
  }
  runs_.clear();
}

void VariableSummaries::AddOneByOne(const Run& run, int place) {
  for (uint32_t row = run.first_row; row < run.first_row + run.rows; ++row) {
    if (const QDValue* other = cells_->Other(row, place)) {
      summaries_[place].Add(*other);
    } else if (cells_->IsValid(row, place)) {
      summaries_[place].Add(cells_->Number(row, place));
    }
  }
}

QDLoggerData::CRecordGroup::CRecordGroup(const CRecordGroup& source, const QDDateTimeSpan& period,
                                         const QDDateTime* origin)
    : CRecordGroup(source.info_) {
  period_ = period;
  ResampleFrom(source, origin);
}

void QDLoggerData::CRecordGroup::ResampleFrom(const CRecordGroup& source,
                                              const QDDateTime* origin) {
  VariableSummaries summaries;
  if (!summaries.Setup(*info_, VariableSummaries::kLeaveDiscrete)) return;
  const bool has_periods = !summaries.AllDiscrete();
  QDDateTime start, end;
  for (const CDataRecord& record : source) {
    if (has_periods && (!start.Valid() || record.Time() >= end)) {
      QDDateTime next = record.Time();
      next.AdjustToPeriod(period_, origin);
      const bool goes_on = start.Valid() && next == start;
      if (start.Valid() && !goes_on) summaries.Store(NewRecord(start));
      start = next;
      end = start.PeriodEnd(period_);
      // Periods of a fixed length count anew from the origin; others go on over it.
      if (origin && start < *origin && !goes_on) end = std::min(end, *origin);
    }
    summaries.Add(record);
    for (const int i : summaries.DiscretePlaces()) {
      if (!record.IsValid(i)) continue;
      QDValue value;
      record.Value(i, value);
      NewRecord(record.Time()).SetValue(i, value);
    }
  }
  if (start.Valid()) summaries.Store(NewRecord(start));
  summaries.Finish();
}
