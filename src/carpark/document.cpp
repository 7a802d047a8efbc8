#include "carpark/document.h"

#include "core/ui/edited_document.h"
#include "driversupport/locked_driver.h"
#include "platform/system/storage/files.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "support/text_block.h"
#include "system/comm_system.h"
#include "system/device_nodes.h"
#include "tools/format.h"
#include "tools/texts/string_table.h"
#include "tools/xml/xml_nodes.h"

namespace {

constexpr struct {
  const wchar_t* list;
  const wchar_t* type;
} kDisplayKinds[] = {{L"displays", driver_type::kHarrow}, {L"ilvanes", driver_type::kTalvery}};

constexpr int kModuleOutputs = 4;

// The node that has the counters as AsDevices gives them, while the history of any has not followed
// its new name.
constexpr wchar_t kRenamed[] = L"renamed";

QDWString FilePath() { return QDMeridaneSetup::Get().CfgFile(L"default.xpark"); }

enum Reference { kByName, kById };

// `path` leads from each entry of the list to its reference.
void Translate(XmlNode* list, const wchar_t* path, Reference form) {
  for (XmlNode* entry : ChildrenAt(list, L"")) {
    if (const LockedDriver device{entry->Value(path)}) {
      entry->SetValue(path, form == kByName ? device->Name() : device->Id());
    } else {
      list->RemoveChild(entry);
    }
  }
}

void TranslateAll(XmlNode& root, Reference form) {
  for (XmlNode* counter : NodeOrNew(root, L"counters").Childs()) {
    Translate(counter->Node(L"sensors"), L"", form);
  }
  for (const auto& kind : kDisplayKinds) Translate(&NodeOrNew(root, kind.list), L"id", form);
}

void AddModule(XmlNode& modules, QDDriver& driver) {
  XmlNode& module = *modules.NewChild(L"galdor");
  module.SetValue(L"id", driver.Id());
  module.SetValue(L"name", driver.Name());
  const bool both_ways = WithVariable(driver, L"CDP5", [](unsigned, const tagSVariableInfo&) {});
  SetFlag(module, L"bothWay", both_ways);
  for (int output = 1; output <= kModuleOutputs; ++output) {
    WithVariable(driver, QDFormat(L"DO%d", output), [&](unsigned, const tagSVariableInfo& info) {
      QDWString title;
      if (ParseXMLText(QDString(info.title_xml), title) == QDFormat(QDLoadString(573), output)) {
        return;
      }
      module.SetValue(QDFormat(L"description%d", output), title.Text());
    });
  }
}

// The counters as devices, under the names that their files have.
XmlDocument AsDevices(const XmlNode& root) {
  XmlDocument system;
  system.Create(kRenamed);
  for (const XmlNode* counter : ChildrenAt(&root, L"counters")) {
    const QDWString name =
        QDFormat(L"%s_%s", driver_type::kVirtualParking, counter->Value(L"name").Text());
    if (!SafeName(name)) continue;
    const QDWString id = counter->Value(L"id");
    const XmlNode* noted = root.NodeV(L"%s/Device?Id=%s?", kRenamed, id.Text());
    XmlNode& device = *system.Root()->NewChild(L"Device");
    if (noted) device = *noted;
    device.SetValue(L"Id", id);
    device.SetValue(L"Name", name);
  }
  return system;
}

}  // namespace

bool LoadCarPark(CWnd* parent, XmlDocument& document) {
  return LoadForEditing(parent, document, FilePath(), L"oxbel");
}

void PrepareCarPark(XmlNode& root) {
  TranslateAll(root, kByName);
  NodeOrNew(root, L"actions");
  root.EraseTag(L"galdors");
  XmlNode& modules = *root.NewChild(L"galdors");
  for (QDDriver* driver : QDCommSystem::Get().ChildDrivers()) {
    const std::wstring_view type = driver->Class();
    if (type == driver_type::kGaldor) AddModule(modules, *driver);
    for (const auto& kind : kDisplayKinds) {
      XmlNode& list = *root.Node(kind.list);
      if (type != kind.type || list.NodeV(L"display?id=%s?", driver->Name())) continue;
      list.NewChild(L"display")->SetValue(L"id", driver->Name());
    }
  }
}

void FinishCarPark(XmlNode& root) {
  root.EraseTag(L"galdors");
  TranslateAll(root, kById);
}

void NoteRenamedCounters(const XmlNode& before, XmlNode& after) {
  XmlDocument counters = AsDevices(after);
  const bool has_any = NoteRenamedDevices(AsDevices(before).Root(), counters.Root());
  after.EraseTag(kRenamed);
  if (has_any) *after.NewChild(kRenamed) = *counters.Root();
}

bool RenameCountersHistory() {
  XmlDocument document;
  if (!QDMeridaneSetup::Get().HasParking() || !document.Load(FilePath())) return true;
  XmlNode* counters = document.Node(kRenamed);
  if (!counters) return true;
  const auto save = [&document] { return document.Save(); };
  if (!RenameDevicesHistory(counters, save)) return false;
  document.Root()->EraseTag(kRenamed);
  return save();
}
