#include "toolsmfc/marking_calendar.h"

#include <algorithm>
#include <ranges>

#include "tools/texts/locale_information.h"

namespace {

constexpr int kFirstYear = 2001;
constexpr int kLastYear = 2029;
constexpr int kBarId = 100;
constexpr int kBarHeight = 20;
constexpr int kBandHeight = 30;
constexpr int kTitleHeight = 25;
constexpr COLORREF kBlack = RGB(0, 0, 0);
constexpr COLORREF kDisabledText = 0x92A1A1;
constexpr COLORREF kBandColour = 0xCADBFF;

QDDateTime Date(int year, int month, int day) { return {year, month, day, 0, 0, 0, 0, 0}; }
QDDateTime Midnight(const QDDateTime& time) { return Date(time.Year(), time.Month(), time.Day()); }
bool IsYear(int year) { return year >= kFirstYear && year <= kLastYear; }

void Write(CDC& dc, const wchar_t* text, RECT place, const CFont& font, COLORREF colour = kBlack) {
  dc.SetFont(font);
  dc.SetTextColor(colour);
  dc.DrawText(text, place, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
}

}  // namespace

QDCalendar::QDCalendar()
    : min_year_(kFirstYear),
      max_year_(kLastYear),
      year_(std::clamp(QDDateTime::LTC().Year(), kFirstYear, kLastYear)),
      month_names_{L"January", L"February", L"March",     L"April",   L"May",      L"June",
                   L"July",    L"August",   L"September", L"October", L"November", L"December"},
      weekday_names_{L"Mon", L"Tue", L"Wed", L"Thu", L"Fri", L"Sat", L"Sun"},
      week_start_((LocaleInformationWide().firstDayOfWeek + 5) % 7) {
  On(ui::Event::kScroll, kBarId, [this](const ui::Notice& notice) -> LRESULT {
    year_ = notice.item;
    return Invalidate(), 0;
  });
}

bool QDCalendar::IsInYears(const QDDateTime& day) const {
  return day.Valid() && day.Year() >= min_year_ && day.Year() <= max_year_;
}

// Single days are asked for, and disabled, in as many years as there can be.
bool QDCalendar::IsKept(const QDDateTime& day) const {
  return day.Valid() && IsYear(day.Year() - min_year_ + kFirstYear);
}

bool QDCalendar::Select(const QDDateTime& day) {
  if (!IsInYears(day)) return false;
  if (!disabled_.contains(Midnight(day))) marks_.insert_or_assign(Midnight(day), current_);
  Invalidate();
  return true;
}

bool QDCalendar::UnSelect(const QDDateTime& day) {
  if (keep_marks_) return true;
  if (!IsInYears(day)) return false;
  if (!disabled_.contains(Midnight(day))) marks_.erase(Midnight(day));
  Invalidate();
  return true;
}

bool QDCalendar::Disable(const QDDateTime& day) {
  if (!IsKept(day)) return false;
  disabled_.insert(Midnight(day));
  Invalidate();
  return true;
}

bool QDCalendar::Enable(const QDDateTime& day) {
  if (!IsKept(day)) return false;
  disabled_.erase(Midnight(day));
  Invalidate();
  return true;
}

bool QDCalendar::Toggle(const QDDateTime& day) {
  COLORREF colour = 0;
  return GetColorDay(day, colour) && colour == current_.colour ? UnSelect(day) : Select(day);
}

bool QDCalendar::ForDays(const QDDateTime& from, const QDDateTime& to,
                         bool (QDCalendar::*deed)(const QDDateTime&)) {
  if (!IsInYears(from) || !IsInYears(to) || from > to) return false;
  for (QDDateTime day = Midnight(from); day <= to; day += {1, 0, 0, 0, 0, 0}) (this->*deed)(day);
  return true;
}

bool QDCalendar::Select(const QDDateTime& from, const QDDateTime& to) {
  return ForDays(from, to, &QDCalendar::Select);
}
bool QDCalendar::UnSelect(const QDDateTime& from, const QDDateTime& to) {
  return ForDays(from, to, &QDCalendar::UnSelect);
}
bool QDCalendar::Disable(const QDDateTime& from, const QDDateTime& to) {
  return ForDays(from, to, &QDCalendar::Disable);
}
bool QDCalendar::Enable(const QDDateTime& from, const QDDateTime& to) {
  return ForDays(from, to, &QDCalendar::Enable);
}

bool QDCalendar::GetColorDay(const QDDateTime& day, COLORREF& colour) const {
  if (!IsKept(day) || !marks_.contains(Midnight(day))) return false;
  colour = marks_.at(Midnight(day)).colour;
  return true;
}

const wchar_t* QDCalendar::GetIdDay(const QDDateTime& day) const {
  return IsKept(day) && marks_.contains(Midnight(day)) ? marks_.at(Midnight(day)).id.Text() : L"";
}

void QDCalendar::GetFirstSelectedDay(QDDateTime& day) const {
  const auto first = marks_.lower_bound(Date(min_year_, 1, 1));
  day = first != marks_.end() && IsInYears(first->first) ? first->first : QDDateTime();
}

void QDCalendar::GetLastSelectedDay(QDDateTime& day) const {
  const auto last = std::make_reverse_iterator(marks_.upper_bound(Date(max_year_, 12, 31)));
  day = last != marks_.rend() && IsInYears(last->first) ? last->first : QDDateTime();
}

void QDCalendar::SetMinYear(int year) {
  min_year_ = IsYear(year) ? year : kFirstYear;
  year_ = std::max(year_, min_year_);
  ShowYears();
}

void QDCalendar::SetMaxYear(int year) {
  max_year_ = IsYear(year) ? year : kLastYear;
  year_ = std::min(year_, max_year_);
  ShowYears();
}

void QDCalendar::ShowYears() {
  years_.EnableWindow(min_year_ != max_year_);
  years_.SetRange(min_year_, max_year_);
  years_.SetPos(year_);
  Invalidate();
}

void QDCalendar::SetMonthName(int index, const QDWString& name) {
  if (index >= 0 && index < 12) month_names_[index] = name;
}

void QDCalendar::SetWeekdayName(int index, const QDWString& name) {
  if (index >= 0 && index < 7) weekday_names_[index] = name;
}

void QDCalendar::OnCreate() {
  years_.CreateChild(this, {kBarId, ui::kScrollBarAcross}, {});
  ShowYears();
}

void QDCalendar::OnSize(int width, int height) {
  years_.MoveWindow({0, height - kBarHeight, width, height});
}

int QDCalendar::ColumnOf(const QDDateTime& day) const {
  return (day.DayOfWeekISO8601() + 6 - week_start_) % 7;
}

std::vector<QDDateTime> QDCalendar::DaysOf(int month) const {
  std::vector<QDDateTime> days;
  for (int day = 1; day <= QDDateTime::DaysInMonth(month, year_); ++day) {
    days.push_back(Date(year_, month, day));
  }
  return days;
}

RECT QDCalendar::YearRect() const { return {0, 0, GetClientRect().right, kBandHeight + 1}; }

RECT QDCalendar::MonthRect(int month) const {
  const RECT client = GetClientRect();
  const int height = client.bottom - kBarHeight - kBandHeight;
  const int column = (month - 1) % 4;
  const int row = (month - 1) / 4;
  return {1 + client.right * column / 4, kBandHeight + height * row / 3,
          client.right * (column + 1) / 4 - (column == 3),
          kBandHeight + height * (row + 1) / 3 - (row == 2)};
}

RECT QDCalendar::MonthNameRect(int month) const {
  RECT title = MonthRect(month);
  title.bottom = title.top + kTitleHeight;
  return title;
}

RECT QDCalendar::CellRect(int month, int column, int line) const {
  RECT table = MonthRect(month);
  table.top += kTitleHeight;
  const auto x = [&table](int i) { return table.left + table.Width() * i / 7; };
  const auto y = [&table](int i) { return table.top + table.Height() * i / 7; };
  return {x(column), y(line), x(column + 1), y(line + 1)};
}

RECT QDCalendar::DayRect(const QDDateTime& day) const {
  const int cell = ColumnOf(Date(day.Year(), day.Month(), 1)) + day.Day() - 1;
  return CellRect(day.Month(), cell % 7, 1 + cell / 7);
}

QDCalendar::Hit QDCalendar::HitTest(POINT point) const {
  Hit hit;
  const bool whole_year = YearRect().Contains(point);
  for (int month = 1; month <= 12; ++month) {
    const bool whole_month = whole_year || MonthNameRect(month).Contains(point);
    if (!whole_month && !MonthRect(month).Contains(point)) continue;
    for (const QDDateTime& day : DaysOf(month)) {
      if (DayRect(day).Contains(point)) return {{day}, true};
      if (whole_month || WeekdayRect(month, ColumnOf(day)).Contains(point)) hit.days.push_back(day);
    }
  }
  return hit;
}

void QDCalendar::OnPaint(CDC& dc) {
  RECT sheet = GetClientRect();
  sheet.bottom -= kBarHeight;
  dc.FillRect(sheet, RGB(255, 255, 255));
  dc.FillRect(YearRect(), kBandColour);
  dc.FrameRect(YearRect(), kBlack);
  Write(dc, std::to_wstring(year_).c_str(), YearRect(), year_font_);
  for (int month = 1; month <= 12; ++month) DrawMonth(dc, month);
}

void QDCalendar::DrawMonth(CDC& dc, int month) const {
  Write(dc, month_names_[month - 1], MonthNameRect(month), month_font_);
  for (int column = 0; column < 7; ++column) {
    Write(dc, weekday_names_[(column + week_start_) % 7], WeekdayRect(month, column),
          weekday_font_);
  }
  for (const QDDateTime& day : DaysOf(month)) {
    if (COLORREF colour = 0; GetColorDay(day, colour)) dc.FillRect(DayRect(day), colour);
    Write(dc, std::to_wstring(day.Day()).c_str(), DayRect(day), day_font_,
          disabled_.contains(day) ? kDisabledText : kBlack);
  }
  const RECT cell = MonthRect(month);
  dc.FrameRect({cell.left - 1, cell.top, cell.right + 1, cell.bottom + 1}, kBlack);
}

bool QDCalendar::OnLButtonDown(POINT point, int) {
  pressed_ = HitTest(point);
  if (!pressed_.is_day) return true;
  if (disabled_.contains(pressed_.days[0])) return pressed_ = {}, true;
  before_drag_ = marks_;
  Toggle(pressed_.days[0]);
  return true;
}

bool QDCalendar::OnMouseMove(POINT point, int) {
  const Hit hit = HitTest(point);
  const bool usable = hit.is_day ? !disabled_.contains(hit.days[0]) : !hit.days.empty();
  SetCursor(usable || !pressed_.days.empty() ? ui::Cursor::kHand : ui::Cursor::kArrow);
  if (!pressed_.is_day || !hit.is_day) return true;
  if (!keep_marks_) marks_ = before_drag_;  // days that the drag has left get back what they had
  const auto [from, to] = std::minmax(pressed_.days[0], hit.days[0]);
  ForDays(from, to, &QDCalendar::Toggle);
  return true;
}

bool QDCalendar::OnLButtonUp(POINT, int) {
  const Hit pressed = std::exchange(pressed_, {});
  if (pressed.is_day) return true;
  for (const QDDateTime& day : pressed.days) Toggle(day);
  return true;
}
