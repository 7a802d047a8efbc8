#pragma once

#include <array>

#include "driversupport/parking/bus_device.h"

// A module with eight inputs, four outputs and four counters of pulses; eight when it counts both
// ways. It keeps no history.
//
// Its set-up has "bothWayCounters" from firmware 1.5 on, and "enableDirection" from 1.6 on, each
// "T" or "F". Which of them are written, "information/version" decides.
class QDDriverDeviceGaldor : public QDParkingDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceGaldor, QDParkingDevice)

  static constexpr int kInputs = 8, kOutputs = 4, kCounters = 8;

  QDDriverDeviceGaldor();

  // True for inputs and outputs only.
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  // Also the titles: "Inputs", "Outputs" and "Counters", whose children have "Num" and
  // "Description", those of outputs also "State".
  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  using QDParkingDevice::Load;
  bool Load(QDLoggerData&, const QDDateTime&, const QDDateTime&) override { return false; }

  bool Start() override;
  void Stop() override;
  // Sends the forced outputs, then asks for one of inputs, outputs and four counters.
  int Work(QDDriverConnection& connection) override;
  bool CanSetBaudRate() const override;
  // The module is then identified again.
  bool SetDeviceCfg(const QDDeviceCfg& cfg) override;
  int GenerateParkingSetup(std::vector<BYTE>& out) override;

  // Any thread. Whether it has the counters 5 to 8, as it is taken to until it is identified.
  bool CountsBothWays() const;
  // The tick at which it last told its counters; 0 until it has, while it runs: the zeros before
  // that are none of the module's.
  DWORD CountedAt() const { return counted_at_; }

 protected:
  bool Identified(QDDriverConnection& connection) override;
  bool ReadDeviceCfg(BusStation& station, int model, int firmware, XmlNode& root,
                     QDProgress& progress) override;

 private:
  static constexpr int kChannels = kInputs + kOutputs + kCounters;

  static Family TheFamily();
  std::optional<bool> AskBothWays(QDDriverConnection& connection);
  void UpdateTitles();
  void WorkForceVariables(QDDriverConnection& connection);
  void DecodeStep(const BYTE* reply, bool has_totals);

  std::atomic<DWORD> counted_at_{0};
  // Guarded by the driver's mutex.
  bool both_way_titles_ = false;
  std::array<QDWString, kChannels> descriptions_;  // by variable; empty: the default title
  std::array<QDWString, kOutputs> output_states_;
};
