#pragma once

#include <algorithm>
#include <vector>

#include "systemevents/system_event_file.h"
#include "systemevents/system_events_server.h"

// The codes of what this month's diary holds, in order; none while it has no file.
inline std::vector<int> DiaryCodes() {
  QDWString path;
  QDSystemEventFile file;
  std::vector<int> codes;
  if (file.Open(QDSystemEventsServer::systemEventFileName(path, QDDateTime::UTC()), true)) {
    for (int i = 0; file.GoRecord(i); ++i) codes.push_back(file.EventCode());
  }
  return codes;
}

inline int CountInDiary(int code) {
  return static_cast<int>(std::ranges::count(DiaryCodes(), code));
}
