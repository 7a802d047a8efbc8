#include "platform/ui/year_calendar.h"

#include <algorithm>

#include "tools/texts/locale_information.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"

using namespace std::chrono;
using ui::Colour;
using ui::SystemColour;

namespace {

constexpr int kBand = 26;  // the height of the year's title
constexpr int kMonthColumns = 4;
constexpr int kMonthRows = 3;
constexpr int kMonthMargin = 4;
constexpr int kLines = 8;  // of a month: its name, the weekdays, six weeks
constexpr int kJanuary = 436_text;
constexpr int kSunday = 448_text;
constexpr UINT kCentred = DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX;
constexpr COLORREF kBandColour = RGB(0xD3, 0xE2, 0xF1);

// One of `columns` times `rows` equal parts.
RECT PartOf(const RECT& whole, int column, int columns, int row, int rows) {
  const auto x = [&](int i) { return whole.left + whole.Width() * i / columns; };
  const auto y = [&](int i) { return whole.top + whole.Height() * i / rows; };
  return {x(column), y(row), x(column + 1), y(row + 1)};
}

bool IsDark(COLORREF colour) {
  return GetRValue(colour) * 30 + GetGValue(colour) * 59 + GetBValue(colour) * 11 < 12800;
}

void Write(CDC& dc, const wchar_t* text, RECT place, COLORREF colour) {
  dc.SetTextColor(colour);
  dc.DrawText(text, place, kCentred);
}

}  // namespace

CYear::CYear()
    : week_start_(LocaleInformationWide().firstDayOfWeek - 1),
      first_(2001y / 1 / 1),
      last_(2133y / 12 / 31),
      current_(std::clamp(ToDay(QDDateTime::LTC()), first_, last_)) {}

CYear::Day CYear::ToDay(const QDDateTime& date) {
  return year(date.Year()) / date.Month() / date.Day();
}

QDDateTime CYear::ToDate(Day day) {
  const year_month_day date(day);
  QDDateTime out;
  out.SetDate(int{date.year()}, static_cast<int>(unsigned{date.month()}),
              static_cast<int>(unsigned{date.day()}));
  return out;
}

QDDateTime CYear::NextDay(const QDDateTime& date) { return ToDate(ToDay(date) + days(1)); }

int CYear::Weekday(const QDDateTime& date) {
  return static_cast<int>(weekday(ToDay(date)).iso_encoding()) - 1;
}

void CYear::SetStartOfWeek(int day) {
  week_start_ = weekday(std::clamp(day, 1, 7) - 1);
  Invalidate();
}

void CYear::SetMinDate(const QDDateTime& date) {
  if (!date.Valid()) return;
  first_ = ToDay(date);
  last_ = std::max(first_, last_);
  SetDateValue(GetDateValue());
}

void CYear::SetMaxDate(const QDDateTime& date) {
  if (!date.Valid()) return;
  last_ = ToDay(date);
  first_ = std::min(first_, last_);
  SetDateValue(GetDateValue());
}

void CYear::SetDateValue(const QDDateTime& date) {
  if (date.Valid()) current_ = std::clamp(ToDay(date), first_, last_);
  Invalidate();
}

void CYear::SetStyleColor(const wchar_t* style, COLORREF colour) {
  colours_[style] = colour;
  Invalidate();
}

void CYear::SetDayStyle(const QDDateTime& date, const wchar_t* style) {
  if (!date.Valid()) return;
  const Day day = ToDay(date);
  if (!*style) {
    styles_.erase(day);
  } else if (day >= first_ && day <= last_) {
    styles_[day] = style;
  }
  Invalidate();
}

QDWString CYear::GetDayStyle(const QDDateTime& date) const {
  const auto found = date.Valid() ? styles_.find(ToDay(date)) : styles_.end();
  return found == styles_.end() ? L"" : found->second.c_str();
}

std::vector<QDDateTime> CYear::StyledDays() const {
  std::vector<QDDateTime> dates;
  for (const auto& [day, style] : styles_) dates.push_back(ToDate(day));
  return dates;
}

void CYear::EnableDay(const QDDateTime& date, bool enable) {
  if (!date.Valid()) return;
  if (enable) {
    disabled_.erase(ToDay(date));
  } else {
    disabled_.insert(ToDay(date));
  }
  Invalidate();
}

bool CYear::IsEnabled(Day day) const {
  return day >= first_ && day <= last_ && !disabled_.contains(day);
}

void CYear::SetBackColorSelected(COLORREF colour) {
  selected_colour_ = colour;
  Invalidate();
}

RECT CYear::MonthRect(unsigned month) const {
  RECT months = GetClientRect();
  months.top = kBand;
  months.Inflate(-kMonthMargin, -kMonthMargin / 2);
  const int index = static_cast<int>(month) - 1;
  RECT place =
      PartOf(months, index % kMonthColumns, kMonthColumns, index / kMonthColumns, kMonthRows);
  place.Inflate(-kMonthMargin, -kMonthMargin / 2);
  return place;
}

RECT CYear::Place(Day day) const {
  const year_month_day date(day);
  if (date.year() != Year()) return {};
  const Day first = date.year() / date.month() / 1;
  const int cell = static_cast<int>((weekday(first) - week_start_ + (day - first)).count());
  return PartOf(MonthRect(unsigned{date.month()}), cell % 7, 7, 2 + cell / 7, kLines);
}

RECT CYear::DayRect(const QDDateTime& date) const {
  return date.Valid() ? Place(ToDay(date)) : RECT{};
}

RECT CYear::ArrowRect(bool forward) const {
  const int left = forward ? GetClientRect().right - 2 * kBand : 0;
  return {left, 0, left + 2 * kBand, kBand};
}

std::optional<CYear::Day> CYear::DayAt(POINT point) const {
  for (Day day = Year() / 1 / 1; day <= Day(Year() / 12 / 31); ++day) {
    if (Place(day).Contains(point)) return day;
  }
  return {};
}

QDDateTime CYear::DayFromPos(POINT point) const {
  const std::optional<Day> day = DayAt(point);
  return day ? ToDate(*day) : QDDateTime();
}

void CYear::OnPaint(CDC& dc) {
  dc.FillRect(GetClientRect(), SystemColour(Colour::kWindow));
  PaintBand(dc);
  for (unsigned month = 1; month <= 12; ++month) PaintMonth(dc, month);
  dc.FrameRect(GetClientRect(), SystemColour(HasFocus() ? Colour::kSelection : Colour::kShadow));
}

void CYear::PaintBand(CDC& dc) const {
  const RECT band{0, 0, GetClientRect().right, kBand};
  dc.FillRect(band, kBandColour);
  std::wstring title = GetWindowText().Text();
  title += (title.empty() ? L"" : L" ") + std::to_wstring(int{Year()});
  dc.SetFont(CFont(L"", -13, CFont::kBold));
  Write(dc, title.c_str(), band, SystemColour(Colour::kText));
  for (const bool forward : {false, true}) {
    const bool more = Year() != year_month_day(forward ? last_ : first_).year();
    Write(dc, forward ? L"\u25BA" : L"\u25C4", ArrowRect(forward),
          SystemColour(more ? Colour::kText : Colour::kShadow));
  }
}

void CYear::PaintMonth(CDC& dc, unsigned month) const {
  const RECT place = MonthRect(month);
  const int size = std::clamp(std::min(place.Height() / kLines - 3, place.Width() / 10), 7, 14);
  const RECT title = PartOf(place, 0, 1, 0, kLines);
  dc.FillRect(title, SystemColour(Colour::kFace));
  dc.SetFont(CFont(L"", -size, CFont::kBold));
  Write(dc, QDLoadString(kJanuary + month - 1), title, SystemColour(Colour::kText));
  dc.SetFont(CFont(L"", -size));
  for (int column = 0; column < 7; ++column) {
    const QDWString name = QDLoadString(kSunday + (week_start_ + days(column)).c_encoding());
    Write(dc, std::wstring(name.Text()).substr(0, 2).c_str(), PartOf(place, column, 7, 1, kLines),
          SystemColour(Colour::kGreyText));
  }
  const year_month shown = Year() / static_cast<int>(month);
  for (Day day = shown / 1; day <= Day(shown / last); ++day) {
    // A style may be as white as the window.
    dc.SetFont(CFont(L"", -size, IsStyled(day) ? CFont::kBold : CFont::kPlain));
    PaintDay(dc, day);
  }
}

bool CYear::IsStyled(Day day) const {
  const auto style = styles_.find(day);
  return style != styles_.end() && colours_.contains(style->second);
}

void CYear::PaintDay(CDC& dc, Day day) const {
  const RECT place = Place(day);
  COLORREF back = SystemColour(Colour::kWindow);
  const bool is_styled = IsStyled(day);
  if (is_styled) back = colours_.at(styles_.at(day));
  if (day == current_) back = selected_colour_.value_or(back);
  const RECT tile{place.left, place.top, place.right - 1, place.bottom - 1};
  dc.FillRect(tile, back);
  if (is_styled && back == SystemColour(Colour::kWindow)) {
    dc.FrameRect(tile, SystemColour(Colour::kShadow));
  }
  const Colour text = !IsEnabled(day) ? Colour::kShadow
                      : IsDark(back)  ? Colour::kSelectedText
                                      : Colour::kText;
  Write(dc, std::to_wstring(unsigned{year_month_day(day).day()}).c_str(), tile, SystemColour(text));
  if (day != current_) return;
  RECT frame = tile;
  dc.FrameRect(frame, SystemColour(Colour::kWindow));
  frame.Inflate(1, 1);
  dc.FrameRect(frame, SystemColour(Colour::kText));
}

void CYear::OnCreate() { SetTabStop(); }

void CYear::Tell(ui::Event event, bool shift) {
  TellParent({.event = event, .id = GetDlgCtrlID(), .key = shift ? VK_SHIFT : 0});
}

void CYear::MoveTo(Day day) {
  day = std::clamp(day, first_, last_);
  if (day == current_) return;
  current_ = day;
  Invalidate();
  Tell(ui::Event::kSelect, ui::IsKeyDown(VK_SHIFT));
}

void CYear::MoveByYears(int by) {
  const year_month_day date = year_month_day(current_) + years(by);
  if (date.year() < year_month_day(first_).year() || date.year() > year_month_day(last_).year()) {
    return;
  }
  MoveTo(date.ok() ? Day(date) : Day(date.year() / date.month() / last));
}

bool CYear::OnLButtonDown(POINT point, int keys) {
  SetFocus();
  for (const bool forward : {false, true}) {
    if (ArrowRect(forward).Contains(point)) return MoveByYears(forward ? 1 : -1), true;
  }
  const std::optional<Day> day = DayAt(point);
  if (!day || !IsEnabled(*day)) return true;
  MoveTo(*day);
  Tell(ui::Event::kItem, keys & MK_SHIFT);
  return true;
}

bool CYear::OnLButtonDblClk(POINT point) {
  if (DayAt(point) != current_) return OnLButtonDown(point, 0);  // two quick clicks on an arrow
  if (IsEnabled(current_)) Tell(ui::Event::kDoubleClick);
  return true;
}

bool CYear::OnMouseWheel(POINT, int steps) {
  MoveByYears(-steps);
  return true;
}

bool CYear::OnKeyDown(int key) {
  constexpr std::pair<int, int> kSteps[] = {
      {VK_LEFT, -1}, {VK_RIGHT, 1}, {VK_UP, -7}, {VK_DOWN, 7}};
  for (const auto& [arrow, step] : kSteps) {
    if (key == arrow) return MoveTo(current_ + days(step)), true;
  }
  if (key == VK_PRIOR || key == VK_NEXT) return MoveByYears(key == VK_NEXT ? 1 : -1), true;
  if (key == VK_HOME) return MoveTo(Year() / 1 / 1), true;
  if (key == VK_END) return MoveTo(Year() / 12 / 31), true;
  if (key != VK_SPACE) return false;
  if (!IsEnabled(current_)) return true;
  const bool shift = ui::IsKeyDown(VK_SHIFT);
  Tell(ui::Event::kItem, shift);
  if (!shift) Tell(ui::Event::kDoubleClick);
  return true;
}
