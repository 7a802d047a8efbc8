#pragma once

#include <string>
#include <string_view>

// NativePath for a file about to get this very name: its folder as it is spelled on the disk, the
// name exactly as given. Empty when the path has no name or cannot be one.
std::string NativePathOfNew(const wchar_t* path);

// Names are equal when this is: the text in upper case.
std::wstring FoldedName(std::wstring_view text);
