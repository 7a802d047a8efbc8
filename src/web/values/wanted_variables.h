#pragma once

#include <string_view>
#include <vector>

#include "tools/string.h"

// What a request asks about, "?id=Meter1?var=Meter2.VI1": whole devices and single variables, each
// in the order of the request.
struct WantedVariables {
  explicit WantedVariables(std::string_view path);

  std::vector<QDWString> devices;
  std::vector<QDWString> variables;
};
