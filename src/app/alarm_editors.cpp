#include "app/alarm_editors.h"

#include "app/main_frame.h"
#include "core/ui/edited_document.h"
#include "core/ui/wait_behind.h"
#include "events/event_server.h"
#include "events/events_variables.h"
#include "events/log_names.h"
#include "events/ui/event_dialog.h"
#include "events/ui/events_dialog.h"
#include "events/ui/groups_dialog.h"
#include "events/ui/time_tables_dialog.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

using Editor = std::function<int(XmlDocument& copy)>;

// The document takes the edited copy once that is saved.
bool Edit(CMainFrame& frame, XmlDocument& document, const Editor& edit) {
  XmlDocument copy(*document.Root());
  XmlDocument stored;  // read only so that a damaged file is out of the way
  if (!LoadForEditing(&frame, stored, document.FileName(), L"main")) return false;
  const auto store = [&](CWnd* parent) {
    // The logs follow when the events are loaded.
    NoteRenamedEvents(document.Node(L"events"), copy.Node(L"events"));
    return SaveEdited(parent, copy);
  };
  if (!EditUntilStored(
          &frame, [&] { return edit(copy); }, store))
    return false;
  *document.Root() = *copy.Root();
  return true;
}

}  // namespace

bool OnTimeTables(CMainFrame& frame) {
  return Edit(frame, *QDEventServer::Get().TimeTableCfg(),
              [&](XmlDocument& copy) { return QDDlgTimeTableSetup(&frame, &copy).DoModal(); });
}

bool OnEventGroups(CMainFrame& frame) {
  return Edit(frame, *QDEventServer::Get().Cfg(),
              [&](XmlDocument& copy) { return QDEDlgEventGroupsCfg(&frame, &copy).DoModal(); });
}

bool OnEventsCfg(CMainFrame& frame) {
  return Edit(frame, *QDEventServer::Get().Cfg(), [&](XmlDocument& copy) {
    return QDEDlgEventsCfg(&frame, &copy, QDEventServer::Get().TimeTableCfg()).DoModal();
  });
}

void ReloadEvents(CMainFrame& frame) {
  WaitBehind(&frame, QDLoadString(601_text), [](QDProgress&) {
    return QDEventServer::Get().LoadCfg();  // renamed events have their logs renamed
  });
  QDCommSystem& devices = QDCommSystem::Get();
  devices.ResetEventsVariablesCfg();
  for (QDDriver* driver : devices.VirtualDrivers()) {
    if (dynamic_cast<QDDriverVirtualEventsVariables*>(driver)) driver->Start();
  }
}

void ShowEventOfWarning(CMainFrame& frame, const QDWString&, const QDWString& id) {
  const bool changed = Edit(frame, *QDEventServer::Get().Cfg(), [&](XmlDocument& copy) -> int {
    XmlNode* events = copy.Node(L"events");
    XmlNode* event = events->NodeV(L"event?id=%s?", id.Text());
    if (!event) return IDCANCEL;
    frame.ReleaseCapture();
    const XmlNode* tables = QDEventServer::Get().TimeTableCfg()->Root();
    return QDEDlgEventCfg(&frame, event, events, copy.Node(L"eventsGroups"), tables).DoModal();
  });
  if (!changed) return;
  QDSystemEventsServer::instance->saveSystemEvent(kEventsChanged);
  ReloadEvents(frame);
}
