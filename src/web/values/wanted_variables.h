#pragma once

#include <string>
#include <string_view>
#include <vector>

// What a request asks about, "?id=Meter1?var=Meter2.VI1": whole devices and single variables, each
// in the order of the request. With "?onlyKnown=true" it wants none that has no value now.
class WantedVariables {
 public:
  explicit WantedVariables(std::string_view path);
  WantedVariables(const WantedVariables&) = delete;
  WantedVariables& operator=(const WantedVariables&) = delete;

  // As long as this object.
  std::vector<const wchar_t*> devices;
  std::vector<const wchar_t*> variables;
  bool only_known = false;

 private:
  const wchar_t* Keep(std::string_view value);

  std::wstring names_;  // all of them, each with its zero
};
