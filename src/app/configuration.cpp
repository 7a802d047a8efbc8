#include "app/configuration.h"

#include "core/damaged_file.h"
#include "core/main_cfg.h"
#include "driversupport/locked_driver.h"
#include "events/event_server.h"
#include "platform/system/files.h"
#include "support/meridane_setup.h"
#include "support/version.h"
#include "system/comm_system.h"
#include "systemevents/system_events_server.h"
#include "user/user_rights.h"

namespace {

// Files of older releases want a conversion that this one does not have.
constexpr double kOldestVersion = 2.7;
constexpr wchar_t kOldFile[] = L"..\\cfg\\Default.cfg";

bool Exists(const wchar_t* path) { return _waccess(path, 0) == 0; }

// Fills the document; false, and the file untouched, when it is too old.
bool ReadFile(QDMainCfg& configuration) {
  const QDWString path = QDMeridaneSetup::Get().CfgFile(L"default.xcfg");
  if (configuration.Load(path)) {
    return !configuration.Node(L"Information") ||
           ReadDouble(configuration.Value(L"Information/Version")) >= kOldestVersion;
  }
  if (Exists(path)) PutAside(path);
  configuration.Create(L"main");
  return !Exists(kOldFile);
}

void MakeMissingNodes(XmlNode& root) {
  if (!root.Node(L"Information")) {
    root.SetValue(L"Information/Program", L"Meridane");
    root.SetValue(L"Information/Version", kProgramVersion);
  }
  for (const wchar_t* path : {L"CommSystem", L"CommSystem/Devices", L"CommSystem/Connections",
                              L"DeviceGroups", L"ViewSetups", L"UnitSetups", L"Preferences"}) {
    if (!root.Node(path)) root.SetValue(path, L"");
  }
}

void StampVersion(QDMainCfg& configuration) {
  if (configuration.Value(L"Information/Version") == kProgramVersion) return;
  configuration.Root()->SetValue(L"Information/Version", kProgramVersion);
  configuration.Save();
}

void LoadUnits(const XmlNode& setups) {
  for (const XmlNode* setup : setups.Childs()) {
    if (const LockedDriver driver(setup->Value(L"DriverId")); driver) {
      driver->UpdateUserUnits(*setup);
    }
  }
}

}  // namespace

bool LoadConfiguration() {
  QDMainCfg& configuration = QDMainCfg::Get();
  QDCommSystem& devices = QDCommSystem::Get();
  configuration.Reset(L"");
  devices.Reset();

  const bool readable = ReadFile(configuration);
  if (!readable) {
    configuration.Reset(L"");
    configuration.Create(L"main");
  }
  MakeMissingNodes(*configuration.Root());
  if (readable) StampVersion(configuration);
  configuration.Publish();

  devices.LoadCfg(*configuration.Node(L"CommSystem"));
  LoadUnits(*configuration.Node(L"UnitSetups"));
  devices.LoadParkingCfg();
  devices.LoadCalculatedVariablesCfg();
  if (QDEventServer::instance) {  // their actions look for the variables that they force
    QDEventServer::instance->LoadCfg();
    devices.LoadEventsVariablesCfg();
  }
  LoadSystemEventsPreferences();
  LoadSmtpPreferences();
  LoadRssPreferences();
  return readable;
}

void LoadSystemEventsPreferences() {
  QDSystemEventsServer::instance->loadCfg(QDMainCfg::Get().Node(L"Preferences"));
}

void LoadSmtpPreferences() {
  QDMeridaneSetup::Get().ReadSmtpSetup(QDMainCfg::Get().Node(L"Preferences/SMTP"));
}

void LoadRssPreferences() {
  const XmlNode* const settings = QDMainCfg::Get().Node(L"Preferences/RSS");
  QDMeridaneSetup::Get().ReadRssSetup(settings);
  if (QDEventSystem::instance) QDEventSystem::instance->LoadRssCfg(settings);
}

void ApplyUserChecks() {
  const bool wanted = QDMainCfg::Get().Value(L"Preferences/Authentication") == L"T";
  EnableSecurityManager(wanted && QDMeridaneSetup::Get().Runtime());
}
