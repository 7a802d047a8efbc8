#pragma once

#include <span>
#include <vector>

#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "tools/progress.h"
#include "tools/xml/xml_document.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"

// One control of a form, with its label and the key of the node that it edits.
struct FormRow {
 private:
  template <typename T>
  constexpr FormRow With(T FormRow::*member, T value) const {
    FormRow row = *this;
    row.*member = value;
    return row;
  }

 public:
  enum Place { kWide, kHalf, kBeside };

  ui::Control control;
  int label = 0;  // the label's id; 0: there is none
  ui::Caption label_text = {};
  const wchar_t* key = nullptr;  // null: the dialog fills and reads the control itself
  const wchar_t* fallback = L"";
  bool hexadecimal = false;
  Place place = kWide;

  // Half as wide as the form, or to the right of the row before.
  constexpr FormRow Half() const { return With(&FormRow::place, kHalf); }
  constexpr FormRow Beside() const { return With(&FormRow::place, kBeside); }
  // What it shows while the node lacks the key. "StNum", "Socket" and "SocketCfg" know their own.
  constexpr FormRow Or(const wchar_t* text) const { return With(&FormRow::fallback, text); }
  // Shown and typed as so many hexadecimal digits as its limit; stored in decimal.
  constexpr FormRow Hexadecimal() const { return With(&FormRow::hexadecimal, true); }
  constexpr FormRow Digits() const {
    FormRow row = *this;
    row.control.traits.digits = true;
    return row;
  }
};

// An edit field below its label.
constexpr FormRow EditField(int label, ui::Caption text, int id, const wchar_t* key, int limit) {
  return {{id, ui::kEdit, {}, {.limit = limit}}, label, text, key};
}
constexpr FormRow NameField(int label, int id) {
  return EditField(label, ui::Text(355), id, L"Name", 64);
}
constexpr FormRow DescriptionField(int label, int id) {
  return EditField(label, ui::Text(284), id, L"Description", 128);
}
constexpr FormRow StationField(int label, int id) {
  return EditField(label, ui::Text(283), id, L"StNum", 3).Digits().Half();
}
constexpr FormRow SerialPortField(int label, int id) {
  return EditField(label, ui::Text(370), id, L"Port", 2).Digits();
}
constexpr FormRow SocketField(int label, int id) {
  return EditField(label, ui::Text(370), id, L"Socket", 5).Digits();
}
constexpr FormRow SetupPortField(int label, int id) {
  return EditField(label, ui::Text(32917), id, L"SocketCfg", 5).Digits();
}
// The form knows these two buttons by their texts, and opens what they lead to.
constexpr FormRow AdvancedButton(int id) {
  return {{id, ui::kImageButton, ui::Text(850), {.image = 82}}};
}
constexpr FormRow ConverterButton(int id) {
  return {{id, ui::kImageButton, ui::Text(875), {.image = 82}}};
}

struct Form {
  int width;  // dialog units
  std::span<const FormRow> rows;
};

// The rows of a form and the controls made of them, which must exist before its dialog does.
struct FormControls {
  explicit FormControls(const Form& form);
  ui::Template Table(int width) const;
  std::vector<FormRow> rows;
  std::vector<ui::Control> controls;
};

// The dialog of a connection or a device: rows of fields over its node, then a look at the line.
//
// OK goes through IsValid, HasChanged, Verify and Store; the node is written by the last alone, and
// IDOK means that it was. The node is part of a copy that may still be dropped, so no dialog
// renames history files: the main window does, once the configuration is saved.
class QDDeviceForm : private FormControls, public CDialog {
 public:
  bool OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;

 protected:
  // `system` is the node "CommSystem", or null. Both stay the caller's.
  QDDeviceForm(const Form& form, CWnd* parent, XmlNode* node, const XmlNode* system);

  // The steps that a dialog may replace.
  // The rows below one another. A dialog calls Layout again when it has shown or hidden some.
  virtual ui::Cell Cells() const;
  virtual bool IsValid() = 0;
  // False ends the dialog as cancelled.
  virtual bool HasChanged() const { return true; }
  // Searches the device or checks the converter, and asks the user if need be.
  virtual bool Verify() { return true; }
  // Writes every row that has a key.
  virtual void Store();
  // Whether the station number cannot be changed.
  virtual bool IsStationFixed() const;

  // What those steps are made of.
  void Layout();
  XmlNode& Node() const { return *node_; }
  const XmlNode* System() const { return system_; }
  // The node had a name when the dialog was made.
  bool IsModifying() const { return modifying_; }
  QDWString Type() const;
  // A text with the name of the node's type in it.
  QDWString WithTypeName(int text_id) const;

  // What a field holds, as the node would keep it.
  QDWString Typed(const wchar_t* key) const;
  int TypedNumber(const wchar_t* key) const;
  void SetTyped(const wchar_t* key, const wchar_t* text);
  bool IsTypedAsStored(const wchar_t* key) const;
  // A control with its label.
  void ShowRow(int id, bool show);
  void EnableRow(int id, bool enable);
  // Before the dialog runs.
  void MakeHexadecimal(const wchar_t* key, int digits);
  // The id of the button with that text; 0 when the form has none.
  int ButtonId(const FormRow& button) const;

  // Checks for IsValid. One that fails has told the user, and put the focus on its field.
  bool Refuse(const wchar_t* key, const wchar_t* text);
  bool Require(bool good, const wchar_t* key, int text_id);
  bool CheckName();
  bool CheckNameIsFree();
  bool CheckStation();
  bool CheckSerialPort();
  bool CheckSerialPortIsFree();
  bool CheckAddress();  // with its port, and its set-up port if the form has one
  bool CheckAddressIsFree();

  // A copy of the node for the driver that is searched with: a new device has the typed station
  // number in it, one that exists its old one.
  virtual XmlDocument ProbeNode() const;
  // The node of a driver of this type that has these typed values and nothing else: it reads no
  // variables and stores no history.
  XmlDocument TrialNode(std::initializer_list<const wchar_t*> keys) const;
  // Runs a search behind a progress dialog, and returns what it answered.
  bool RunSearch(bool can_cancel, const QDJob& search);
  // The device was not found: whether the user wants it stored all the same.
  bool AskToKeep();
  // A question with the points to check below it; true after Yes.
  bool AskWithHints(const wchar_t* question);

 private:
  const FormRow* Find(const wchar_t* key) const;
  QDWString Shown(const FormRow& row) const;
  void KeepHexadecimalDigits(int id);
  void OnAdvancedCfg();

  XmlNode* const node_;
  const XmlNode* const system_;
  const bool modifying_;
  XmlDocument before_advanced_;  // the node before "Advanced settings", which writes into it
};
