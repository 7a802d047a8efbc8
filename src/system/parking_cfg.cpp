// The counters of the car park, and which displays show them.
#include "driversupport/locked_driver.h"
#include "driversupport/parking/harrow.h"
#include "driversupport/parking/ilvane.h"
#include "driversupport/parking/parking_counter.h"
#include "support/driver_types.h"
#include "support/meridane_setup.h"
#include "system/comm_system.h"
#include "tools/xml/xml_nodes.h"

namespace {

void LoadParkingCountersCfg(QDCommSystem& system, const XmlNode* counters) {
  for (const XmlNode* element : ChildrenAt(counters, L"")) {
    auto counter = std::make_unique<QDDriverVirtualParkingCounter>();
    if (counter->LoadCfg(*element, *counters)) system.AddVirtualDriver(std::move(counter));
  }
}

void BindCounters(QDParkingDisplay& display, const std::vector<const XmlNode*>& names, int slot) {
  for (const XmlNode* name : names) {
    if (const LockedDriver counter(name->Value()); counter) {
      display.AddParkingCounter(&*counter, slot);
    }
  }
}

// Calls `use(display, element)` for each child of the node that names a display of that class.
template <typename Display, typename Use>
void ForEachDisplay(const XmlNode* elements, Use use) {
  for (const XmlNode* element : ChildrenAt(elements, L"")) {
    const LockedDriver driver(element->Value(L"id"));
    if (auto* display = driver ? dynamic_cast<Display*>(&*driver) : nullptr) use(*display, element);
  }
}

void LoadParkingDisplaysCfg(const XmlNode* displays) {
  ForEachDisplay<QDDriverDeviceHarrow>(displays, [](auto& display, const XmlNode* element) {
    BindCounters(display, ChildrenAt(element, L"counters"), 0);
  });
}

void LoadParkingIlvanesCfg(const XmlNode* ilvanes) {
  ForEachDisplay<QDDriverDeviceIlvane>(ilvanes, [](auto& display, const XmlNode* element) {
    for (const XmlNode* slot : ChildrenAt(element, L"", L"counters")) {
      BindCounters(display, ChildrenAt(slot, L"", L"counter"), ReadInt(slot->Value(L"num", L"99")));
    }
  });
}

void TellDisplays(const QDHeldDrivers& drivers, void (QDParkingDisplay::*tell)()) {
  for (QDDriver* driver : drivers) {
    if (auto* display = dynamic_cast<QDParkingDisplay*>(driver)) (display->*tell)();
  }
}

}  // namespace

bool QDCommSystem::LoadParkingCfg() {
  const QDMeridaneSetup& setup = QDMeridaneSetup::Get();
  XmlDocument document;
  if (!setup.HasParking() || !document.Load(setup.CfgFile(L"default.xpark"))) return true;
  LoadParkingCountersCfg(*this, document.Node(L"counters"));
  LoadParkingDisplaysCfg(document.Node(L"displays"));
  LoadParkingIlvanesCfg(document.Node(L"ilvanes"));
  return true;
}

bool QDCommSystem::ResetParkingCfg() {
  if (!QDMeridaneSetup::Get().HasParking()) return true;
  TellDisplays(Drivers(), &QDParkingDisplay::ResetParkingCounters);
  DeleteVirtualDrivers(driver_type::kVirtualParking);
  LoadParkingCfg();
  TellDisplays(Drivers(), &QDParkingDisplay::LockParkingCounters);
  return true;
}
