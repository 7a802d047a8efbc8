#pragma once

#include <list>

#include "ctrlsupport/ctrl_base.h"
#include "platform/ui/controls.h"

// "label"
class QDCtrlLabel : public QDCtrlBase {
 public:
  void SetText(const wchar_t* text) { label_.SetWindowText(text); }

 protected:
  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;

 private:
  CStatic label_;
};

// "edit": a text, a number or a password. Untouched, it is valid and gives no result.
class QDCtrlEdit : public QDCtrlBase {
 public:
  struct Range {
    double minimum = 0;
    double maximum = INT32_MAX;
    int decimals = 0;  // at most; negative: any
  };

  QDWString Text() const { return edit_.GetWindowText(); }
  // A number without its thousands separators.
  QDWString ValueText() const;
  // As the user writes numbers. A negative count of decimals is a maximum.
  void SetNumber(double number, int decimals);
  void SetRange(const Range& range);
  // Shows the message, and selects the text for the user to type anew. False.
  bool Refuse(const wchar_t* message);

  double NumericValue() const override;
  bool IsChanged() const override;
  bool IsValid() override;
  void CreateXml(XmlNode& result) override;

 protected:
  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;

 private:
  void SetText(const wchar_t* text);
  QDWString Fault() const;
  void OnChange();

  CEdit edit_;
  QDWString label_;  // heads its messages
  QDWString initial_;
  Range range_;
  bool numeric_ = false, password_ = false, read_only_ = false;
  bool digits_only_ = false;
  bool is_setting_ = false;  // the change is not the user's
};

// "comboBox": one of several numbers, each of which may bring data for the control around it.
class QDCtrlComboBox : public QDCtrlBase {
 public:
  // A child of the chosen option's "data"; null when there is none.
  const XmlNode* SelectedData(const wchar_t* name) const;

  // The chosen option's; 0 without one.
  double NumericValue() const override;
  bool IsChanged() const override;
  bool IsValid() override;
  void CreateXml(XmlNode& result) override;

 protected:
  void ParseXml(const XmlNode& element, QDCtrlBase* owner) override;

 private:
  struct Option {
    double value;
    XmlDocument data;
  };

  void AddOption(const XmlNode& option);
  const Option* Selected() const;

  CComboBox box_;
  QDWString text_;  // heads its message
  std::list<Option> options_;
  double initial_ = 0;
};
