#include "migration/event_logs.h"

#include <set>

#include "events/event_file.h"
#include "events/event_log.h"
#include "migration/old_event_file.h"
#include "migration/steps.h"
#include "platform/system/text/locale.h"
#include "support/packed_date.h"
#include "tools/guid.h"
#include "tools/xml/xml_text.h"

using namespace migration;

namespace {

constexpr int kBaseYear = 2000;

// After this mark follow the texts, each behind its length of two bytes.
constexpr std::string_view kAnnotationsMark = "ANNOTATIONS";

bool ReadMarkedFile(const wchar_t* path, std::string_view mark, std::string& bytes) {
  if (ReadFileBytes(path, bytes) && bytes.starts_with(mark)) return true;
  if (Exists(path)) LogUnreadable(path);
  bytes.clear();
  return false;
}

// UTF-8, whether it was that or the code page of old releases.
QDString LoadAnnotation(std::string_view file, size_t place) {
  constexpr size_t kLengthSize = 2;
  if (place == 0 || place + kLengthSize > file.size()) return {};
  const size_t length = GetBig16(reinterpret_cast<const uint8_t*>(&file[place]));
  std::string_view text = file.substr(place + kLengthSize, length);
  if (text.size() < length) return {};
  text = text.substr(0, text.find('\0'));
  return IsCleanUtf8(text) ? QDString(text) : QDString(WideToUtf8(SystemAnsiToWide(text)));
}

// Not valid when no log can hold it.
QDDateTime TimeOf(const QDDateTime& month, uint32_t seconds) {
  if (!month.Valid() || seconds >= QDDateTime::kInvalid - month.Seconds()) return {};
  const QDDateTime time = QDDateTime::FromSeconds(month.Seconds() + seconds);
  return IsStdDate(PackStdDate(time, kBaseYear)) ? time : QDDateTime();
}

// What tells a record from others.
using Key = std::tuple<QDDateTime, QDWString, int>;

std::multiset<Key> KeysOf(QDEventFile& file) {
  std::multiset<Key> keys;
  for (int i = 0; i < file.NRecords(); ++i) {
    if (!file.GoRecord(i)) continue;
    QDDateTime time;
    GUID id;
    file.DateValue(time);
    file.EventId(id);
    keys.emplace(time, guidtow(id), file.EventValue());
  }
  return keys;
}

}  // namespace

struct QDTransformEventsFilesTo27::Record {
  // A record is stored also when its annotation is not, so that is read back.
  bool AppendTo(QDEventFile& file) const {
    if (!file.NewRecord()) return false;
    file.SetEventId(id);
    file.SetDateValue(time);
    file.SetEventValue(status);
    file.SetEventAnnotation(annotation);
    if (!file.Update()) return false;
    QDString stored;
    file.EventAnnotation(stored);
    return stored.IsEmpty() == annotation.IsEmpty();
  }

  GUID id;
  QDDateTime time;
  int status;
  QDString annotation;
};

void QDTransformEventsFilesTo27::Transform() {
  XmlDocument events;
  events.Load(CfgFilePath(kEventsFile));
  for (const XmlNode* event : ChildrenAt(events.Root(), L"events", L"event")) {
    names_.try_emplace(guidtow(wtoguid(event->Value(L"id"))), event->Value(L"name"));
  }
  // The files of a month share its annotations.
  std::map<FileMonth, std::vector<QDWString>> months;
  for (const QDWString& name : FilesOf(QDMeridaneSetup::Get().DataPath(), L"Events*.eve")) {
    months[FileMonth(TitleOf(name))].push_back(DataFilePath(name));
  }
  for (const auto& [month, paths] : months) {
    const QDWString annotations_path =
        DataFilePath(QDFormat(L"Annotations %02d-%04d.dat", month.month, month.year));
    std::string annotations;
    bool is_used_up = ReadMarkedFile(annotations_path, kAnnotationsMark, annotations);
    for (const QDWString& path : paths) {
      if (next_file_) next_file_(path);
      if (TransformFile(path, month.year, month.month, annotations)) {
        journal_.Remove(path);
      } else {
        Log(L"\"%s\" stays: not all that it holds could be converted", path);
        is_used_up = false;
      }
    }
    if (is_used_up) journal_.Remove(annotations_path);
  }
}

bool QDTransformEventsFilesTo27::TransformFile(const QDWString& path, int year, int month,
                                               std::string_view annotations) {
  using Old = old_event_file::Record;
  const QDDateTime start(year, month, 1, 0, 0, 0, 0, 0);
  std::string bytes;
  if (!start.Valid() || !ReadMarkedFile(path, old_event_file::kMark, bytes)) return false;

  bool is_whole = true;
  std::map<QDWString, std::vector<Record>> by_name;
  for (size_t at = old_event_file::kHeaderSize; at + Old::kSize <= bytes.size(); at += Old::kSize) {
    const Old old = Old::Read(reinterpret_cast<const uint8_t*>(&bytes[at]));
    const auto event = names_.find(guidtow(old.event));
    const QDDateTime time = TimeOf(start, old.seconds);
    if (event == names_.end() || !time.Valid()) {
      is_whole = false;
      continue;
    }
    by_name[event->second].push_back(
        {old.activation, time, old.status, LoadAnnotation(annotations, old.annotation)});
  }
  for (auto& [name, records] : by_name) {
    const QDEventLog log({}, name, false);
    QDWString log_path, texts_path;
    log.EventFileName(log_path, start, QDEventLog::kRecords);
    log.EventFileName(texts_path, start, QDEventLog::kAnnotations);
    if (log_path.IsEmpty() || !IsPossiblePath(log_path)) {
      is_whole = false;
      continue;
    }
    journal_.WillChange(log_path);
    journal_.WillChange(texts_path);
    is_whole &= AddToLog(log_path, records);
  }
  return is_whole;
}

bool QDTransformEventsFilesTo27::AddToLog(const QDWString& path, std::vector<Record>& records) {
  const bool existed = Exists(path);
  QDEventFile file;
  if (!file.OpenToAppend(path)) {
    if (existed && file.MayBeReplaced()) return false;  // damaged, and not ours to replace
    Fail(path);
  }
  std::multiset<Key> present = KeysOf(file);
  file.StoreTogether();
  // A log is kept in order of time; each record out of it would have the file written anew.
  std::ranges::stable_sort(records, {}, &Record::time);
  for (const Record& record : records) {
    const bool is_there =
        !present.extract({record.time, guidtow(record.id), record.status}).empty();
    if (!is_there && !record.AppendTo(file)) Fail(path);
  }
  if (!file.Commit()) Fail(path);
  return true;
}
