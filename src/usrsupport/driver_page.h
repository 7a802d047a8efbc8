#pragma once

#include "toolsmfc/arrange.h"
#include "usrsupport/plugin.h"

// How a device is shown, where and how often its history is stored, and its usual tariff. OK
// changes the running device and its node; without a change it ends as Cancel.
class QDDlgDriverDeviceCfg : public CDialog {
 public:
  enum {
    kAnalog = 5102,
    kText = 5103,
    kPeriod = 5106,
    kFolder = 5108,
    kSearch = 5109,
    kAutomatic = 5110,
    kDiscriminator = 5111,
  };

  explicit QDDlgDriverDeviceCfg(const OptionsCall& call);
  // For a device that stores its records itself; before DoModal.
  void DisablePeriod() { with_period_ = false; }

  bool OnInitDialog() override;
  void OnOK() override;

 protected:
  // For a model that asks for more: it adds its controls, and gives their layout.
  virtual ui::Cell AddMore() { return ui::Column{}; }
  virtual bool HasChanged() const { return Shown() != initial_; }
  virtual void SaveCfg();

  QDDriverDevice& device_;
  XmlNode& node_;

 private:
  struct Values {
    QDWString period, folder, discriminator;
    bool automatic = true;
    bool analog = false;
    bool operator==(const Values&) const = default;
  };

  void InitDialogValues();
  void InitializeDiscriminatorComboBox();
  Values Shown() const;
  bool IsValid();
  bool LeavesPast();
  void Hide(std::initializer_list<int> ids);
  void OnRepresentation();
  void OnDrvcfgAutomaticDatabasePath();
  void OnSearchPathB();

  bool with_period_ = true;
  Values initial_;
  QDWString folder_;  // while the automatic one hides it
};
