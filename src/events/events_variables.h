#pragma once

#include "driversupport/virtual/driver_virtual.h"

class QDEventDriver;

// Shows one event as the device "R$EVE_<its name>", for other events and for screens:
//   ST    1 while it is active          CACT, CDIS, CACK  activations, ends and acknowledgements
//   TACT  the seconds since then        CTIM              the seconds of the ended activations
// The counts begin when the events are loaded. It has no history, may outlive its event, and never
// waits for the events' lock.
class QDDriverVirtualEventsVariables : public QDDriverVirtual {
  RUNTIME_CLASS_OF(QDDriverVirtualEventsVariables, QDDriverVirtual)

  // LoadCfg gives it its id, name and description.
  explicit QDDriverVirtualEventsVariables(const QDEventDriver* event);

  bool LoadCfg(const XmlNode& node) override { return QDDriver::LoadCfg(node); }
  bool Start() override;
  const wchar_t* Class() const override;
  bool CanLockDriver(const wchar_t* name) override { return std::wstring_view(name) == Name(); }
  bool VariableInfo(unsigned index, tagSVariableInfo& info) override;
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
};
