#pragma once

#include "driversupport/devices/meters/energy_meter.h"
#include "plugins/common/setup_boxes.h"
#include "usrsupport/setup_dialog.h"

// What the set-up dialogs of both meters have: display, quadrants, pulse outputs, and the reset of
// the energy.
class EnergyMeterSetupDialog : public DeviceSetupDialog {
 public:
  // Of radio buttons, the first.
  enum {
    kResetEnergy = 5038,
    kBacklight = 8070,
    kQuadrants = 8079,
    kHideReactive = 8081,
    kHidePartial = 8082,
    kActivePulses = 8083,
    kActiveFunction = 8084,
    kReactivePulses = 8086,
    kReactiveFunction = 8087,
  };

 protected:
  // The record is the model's, and is not used before DoModal.
  EnergyMeterSetupDialog(const OptionsCall& call, QDEnergyMeter::CMeterCfg& record);

  // Adds these controls, with the values of the record.
  void AddCommon();
  // Where they lie, with a box of the model's above that of the display or below it.
  enum OwnBox { kAboveDisplay, kBelowDisplay };
  static ui::Cell Layout(const ui::Cell& information, const ui::Cell& own, OwnBox place);
  ui::Cell AddIdentity();

  // Takes the values of these fields; false after a message.
  bool CheckCommon(int longest_backlight);
  bool IsCommonModified() const { return edited_ != loaded_; }
  void WriteCommon() const;

  void ResetCounters(const ResetTexts& texts, int coil);
  // -1 for an empty field.
  int TypedNumber(int id) const;

 private:
  // In the meter's codes.
  struct Settings {
    int backlight = 0, quadrants = 0;
    bool hide_reactive = false, hide_partial = false;
    int active_pulses = 0, active_function = 0;
    int reactive_pulses = 0, reactive_function = 0;
    bool operator==(const Settings&) const = default;
  };

  void ShowValues();
  void EnableFunctions();
  void OnQuadrants();
  void OnResetEnergy();

  QDEnergyMeter& meter_;
  QDEnergyMeter::CMeterCfg& record_;
  Settings loaded_, edited_;
};

// The set-up of an Ulvane, with the ratios of its transformers.
class QDDeviceCfgUlvane : public EnergyMeterSetupDialog {
 public:
  explicit QDDeviceCfgUlvane(const OptionsCall& call);

 private:
  bool ReadConfiguration() override { return meter_.GetDeviceCfg(cfg_); }
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;
  bool WriteConfiguration() override;

  ui::Cell AddRatios();
  bool CheckRatios();
  // 0 stands for 5 A, 1 for 1 A.
  int SecondaryCurrent() const;

  QDDriverDeviceUlvane& meter_;
  QDDriverDeviceUlvane::CDeviceCfg cfg_;
  RatioFields::Ratios loaded_, edited_;
};

// The set-up of a Sorvan, with its two inputs and the direction of the current.
class QDDeviceCfgSorvan : public EnergyMeterSetupDialog {
 public:
  // Of radio buttons, the first: direct; tariffs; counting.
  enum { kWorkingMode = 8111, kDirection = 8120, kResetPulses = 8123 };
  enum InputField {
    kInputBox,
    kModeLabel,
    kCounts,
    kHasState,
    kWeightLabel,
    kWeight,
    kInputFields
  };
  static constexpr int InputId(int input, InputField field) {
    return 8130 + input * kInputFields + field;
  }

  explicit QDDeviceCfgSorvan(const OptionsCall& call);

 private:
  static constexpr int kInputs = 2;
  // A pulse weighs `pulses`, with so many decimals.
  struct Input {
    bool counts = false;
    int pulses = 0, decimals = 0;
    bool operator==(const Input&) const = default;
  };
  struct Settings {
    bool direct = true, tariffs = true;
    std::array<Input, kInputs> inputs = {};
    bool operator==(const Settings&) const = default;
  };

  bool ReadConfiguration() override { return meter_.GetDeviceCfg(cfg_); }
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;
  bool WriteConfiguration() override;

  ui::Cell AddInputs();
  ui::Cell AddInput(int input);
  bool CheckInput(int input);
  void OnWorkingMode();
  void OnResetPulseCounters();

  QDDriverDeviceSorvan& meter_;
  QDDriverDeviceSorvan::CDeviceCfg cfg_;
  Settings loaded_, edited_;
};
