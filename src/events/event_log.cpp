#include "events/event_log.h"

#include <algorithm>
#include <unordered_map>

#include "driversupport/logged/month_files.h"
#include "events/activation_mark.h"
#include "events/event_logger_data.h"
#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/xml/xml_elements.h"
#include "tools/xml/xml_text.h"

namespace {

constexpr int kFirstYear = 2000;
constexpr int kLastYear = 2063;
constexpr QDDateTime kEarliest = QDDateTime::FromSeconds(0);
constexpr QDDateTime kNoEnd;  // an invalid time is later than all

// Calls `use(time)` with each sound record current, from `from` on and before `to`.
template <typename Use>
void ForEachRecord(QDEventFile& file, const QDDateTime& from, const QDDateTime& to, Use use) {
  for (int i = file.SearchByTime(from, 1); i >= 0 && i < file.NRecords(); ++i) {
    if (!file.GoRecord(i)) continue;
    QDDateTime time;
    file.DateValue(time);
    if (time >= to) break;
    if (time >= from) use(time);
  }
}

// Follows a log's records, and forgets what is finished.
class UnfinishedActivations {
 public:
  // The next record. Those of an activation can come in any order.
  EventActivation& Add(const GUID& id, EventStatus status, const QDDateTime& time) {
    EventActivation& one = found_[id];
    if (!one.is_logged) {
      one.id = id;
      one.flags = ActivationMark(id).notify ? 0 : kEventAcknowledged;
      one.is_logged = true;
    }
    one.flags |= status;
    one.TimeOf(status) = time;
    if (status == kEventActivated && !one.Has(kEventDeactivated)) standing_.push_back(id);
    if (status == kEventDeactivated) std::erase(standing_, id);
    return one;
  }
  // The records of their ends cannot be read.
  void EndAll() {
    for (const GUID& id : standing_) found_[id].flags |= kEventDeactivated;
    standing_.clear();
  }
  void ForgetIfFinished(const EventActivation& one) {
    if (one.IsFinished()) found_.erase(GUID(one.id));
  }
  std::vector<EventActivation> InOrder() const {
    std::vector<EventActivation> all;
    for (const auto& [id, one] : found_) {
      if (one.Has(kEventActivated) && !one.IsFinished()) all.push_back(one);
    }
    std::ranges::sort(all, {}, &EventActivation::activated);
    return all;
  }

 private:
  std::unordered_map<GUID, EventActivation, GuidHash> found_;
  std::vector<GUID> standing_;  // activated and not ended: one, but for damage
};

}  // namespace

QDWString& QDEventLog::EventFileName(QDWString& out, const QDDateTime& time, int kind) const {
  if (!name_.IsEmpty() && !SafeName(name_)) return out = L"";
  return out = QDFormat(L"%s%04d\\%02d\\%s %02d-%04d.%s", QDMeridaneSetup::Get().DataPath().Text(),
                        time.Year(), time.Month(), name_.Text(), time.Month(), time.Year(),
                        kind == kAnnotations ? L"dat" : L"suc");
}

bool QDEventLog::Append(const GUID& activation, const QDDateTime& time, EventStatus status,
                        const QDString& annotation) const {
  if (time.Year() < kFirstYear || time.Year() > kLastYear) return false;
  QDWString path;
  QDEventFile file;
  if (EventFileName(path, time, kRecords).IsEmpty() || !file.OpenToAppend(path)) return false;
  if (!file.NewRecord()) return false;
  file.SetEventId(activation);
  file.SetDateValue(time);
  file.SetEventValue(status);
  file.SetEventAnnotation(annotation);
  return file.Update();
}

bool QDEventLog::Open(QDEventFile& file, const QDDateTime& month) const {
  QDWString path;
  return !EventFileName(path, month, kRecords).IsEmpty() && file.Open(path, true);
}

void QDEventLog::Add(QDEventLoggerData& data, QDEventFile& file, const QDDateTime& time) const {
  GUID activation;
  file.EventId(activation);
  QDString annotation;
  if (file.EventValue() == kEventActivated) file.EventAnnotation(annotation);
  data.AddRecord(event_, activation, time, file.EventValue(), std::move(annotation), notify_);
}

bool QDEventLog::Load(QDEventLoggerData& data, const LoggedMonths& logged, const QDDateTime& start,
                      const QDDateTime& end, bool look_back) const {
  if (!start.Valid() || !end.Valid()) return false;
  const QDEventLoggerData::CRecordGroup& records = data.RecordGroup();
  const size_t first = records.Size();
  if (look_back) SearchActivationBeforePeriod(data, start);
  QDEventFile file;
  bool found = false;
  for (const QDDateTime& month : logged.Of(name_)) {
    if (!Open(file, month)) continue;
    found = true;
    ForEachRecord(file, start, end, [&](const QDDateTime& time) { Add(data, file, time); });
  }

  // Where the clock was set back, the end of an activation lies before it.
  const struct {
    QDDateTime month, from, to;
  } places[] = {{end, end, kNoEnd},
                {MonthAway(end, 1), kEarliest, kNoEnd},
                {start, kEarliest, start},
                {MonthAway(start, -1), kEarliest, kNoEnd}};
  for (const auto& place : places) {
    const auto is_complete = [](const auto& record) { return record.IsComplete(); };
    if (std::all_of(records.Begin() + first, records.End(), is_complete)) break;
    LoadIncomplete(data, place.month, place.from, place.to);
  }
  return found;
}

void QDEventLog::LoadIncomplete(QDEventLoggerData& data, const QDDateTime& month,
                                const QDDateTime& from, const QDDateTime& to) const {
  QDEventFile file;
  if (!Open(file, month)) return;
  ForEachRecord(file, from, to, [&](const QDDateTime& time) {
    if (file.EventValue() != kEventActivated) Add(data, file, time);
  });
}

void QDEventLog::SearchActivationBeforePeriod(QDEventLoggerData& data,
                                              const QDDateTime& start) const {
  for (const QDDateTime& month : {start, MonthAway(start, -1)}) {
    QDEventFile file;
    if (!Open(file, month)) continue;
    for (int i = file.SearchByTime(start, 2); i >= 0; --i) {
      if (!file.GoRecord(i)) continue;
      QDDateTime time;
      file.DateValue(time);
      if (time >= start) continue;
      if (file.EventValue() == kEventActivated) return Add(data, file, time);
      if (file.EventValue() == kEventDeactivated) return;
    }
  }
}

LoggedMonths QDEventLog::MonthsAround(const QDDateTime& now) {
  return {MonthAway(now, -1), MonthAway(now, 1)};
}

std::vector<EventActivation> QDEventLog::Unfinished(const LoggedMonths& logged,
                                                    const QDDateTime& now) const {
  const uint16_t own = ActivationMark(event_, {}, notify_).event;
  UnfinishedActivations unfinished;
  for (const QDDateTime& month : logged.Of(name_)) {
    QDEventFile file;
    if (!Open(file, month)) unfinished.EndAll();
    for (int i = 0; i < file.NRecords(); ++i) {
      if (!file.GoRecord(i)) {
        unfinished.EndAll();
        continue;
      }
      GUID id;
      QDDateTime time;
      file.EventId(id);
      file.DateValue(time);
      const auto status = static_cast<EventStatus>(file.EventValue());
      // An event is not raised twice at a time. What lies ahead of the clock tells nothing: that
      // has been set back.
      if (status == kEventActivated && time <= now) unfinished.EndAll();
      if (ActivationMark(id).event != own) continue;
      EventActivation& one = unfinished.Add(id, status, time);
      if (status == kEventActivated) file.EventAnnotation(one.annotation);
      unfinished.ForgetIfFinished(one);
    }
  }
  return unfinished.InOrder();
}

void AppendStoredAnnotation(std::string& out, const char* tag, const QDString& stored) {
  QDString text;
  Xml2Text(text, stored);
  AppendElement(out, tag, CleanUtf8(text.View()));
}
