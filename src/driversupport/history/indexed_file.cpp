#include "driversupport/history/indexed_file.h"

#include <cerrno>
#include <functional>
#include <map>

#include "platform/system/storage/files.h"

namespace {

// Has the file leave its path, with its index.
bool TakeAway(const wchar_t* path, bool (*take)(const wchar_t*)) {
  const std::shared_ptr<SharedDataFile> shared = ShareDataFile(path);
  const std::lock_guard lock(shared->mutex);
  ++shared->index_version;
  ++shared->data_version;
  _wremove(IndexFile::PathOf(path));
  return take(path);
}

}  // namespace

bool IndexedFile::Open(const wchar_t* path, bool read_only) {
  Close();
  read_only_ = read_only;
  shared_ = ShareDataFile(path);
  // Keeps others from replacing the file between the opening of its records and that of its index.
  const std::lock_guard lock(shared_->mutex);
  version_ = shared_->data_version;
  if (data_.Open(path, read_only)) {
    const bool has_header = data_.ReadHeader(path, [this] { return ReadHeader(); });
    if (has_header && OpenIndex(path)) return true;
    may_be_replaced_ = !has_header || !HasKeys();
  } else {
    may_be_replaced_ = errno == ENOENT;
  }
  Close();
  return false;
}

void IndexedFile::Close() {
  data_.Close();
  index_.Close();
  ClearHeader();
  ClearRecord();
  current_ = -1;
  dirty_ = false;
}

bool IndexedFile::ReadThrough(const wchar_t* path, bool skip_damaged,
                              const std::function<bool()>& take) {
  Close();
  read_only_ = true;
  if (!data_.Open(path, true) || !ReadHeader()) return false;
  const int64_t length = data_.Length();
  for (int64_t offset = records_begin_; offset < length;) {
    const Found found = LoadRecord(offset, offset);
    if (found == Found::kDamaged && skip_damaged) continue;
    if (found != Found::kRecord || !take()) return false;
  }
  return true;
}

bool IndexedFile::OpenIndex(const wchar_t* path) {
  const bool has_index = index_.Open(path, read_only_);
  return HasKeys() ? CoverData() : has_index;
}

// Collects the records from the offset on, and returns the place of an incomplete one, else the
// file's end.
int64_t IndexedFile::Walk(int64_t offset, std::vector<IndexEntry>& found) {
  const int64_t length = data_.Length();
  while (offset < length) {
    int64_t next = length;
    IndexEntry entry;
    const Found state = LoadRecord(offset, next);
    if (state == Found::kIncomplete) break;
    if (state == Found::kRecord && RecordKey(entry.key) && offset < UINT32_MAX) {
      entry.offset = static_cast<uint32_t>(offset);
      found.push_back(entry);
    }
    offset = next;
  }
  ClearRecord();
  return offset;
}

// Returns what Walk does.
int64_t IndexedFile::RebuildIndex() {
  const std::lock_guard lock(shared_->mutex);
  data_.Forget();
  std::vector<IndexEntry> entries;
  const int64_t end = Walk(records_begin_, entries);
  current_ = -1;
  index_.Rewrite(std::move(entries), version_ == shared_->data_version);
  return end;
}

// Whether the entry can be read, and is that of the record at its place.
bool IndexedFile::Agrees(int position) {
  IndexEntry entry;
  IndexKey key;
  int64_t next;
  return index_.Entry(position, entry) && LoadRecord(entry.offset, next) == Found::kRecord &&
         RecordKey(key) && key == entry.key;
}

// A damaged entry that misleads a search draws it to its own side, so only the neighbours of what
// is found need a look.
int IndexedFile::Search(const IndexKey& key, int mode) {
  // Looking at the neighbours would drop the values of the current record that are not stored yet.
  if (dirty_ || NRecords() == 0) return index_.Search(key, mode);
  const int place = index_.Place(key);
  const auto is_sound = [&](int at) { return at < 0 || at >= NRecords() || Agrees(at); };
  const int current = std::exchange(current_, -1);
  if (place < 0 || !is_sound(place - 1) || !is_sound(place)) RebuildIndex();
  ClearRecord();
  GoRecord(current);
  return index_.Search(key, mode);
}

// Where the last record ends that the index knows; -1 without a sound index.
int64_t IndexedFile::IndexedEnd(int64_t length) {
  if (!index_.IsOpen()) return -1;
  const int records = CountRecords(length);
  if (records >= 0 && records != index_.Count()) return -1;
  int64_t end = records_begin_;
  IndexEntry entry;
  if (index_.Count() == 0) return end;
  // The ends tell the file's time without a look at a record.
  if (!Agrees(0) || !Agrees(index_.Count() - 1) || !index_.Last(entry)) return -1;
  if (LoadRecord(entry.offset, end) != Found::kRecord) return -1;
  if (end == length) return end;
  // The latest record need not be the one stored last.
  uint32_t last_offset = entry.offset;
  for (int i = 0; i < index_.Count(); ++i) {
    if (index_.Entry(i, entry)) last_offset = std::max(last_offset, entry.offset);
  }
  return LoadRecord(last_offset, end) == Found::kRecord ? end : -1;
}

// Makes sure that the index knows all records. A crash leaves a whole one at the end that is not in
// the index, or an incomplete one, which a writer cuts off: later ones must not follow it.
bool IndexedFile::CoverData() {
  const int64_t length = data_.Length();
  int64_t end = IndexedEnd(length), next;
  if (end == length) return true;
  const bool only_torn = end >= 0 && LoadRecord(end, next) == Found::kIncomplete;
  if (!only_torn) end = RebuildIndex();
  return end >= length || read_only_ || data_.Cut(end);
}

bool IndexedFile::GoRecord(int record, bool rebuild) {
  if (!IsOpen() || record < 0 || record >= NRecords()) return false;
  if (record == current_ && !dirty_) return true;
  IndexEntry entry;
  const bool has_entry = index_.Entry(record, entry);
  current_ = -1;
  dirty_ = false;
  int64_t next;
  bool found = has_entry && LoadRecord(entry.offset, next) == Found::kRecord;
  if (has_entry && !found) {
    // The bytes may have been read ahead while the record was being written.
    data_.Forget();
    found = LoadRecord(entry.offset, next) == Found::kRecord;
  }
  IndexKey key;
  const bool meant = found && RecordKey(key) && key == entry.key;
  if (!meant && rebuild && HasKeys()) {
    RebuildIndex();
    return GoRecord(record, false);
  }
  if (found) {
    current_ = record;
  } else {
    ClearRecord();
  }
  return found;
}

bool IndexedFile::NewRecord() {
  if (read_only_) return false;
  ClearRecord();
  current_ = -1;
  dirty_ = false;
  return true;
}

bool IndexedFile::Store(bool commit) {
  if (!dirty_) return true;
  IndexEntry entry;
  std::vector<uint8_t> bytes;
  if (read_only_ || !IsOpen() || !RecordKey(entry.key) || !RecordBytes(bytes)) return false;
  const std::lock_guard lock(shared_->mutex);
  if (version_ != shared_->data_version || !index_.Refresh() || index_.Has(entry.key)) return false;
  // An entry between others makes the index write itself anew, and what it cannot read would be
  // lost.
  if (IndexEntry last; index_.Last(last) && entry.key < last.key && !index_.IsReadable()) {
    RebuildIndex();
    if (index_.Has(entry.key)) return false;
  }
  const int64_t offset = data_.Length();
  if (offset < records_begin_ || offset >= UINT32_MAX) return false;
  entry.offset = static_cast<uint32_t>(offset);
  // The record goes first: a reader never meets an index entry without its record.
  if (!data_.Write(offset, bytes.data(), bytes.size(), commit)) return false;
  if (!index_.Insert(entry, commit)) {
    data_.Cut(offset);
    return false;
  }
  dirty_ = false;
  return true;
}

bool IndexedFile::Commit() {
  if (!data_.Commit()) return false;
  const std::lock_guard lock(shared_->mutex);
  return version_ != shared_->data_version || index_.Commit();
}

bool IndexedFile::RemoveRecords(const wchar_t* path, int begin, int end) {
  const std::lock_guard lock(shared_->mutex);
  if (version_ != shared_->data_version) return false;
  std::map<int64_t, int64_t> places;  // where each begins, and the next one
  for (int i = begin; i < end; ++i) {
    IndexEntry entry;
    if (!index_.Entry(i, entry)) return false;
    if (LoadRecord(entry.offset, places[entry.offset]) != Found::kRecord) return false;
  }
  Close();
  const ScopedFile former(_wopen(path, O_RDONLY));
  return former.IsOpen() && SwapFile(path, [&](int file) {
           int64_t from = 0;
           for (const auto& [offset, next] : places) {
             if (!CopyBytes(former, from, offset, file)) return false;
             from = next;
           }
           return CopyBytes(former, from, _filelength(former), file);
         });
}

bool IndexedFile::DeleteFileW(const wchar_t* path) { return TakeAway(path, &::DeleteFileW); }

bool IndexedFile::SwapFile(const wchar_t* path, const std::function<bool(int file)>& write) {
  const std::shared_ptr<SharedDataFile> shared = ShareDataFile(path);
  const std::lock_guard lock(shared->mutex);
  return ReplaceFileInPieces(path, [&](int file) {
    if (!write(file)) return false;
    // Whoever opens the file next builds its index anew. The old index goes before the file is
    // replaced, so that a crash in between cannot leave the new file with it.
    if (_wremove(IndexFile::PathOf(path)) != 0 && errno != ENOENT) return false;
    ++shared->index_version;
    ++shared->data_version;
    return true;
  });
}

bool IndexedFile::RenameFile(const wchar_t* path) { return TakeAway(path, &MoveAside); }

bool IndexedFile::CreateFile(const wchar_t* path,
                             const std::function<bool(int file)>& write_header) {
  const std::shared_ptr<SharedDataFile> shared = ShareDataFile(path);
  const std::lock_guard lock(shared->mutex);
  ++shared->data_version;
  return CreateDataFile(path,
                        [&](int file) { return write_header(file) && IndexFile::Create(path); });
}
