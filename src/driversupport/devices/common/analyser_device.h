#pragma once

#include "driversupport/devices/common/analyser_cfg.h"
#include "driversupport/devices/common/demand_device.h"

struct AnalyserModel;
class AnalyserTables;

// A panel analyser of the family that Eskel, Falko, Gorran, Istrel and Novrel belong to. They are
// identified, reset and set up alike, and differ in their options: each identification enables the
// variables of those that the instrument has, and those of the demand also follow the set-up.
class QDAnalyserDevice : public QDDemandDevice {
  RUNTIME_CLASS_OF(QDAnalyserDevice, QDDemandDevice)

  bool LoadCfg(const XmlNode& node) override;
  bool SaveCfg(XmlNode& node) override;
  bool Start() override;
  bool ReadVersion(QDDriverConnection& connection, bool probe) override;
  bool SetupDeviceCommunications(QDDriverConnection& connection, int station, int baud) override;

  // What identification has found. Any thread.
  bool HasArmonic() const { return highest_harmonic_ > 0; }
  int MaxArmonic() const { return highest_harmonic_; }
  bool HasMaxDemandByPhase() const { return demand_by_phase_; }
  virtual bool HasDigitalVariables() const { return outputs_ > 0; }
  static bool HasSlicingWindow(int version, bool flash) { return flash && version > 103; }

  // The coils of a user's resets.
  enum ResetCoil { kResetEnergies = 2100, kResetDemand = 2101 };
  // Switches the coil on and waits, from any thread but the polling one.
  bool SendDeviceReset(int coil);

 protected:
  // How the instrument works out its demand; without a quantity it has none.
  struct DemandChoice {
    std::optional<DemandQuantity> quantity = {};
    bool by_phase = false;
  };
  // One attempt to read or write the set-up.
  using SetupAttempt = QDDeviceRequest::Job;

  explicit QDAnalyserDevice(const AnalyserTables& tables);

  // What a model says by code, on the polling thread.

  // Judges the variant and enables what it has. False: it is not identified.
  virtual bool TakeOptions(QDDriverConnection& connection, const ModbusStation& options) = 0;
  virtual bool ReadFirmware(QDDriverConnection& connection);
  // What the code in register 1250 means.
  virtual DemandChoice DemandOf(int code) const;
  virtual bool KnowsDemandByPhase() const { return FirmwareFrom(600); }
  virtual bool CanSlide() const { return HasSlicingWindow(version_, flash_); }

  // The demand's quantity and the inputs' decimals are.
  bool IsSetAtItsKeys() const override { return true; }
  bool WriteReset(QDDriverConnection& connection, const Reset& reset) override;
  int BlockCount(int block) const override;
  void DecodeMore(int block, const ModbusStation& reply) override;
  bool EndCycle(QDDriverConnection& connection, int& status) override;
  void AddHeader(StdFileTemplate& header) const override;

  // Steps that the models share.

  bool FirmwareFrom(int version) const { return flash_ || version_ >= version; }
  void TakeHarmonics(int highest);
  void TakeNeutralCurrent(bool present);
  // Each of the two option bits is one output, whichever it is.
  void CountOutputs(const ModbusStation& options);
  // Sets a variable of the set, if the model has it; under the driver's mutex.
  void Put(int quantity, bool generated, ValueKind kind, int phase, double value);
  // Whether distortion is THD, and the factors of what follows in the header.
  void AddMeasuresHeader(StdFileTemplate& header) const;

  // RequestWrite, in `request_tries_` attempts.
  // Once it is written, the driver follows the record.
  bool WriteSetup(const AnalyserCfg& cfg, int steps, const SetupAttempt& attempt);
  // The save period, the firmware and the inputs. The station then holds the option bits.
  bool ReadIdentityCfg(QDDriverConnection& connection, ModbusStation& station, AnalyserCfg& cfg);
  // The password, the transformers, the alarms and the demand, each where the record has it; the
  // positions 2 to 5.
  bool ReadUsualCfg(ModbusStation& station, QDProgress& progress, AlarmAnalyserCfg& cfg);
  // What follows the transformers; the positions 1 to 4.
  bool WriteUsualCfg(ModbusStation& station, QDProgress& progress, const AlarmAnalyserCfg& cfg);
  // GetDeviceCfg and SetDeviceCfg of a model that has no more than the above. `take` gives the
  // record what the option bits say of this model alone.
  bool ReadDeviceCfg(AlarmAnalyserCfg& cfg,
                     const std::function<void(const ModbusStation& options)>& take);
  bool WriteDeviceCfg(const AlarmAnalyserCfg& cfg);

  // The polling thread's.
  int model_code_ = 0;
  int version_ = 0;
  bool flash_ = false;
  std::atomic<int> outputs_{0};

 private:
  const AnalyserModel& Analyser() const;
  double Get(int quantity, bool generated, ValueKind kind, int phase) const;
  bool FourQuadrants() const;
  bool OffersDemand(bool option) const;
  // True when other variables are stored from now on.
  bool ChooseDemand(const DemandChoice& choice);

  void DecodePhases(const ModbusStation& reply, int base, ValueKind kind);
  void DecodePhase(const ModbusStation& reply, int at, ValueKind kind, int phase);
  void PutPower(int quantity, bool generated, ValueKind kind, int phase, double value);
  void SplitReactiveExtremes(int phase, bool generated, double minimum);
  void SumPowers();
  void DecodeApparentPower(const ModbusStation& reply, int at, ValueKind kind);
  void DecodeDemands(const ModbusStation& reply, int base, ValueKind kind);
  void TakeDemand(int phase, ValueKind kind, double value);

  const AnalyserTables& analyser_tables_;
  std::atomic<bool> distortion_is_thd_{true};
  std::atomic<bool> demand_by_phase_{false};
  std::atomic<int> highest_harmonic_{0};

  // The polling thread's.
  bool lacks_neutral_current_ = false;
  bool bad_phase_ = false;             // a phase gives power back, which this model cannot measure
  bool negative_demand_ = false;       // and so does the demand
  double reactive_maxima_[2][3] = {};  // with their signs: consumed and generated, by phase
  // As last read, by kind, quantity, side and phase. The variables of extremes keep older ones.
  double powers_[3][3][2][3] = {};
};
