#include "events/event_log.h"

#include <algorithm>

#include "driversupport/logged/month_files.h"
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
void ForEachRecordOf(QDEventFile& file, const QDDateTime& from, const QDDateTime& to, Use use) {
  for (int i = file.SearchByTime(from, 1); i >= 0 && i < file.NRecords(); ++i) {
    if (!file.GoRecord(i)) continue;
    QDDateTime time;
    file.DateValue(time);
    if (time >= to) break;
    if (time >= from) use(time);
  }
}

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

bool QDEventLog::ForEachRecord(
    const LoggedMonths& logged, const QDDateTime& start, const QDDateTime& end,
    const std::function<void(QDEventFile& file, const QDDateTime& time)>& use) const {
  QDEventFile file;
  bool found = false;
  for (const QDDateTime& month : logged.Of(name_)) {
    if (!Open(file, month)) continue;
    found = true;
    ForEachRecordOf(file, start, end, [&](const QDDateTime& time) { use(file, time); });
  }
  return found;
}

bool QDEventLog::Load(QDEventLoggerData& data, const LoggedMonths& logged, const QDDateTime& start,
                      const QDDateTime& end, bool look_back) const {
  if (!start.Valid() || !end.Valid()) return false;
  const QDEventLoggerData::CRecordGroup& records = data.RecordGroup();
  const size_t first = records.Size();
  if (look_back) SearchActivationBeforePeriod(data, start);
  const bool found =
      ForEachRecord(logged, start, end,
                    [&](QDEventFile& file, const QDDateTime& time) { Add(data, file, time); });

  // The missing ends and acknowledgements lie after the period, or before it where the clock was
  // set back.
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
  ForEachRecordOf(file, from, to, [&](const QDDateTime& time) {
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

void AppendStoredAnnotation(std::string& out, const char* tag, const QDString& stored) {
  QDString text;
  Xml2Text(text, stored);
  AppendElement(out, tag, CleanUtf8(text.View()));
}
