#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <set>

#include "platform/ui/wnd.h"
#include "tools/dates/date_time.h"

// The twelve months of a year, with arrows to the other years. Every day may have a style, by name,
// whose colour it shows, with bold digits. One day is the current one, and its year is the one
// shown. The window's text stands before the year. Of a QDDateTime only the date counts.
//
// The control changes no style itself. It tells, with the new current date in place:
//   ui::Event::kSelect       the user made another day the current one
//   ui::Event::kItem         a click on an enabled day; `key` is VK_SHIFT while that is held
//   ui::Event::kDoubleClick  after the kItem of its first click
// The arrow keys, Home and End move the current day, Page Up and Page Down by a year. The space bar
// is a double click, and with Shift a Shift-click.
class CYear : public CWnd {
 public:
  CYear();

  // 1 is Sunday, 7 Saturday; the user's own at first.
  void SetStartOfWeek(int day);
  // 2001 to 2133 at first. The current date moves into the range.
  void SetMinDate(const QDDateTime& date);
  void SetMaxDate(const QDDateTime& date);

  QDDateTime GetDateValue() const { return ToDate(current_); }  // today at first
  void SetDateValue(const QDDateTime& date);

  void SetStyleColor(const wchar_t* style, COLORREF colour);
  // An empty name is no style. Days outside the range take none.
  void SetDayStyle(const QDDateTime& date, const wchar_t* style);
  QDWString GetDayStyle(const QDDateTime& date) const;
  // The days that have one, the earliest first.
  std::vector<QDDateTime> StyledDays() const;

  // A disabled day is grey and takes no click.
  void EnableDay(const QDDateTime& date, bool enable);

  // Behind the current day; without one it shows its style inside its frame.
  void SetBackColorSelected(COLORREF colour);

  // In client pixels. The date is invalid, the rectangle empty, when there is no such day in sight.
  QDDateTime DayFromPos(POINT point) const;
  RECT DayRect(const QDDateTime& date) const;
  RECT ArrowRect(bool forward) const;

  // Steps through the true calendar, as the control shows it. Weekdays count from 0, Monday.
  static QDDateTime NextDay(const QDDateTime& date);
  static int Weekday(const QDDateTime& date);

  void OnCreate() override;
  void OnPaint(CDC& dc) override;
  bool OnLButtonDown(POINT point, int keys) override;
  bool OnLButtonDblClk(POINT point) override;
  bool OnMouseWheel(POINT point, int steps) override;
  bool OnKeyDown(int key) override;
  void OnSetFocus() override { Invalidate(); }
  void OnKillFocus() override { Invalidate(); }

 private:
  using Day = std::chrono::sys_days;
  static Day ToDay(const QDDateTime& date);
  static QDDateTime ToDate(Day day);

  std::chrono::year Year() const { return std::chrono::year_month_day(current_).year(); }
  RECT MonthRect(unsigned month) const;
  RECT Place(Day day) const;
  std::optional<Day> DayAt(POINT point) const;
  bool IsEnabled(Day day) const;
  bool IsStyled(Day day) const;
  void MoveTo(Day day);
  void MoveByYears(int years);
  void Tell(ui::Event event, bool shift = false);
  void PaintBand(CDC& dc) const;
  void PaintMonth(CDC& dc, unsigned month) const;
  void PaintDay(CDC& dc, Day day) const;

  std::chrono::weekday week_start_;
  Day first_, last_, current_;
  std::map<std::wstring, COLORREF> colours_;
  std::map<Day, std::wstring> styles_;
  std::set<Day> disabled_;
  std::optional<COLORREF> selected_colour_;
};

namespace ui {
constexpr Kind kYearCalendar{&Make<CYear>, 0};
}
