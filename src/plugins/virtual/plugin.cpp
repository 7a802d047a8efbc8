#include "driversupport/virtual/calculated_variables.h"
#include "driversupport/virtual/system_variables.h"
#include "events/events_variables.h"
#include "events/ui/variables_selection.h"
#include "platform/ui/message_box.h"
#include "plugins/virtual/select_dialog.h"
#include "tools/texts/text_id.h"

// The drivers that ask no instrument: calculated variables, those of events, and the system's.
namespace {

bool SelectForced(const SelectionCall& call) {
  if (call.mask & call.driver.Flags()) return Open<CDlgSelectVarVIRTUAL>(call);
  AfxMessageBox(32239_text, MB_OK, call.parent);
  return false;
}

bool SelectOfEvent(const SelectionCall& call) {
  return CDlgSelectVarEventsVariables(call.parent, &call.driver, call.selection,
                                      static_cast<int>(call.mask), call.maximum)
             .DoModal() == IDOK;
}

bool WriteEventSelection(const SelectionRequest& request, QDString& xml) {
  return QDSelectionXmlCreatorEventsVariables(&request.driver, &request.metrics)
      .CreateSelection(xml, request.mask, request.discriminator);
}

constexpr Plugin kCalculated{.select = Open<CDlgSelectVarVIRTUAL>, .select_output = SelectForced};
constexpr Plugin kEvents{.select = SelectOfEvent};
constexpr Plugin kSystem{
    .select = [](const SelectionCall& call) { return AppendVariable(call, L"TEVE"); }};

const PluginDocuments kEventDocuments(QDDriverVirtualEventsVariables::GetThisClass(),
                                      {.selection = WriteEventSelection,
                                       .selection_kinds = UINT32_MAX});

const PluginEntry InitializeUsrDriver_VIRTUAL(QDDriverVirtualCalculatedVariables::GetThisClass(),
                                              kCalculated);
const PluginEntry InitializeUsrDriver_EventsVariables(
    QDDriverVirtualEventsVariables::GetThisClass(), kEvents);
const PluginEntry InitializeUsrDriver_SystemVariables(
    QDDriverVirtualSystemVariables::GetThisClass(), kSystem);

}  // namespace
