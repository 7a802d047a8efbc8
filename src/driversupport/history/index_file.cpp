#include "driversupport/history/index_file.h"

#include "platform/system/storage/files.h"
#include "support/data_bytes.h"
#include "support/packed_date.h"

namespace {

constexpr int kEntrySize = 16;
constexpr uint32_t kNoOffset = 0xFFFFFFFF;

uint32_t Distance(uint32_t a, uint32_t b) { return a > b ? a - b : b - a; }

}  // namespace

QDWString IndexFile::PathOf(const wchar_t* data_path) {
  const std::wstring_view path(data_path);
  const size_t point = path.rfind(L'.');
  const int head = static_cast<int>(point == path.npos ? path.size() : point + 1);
  QDWString index(data_path, head);
  index += L'i';
  index += data_path + head;
  return index;
}

bool IndexFile::Create(const wchar_t* data_path) {
  const std::shared_ptr<SharedDataFile> shared = ShareDataFile(data_path);
  const std::lock_guard lock(shared->mutex);
  ++shared->index_version;
  return ReplaceFile(PathOf(data_path), {});
}

IndexEntry IndexFile::Decode(const uint8_t* bytes) const {
  if (layout_ == IndexLayout::kClosures) {
    return {{GetBig32(bytes), bytes[4], bytes[5]}, GetBig32(bytes + 6)};
  }
  return {{GetBig32(bytes), GetBig32(bytes + 4), GetBig32(bytes + 8)}, GetBig32(bytes + 12)};
}

void IndexFile::Encode(const IndexEntry& entry, uint8_t* bytes) const {
  std::fill_n(bytes, kEntrySize, 0);
  PutBig32(bytes, entry.key.date);
  if (layout_ == IndexLayout::kClosures) {
    bytes[4] = static_cast<uint8_t>(entry.key.second);
    bytes[5] = static_cast<uint8_t>(entry.key.third);
    PutBig32(bytes + 6, entry.offset);
  } else {
    PutBig32(bytes + 4, entry.key.second);
    PutBig32(bytes + 8, entry.key.third);
    PutBig32(bytes + 12, entry.offset);
  }
}

bool IndexFile::Open(const wchar_t* data_path, bool read_only) {
  Close();
  data_path_ = data_path;
  shared_ = ShareDataFile(data_path);
  read_only_ = read_only;
  const std::lock_guard lock(shared_->mutex);
  return OpenFile();
}

void IndexFile::Close() {
  file_.Close();
  in_memory_.clear();
  open_ = false;
  count_ = 0;
  first_ = last_ = {};
}

bool IndexFile::OpenFile() {
  Close();
  version_ = shared_->index_version;
  open_ = file_.Open(PathOf(data_path_), read_only_);
  if (open_) FindEnds();
  return open_;
}

void IndexFile::FindEnds() {
  if (file_.IsOpen()) count_ = static_cast<int>(file_.Length() / kEntrySize);
  first_ = last_ = {};
  for (int i = 0; i < count_ && first_.position < 0; ++i) {
    if (Entry(i, first_.entry)) first_.position = i;
  }
  for (int i = count_ - 1; i >= first_.position && last_.position < 0 && i >= 0; --i) {
    if (Entry(i, last_.entry)) last_.position = i;
  }
}

bool IndexFile::Entry(int position, IndexEntry& entry) {
  if (position < 0 || position >= count_) return false;
  if (!in_memory_.empty()) {
    entry = in_memory_[position];
    return true;
  }
  const int64_t offset = int64_t{position} * kEntrySize;
  const uint8_t* bytes = file_.ReadAhead(offset, kEntrySize);
  if (!bytes) {
    const std::lock_guard lock(shared_->mutex);
    bytes = file_.Read(offset, kEntrySize);
  }
  if (!bytes) return false;
  entry = Decode(bytes);
  return entry.offset != kNoOffset;
}

bool IndexFile::Last(IndexEntry& entry) const {
  entry = last_.entry;
  return last_.position >= 0;
}

// The first position at or behind the key between both ends, the key not being behind the last
// entry; -1 when an entry can't be read.
int IndexFile::FirstNotBefore(const IndexKey& key) {
  int low = first_.position, high = last_.position;
  while (low < high) {
    const int middle = low + (high - low) / 2;
    IndexEntry entry;
    if (!Entry(middle, entry)) return -1;
    if (entry.key < key) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return low;
}

int IndexFile::Place(const IndexKey& key) {
  if (first_.position < 0) return count_ == 0 ? 0 : -1;
  return key > last_.entry.key ? last_.position + 1 : FirstNotBefore(key);
}

int IndexFile::Search(const IndexKey& key, int mode) {
  if (first_.position < 0) return -1;
  if (key < first_.entry.key) return mode == kSearchBefore ? first_.position : -1;
  if (key > last_.entry.key) return mode == kSearchAfter ? last_.position : -1;
  const int after = FirstNotBefore(key);
  IndexEntry entry;
  if (after < 0 || !Entry(after, entry)) return -1;
  if (entry.key == key) return after;
  if (mode == kSearchAfter) return after;
  IndexEntry before;
  if (mode == kSearchExact || !Entry(after - 1, before)) return -1;
  // Packed dates, as they stand, decide which one is nearer.
  const bool nearer_after = mode == kSearchNearest && Distance(entry.key.date, key.date) <
                                                          Distance(before.key.date, key.date);
  return nearer_after ? after : after - 1;
}

QDDateTime IndexFile::TimeOf(const End& end, int base_year) const {
  if (end.position < 0) return {};
  const QDDateTime time = UnpackStdDate(end.entry.key.date, base_year);
  const bool has_fraction = layout_ == IndexLayout::kThreeNumbers && time.Valid();
  return has_fraction ? QDDateTime::FromSeconds(time.Seconds(), end.entry.key.second % 1000000)
                      : time;
}

bool IndexFile::Refresh() {
  const std::lock_guard lock(shared_->mutex);
  if (version_ != shared_->index_version) return OpenFile();
  if (file_.IsOpen() && file_.Length() / kEntrySize != count_) {
    file_.Forget();
    FindEnds();
  }
  return open_;
}

std::vector<IndexEntry> IndexFile::AllEntries() {
  std::vector<IndexEntry> entries;
  entries.reserve(count_ + 1);
  for (int i = 0; i < count_; ++i) {
    IndexEntry entry;
    if (Entry(i, entry)) entries.push_back(entry);
  }
  return entries;
}

bool IndexFile::Insert(const IndexEntry& entry, bool commit) {
  if (!open_ || read_only_) return false;
  const std::lock_guard lock(shared_->mutex);
  if (file_.IsOpen() && (last_.position < 0 || entry.key > last_.entry.key)) {
    uint8_t bytes[kEntrySize];
    Encode(entry, bytes);
    if (!file_.Write(int64_t{count_} * kEntrySize, bytes, kEntrySize, commit)) return false;
    last_ = {count_++, entry};
    if (first_.position < 0) first_ = last_;
    return true;
  }
  // An entry in between moves others: a whole new file, so that no crash loses one of them. For
  // many in a row it is written once.
  if (Has(entry.key)) return false;
  std::vector<IndexEntry> entries = AllEntries();
  const auto place = std::partition_point(entries.begin(), entries.end(),
                                          [&](const IndexEntry& e) { return e.key < entry.key; });
  entries.insert(place, entry);
  if (commit) return Store(entries) && OpenFile();
  KeepInMemory(std::move(entries));
  return true;
}

bool IndexFile::Commit() {
  const std::lock_guard lock(shared_->mutex);
  const bool is_stored = in_memory_.empty() || version_ != shared_->index_version;
  return is_stored || (Store(in_memory_) && OpenFile());
}

void IndexFile::KeepInMemory(std::vector<IndexEntry> entries) {
  Close();
  open_ = true;
  count_ = static_cast<int>(entries.size());
  in_memory_ = std::move(entries);
  FindEnds();
}

bool IndexFile::Store(const std::vector<IndexEntry>& entries) {
  std::string bytes(entries.size() * kEntrySize, '\0');
  uint8_t* at = reinterpret_cast<uint8_t*>(bytes.data());
  for (const IndexEntry& entry : entries) {
    Encode(entry, at);
    at += kEntrySize;
  }
  if (!ReplaceFile(PathOf(data_path_), bytes)) return false;
  ++shared_->index_version;
  return true;
}

void IndexFile::Rewrite(std::vector<IndexEntry> entries, bool store) {
  std::stable_sort(entries.begin(), entries.end(),
                   [](const IndexEntry& a, const IndexEntry& b) { return a.key < b.key; });
  const auto same_key = [](const IndexEntry& a, const IndexEntry& b) { return a.key == b.key; };
  entries.erase(std::unique(entries.begin(), entries.end(), same_key), entries.end());
  const std::lock_guard lock(shared_->mutex);
  if (open_ && count_ == static_cast<int>(entries.size()) && AllEntries() == entries) return;
  if (store && Store(entries) && OpenFile()) return;
  KeepInMemory(std::move(entries));
}
