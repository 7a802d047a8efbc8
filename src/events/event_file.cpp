#include "events/event_file.h"

#include <algorithm>

#include "platform/system/storage/files.h"
#include "support/data_bytes.h"

namespace {

constexpr int kHeaderSize = 14;
constexpr size_t kVersionSize = 10;

// Where the fields of a record begin.
constexpr int kId = 4;
constexpr int kStatus = 20;
constexpr int kAnnotation = 21;
constexpr int kRecordSize = 26;

QDWString AnnotationPath(const QDWString& path) {
  const size_t point = path.View().rfind(L'.');
  QDWString other =
      point == std::wstring_view::npos ? path : path.Left(static_cast<int>(point) + 1);
  return other += L"dat";
}

}  // namespace

bool QDEventFile::CNewFileTemplate::Create(int file) const {
  uint8_t header[kHeaderSize] = {};
  std::copy_n(version_.begin(), std::min(version_.size(), kVersionSize), header);
  SealHeader(header, kHeaderSize, base_year_);
  return _write(file, header, kHeaderSize) == kHeaderSize;
}

QDEventFile::QDEventFile(bool) : EventRecordFile(kHeaderSize, kRecordSize, Repeats::kTaken) {}

bool QDEventFile::Create(const QDWString& path, const CNewFileTemplate& header) {
  return CreateDataFile(path, [&](int file) { return header.Create(file); });
}

bool QDEventFile::Open(const QDWString& path, bool read_only) {
  path_ = path;
  version_.clear();
  annotations_.SetPath(AnnotationPath(path_), read_only);
  const bool is_open = EventRecordFile::Open(path_, read_only);
  latest_ = EndTime();
  return is_open;
}

bool QDEventFile::OpenToAppend(const QDWString& path) {
  if (!Open(path, false)) {
    return MayBeReplaced() && Create(path, CNewFileTemplate()) && Open(path, false);
  }
  int last = NRecords() - 1;
  while (last >= 0 && !GoRecord(last)) --last;
  if (last >= 0) annotations_.KeepClearOf(GetBig32(Bytes() + kAnnotation));
  return true;
}

void QDEventFile::Close() {
  annotations_.Close();
  version_.clear();
  EventRecordFile::Close();
}

bool QDEventFile::ReadHeader(const uint8_t* header) {
  if (!EventRecordFile::ReadHeader(header)) return false;
  version_.assign(header, std::find(header, header + kVersionSize, 0));
  return true;
}

bool QDEventFile::Update() {
  if (!IsDirty()) return true;
  QDDateTime time;
  DateValue(time);
  const bool is_new = CurrentRecord() >= NRecords();
  if (is_new && latest_.Valid() && time < latest_) return InsertByTime(time);
  if (!EventRecordFile::Update()) return false;
  if (is_new) latest_ = time;
  return true;
}

void QDEventFile::StoreTogether() {
  EventRecordFile::StoreTogether();
  annotations_.StoreTogether();
}

// The annotations go first: see Complete().
bool QDEventFile::Commit() { return annotations_.Commit() && EventRecordFile::Commit(); }

bool QDEventFile::InsertByTime(const QDDateTime& time) {
  QDEventFile stored;
  std::string bytes;
  if (!stored.Open(path_, true) || !ReadFileBytes(path_, bytes)) return false;
  const int place = stored.SearchByTime(time + QDDateTimeSpan(0, 0, 0, 1, 0, 0), 1);
  const size_t offset = kHeaderSize + static_cast<size_t>(place) * kRecordSize;
  if (place < 0 || offset > bytes.size()) return false;
  Complete();
  SealBlock(Change(), kRecordSize);
  bytes.insert(offset, reinterpret_cast<const char*>(Bytes()), kRecordSize);
  return ReplaceFile(path_, bytes) && Open(path_, false) && GoRecord(place);
}

// The annotation is stored first, so that no record points to one that is missing.
void QDEventFile::Complete() {
  if (const uint32_t place = annotations_.Append(std::exchange(new_annotation_, {}))) {
    PutBig32(Change() + kAnnotation, place);
  }
}

void QDEventFile::EventId(GUID& id) const { id = GetBigGuid(Bytes() + kId); }

void QDEventFile::SetEventId(const GUID& id) { PutBigGuid(Change() + kId, id); }

int QDEventFile::EventValue() const { return Bytes()[kStatus]; }

void QDEventFile::SetEventValue(int status) { Change()[kStatus] = static_cast<uint8_t>(status); }

void QDEventFile::EventAnnotation(QDString& text) {
  text.Assign(annotations_.Read(GetBig32(Bytes() + kAnnotation)));
}

void QDEventFile::SetEventAnnotation(const QDString& text) {
  Change();
  new_annotation_ = text.View();
}

GUID GetBigGuid(const uint8_t* bytes) {
  GUID guid{GetBig32(bytes), GetBig16(bytes + 4), GetBig16(bytes + 6)};
  std::copy_n(bytes + 8, sizeof guid.Data4, guid.Data4);
  return guid;
}

void PutBigGuid(uint8_t* bytes, const GUID& guid) {
  PutBig32(bytes, guid.Data1);
  PutBig16(bytes + 4, guid.Data2);
  PutBig16(bytes + 6, guid.Data3);
  std::ranges::copy(guid.Data4, bytes + 8);
}
