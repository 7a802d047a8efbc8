#include "events/log_names.h"

#include <algorithm>
#include <map>
#include <set>

#include "core/damaged_file.h"
#include "platform/system/storage/files.h"
#include "platform/system/storage/many_files.h"
#include "platform/system/storage/native_path.h"
#include "support/file_names.h"
#include "support/meridane_setup.h"
#include "tools/format.h"
#include "tools/log_file.h"
#include "tools/xml/xml_nodes.h"

namespace {

// In a renamed event: the present name of its logs. That is the event's old name, then for a moment
// its id.
constexpr wchar_t kLogs[] = L"logs";

// The new names of logs, by the old ones in upper case. A log with an empty new name is put aside:
// it belongs to an event that is gone, and lies in the way.
using NewNames = std::map<std::wstring, std::wstring>;

// Renames the logs of a month. Adds the old names of those that failed.
void RenameInFolder(const std::wstring& folder, const std::wstring& ending, const NewNames& names,
                    std::set<std::wstring>& failed) {
  const std::vector<FoundFile> files = FindFiles((folder + L'*' + ending + L"???").c_str());
  std::set<std::wstring> present;
  for (const FoundFile& file : files) present.insert(FoldedName(file.name));
  for (const FoundFile& file : files) {
    const size_t length = file.name.size() - ending.size() - 3;
    const std::wstring kind = FoldedName(file.name.substr(file.name.size() - 3));
    const auto found = names.find(FoldedName(file.name.substr(0, length)));
    if (found == names.end() || (kind != L"SUC" && kind != L"DAT")) continue;
    const std::wstring name = found->second + file.name.substr(length);
    const std::wstring& in_the_way = found->second.empty() ? file.name : name;
    if (!present.insert(FoldedName(in_the_way)).second) {
      PutAside((folder + in_the_way).c_str(), L"is in the way of a renamed event's log");
    }
    if (found->second.empty()) continue;
    if (RenameListed(folder.c_str(), file.name.c_str(), name.c_str()) == 0) continue;
    LogLine(L"%s%s cannot become %s\n", folder, file.name, name);
    failed.insert(found->first);
  }
}

// Returns the old names of the logs of which a file could not be renamed.
std::set<std::wstring> Rename(const NewNames& names) {
  CommitTogether disk;
  std::set<std::wstring> failed;
  const QDWString root = QDMeridaneSetup::Get().DataPath();
  ForEachMonthBack(root, [&](int year, int month) {
    const std::wstring folder = Format(L"%s%04d\\%02d\\", root, year, month);
    RenameInFolder(folder, Format(L" %02d-%04d.", month, year), names, failed);
    CommitFolder(folder.c_str());
  });
  if (!disk.Commit()) LogLine("The new names of the events' logs may not outlast a power cut\n");
  return failed;
}

}  // namespace

bool HasEventNamed(const wchar_t* document, const QDWString& name) {
  XmlDocument events;
  events.Load(QDMeridaneSetup::Get().CfgFile(document));
  return std::ranges::any_of(ChildrenAt(events.Root(), L"events"), [&](const XmlNode* event) {
    return CompareNoCase(event->Value(L"name"), name) == 0;
  });
}

void NoteRenamedEvents(const XmlNode* before, XmlNode* after) {
  std::map<QDWString, QDWString> old_names;
  for (const XmlNode* event : ChildrenAt(before, L"")) {
    old_names.try_emplace(event->Value(L"id"), event->Value(L"name"));
  }
  for (XmlNode* event : ChildrenAt(after, L"")) {
    const auto found = old_names.find(event->Value(L"id"));
    if (found == old_names.end() || event->Node(kLogs)) continue;
    // Names that differ in case only find the same files.
    if (CompareNoCase(found->second, event->Value(L"name")) == 0) continue;
    event->SetValue(kLogs, found->second);
  }
}

bool RenameEventLogs(XmlNode* events, const std::function<bool()>& save) {
  // First all logs get their event's id as name, then the new names: events may have swapped
  // theirs.
  NewNames away, back;
  std::vector<XmlNode*> renamed;
  for (XmlNode* event : ChildrenAt(events, L"")) {
    const QDWString id = event->Value(L"id"), name = event->Value(L"name");
    if (!event->Node(kLogs) || !SafeName(id) || !SafeName(name)) continue;
    renamed.push_back(event);
    if (event->Value(kLogs) != id) away.try_emplace(FoldedName(event->Value(kLogs).View()), id);
    back.try_emplace(FoldedName(id.View()), name);
  }
  if (renamed.empty()) return true;
  for (const XmlNode* event : renamed) {
    if (event->Value(kLogs) == event->Value(L"id")) continue;
    away.try_emplace(FoldedName(event->Value(L"name").View()));
  }
  const bool has_all = away.empty() || Rename(away).empty();
  for (XmlNode* event : renamed) event->SetValue(kLogs, event->Value(L"id"));
  if (!away.empty() && !save()) return false;
  const std::set<std::wstring> failed = Rename(back);
  for (XmlNode* event : renamed) {
    if (!failed.contains(FoldedName(event->Value(kLogs).View()))) event->EraseTag(kLogs);
  }
  return save() && has_all && failed.empty();
}
