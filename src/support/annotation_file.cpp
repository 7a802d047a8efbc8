#include "support/annotation_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <list>
#include <vector>

#include "platform/system/storage/files.h"
#include "support/data_bytes.h"

namespace {

constexpr char kHeader[16] = "ANNOTATIONv2.70";
constexpr size_t kLongestText = 0xFFFF - 1;
constexpr size_t kLengthSize = 2;

// Ends a text that is too long between two characters.
std::string_view Cut(std::string_view text) {
  if (text.size() <= kLongestText) return text;
  size_t end = kLongestText;
  while (end > 0 && (text[end] & 0xC0) == 0x80) --end;
  return text.substr(0, end);
}

}  // namespace

void AnnotationFile::SetPath(const QDWString& path, bool read_only) {
  Close();
  path_ = path;
  read_only_ = read_only;
}

void AnnotationFile::KeepClearOf(uint32_t place) { first_free_ = int64_t{place} + kLengthSize; }

uint32_t AnnotationFile::Append(std::string_view text) {
  if (read_only_ || text.empty()) return 0;
  const bool is_there = file_.IsOpen() || file_.Open(path_, false);
  if (!is_there && errno != ENOENT) return 0;
  if (!is_there || file_.Length() < std::ssize(kHeader)) {
    const auto write_header = [](int file) {
      return _write(file, kHeader, sizeof kHeader) == sizeof kHeader;
    };
    if (!CreateDataFile(path_, write_header) || !file_.Open(path_, false)) return 0;
  }
  text = Cut(text);
  std::vector<uint8_t> entry(kLengthSize + text.size() + 1);
  PutBig16(entry.data(), static_cast<uint32_t>(text.size() + 1));
  std::copy(text.begin(), text.end(), entry.begin() + kLengthSize);
  const int64_t place = std::max(file_.Length(), first_free_);
  if (place < static_cast<int64_t>(sizeof kHeader) || place > UINT32_MAX) return 0;
  return file_.Write(place, entry.data(), entry.size(), waits_for_disk_)
             ? static_cast<uint32_t>(place)
             : 0;
}

std::string_view AnnotationFile::Read(uint32_t place) {
  if (place == 0 || (!file_.IsOpen() && !file_.Open(path_, read_only_))) return {};
  const uint8_t* const length = file_.Read(place, kLengthSize);
  if (length == nullptr) return {};
  const size_t size = GetBig16(length);
  const uint8_t* const text = file_.Read(int64_t{place} + kLengthSize, size);
  if (text == nullptr) return {};
  return {reinterpret_cast<const char*>(text), strnlen(reinterpret_cast<const char*>(text), size)};
}
