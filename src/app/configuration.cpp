#include "app/configuration.h"

#include <cerrno>
#include <cstring>

#include "carpark/document.h"
#include "core/damaged_file.h"
#include "core/main_cfg.h"
#include "driversupport/locked_driver.h"
#include "events/event_server.h"
#include "migration/migration.h"
#include "platform/system/memory.h"
#include "platform/system/storage/files.h"
#include "reports/template_files.h"
#include "support/meridane_setup.h"
#include "support/version.h"
#include "system/comm_system.h"
#include "system/device_nodes.h"
#include "systemevents/system_events_server.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "user/user_rights.h"

namespace {

bool HasUsers() {
  XmlDocument security;
  if (!security.Load(QDMeridaneSetup::Get().CfgFile(L"Security.xcfg"))) return false;
  const XmlNode* const users = security.Node(L"Security/Users");
  return users && users->Size() > 0;
}

// Fills the document, or says why that cannot be. Also says so of a file that it had to put aside.
bool ReadFile(QDMainCfg& configuration, QDWString& problem) {
  const QDWString path = QDMeridaneSetup::Get().CfgFile(L"default.xcfg");
  if (!configuration.Load(path) && _waccess(path, 0) == 0) {
    const QDWString aside = PutAside(path);
    if (aside.IsEmpty()) {  // the next save would replace it
      const std::wstring reason = Utf8ToWide(std::strerror(errno));
      problem = QDFormat(QDLoadString(60103), path.Text(), reason);
      return false;
    }
    problem = QDFormat(QDLoadString(60104), path.Text(), aside.Text());
  }
  if (const auto failure = TakeOverOlderInstallation(configuration, MainDisplay())) {
    problem = QDFormat(QDLoadString(63100), failure->path.Text(), failure->reason.Text());
    return false;
  }
  if (!configuration.IsOK()) {
    configuration.Create(L"main");
    // The plant had users, so it stays closed to others.
    if (HasUsers()) configuration.Root()->SetValue(L"Preferences/Authentication", L"T");
  }
  return true;
}

// Adds to the problem what the plant lacks because a further file of the configuration is damaged:
// nobody would miss an alarm before it is due, or a report before the month's end.
void PutDamagedPartsAside(QDWString& problem) {
  constexpr struct {
    const wchar_t* files;
    int title;
  } kParts[] = {
      {L"default.xeve", 32782_text}, {L"default.xtmt", 32856_text}, {L"default.xpark", 34028_text},
      {L"default.xcal", 34089_text}, {L"Security.xcfg", 878_text},  {L"*.XDCT", 32381_text},
      {L"*.XSCN", 731_text},         {L"*.XRPT", 32382_text},       {L"*.XSTY", 710_text}};
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  for (const auto& [files, title] : kParts) {
    for (const FoundFile& file : FindFiles(setup.CfgFile(files))) {
      const QDWString path = setup.CfgFile(file.name.c_str());
      if (file.is_folder || XmlDocument().Load(path)) continue;
      const QDWString aside = PutAside(path);
      if (!problem.IsEmpty()) problem += L"\n\n";
      problem += QDFormat(QDLoadString(60106), QDLoadString(title), path.Text(),
                          (aside.IsEmpty() ? path : aside).Text());
    }
  }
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

// The program may have been killed when the start screen's file had its new name, but the
// preferences not yet. Until they had it, the file still told the old one.
void FindRenamedStartScreen(QDMainCfg& configuration) {
  constexpr wchar_t kExtension[] = L".XSCN";
  XmlNode* const start = configuration.Node(L"Preferences/StartScreen");
  if (!start || start->Value().IsEmpty()) return;
  if (!FindDocumentFile(start->Value(), kExtension).IsEmpty()) return;
  for (const QDWString& name : DocumentNames(kExtension)) {
    XmlDocument screen;
    if (!screen.Load(FindDocumentFile(name, kExtension))) continue;
    if (screen.Value(L"name") != start->Value()) continue;
    start->SetValue(name.Text());
    configuration.SetDirty(true);
    configuration.Save();
    return;
  }
}

void LoadUnits(const XmlNode& setups) {
  for (const XmlNode* setup : setups.Childs()) {
    if (const LockedDriver driver(setup->Value(L"DriverId")); driver) {
      driver->UpdateUserUnits(*setup);
    }
  }
}

}  // namespace

bool LoadConfiguration(QDWString* problem) {
  QDMainCfg& configuration = QDMainCfg::Get();
  QDCommSystem& devices = QDCommSystem::Get();
  configuration.Reset(L"");
  devices.Reset();

  QDWString message;
  const bool readable = ReadFile(configuration, message);
  if (readable) PutDamagedPartsAside(message);
  if (!readable) {
    configuration.Reset(L"");
    configuration.Create(L"main");
  }
  MakeMissingNodes(*configuration.Root());
  if (readable) {
    StampVersion(configuration);
    FindRenamedStartScreen(configuration);
    const auto save = [&] {
      configuration.SetDirty(true);  // until it is saved, which is tried again
      return configuration.Save();
    };
    const bool devices_have_all = RenameDevicesHistory(configuration.Node(L"CommSystem"), save);
    if (!RenameCountersHistory() || !devices_have_all) {
      if (!message.IsEmpty()) message += L"\n\n";
      message += QDLoadString(32927);
    }
  }
  if (problem) *problem = message;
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
  ReleaseFreedMemory();  // that of the plant before
  return readable;
}

bool StoreMode() {
  const DWORD mode = QDMeridaneSetup::Get().Runtime();
  return UserSettings().ReadDword(L"Runtime").value_or(0) == mode ||
         UserSettings().WriteDword(L"Runtime", mode);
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
