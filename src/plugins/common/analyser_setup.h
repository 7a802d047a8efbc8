#pragma once

#include "driversupport/devices/common/analyser_device.h"
#include "plugins/common/setup_boxes.h"
#include "usrsupport/alarm_fields.h"
#include "usrsupport/password_fields.h"
#include "usrsupport/setup_dialog.h"

// The boxes that the set-up dialogs of panel analysers are made of. A model adds those that it has
// in AddPages, and checks them in IsValid; they are compared and written here.
class AnalyserSetupDialog : public DeviceSetupDialog {
 public:
  enum {
    kPrimaryVoltage = RatioFields::kPrimaryVoltage,
    kSecondaryVoltage = RatioFields::kSecondaryVoltage,
    kPrimaryCurrent = RatioFields::kPrimaryCurrent,
    kPeriod = DemandFields::kPeriod,
    kWindow = DemandFields::kWindow,
    kDemandVariable = DemandFields::kVariable,
    kResetDemand = DemandFields::kReset,
    kThd = DistortionFields::kThd,
    kResetEnergy = 5038,
  };
  struct SMaxDemandVariable {
    int text, code;
  };

  bool OnInitDialog() override;

 protected:
  using Demands = std::vector<SMaxDemandVariable>;
  static constexpr int kOfEachCurrent = 2;  // a demand's code
  using Ratios = RatioFields::Ratios;

  // The device is a QDAnalyserDevice. The record is the model's, and is not used before DoModal.
  AnalyserSetupDialog(const OptionsCall& call, AnalyserCfg& record);

  // Gives the driver the record, which holds the user's values by then.
  virtual bool SendRecord() = 0;
  Change IsModified() override;
  bool WriteConfiguration() override;
  void KeepInDevice() override;

  // None, the two powers, and the currents where the firmware has them.
  static Demands ThreePhaseDemands(bool of_current, bool of_each_current);
  bool HasSlicingWindow() const;

  // The boxes; each gives its layout.
  ui::Cell AddIdentity(const QDWString& model);
  ui::Cell AddRatios(int highest_voltage, bool voltage_editable = true);
  // Grey for an instrument without a demand. A code that the list lacks stays until the user picks.
  ui::Cell AddDemand(const Demands& demands, bool can_slide);
  void HideWindow();
  ui::Cell AddDistortion();
  ui::Cell AddEnergy();

  // Each takes the values of its box; false after a message.
  bool CheckRatios();
  // A period must lie below `period_bound` minutes.
  bool CheckMaxDemand(int period_bound = INT_MAX);

  const Ratios& TypedRatios() const { return edited_.ratios; }
  bool HasNewRatios() const { return edited_.ratios != loaded_.ratios; }
  int DemandCode() const;

 private:
  struct SDeviceCfgValues {
    Ratios ratios;
    int demand_code = 0, demand_period = 0;
    bool thd = true;
    int window = QDDemandDevice::kSliding;  // the driver's, not the instrument's
    bool operator==(const SDeviceCfgValues&) const = default;
  };

  void UpdateDemandControls();
  void OnReset(int id);

  QDAnalyserDevice& analyser_;
  AnalyserCfg& record_;
  SDeviceCfgValues loaded_, edited_;
  int highest_voltage_ = 0;
  bool can_slide_ = false;
};

// A set-up dialog with two alarms, and a password that it asks for before it opens.
class AlarmAnalyserSetupDialog : public AnalyserSetupDialog {
 public:
  // The id of a field of the first or the second alarm.
  static constexpr int AlarmId(int alarm, AlarmFields::Field field) {
    return 5051 + 6 * alarm + field;
  }

 protected:
  struct Variety {
    PasswordFields::Unlocked unlocked = PasswordFields::kFirstDefault;
    bool with_delay_off = true;  // it is grey where the instrument lacks it
    bool hides_missing_alarms = false;
    bool tells_ranges = false;  // for these two see AlarmFields
    bool drops_zeros = false;
    int threshold_length = 5;
  };

  AlarmAnalyserSetupDialog(const OptionsCall& call, AlarmAnalyserCfg& record,
                           const Variety& variety);

  bool MayOpen() override;
  Change IsModified() override;
  bool WriteConfiguration() override;

  ui::Cell AddPassword();
  ui::Cell AddAlarms(int title, const std::vector<AlarmVariable>& variables);
  bool CheckPassword() { return password_.Check(); }
  bool CheckAlarms() { return alarms_[0].Check() && alarms_[1].Check(); }

 private:
  AlarmFields MakeAlarm(int alarm);
  ui::Cell AddAlarm(int alarm, const std::vector<AlarmVariable>& variables);
  void OnSelchangeAlarm(int id) { alarms_[id == AlarmId(0, {}) ? 0 : 1].OnSelected(); }
  void OnPasswordEnabled() { password_.OnEnabled(); }

  AlarmAnalyserCfg& alarm_record_;
  const Variety variety_;
  PasswordFields password_;
  std::array<AlarmFields, AlarmsCfg::kAlarms> alarms_;
};
