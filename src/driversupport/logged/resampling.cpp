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
  const bool follows = record.cells_ == run_.cells && record.row_ == run_.first_row + run_.rows;
  if (!follows || run_.rows == kLongestRun) {
    AddRun();
    run_ = {record.cells_, record.row_};
  }
  ++run_.rows;
}

void VariableSummaries::AddRun() {
  if (run_.rows == 0) return;
  double room[kLongestRun];
  const std::span numbers(room, run_.rows);
  for (const int i : summed_) {
    if (run_.rows > 1 && run_.cells->GetNumbers(run_.first_row, i, numbers)) {
      summaries_[i].Add(numbers);
    } else {
      AddOneByOne(i);
    }
  }
  run_ = {};
}

void VariableSummaries::AddOneByOne(int place) {
  for (uint32_t row = run_.first_row; row < run_.first_row + run_.rows; ++row) {
    if (const QDValue* other = run_.cells->Other(row, place)) {
      summaries_[place].Add(*other);
    } else if (run_.cells->IsValid(row, place)) {
      summaries_[place].Add(run_.cells->Number(row, place));
    }
  }
}

void VariableSummaries::Store(QDLoggerData::CDataRecord record) {
  AddRun();
  for (int i = 0; i < static_cast<int>(summaries_.size()); ++i) {
    if (!summaries_[i].HasResult()) continue;
    QDValue result;
    summaries_[i].Result(result);
    record.SetValue(i, result);
    summaries_[i].Reset();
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
}
