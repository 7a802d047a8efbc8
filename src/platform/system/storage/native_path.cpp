#include "platform/system/storage/native_path.h"

#include <dirent.h>
#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>

#include "platform/system/storage/files.h"
#include "platform/system/text/text.h"

namespace {

bool IsSeparator(wchar_t unit) { return unit == L'\\' || unit == L'/'; }

bool HasDrive(std::wstring_view path) {
  return path.size() >= 2 && path[1] == L':' && ToUpperUnit(path[0]) >= 'A' &&
         ToUpperUnit(path[0]) <= 'Z';
}

// A full stored path taken apart: "C:" or "\\", the names below, and how many of them (the host and
// the share) `..` never removes.
struct FullPath {
  std::wstring drive = {};
  std::vector<std::wstring> names = {};
  size_t fixed = 0;
  bool ends_in_separator = false;

  // Goes on from here along a path that may begin anew.
  void Follow(std::wstring_view path) {
    if (path.size() >= 2 && IsSeparator(path[0]) && IsSeparator(path[1])) {
      *this = {.drive = L"\\\\", .fixed = 2};
    } else if (HasDrive(path)) {
      *this = {.drive = {static_cast<wchar_t>(ToUpperUnit(path[0])), L':'}};
      path.remove_prefix(2);
    } else if (!path.empty() && IsSeparator(path[0])) {
      names.resize(std::min(fixed, names.size()));
    }
    while (!path.empty()) {
      size_t length = 0;
      while (length < path.size() && !IsSeparator(path[length])) ++length;
      Enter(path.substr(0, length));
      ends_in_separator = length < path.size();
      path.remove_prefix(std::min(length + 1, path.size()));
    }
  }

  std::wstring Text() const {
    std::wstring text = drive;
    for (const std::wstring& name : names) {
      if (text.back() != L'\\') text += L'\\';
      text += name;
    }
    if (text.back() != L'\\' && (ends_in_separator || names.size() <= fixed)) text += L'\\';
    return text;
  }

 private:
  void Enter(std::wstring_view name) {
    if (name == L"..") {
      if (names.size() > fixed) names.pop_back();
    } else if (!name.empty() && name != L".") {
      names.emplace_back(name);
    }
  }
};

bool Exists(const std::string& path) { return access(path.c_str(), F_OK) == 0; }

// The name in the folder that differs from `wanted` in case only, the first in order; or empty.
std::string FindOtherCase(const std::string& folder, const std::string& wanted) {
  const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
  if (!entries) return {};
  const std::wstring folded = FoldedName(Utf8ToWide(wanted));
  std::string found;
  while (const dirent* entry = readdir(entries.get())) {
    if ((found.empty() || entry->d_name < found) &&
        FoldedName(Utf8ToWide(entry->d_name)) == folded) {
      found = entry->d_name;
    }
  }
  return found;
}

// Where paths written in another case were found. Misses are not kept: the file may come.
class KnownSpellings {
 public:
  std::string Find(const std::string& wanted) const {
    const std::shared_lock lock(mutex_);
    const auto at = known_.find(wanted);
    return at == known_.end() ? std::string() : at->second;
  }
  void Keep(const std::string& wanted, const std::string& actual) {
    constexpr size_t kMost = 10000;
    const std::lock_guard lock(mutex_);
    if (known_.size() >= kMost) known_.clear();
    known_[wanted] = actual;
  }

 private:
  mutable std::shared_mutex mutex_;
  std::unordered_map<std::string, std::string> known_;
};

KnownSpellings& Known() {
  static KnownSpellings* const known = new KnownSpellings;  // outlives every thread
  return *known;
}

// The path as it is spelled on the disk, as far as it exists.
std::string MatchCase(const std::string& base, const std::vector<std::string>& names) {
  std::string wanted = base;
  for (const std::string& name : names) wanted.append("/").append(name);
  if (Exists(wanted)) return wanted;
  if (std::string known = Known().Find(wanted); !known.empty() && Exists(known)) return known;

  std::string path = base;
  bool exists = true;
  for (const std::string& name : names) {
    std::string next = path + '/' + name;
    if (exists && !Exists(next)) {
      const std::string other = FindOtherCase(path.empty() ? "/" : path, name);
      exists = !other.empty();
      if (exists) next = path + '/' + other;
    }
    path = std::move(next);
  }
  if (exists) Known().Keep(wanted, path);
  return path;
}

class CurrentFolderSetting {
 public:
  FullPath Get() const {
    const std::lock_guard lock(mutex_);
    return folder_;
  }
  void Set(FullPath folder) {
    const std::lock_guard lock(mutex_);
    folder_ = std::move(folder);
  }

 private:
  static FullPath Initial() {
    const std::unique_ptr<char, void (*)(void*)> working(getcwd(nullptr, 0), free);
    FullPath folder;
    folder.Follow(StoredPath(working ? working.get() : "/"));
    return folder;
  }

  mutable std::mutex mutex_;
  FullPath folder_ = Initial();
};

CurrentFolderSetting& Current() {
  static CurrentFolderSetting* const current = new CurrentFolderSetting;
  return *current;
}

// The folder that stands for the drive, and the names below it in UTF-8; false when one of them
// cannot be a name.
bool ToNative(const FullPath& path, std::string& base, std::vector<std::string>& names) {
  if (path.drive == L"Z:") {
    base.clear();
  } else if (path.drive == L"\\\\") {
    base = RootFolder() + "/unc";
  } else {
    base = RootFolder() + "/drive_" + static_cast<char>(ToLowerUnit(path.drive[0]));
    // A drive is always there, also on a machine that has just met the program.
    std::error_code ignored;
    if (!Exists(base)) std::filesystem::create_directories(base, ignored);
  }
  for (const std::wstring& name : path.names) {
    if (!HasUtf8Form(name)) return false;
    names.push_back(WideToUtf8(name));
  }
  return true;
}

FullPath FromCurrent(const wchar_t* path) {
  FullPath full = Current().Get();
  full.Follow(path);
  return full;
}

}  // namespace

std::wstring FoldedName(std::wstring_view text) {
  std::wstring folded(text);
  for (wchar_t& unit : folded) unit = ToUpperUnit(unit);
  return folded;
}

std::string RootFolder() {
  std::string root;
  if (const char* set = getenv("MERIDANE_ROOT"); set && *set) {
    root = set;
  } else if (const char* data = getenv("XDG_DATA_HOME"); data && *data) {
    root = std::string(data) + "/meridane";
  } else {
    const char* home = getenv("HOME");
    const passwd* user = home ? nullptr : getpwuid(getuid());
    root = std::string(home ? home : user ? user->pw_dir : "") + "/.local/share/meridane";
  }
  // What lies below it is also named by stored paths, which count from the drive Z:.
  if (!root.starts_with('/')) root = std::filesystem::absolute(root);
  while (root.size() > 1 && root.back() == '/') root.pop_back();
  return root;
}

std::string NativePath(const wchar_t* path) {
  std::string base;
  std::vector<std::string> names;
  if (!*path || !ToNative(FromCurrent(path), base, names)) return {};
  const std::string native = MatchCase(base, names);
  return native.empty() ? "/" : native;
}

std::string NativePathOfNew(const wchar_t* path) {
  std::string base;
  std::vector<std::string> names;
  if (!*path || !ToNative(FromCurrent(path), base, names) || names.empty()) return {};
  const std::string name = std::move(names.back());
  names.pop_back();
  return MatchCase(base, names) + '/' + name;
}

std::wstring StoredPath(std::string_view native) {
  std::wstring path = L"Z:" + Utf8ToWide(native);
  std::replace(path.begin(), path.end(), L'/', L'\\');
  return path;
}

bool SafeName(const wchar_t* name) {
  if (!*name || *name == L'.') return false;
  for (; *name; ++name) {
    if (*name < 0x20 || *name == 0x7F ||
        std::wstring_view(L"/\\:*?").find(*name) != std::wstring_view::npos) {
      return false;
    }
  }
  return true;
}

std::wstring CurrentFolder() { return Current().Get().Text(); }

bool SetCurrentFolder(const wchar_t* path) {
  FileInfo info;
  if (!GetFileInfo(path, info) || !info.is_folder) return false;
  FullPath folder = FromCurrent(path);
  folder.ends_in_separator = true;
  Current().Set(std::move(folder));
  return true;
}

std::wstring _wfullpath(const wchar_t* base, const wchar_t* relative) {
  FullPath full = FromCurrent(base);
  full.Follow(relative);
  return full.Text();
}

std::wstring GetModuleFileNameW() {
  std::string path(256, '\0');
  ssize_t length;
  while ((length = readlink("/proc/self/exe", path.data(), path.size())) ==
         static_cast<ssize_t>(path.size())) {
    path.resize(path.size() * 2);
  }
  path.resize(std::max<ssize_t>(length, 0));
  return StoredPath(path);
}

std::wstring GetTempPathW() {
  const char* folder = getenv("TMPDIR");
  std::wstring path = StoredPath(folder && *folder == '/' ? folder : "/tmp");
  if (path.back() != L'\\') path += L'\\';
  return path;
}
