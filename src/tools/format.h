#pragma once

#include "platform/system/text/text.h"
#include "tools/string.h"

// printf with types, into the string of every interface: QDFormat(L"%s %02d", name, month). Text
// values are of the format's own width. See Format in platform/system/text/text.h for what formats
// know.
template <typename... Values>
QDWString QDFormat(const wchar_t* format, const Values&... values) {
  return QDWString(Format(format, values...));
}
template <typename... Values>
QDString QDFormat(const char* format, const Values&... values) {
  return QDString(Format(format, values...));
}
