#include "system/device_nodes.h"

#include <algorithm>
#include <map>

#include "platform/system/text/text.h"
#include "support/driver_catalogue.h"
#include "support/driver_types.h"
#include "support/file_names.h"
#include "tools/format.h"

std::vector<const XmlNode*> AllDriverNodes(const XmlNode* system) {
  std::vector<const XmlNode*> nodes;
  for (const XmlNode* parent : ChildrenAt(system, L"")) {
    nodes.push_back(parent);
    for (const XmlNode* child : ChildrenAt(parent, L"ChildDevices")) nodes.push_back(child);
  }
  return nodes;
}

QDWString DriverTypeOf(const XmlNode& node) {
  const QDWString type = node.Value(L"Driver");
  return CatalogueWord(type);
}

bool IsNameAllowed(const wchar_t* name, const XmlNode* system) {
  return std::ranges::none_of(AllDriverNodes(system), [name](const XmlNode* node) {
    return CompareNoCase(node->Value(L"Name"), name) == 0;
  });
}

bool HasNumber(const XmlNode& node, const wchar_t* key, int number) {
  const QDWString text = node.Value(key);
  return !text.IsEmpty() && ReadInt(text) == number;
}

bool MayShareStation(const wchar_t* type) {
  return (DriverInfo(type).allowed & CDriverInfo::kShareStation) != 0;
}

bool IsStationTaken(const XmlNode& parent, int station, const wchar_t* except_id) {
  return HasNumber(parent, L"StNum", station) ||
         std::ranges::any_of(ChildrenAt(&parent, L"ChildDevices"), [&](const XmlNode* child) {
           return HasNumber(*child, L"StNum", station) &&
                  (!*except_id || child->Value(L"Id") != except_id);
         });
}

bool HasSerialPort(const XmlNode& driver) {
  return driver.Value(L"Driver") == driver_type::kComSerial || driver.Value(L"Type") == L"RS";
}

bool SpeaksModbusTcp(const XmlNode& driver) {
  const QDWString type = driver.Value(L"Driver");
  return type == driver_type::kComModbusTcp || type == driver_type::kComGenericModbusTcp ||
         driver.Value(L"Type") == L"ModbusTCP";
}

namespace {

constexpr wchar_t kHasRoom[] = L"HasRoom";  // in it: nothing is in the way of the new names

struct Renaming {
  XmlNode* device;
  XmlNode* files;

  QDWString OldName() const { return files->Value(L"Name"); }
  QDWString NewName() const { return device->Value(L"Name"); }
  bool MoveTo(const wchar_t* name) const {
    const bool moved = RenameDeviceFilesDataName(files, name);
    files->SetValue(L"Name", name);
    return moved;
  }
};

std::vector<Renaming> FindRenamings(XmlNode* system) {
  std::vector<Renaming> renamings;
  for (const XmlNode* node : AllDriverNodes(system)) {
    XmlNode* device = const_cast<XmlNode*>(node);  // it is the caller's to change
    if (XmlNode* files = device->Node(kHistoryFiles)) renamings.push_back({device, files});
  }
  return renamings;
}

// Who holds a name that another one is to get is called otherwise for a while. What else has such a
// name was left by a device that is gone.
bool MakeRoom(const std::vector<Renaming>& renamings) {
  bool moved = true;
  for (const Renaming& holder : renamings) {
    const QDWString name = holder.OldName();
    const bool wanted = std::ranges::any_of(renamings, [&](const Renaming& other) {
      return CompareNoCase(other.NewName(), name) == 0;
    });
    // Always the same one: after a crash the files are looked for there.
    if (wanted) moved &= holder.MoveTo(QDFormat(L"%s~moving", name.Text()));
  }
  for (const Renaming& renaming : renamings) {
    if (IsTrue(*renaming.files, kHasRoom)) continue;  // those are its own, since it was renamed
    XmlDocument gone(*renaming.files);
    gone.Root()->SetValue(L"Name", renaming.NewName());
    if (!HasDeviceFiles(*gone.Root())) continue;
    XmlDocument free(gone);
    int parked = 0;
    do {
      free.Root()->SetValue(L"Name", QDFormat(L"%s~%d", renaming.NewName().Text(), ++parked));
    } while (HasDeviceFiles(*free.Root()));
    moved &= RenameDeviceFilesDataName(gone.Root(), free.Value(L"Name"));
  }
  return moved;
}

QDString WiringOf(const XmlNode& line) {
  XmlDocument wiring(line);
  std::vector<XmlNode*> drivers = ChildrenAt(wiring.Root(), L"ChildDevices");
  drivers.push_back(wiring.Root());
  for (XmlNode* driver : drivers) {
    for (const wchar_t* key : {L"Name", L"Description", kHistoryFiles}) driver->EraseTag(key);
  }
  QDString text;
  wiring.CreateXmlCode(text);
  return text;
}

}  // namespace

std::set<QDWString> RewiredLines(const XmlNode* before, const XmlNode* after) {
  std::set<QDWString> rewired;
  for (const XmlNode* line : ChildrenAt(after, L"")) {
    const QDWString id = line->Value(L"Id");
    const XmlNode* former = ChildWith(before, nullptr, L"Id", id);
    if (!former || WiringOf(*former) != WiringOf(*line)) rewired.insert(id);
  }
  return rewired;
}

bool NoteRenamedDevices(const XmlNode* before, XmlNode* after) {
  std::map<QDWString, const XmlNode*> earlier;
  for (const XmlNode* node : AllDriverNodes(before)) earlier.emplace(node->Value(L"Id"), node);
  for (const XmlNode* node : AllDriverNodes(after)) {
    const auto found = earlier.find(node->Value(L"Id"));
    if (found == earlier.end() || found->first.IsEmpty() || node->Node(kHistoryFiles)) continue;
    const QDWString name = found->second->Value(L"Name");
    // Files are found in any case of their name.
    if (name.IsEmpty() || CompareNoCase(name, node->Value(L"Name")) == 0) continue;
    XmlNode& files = *const_cast<XmlNode*>(node)->NewChild(kHistoryFiles);
    for (const wchar_t* key : {L"Name", L"STDPath", L"Driver"}) {
      if (const XmlNode* value = found->second->Node(key)) files.SetValue(key, value->Value());
    }
  }
  return !FindRenamings(after).empty();
}

bool RenameDevicesHistory(XmlNode* system, const std::function<bool()>& save) {
  const std::vector<Renaming> renamings = FindRenamings(system);
  if (renamings.empty()) return true;
  bool renamed = true;
  if (!std::ranges::all_of(renamings, [](auto& one) { return IsTrue(*one.files, kHasRoom); })) {
    renamed = MakeRoom(renamings);
    for (const Renaming& renaming : renamings) SetFlag(*renaming.files, kHasRoom, true);
    // From here on the new names are those of the devices' own files, also after a crash.
    if (!save()) return false;
  }
  for (const Renaming& renaming : renamings) {
    const bool moved = RenameDeviceFilesDataName(renaming.files, renaming.NewName());
    if (moved) renaming.device->EraseTag(kHistoryFiles);
    renamed &= moved;
  }
  return save() && renamed;
}
