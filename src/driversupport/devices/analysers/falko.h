#pragma once

#include "driversupport/container.h"
#include "driversupport/devices/common/analyser_device.h"
#include "support/driver_types.h"

// Three-phase analyser with a slot for a card: analog inputs and outputs, earth leakage, or digital
// inputs.
class QDDriverDeviceFalko : public QDAnalyserDevice {
  RUNTIME_CLASS_OF(QDDriverDeviceFalko, QDAnalyserDevice)

  static constexpr int kAnalogInputs = 3, kAnalogOutputs = 4;
  enum Card { kAnalogCard = 1, kLeakageCard = 2, kDigitalCard = 3, kOutputsCard = 4 };

  class CDeviceCfg : public AlarmAnalyserCfg {
   public:
    // Whether all of the set-up was read.
    CFG_FIELD(bool, IsValid, SetValid, false)
    bool IsFlash() const { return FlashModel(); }
    void SetIsFlash(bool flash) { SetFlashModel(flash); }
    CFG_VALUE(int, CardType, 0)
    CFG_VALUE(int, DigitalIn, 0)
    // Of the leakage card.
    CFG_VALUE(int, NeutralCurrentTransformation, 0)
    CFG_VALUE(int, EarthLeakage, 0)

    CFG_VALUE(bool, HasCurrentInAnalogOut, false)
    CFG_FIELDS(bool, IsAnalogOut, SetAnalogOut, kAnalogOutputs)
    CFG_FIELDS(int, AnalogOutCode, SetAnalogOutCode, kAnalogOutputs)
    CFG_FIELDS(int, AnalogOutType, SetAnalogOutType, kAnalogOutputs)
    CFG_FIELDS(LONG, AnalogOutZero, SetAnalogOutZero, kAnalogOutputs)
    CFG_FIELDS(LONG, AnalogOutFullScale, SetAnalogOutFullScale, kAnalogOutputs)

    CFG_VALUE(bool, HasCurrentInAnalogIn, false)
    CFG_FIELDS(bool, IsAnalogIn, SetAnalogIn, kAnalogInputs)
    CFG_FIELDS(int, AnalogInType, SetAnalogInType, kAnalogInputs)
    CFG_FIELDS(int, AnalogInZero, SetAnalogInZero, kAnalogInputs)
    CFG_FIELDS(int, AnalogInFullScale, SetAnalogInFullScale, kAnalogInputs)
    CFG_FIELDS(int, AnalogInDecimalPoint, SetAnalogInDecimalPoint, kAnalogInputs)
    const wchar_t* AnalogInVar(int input) const { return names_.at(input); }
    void SetAnalogInVar(int input, const wchar_t* name) { names_.at(input) = name; }
    const wchar_t* AnalogInUnit(int input) const { return units_.at(input); }
    void SetAnalogInUnit(int input, const wchar_t* unit) { units_.at(input) = unit; }

   private:
    std::array<QDWString, kAnalogInputs> names_, units_;
  };

  QDDriverDeviceFalko();

  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;

  // What identification has found. Any thread.
  using QDAnalyserDevice::HasMaxDemandByPhase;
  bool HasEarthLeakage() const { return earth_leakage_; }
  bool HasAnalogInput() const;
  bool HasDigitalVariables() const override { return digital_inputs_ || outputs_ > 0; }

  // What a firmware can do.
  static bool CheckNewCardReadMode(int version, bool flash) { return flash || version >= 500; }
  static bool HasAlarmsL123(int version, bool flash) { return flash || version >= 406; }
  static bool HasAnalogInput(int version, bool flash) { return flash || version >= 500; }
  static bool HasMdCurrentIII(int version, bool flash) { return flash || version >= 501; }
  static bool HasMaxDemandByPhase(int version, bool flash) { return flash || version >= 511; }
  static bool HasCurrentNeutral(int version, bool flash) { return flash || version >= 511; }
  // Whether the instrument scales its analog inputs itself; else the driver does.
  static bool HasAnalogInputVisualized(int version, bool flash) { return flash || version >= 611; }
  static bool HasEarthLeakage(int card) { return card == kLeakageCard; }
  static bool HasNeutralCurrentTransformation(int card) { return card == kLeakageCard; }

  // The analog inputs 0 to 2, as the user describes them. Any thread; the texts live as long as the
  // program.
  bool AnalogInputIsValid(int input) const { return inputs_.at(input).present; }
  const wchar_t* AnalogInputVar(int input) const { return inputs_.at(input).name; }
  const wchar_t* AnalogInputUnit(int input) const { return inputs_.at(input).unit; }
  // Type 1 is an input of 4 to 20 mA; the others begin at 0.
  int AnalogInputType(int input) const { return inputs_.at(input).type; }
  int AnalogInputZero(int input) const { return inputs_.at(input).zero; }
  int AnalogInputFullScale(int input) const { return inputs_.at(input).full_scale; }
  // Also the titles and the units of the input's variables.
  void SetAnalogInputVar(int input, const wchar_t* name);
  void SetAnalogInputUnit(int input, const wchar_t* unit);
  void SetAnalogInputType(int input, int type) { inputs_.at(input).type = type; }
  void SetAnalogInputZero(int input, int zero) { inputs_.at(input).zero = zero; }
  void SetAnalogInputFullScale(int input, int top) { inputs_.at(input).full_scale = top; }
  // What the input measures when its register holds `raw`.
  double CalcAnalogInput(int input, double raw) const;

  // From any thread but the polling one: they wait behind a progress dialog. False when the
  // instrument did not answer, or the user gave up; a record may then be filled in part.
  bool GetDeviceCfg(CDeviceCfg& cfg, bool with_dialog = true);
  bool SetDeviceCfg(CDeviceCfg& cfg);
  // For the web service: writes nothing, and has viewers ask anew what the device offers.
  bool ServiceWriteCfg(CDeviceCfg& cfg);

 protected:
  bool ReadFirmware(QDDriverConnection& connection) override;
  bool TakeOptions(QDDriverConnection& connection, const ModbusStation& options) override;
  bool KnowsDemandByPhase() const override { return HasMaxDemandByPhase(version_, flash_); }
  int BlockCount(int block) const override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  void AddHeader(StdFileTemplate& header) const override;

 private:
  struct AnalogInput {
    std::atomic<bool> present{false};
    std::atomic<int> type{0}, zero{0}, full_scale{0};
    std::atomic<int> decimals{0};  // of what the instrument scales
    std::atomic<const wchar_t*> name{L""}, unit{L""};
  };

  CVariable& InputVariable(int input, ValueKind kind) const;
  void ShowInputUnit(int input);
  void TakeCard(const ModbusStation& options);
  bool TakeAnalogInputs(QDDriverConnection& connection);
  bool IsCardBlock(int block) const;

  bool ReadDeviceCfg(QDDriverConnection& connection, QDProgress& progress, CDeviceCfg& cfg);
  bool ReadAnalogInputs(ModbusStation& station, CDeviceCfg& cfg) const;
  bool WriteDeviceCfg(QDDriverConnection& connection, QDProgress& progress, const CDeviceCfg& cfg);
  void FollowAnalogInputs(const CDeviceCfg& cfg);

  std::array<AnalogInput, kAnalogInputs> inputs_;
  std::atomic<bool> scales_inputs_{false};
  std::atomic<bool> earth_leakage_{false};
  std::atomic<bool> digital_inputs_{false};
};

MODEL_CONTAINER(QDDriverContainerFalkoTCP, QDDriverDeviceFalko, driver_type::kFalkoTCP, 9600)

// Where an instrument that scales an input keeps its zero, its full scale, and its decimals and
// type.
constexpr int FalkoInputRegisters(int input) { return 2000 + 50 * input; }
