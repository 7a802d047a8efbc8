#pragma once

#include <string_view>

#include "tools/dates/date_time.h"
#include "tools/string.h"

// What a request for a report asks.
struct WantedReport {
  explicit WantedReport(std::string_view path);

  QDWString name, page;
  int info = 0;
  QDString group_by = "WEEK";
  QDDateTime begin, end;
};
