#include "tools/paths.h"

#include <cerrno>

#include "platform/system/storage/files.h"

namespace {

// The length of a path's folder, its last separator included.
size_t FolderLength(std::wstring_view path) { return path.find_last_of(L"\\/:") + 1; }

}  // namespace

QDWString& GetAppPath(QDWString& out) {
  const std::wstring file = GetModuleFileNameW();
  return out.Assign(std::wstring_view(file).substr(0, FolderLength(file)));
}

bool CreateDirectoryW(const wchar_t* path) {
  const std::wstring folder(path, FolderLength(path));
  bool made = false;
  for (size_t at = folder.find_first_of(L"\\/"); at != std::wstring::npos;
       at = folder.find_first_of(L"\\/", at + 1)) {
    made = _wmkdir(folder.substr(0, at + 1).c_str()) == 0;
    if (!made && errno != EEXIST) break;  // the next one would have another reason
  }
  return made;
}

QDWString& RelativePathToFullPath(const QDWString& base, const QDWString& relative,
                                  QDWString& out) {
  return out = _wfullpath(base, relative).c_str();
}

bool ExtractNameFromPath(const QDWString& path, QDWString& name, QDWString& folder) {
  const std::wstring all(path.View());  // the path may be one of the outputs
  const size_t folder_length = FolderLength(all);
  const std::wstring_view file = std::wstring_view(all).substr(folder_length);
  name.Assign(file.substr(0, file.rfind(L'.')));
  folder.Assign(std::wstring_view(all).substr(0, folder_length));
  return true;
}

std::vector<QDWString> FileTitles(const wchar_t* pattern) {
  std::vector<QDWString> titles;
  for (const FoundFile& file : FindFiles(pattern)) {
    if (!file.is_folder) titles.emplace_back(file.name.substr(0, file.name.rfind(L'.')).c_str());
  }
  return titles;
}

bool RenameFilesName(const wchar_t* folder, const wchar_t* old_prefix, const wchar_t* new_prefix) {
  const std::wstring place(folder);
  const size_t prefix_length = std::wstring_view(old_prefix).size();
  bool good = true;
  for (const FoundFile& file : FindFiles((place + old_prefix + L"*.*").c_str())) {
    const std::wstring renamed = place + new_prefix + file.name.substr(prefix_length);
    if (_wrename((place + file.name).c_str(), renamed.c_str()) != 0 && errno != ENOENT) {
      good = false;
    }
  }
  return good;
}
