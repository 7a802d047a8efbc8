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
  for (const int i : summed_) {
    if (!record.IsValid(i)) continue;
    if (const QDValue* other = record.OtherValue(i)) {
      summaries_[i].Add(*other);
    } else {
      summaries_[i].Add(record.Value(i));
    }
  }
}

void VariableSummaries::Store(QDLoggerData::CDataRecord record) {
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
