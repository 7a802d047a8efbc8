#pragma once

#include "events/ui/editor_dialog.h"

// The dialogs of an event's further formulas. While the user types, the label of a formula tells
// its value, or what is wrong with it.

// An action that forces a variable. `transition` holds it and the other actions of its moment.
class QDEDlgEventActionForceCfg : public QDEventEditor {
 public:
  QDEDlgEventActionForceCfg(CWnd* parent, XmlNode* action, const XmlNode* transition);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void OnChangeVariable();
  void OnChangeValue();
  void OnSelectVariable();
  bool IsValid();

  XmlNode& action_;
  const XmlNode& transition_;
};

// A number for the event's texts, and how it is written.
class QDEDlgEventArgumentCfg : public QDEventEditor {
 public:
  QDEDlgEventArgumentCfg(CWnd* parent, XmlNode* argument);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  struct NumberFormat {
    int integers = -1;  // -1: as many as it takes
    int decimals = 3;
    bool pads_left = false;
    bool pads_right = false;
    bool has_thousands = false;

    QDWString Code() const;  // for ParseFormat
    bool operator==(const NumberFormat&) const = default;
  };

  void ShowFormat();
  NumberFormat ChosenFormat() const;
  void OnChangeFormat();
  void OnChangeValue();
  bool IsValid();

  XmlNode& argument_;
  NumberFormat first_format_;
};
