#pragma once

#include <array>

#include "discriminator/day_clock.h"
#include "discriminator/day_type_calendar.h"
#include "discriminator/tariff_elements.h"
#include "events/ui/editor_dialog.h"
#include "toolsmfc/color_swatch.h"
#include "toolsmfc/keeps_changes.h"

// The dialog of one time table. It gets the table, the group in which that lies, and the two other
// groups: a name is that of one table in all three.
class QDDlgTimeTable : public KeepsChanges<QDEventEditor> {
 protected:
  QDDlgTimeTable(const ui::Template& controls, CWnd* parent, XmlNode* table,
                 std::array<const XmlNode*, kTimeTableKinds> groups);

  bool HasChanges() const override;
  void ShowName();
  bool IsValidName();
  void StoreName();

  XmlNode& table_;
  const std::array<const XmlNode*, kTimeTableKinds> groups_;  // by TimeTableKind
  QDString first_content_;
};

// A day: its colour, and the slots in which events are not checked. Slots that overlap or touch
// become one.
class QDDlgTimeTableDaily : public QDDlgTimeTable {
 public:
  QDDlgTimeTableDaily(CWnd* parent, XmlNode* day, const XmlNode* days, const XmlNode* weeks,
                      const XmlNode* calendars);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  enum Minute : uint8_t { kInSlot = 0, kFree = 1 };

  // Does nothing for a slot that cannot be read.
  void Mark(const XmlNode& slot, Minute value);
  void UpdateList();
  void OnAdd() { EditSlot(nullptr); }
  void OnModify() { EditSlot(list_.OnlySelected()->element); }
  void EditSlot(const XmlNode* old_slot);
  void OnRemove();
  void OnColor() { modified_ |= swatch_.Choose(); }
  bool IsColorAccepted();

  std::array<uint8_t, kMinutesOfDay + 1> minutes_;  // the last one is always free
  XmlDocument slots_;                               // the runs of minutes, as the list shows them
  ElementList list_{ElementList::kAscending};
  QDColorSwatch swatch_;
  QDDayCtrl clock_;
};

// One slot. On IDOK the element has "from" and "to".
class QDDlgEventNewModifySlot : public QDEventEditor {
 public:
  QDDlgEventNewModifySlot(CWnd* parent, XmlNode* slot, COLORREF free_colour, COLORREF slot_colour);
  bool OnInitDialog() override;
  void OnOK() override;
  LRESULT OnNotify(const ui::Notice& notice) override;

 private:
  void OnGridDragged();
  void ShowSlot();

  XmlNode& slot_;
  const COLORREF free_colour_, slot_colour_;
};

// A week: a day table for each of its days.
class QDDlgTimeTableWeekly : public QDDlgTimeTable {
 public:
  QDDlgTimeTableWeekly(CWnd* parent, XmlNode* week, const XmlNode* weeks, const XmlNode* days,
                       const XmlNode* calendars);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  // Weekdays count from 0, Sunday.
  ui::Cell AddWeekday(int weekday);
  void OnSelectDay(int list);
};

// A calendar: a day table for each date that the user paints.
class QDDlgTimeTableYearly : public QDDlgTimeTable {
 public:
  QDDlgTimeTableYearly(CWnd* parent, XmlNode* calendar, const XmlNode* calendars,
                       const XmlNode* days, const XmlNode* weeks);
  bool OnInitDialog() override;
  void OnOK() override;

 private:
  bool HasChanges() const override { return year_.IsModified() || QDDlgTimeTable::HasChanges(); }
  void LoadCalendar();
  void ShowSelectedDayType();
  void OnQuickSelection() { year_.FastSelection(); }

  QDDayTypeCalendar year_;
  SIZE least_size_;
};
