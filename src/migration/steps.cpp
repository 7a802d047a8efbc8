#include "migration/steps.h"

#include <sys/stat.h>

#include <cstring>
#include <set>

#include "core/damaged_file.h"
#include "migration/migration.h"
#include "platform/system/storage/native_path.h"
#include "support/protected_password.h"
#include "tools/paths.h"

namespace migration {
namespace {

// With the backslash at its end, and one spelling. The file need not be there.
std::wstring FolderOf(const wchar_t* path) {
  const std::string native = NativePathOfNew(path);
  return StoredPath(native.substr(0, native.rfind('/') + 1));
}

// The history may lie on another disk than the file whose version says that it has been moved.
void Commit(const std::wstring& folder) {
  if (!CommitFolder(folder.c_str())) Fail(folder.c_str());
}

}  // namespace

void Fail(const wchar_t* path) {
  const QDWString reason(Utf8ToWide(std::strerror(errno)));
  throw MigrationFailure{QDWString(_wfullpath(CurrentFolder().c_str(), path)), reason};
}

void FailIfMissing(const wchar_t* path) {
  if (Exists(path)) return;
  errno = EIO;
  Fail(path);
}

void LogUnreadable(const wchar_t* path) {
  Log(L"\"%s\" cannot be read, and is not converted", path);
}

QDWString AsFolder(const QDWString& path) {
  return path.IsEmpty() || path.EndsWith(L"\\") ? path : Joined(path, L"\\");
}

QDWString TitleOf(const QDWString& path) {
  QDWString title, folder;
  ExtractNameFromPath(path, title, folder);
  return title;
}

std::vector<QDWString> FilesOf(const wchar_t* folder, const wchar_t* pattern) {
  std::vector<QDWString> names;
  for (const FoundFile& file : FindFiles(Joined(folder, pattern))) {
    if (!file.is_folder) names.emplace_back(file.name);
  }
  return names;
}

bool IsPossiblePath(const wchar_t* path) {
  constexpr size_t kLongestName = 250;  // bytes; leaves room for the mark of a file being written
  const std::wstring_view text(path), name = text.substr(text.find_last_of(L"\\/") + 1);
  return !name.empty() && HasUtf8Form(text) && WideToUtf8(name).size() <= kLongestName;
}

FileMonth::FileMonth(const QDWString& title) {
  if (title.GetLength() < kLength) return;
  year = ReadInt(title.Right(4));
  month = ReadInt(title.Right(kLength).Left(2));
}

void WriteFile(const wchar_t* path, std::string_view bytes) {
  if (ReplaceFile(path, bytes)) return;
  if (errno != ENOENT || !CreateDirectoryW(path) || !ReplaceFile(path, bytes)) Fail(path);
}

void CopyFileTo(const wchar_t* from, const wchar_t* to) {
  std::string bytes;
  if (!ReadFileBytes(from, bytes)) return LogUnreadable(from);
  // Its name is not looked for in other spellings: among thousands of files that takes long.
  const ScopedFile target(open(NativePathOfNew(to).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0666));
  if (!target.IsOpen() || !WriteWhole(target, bytes) || _commit(target) != 0) Fail(to);
}

void RemoveFile(const wchar_t* path) {
  if (_wremove(path) == 0) return Commit(FolderOf(path));
  if (errno != ENOENT && errno != ENOTDIR) Fail(path);
}

void RenameFile(const wchar_t* from, const wchar_t* to) {
  const Move move{from, to};
  RenameFiles({&move, 1});
}

void AllowOwnerToWrite(const wchar_t* path) {
  const std::string native = NativePath(path);
  struct stat status;
  if (stat(native.c_str(), &status) == 0 && !(status.st_mode & S_IWUSR)) {
    chmod(native.c_str(), status.st_mode | S_IWUSR);
  }
}

void RenameFiles(std::span<const Move> moves) {
  std::set<std::wstring> folders;
  for (const auto& [from, to] : moves) {
    if (_wrename(from, to) != 0 &&
        (errno != ENOENT || !CreateDirectoryW(to) || _wrename(from, to) != 0)) {
      Fail(to);
    }
    folders.insert({FolderOf(from), FolderOf(to)});
  }
  for (const std::wstring& folder : folders) Commit(folder);
}

void PutAsideIfThere(const wchar_t* path) {
  if (Exists(path) && PutAside(path).IsEmpty()) Fail(path);
}

bool LoadDocument(XmlDocument& document, const wchar_t* path) {
  if (document.Load(path)) return true;
  if (Exists(path)) LogUnreadable(path);
  return false;
}

void LoadOrCreate(XmlDocument& document, const wchar_t* path, const wchar_t* root) {
  if (document.Load(path)) return;
  PutAsideIfThere(path);
  document.Create(root);
}

bool SaveDocument(XmlDocument& document, const wchar_t* path) {
  if (!IsPossiblePath(path)) {
    Log(L"\"%s\" is not written: no file can have that name", path);
    return false;
  }
  if (!document.SaveAs(path)) Fail(path);
  return true;
}

void ProtectPasswords(XmlDocument& security) {
  for (XmlNode* user : ChildrenAt(security.Root(), L"Security/Users")) {
    const QDWString password = user->Value(L"Password");
    if (password.IsEmpty() || IsProtectedPassword(password)) continue;
    QDWString stored;
    if (!ProtectPassword(WideToUtf8(password.View()).c_str(), stored)) Fail(security.FileName());
    user->SetValue(L"Password", stored);
  }
}

double NumberAt(const XmlNode& node, const wchar_t* path, double fallback) {
  const XmlNode* number = node.Node(path);
  return number ? ReadDouble(number->Value()) : fallback;
}

void SetLength(XmlNode& node, const wchar_t* tag, double length) {
  node.SetValue(tag, QDFormat(L"%.2f", length));
}

void SetColor(XmlNode& node, uint32_t color) { node.SetValue(L"color", QDFormat(L"%06X", color)); }

void CopyTexts(XmlNode& to, const XmlNode& from, std::initializer_list<CopiedText> texts) {
  for (const CopiedText& text : texts) {
    to.SetValue(text.tag, from.Value(text.old_path, text.fallback));
  }
}

}  // namespace migration
