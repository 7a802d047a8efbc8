#pragma once

#include <map>
#include <set>

#include "platform/ui/value_controls.h"

// A year in which the user marks days: by a click, by dragging over them, or by a click on a
// weekday, a month or the year. A mark has the colour and the id that were current; marking a day
// again in the same colour unmarks it. A scroll bar leads to the other years. It tells nobody.
// Nothing in the program uses it.
//
// What takes a date answers false, and changes nothing, for one that is invalid or outside the
// years. A disabled day keeps its mark or its lack of one.
class QDCalendar : public CWnd {
 public:
  QDCalendar();

  void SetSelType(COLORREF colour, const wchar_t* id) { current_ = {colour, id}; }
  COLORREF GetColorSelType() const { return current_.colour; }
  const wchar_t* GetIdSelType() const { return current_.id; }

  bool Select(const QDDateTime& day);
  bool UnSelect(const QDDateTime& day);
  bool Disable(const QDDateTime& day);
  bool Enable(const QDDateTime& day);
  bool Select(const QDDateTime& from, const QDDateTime& to);
  bool UnSelect(const QDDateTime& from, const QDDateTime& to);
  bool Disable(const QDDateTime& from, const QDDateTime& to);
  bool Enable(const QDDateTime& from, const QDDateTime& to);

  bool GetColorDay(const QDDateTime& day, COLORREF& colour) const;  // false: not marked
  const wchar_t* GetIdDay(const QDDateTime& day) const;             // until its mark changes
  // Invalid when no day of the years is marked.
  void GetFirstSelectedDay(QDDateTime& day) const;
  void GetLastSelectedDay(QDDateTime& day) const;

  // From 2001 to 2029; any other year means that end.
  void SetMinYear(int year);
  void SetMaxYear(int year);
  int GetYear() const { return year_; }
  void SetDisableUnselect(bool keep_marks) { keep_marks_ = keep_marks; }

  void SetMonthName(int index, const QDWString& name);    // 0 is January
  void SetWeekdayName(int index, const QDWString& name);  // 0 is Monday
  void SetFontYear(const CFont& font) { year_font_ = font; }
  void SetFontMonth(const CFont& font) { month_font_ = font; }
  void SetFontWeekDays(const CFont& font) { weekday_font_ = font; }
  void SetFontDays(const CFont& font) { day_font_ = font; }

  // In client pixels; months count from 1, the columns of a week from 0.
  RECT YearRect() const;
  RECT MonthNameRect(int month) const;
  RECT WeekdayRect(int month, int column) const { return CellRect(month, column, 0); }
  RECT DayRect(const QDDateTime& day) const;

  void OnCreate() override;
  void OnSize(int width, int height) override;
  void OnPaint(CDC& dc) override;
  bool OnLButtonDown(POINT point, int keys) override;
  bool OnLButtonDblClk(POINT point) override { return OnLButtonDown(point, 0); }
  bool OnMouseMove(POINT point, int keys) override;
  bool OnLButtonUp(POINT point, int keys) override;

 private:
  struct QDDay {
    COLORREF colour;
    QDWString id;
  };
  using Marks = std::map<QDDateTime, QDDay>;  // by midnight
  // What lies under the mouse: the days that a click there means.
  struct Hit {
    std::vector<QDDateTime> days;
    bool is_day = false;
  };

  bool IsInYears(const QDDateTime& day) const;
  bool IsKept(const QDDateTime& day) const;
  bool ForDays(const QDDateTime& from, const QDDateTime& to,
               bool (QDCalendar::*deed)(const QDDateTime&));
  bool Toggle(const QDDateTime& day);
  void ShowYears();
  int ColumnOf(const QDDateTime& day) const;
  std::vector<QDDateTime> DaysOf(int month) const;
  RECT MonthRect(int month) const;
  RECT CellRect(int month, int column, int line) const;
  Hit HitTest(POINT point) const;
  void DrawMonth(CDC& dc, int month) const;

  QDDay current_{RGB(255, 255, 255), {}};
  int min_year_, max_year_, year_;
  bool keep_marks_ = false;
  CFont year_font_{L"Arial", 16}, month_font_{L"Arial", 16};
  CFont day_font_{L"Arial", 12}, weekday_font_{L"Arial", 12};
  Marks marks_;
  std::set<QDDateTime> disabled_;
  CSliderCtrl years_;
  std::vector<QDWString> month_names_, weekday_names_;
  const int week_start_;  // 0 is Monday
  Hit pressed_;           // while the button is down
  Marks before_drag_;
};

namespace ui {
constexpr Kind kMarkingCalendar{&Make<QDCalendar>, 0};
}
