#include "app/checkers.h"

#include "core/debug_info.h"
#include "reports/element_check.h"

const std::vector<Checker>& Checkers() {
  static const std::vector<Checker> checkers = {
      {QDDebugInfo::kReport, [] { QDReportDebugger().Debug(); }},
  };
  return checkers;
}
