#pragma once

#include "driversupport/devices/quality/quality_analyser.h"
#include "plugins/quality/setup_passwords.h"
#include "usrsupport/setup_dialog.h"

// The set-up file and the two passwords of a Jandor or a Kestrom. It shows the fields that the
// analyser's file has; what the user leaves alone goes back as it came.
class QDDeviceCfgQuality : public DeviceSetupDialog {
 public:
  // The label of a field has the id before it.
  enum Field {
    kPeriod = 5026,
    kPrimaryVoltage = 5028,
    kSecondaryVoltage = 5030,
    kPrimaryCurrent = 5032,
    kSecondaryCurrent = 5034,
    kNominalVoltage = 5036,
    kNominalFrequency = 5038,
    kNominalCurrent = 5040,
    kNominalPower = 5042,
    kThreePhase = 5044,  // and Aron behind it
    kTriangle = 5047,    // and star
    kMeasurePoint = 5051,
    kCommentary = 5053,
    kOverVoltage = 5055,
    kSag = 5057,
    kInterruption = 5059,
    kOverVoltageHysteresis = 5061,
    kSagHysteresis = 5063,
    kInterruptionHysteresis = 5065,
    kLowestFrequency = 5068,
    kHighestFrequency = 5070,
  };
  struct NumberField;

  // The device is a QDQualityAnalyser.
  explicit QDDeviceCfgQuality(const OptionsCall& call);

 private:
  bool ReadConfiguration() override;
  bool MayOpen() override { return reading_.Ask(Owner()); }
  void AddPages() override;
  bool IsValid() override;
  Change IsModified() override;
  bool MayWrite() override;
  bool WriteConfiguration() override;

  ui::Cell AddPasswords();
  ui::Cell AddGeneral();
  ui::Cell AddQuality();
  // Nothing for fields that the analyser lacks.
  void AddNumbers(std::vector<ui::Cell>& lines, Field left, Field right);
  ui::Cell AddNumber(Field id);
  ui::Cell AddChoice(Field first, int name, int first_text, int second_text, int shown);
  ui::Cell AddEdit(Field id, const Words& label, const ui::Traits& traits, const QDWString& text);
  bool Has(const NumberField& field) const;
  void OnReadEnabled() { reading_.OnEnabled(); }
  void OnWriteEnabled() { writing_.OnEnabled(); }

  bool CheckNumber(const NumberField& field);
  bool Refuse(Field id, int name, const Words& complaint);
  double Number(Field id) const;
  QDJandorSetupFile EditedSetup() const;

  QDQualityAnalyser& analyser_;
  QDQualityAnalyser::CDeviceCfg cfg_;
  QDJandorSetupFile read_;
  AnalyserPasswordFields reading_, writing_;
};
