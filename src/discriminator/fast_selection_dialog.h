#pragma once

#include "platform/ui/dialog.h"
#include "tools/dates/date_time.h"
#include "tools/xml/xml_document.h"

// Asks for a day type, weekdays and months; the caller applies the choice to its year.
class CDlgFastSelection : public CDialog {
 public:
  // The day types are the children `day` with `name` and `color`, or `Day` with `Name` and `Color`.
  CDlgFastSelection(CWnd* parent, const XmlNode* day_types, int year);

  // Only these months, 1 to 12, can be chosen. False, and all can, when they are no such range.
  bool SetMaxMinMonth(int first, int last);
  // Whether month and weekday of the date were chosen.
  bool Includes(const QDDateTime& date) const;

  bool OnInitDialog() override;
  void OnOK() override;

  // After IDOK.
  int dayType = -1;       // counts the day types from 0; -1 when there is none
  uint32_t months = 0;    // bit 0 is January
  uint32_t weekDays = 0;  // bit 0 is Monday

 private:
  void InitializeDayTypes();

  const XmlNode* const day_types_;
  const int year_;
  int first_month_ = 1;
  int last_month_ = 12;
};
