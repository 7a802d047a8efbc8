#include "system/device_nodes.h"

#include <algorithm>
#include <map>

#include "platform/system/text/text.h"
#include "support/driver_catalogue.h"
#include "support/driver_types.h"
#include "support/file_names.h"
#include "tools/format.h"

using namespace driver_type;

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
  const std::wstring_view word(type);
  return word == kGenericModbus || word == kOpcClient || word == kMerdan;
}

bool IsStationTaken(const XmlNode& parent, int station, const wchar_t* except_id) {
  return HasNumber(parent, L"StNum", station) ||
         std::ranges::any_of(ChildrenAt(&parent, L"ChildDevices"), [&](const XmlNode* child) {
           return HasNumber(*child, L"StNum", station) &&
                  (!*except_id || child->Value(L"Id") != except_id);
         });
}

bool HasSerialPort(const XmlNode& driver) {
  return driver.Value(L"Driver") == kComSerial || driver.Value(L"Type") == L"RS";
}

namespace {

struct Renaming {
  XmlDocument device;  // with the name that its files have now
  QDWString old_name, new_name;

  bool MoveTo(const wchar_t* name) {
    const bool moved = RenameDeviceFilesDataName(device.Root(), name);
    device.Root()->SetValue(L"Name", name);
    return moved;
  }
};

std::vector<Renaming> FindRenamings(const XmlNode* before, const XmlNode* after) {
  std::map<QDWString, QDWString> names;
  for (const XmlNode* node : AllDriverNodes(after)) {
    names.emplace(node->Value(L"Id"), node->Value(L"Name"));
  }
  std::vector<Renaming> renamings;
  for (const XmlNode* node : AllDriverNodes(before)) {
    const QDWString name = node->Value(L"Name");
    const auto now = names.find(node->Value(L"Id"));
    if (now == names.end() || now->first.IsEmpty() || name.IsEmpty()) continue;
    // Files are found in any case of their name.
    if (CompareNoCase(now->second, name) == 0) continue;
    renamings.push_back({XmlDocument(*node), name, now->second});
  }
  return renamings;
}

}  // namespace

bool RenameDevicesHistory(const XmlNode* before, const XmlNode* after) {
  std::vector<Renaming> renamings = FindRenamings(before, after);
  bool renamed = true;
  // Who holds a name that another one is to get makes room first.
  int parked = 0;
  for (Renaming& holder : renamings) {
    const bool wanted = std::ranges::any_of(renamings, [&](const Renaming& other) {
      return CompareNoCase(other.new_name, holder.old_name) == 0;
    });
    if (wanted) renamed &= holder.MoveTo(QDFormat(L"%s~%d", holder.old_name.Text(), ++parked));
  }
  for (Renaming& renaming : renamings) renamed &= renaming.MoveTo(renaming.new_name);
  return renamed;
}
