#pragma once

#include "driversupport/devices/common/cfg_record.h"
#include "driversupport/devices/common/korvex_station.h"
#include "driversupport/devices/common/model_device.h"
#include "driversupport/devices/modules/hadrel_tables.h"

// Module of digital and analog inputs and outputs, which speaks Korvex only. Its analog variables
// and its files hold raw counts; whoever reads or forces them sees the scale that the user gave the
// channel.
class QDDriverDeviceHadrel : public QDModelDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceHadrel, QDModelDevice)

  class CDeviceCfg : public QDCfgRecord {
    CFG_TEXT(Model, L"?")
    CFG_TEXT(Version, L"?")
  };

  enum Variant { kAnalog = 0, kMixed = 1, kDigital = 2, kUnknown = 255 };
  // Of the text by which it is identified.
  static int GetHadrelVersion(std::string_view text);

  QDDriverDeviceHadrel();

  bool LoadCfg(const XmlNode& node) override;
  // The elements "Inputs" and "Outputs" of its configuration; either may be null. Any thread.
  void UpdateUserInputsOutputs(const XmlNode* inputs, const XmlNode* outputs);

  bool ReadLast(unsigned index, QDValue& last, bool& is_present) override;
  // An analog output is kept within its scale; false when that is empty. Until the module has
  // answered, it may be one that has them.
  bool SetValue(unsigned index, const QDValue& value) override;
  bool VariableValueInfo(unsigned index, tagSVariableValueInfo& info) override;

  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;

  // From any thread but the polling one: they wait behind a progress dialog. There is nothing to
  // write.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg);

 protected:
  // Its set-up tells who answers, whoever that is.
  bool CanRequest() override {
    return QDModelDevice::CanRequest() || Status() == kStatusWrongModel;
  }
  void WriteForcedOutputs(QDDriverConnection& connection) override;
  int ReadBlock(QDDriverConnection& connection) override;
  void AddHeader(StdFileTemplate& header) const override;
  RecordColumn OwnColumn(QDStdFile& file, int index) const override;

 private:
  // What a channel measures at no counts and at the most.
  struct Channel {
    std::atomic<double> zero{0};
    std::atomic<double> full_scale{100};
  };

  // Null when the variable is not an analog one.
  const Channel* ChannelOf(unsigned index) const;
  double Scaled(unsigned index, double counts) const;
  static constexpr int kFullOutput = 4000;  // counts
  int FullCounts() const { return variant_ == kAnalog ? kFullOutput : 1000; }
  bool MayHaveAnalogOutputs() const { return variant_ == kAnalog || variant_ == kUnknown; }
  void UpdateChannels(const XmlNode& list, std::span<Channel> channels, int first_variable,
                      const char* unnamed);
  bool WriteRun(KorvexStation& korvex, std::span<const ForcedValue> run) const;

  std::atomic<int> variant_{kUnknown};
  std::array<Channel, kHadrelAnalogInputs> inputs_;
  std::array<Channel, kHadrelAnalogOutputs> outputs_;
};
