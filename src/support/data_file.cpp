#include "support/data_file.h"

#include <cerrno>
#include <map>

#include "platform/system/storage/files.h"
#include "tools/log_file.h"
#include "tools/paths.h"

namespace {

bool Exists(const wchar_t* path) { return _waccess(path, 0) == 0; }

// The files whose header was found damaged, and whether the log says so.
struct DamagedFiles {
  std::mutex mutex;
  std::map<std::string, bool> is_told;
};
DamagedFiles& Damaged() {
  static auto& files = *new DamagedFiles;
  return files;
}

// For a file that has been moved aside.
void TellIfDamaged(const wchar_t* path, const wchar_t* aside) {
  const std::lock_guard lock(Damaged().mutex);
  if (Damaged().is_told.erase(NativePath(path)) == 0) return;
  LogLine(L"The header of \"%s\" is damaged: the file is set aside as \"%s\"\n", path, aside);
}

}  // namespace

bool DataFile::ReadHeader(const wchar_t* path, const std::function<bool()>& read) {
  const int64_t length = Length();
  if (read()) return true;
  // One that is being created is empty for a moment; a power cut then leaves it so.
  if (length == 0) return false;
  const std::lock_guard lock(Damaged().mutex);
  bool& is_told = Damaged().is_told[NativePath(path)];
  // A writer moves it aside, and tells then.
  if (read_only_ && !std::exchange(is_told, true)) {
    LogLine(L"The header of \"%s\" is damaged: its records cannot be read; it stays in place\n",
            path);
  }
  return false;
}

std::shared_ptr<SharedDataFile> ShareDataFile(const wchar_t* path) {
  static std::mutex mutex;
  static auto& files = *new std::unordered_map<std::string, std::weak_ptr<SharedDataFile>>;
  const std::string name = NativePath(path);
  const std::lock_guard lock(mutex);
  if (const auto known = files.find(name); known != files.end()) {
    if (std::shared_ptr<SharedDataFile> file = known->second.lock()) return file;
  }
  std::erase_if(files, [](const auto& file) { return file.second.expired(); });
  auto file = std::make_shared<SharedDataFile>();
  files[name] = file;
  return file;
}

bool DataFile::Open(const wchar_t* path, bool read_only) {
  Close();
  read_only_ = read_only;
  file_ = _wopen(path, read_only ? O_RDONLY : O_RDWR);
  return IsOpen();
}

void DataFile::Close() {
  if (IsOpen()) _close(file_);
  file_ = -1;
  Forget();
}

int64_t DataFile::Length() const { return _filelength(file_); }

const uint8_t* DataFile::Load(int64_t offset, size_t count) {
  // Who goes on where the last block ended reads in order; others look at single places.
  constexpr size_t kInOrder = 1 << 16;
  constexpr size_t kSingle = 1 << 12;
  const bool in_order = ahead_size_ > 0 && offset >= ahead_begin_ &&
                        offset <= ahead_begin_ + static_cast<int64_t>(ahead_size_);
  size_t wanted = in_order ? kInOrder : kSingle;
  if (count > wanted) {
    // The count may come from a damaged file: no room is made for what is not there.
    if (static_cast<int64_t>(count) > Length() - offset) return nullptr;
    wanted = count;
  }
  if (ahead_.size() < wanted) ahead_.resize(wanted);
  ahead_size_ = 0;
  if (offset < 0 || _lseek(file_, offset, SEEK_SET) != offset) return nullptr;
  const int64_t read = _read(file_, ahead_.data(), wanted);
  if (read < 0) return nullptr;
  ahead_begin_ = offset;
  ahead_size_ = static_cast<size_t>(read);
  return ahead_size_ >= count ? ahead_.data() : nullptr;
}

bool DataFile::Write(int64_t offset, const void* bytes, size_t count, bool commit) {
  const int64_t length = Length();
  if (length < 0 || _lseek(file_, offset, SEEK_SET) != offset) return false;
  Forget();
  if (_write(file_, bytes, count) == static_cast<int64_t>(count) &&
      (!commit || _commit(file_) == 0)) {
    return true;
  }
  if (Length() > length) _chsize_s(file_, length);
  return false;
}

bool DataFile::Commit() { return _commit(file_) == 0; }

bool DataFile::Cut(int64_t length) {
  Forget();
  return _chsize_s(file_, length) == 0;
}

QDWString AsideName(const wchar_t* path) {
  QDWString name(path);
  for (wchar_t digit = L'1'; digit <= L'9'; ++digit) {
    name.SetAt(name.GetLength() - 1, digit);
    if (!Exists(name)) return name;
  }
  _wremove(name);
  return name;
}

std::vector<QDWString> FilesAside(const wchar_t* path) {
  std::vector<QDWString> files;
  QDWString name(path);
  for (wchar_t digit = L'1'; digit <= L'9'; ++digit) {
    name.SetAt(name.GetLength() - 1, digit);
    if (Exists(name)) files.push_back(name);
  }
  return files;
}

bool MoveAside(const wchar_t* path) {
  if (!Exists(path)) return true;
  const QDWString aside = AsideName(path);
  if (_wrename(path, aside) != 0) return errno == ENOENT;
  TellIfDamaged(path, aside);
  return true;
}

bool CreateDataFile(const wchar_t* path, const std::function<bool(int file)>& write_header) {
  const std::shared_ptr<SharedDataFile> shared = ShareDataFile(path);
  const std::lock_guard lock(shared->mutex);
  QDWString aside;
  if (FileInfo info; GetFileInfo(path, info) && info.size == 0) {
    _wremove(path);  // a power cut ended its creation
  } else if (Exists(path)) {
    aside = AsideName(path);
    if (_wrename(path, aside) != 0) return false;
  }
  constexpr int kNew = O_RDWR | O_CREAT | O_EXCL;
  ScopedFile file(_wopen(path, kNew));
  if (!file.IsOpen()) {
    // Whoever makes the folder: at a month's end all lines try at once.
    CreateDirectoryW(path);
    file = ScopedFile(_wopen(path, kNew));
  }
  if (file.IsOpen() && write_header(file) && _commit(file) == 0) {
    if (!aside.IsEmpty()) TellIfDamaged(path, aside);
    return true;
  }
  if (file.IsOpen()) _wremove(path);
  if (!aside.IsEmpty()) _wrename(aside, path);
  return false;
}
