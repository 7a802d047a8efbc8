#pragma once

#include <string>

// NativePath for a file about to get this very name: its folder as it is spelled on the disk, the
// name exactly as given. Empty when the path has no name or cannot be one.
std::string NativePathOfNew(const wchar_t* path);
