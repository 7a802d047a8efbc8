#pragma once

#include "driversupport/devices/common/cfg_fields.h"
#include "driversupport/devices/common/demand_device.h"
#include "driversupport/devices/common/two_protocols.h"

// The set-up of a Dunmar or a Bosk.
class TariffAnalyserCfg : public TransformerCfg, public AlarmsCfg {
 public:
  static constexpr int kOutputs = 2, kEnergyTypes = 6, kTariffs = 3;

  CFG_VALUE(int, Model, 0)
  // The four characters by which it is identified.
  CFG_TEXT(Version, L"?")
  CFG_VALUE(int, Card, 255)
  // 1 is the high one.
  CFG_VALUE(int, Scale, 255)
  // 20 current, 21 active and 26 apparent power.
  CFG_VALUE(int, MaxDemandVar, 0)
  CFG_VALUE(int, MaxDemandPeriod, 0)
  CFG_FIELD(bool, HasFourQuadrant, SetFourQuadrant, false)
  CFG_FIELD(bool, HasTHD, SetTHD, false)
  CFG_FIELD(bool, HasNeutralCurrent, SetNeutralCurrent, false)
  bool HasCurrentNeutral() const { return false; }

  CFG_FIELDS(bool, IsAnalogOutput, SetAnalogOutput, kOutputs)
  CFG_FIELDS(int, AnalogOutputCode, SetAnalogOutputCode, kOutputs)
  CFG_FIELDS(int, AnalogOutputType, SetAnalogOutputType, kOutputs)
  CFG_FIELDS(LONG, AnalogOutputZero, SetAnalogOutputZero, kOutputs)
  CFG_FIELDS(LONG, AnalogOutputFullScale, SetAnalogOutputFullScale, kOutputs)

  // The types are active, capacitive and inductive, then the same of generated energy. The counters
  // are written only with EnergyCounterLoad, all at once: one that is kRunsOn goes on from where it
  // stands by then.
  static constexpr LONG kRunsOn = -1;
  LONG EnergyCounter(int type, int tariff) const { return counters_.at(type).at(tariff); }
  void SetEnergyCounter(int type, int tariff, LONG count) { counters_.at(type).at(tariff) = count; }
  CFG_VALUE(bool, EnergyCounterLoad, false)

 private:
  std::array<std::array<LONG, kTariffs>, kEnergyTypes> counters_ = {};
};

// The twins Dunmar and Bosk: three-phase analysers with energies and a demand for three tariffs,
// and no extremes. Over Modbus/TCP they cannot be asked what they are: the keys "Model", "Card",
// "Scale" and "MDVar" of their configuration tell it.
class QDTariffAnalyser : public QDTwoProtocols<QDDemandDevice> {
  RUNTIME_CLASS_OF(QDTariffAnalyser, QDDemandDevice)

  static constexpr int kUnknown = 255;  // as a model or a card

  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;

  // What the model of a code has.
  virtual bool IsFourQuadrant(int model) const = 0;
  virtual bool HasTHD(int model) const = 0;
  virtual bool HasNeutralCurrent(int model) const = 0;

  // Resets the demand, whatever the argument, and waits; from any thread but the polling one.
  bool SendDeviceReset(int);

 protected:
  explicit QDTariffAnalyser(const ModelTables& tables);

  // Where the twins differ.

  // The code of the instrument's own text, and of one that the device's dialog has stored.
  virtual int ModelOfVersion(std::string_view text) const = 0;
  virtual int ModelOfChoice(std::string_view text) const = 0;
  // Enables what the card brings, if that depends on it.
  virtual void TakeCard(int card, bool four_quadrants);
  // Of the answer to "TAR": the card, and which alarms and outputs it has.
  virtual void ReadCard(const KorvexStation& answer, TariffAnalyserCfg& cfg) const = 0;
  // For how many tariffs the card counts energies.
  virtual int TariffsOf(int card) const = 0;

  // The scale and the demand's quantity are.
  bool IsSetAtItsKeys() const override { return TellsItsIdentity(); }
  bool WriteReset(QDDriverConnection& connection, const Reset& reset) override;
  double FieldScale(int variable) const override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  bool EndCycle(QDDriverConnection& connection, int& status) override;
  std::optional<CounterRange> CounterOf(int index) const override;
  uint16_t StoredType(int index) const override;
  void AddHeader(StdFileTemplate& header) const override;

  // From any thread but the polling one: they wait behind a progress dialog. False when the
  // instrument did not answer, or the user gave up; a record may then be filled in part.
  bool ReadSetup(TariffAnalyserCfg& cfg);
  bool WriteSetup(const TariffAnalyserCfg& cfg);

 private:
  struct Identification {
    int model;
    int card;
    int demand_variable;
    bool high_scale;
  };
  struct Configured {
    QDWString model, card, scale, demand_variable;
  };
  static const std::pair<const wchar_t*, QDWString Configured::*> kConfiguredKeys[4];

  Identification FromConfiguration();
  bool AskIdentification(KorvexStation& korvex, Identification& found);
  void TakeDemandVariable(int code);
  bool ResetDeviceMaxDemand(QDDriverConnection& connection, bool back_to_modbus);
  void WorkOutTotals();
  void DecodeDemands(const ModbusStation& reply);
  bool ReadDeviceCfg(KorvexStation& korvex, QDProgress& progress, TariffAnalyserCfg& cfg) const;

  Configured configured_;  // guarded by the driver's mutex
  std::atomic<bool> high_scale_{false};
  bool demand_of_current_ = false;  // the polling thread's
};

class QDDriverDeviceDunmar : public QDTariffAnalyser {
  RUNTIME_CLASS_OF(QDDriverDeviceDunmar, QDTariffAnalyser)

  enum Card { kOutputsCard = 1, kAlarmsCard = 2, kMixedCard = 3 };

  class CDeviceCfg : public TariffAnalyserCfg {
    CFG_VALUE(int, VoltageInput, 0)
  };

  QDDriverDeviceDunmar();

  static int GetDunmarModel(std::string_view text);
  bool IsFourQuadrant(int model) const override { return model >= 1 && model <= 3; }
  bool HasTHD(int model) const override { return model == 2 || model == 3; }
  bool HasNeutralCurrent(int model) const override { return model == 3; }

  // See ReadSetup and WriteSetup.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg) { return WriteSetup(cfg); }

 protected:
  int ModelOfVersion(std::string_view text) const override { return GetDunmarModel(text); }
  int ModelOfChoice(std::string_view text) const override;
  void ReadCard(const KorvexStation& answer, TariffAnalyserCfg& cfg) const override;
  int TariffsOf(int) const override { return TariffAnalyserCfg::kTariffs; }
};

class QDDriverDeviceBosk : public QDTariffAnalyser {
  RUNTIME_CLASS_OF(QDDriverDeviceBosk, QDTariffAnalyser)

  enum Card { kTariffsCard = 231, kAlarmsCard = 242, kOutputCard = 251 };

  class CDeviceCfg : public TariffAnalyserCfg {
    CFG_VALUE(bool, Energy, false)
    CFG_VALUE(bool, ThreeTariff, false)
    bool HasEnergy() const { return Energy(); }
    bool HasThreeTariff() const { return ThreeTariff(); }

    // It has one analog output.
    using Both = TariffAnalyserCfg;
    bool IsAnalogOutput() const { return Both::IsAnalogOutput(0); }
    void SetAnalogOutput(bool present) { Both::SetAnalogOutput(0, present); }
    int AnalogOutputCode() const { return Both::AnalogOutputCode(0); }
    void SetAnalogOutputCode(int code) { Both::SetAnalogOutputCode(0, code); }
    int AnalogOutputType() const { return Both::AnalogOutputType(0); }
    void SetAnalogOutputType(int type) { Both::SetAnalogOutputType(0, type); }
    LONG AnalogOutputZero() const { return Both::AnalogOutputZero(0); }
    void SetAnalogOutputZero(LONG zero) { Both::SetAnalogOutputZero(0, zero); }
    LONG AnalogOutputFullScale() const { return Both::AnalogOutputFullScale(0); }
    void SetAnalogOutputFullScale(LONG top) { Both::SetAnalogOutputFullScale(0, top); }
  };

  QDDriverDeviceBosk();

  static int GetBoskModel(std::string_view text);
  bool IsFourQuadrant(int model) const override {
    return model % 2 == 1 && model != 3 && model <= 9;
  }
  bool HasTHD(int model) const override { return model >= 6 && model <= 9; }
  bool HasNeutralCurrent(int model) const override { return model == 6 || model == 7; }
  static bool HasThreeTariff(int card) { return card == kTariffsCard; }
  static bool HasEnergy(int card);

  // See ReadSetup and WriteSetup.
  bool GetDeviceCfg(CDeviceCfg& cfg);
  bool SetDeviceCfg(CDeviceCfg& cfg) { return WriteSetup(cfg); }

 protected:
  int ModelOfVersion(std::string_view text) const override { return GetBoskModel(text); }
  int ModelOfChoice(std::string_view text) const override;
  void TakeCard(int card, bool four_quadrants) override;
  void ReadCard(const KorvexStation& answer, TariffAnalyserCfg& cfg) const override;
  int TariffsOf(int card) const override;
};
