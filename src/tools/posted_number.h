#pragma once

#include <cmath>
#include <optional>
#include <string_view>

#include "platform/system/text/text.h"

// The number that a posted text is, with a point as its decimal sign; blanks may follow it. Nothing
// for any other text: what stands before a decimal comma would be a wrong number.
inline std::optional<double> ReadPostedNumber(const wchar_t* text) {
  const wchar_t* end = text;
  const double number = ReadDouble(text, &end);
  const bool is_whole =
      std::wstring_view(end).find_first_not_of(L" \t\r\n") == std::wstring_view::npos;
  return end != text && is_whole && std::isfinite(number) ? std::optional(number) : std::nullopt;
}
