#pragma once

#include "discriminator/day_type_calendar.h"
#include "platform/ui/dialog.h"

// Gives the days of a tariff their day types. The calendar element changes on IDOK only.
class CDlgCalendar : public CDialog {
 public:
  CDlgCalendar(CWnd* parent, XmlNode* calendar, const XmlNode* day_types);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  void ShowSelectedDayType();
  void OnFastSelection() { year_.FastSelection(); }

  XmlNode& calendar_;
  const XmlNode& day_types_;
  QDDayTypeCalendar year_;
};
