#include "migration/to_27.h"

#include "migration/steps.h"
#include "platform/system/storage/native_path.h"
#include "support/file_names.h"
#include "tools/guid.h"

using namespace migration;

namespace {

// Texts named their styles, and now have their ids.
void ReferToStyles(XmlNode& parent) {
  for (const wchar_t* tag : {L"date", L"label", L"formule"}) {
    for (XmlNode* text : ChildrenAt(&parent, L"", tag)) {
      if (QDWString id; StyleName2Id(text->Value(L"style"), id)) text->SetValue(L"style", id);
    }
  }
}

void transformStylesInControls(XmlNode& page) {
  ReferToStyles(page);
  for (XmlNode* conditioned : ChildrenAt(&page, L"", L"conditioned")) {
    for (XmlNode* control : ChildrenAt(conditioned, L"", L"control")) ReferToStyles(*control);
  }
}

// Whether its file is called "<id>.<name>" already.
bool HasNewForm(const XmlDocument& document, const QDWString& file_name) {
  const QDWString id = document.Value(L"id");
  return wtoguid(id) != GUID() && file_name.StartsWith(Joined(id, L"."));
}

// Their names are those of their logs from now on: "Pump" and "PUMP" would share one.
void GiveEventsFileNames(const std::vector<XmlNode*>& events) {
  UniqueNames names(UniqueNames::kAnyCaseIsTheSame);
  for (const XmlNode* event : events) names.Reserve(event->Value(L"name"));
  for (XmlNode* event : events) {
    const QDWString old_name = event->Value(L"name"), name = names.Give(old_name);
    if (name == old_name) continue;
    event->SetValue(L"name", name);
    Log(L"the event \"%s\" is now called \"%s\"", old_name, name);
  }
}

// "Meter" of "Meter 03-2009"; empty for a title of another form.
QDWString DeviceOfTitle(const QDWString& title) {
  constexpr std::wstring_view kEnding = L" 00-0000";
  const int length = title.GetLength() - static_cast<int>(kEnding.size());
  const auto fits = [](wchar_t unit, wchar_t form) {
    return form == L'0' ? IsDigitUnit(unit) : unit == form;
  };
  const bool has_form =
      length > 0 && std::ranges::equal(title.View().substr(length), kEnding, fits);
  return has_form ? title.Left(length) : QDWString();
}

// These have a conversion of their own.
bool IsOldEventLog(const QDWString& name) {
  return name.EndsWith(L".dat") || (name.StartsWith(L"Events") && name.EndsWith(L".eve"));
}

}  // namespace

// Each step looks up what those before it have made.
void QDTransformCfgTo27::transform(XmlDocument& configuration) {
  XmlNode& root = *configuration.Root();
  transformDefaultCommSystemNode(root);
  if (XmlNode* groups = root.Node(L"DeviceGroups")) transformDefaultDeviceGroupsNode(*groups);
  transformDefaultViewSetupsNode(root);
  transformDefaultUnitSetupsNode(root);
  transformFiles(L"*.xsty", true);
  transformFiles(L"*.xscn", false);
  transformFiles(L"*.xrpt", false);
  transformEventFile();

  own_folders_.push_back(QDMeridaneSetup::Get().DataPath());
  std::set<std::string> done;
  for (const QDWString& folder : own_folders_) {
    if (done.insert(NativePath(folder)).second) transformDataFiles(folder);
  }
  transformSecurityFile();
}

void QDTransformCfgTo27::transformNames(XmlDocument& document) const {
  for (XmlNode* page : ChildrenAt(document.Root(), L"", L"page")) {
    for (XmlNode* link : ChildrenAt(page, L"", L"showDevice")) {
      const auto group = virtual_devices_.find(link->Value(L"device"));
      if (group != virtual_devices_.end()) link->SetValue(L"device", group->second.driver_name);
    }
  }
  device_renames_.Apply(*document.Root());
  variable_renames_.Apply(*document.Root());
}

// "<name>.xscn" becomes "<id>.<name>.xscn", and so do reports and styles.
void QDTransformCfgTo27::transformFiles(const wchar_t* pattern, bool are_styles) const {
  for (const QDWString& file_name : FilesOf(QDMeridaneSetup::Get().CfgPath(), pattern)) {
    XmlDocument document;
    if (!LoadDocument(document, CfgFilePath(file_name)) || HasNewForm(document, file_name))
      continue;
    XmlNode& root = *document.Root();
    if (VersionOfDocument(document) < kVersion27) root.SetValue(L"version", L"2.7");
    if (!are_styles) {
      transformNames(document);
      for (XmlNode* page : ChildrenAt(&root, L"", L"page")) transformStylesInControls(*page);
    }
    const QDWString id = NewGuidText();
    root.SetValue(L"name", are_styles ? root.Value(L"id") : TitleOf(file_name));
    root.SetValue(L"id", id);
    QDWString new_name;
    JoinFileName(id, file_name, new_name);
    if (SaveDocument(document, CfgFilePath(new_name))) RemoveFile(CfgFilePath(file_name));
  }
}

void QDTransformCfgTo27::transformEventFile() const {
  const QDWString path = CfgFilePath(kEventsFile);
  XmlDocument events;
  if (!LoadDocument(events, path)) return;
  transformNames(events);
  GiveEventsFileNames(ChildrenAt(events.Root(), L"events", L"event"));
  SaveDocument(events, path);
}

// Each file of a month goes to that month's folder, under its device's new name.
void QDTransformCfgTo27::transformDataFiles(const QDWString& folder) {
  if (!Exists(folder)) return Log(L"there is no folder \"%s\" whose history to convert", folder);
  std::vector<Move> moves;
  std::set<std::wstring> months, targets;  // `targets` has also what lies in those months' folders
  for (const QDWString& name : FilesOf(folder, L"*.*")) {
    const QDWString from = Joined(folder, name), title = TitleOf(name);
    const QDWString device = DeviceOfTitle(title);
    const QDWString* const renamed = device_renames_.Find(device);
    if (!renamed && IsOldEventLog(name)) continue;
    const FileMonth month(title);
    if (!month.IsKnown() || !Exists(from)) {
      Log(L"\"%s\" stays where it is: its name is not that of a month's file", from);
      continue;
    }
    const QDWString new_name = renamed ? Joined(*renamed, name.Mid(device.GetLength())) : name;
    const QDWString month_folder =
        QDFormat(L"%s%04d\\%02d\\", folder.Text(), month.year, month.month);
    if (months.insert(month_folder.Text()).second) {
      for (const FoundFile& present : FindFiles(Joined(month_folder, L"*.*"))) {
        targets.insert(FoldedName(Joined(month_folder, present.name.c_str()).View()));
      }
    }
    const QDWString to = Joined(month_folder, new_name);
    if (IsPossiblePath(to) && targets.insert(FoldedName(to.View())).second) {
      moves.push_back({from, to});
    } else {
      Log(L"\"%s\" stays where it is: it cannot become \"%s\"", from, to);
    }
  }
  // A copy from a medium may be read-only; the present month's is written on.
  AllowOwnerToWrite(folder);
  journal_.MoveAll(moves);
  for (const Move& move : moves) AllowOwnerToWrite(move.to);
}

void QDTransformCfgTo27::transformSecurityFile() const {
  const QDWString path = CfgFilePath(kSecurityFile);
  XmlDocument security;
  if (!LoadDocument(security, path) || VersionOfDocument(security) >= kVersion27) return;
  security.Root()->SetValue(L"version", L"2.7");
  for (XmlNode* profile : ChildrenAt(security.Root(), L"Security/Profiles", L"Profile")) {
    for (XmlNode* resource : ChildrenAt(profile, L"Resources", L"Resource")) {
      if (resource->Node(L"Name")) transformResource(*profile->Node(L"Resources"), *resource);
    }
  }
  ProtectPasswords(security);
  SaveDocument(security, path);
}

// A right named what it is on, and now has its id.
void QDTransformCfgTo27::transformResource(XmlNode& resources, XmlNode& resource) const {
  const QDWString type = resource.Value(L"Type"), name = resource.Value(L"Name");
  QDWString id;
  if (type == L"Device" || type == L"DeviceForce" || type == L"DeviceConfig") {
    if (const auto group = virtual_devices_.find(name); group != virtual_devices_.end()) {
      XmlNode& successor = *resources.NewChild(L"Resource");
      successor.SetValue(L"Type", L"CalculatedVariables");
      successor.SetValue(L"Id", group->second.id);
      return resources.RemoveChild(&resource);
    }
    if (const XmlNode* device = deviceNodeByName(name)) id = device->Value(L"Id");
  } else if (type == L"Screen" || type == L"Force") {
    ScreenName2Id(name, id);
  } else if (type == L"Report") {
    ReportName2Id(name, id);
  } else if (type == L"Event") {
    id = name;
  } else {
    return;
  }
  if (id.IsEmpty()) Log(L"a right on \"%s\" is lost: there is no such %s", name, type);
  SetUnlessEmpty(resource, L"Id", id);
  resource.EraseTag(L"Name");
}
