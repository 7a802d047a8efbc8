#pragma once

#include <span>

#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"
#include "toolsmfc/arrange.h"

// Edits one "variable" of a user's map: its id, name and description, and what its model adds. OK
// writes a changed definition into the element; an unchanged one ends as Cancel.
class UserVariableDialog : public CDialog {
 public:
  enum { kId = 6001, kName = 6003, kDescription = 6005 };
  // The labels that are grey where the variable cannot be used.
  enum { kForTariffs = 6009, kForEvents, kForScreens, kForReports, kForGraphs, kForForcing };

  bool OnInitDialog() override;
  void OnOK() override;

 protected:
  // Elements and their texts.
  using Record = std::vector<std::pair<const wchar_t*, QDWString>>;

  // `variables` holds the variable and its siblings. The width is in dialog units. The keyboard
  // goes from the id to the name and the description, or with `name_first` to the id last.
  UserVariableDialog(CWnd* parent, XmlNode& variable, const XmlNode& variables, int width,
                     bool name_first = false);

  // Sets the title, adds and fills the model's controls, and gives the layout of all above OK.
  virtual ui::Cell AddFields() = 0;
  // The QDDriverFlags of the variable as the controls describe it.
  virtual uint32_t Uses() const = 0;
  // What the controls say; a model appends its own.
  virtual Record Shown() const;
  // Has told the user why when it answers false.
  virtual bool IsValid() { return CheckNames(true); }
  // Of an element that was written.
  virtual void OnWritten() {}

  // With `plain_name`, the name has to be one that could be an id but for its blanks.
  bool CheckNames(bool plain_name);
  // RefuseField, for the end of a check: always false.
  bool Refuse(int id, const QDWString& message);
  void AddControls(std::span<const ui::Control> controls);
  // A field with its label, whose id is the one before.
  static ui::Cell Labelled(int id) { return ui::LabelAbove(id - 1, id); }
  static ui::Cell UsesBox();
  void UpdateUses();

  XmlNode& variable_;
  const XmlNode& variables_;

 private:
  Record initial_;
};

// The dialog of a variable that is read from registers or items: also its access, sample mode,
// format, unit, storing and analog scale.
class MeasuredVariableDialog : public UserVariableDialog {
 public:
  enum {
    kAccess = 6730,      // by UserVariable::Access
    kSampleMode = 6016,  // maximum, minimum, average, last, differential
    kSign = 6586,
    kDecimals = 6605,
    kUnits = 6587,
    kOwnUnit = 6589,
    kSave = 6590,
    kIncremental = 6595,
    kAnalog = 6609,
    kAnalogType = 6610,
    kZero = 6611,
    kFullScale = 6612,
    kAnalogBits = 6613,
  };

 protected:
  MeasuredVariableDialog(CWnd* parent, XmlNode& variable, const XmlNode& variables,
                         bool name_first = false);

  // Each adds and fills the controls of one box. The cells are the model's own, added just before:
  // they stand above the sign, and below the box for counters.
  ui::Cell AddAccess();
  ui::Cell AddSampleMode();
  ui::Cell AddFormat(const ui::Cell& above_sign);
  ui::Cell AddUnits();
  ui::Cell AddOthers(const ui::Cell& below_incremental = ui::Column{});
  // For a variable that is only on or off: hides all of these but the access.
  void HideNumberFields();
  void EnableSignAndDecimals(bool enable);

  uint32_t Uses() const override;
  Record Shown() const override;
  void OnWritten() override;
  // The last of a model's checks.
  bool CheckAnalogInput();
  // Refuses a number of bits outside that range.
  bool CheckBits(int id, int lowest, int highest);

 private:
  void ShowAnalogInput();
  QDWString ShownUnit() const;
  void OnAccess();
  void OnSampleMode();
  void OnIncremental();
  void OnUnits();
  void OnAnalog();

  bool sample_mode_chosen_;
  int decimals_ = 0;  // may be more than the list offers
};
