#include "system/device_pasts.h"

#include <algorithm>

#include "driversupport/counters/counter_sources.h"
#include "platform/system/text/text.h"
#include "support/driver_catalogue.h"
#include "support/driver_types.h"
#include "system/device_nodes.h"

namespace {

constexpr wchar_t kGoneDevices[] = L"GoneDevices";      // in the root: how they are found again
constexpr wchar_t kGoneVariables[] = L"goneVariables";  // in a device: id and code of each
constexpr wchar_t kLastCode[] = L"lastVarCode";
// While the devices are edited: those that were removed, and in a new one whose place it has taken.
constexpr wchar_t kRemoved[] = L"RemovedDevices", kInPlaceOf[] = L"InPlaceOf";

// What a device is told to make of its readings, those of the past too, and where these are.
constexpr const wchar_t* kOfThePast[] = {
    L"STDPath", L"SavePeriod", L"Discriminator",
    // What is wired to its inputs and outputs, as the weight of a pulse.
    L"Counters", L"Counter", L"Flows", L"Flow", L"Inputs", L"Outputs", L"Digitals",
    L"DigitalInputs", L"DigitalOutputs", L"Channels",
    // Of a Varrow, which does not tell them.
    L"UserUnit", L"DeviceMeasureDecimals", L"DeviceVoltageDecimals", L"DeviceCurrentDecimals"};

using Devices = std::map<QDWString, const XmlNode*>;

Devices ById(const XmlNode& root) {
  Devices devices;
  for (const XmlNode* device : AllDriverNodes(root.Node(L"CommSystem"))) {
    const QDWString id = device->Value(L"Id");
    if (!id.IsEmpty()) devices.emplace(id, device);
  }
  return devices;
}

XmlNode* Named(XmlNode& devices, const QDWString& name) {
  for (XmlNode* device : devices.Childs()) {
    if (CompareNoCase(device->Value(L"Name"), name) == 0) return device;
  }
  return nullptr;
}

// A pulse concentrator with outputs has another word for its inputs than one without.
void TranslateInputs(XmlNode& device) {
  constexpr const wchar_t* kLists[] = {L"Digitals", L"DigitalInputs"};
  constexpr const wchar_t* kWords[] = {L"Digital", L"DigitalInput"};
  const QDWString type = DriverTypeOf(device);
  const bool has_outputs = type == driver_type::kYalden || type == driver_type::kXarel;
  if (!has_outputs && type != driver_type::kAbrel && type != driver_type::kZephan) return;
  for (const XmlNode* input : ChildrenAt(&device, kLists[!has_outputs])) {
    XmlNode& same = *NodeOrNew(device, kLists[has_outputs]).NewChild(kWords[has_outputs]);
    for (const XmlNode* setting : input->Childs()) AppendCopy(same, *setting);
  }
  device.EraseTag(kLists[!has_outputs]);
}

void TakePast(XmlNode& device, const XmlNode& from) {
  for (const wchar_t* key : kOfThePast) {
    if (from.Node(key) && !device.Node(key)) AppendCopy(device, *from.Node(key));
  }
  TranslateInputs(device);
  const std::map<QDWString, int> codes = HistoryCodes(from);
  if (codes.empty()) return;
  device.SetValue(kLastCode, HighestCode(from));
  RememberCodes(device, codes);
}

void NoteGone(XmlNode& gone_devices, const XmlNode& device) {
  const QDWString name = device.Value(L"Name");
  if (XmlNode* earlier = Named(gone_devices, name)) gone_devices.RemoveChild(earlier);
  XmlNode& gone = *gone_devices.NewChild(L"Device");
  gone.SetValue(L"Id", device.Value(L"Id"));
  gone.SetValue(L"Name", name);
  TakePast(gone, device);
}

// The device that was `id` stands in a group again if it did before; the one that was added in its
// place stood where all new ones do.
void KeepInGroups(const XmlNode* before, XmlNode& after, const wchar_t* id, const wchar_t* added) {
  for (XmlNode* entry : ChildrenAt(&after, L"Devices")) {
    if (entry->Value(L"Id") == added) after.Node(L"Devices")->RemoveChild(entry);
  }
  if (before && ChildWith(before->Node(L"Devices"), nullptr, L"Id", id)) {
    NodeOrNew(after, L"Devices").NewChild(L"Device")->SetValue(L"Id", id);
  }
  for (XmlNode* group : ChildrenAt(&after, L"Groups")) {
    const XmlNode* same =
        before ? ChildWith(before->Node(L"Groups"), nullptr, L"Id", group->Value(L"Id")) : nullptr;
    KeepInGroups(same, *group, id, added);
  }
}

void KeepId(const XmlNode& before, XmlNode& after, XmlNode& device, const XmlNode& earlier) {
  const QDWString id = earlier.Value(L"Id"), added = device.Value(L"Id");
  device.SetValue(L"Id", id);
  if (const XmlNode* files = earlier.Node(kHistoryFiles)) AppendCopy(device, *files);
  KeepInGroups(before.Node(L"DeviceGroups"), NodeOrNew(after, L"DeviceGroups"), id, added);
  if (DriverTypeOf(device) == DriverTypeOf(earlier)) return;
  // How its values were shown says nothing of another model's.
  for (const wchar_t* setups : {L"ViewSetups", L"UnitSetups"}) {
    XmlNode* node = after.Node(setups);
    if (XmlNode* setup = ChildWith(node, nullptr, L"DriverId", id)) node->RemoveChild(setup);
  }
}

}  // namespace

void NoteRemovedDevice(XmlNode& root, const XmlNode& device) {
  XmlNode& removed = NodeOrNew(root, kRemoved);
  const QDWString name = device.Value(L"Name");
  if (XmlNode* earlier = Named(removed, name)) removed.RemoveChild(earlier);
  XmlNode& entry = *removed.NewChild(L"Device");
  entry.SetValue(L"Id", device.Value(device.Node(kInPlaceOf) ? kInPlaceOf : L"Id"));
  entry.SetValue(L"Name", name);
}

void NoteAddedDevice(XmlNode& root, XmlNode& device) {
  XmlNode* removed = root.Node(kRemoved);
  XmlNode* entry = removed ? Named(*removed, device.Value(L"Name")) : nullptr;
  if (!entry) return;
  device.SetValue(kInPlaceOf, entry->Value(L"Id"));
  removed->RemoveChild(entry);
}

void SettleDevicePasts(const XmlNode& before, XmlNode& after) {
  after.EraseTag(kRemoved);
  const Devices earlier = ById(before), later = ById(after);
  XmlNode& gone_devices = NodeOrNew(after, kGoneDevices);
  for (const auto& [id, device] : earlier) {
    if (!later.contains(id)) NoteGone(gone_devices, *device);
  }
  std::vector<XmlNode*> added;  // first those that have taken a place
  for (const auto& [id, device] : later) {
    if (earlier.contains(id)) continue;
    const auto at = device->Node(kInPlaceOf) ? added.begin() : added.end();
    added.insert(at, const_cast<XmlNode*>(device));  // it is the caller's to change
  }
  for (XmlNode* node : added) {
    XmlNode& device = *node;
    XmlNode* gone = ChildWith(&gone_devices, nullptr, L"Id", device.Value(kInPlaceOf));
    if (!gone) gone = Named(gone_devices, device.Value(L"Name"));
    device.EraseTag(kInPlaceOf);
    const QDWString gone_id = gone ? gone->Value(L"Id") : QDWString();
    if (gone) TakePast(device, *gone);
    const auto replaced = earlier.find(gone_id);
    if (replaced != earlier.end()) KeepId(before, after, device, *replaced->second);
    if (!DriverInfo(DriverTypeOf(device).View()).IsConnection()) {
      CounterSources::BeginAnew(device.Value(L"Id"), gone_id);
    }
    if (gone) gone_devices.RemoveChild(gone);
  }
  // A device that was there already brings its own past to a name, and the old files make room.
  for (const auto& [id, device] : later) {
    if (XmlNode* gone = Named(gone_devices, device->Value(L"Name"))) gone_devices.RemoveChild(gone);
  }
  if (gone_devices.Size() == 0) after.EraseTag(kGoneDevices);
}

std::map<QDWString, int> HistoryCodes(const XmlNode& device) {
  std::map<QDWString, int> codes;
  for (const wchar_t* list : {kGoneVariables, L"variables"}) {
    for (const XmlNode* variable : ChildrenAt(&device, list)) {
      codes[variable->Value(L"id")] = ReadInt(variable->Value(L"varCode"));
    }
  }
  return codes;
}

void RememberCodes(XmlNode& device, const std::map<QDWString, int>& codes) {
  device.EraseTag(kGoneVariables);
  const std::map<QDWString, int> present = HistoryCodes(device);
  for (const auto& [id, code] : codes) {
    const auto has_it = [code = code](const auto& variable) { return variable.second == code; };
    if (present.contains(id) || std::ranges::any_of(present, has_it)) continue;
    XmlNode& variable = *NodeOrNew(device, kGoneVariables).NewChild(L"variable");
    variable.SetValue(L"id", id);
    variable.SetValue(L"varCode", code);
  }
}

int HighestCode(const XmlNode& map) {
  int highest = ReadInt(map.Value(kLastCode));  // it may be missing, or lag behind
  for (const auto& [id, code] : HistoryCodes(map)) highest = std::max(highest, code);
  return highest;
}
