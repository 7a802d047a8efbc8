#pragma once

#include <map>

#include "plugins/bosk/variables.h"
#include "plugins/common/output_fields.h"
#include "plugins/common/setup_boxes.h"
#include "usrsupport/setup_dialog.h"

// The ratios, demand, energy counters, alarms and analog outputs of a Bosk or a Dunmar.
class TariffAnalyserSetupDialog : public DeviceSetupDialog {
 public:
  enum {
    kPeriod = DemandFields::kPeriod,
    kWindow = DemandFields::kWindow,
    kDemandVariable = DemandFields::kVariable,
    kResetDemand = DemandFields::kReset,
    kLoad = 5199
  };
  static constexpr int CounterId(int type, int tariff) { return 5200 + 6 * tariff + type; }
  static constexpr int AlarmId(int alarm, AlarmFields::Field field) {
    return 5100 + 10 * alarm + field;
  }

 protected:
  // The record is the model's, and is not used before DoModal.
  TariffAnalyserSetupDialog(const OptionsCall& call, TariffAnalyserCfg& record);

  virtual TariffOptions Options() const = 0;
  virtual QDWString ModelText() const = 0;
  virtual int HighestVoltage() const = 0;
  // What an output may follow at most with the typed ratios.
  virtual bool CheckOutputMaximum(OutputFields& output, const AlarmVariable& variable) = 0;
  // Gives the driver the record, which holds the user's values by then.
  virtual bool SendRecord() = 0;
  virtual bool ValidateRatios() {
    return RatioFields::Check(*this, HighestVoltage(), read_ratios_, ratios_);
  }

  RatioFields::Ratios read_ratios_, ratios_;  // the second as typed

 private:
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;
  bool WriteConfiguration() override;
  void KeepInDevice() override { analyser_.SetMaxDemandWindow(DemandFields::Window(*this)); }

  AlarmFields MakeAlarm(int alarm);
  ui::Cell ShowMaxDemand();
  ui::Cell ShowEnergyCounters();
  ui::Cell ShowAlarm(int alarm);
  ui::Cell ShowOutput(int output);
  void OnMaxDemandUnitChanged();
  void OnAlarmVariableChanged(int id) { alarms_[id == AlarmId(0, {}) ? 0 : 1].OnSelected(); }
  void OnOutputVariableChanged(int id) {
    outputs_[id == OutputFields::Id(0, {}) ? 0 : 1].OnSelected();
  }
  void OnResetMaxDemand();
  bool ValidateMaxDemand();
  bool ValidateOutput(OutputFields& output);
  bool ValidateCounters();

  QDTariffAnalyser& analyser_;
  TariffAnalyserCfg& record_;
  std::pair<int, int> read_demand_, demand_;  // code and period
  std::map<int, QDWString> read_counters_;    // by their fields
  std::array<AlarmFields, 2> alarms_;
  std::array<OutputFields, 2> outputs_;
};

template <typename Device>
class TariffAnalyserSetupOf : public TariffAnalyserSetupDialog {
 public:
  explicit TariffAnalyserSetupOf(const OptionsCall& call)
      : TariffAnalyserSetupDialog(call, cfg_), model_(static_cast<Device&>(call.device)) {}

 protected:
  bool ReadConfiguration() override { return model_.GetDeviceCfg(cfg_); }
  bool SendRecord() override { return model_.SetDeviceCfg(cfg_); }

  Device& model_;
  typename Device::CDeviceCfg cfg_;
};

class QDDeviceCfgBosk : public TariffAnalyserSetupOf<QDDriverDeviceBosk> {
 public:
  using TariffAnalyserSetupOf::TariffAnalyserSetupOf;

 private:
  TariffOptions Options() const override {
    return {false, cfg_.HasEnergy(), cfg_.HasThreeTariff()};
  }
  QDWString ModelText() const override;
  int HighestVoltage() const override { return 500000; }
  bool ValidateRatios() override;
  bool CheckOutputMaximum(OutputFields& output, const AlarmVariable& variable) override;
};

class QDDeviceCfgDunmar : public TariffAnalyserSetupOf<QDDriverDeviceDunmar> {
 public:
  using TariffAnalyserSetupOf::TariffAnalyserSetupOf;

 private:
  TariffOptions Options() const override { return {true, true, true}; }
  QDWString ModelText() const override;
  int HighestVoltage() const override;
  bool CheckOutputMaximum(OutputFields& output, const AlarmVariable& variable) override;
};
