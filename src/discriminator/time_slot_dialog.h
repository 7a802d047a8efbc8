#pragma once

#include "platform/ui/dialog.h"
#include "tools/xml/xml_document.h"

// One slot of a day type. On IDOK the slot has its hour type and times; `hour_types` may have grown
// whatever the result.
class CDlgAddModifyTimeSlot : public CDialog {
 public:
  CDlgAddModifyTimeSlot(CWnd* parent, XmlNode* hour_types, XmlNode* slot, COLORREF day_colour);

  bool OnInitDialog() override;
  void OnOK() override;
  LRESULT OnNotify(const ui::Notice& notice) override;

 private:
  void FillHourTypes(int selected);
  void OnAddHourType();
  void OnGridDragged();
  void ShowSlot();

  XmlNode& hour_types_;
  XmlNode& slot_;
  const COLORREF day_colour_;
};
