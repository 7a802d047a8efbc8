#pragma once

#include "driversupport/devices/arvel/arvel.h"
#include "usrsupport/setup_dialog.h"

// The set-up inside the analyser: transformers, demand, how it measures, and its tariffs.
class QDDeviceCfgArvel : public DeviceSetupDialog {
 public:
  enum {
    kPrimaryVoltage = 5022,
    kSecondaryVoltage = 5023,
    kPrimaryCurrent = 5024,
    kSecondaryCurrent = 5025,
    kDemandPeriod = 5028,
    kWindow = 5030,
    kPrimaryNeutral = 5032,
    kResetDemand = 5033,
    kDistortion = 5035,  // of radio buttons, the first
    kReset = 5038,
    kTemperatureUnit = 5040,
    kByClock = 5068,
    kByInput = 5069,
    kTariffs = 5071,
    kInput = 5073,
    kChangeDate = 5075,
    kChangeTime = 5076,
    kCalendar = 5083,
    kSendClock = 5085,
    kRegisterPeriod = 5088,
    kFrequency = 5090,
    kModuleName = 5093,
  };

  explicit QDDeviceCfgArvel(const OptionsCall& call);

 private:
  struct Transformers {
    int primary_voltage, secondary_voltage, primary_current, secondary_current, primary_neutral;
    bool operator==(const Transformers&) const = default;
  };
  struct SDeviceCfgValues {
    Transformers transformers;
    int period;
    bool fixed_window;
    int distortion, temperature_unit, nominal_frequency, register_period;
    QDWString module_name;
    int synchronism, tariff_number, input;
    QDDateTime date_change;
    bool operator==(const SDeviceCfgValues&) const = default;
  };

  bool ReadConfiguration() override { return analyser_.GetDeviceCfg(cfg_); }
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;
  bool WriteConfiguration() override;

  XmlNode& Root() { return *cfg_.Document().Root(); }
  int Number(const wchar_t* path) { return ReadInt(Root().Value(path)); }
  void LoadValues();
  void ShowValues();
  void ShowTariffValues();
  void FillInputList(int selected);
  int TariffNumber() const;
  int SelectedInput() const;
  SDeviceCfgValues ReadControls() const;
  bool CheckDayProfiles();
  void SaveValues(const SDeviceCfgValues& values, XmlNode& root) const;

  void OnSelchangeTariffNumber() { FillInputList(SelectedInput()); }
  void OnSynchronism();
  void OnTariffCalendar();
  void OnReset();
  void OnResetMaxDemand();
  void OnSendClock();
  void SendReset(const ResetTexts& texts, int coil);

  QDDriverDeviceArvel& analyser_;
  QDDriverDeviceArvel::CDeviceCfg cfg_;
  SDeviceCfgValues initial_{};  // as the analyser has them
  SDeviceCfgValues shown_{};    // the same in the dialog's fields, which cannot show everything
  bool tariff_modified_ = false;
};
