#pragma once

#include <vector>

#include "tools/string.h"

// The folder of the running program, ending in a backslash.
QDWString& GetAppPath(QDWString& out);

// Makes every missing folder of a file's path; what follows the last backslash is the file's name.
// True when the deepest folder was missing and is there now; errno tells why not.
bool CreateDirectoryW(const wchar_t* path);

// The full path of `relative`, counted from the folder `base`.
QDWString& RelativePathToFullPath(const QDWString& base, const QDWString& relative, QDWString& out);

// C:\data\meter.std has the name "meter" and the folder "C:\data\". Always true.
bool ExtractNameFromPath(const QDWString& path, QDWString& name, QDWString& folder);

// The names, without their extension, of the files that match a pattern such as C:\data\*.std.
std::vector<QDWString> FileTitles(const wchar_t* pattern);

// Every file of the folder (ending in a backslash) whose name begins with the old prefix begins
// with the new one afterwards. False when a file kept its name.
bool RenameFilesName(const wchar_t* folder, const wchar_t* old_prefix, const wchar_t* new_prefix);
