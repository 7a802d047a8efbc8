#pragma once

#include "driversupport/devices/common/channel_rows.h"
#include "driversupport/devices/common/model_device.h"

// What all earth-leakage relays share.
class QDLeakageRelay : public QDModelDevice {
  RUNTIME_CLASS_OF(QDLeakageRelay, QDModelDevice)

  // The variables of one name, a channel each, and the text that their titles begin with.
  struct Family {
    const wchar_t* name;
    const char* text;
  };

  bool LoadCfg(const XmlNode& node) override;
  // Names the channels' variables after the descriptions in the node "Channels". Any thread.
  void UpdateChannelDescription(const XmlNode& node);

 protected:
  // How often a single write is tried.
  static constexpr int kTries = 3;

  QDLeakageRelay(const ModelTables& tables, int attempts, int channels = 1,
                 std::span<const Family> families = {});

  void RecordStored() override;
  bool IsSetAtItsKeys() const override { return true; }
  size_t Offer() const override;
  // What views show of the set-up that identification has found.
  virtual std::vector<int> Settings() const = 0;
  // The relay has a new set-up: it is identified before it is polled again.
  void IdentifyAgain();
  bool IsChannel(int number) const { return number >= 1 && number <= channels_; }
  // Adds a value and its text to those that the variable takes.
  static void AddChoice(tagSVariableValueInfo& info, int code, int text_id);

 private:
  const int channels_;
  const std::span<const Family> families_;
};

// A threshold in mA that protects people: up to it, a relay trips without any delay.
constexpr int kPersonalProtection = 30;
constexpr bool ProtectsPeople(int milliamperes) {
  return milliamperes > 0 && milliamperes <= kPersonalProtection;
}

constexpr uint32_t kRelayLogged = kFlagEvent | kFlagScreen | kFlagReport | kFlagStandard;
constexpr uint32_t kRelayFlags = kRelayLogged | kFlagForcible;
constexpr uint16_t kLeakageCode = 1782;  // of the first channel
inline constexpr StdHeader kRelayHeader[] = {
    {0x5000, 310, kSavePeriod}, {0x2000, 392, 1}, {0x2000, 479, -3}};

// A current that is not stored.
constexpr VariableRow CurrentRow(const wchar_t* name, const char* title, int decimals,
                                 SampleModes samples = kLastOne) {
  VariableRow row = PlainRow(name, title, samples, decimals);
  row.units = kUnitsAmpere;
  return row;
}

// The leakage current of the moment, whose mean is stored.
constexpr VariableRow LeakageRow(const wchar_t* name, const char* title) {
  VariableRow row = CurrentRow(name, title, 3, kMean);
  row.flags = kRelayLogged;
  row.std_type = 0x1000;
  row.std_codes = {kLeakageCode};
  return row;
}
