#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "tools/dates/date_time.h"
#include "tools/string.h"

// The months in which each event has a log. The folders are listed once for all events: over some
// years most of hundreds of events have none.
class LoggedMonths {
 public:
  // From the month of `start` to that of `end`.
  LoggedMonths(const QDDateTime& start, const QDDateTime& end);

  // The first day of each, in order.
  const std::vector<QDDateTime>& Of(const QDWString& event) const;

 private:
  std::unordered_map<std::wstring, std::vector<QDDateTime>> months_;  // by name, in upper case
};
