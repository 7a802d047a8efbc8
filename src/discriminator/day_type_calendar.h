#pragma once

#include "platform/ui/item_controls.h"
#include "platform/ui/year_calendar.h"
#include "tools/xml/xml_document.h"
#include "toolsmfc/arrange.h"

// A year calendar on which the user gives days their day type, for tariffs and time tables. A
// double click paints a day, a Shift-click all days from the one that was clicked last, in whatever
// year. Day types count from 0 in the order of their element; -1 is none, and painting with it
// clears.
class QDDayTypeCalendar : public CYear {
 public:
  // Once the window exists. `day_types` outlives it. Days of unknown types stay clear.
  void Load(const XmlNode& calendar, const XmlNode& day_types);
  // Writes the children `year` anew, but for those of years that the control cannot show.
  void Store(XmlNode& calendar) const;
  bool IsModified() const { return modified_; }  // since Load

  // A row for each day type, with its colour.
  void FillList(CListCtrl& list) const;
  // Paints with the type that is chosen in the parent's list from now on, and shows its colour and
  // name in the parent's picture and label. Returns their line, which the parent arranges anew.
  ui::Cell TakeBrush(int list, int picture, int label);
  // Runs the fast selection, and applies it to the year that is shown.
  void FastSelection();

  bool OnReflect(const ui::Notice& notice, LRESULT& answer) override;

 private:
  void LoadYear(const XmlNode& year);
  void Paint(const QDDateTime& date, int day_type);

  const XmlNode* day_types_ = nullptr;
  std::vector<const XmlNode*> types_;
  int brush_ = -1;
  QDDateTime anchor_;  // the day that was clicked last
  bool modified_ = false;
};

namespace ui {
constexpr Kind kDayTypeCalendar{&Make<QDDayTypeCalendar>, 0};
}
