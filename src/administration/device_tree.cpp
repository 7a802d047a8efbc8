#include "administration/device_tree.h"

#include <algorithm>

#include "administration/add_device_dialog.h"
#include "deviceconfig/dialog_table.h"
#include "driversupport/driver.h"
#include "support/driver_catalogue.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "system/device_nodes.h"
#include "system/device_pasts.h"
#include "tools/guid.h"

namespace {

void RemoveFromGroup(XmlNode& group, const wchar_t* id) {
  for (XmlNode* device : ChildrenAt(&group, L"Devices", L"Device")) {
    if (device->Value(L"Id") == id) group.Node(L"Devices")->RemoveChild(device);
  }
  for (XmlNode* inner : ChildrenAt(&group, L"Groups", L"Group")) RemoveFromGroup(*inner, id);
}

XmlNode& GroupNamed(XmlNode& groups, const QDWString& name) {
  for (XmlNode* group : ChildrenAt(&groups, L"Groups", L"Group")) {
    if (group->Value(L"Id") == name) return *group;
  }
  XmlNode& group = *NodeOrNew(groups, L"Groups").NewChild(L"Group");
  group.SetValue(L"Id", name);
  return group;
}

}  // namespace

XmlDocument NewDriverNode(const wchar_t* tag) {
  XmlDocument driver;
  driver.Create(tag);
  driver.Root()->SetValue(L"Id", NewGuidText());
  return driver;
}

XmlNode* AddParentDriver(CWnd* owner, XmlNode* root, bool connections_only) {
  XmlDocument driver = NewDriverNode(L"Device");
  if (QDDlgDeviceSystemAddDevice(owner, driver.Root(), connections_only).DoModal() != IDOK ||
      !EditParentDriver(owner, driver.Root(), root)) {
    return nullptr;
  }
  XmlNode* added = &AppendCopy(NodeOrNew(*root, L"CommSystem"), *driver.Root());
  NoteAddedDevice(*root, *added);
  AddToDeviceGroups(added, added, root);
  return added;
}

XmlNode* AddChildDriver(CWnd* owner, XmlNode* parent_driver, XmlNode* root) {
  XmlDocument device = NewDriverNode(L"ChildDevice");
  if (QDDlgDeviceSystemAddDevice(owner, device.Root(), parent_driver).DoModal() != IDOK ||
      !EditChildDriver(owner, device.Root(), parent_driver, root)) {
    return nullptr;
  }
  XmlNode* added = &AppendCopy(NodeOrNew(*parent_driver, L"ChildDevices"), *device.Root());
  NoteAddedDevice(*root, *added);
  AddToDeviceGroups(added, parent_driver, root);
  return added;
}

void RemoveParentDriver(XmlNode* driver, XmlNode* root) {
  for (const XmlNode* device : ChildrenAt(driver, L"ChildDevices")) {
    NoteRemovedDevice(*root, *device);
    RemoveFromDeviceGroups(root, device->Value(L"Id"));
  }
  NoteRemovedDevice(*root, *driver);
  RemoveFromDeviceGroups(root, driver->Value(L"Id"));
  root->Node(L"CommSystem")->RemoveChild(driver);
}

void RemoveChildDriver(XmlNode* device, XmlNode* parent_driver, XmlNode* root) {
  NoteRemovedDevice(*root, *device);
  RemoveFromDeviceGroups(root, device->Value(L"Id"));
  parent_driver->Node(L"ChildDevices")->RemoveChild(device);
}

void AddToDeviceGroups(const XmlNode* device, const XmlNode* parent_driver, XmlNode* root) {
  if (!QDDriver::CanSelected(DriverTypeOf(*device))) return;
  XmlNode& groups = NodeOrNew(*root, L"DeviceGroups");
  XmlNode& group = QDMeridaneSetup::Get().HasParking()
                       ? GroupNamed(groups, parent_driver->Value(L"Name"))
                       : groups;
  NodeOrNew(group, L"Devices").NewChild(L"Device")->SetValue(L"Id", device->Value(L"Id"));
}

void RemoveFromDeviceGroups(XmlNode* root, const wchar_t* id) {
  if (XmlNode* groups = root->Node(L"DeviceGroups")) RemoveFromGroup(*groups, id);
}

std::vector<QDWString> ChildTypesOf(const XmlNode& driver) {
  std::vector<QDWString> types;
  QDDriver::CanHasChilds(driver, types);
  return types;
}

int BusLimit(const wchar_t* type) { return DriverInfo(type).stations.most_on_bus; }

int CountChildren(const XmlNode& parent_driver, const wchar_t* type) {
  return static_cast<int>(
      std::ranges::count_if(ChildrenAt(&parent_driver, L"ChildDevices"),
                            [type](const XmlNode* child) { return DriverTypeOf(*child) == type; }));
}

bool CanMoveDevices(const std::vector<XmlNode*>& devices, const XmlNode& target) {
  const std::vector<QDWString> allowed = ChildTypesOf(target);
  const bool is_bus = DriverTypeOf(target) == driver_type::kComParking;
  std::map<QDWString, int> moved;
  for (const XmlNode* device : devices) {
    const QDWString type = DriverTypeOf(*device);
    if (std::ranges::count(allowed, type) == 0) return false;
    if (!MayShareStation(type) && IsStationTaken(target, ReadInt(device->Value(L"StNum")))) {
      return false;
    }
    const int limit = is_bus ? BusLimit(type) : 0;
    if (limit && CountChildren(target, type) + ++moved[type] > limit) return false;
  }
  return true;
}

bool NeedsSettings(const XmlNode& device, const XmlNode& target) {
  const QDWString type = DriverTypeOf(device);
  return (type == driver_type::kDunmar || type == driver_type::kBosk) && !device.Node(L"Scale") &&
         SpeaksModbusTcp(target);
}

void MoveDevices(const std::vector<XmlNode*>& devices, XmlNode& source, XmlNode& target) {
  constexpr wchar_t kDownload[] = L"DownloadIEC";  // of files, in a protocol of their own
  for (XmlNode* device : devices) {
    XmlNode& moved = AppendCopy(NodeOrNew(target, L"ChildDevices"), *device);
    if (moved.Node(kDownload) && SpeaksModbusTcp(target)) SetFlag(moved, kDownload, false);
    source.Node(L"ChildDevices")->RemoveChild(device);
  }
}
