#include "driversupport/logged/logger_data.h"

#include "driversupport/logged/loading_watch.h"
#include "driversupport/logged/logger_data_discriminator.h"
#include "driversupport/logged/resampling.h"

namespace {

// Longer than any period: none is known yet.
constexpr QDDateTimeSpan kNoPeriod{0, 0, 0, 0x7FFFFFFF, 0, 0};

// A year of 100 variables that are stored each minute has 53 million values, and takes 450 MB.
constexpr int64_t kMostValues = 60'000'000;

}  // namespace

struct QDLoggerData::Summary {
  Summary(const QDLoggerInfo* info, const QDDateTime& time)
      : group(info), record(group.NewRecord(time)) {}

  QDDateTime from, to;
  CRecordGroup group;
  CDataRecord record;
};

QDDateTimeSpan QDLoggerData::CRecordGroup::MinIntersampleTime() const {
  QDDateTimeSpan shortest = period_;
  QDDateTime previous;
  for (const CDataRecord& record : *this) {
    if (previous.Valid()) shortest = std::min(shortest, record.Time() - previous);
    previous = record.Time();
  }
  return shortest;
}

QDLoggerData::QDLoggerData() { groups_.push_back(std::make_unique<CRecordGroup>(&info_)); }

QDLoggerData::~QDLoggerData() = default;

void QDLoggerData::Setup(const QDLoggerInfo& info) {
  info_ = info;
  ResetRecords();
  info_.Lock();
}

bool QDLoggerData::Load(const QDDateTime& from, const QDDateTime& to) {
  bool loaded = true;
  try {
    QDLoggerDataDiscriminator by_tariff;
    bool has_filtered = false;
    for (auto variable = info_.VarsBegin(); variable != info_.VarsEnd(); ++variable) {
      if ((*variable)->Flags() & 1) has_filtered |= by_tariff.AddVariable((*variable)->Name());
    }
    for (QDDriver* driver : info_.Drivers(QDLoggerInfo::kWithoutFiltered)) {
      loaded = driver->Load(*this, from, to) && loaded;
    }
    if (has_filtered) loaded = by_tariff.Load(*this, from, to) && loaded;
  } catch (const std::exception&) {  // no memory for so much, or LoadingEnded
    loaded = false;
  }
  if (was_too_much_) groups_.front() = std::make_unique<CRecordGroup>(&info_);
  TakeRoom(0);
  return loaded;
}

void QDLoggerData::CheckRoom(int64_t more_records) {
  const int64_t records = Base().NRecords() + more_records;
  was_too_much_ = was_too_much_ || records * info_.NVars() > kMostValues;
  if (was_too_much_) throw LoadingEnded("Too many stored values at once");
  if (!LoadingWatch::IsWanted()) throw LoadingEnded("Nobody waits for the stored values");
  TakeRoom(more_records);
}

void QDLoggerData::TakeRoom(int64_t more_records) {
  int64_t records = more_records;
  for (const auto& group : groups_) records += group->NRecords();
  room_.Hold(records * info_.NVars());
}

bool QDLoggerData::SelectData(const QDDateTime& from, const QDDateTime& to) {
  const bool loaded = window_.Select(from, to, [this](const auto& begin, const auto& end) {
    ClearRecordGroups();
    return Load(begin, end);
  });
  Base().SelectData(window_.loaded_from, window_.loaded_to);
  return loaded;
}

QDLoggerData::CRecordGroup& QDLoggerData::RecordGroup(const QDDateTimeSpan& period) {
  if (period <= Period()) return Base();
  for (const auto& group : groups_) {
    if (group->Period() == period) return *group;
  }
  Base().ResetBeginEnd();
  groups_.push_back(std::make_unique<CRecordGroup>(Base(), period, &window_.selected_from));
  TakeRoom(0);
  return *groups_.back();
}

void QDLoggerData::ReleaseAllBut(const CRecordGroup& group) {
  ReleaseDrivers();
  std::erase_if(groups_, [&](const auto& other) { return other.get() != &group; });
  TakeRoom(0);
}

QDLoggerData::CDataRecord* QDLoggerData::DataRecord(const QDDateTime& from, const QDDateTime& to) {
  if (summary_ && summary_->from == from && summary_->to == to) return &summary_->record;
  summary_.reset();
  const auto records = Base().Between(from, to);
  VariableSummaries summaries;
  if (records.IsEmpty() || !summaries.Setup(info_, VariableSummaries::kAddDiscrete)) return nullptr;
  for (const CDataRecord& record : records) summaries.Add(record);
  summary_ = std::make_unique<Summary>(&info_, records.begin()->Time());
  summary_->from = from;
  summary_->to = to;
  summaries.Store(summary_->record);
  summaries.Finish();
  return &summary_->record;
}

void QDLoggerData::SetPeriod(const QDDateTimeSpan& period) {
  if (period < Period()) Base().period_ = period;
}

void QDLoggerData::UpdateSelectedMargins(const QDDateTime& from, const QDDateTime& to) {
  const bool any = Base().NRecords() > 0;
  window_.selected_from = any ? Base().Begin()->Time() : from;
  window_.selected_to = any ? (Base().End() - 1)->Time() : to;
}

void QDLoggerData::ResetRecords() {
  was_too_much_ = false;
  summary_.reset();
  groups_.clear();
  groups_.push_back(std::make_unique<CRecordGroup>(&info_));
  room_.Hold(0);
  Base().period_ = kNoPeriod;
  window_.loaded_from.Invalidate();
  window_.loaded_to.Invalidate();
}

void QDLoggerData::ClearRecordGroups() {
  summary_.reset();
  groups_.resize(1);
}
