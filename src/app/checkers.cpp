#include "app/checkers.h"

#include "app/alarm_editors.h"
#include "core/debug_info.h"
#include "events/ui/event_debugger.h"
#include "reports/element_check.h"
#include "scada/screen_kind.h"

const std::vector<Checker>& Checkers() {
  static const std::vector<Checker> checkers = {
      {QDDebugInfo::kScreen, [] { QDScadaDebugger().Debug(); }},
      {QDDebugInfo::kReport, [] { QDReportDebugger().Debug(); }},
      {QDDebugInfo::kEvent, [] { QDEventDebugger().Debug(); }, &ShowEventOfWarning},
  };
  return checkers;
}
