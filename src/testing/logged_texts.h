#pragma once

#include <regex>

#include "testing/temporary_root.h"

// What the log file says, without the date that begins each line.
inline std::string LoggedTexts(const TemporaryRoot& root) {
  const std::regex date("(^|\n)[0-9]{4}-[0-9]{2}-[0-9]{2} [0-9]{2}:[0-9]{2} UTC: ");
  return std::regex_replace(root.Read(L"C:\\log.txt"), date, "$1");
}
