#pragma once

#include "platform/system/text.h"
#include "tools/string.h"

// printf with types, into the string of every interface: QDFormat(L"%s %02d", name, month). Text
// values are of the format's own width. See Format in platform/system/text.h for what formats know.
template <typename... Values>
QDWString QDFormat(const wchar_t* format, const Values&... values) {
  const std::wstring text = Format(format, values...);
  return QDWString(text.c_str(), static_cast<int>(text.size()));
}
template <typename... Values>
QDString QDFormat(const char* format, const Values&... values) {
  const std::string text = Format(format, values...);
  return QDString(text.c_str(), static_cast<int>(text.size()));
}
