#include "administration/security/rights.h"

#include "driversupport/driver.h"
#include "platform/system/storage/files.h"
#include "support/file_names.h"
#include "support/meridane_setup.h"
#include "system/device_nodes.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

namespace {

using List = std::vector<Guarded>;

List Devices(const GuardedThings& things) {
  List devices;
  for (const XmlNode* node : AllDriverNodes(things.comm_system)) {
    const QDWString type = DriverTypeOf(*node);
    if (QDDriver::CanSelected(type)) {
      devices.push_back({node->Value(L"Id"), node->Value(L"Name"), type});
    }
  }
  return devices;
}

List DevicesWithSetup(const GuardedThings& things) {
  List devices = Devices(things);
  std::erase_if(devices, [](const Guarded& device) { return !QDDriver::HasConfig(device.type); });
  return devices;
}

List Documents(const wchar_t* pattern) {
  List documents;
  for (const FoundFile& file : FindFiles(QDMeridaneSetup::Get().CfgFile(pattern))) {
    Guarded& document = documents.emplace_back();
    SplitFileName(file.name.substr(0, file.name.rfind('.')).c_str(), document.id, document.name);
  }
  return documents;
}

List Screens(const GuardedThings&) { return Documents(L"*.XSCN"); }
List Reports(const GuardedThings&) { return Documents(L"*.*.XRPT"); }

List EventRights(const GuardedThings&) {
  return {{L"Acknowledge", QDLoadString(32866)}, {L"Actived", QDLoadString(32864)},
          {L"Notified", QDLoadString(32865)},    {L"Logger", QDLoadString(32867)},
          {L"Variables", QDLoadString(34104)},   {L"Actions", QDLoadString(34105)}};
}

List CalculatedGroups(const GuardedThings& things) {
  const XmlDocument* document = things.calculated_variables;
  List groups;
  for (const XmlNode* group : ChildrenAt(document ? document->Root() : nullptr, L"")) {
    groups.push_back({group->Value(L"id"), group->Value(L"name")});
  }
  return groups;
}

List SpecialRights(const GuardedThings&) { return {{L"SystemEvents", QDLoadString(34448)}}; }

// The web services ask every device's user for the right to force, whatever its type.
constexpr RightKind kKinds[kRightKinds] = {
    {L"Device", 32641_text, 0, 0, &Devices},
    {L"DeviceForce", 32109_text, 0, 0, &Devices},
    {L"DeviceConfig", 226_text, 0, 0, &DevicesWithSetup},
    {L"Screen", 32641_text, 731_text, 261, &Screens},
    {L"Force", 32109_text, 731_text, 262, &Screens},
    {L"Report", 32641_text, 32528_text, 1231, &Reports},
    {L"Event", 32909_text, 0, 1366, &EventRights},
    {L"CalculatedVariables", 32641_text, 34089_text, 1627, &CalculatedGroups},
    {L"Special", 32641_text, 0, 1020, &SpecialRights},
};

}  // namespace

const RightKind& KindOfRight(int kind) { return kKinds[kind]; }

QDWString TypeName(const Guarded& device) {
  const wchar_t* name = QDMeridaneSetup::Get().DriverName(device.type);
  return *name ? name : device.type.Text();
}
