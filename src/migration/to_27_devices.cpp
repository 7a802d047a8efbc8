#include "migration/steps.h"
#include "migration/to_27.h"
#include "support/driver_catalogue.h"
#include "support/driver_types.h"
#include "tools/guid.h"

using namespace migration;

namespace {

constexpr wchar_t kVirtualDevice[] = L"VIRTUAL";

const wchar_t* ConnectionDriver(const QDWString& type) {
  if (type == L"UDP") return driver_type::kComUdp;
  if (type == L"ModbusTCP") return driver_type::kComModbusTcp;
  return type == L"TCP" ? driver_type::kComTcp : driver_type::kComSerial;
}

bool HasDriver(const XmlNode& device, std::initializer_list<const wchar_t*> types) {
  const QDWString driver = device.Value(L"Driver");
  return std::ranges::any_of(types, [&](const wchar_t* type) { return driver == type; });
}

// Such a device is a connection itself now.
bool OwnsItsLink(const XmlNode& device) {
  const CDriverInfo& type = DriverInfo(CatalogueWord(device.Value(L"Driver")));
  return *type.own_lines && !type.IsConnection();
}

bool CountsPulses(const XmlNode& device) {
  return HasDriver(device, {driver_type::kAbrel, driver_type::kZephan});
}

void CopySame(XmlNode& to, const XmlNode& from, std::initializer_list<const wchar_t*> tags) {
  for (const wchar_t* tag : tags) to.SetValue(tag, from.Value(tag));
}

}  // namespace

void QDTransformCfgTo27::transformDefaultCommSystemNode(XmlNode& root) {
  XmlNode* const system = root.Node(L"CommSystem");
  if (!system) return;
  ReserveNames(*system);
  std::vector<XmlNode*> pending, virtual_devices;
  for (XmlNode* device : ChildrenAt(system, L"Devices")) {
    const bool is_virtual = HasDriver(*device, {kVirtualDevice});
    (is_virtual ? virtual_devices : pending).push_back(device);
    const QDWString folder = AsFolder(device->Value(L"STDPath"));
    if (!is_virtual && !folder.IsEmpty()) own_folders_.push_back(folder);
  }
  std::vector<XmlNode*> connections;
  for (const XmlNode* old : ChildrenAt(system, L"Connections")) {
    XmlNode& node = AddConnection(*system, *old, pending);
    if (!OwnsItsLink(node)) connections.push_back(&node);
  }
  for (const XmlNode* device : pending) {
    Log(L"the device \"%s\" has no connection, and is left out", device->Value(L"Id"));
  }
  XmlDocument calculated;
  if (!virtual_devices.empty()) {
    LoadOrCreate(calculated, CfgFilePath(L"default.xcal"), L"variablesGroups");
  }
  for (const XmlNode* device : virtual_devices) {
    transformVirtualDevice2CalculatedVariables(*device, *calculated.Root(), root);
  }
  // Connections had names of their own. They ask last: a device's is that of its history too.
  for (XmlNode* node : connections)
    SetUnlessEmpty(*node, L"Name", NewName(node->Value(L"Name"), node));
  if (calculated.IsOK()) {
    transformNames(calculated);
    SaveDocument(calculated, CfgFilePath(L"default.xcal"));
  }
  system->EraseTag(L"Devices");
  system->EraseTag(L"Connections");
}

void QDTransformCfgTo27::ReserveNames(const XmlNode& system) {
  for (const XmlNode* device : ChildrenAt(&system, L"Devices")) {
    names_.Reserve(device->Value(L"Id"));
  }
  // A file that was stamped without being converted may have got devices of the new form since.
  for (const XmlNode* parent : ChildrenAt(&system, L"", L"Device")) {
    names_.Give(parent->Value(L"Name"));
    for (const XmlNode* child : ChildrenAt(parent, L"ChildDevices")) {
      names_.Give(child->Value(L"Name"));
    }
  }
}

// Takes its devices out of `pending`.
XmlNode& QDTransformCfgTo27::AddConnection(XmlNode& system, const XmlNode& old,
                                           std::vector<XmlNode*>& pending) {
  XmlNode& node = *system.NewChild(L"Device");
  for (const XmlNode* setting : old.Childs()) AppendCopy(node, *setting);
  node.SetValue(L"Id", NewGuidText());
  node.SetValue(L"Driver", ConnectionDriver(old.Value(L"Type")));

  const QDWString name = old.Value(L"Name");
  const auto is_own = [&](const XmlNode* device) { return device->Value(L"Connection") == name; };
  const XmlNode* owner = nullptr;
  for (const XmlNode* device : pending) {
    if (!is_own(device)) continue;
    if (!OwnsItsLink(*device)) {
      AddChildDevice(node, *device);
    } else if (const XmlNode* earlier = std::exchange(owner, device)) {
      Log(L"the device \"%s\" is left out: \"%s\" takes its connection", earlier->Value(L"Id"),
          device->Value(L"Id"));
    }
  }
  if (owner) MergeDevice(node, *owner);
  std::erase_if(pending, is_own);
  return node;
}

void QDTransformCfgTo27::AddChildDevice(XmlNode& connection, const XmlNode& device) {
  XmlNode& child = *NodeOrNew(connection, L"ChildDevices").NewChild(L"ChildDevice");
  for (const XmlNode* setting : device.Childs()) {
    if (setting->Tag() != L"Connection") AppendCopy(child, *setting);
  }
  child.SetValue(L"Name", NewName(device.Value(L"Id"), &child));
  child.SetValue(L"Id", NewGuidText());
  transformQuorvInputsCfg(child);
}

void QDTransformCfgTo27::MergeDevice(XmlNode& connection, const XmlNode& device) {
  for (const XmlNode* setting : device.Childs()) {
    const QDWString& tag = setting->Tag();
    if (tag == L"Driver" || tag == L"Description") {
      connection.SetValue(tag, setting->Value());
    } else if (tag != L"Connection" && tag != L"Id") {
      AppendCopy(connection, *setting);
    }
  }
  const QDWString id = device.Value(L"Id");
  connection.SetValue(L"Name", NewName(id.IsEmpty() ? connection.Value(L"Name") : id, &connection));
  transformQuorvInputsCfg(connection);
}

// One list of inputs becomes three. The device has its final name, which the renames carry.
void QDTransformCfgTo27::transformQuorvInputsCfg(XmlNode& device) {
  constexpr uint32_t kSecondsAMinute = 60;
  constexpr int kFlowWindow = 30;
  if (!CountsPulses(device) || !device.Node(L"Inputs")) return;
  XmlNode& counters = NodeOrNew(device, L"Counters");
  XmlNode& digitals = NodeOrNew(device, L"Digitals");
  XmlNode& flows = NodeOrNew(device, L"Flows");
  const QDWString name = device.Value(L"Name");
  for (const XmlNode* input : ChildrenAt(&device, L"Inputs", L"Input")) {
    const QDWString type = input->Value(L"Type");
    if (type == L"Counter") {
      CopySame(*counters.NewChild(L"Counter"), *input,
               {L"Num", L"Description", L"Unit", L"Factor"});
    } else if (type == L"Digital") {
      CopySame(*digitals.NewChild(L"Digital"), *input, {L"Num", L"Description"});
    } else if (type == L"Caudal") {
      XmlNode& flow = *flows.NewChild(L"Flow");
      SetFlag(flow, L"Enabled", true);
      CopySame(flow, *input, {L"Num", L"Description", L"Unit", L"Factor"});
      flow.SetValue(L"Time", int(ReadInt(input->Value(L"Time", L"1")) * kSecondsAMinute));
      flow.SetValue(L"Window", kFlowWindow);
      const int number = ReadInt(input->Value(L"Num"));
      variable_renames_.Add(QDFormat(L"%s.C%d", name.Text(), number),
                            QDFormat(L"%s.F%d", name.Text(), number));
    }
  }
  device.EraseTag(L"Inputs");
}

void QDTransformCfgTo27::transformVirtualDevice2CalculatedVariables(const XmlNode& device,
                                                                    XmlNode& groups,
                                                                    XmlNode& root) {
  const QDWString old_name = device.Value(L"Id"), name = NewName(old_name, nullptr),
                  id = NewGuidText();
  const QDWString driver_name = QDFormat(L"%s_%s", driver_type::kVirtualCalculated, name.Text());
  virtual_devices_.try_emplace(old_name, CalculatedGroup{id, driver_name});
  XmlNode* const views = root.Node(L"ViewSetups");
  XmlNode* const all_units = root.Node(L"UnitSetups");
  XmlNode* const units = ChildWith(all_units, L"UnitSetup", L"DriverId", old_name);

  XmlNode& group = *groups.NewChild(L"variablesGroup");
  group.SetValue(L"id", id);
  group.SetValue(L"name", name);
  group.SetValue(L"description", device.Value(L"Description"));
  XmlNode& variables = *group.NewChild(L"variables");
  for (const XmlNode* old : ChildrenAt(&device, L"Variables")) {
    XmlNode& variable = *variables.NewChild(L"variable");
    variable.SetValue(L"id", NewGuidText());
    CopyTexts(variable, *old,
              {{L"name", L"Id"},
               {L"title", L"Name"},
               {L"units", L"Units"},
               {L"sampleMode", L"SampleMode"},
               {L"value", L"Value"}});
    const QDWString code = old->Value(L"Id");
    if (const XmlNode* unit = ChildWith(units, L"Unit", L"Name", code)) {
      variable.SetValue(L"userDecimals", unit->Value(L"Decimals"));
    }
    variable_renames_.Add(QDFormat(L"%s.%s", name.Text(), code.Text()),
                          QDFormat(L"%s.%s", driver_name.Text(), code.Text()));
  }
  if (XmlNode* view = ChildWith(views, L"ViewSetup", L"DriverId", old_name))
    views->RemoveChild(view);
  if (units) all_units->RemoveChild(units);
}

void QDTransformCfgTo27::transformDefaultDeviceGroupsNode(XmlNode& group) const {
  for (XmlNode* device : ChildrenAt(&group, L"Devices")) ReferById(*device, L"Id");
  for (XmlNode* inner : ChildrenAt(&group, L"Groups")) transformDefaultDeviceGroupsNode(*inner);
}

void QDTransformCfgTo27::transformDefaultViewSetupsNode(XmlNode& root) const {
  for (XmlNode* setup : ChildrenAt(&root, L"ViewSetups", L"ViewSetup")) {
    const XmlNode* const device = ReferById(*setup, L"DriverId");
    if (!device || !CountsPulses(*device)) continue;
    for (XmlNode* check : ChildrenAt(setup, L"", L"Check")) {  // only flows have limits
      check->SetValue(L"Var", Joined(L"F", check->Value(L"Var").Mid(1)));
    }
  }
}

void QDTransformCfgTo27::transformDefaultUnitSetupsNode(XmlNode& root) const {
  for (XmlNode* setup : ChildrenAt(&root, L"UnitSetups", L"UnitSetup")) {
    ReferById(*setup, L"DriverId");
  }
}

QDWString QDTransformCfgTo27::NewName(const QDWString& old_name, const XmlNode* node) {
  if (old_name.IsEmpty()) return old_name;
  QDWString name = names_.Give(old_name);
  const bool is_meant = nodes_.try_emplace(old_name, node).second;
  if (name != old_name) {
    if (is_meant) device_renames_.Add(old_name, name);
    Log(L"\"%s\" is now called \"%s\"", old_name, name);
  }
  return name;
}

const XmlNode* QDTransformCfgTo27::deviceNodeByName(const QDWString& old_name) const {
  const auto found = nodes_.find(old_name);
  return found == nodes_.end() ? nullptr : found->second;
}

const XmlNode* QDTransformCfgTo27::ReferById(XmlNode& holder, const wchar_t* tag) const {
  const XmlNode* const device = deviceNodeByName(holder.Value(tag));
  if (device) holder.SetValue(tag, device->Value(L"Id"));
  return device;
}
