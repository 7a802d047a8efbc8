#include "migration/journal.h"

#include <fcntl.h>

#include "platform/system/storage/many_files.h"

using namespace migration;

namespace {

constexpr wchar_t kNew[] = L"new", kKept[] = L"kept", kMoved[] = L"moved";

struct Entry {
  size_t offset;
  QDWString kind, path, other;
};

std::string BytesOf(const wchar_t* kind, const wchar_t* path, const wchar_t* other) {
  std::string bytes;
  for (const wchar_t* text : {kind, path, other}) bytes += WideToUtf8(text) + '\0';
  return bytes;
}

// What an entry that is cut short tells of has not been begun.
std::vector<Entry> EntriesOf(std::string_view bytes) {
  std::vector<Entry> entries;
  for (size_t at = 0;;) {
    Entry entry{at, {}, {}, {}};
    for (QDWString* text : {&entry.kind, &entry.path, &entry.other}) {
      const size_t end = bytes.find('\0', at);
      if (end == bytes.npos) return entries;
      text->Assign(Utf8ToWide(bytes.substr(at, end - at)));
      at = end + 1;
    }
    entries.push_back(std::move(entry));
  }
}

std::string Read(const wchar_t* path) {
  std::string bytes;
  if (!ReadFileBytes(path, bytes)) Fail(path);
  return bytes;
}

void TakeBack(const Entry& entry, const QDWString& folder) {
  const auto& [offset, kind, path, other] = entry;
  if (kind == kNew) RemoveFile(path);
  if (kind == kKept) WriteFile(path, Read(Joined(folder, other)));
  if (kind == kMoved && Exists(other) && !Exists(path)) RenameFile(other, path);
}

}  // namespace

Journal::Journal(const QDWString& folder) : folder_(folder), path_(Joined(folder, L"journal")) {
  if (!Exists(path_)) WriteFile(path_, {});
  file_ = ScopedFile(_wopen(path_, O_WRONLY | O_APPEND));
  if (!file_.IsOpen()) Fail(path_);
}

void Journal::WillChange(const wchar_t* path) {
  if (!Exists(path)) return Append(BytesOf(kNew, path, L""));
  const QDWString kept = QDFormat(L"%d", _filelength(file_));
  WriteFile(Joined(folder_, kept), Read(path));
  Append(BytesOf(kKept, path, kept));
}

void Journal::Remove(const wchar_t* path) {
  WillChange(path);
  RemoveFile(path);
}

void Journal::MoveAll(std::span<const Move> moves) {
  std::string entries;
  for (const Move& move : moves) entries += BytesOf(kMoved, move.from, move.to);
  if (!entries.empty()) Append(entries);
  RenameFiles(moves);
}

void Journal::CopyAll(std::span<const Move> copies, const NextFile& next) {
  if (copies.empty()) return;
  std::string entries;
  for (const Move& copy : copies) entries += BytesOf(kNew, copy.to, L"");
  Append(entries);
  CommitTogether disk;
  for (const Move& copy : copies) {
    next(copy.from);
    CopyFileTo(copy.from, copy.to);
  }
  if (!disk.Commit()) Fail(copies.back().to);
}

// Entries of one kind that follow each other may be taken back again, as the disk is waited for
// once. They go before any of another kind: a second time they could undo an earlier one's work.
void Journal::Undo() {
  std::vector<Entry> entries = EntriesOf(Read(path_));
  while (!entries.empty()) {
    const QDWString kind = entries.back().kind;
    size_t offset = 0;
    {
      CommitTogether disk;
      for (; !entries.empty() && entries.back().kind == kind; entries.pop_back()) {
        TakeBack(entries.back(), folder_);
        offset = entries.back().offset;
      }
      if (!disk.Commit()) Fail(path_);
    }
    CutAt(offset);
  }
  CutAt(0);
}

void Journal::Append(const std::string& entries) {
  if (_write(file_, entries.data(), entries.size()) != std::ssize(entries) || _commit(file_) != 0) {
    Fail(path_);
  }
}

void Journal::CutAt(size_t length) {
  if (_chsize_s(file_, static_cast<int64_t>(length)) != 0 || _commit(file_) != 0) Fail(path_);
}
