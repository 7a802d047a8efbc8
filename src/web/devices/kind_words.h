#pragma once

#include <cstdint>
#include <string_view>

// The capabilities (QDDriverFlags) that a request asks for by a word, "GSTD" for graphs of logged
// values; 0 for any other word.
uint32_t KindOfWord(std::string_view word);
