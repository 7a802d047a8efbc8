#pragma once

#include "tools/texts/text_id.h"
#include "usrsupport/form_dialog.h"
#include "usrsupport/plugin.h"

// The frame of a dialog for the set-up inside an instrument: it reads it before it opens, asks
// before it writes, and offers to try again. A model brings its fields and their checks.
class DeviceSetupDialog : public FormDialog {
 public:
  enum { kStation = 5002, kDescription = 5005, kModel = 5007, kVersion = 5009, kIdentifier = 5010 };
  enum { kSerialNumber = 5008 };

  int DoModal() override;
  bool OnInitDialog() override;
  void OnOK() override;

 protected:
  // What OK has to do. Each includes those before it; without a change it ends as Cancel.
  enum Change { kNoChange, kNodeChange, kInstrumentChange, kScaleChange };
  struct Information {
    int station;
    QDWString identifier, model, version;
    std::optional<QDWString> serial_number = {};
  };
  // The texts of a reset.
  struct ResetTexts {
    int question, done, failed;
  };
  static constexpr ResetTexts kDemandReset{327_text, 34594_text, 34595_text};
  static constexpr ResetTexts kEnergyReset{328_text, 34596_text, 34597_text};

  explicit DeviceSetupDialog(const OptionsCall& call);

  virtual bool ReadConfiguration() = 0;
  // False keeps the dialog shut, as after a wrong password.
  virtual bool MayOpen() { return true; }
  // From BeginPage to the last EndPage.
  virtual void AddPages() = 0;
  // Takes the fields' values; it has told the user why when it answers false.
  virtual bool IsValid() { return true; }
  virtual Change IsModified() { return kNoChange; }
  // After the user has agreed to write; false keeps the dialog open.
  virtual bool MayWrite() { return true; }
  // One attempt. After a change of scale, the device's values begin anew.
  virtual bool WriteConfiguration() { return false; }
  // Before the device is saved into its node.
  virtual void KeepInDevice() {}

  // The box of what the instrument says of itself.
  ui::Cell AddInformation(const Information& information);
  // The name that users know the device's type by.
  QDWString TypeName() const;
  // What OK has to do now. A write that has failed may have left a part in the instrument: also the
  // values that were there before are then written.
  Change Pending();
  bool HasFailed() const { return failed_ != kNoChange; }
  // Asks, sends, and tells how it went.
  void Reset(const ResetTexts& texts, const std::function<bool()>& send);
  // Asks, sends the computer's time, and tells how it went; `send` runs behind the progress dialog.
  void SendClock(const std::function<bool()>& send);
  // A field's heading: "Threshold (A)".
  static Words WithUnit(int text, const wchar_t* unit);

  XmlNode& node_;
  bool saves_node_ = true;  // not for a model whose whole set-up lies in the instrument

 private:
  bool Write(Change change);

  QDDriverDevice& device_;
  Change failed_ = kNoChange;
};
