#include "migration/migration.h"

#include <set>

#include "driversupport/devices/morvath/morvath_conversion.h"
#include "driversupport/history/index_file.h"
#include "migration/alarms.h"
#include "migration/brace_screens.h"
#include "migration/event_logs.h"
#include "migration/safety_copy.h"
#include "migration/steps.h"
#include "migration/tariffs.h"
#include "migration/to_25.h"
#include "migration/to_27.h"
#include "platform/system/storage/native_path.h"
#include "support/version.h"
#include "tools/old_configuration.h"
#include "tools/progress.h"
#include "tools/texts/string_table.h"

using namespace migration;

namespace {

constexpr wchar_t kBraceFile[] = L"..\\cfg\\Default.cfg";

double VersionOf(const XmlDocument& configuration) {
  const double stated = configuration.Node(L"Information")
                            ? ReadDouble(configuration.Value(L"Information/Version"))
                            : kVersion27;
  // Only old releases list devices there, whatever has been stamped on their file since.
  const bool has_old_devices = !ChildrenAt(configuration.Root(), L"CommSystem/Devices").empty();
  return stated >= kVersion27 && has_old_devices ? 0 : stated;
}

// It stays where it is, so it must not come back to life when default.xcfg is damaged years later.
// Where an earlier release has converted it there is no copy, but the damaged file, put aside.
bool ReadBraceFile(XmlDocument& configuration, const SafetyCopy& copy) {
  if (copy.HasFinishedOne() || !Exists(kBraceFile)) return false;
  if (const QDWString aside = CfgFilePath(L"default.xcfg.1"); Exists(aside)) {
    Log(L"\"%s\" is not converted: \"%s\" has followed it", kBraceFile, aside);
    return false;
  }
  const QDWString path = configuration.FileName();
  if (QDCfgFile2XmlDocument(kBraceFile, path, configuration)) return true;
  LogUnreadable(kBraceFile);
  return false;
}

// Runs a long conversion of stored files, whose steps begin with a call of NextFile. The user sees
// at which it is, also of how many if that is known; who asks the program to end, ends it between
// two of them.
void ConvertStored(const std::function<void(const NextFile&)>& convert, size_t files = 0) {
  const QDWString caption = QDLoadString(64150), cancelling = QDLoadString(32037),
                  cancel = QDLoadString(312);
  const auto job = [&](QDProgress& progress) {
    if (files > 0) progress.SetRange(0, static_cast<int>(files));
    convert([&, is_told = false, position = 0](const wchar_t* path) mutable {
      if (progress.Cancelled()) throw MigrationFailure{path, QDLoadString(64151)};
      if (!std::exchange(is_told, true)) Log(L"converts stored files, from \"%s\" on", path);
      progress.SetText(path);
      if (files > 0) progress.SetPos(++position);
    });
    return true;
  };
  QDRunJob({.caption = caption, .cancel_text = cancelling, .button = cancel}, job);
}

// The data folder used to lie beside the program's.
void BringHistory(XmlNode& root, Journal& journal) {
  std::vector<QDWString> ids;  // of the devices that kept theirs there
  for (XmlNode* device : ChildrenAt(&root, L"CommSystem/Devices")) {
    const QDWString folder = AsFolder(device->Value(L"STDPath"));
    if (!folder.IsEmpty() && CompareNoCase(folder, kOldDataFolder) != 0) continue;
    device->EraseTag(L"STDPath");
    if (const QDWString id = device->Value(L"Id"); !id.IsEmpty()) ids.push_back(id);
  }
  const QDWString& folder = QDMeridaneSetup::Get().DataPath();
  if (NativePath(kOldDataFolder) == NativePath(folder)) return;
  std::set<std::wstring> present;
  for (const QDWString& name : FilesOf(folder, L"*.*")) present.insert(FoldedName(name.View()));
  std::vector<Move> copies;
  for (const QDWString& name : FilesOf(kOldDataFolder, L"*.*")) {
    const QDWString from = Joined(kOldDataFolder, name), to = DataFilePath(name);
    const auto owns = [&](const QDWString& id) {
      return CompareNoCase(name, id, id.GetLength()) == 0;
    };
    if (std::ranges::none_of(ids, owns)) {
      const bool is_alarm_log = FoldedName(name.View()).ends_with(L".ALM");
      if (FileMonth(TitleOf(name)).IsKnown() && !is_alarm_log) {
        Log(L"\"%s\" is not copied: it belongs to no device", from);
      }
    } else if (present.insert(FoldedName(name.View())).second) {
      copies.push_back({from, to});
    } else {
      Log(L"\"%s\" is not copied: \"%s\" is there already", from, to);
    }
  }
  if (!copies.empty()) SHPathPrepareForWriteW(folder);
  ConvertStored([&](const NextFile& next) { journal.CopyAll(copies, next); }, copies.size());
}

// Brings what lay in brace files to the first form of XML.
void ConvertBraceFiles(XmlNode& root, const DisplayMetrics& display, Journal& journal) {
  if (XmlNode* http = root.Node(L"Preferences/HTTP")) {
    root.SetValue(L"Preferences/Authentication", http->Value(L"Authenticated"));
    http->EraseTag(L"Authenticated");
  }
  BringHistory(root, journal);
  QDTransformAlarmCfgToEventXml alarms(journal);
  alarms.AlarmQDCfgFile2EventsXml(root);
  root.EraseTag(L"Alarms");
  root.EraseTag(L"AlarmGroups");
  TariffQDCfgFile2DiscriminatorXml();
  QDTransformScadaCfgToXml(display, alarms.GroupIds())
      .ScadaQDCfgFile2Xml(NodeOrNew(root, L"Preferences"));
}

void ConvertMeterFiles(const XmlDocument& configuration, Journal& journal) {
  ConvertStored([&](const NextFile& next) {
    QDWString last;
    const QDTransformStdToZabFiles meters([&](const wchar_t* path) {
      next(path);
      last = path;
      journal.Remove(IndexFile::PathOf(path));
      journal.Remove(path);
    });
    if (!meters.TransformFiles(configuration)) Fail(last);
  });
}

void ConvertEventLogs(Journal& journal) {
  ConvertStored(
      [&](const NextFile& next) { QDTransformEventsFilesTo27(journal, next).Transform(); });
}

// All the steps that the installation lacks. The main configuration is not saved.
void Convert(XmlDocument& configuration, bool has_braces, const DisplayMetrics& display,
             Journal journal) {
  const double version = has_braces ? 0 : VersionOf(configuration);
  if (has_braces) ConvertBraceFiles(*configuration.Root(), display, journal);
  if (version < kVersion25) QDTransformCfgTo25(display, journal).transform();
  ConvertMeterFiles(configuration, journal);
  QDTransformCfgTo27(journal).transform(configuration);
  ConvertEventLogs(journal);
}

// At once, not at the next start: meanwhile the old release can go on, and what is changed in the
// configuration to remove the cause, such as a device's folder, is not overwritten by the copy.
void TakeBack(const SafetyCopy& copy) {
  try {
    copy.Restore();
    copy.Abandon();
  } catch (const MigrationFailure& failure) {
    Log(L"the next start takes back the rest; \"%s\": %s", failure.path, failure.reason);
  }
}

void Migrate(XmlDocument& configuration, const DisplayMetrics& display) {
  const SafetyCopy copy;
  const bool was_interrupted = copy.IsUnfinished();
  if (configuration.IsOK() && VersionOf(configuration) >= kVersion27) {
    if (was_interrupted) copy.Finish();
    return;
  }
  if (was_interrupted) {
    copy.Restore();
    configuration.Load(QDWString(configuration.FileName()));
  }
  const bool has_braces = !configuration.IsOK();
  if (has_braces && !ReadBraceFile(configuration, copy)) {
    if (was_interrupted) copy.Abandon();
    return;
  }
  Log(L"takes over the configuration and the history of an older release");
  if (!was_interrupted) copy.Make();

  try {
    Convert(configuration, has_braces, display, copy.OpenJournal());
  } catch (const MigrationFailure&) {
    TakeBack(copy);
    throw;
  }

  // From this save on, the installation is the new one.
  XmlNode& root = *configuration.Root();
  if (!root.Node(L"Information")) root.SetValue(L"Information/Program", L"Meridane");
  root.SetValue(L"Information/Version", kProgramVersion);
  if (!configuration.Save()) Fail(configuration.FileName());
  copy.Finish();
}

}  // namespace

std::optional<MigrationFailure> TakeOverOlderInstallation(XmlDocument& configuration,
                                                          const DisplayMetrics& display) {
  try {
    Migrate(configuration, display);
    return {};
  } catch (const MigrationFailure& failure) {
    Log(L"stopped at \"%s\": %s", failure.path, failure.reason);
    return failure;
  }
}
