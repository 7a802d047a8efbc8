#include "web/devices/layout_metrics.h"

#include "web/web_call.h"

bool ReadLayoutMetrics(const WebCall& call, QDDriverLayoutMetrics& metrics) {
  return metrics.SetupMetrics(call.Number("cxDpi"), call.Number("cyDpi"),
                              call.Number("fontHeight"));
}

bool IsLayoutParameter(std::string_view parameter) {
  return parameter.starts_with("cxDpi=") || parameter.starts_with("cyDpi=") ||
         parameter.starts_with("fontHeight=");
}
