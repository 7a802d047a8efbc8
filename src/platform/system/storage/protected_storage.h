#pragma once

#include <string>
#include <string_view>

// Protects secrets that must lie in files: only this user on this machine reads them again. The key
// is a file below the root folder that nobody else may open, made at the first use.

// False, and `sealed` unchanged, when there is no key and none can be made.
bool ProtectData(std::string_view plain, std::string& sealed);
// False, and `plain` unchanged, for what another user protected or somebody changed.
bool UnprotectData(std::string_view sealed, std::string& plain);
