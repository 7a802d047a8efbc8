#pragma once

#include <array>
#include <bitset>

#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/pulse_device.h"
#include "driversupport/own_line.h"

// What tells one pulse concentrator from another, beside its tables.
struct ConcentratorModel {
  DeviceModel tables;
  int outputs = 0;                        // each with a timer
  int function = 4;                       // that reads its registers
  int counters_at = 0;                    // the first counter's high register
  bool takes_whole_counter = false;       // in one request; else word by word
  const wchar_t* input_tag = L"Digital";  // an input's element in the configuration
};

// The body of the four pulse concentrators. Each input has a counter that users can preset, a flow
// and a state; two of the models have outputs, which are switched or pulsed.
class QDPulseConcentrator : public QDPulseDevice {
  RUNTIME_CLASS_OF(QDPulseConcentrator, QDModelDevice)

  // Counters and timers count from 0, up to the model's Inputs() and Outputs().
  class CDeviceCfg : public QDVersionRecord {
   public:
    CDeviceCfg() { timers_.fill(kUsualTimer); }

    uint32_t CounterValue(int n) const { return counters_.at(n); }
    // A value other than one set before marks the counter as changed: only those are written.
    void SetCounterValue(int n, uint32_t value);
    bool CounterChanged(int n) const { return changed_.test(n); }
    // As if none had been set.
    void ForgetCounters();
    uint8_t TimerValue(int n) const { return timers_.at(n); }
    void SetTimerValue(int n, uint8_t value) { timers_.at(n) = value; }

   private:
    static constexpr int kMostCounters = 50, kMostTimers = 12, kUsualTimer = 50;

    std::array<uint32_t, kMostCounters> counters_ = {};
    std::bitset<kMostCounters> set_, changed_;
    std::array<uint8_t, kMostTimers> timers_;
  };

  QDPulseConcentrator(const ModelTables& tables, const ConcentratorModel& model);

  int Outputs() const { return model_.outputs; }

  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;
  bool CanSetBaudRate() const override { return false; }

  // The elements "Counters", "Flows", "DigitalInputs" and "DigitalOutputs" of the configuration;
  // the models without outputs have "Digitals" for their inputs. What is missing, or null, gives
  // the defaults.
  void UpdateUserCounters(const XmlNode* node);
  void UpdateUserFlows(const XmlNode* node);
  void UpdateUserDigitalInputs(const XmlNode* node);
  void UpdateUserDigitalOutputs(const XmlNode* node);
  void UpdateUserDigitals(const XmlNode* node) { UpdateUserDigitalInputs(node); }

  // From any thread but the polling one: they wait behind a progress dialog. False when the
  // instrument did not answer, or the user gave up.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);

 protected:
  // The version for the set-up; as it stands here, that of the models with outputs.
  virtual bool ReadCfgVersion(ModbusStation& station, CDeviceCfg& cfg);
  void WriteForcedOutputs(QDDriverConnection& connection) override;

 private:
  using Forced = std::vector<ForcedValue>;

  bool ReadCounters(ModbusStation& station, CDeviceCfg& cfg) const;
  bool ReadTimers(ModbusStation& station, CDeviceCfg& cfg) const;
  bool WriteTimers(ModbusStation& station, const CDeviceCfg& cfg) const;
  bool WriteCounter(ModbusStation& station, int input, uint32_t count);
  void WritePresets(ModbusStation& station, const Forced& presets);
  bool WriteSwitches(ModbusStation& station, std::span<const ForcedValue> switches) const;
  bool WritePulses(ModbusStation& station, std::span<const ForcedValue> pulses) const;

  const ConcentratorModel& model_;
  const int first_output_, first_pulse_;
  // The users' descriptions; guarded by the driver's mutex.
  std::vector<QDWString> input_texts_, output_texts_;
};

// 4 inputs and 4 outputs, on a serial line.
class QDDriverDeviceYalden : public QDPulseConcentrator {
  RUNTIME_CLASS_OF(QDDriverDeviceYalden, QDPulseConcentrator)

  QDDriverDeviceYalden();
  bool CanSetBaudRate() const override { return true; }
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;
};

// 24 inputs, on a serial line.
class QDDriverDeviceAbrel : public QDPulseConcentrator {
  RUNTIME_CLASS_OF(QDDriverDeviceAbrel, QDPulseConcentrator)

  QDDriverDeviceAbrel();
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool CanSetBaudRate() const override { return true; }
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;

 protected:
  bool ReadCfgVersion(ModbusStation& station, CDeviceCfg& cfg) override;
};

// 25 inputs and 12 outputs; a gateway.
class QDDriverTCPDeviceXarel : public DeviceWithLine<QDPulseConcentrator> {
  RUNTIME_CLASS_OF(QDDriverTCPDeviceXarel, QDPulseConcentrator)

  QDDriverTCPDeviceXarel();
  ~QDDriverTCPDeviceXarel() override { EndLine(); }
};

// 50 inputs; a gateway.
class QDDriverTCPDeviceZephan : public DeviceWithLine<QDPulseConcentrator> {
  RUNTIME_CLASS_OF(QDDriverTCPDeviceZephan, QDPulseConcentrator)

  QDDriverTCPDeviceZephan();
  ~QDDriverTCPDeviceZephan() override { EndLine(); }

 protected:
  bool ReadCfgVersion(ModbusStation& station, CDeviceCfg& cfg) override;
};
