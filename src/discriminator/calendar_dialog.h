#pragma once

#include "discriminator/day_type_calendar.h"
#include "toolsmfc/keeps_changes.h"

// Gives the days of a tariff their day types. The calendar element changes on IDOK only.
class CDlgCalendar : public KeepsChanges<CDialog> {
 public:
  CDlgCalendar(CWnd* parent, XmlNode* calendar, const XmlNode* day_types);

  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool HasChanges() const override { return year_.IsModified(); }
  void ShowSelectedDayType();
  void OnFastSelection() { year_.FastSelection(); }

  XmlNode& calendar_;
  const XmlNode& day_types_;
  QDDayTypeCalendar year_;
};
