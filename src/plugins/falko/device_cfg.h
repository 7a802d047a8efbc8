#pragma once

#include "driversupport/devices/analysers/falko.h"
#include "plugins/common/analyser_setup.h"
#include "plugins/common/output_fields.h"

// A panel analyser's set-up, and a page for each kind of channel that its card has.
class QDDeviceCfgFalko : public AlarmAnalyserSetupDialog {
 public:
  enum { kNeutralRatio = 5190, kEarthLeakage };
  enum InputField { kRange, kName, kUnit, kZero, kFullScale, kDecimals };
  static constexpr int InputId(int input, InputField field) { return 5200 + 10 * input + field; }

  explicit QDDeviceCfgFalko(const OptionsCall& call);

 private:
  using Falko = QDDriverDeviceFalko;
  struct Scale {
    int type, zero, full_scale, decimals;
    bool operator==(const Scale&) const = default;
  };
  // The numbers of the card.
  struct Card {
    std::array<int, 2> leakage = {};  // by field
    std::array<Scale, Falko::kAnalogInputs> scales = {};
  };

  bool ReadConfiguration() override { return falko_.GetDeviceCfg(cfg_); }
  bool SendRecord() override;
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;
  void KeepInDevice() override;

  std::vector<AlarmVariable> Variables() const;
  bool ScalesInputs() const {
    return Falko::HasAnalogInputVisualized(cfg_.Version(), cfg_.IsFlash());
  }
  void AddLeakagePage();
  void AddInputsPage();
  ui::Cell AddInput(int input);
  void AddOutputsPage();
  void OnSelchangeOutputVariable(int id);
  bool TakeWhole(int id, int lowest, int highest, const Words& prefix, int& number);
  bool CheckLeakage();
  bool CheckInput(int input);

  Falko& falko_;
  Falko::CDeviceCfg cfg_;
  Card read_, typed_;
  std::vector<OutputFields> outputs_;
};
