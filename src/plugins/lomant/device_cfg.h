#pragma once

#include "driversupport/devices/analysers/lomant.h"
#include "usrsupport/setup_dialog.h"

// Shows how the regulator is set up, and changes its alarms; it also resets its energies and sets
// its clock.
class QDDeviceCfgLomant : public DeviceSetupDialog {
 public:
  enum { kResetEnergy = 5047, kSendClock = 5500, kPhaseLabels = 5515, kStepPowers = 5183 };
  enum AlarmField { kOutput, kMaximum, kMinimum, kRelay };
  static constexpr int AlarmId(int alarm, AlarmField field) {
    return 5101 + field * kLomantAlarms + alarm;
  }

  explicit QDDeviceCfgLomant(const OptionsCall& call);

 private:
  // As the regulator holds it.
  struct AlarmRow {
    int output = 0, high = 0, low = 0, relay = 0;
    bool operator==(const AlarmRow&) const = default;
  };

  bool ReadConfiguration() override { return regulator_.GetDeviceCfg(cfg_); }
  bool MayOpen() override { return KnowsPassword(false); }
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override { return edited_ != read_ ? kInstrumentChange : kNoChange; }
  bool MayWrite() override { return KnowsPassword(cfg_.Password() != 0); }
  bool WriteConfiguration() override;

  bool KnowsPassword(bool confirms);
  void OnResetEnergy();
  void OnSendClock();

  // What is only shown.
  ui::Cell AddShown(const QDWString& value);
  ui::Cell AddShownChoice(std::initializer_list<Words> choices, int value);
  ui::Cell Labelled(const Words& label, const ui::Cell& value);
  ui::Cell AddTransformers();
  ui::Cell AddPhases();
  ui::Cell AddTimes();
  ui::Cell AddCosine();
  ui::Cell AddCommands();
  ui::Cell AddSteps();
  ui::Cell AddBank();
  QDWString ModelText() const;

  // The alarms.
  ui::Cell AddAlarm(int alarm);
  bool IsOn(int alarm) const;
  void OnSelchangeAlarmOutput(int id) { UpdateAlarmControls(id - AlarmId(0, kOutput)); }
  void UpdateAlarmControls(int alarm);
  // What a list that was left alone shows may be another value than was read.
  void TakeChoice(int alarm, AlarmField field, int& value) const;
  bool TakeLimit(int alarm, AlarmField field, int& limit);

  QDDriverDeviceLomant& regulator_;
  QDDriverDeviceLomant::CDeviceCfg cfg_;
  std::array<AlarmRow, kLomantAlarms> read_, edited_;
};
