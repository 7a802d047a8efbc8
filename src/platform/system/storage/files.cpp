#include "platform/system/storage/files.h"

#include <dirent.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <memory>

#include "platform/system/storage/many_files.h"
#include "platform/system/storage/native_path.h"
#include "platform/system/text/text.h"

namespace {

// Calls a function of the machine with the native path; -1 and EINVAL when there is none.
template <typename Call>
int WithPath(const std::string& native, Call call) {
  if (!native.empty()) return call(native.c_str());
  errno = EINVAL;
  return -1;
}

bool SameFile(const struct stat& a, const struct stat& b) {
  return a.st_dev == b.st_dev && a.st_ino == b.st_ino;
}

// Opens the sibling in which a new content grows, alone: of several writers one goes at a time,
// and what a crash left is used again.
ScopedFile OpenSibling(const std::string& sibling) {
  for (;;) {
    ScopedFile file(open(sibling.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666));
    if (!file.IsOpen()) return file;
    while (flock(file, LOCK_EX) != 0) {
      if (errno != EINTR) return ScopedFile();
    }
    // The one before us has renamed it meanwhile: what we hold is the finished file.
    struct stat held, named;
    if (fstat(file, &held) == 0 && stat(sibling.c_str(), &named) == 0 && SameFile(held, named)) {
      return file;
    }
  }
}

thread_local CommitTogether* together = nullptr;

bool SyncFolder(const std::string& path, int (*sync)(int) = fsync) {
  const ScopedFile folder(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  // Some file systems, as those of other machines, cannot do it; what they hold is no worse for it.
  return folder.IsOpen() && (sync(folder) == 0 || errno == EINVAL);
}

std::string FolderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

bool MatchesPattern(std::wstring_view name, std::wstring_view pattern) {
  size_t n = 0, p = 0, star = pattern.size(), resume = 0;
  while (n < name.size()) {
    if (p < pattern.size() && pattern[p] == L'*') {
      star = p++;
      resume = n;
    } else if (p < pattern.size() && (pattern[p] == L'?' || pattern[p] == name[n])) {
      ++p;
      ++n;
    } else if (star < pattern.size()) {
      p = star + 1;
      n = ++resume;
    } else {
      return false;
    }
  }
  while (p < pattern.size() && pattern[p] == L'*') ++p;
  return p == pattern.size();
}

bool IsFolder(const std::string& folder, const dirent& entry) {
  if (entry.d_type == DT_DIR) return true;
  struct stat status;
  return (entry.d_type == DT_LNK || entry.d_type == DT_UNKNOWN) &&
         stat((folder + '/' + entry.d_name).c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

}  // namespace

void AllowManyOpenFiles() {
  rlimit limit;
  if (getrlimit(RLIMIT_NOFILE, &limit) != 0) return;
  limit.rlim_cur = limit.rlim_max;
  setrlimit(RLIMIT_NOFILE, &limit);
}

int _wopen(const wchar_t* path, int flags, int mode) {
  return WithPath(NativePath(path),
                  [&](const char* native) { return open(native, flags | O_CLOEXEC, mode); });
}

int _close(int file) { return close(file); }

int64_t _read(int file, void* bytes, size_t count) {
  size_t done = 0;
  while (done < count) {
    const ssize_t more = read(file, static_cast<char*>(bytes) + done, count - done);
    if (more < 0 && errno == EINTR) continue;
    if (more < 0) return -1;
    if (more == 0) break;
    done += more;
  }
  return static_cast<int64_t>(done);
}

int64_t _write(int file, const void* bytes, size_t count) {
  size_t done = 0;
  while (done < count) {
    const ssize_t more = write(file, static_cast<const char*>(bytes) + done, count - done);
    if (more < 0 && errno == EINTR) continue;
    if (more < 0) return done > 0 ? static_cast<int64_t>(done) : -1;
    done += more;
  }
  return static_cast<int64_t>(done);
}

bool WriteWhole(int file, std::string_view bytes) {
  return _write(file, bytes.data(), bytes.size()) == static_cast<int64_t>(bytes.size());
}

int64_t _lseek(int file, int64_t offset, int origin) { return lseek(file, offset, origin); }

int64_t _filelength(int file) {
  struct stat status;
  return fstat(file, &status) == 0 ? status.st_size : -1;
}

int _commit(int file) { return together ? together->Add(file) : fdatasync(file); }

int RenameListed(const wchar_t* folder, const wchar_t* from, const wchar_t* to) {
  const std::string native = NativePath(folder);
  if (native.empty() || !HasUtf8Form(from) || !HasUtf8Form(to)) {
    errno = EINVAL;
    return -1;
  }
  return rename((native + '/' + WideToUtf8(from)).c_str(), (native + '/' + WideToUtf8(to)).c_str());
}

CommitTogether::CommitTogether() { together = this; }
CommitTogether::~CommitTogether() { together = nullptr; }

int CommitTogether::Add(int file) {
  struct stat status;
  if (fstat(file, &status) != 0) return -1;
  ScopedFile& disk = disks_.try_emplace(status.st_dev).first->second;
  if (!disk.IsOpen()) disk = ScopedFile(fcntl(file, F_DUPFD_CLOEXEC, 0));
  return disk.IsOpen() ? 0 : -1;
}

bool CommitTogether::Commit() {
  bool is_stored = true;
  for (const auto& [device, file] : disks_) is_stored &= syncfs(file) == 0;
  disks_.clear();
  return is_stored;
}

int _chsize_s(int file, int64_t length) { return ftruncate(file, length); }

int _wrename(const wchar_t* from, const wchar_t* to) {
  const std::string source = NativePath(from);
  const std::string target = NativePathOfNew(to);
  return WithPath(source.empty() ? source : target, [&](const char* native) {
    struct stat moved, present;
    if (lstat(source.c_str(), &moved) != 0) return -1;
    // A file may take another spelling of its own name.
    if (lstat(NativePath(to).c_str(), &present) == 0 && !SameFile(moved, present)) {
      errno = EEXIST;
      return -1;
    }
    return rename(source.c_str(), native);
  });
}

int _wremove(const wchar_t* path) { return WithPath(NativePath(path), unlink); }

bool DeleteFileW(const wchar_t* path) { return _wremove(path) == 0; }

int _waccess(const wchar_t* path, int mode) {
  return WithPath(NativePath(path), [&](const char* native) { return access(native, mode); });
}

int _wmkdir(const wchar_t* path) {
  return WithPath(NativePath(path), [](const char* native) { return mkdir(native, 0777); });
}

int _wrmdir(const wchar_t* path) { return WithPath(NativePath(path), rmdir); }

std::wstring GetTempFileNameW(const wchar_t* folder, const wchar_t* prefix) {
  const std::wstring name = std::wstring(prefix) + L"XXXXXX.tmp";
  std::string native = NativePathOfNew((folder + name).c_str());
  const ScopedFile file(native.empty() ? -1 : mkostemps(native.data(), 4, O_CLOEXEC));
  if (!file.IsOpen()) return {};
  return folder + Utf8ToWide(native.substr(native.rfind('/') + 1));
}

std::wstring CommonDataFolder() {
  const wchar_t* const folder = L"C:\\ProgramData";
  SHPathPrepareForWriteW(folder);
  return folder;
}

bool SHPathPrepareForWriteW(const wchar_t* folder) {
  const std::string native = NativePath(folder);
  std::error_code reason, ignored;
  if (native.empty()) return false;
  std::filesystem::create_directories(native, reason);
  const bool is_there = std::filesystem::is_directory(native, ignored);
  if (!is_there) errno = reason.value();
  return is_there;
}

bool ReplaceFile(const wchar_t* path, std::string_view bytes) {
  return ReplaceFileInPieces(path, [bytes](int file) { return WriteWhole(file, bytes); });
}

bool ReplaceFileInPieces(const wchar_t* path, const std::function<bool(int file)>& write) {
  std::string native = NativePath(path);
  if (native.empty()) {
    errno = EINVAL;
    return false;
  }
  // A link stays, its target is replaced.
  if (const std::unique_ptr<char, void (*)(void*)> real(realpath(native.c_str(), nullptr), free);
      real) {
    native = real.get();
  }
  struct stat old;
  const bool replaces = stat(native.c_str(), &old) == 0;
  if (replaces && access(native.c_str(), W_OK) != 0) return false;

  const std::string sibling = native + '~';
  const ScopedFile file = OpenSibling(sibling);
  if (!file.IsOpen()) return false;
  if (ftruncate(file, 0) == 0 && (!replaces || fchmod(file, old.st_mode) == 0) && write(file) &&
      fdatasync(file) == 0 && rename(sibling.c_str(), native.c_str()) == 0) {
    return SyncFolder(FolderOf(native));
  }
  const int reason = errno;
  unlink(sibling.c_str());
  errno = reason;
  return false;
}

bool CopyFileW(const wchar_t* from, const wchar_t* to) {
  const ScopedFile source(_wopen(from, O_RDONLY));
  return source.IsOpen() && ReplaceFileInPieces(to, [&source](int file) {
           return CopyBytes(source, 0, _filelength(source), file);
         });
}

bool CopyBytes(int from, int64_t begin, int64_t end, int to) {
  std::string piece(kPieceOfFile, '\0');
  if (_lseek(from, begin, SEEK_SET) != begin) return false;
  while (begin < end) {
    const int64_t count = _read(from, piece.data(), std::min<int64_t>(end - begin, piece.size()));
    if (count <= 0 || !WriteWhole(to, {piece.data(), static_cast<size_t>(count)})) return false;
    begin += count;
  }
  return true;
}

bool HasRoomFor(const wchar_t* path, int64_t bytes) {
  struct statvfs disk;
  if (statvfs(FolderOf(NativePath(path)).c_str(), &disk) != 0 ||
      static_cast<int64_t>(disk.f_bavail * disk.f_frsize) >= bytes) {
    return true;
  }
  errno = ENOSPC;
  return false;
}

bool CommitFolder(const wchar_t* folder) { return SyncFolder(NativePath(folder), _commit); }

bool ReadFileBytes(const wchar_t* path, std::string& bytes) {
  const ScopedFile file(_wopen(path, O_RDONLY));
  const int64_t length = file.IsOpen() ? _filelength(file) : -1;
  if (length < 0) return false;
  std::string content(length, '\0');
  const int64_t count = _read(file, content.data(), content.size());
  if (count < 0) return false;
  content.resize(count);
  bytes = std::move(content);
  return true;
}

bool GetFileInfo(const wchar_t* path, FileInfo& info) {
  struct stat status;
  if (WithPath(NativePath(path), [&](const char* native) { return stat(native, &status); }) != 0) {
    return false;
  }
  info = {status.st_size, status.st_mtim.tv_sec, S_ISDIR(status.st_mode)};
  return true;
}

std::vector<FoundFile> FindFiles(const wchar_t* pattern) {
  const std::wstring_view whole(pattern);
  const size_t name_at = whole.find_last_of(L"\\/:") + 1;
  const std::wstring folder_path = name_at > 0 ? std::wstring(whole.substr(0, name_at)) : L".";
  std::wstring wanted = FoldedName(whole.substr(name_at));
  if (wanted.ends_with(L"*.*")) wanted.resize(wanted.size() - 2);  // a name need not have a point

  const std::string folder = NativePath(folder_path.c_str());
  const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
  if (!entries) return {};
  std::vector<std::pair<std::wstring, FoundFile>> found;
  while (const dirent* entry = readdir(entries.get())) {
    const std::string_view name(entry->d_name);
    std::wstring stored = Utf8ToWide(name);
    std::wstring folded = FoldedName(stored);
    if (name == "." || name == ".." || !MatchesPattern(folded, wanted)) continue;
    FoundFile file{std::move(stored), IsFolder(folder, *entry)};
    found.emplace_back(std::move(folded), std::move(file));
  }
  std::sort(found.begin(), found.end(),
            [](const auto& a, const auto& b) { return a.first < b.first; });
  std::vector<FoundFile> files;
  for (auto& [key, file] : found) files.push_back(std::move(file));
  return files;
}
