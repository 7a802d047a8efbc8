#pragma once

#include "plugins/arvel/card_quantities.h"
#include "tools/xml/xml_document.h"
#include "usrsupport/form_dialog.h"

// A card drives each digital output by an equation over its sixteen alarms. Both dialogs change
// the element that they are given, and end as Cancel when they have not.

constexpr int kAlarmsOfCard = 16;

// The element of that number in a list of a card's set-up; it is made when it is missing.
XmlNode& EntryOf(XmlNode& list, const wchar_t* tag, int number);
// "03+05*00*..." of an "output": eight alarms, each with the operator behind it.
QDWString EquationText(const XmlNode& output);

class QDDeviceSlotDigitalOutputAlarmsCfgArvel : public FormDialog {
 public:
  // The fields of the first alarm.
  enum { kQuantity = 7000, kMaximum = 7020, kMinimum = 7040, kDelayOn = 7060, kDelayOff = 7080 };

  QDDeviceSlotDigitalOutputAlarmsCfgArvel(CWnd* parent, XmlNode& alarms);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  struct Fault {
    int field;
    QDWString text;
  };

  const CardQuantity& Selected(int alarm) const;
  double Number(int id) const;
  bool IsAlarmTouched(int alarm) const;
  void ShowLimits(int alarm);
  void Enable(int alarm);
  void OnSelected(int id);
  std::optional<Fault> CheckLimits(int alarm) const;
  std::optional<Fault> CheckDelays(int alarm) const;

  XmlNode& alarms_;
  const CardQuantities quantities_{true};
  std::array<bool, kAlarmsOfCard> has_unit_{};  // whether the limits stand in a quantity's unit
};

class QDDeviceSlotDigitalOutputEquationCfgArvel : public FormDialog {
 public:
  enum { kRecord = 7000, kEquation = 7020 };

  QDDeviceSlotDigitalOutputEquationCfgArvel(CWnd* parent, XmlNode& output);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  // True when that changed it.
  bool Store(XmlNode& output) const;
  void ShowEquation();

  XmlNode& output_;
};
