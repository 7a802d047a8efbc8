#include "tools/texts/string_table.h"

#include <algorithm>

#include "platform/system/storage/files.h"
#include "tools/crc16.h"

namespace {

constexpr size_t kCountSize = 2;
constexpr size_t kRecordSize = 8;
constexpr size_t kCheckSize = 2;

uint32_t BigEndian(std::string_view bytes, size_t at, size_t count) {
  uint32_t value = 0;
  for (size_t i = 0; i < count; ++i) value = value << 8 | static_cast<uint8_t>(bytes[at + i]);
  return value;
}

// The part of the file that a record names, up to a zero byte; without data when the file is
// shorter.
std::string_view TextAt(std::string_view file, uint32_t offset, uint32_t size) {
  if (offset > file.size() || size > file.size() - offset) return {};
  const std::string_view text = file.substr(offset, size);
  return text.substr(0, text.find('\0'));
}

QDStringTableFile& ProcessTable() {
  static QDStringTableFile table;
  return table;
}

}  // namespace

bool QDStringTableFile::SetFile(const wchar_t* path) {
  entries_.clear();
  bytes_.clear();
  if (!ReadFileBytes(path, bytes_) || bytes_.size() < kCountSize) return false;
  const size_t count = BigEndian(bytes_, 0, kCountSize);
  if (count == 0) return true;
  const size_t checked = kCountSize + count * kRecordSize;
  if (bytes_.size() < checked + kCheckSize) return false;
  QDCRC16 crc;
  crc.Add(bytes_.data(), checked);
  if (crc.Value() != static_cast<int>(BigEndian(bytes_, checked, kCheckSize))) return false;

  entries_.reserve(count);
  for (size_t at = kCountSize; at < checked; at += kRecordSize) {
    entries_.push_back({BigEndian(bytes_, at, 2), TextAt(bytes_, BigEndian(bytes_, at + 2, 4),
                                                         BigEndian(bytes_, at + 6, 2))});
  }
  return true;
}

const QDStringTableFile::Entry* QDStringTableFile::Find(uint32_t id) const {
  const auto entry =
      std::lower_bound(entries_.begin(), entries_.end(), id,
                       [](const Entry& e, uint32_t wanted) { return e.id < wanted; });
  return entry != entries_.end() && entry->id == id && entry->text.data() ? &*entry : nullptr;
}

bool QDStringTableFile::LoadString(QDWString& out, uint32_t id) const {
  const Entry* entry = Find(id);
  if (!entry) return false;
  out.Assign(Utf8ToWide(entry->text));
  return true;
}

bool QDStringTableFile::LoadString(QDString& out, uint32_t id) const {
  const Entry* entry = Find(id);
  if (!entry) return false;
  out.Assign(entry->text);
  return true;
}

bool SetQDLoadStringTableFile(const wchar_t* path) { return ProcessTable().SetFile(path); }

QDWString& QDLoadString(uint32_t id, QDWString& out) {
  ProcessTable().LoadString(out, id);
  return out;
}

QDString& QDLoadString(uint32_t id, QDString& out) {
  ProcessTable().LoadString(out, id);
  return out;
}

QDWString QDLoadString(uint32_t id) {
  QDWString text;
  ProcessTable().LoadString(text, id);
  return text;
}
