#pragma once

#include "driversupport/devices/arvel/arvel.h"
#include "toolsmfc/keeps_changes.h"
#include "usrsupport/setup_dialog.h"

// The set-up inside the analyser: transformers, demand, how it measures, and its tariffs.
class QDDeviceCfgArvel : public KeepsChanges<DeviceSetupDialog> {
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
  // The calendar, which is the work of other dialogs.
  bool HasChanges() const override { return tariff_modified_; }
  bool ReadConfiguration() override { return analyser_.GetDeviceCfg(cfg_); }
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;
  bool WriteConfiguration() override;

  XmlNode& Root() { return *cfg_.Document().Root(); }
  int Number(const wchar_t* path) { return ReadInt(Root().Value(path)); }
  int Typed(int id) const { return ReadInt(GetDlgItemText(id)); }
  void ShowValues();
  void ShowTariffValues();
  void FillInputList(int selected);
  int TariffNumber() const;
  int SelectedInput() const;
  bool CheckDayProfiles();
  // Puts what the user has changed into a set-up.
  void SaveValues(XmlNode& root) const;

  void OnSelchangeTariffNumber() { FillInputList(SelectedInput()); }
  void OnSynchronism();
  void OnTariffCalendar();
  void OnReset();
  void OnResetMaxDemand();
  void OnSendClock();
  void SendReset(const ResetTexts& texts, int coil);

  QDDriverDeviceArvel& analyser_;
  QDDriverDeviceArvel::CDeviceCfg cfg_;
  bool tariff_modified_ = false;
};
