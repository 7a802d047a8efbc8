#include "scada/screen_kind.h"

#include "core/debug_info.h"
#include "driversupport/codes.h"
#include "reports/conditioned_element.h"
#include "reports/element_check.h"
#include "reports/text_elements.h"
#include "scada/action_elements.h"
#include "scada/flood_fill.h"
#include "scada/parking_elements.h"
#include "support/meridane_setup.h"
#include "systemevents/system_events_server.h"

namespace {

constexpr ElementKind kScreenElements[] = {
    kKindOf<QDCardLabel>,
    kKindOf<QDCardImage>,
    kKindOf<QDCardDate>,
    kKindOf<QDCardFormule>,
    kKindOf<QDCardConditioned>,
    kKindOf<QDCardDynamicImage>,
    kKindOf<QDCardFloodFill>,
    kKindOf<QDCardShowScada>,
    kKindOf<QDCardLaunchApp>,
    kKindOf<QDCardForceValues>,
    kKindOf<QDCardShowDevice>,
    kKindOf<QDCardShowReport>,
    kKindOf<QDCardShowActivedEvents>,
    kKindOf<QDCardShowHistoricEvents>,
    kKindOf<QDCardShowGraph>,
    kKindOf<QDCardShowTable>,
    kKindOf<QDCardParkingSensor>,
    kKindOf<QDCardParkingDisplay>,
    kKindOf<QDCardParkingCounters>,
    kKindOf<QDCardMonoxideSensor>,
};

constexpr TemplateKind kScreens{
    .root = L"scadaLayout",
    .extension = L".XSCN",
    .dpi_tags = {L"cxDpi", L"cyDpi"},
    .has_zoom = false,
    .flags = kFlagScreen,
    .discriminators = false,
    .elements = kScreenElements,
    .warnings = QDDebugInfo::kScreen,
    .saved_event = kScreenSaved,
    .change_id = &QDMeridaneSetup::ScadaId,
    .invalidate = &QDMeridaneSetup::InvalidateScadaId,
};

}  // namespace

const TemplateKind& ScreenKind() { return kScreens; }

void WriteNewScreen(const QDWString& name, double width, double height, XmlDocument& file) {
  TemplateDocument document(kScreens);
  document.name = name;
  document.formulas.Reset();
  document.Write(file, [&](XmlNode& root) {
    ElementFields page = ElementFields::Writing(*root.NewChild(L"page"));
    page.Length(L"width", width);
    page.Length(L"height", height);
  });
}

bool QDScadaDebugger::Debug() {
  ElementCheck::CheckAll(kScreens);
  return true;
}
