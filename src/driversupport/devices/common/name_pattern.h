#pragma once

#include <string>
#include <string_view>

#include "driversupport/devices/common/device_model.h"

// The name that a pattern gives. A number of 0 leaves nothing.
std::wstring ExpandName(std::wstring_view pattern, ValueKind kind, std::wstring_view phase,
                        int number);

// Whether the name is one that the pattern gives, with any kind, phase and number.
bool NameMatches(std::wstring_view pattern, std::wstring_view name);
// Whether one of these patterns, set apart by spaces, gives it.
bool NameMatchesAny(std::wstring_view patterns, std::wstring_view name);
