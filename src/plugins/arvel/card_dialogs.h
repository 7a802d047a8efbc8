#pragma once

#include "driversupport/devices/arvel/arvel.h"
#include "plugins/arvel/card_quantities.h"
#include "toolsmfc/keeps_changes.h"
#include "usrsupport/setup_dialog.h"

// Runs the dialog of the card in that slot; true when the card was set up anew.
bool SetupSlotCard(const OptionsCall& call, int slot);
// "Expansion card: Memory", or the same in several lines.
QDWString CardCaption(const QDDriverDeviceArvel& analyser, int slot, bool in_lines);

// A field as the user left it.
struct NumberField {
  NumberField(const CWnd& dialog, int its_id);

  int id;
  QDWString text;
  double value;
};

// What the dialogs of all cards share: the card's set-up, and the pages of its outputs. A dialog's
// IsValid puts the rows that the user has changed into the set-up; what then differs from the one
// read is the change.
class CardDialog : public KeepsChanges<DeviceSetupDialog> {
 public:
  // The fields of the first input or output; those of the next ones follow them.
  enum {
    kInputType = 7000,
    kName = 7010,
    kUnit = 7020,
    kInputZero = 7030,
    kInputFullScale = 7040,
    kDecimals = 7050,
    kFactor = 7060,
    kVariable = 7100,
    kOutputType = 7110,
    kZero = 7120,
    kFullScale = 7130,
    kEquation = 7200,
    kEditEquation = 7210,
    kAlarms = 7220,
  };

  CardDialog(const OptionsCall& call, int slot);
  bool OnInitDialog() override;

 protected:
  static constexpr int kMostRows = 8, kMostAnalogOutputs = 4;
  static constexpr int kWidth = 640;

  // The texts about the ends of an analog output's scale.
  struct ScaleTexts {
    int zero, full_scale;
    int bad_zero, bad_full_scale, reversed;
  };

  // Whether the device stores other things than before.
  virtual bool IsStdChanged() { return false; }

  XmlNode& Root() { return *cfg_.Document().Root(); }
  XmlNode& Entry(const wchar_t* list, const wchar_t* tag, int number);
  // How many inputs or outputs the high and the low byte of the option word tell, at most `most`.
  int HighCount(int most);
  int LowCount(int most);
  // Offers these texts, and selects that one or else the first.
  void FillList(int id, const std::vector<Words>& texts, int selected);
  int Selection(int id) const { return Item<CComboBox>(id).GetCurSel(); }
  void FillRanges(int id, const XmlNode& entry);
  // The entry of an input or output that the user has changed, by its fields, of which those of the
  // first one are given. Null when he has not: then the entry is as it was read.
  XmlNode* TouchedEntry(const wchar_t* list, const wchar_t* tag, int number,
                        std::initializer_list<int> fields);
  // Refuses a field of the input or output that the head names. Always false.
  bool RefuseRow(int id, const Words& head, const Words& fault, const Words& reason = {});

  void AddDigitalOutputs(const wchar_t* list, int count);
  void AddAnalogOutputs(const wchar_t* list, int count, const ScaleTexts& texts, bool with_range);
  // False after a message.
  bool TakeAnalogOutputs();

  QDDriverDeviceArvel& analyser_;
  XmlDocument read_;

 private:
  // Until IsValid, what other dialogs have changed.
  bool HasChanges() const override;
  bool ReadConfiguration() override;
  Change IsModified() override { return HasChanges() ? kInstrumentChange : kNoChange; }
  bool WriteConfiguration() override;

  const CardQuantity& Variable(int output) const;
  bool IsOutputValid(int output);
  void ShowScale(int output);
  void EnableScale(int output);
  void OnSelchangeOutputVariable(int id);
  void OnEquation(int id);
  void OnAlarms();

  QDDriverDeviceArvel::CDeviceSlotCfg cfg_;
  const CardQuantities quantities_{false};
  const wchar_t *digital_list_ = L"", *analog_list_ = L"";
  int analog_outputs_ = 0;
  bool std_changed_ = false;  // by what has been sent, also when that failed
  ScaleTexts scale_texts_{};
  std::array<bool, kMostAnalogOutputs> has_unit_{};  // whether the scale is in a variable's unit
};

class QDDeviceSlotDigitalCfgArvel : public CardDialog {
 public:
  QDDeviceSlotDigitalCfgArvel(const OptionsCall& call, int slot);

 private:
  void AddPages() override;
  bool IsValid() override;
  bool IsStdChanged() override;

  bool TakeFactor(int number, XmlNode& input);
  void OnSelchangeInputMode(int id);
};

class QDDeviceSlotAnalogCfgArvel : public CardDialog {
 public:
  using CardDialog::CardDialog;

 private:
  void AddPages() override;
  bool IsValid() override;

  bool IsInputValid(int input);
};

class QDDeviceSlotAnalogDigitalCfgArvel : public CardDialog {
 public:
  using CardDialog::CardDialog;

 private:
  void AddPages() override;
  bool IsValid() override { return TakeAnalogOutputs(); }
};

class QDDeviceSlotMemoryCfgArvel : public CardDialog {
 public:
  enum { kStatus = 7301, kSize, kFree, kFormat, kCount, kChoose };

  QDDeviceSlotMemoryCfgArvel(const OptionsCall& call, int slot);

 private:
  void AddPages() override;
  bool IsStdChanged() override { return true; }

  void ShowLine(int id, int caption, const Words& value);
  void ShowCount();
  void OnSelectVariables();
  void OnFormatMemory();

  QDDriverServices::Selection recorded_, chosen_;
};
