#include "tablesupport/quality_events.h"

#include "documentsupport/document.h"
#include "tablesupport/cells.h"
#include "tools/texts/text_id.h"

namespace {

constexpr QualityEventType kTypes[] = {
    {"EVENT_INTERRUPTION", 1576, 33025_text},
    {"EVENT_SAG", 1577, 33026_text},
    {"EVENT_OVERVOLTAGE", 1575, 33027_text},
};

}  // namespace

const QualityEventType& QualityEventTypeOf(int type) {
  return kTypes[type == 0 || type == 1 ? type : 2];
}

void AppendQualityEventImages(std::string& out) {
  for (const QualityEventType& type : kTypes) AppendImage(out, type.image_id, type.picture);
}

void AppendEventDuration(std::string& out, double milliseconds, bool end_forced) {
  if (milliseconds == 0) return;
  if (end_forced) AppendText(out, ">");
  AppendText(out, Duration2String(milliseconds));
}
