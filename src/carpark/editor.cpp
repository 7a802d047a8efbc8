#include "carpark/editor.h"

#include "carpark/document.h"
#include "carpark/setup_dialog.h"
#include "core/ui/edited_document.h"
#include "core/ui/wait_behind.h"
#include "driversupport/parking/parking_counter.h"
#include "platform/system/storage/files.h"
#include "platform/ui/message_box.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "tools/xml/xml_nodes.h"

namespace {

// A zone without sensors keeps its count in a file named after its id, and needs it at every
// moment.
void DeleteUnusedCounts(const XmlNode& root) {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  const std::vector<const XmlNode*> counters = ChildrenAt(&root, L"counters");
  for (const FoundFile& file : FindFiles(setup.CfgFile(L"*.vpc"))) {
    const auto keeps_it = [&](const XmlNode* counter) {
      return IsTrue(*counter, L"hasZoneNoSensor") &&
             CompareNoCase(counter->Value(L"id") += L".vpc", file.name.c_str()) == 0;
    };
    if (std::ranges::none_of(counters, keeps_it)) DeleteFileW(setup.CfgFile(file.name.c_str()));
  }
}

// On a worker. False when a history file kept its old name.
bool RestartParkingDrivers(const XmlNode& root) {
  QDCommSystem& system = QDCommSystem::Get();
  system.DeleteVirtualDrivers(driver_type::kVirtualParking);
  const bool renamed = RenameCountersHistory();
  system.ResetParkingCfg();
  for (QDDriver* driver : system.VirtualDrivers()) {
    if (dynamic_cast<QDDriverVirtualParkingCounter*>(driver)) driver->Start();
  }
  DeleteUnusedCounts(root);
  return renamed;
}

}  // namespace

bool EditCarPark(CWnd* parent) {
  XmlDocument document;
  if (!LoadCarPark(parent, document)) return false;
  const XmlDocument before(document);
  PrepareCarPark(*document.Root());
  XmlDocument finished;
  const auto store = [&](CWnd* asker) {
    finished = document;
    FinishCarPark(*finished.Root());
    NoteRenamedCounters(*before.Root(), *finished.Root());
    return SaveEdited(asker, finished);
  };
  if (!EditUntilStored(
          parent, [&] { return QDDlgParkingSetup(parent, &document).DoModal(); }, store)) {
    return false;
  }
  const auto restart = [&](QDProgress&) { return RestartParkingDrivers(*finished.Root()); };
  if (!WaitBehind(parent, QDLoadString(32746), restart)) {
    AfxMessageBox(32927_text, MB_ICONWARNING, parent);
  }
  return true;
}
