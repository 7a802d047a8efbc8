#include "app/alarm_editors.h"

#include "app/main_frame.h"
#include "core/ui/edited_document.h"
#include "events/event_server.h"
#include "events/events_variables.h"
#include "events/log_names.h"
#include "events/ui/event_dialog.h"
#include "events/ui/events_dialog.h"
#include "events/ui/groups_dialog.h"
#include "events/ui/time_tables_dialog.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"

namespace {

using Editor = std::function<int(XmlDocument& copy)>;

// The document takes the edited copy once that is saved.
bool Edit(CMainFrame& frame, XmlDocument& document, const Editor& edit) {
  XmlDocument copy(*document.Root());
  XmlDocument stored;  // read only so that a damaged file is out of the way
  if (!LoadForEditing(&frame, stored, document.FileName(), L"main")) return false;
  const auto store = [&](CWnd* parent) { return SaveEdited(parent, copy); };
  if (!EditUntilStored(&frame, [&] { return edit(copy); }, store)) return false;
  *document.Root() = *copy.Root();
  return true;
}

bool EditEvents(CMainFrame& frame, const Editor& edit) {
  XmlDocument& document = *QDEventServer::Get().Cfg();
  const XmlDocument before(document);
  if (!Edit(frame, document, edit)) return false;
  RenameEventsFilesDataName(before.Node(L"events"), document.Node(L"events"));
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
  return EditEvents(frame, [&](XmlDocument& copy) {
    return QDEDlgEventsCfg(&frame, &copy, QDEventServer::Get().TimeTableCfg()).DoModal();
  });
}

void ReloadEvents(CMainFrame&) {
  QDEventServer::Get().LoadCfg();
  QDCommSystem& devices = QDCommSystem::Get();
  devices.ResetEventsVariablesCfg();
  for (QDDriver* driver : devices.VirtualDrivers()) {
    if (dynamic_cast<QDDriverVirtualEventsVariables*>(driver)) driver->Start();
  }
}

void ShowEventOfWarning(CMainFrame& frame, const QDWString&, const QDWString& id) {
  const bool changed = EditEvents(frame, [&](XmlDocument& copy) -> int {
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
