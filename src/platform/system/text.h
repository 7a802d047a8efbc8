#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Text as the engine is designed for: one UTF-16 code unit a wchar_t.

// Classes and cases of single units, the same in every locale. A result is a 16-bit unit: a byte
// widened by its sign stays the unit it was (0xFFE9).
bool IsSpaceUnit(int unit);
uint16_t ToUpperUnit(int unit);
uint16_t ToLowerUnit(int unit);

// Between the program's text and UTF-8. What is no character (a broken sequence, a lone surrogate)
// is left out.
std::wstring Utf8ToWide(std::string_view bytes);
std::string WideToUtf8(std::wstring_view text);
