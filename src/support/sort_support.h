#pragma once

#include "platform/system/text/text.h"
#include "tools/string.h"

// The orders in which names are listed for the user, for sorting and for ordered containers.
class QDSortSupport {
 public:
  // By code unit: "B" before "a", "ab" before "abc".
  static bool Less(const wchar_t* a, const wchar_t* b) { return QDWideChar::Compare(a, b) < 0; }
  // Without regard to case.
  static bool LessNoSensitive(const wchar_t* a, const wchar_t* b) {
    return CompareNoCase(a, b) < 0;
  }
};
