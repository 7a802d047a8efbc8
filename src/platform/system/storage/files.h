#pragma once

#include <fcntl.h>

#include <cstdint>
#include <cstdio>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// Files under the names that the program knows: drives, backslashes, no regard to case.
//
// Every function here takes stored paths and may be called from any thread. Files are opened
// binary, and closed when another program is started. A failure leaves its reason in errno; a path
// that cannot be a name on this machine gives EINVAL.

// The folder that holds the drives, the registry files, the serial links and the local sockets:
// MERIDANE_ROOT, else the user's own data folder. Without a slash at its end.
std::string RootFolder();

// The one place where a stored path becomes a path of this machine; empty when it cannot be one.
//   X:\...         below the root folder      Z:\...   the machine's own tree
//   \\host\share\  below the root folder      others   from the current folder
// `.` and `..` are resolved in the text and never lead above the drive. A file that exists in
// another spelling of case is meant by every spelling.
std::string NativePath(const wchar_t* path);

// The way back for paths that the machine hands out: /a/b becomes Z:\a\b.
std::wstring StoredPath(std::string_view native);

// Whether a name from outside may be joined to a folder or put into a search pattern: no separator,
// drive, wildcard or control character, not empty, no leading dot.
bool SafeName(const wchar_t* name);

// The current folder, from which relative paths count; it ends in a backslash. Start-up makes the
// program's folder current. The process's own working folder stays as it is.
std::wstring CurrentFolder();
// False, and nothing changed, when there is no such folder.
bool SetCurrentFolder(const wchar_t* path);

// The full stored path of `relative`, counted from the folder `base`. The file need not exist.
std::wstring _wfullpath(const wchar_t* base, const wchar_t* relative);

// The stored path of the running program's file, and that of the folder for temporary files, which
// ends in a backslash.
std::wstring GetModuleFileNameW();
std::wstring GetTempPathW();
// Creates an empty file of a new name in the folder, which ends in a backslash; empty on failure.
std::wstring GetTempFileNameW(const wchar_t* folder, const wchar_t* prefix);

// The folder for the program data of all users, C:\ProgramData, made when it is missing.
std::wstring CommonDataFolder();
// Makes the folder with all that are missing above it; true when it is there, else errno tells why.
bool SHPathPrepareForWriteW(const wchar_t* folder);

// Descriptors. `flags` are those of open(); -1 on failure. _read and _write move all `count` bytes
// unless the file ends or the disk fails; they return how many, or -1.
int _wopen(const wchar_t* path, int flags, int mode = 0666);
int _close(int file);
int64_t _read(int file, void* bytes, size_t count);
int64_t _write(int file, const void* bytes, size_t count);
// True once all the bytes are written.
bool WriteWhole(int file, std::string_view bytes);
int64_t _lseek(int file, int64_t offset, int origin);
int64_t _filelength(int file);
// 0 once all that was written is on the disk.
int _commit(int file);
// Ends the file there, or lengthens it with zeros; 0 on success.
int _chsize_s(int file, int64_t length);

// Lets this process have as many files, sockets and serial lines open as the system allows: a plant
// of some hundred lines needs more than the usual 1024. Call it once, at the start.
void AllowManyOpenFiles();

// Closes its descriptor at the end of the scope.
class ScopedFile {
 public:
  explicit ScopedFile(int file = -1) : file_(file) {}
  ScopedFile(ScopedFile&& other) noexcept : file_(std::exchange(other.file_, -1)) {}
  ScopedFile& operator=(ScopedFile&& other) noexcept {
    std::swap(file_, other.file_);
    return *this;
  }
  ~ScopedFile() { Close(); }

  bool IsOpen() const { return file_ >= 0; }
  operator int() const { return file_; }
  void Close() {
    if (file_ >= 0) _close(std::exchange(file_, -1));
  }
  // The caller closes it.
  int Release() { return std::exchange(file_, -1); }

 private:
  int file_;
};

// 0 on success. An existing file is never replaced by a rename; errno is ENOENT when there is
// nothing to rename, which most callers count as success.
int _wrename(const wchar_t* from, const wchar_t* to);
int _wremove(const wchar_t* path);
bool DeleteFileW(const wchar_t* path);
// Mode 0 asks whether the file or folder exists, 2 whether it may be written, 4 read.
int _waccess(const wchar_t* path, int mode);
// Makes one folder; its parent exists.
int _wmkdir(const wchar_t* path);
// Removes one folder, which is empty.
int _wrmdir(const wchar_t* path);

// Replaces the whole file, or creates it: true once the new content is on the disk. On any failure,
// even a crash or a full disk, the old file is as it was.
bool ReplaceFile(const wchar_t* path, std::string_view bytes);
// Replaces a file too long for the memory: `write` fills it through its descriptor, piece by
// piece, and answers whether that went well.
bool ReplaceFileInPieces(const wchar_t* path, const std::function<bool(int file)>& write);
constexpr size_t kPieceOfFile = 1 << 16;
// Adds the bytes from `begin` on and before `end` of one open file to another.
bool CopyBytes(int from, int64_t begin, int64_t end, int to);
// A copy of the file in place of the other; what ReplaceFile says holds for it.
bool CopyFileW(const wchar_t* from, const wchar_t* to);
// Whether a file of so many bytes more has room beside that of the path; errno is ENOSPC without.
bool HasRoomFor(const wchar_t* path, int64_t bytes);
// True once the folder's list of files is on the disk: a crash may undo a rename until then.
bool CommitFolder(const wchar_t* folder);
// The whole file into `bytes`; false, and `bytes` as it was, when it cannot be read.
bool ReadFileBytes(const wchar_t* path, std::string& bytes);

struct FileInfo {
  int64_t size = 0;
  int64_t written = 0;  // last write, in whole seconds since 1970, UTC
  bool is_folder = false;
};
bool GetFileInfo(const wchar_t* path, FileInfo& info);

struct FoundFile {
  std::wstring name;  // without its folder
  bool is_folder = false;
};
// What matches a folder and a pattern of `*` and `?` in its last part, without regard to case and
// sorted by name; `*.*` matches every name. Never lists `.` and `..`.
std::vector<FoundFile> FindFiles(const wchar_t* pattern);
