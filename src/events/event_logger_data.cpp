#include "events/event_logger_data.h"

#include <algorithm>
#include <climits>

#include "events/event_system.h"

bool QDEventLoggerInfoVar::Lock() {
  QDEventSystem& system = QDEventSystem::Get();
  const CSingleLock lock(&system.Mutex(), TRUE);
  const QDEventDriver* const event = system.LockEvent(id_);
  log_ = event ? std::optional(event->Log()) : std::nullopt;
  return IsLocked();
}

void QDEventLoggerInfo::AddVariable(const GUID& event) {
  if (ids_.insert(event).second) events_.emplace_back(event);
}

void QDEventLoggerInfo::Lock() {
  const CSingleLock lock(&QDEventSystem::Get().Mutex(), TRUE);  // one wait for all
  for (QDEventLoggerInfoVar& event : events_) {
    if (!event.Lock()) ids_.erase(event.Id());
  }
  std::erase_if(events_, [](const QDEventLoggerInfoVar& event) { return !event.IsLocked(); });
}

void QDEventLoggerInfo::Unlock() {
  for (QDEventLoggerInfoVar& event : events_) event.Unlock();
}

void QDEventLoggerData::CRecordGroup::AddActivation(CDataRecord record) {
  const GUID id = record.RecordId();
  records_.push_back(std::move(record));
  if (early_.empty()) return;
  while (const auto early = early_.extract(id)) AddTransition(id, early.mapped());
}

void QDEventLoggerData::CRecordGroup::AddTransition(const GUID& id, const Transition& transition) {
  CDataRecord* const record = FindActivation(id);
  if (!record) {
    early_.emplace(id, transition);
    return;
  }
  (transition.kind == kEventDeactivated ? record->disable_offset_ : record->ack_offset_) =
      std::max((transition.time - record->time_).TotalSeconds(), 0);
}

QDEventLoggerData::CDataRecord* QDEventLoggerData::CRecordGroup::FindActivation(const GUID& id) {
  // The latest activation is the usual one, and needs no index.
  if (records_.size() > event_begin_ && records_.back().RecordId() == id) return &records_.back();
  for (; indexed_ < records_.size(); ++indexed_) places_[records_[indexed_].RecordId()] = indexed_;
  const auto place = places_.find(id);
  return place == places_.end() ? nullptr : &records_[place->second];
}

void QDEventLoggerData::CRecordGroup::EndEvent() {
  event_begin_ = indexed_ = records_.size();
  places_.clear();
  early_.clear();
}

void QDEventLoggerData::CRecordGroup::Sort() {
  // Sorts numbers and then moves each record once. A number has the record's second, and its place
  // from the end.
  const size_t last = records_.size() - 1;
  std::vector<uint64_t> order(records_.size());
  for (size_t i = 0; i < order.size(); ++i) {
    order[i] = uint64_t{records_[i].time_.Seconds()} << 32 | (last - i);
  }
  std::ranges::sort(order);
  std::vector<CDataRecord> sorted;
  sorted.reserve(order.size());
  for (const uint64_t key : order) {
    sorted.push_back(std::move(records_[last - static_cast<uint32_t>(key)]));
  }
  records_ = std::move(sorted);
}

bool QDEventLoggerData::CDataRecordTotalized::AddDataRecord(const CDataRecord& record) {
  if (record.EventId() != event_) return false;
  ++enable_count_;
  if (record.DisableOffset() != kNever) {
    ++disable_count_;
    duration_ += std::min<uint32_t>(record.DisableOffset(), INT_MAX - duration_);
  }
  if (notify_ && record.AckOffset() != kNever) ++ack_count_;
  return true;
}

void QDEventLoggerData::CRecordGroupTotalized::AddRecord(const CDataRecord& record) {
  const auto [place, is_new] = places_.try_emplace(record.EventId(), totals_.size());
  if (is_new) totals_.emplace_back(record.EventId(), record.Notify());
  totals_[place->second].AddDataRecord(record);
}

void QDEventLoggerData::Setup(const QDEventLoggerInfo& info) {
  info_ = info;
  info_.Lock();
}

bool QDEventLoggerData::SelectData(const QDDateTime& start, const QDDateTime& end, bool look_back) {
  records_ = {};
  totals_.reset();
  bool found_all = true;
  const LoggedMonths logged(start, end);
  for (auto event = info_.EventsBegin(); event != info_.EventsEnd(); ++event) {
    found_all = event->Log().Load(*this, logged, start, end, look_back) && found_all;
    records_.EndEvent();
  }
  records_.Sort();
  return found_all;
}

const QDEventLoggerData::CRecordGroupTotalized& QDEventLoggerData::RecordGroupTotalized() {
  if (!totals_) {
    totals_.emplace();
    for (const CDataRecord& record : records_.records_) totals_->AddRecord(record);
  }
  return *totals_;
}

void QDEventLoggerData::AddRecord(const GUID& event, const GUID& record, const QDDateTime& time,
                                  int kind, QDString annotation, bool notify) {
  if (kind == kEventActivated) {
    records_.AddActivation({event, record, time, std::move(annotation), notify});
  } else if (kind == kEventDeactivated || kind == kEventAcknowledged) {
    records_.AddTransition(record, {kind, time});
  }
}
