#include "web/devices/layout_metrics.h"

#include "web/web_call.h"

namespace {

constexpr std::string_view kNames[] = {"cxDpi=", "cyDpi=", "fontHeight="};

}  // namespace

bool ReadLayoutMetrics(std::string_view path, QDDriverLayoutMetrics& metrics) {
  int numbers[std::size(kNames)] = {};
  for (const std::string_view parameter : WebParameters(path)) {
    for (size_t i = 0; i < std::size(kNames); ++i) {
      std::string_view value;
      if (IsParameter(parameter, kNames[i], value))
        numbers[i] = ReadInt(std::string(value).c_str());
    }
  }
  return metrics.SetupMetrics(numbers[0], numbers[1], numbers[2]);
}

bool IsLayoutParameter(std::string_view parameter) {
  return std::any_of(std::begin(kNames), std::end(kNames),
                     [parameter](std::string_view name) { return parameter.starts_with(name); });
}
