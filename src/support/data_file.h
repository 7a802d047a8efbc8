#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "tools/string.h"

// What all who work on a history file at the same time share, whoever opened it and under whichever
// spelling of its name. The mutex is held while the file's index is rebuilt and while a record is
// stored; no lock from outside this file is taken inside.
struct SharedDataFile {
  std::recursive_mutex mutex;
  // Changes with each index file that replaces the former: open ones are then out of date.
  std::atomic<uint32_t> index_version = 0;
  // Changes when another file takes the place of the file itself.
  std::atomic<uint32_t> data_version = 0;
};
std::shared_ptr<SharedDataFile> ShareDataFile(const wchar_t* path);

// A history file, or its index, as bytes: read ahead in blocks, and written so that nothing half
// done stays behind. Used by one thread at a time; others may have the same file open.
class DataFile {
 public:
  ~DataFile() { Close(); }

  // The file exists already.
  bool Open(const wchar_t* path, bool read_only);
  void Close();
  bool IsOpen() const { return file_ >= 0; }
  // Gives what `read` gives, which reads the header of this open file. A damaged one is told in the
  // log, once.
  bool ReadHeader(const wchar_t* path, const std::function<bool()>& read);
  // What it is now: others may append.
  int64_t Length() const;

  // The bytes at the offset, or null when the file has not that many there. They stay until the
  // next call. What was read ahead is taken from memory.
  const uint8_t* Read(int64_t offset, size_t count) {
    const uint8_t* bytes = ReadAhead(offset, count);
    return bytes ? bytes : Load(offset, count);
  }
  // Reads them only if they are in memory already, else null.
  const uint8_t* ReadAhead(int64_t offset, size_t count) const {
    const uint64_t at = static_cast<uint64_t>(offset - ahead_begin_);
    return at < ahead_size_ && count <= ahead_size_ - at ? ahead_.data() + at : nullptr;
  }
  // Forgets what was read ahead: the file has changed there.
  void Forget() { ahead_size_ = 0; }

  // Writes at the offset, with zeros from the file's end to there, and puts it on the disk when
  // `commit` is given. A write that fails leaves the file no longer than it was.
  bool Write(int64_t offset, const void* bytes, size_t count, bool commit);
  // True once all that was written is on the disk.
  bool Commit();
  // Ends the file there.
  bool Cut(int64_t length);

 private:
  const uint8_t* Load(int64_t offset, size_t count);

  int file_ = -1;
  bool read_only_ = true;
  // The file's bytes from `ahead_begin_` on, as many as `ahead_size_` tells.
  std::vector<uint8_t> ahead_;
  int64_t ahead_begin_ = 0;
  size_t ahead_size_ = 0;
};

// Opens a history file to add records. When it is missing or damaged, `create` makes a new one in
// its place. A file that only cannot be read now, for want of a descriptor, a right or a sound
// disk, stays where it is: a new one would take a whole month out of sight.
template <typename File, typename Create>
bool OpenToAdd(File& file, const wchar_t* path, Create create) {
  return file.Open(path, false) || (file.MayBeReplaced() && create() && file.Open(path, false));
}

// The name for a history file that is moved aside: the last character becomes the first digit from
// 1 to 9 that is free (x.std gives x.st1); the file of the 9 makes room when all are taken.
QDWString AsideName(const wchar_t* path);
// The files that were moved aside from that path.
std::vector<QDWString> FilesAside(const wchar_t* path);
// Moves a file to such a name. True also when there was none to move.
bool MoveAside(const wchar_t* path);

// Creates a history file, and the folders it needs; `write_header` fills it through its descriptor.
// A file of that name is moved aside first, never overwritten. False, and all as before, when the
// new one cannot be written.
bool CreateDataFile(const wchar_t* path, const std::function<bool(int file)>& write_header);
