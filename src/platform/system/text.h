#pragma once

#include <cstdint>

// Text as the engine is designed for: one UTF-16 code unit a wchar_t.

// Classes and cases of single units, the same in every locale. A result is a 16-bit unit: a byte
// widened by its sign stays the unit it was (0xFFE9).
bool IsSpaceUnit(int unit);
uint16_t ToUpperUnit(int unit);
uint16_t ToLowerUnit(int unit);
