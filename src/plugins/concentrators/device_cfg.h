#pragma once

#include "driversupport/devices/modules/pulse_concentrator.h"
#include "usrsupport/setup_dialog.h"

// What a pulse concentrator says of itself, its counters' presets, and its timers if it has any.
class QDDeviceCfgConcentrator : public DeviceSetupDialog {
 public:
  // The first of a run of fields; those of the next channels follow it.
  enum { kLoad = 5100, kCounters = 5200, kTimers = 5300, kMilliseconds = 5400 };

  explicit QDDeviceCfgConcentrator(const OptionsCall& call);

  LRESULT OnNotify(const ui::Notice& notice) override;

 private:
  bool ReadConfiguration() override;
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;
  bool WriteConfiguration() override;

  ui::Cell AddField(int id, int channel, const ui::Traits& traits, uint32_t value);
  ui::Cell AddCounters();
  ui::Cell AddTimers();
  void ShowMilliseconds(int timer);
  void OnLoad();
  bool ReadCounters();
  bool ReadTimers();

  QDPulseConcentrator& concentrator_;
  QDPulseConcentrator::CDeviceCfg read_, entered_;
  QDPulseConcentrator::CDeviceCfg sent_;  // with the counters that a write has changed
};
