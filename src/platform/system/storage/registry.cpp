#include "platform/system/storage/registry.h"

#include <sys/stat.h>

#include <cerrno>
#include <map>
#include <mutex>
#include <set>

#include "platform/system/storage/file_lock.h"
#include "platform/system/storage/files.h"
#include "platform/system/text/text.h"

namespace {

struct NoCase {
  bool operator()(const std::wstring& a, const std::wstring& b) const {
    return CompareNoCase(a.c_str(), b.c_str()) < 0;
  }
};

// Values stay as they are written, so that kinds we do not know survive a change beside them.
using Values = std::map<std::wstring, std::wstring, NoCase>;
using Keys = std::map<std::wstring, Values, NoCase>;

std::wstring Quoted(std::wstring_view text) {
  std::wstring quoted = L"\"";
  for (wchar_t unit : text) {
    if (unit == L'"' || unit == L'\\') quoted += L'\\';
    quoted += unit;
  }
  return quoted + L'"';
}

// Takes a quoted text from the front of `from`; a text may go over several lines.
std::optional<std::wstring> TakeQuoted(std::wstring_view& from) {
  if (!from.starts_with(L'"')) return {};
  std::wstring text;
  for (size_t i = 1; i < from.size(); ++i) {
    if (from[i] == L'"') {
      from.remove_prefix(i + 1);
      return text;
    }
    if (from[i] == L'\\' && i + 1 < from.size()) ++i;
    text += from[i];
  }
  return {};
}

std::wstring_view TakeLine(std::wstring_view& from) {
  const size_t length = std::min(from.find(L'\n'), from.size());
  std::wstring_view line = from.substr(0, length);
  from.remove_prefix(std::min(length + 1, from.size()));
  while (!line.empty() && IsSpaceUnit(line.back())) line.remove_suffix(1);
  return line;
}

Keys ParseHive(std::wstring_view text) {
  Keys keys;
  Values* values = nullptr;
  while (!text.empty()) {
    std::wstring_view rest = text;
    const std::optional<std::wstring> name = TakeQuoted(rest);
    if (name && values && rest.starts_with(L'=')) {
      rest.remove_prefix(1);
      std::wstring_view after = rest;
      std::optional<std::wstring> value = TakeQuoted(after);
      if (value) rest = after;
      const std::wstring_view tail = TakeLine(rest);
      // Written back without its closing quote, it would swallow the value that then follows it.
      if (!value && tail.starts_with(L'"')) value = tail.substr(1);
      (*values)[*name] = value ? Quoted(*value) : std::wstring(tail);
      text = rest;
      continue;
    }
    const std::wstring_view line = TakeLine(text);
    if (line.size() > 2 && line.front() == L'[' && line.back() == L']') {
      values = &keys[std::wstring(line.substr(1, line.size() - 2))];
    }
  }
  return keys;
}

std::string HiveText(const Keys& keys) {
  std::wstring text;
  for (const auto& [path, values] : keys) {
    text += L'[' + path + L"]\n";
    for (const auto& [name, value] : values) text += Quoted(name) + L'=' + value + L'\n';
    text += L'\n';
  }
  return WideToUtf8(text);
}

// One hive and its file, which other processes write too.
class Hive {
 public:
  explicit Hive(const char* file_name) : file_name_(file_name) {}

  template <typename Ask>
  auto Read(Ask ask) {
    const std::lock_guard lock(mutex_);
    Refresh();
    return ask(std::as_const(keys_));
  }

  // `change` answers whether it changed anything. True once that is on the disk.
  template <typename Change>
  bool Write(Change change) {
    const std::lock_guard lock(mutex_);
    FileLock others("registry.lock");
    // A file that is there but cannot be read must not be replaced by what we know.
    if (!others.Lock() || !Refresh()) return false;
    Keys changed = keys_;
    if (!change(changed)) return false;
    if (!ReplaceFile(StoredPath(path_).c_str(), HiveText(changed))) return false;
    keys_ = std::move(changed);
    state_ = {};
    return true;
  }

 private:
  // Each change gives the file another inode, time or size.
  struct State {
    uint64_t inode = 0;
    int64_t size = -1, seconds = 0, nanoseconds = 0;
    bool operator==(const State&) const = default;
  };

  // Reads the file again when it is not the one we know; false when it cannot be read.
  bool Refresh() {
    std::string path = RootFolder() + '/' + file_name_;
    struct stat status;
    if (stat(path.c_str(), &status) != 0) {
      keys_.clear();
      state_ = {};
      path_ = std::move(path);
      return errno == ENOENT;
    }
    const State now = {status.st_ino, status.st_size, status.st_mtim.tv_sec,
                       status.st_mtim.tv_nsec};
    if (now == state_ && path == path_) return true;
    path_ = std::move(path);
    keys_.clear();
    std::string bytes;
    if (!ReadFileBytes(StoredPath(path_).c_str(), bytes)) return false;
    keys_ = ParseHive(Utf8ToWide(bytes));
    state_ = now;
    return true;
  }

  const char* const file_name_;
  std::mutex mutex_;  // guards what follows
  std::string path_;
  State state_;
  Keys keys_;
};

Hive& Get(RegistryHive hive) {
  static Hive* const user = new Hive("user.reg");  // threads may still write at exit
  static Hive* const machine = new Hive("machine.reg");
  return hive == HKEY_CURRENT_USER ? *user : *machine;
}

// The value as it is written, or empty.
std::wstring RawValue(const Keys& keys, const std::wstring& path, const wchar_t* name) {
  const auto key = keys.find(path);
  if (key == keys.end()) return {};
  const auto value = key->second.find(name);
  return value == key->second.end() ? std::wstring() : value->second;
}

}  // namespace

bool RegistryKey::Exists() const {
  return Get(hive_).Read([&](const Keys& keys) { return keys.contains(path_); }) ||
         !Subkeys().empty();
}

std::optional<DWORD> RegistryKey::ReadDword(const wchar_t* name) const {
  constexpr std::wstring_view kKind = L"dword:";
  const std::wstring raw =
      Get(hive_).Read([&](const Keys& keys) { return RawValue(keys, path_, name); });
  if (!raw.starts_with(kKind) || raw.size() == kKind.size() || raw.size() > kKind.size() + 8) {
    return {};
  }
  DWORD value = 0;
  for (wchar_t unit : std::wstring_view(raw).substr(kKind.size())) {
    const size_t digit = std::wstring_view(L"0123456789ABCDEF").find(ToUpperUnit(unit));
    if (digit == std::wstring_view::npos) return {};
    value = value << 4 | static_cast<DWORD>(digit);
  }
  return value;
}

std::optional<std::wstring> RegistryKey::ReadString(const wchar_t* name,
                                                    size_t max_characters) const {
  const std::wstring raw =
      Get(hive_).Read([&](const Keys& keys) { return RawValue(keys, path_, name); });
  std::wstring_view rest = raw;
  std::optional<std::wstring> text = TakeQuoted(rest);
  if (text && text->size() > max_characters) text.reset();
  return text;
}

bool RegistryKey::WriteDword(const wchar_t* name, DWORD value) const {
  return Get(hive_).Write([&](Keys& keys) {
    keys[path_][name] = Format(L"dword:%08x", value);
    return true;
  });
}

bool RegistryKey::WriteString(const wchar_t* name, const wchar_t* value) const {
  return Get(hive_).Write([&](Keys& keys) {
    keys[path_][name] = Quoted(value);
    return true;
  });
}

bool RegistryKey::DeleteValue(const wchar_t* name) const {
  return Get(hive_).Write([&](Keys& keys) {
    const auto key = keys.find(path_);
    return key != keys.end() && key->second.erase(name) > 0;
  });
}

std::vector<std::wstring> RegistryKey::Subkeys() const {
  const std::wstring above = path_ + L'\\';
  return Get(hive_).Read([&](const Keys& keys) {
    // The order of whole paths is not that of the names: "a b" comes before "a\\x".
    std::set<std::wstring, NoCase> names;
    for (const auto& [path, values] : keys) {
      if (CompareNoCase(path.c_str(), above.c_str(), above.size()) != 0) continue;
      names.insert(path.substr(above.size(), path.find(L'\\', above.size()) - above.size()));
    }
    return std::vector<std::wstring>(names.begin(), names.end());
  });
}
