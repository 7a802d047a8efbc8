#include "app/plant_editors.h"

#include "administration/groups_dialog.h"
#include "administration/preferences_dialog.h"
#include "app/configuration.h"
#include "app/main_frame.h"
#include "core/main_cfg.h"
#include "core/ui/edited_document.h"
#include "support/meridane_setup.h"
#include "systemevents/system_events_server.h"

bool OnDevicesCfg(CMainFrame& frame) { return frame.OnDevicesCfg(); }

bool OnDeviceGroups(CMainFrame& frame) {
  QDMainCfg& configuration = QDMainCfg::Get();
  const auto edit = [&](XmlNode& copy) {
    return CDlgDefineGroups(&frame, &copy, configuration.Node(L"CommSystem")).DoModal();
  };
  if (!EditAndSave(&frame, configuration, L"DeviceGroups", edit)) return false;
  QDSystemEventsServer::instance->saveSystemEvent(kDeviceGroupsChanged);
  QDMeridaneSetup::Get().InvalidateDeviceId();
  return true;
}

bool OnPreferences(CMainFrame& frame) {
  CDlgPreferences::Changes changes;
  const auto edit = [&](XmlNode& copy) {
    CDlgPreferences dialog(&frame, &copy);
    const int result = dialog.DoModal();
    changes = dialog.Changed();
    return result;
  };
  if (!EditAndSave(&frame, QDMainCfg::Get(), L"Preferences", edit)) return false;
  QDSystemEventsServer::instance->saveSystemEvent(kPreferencesChanged);
  if (changes.portChanged) frame.RestartHttpServer();
  if (changes.smtpChanged) LoadSmtpPreferences();
  if (changes.systemEventsChanged) LoadSystemEventsPreferences();
  if (changes.rssChanged) LoadRssPreferences();
  if (changes.languageChanged) {
    UserSettings().WriteString(L"Language", changes.language.c_str());
    frame.RestartProgram();
  }
  return true;
}
