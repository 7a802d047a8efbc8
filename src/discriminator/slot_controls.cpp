#include "discriminator/slot_controls.h"

#include "platform/ui/value_controls.h"

namespace {

constexpr int kHours = 24;
constexpr int kQuarter = 15;
constexpr int kLabelHeight = 12;
constexpr int kInset = 6;

CSpinButtonCtrl& Spin(const CDialog& dialog, int id) { return dialog.Item<CSpinButtonCtrl>(id); }

}  // namespace

void QDMinuteGrid::SetColors(COLORREF day, COLORREF slot) {
  day_colour_ = day;
  slot_colour_ = slot;
  Invalidate();
}

void QDMinuteGrid::SetSlot(int from, int to) {
  if (anchor_ >= 0) return;
  from_ = from;
  to_ = to;
  Invalidate();
}

RECT QDMinuteGrid::Grid() const {
  const RECT client = GetClientRect();
  return {kInset, kLabelHeight + 2, client.right - kInset, client.bottom - kInset};
}

RECT QDMinuteGrid::MinutesRect(int first, int end) const {
  const RECT grid = Grid();
  const int hour = first / 60;
  const auto x = [&grid](int column) { return grid.left + grid.Width() * column / kHours; };
  const auto y = [&](int minute) { return grid.top + grid.Height() * (minute - hour * 60) / 60; };
  return {x(hour), y(first), x(hour + 1), y(end)};
}

void QDMinuteGrid::OnPaint(CDC& dc) {
  constexpr COLORREF kBlack = RGB(0, 0, 0);
  constexpr COLORREF kShadow = RGB(128, 128, 128);
  const RECT grid = Grid();
  dc.SetFont(CFont(L"Arial", kLabelHeight));
  for (const int hour : {0, 6, 12, 18, 23}) {
    const RECT column = MinutesRect(hour * 60, hour * 60);
    RECT place{column.left - kInset, 0, column.right + kInset, kLabelHeight};
    dc.DrawText(std::to_wstring(hour).c_str(), place, DT_CENTER | DT_SINGLELINE);
  }
  dc.FillRect({grid.left + 1, grid.top + 1, grid.right + 2, grid.bottom + 2}, kShadow);
  dc.FillRect(grid, day_colour_);
  const int end = to_ % 60 == 59 ? to_ + 1 : to_;  // only the drawing is longer
  for (int minute = from_; from_ >= 0 && end <= kMinutesOfDay && minute < end;) {
    const int next = std::min(minute / 60 * 60 + 60, end);
    dc.FillRect(MinutesRect(minute, next), slot_colour_);
    minute = next;
  }
  for (int hour = 0; hour <= kHours; ++hour) {
    const int x = MinutesRect(hour * 60, hour * 60).left;
    dc.FillRect({x, grid.top, x + 1, grid.bottom + 1}, kBlack);
  }
  for (int minute = 0; minute <= 60; minute += kQuarter) {
    const int y = MinutesRect(0, minute).bottom;
    dc.FillRect({grid.left, y, grid.right, y + 1}, kBlack);
  }
}

int QDMinuteGrid::QuarterAt(POINT point) const {
  const RECT grid = Grid();
  return (point.x - grid.left) * kHours / grid.Width() * 60 +
         (point.y - grid.top) * 4 / grid.Height() * kQuarter;
}

void QDMinuteGrid::DragTo(POINT point) {
  from_ = std::min(anchor_, QuarterAt(point));
  to_ = std::max(anchor_, QuarterAt(point)) + kQuarter;
  Invalidate();
  TellParent({.event = ui::Event::kScroll, .id = GetDlgCtrlID()});
}

bool QDMinuteGrid::OnLButtonDown(POINT point, int) {
  anchor_ = anchor_ < 0 && Grid().Contains(point) ? QuarterAt(point) : -1;
  if (anchor_ >= 0) DragTo(point);
  return true;
}

bool QDMinuteGrid::OnMouseMove(POINT point, int) {
  if (anchor_ >= 0 && Grid().Contains(point)) DragTo(point);
  return true;
}

bool QDMinuteGrid::OnLButtonUp(POINT, int) {
  anchor_ = -1;
  return true;
}

ui::Cell SlotTimeFields::Cell() const {
  return ui::Row{ui::WithSpin(hours, hours_spin), ui::WithSpin(minutes, minutes_spin)};
}

void SlotTimeFields::Set(CDialog& dialog, SlotTime time) const {
  Spin(dialog, hours_spin).SetBuddy(dialog.GetDlgItem(hours));
  Spin(dialog, minutes_spin).SetBuddy(dialog.GetDlgItem(minutes));
  Spin(dialog, hours_spin).SetRange(0, kHours);
  Spin(dialog, hours_spin).SetPos(time.hours);
  LockMinutes(dialog, time.hours >= kHours);
  Spin(dialog, minutes_spin).SetPos(time.minutes);
}

SlotTime SlotTimeFields::Get(const CDialog& dialog) const {
  return {Spin(dialog, hours_spin).GetPos(), Spin(dialog, minutes_spin).GetPos()};
}

void SlotTimeFields::Enable(CDialog& dialog, bool enable) const {
  for (const int id : {hours, hours_spin, minutes}) dialog.EnableDlgItem(id, enable);
  LockMinutes(dialog, Get(dialog).MinuteOfDay() == kMinutesOfDay);
}

void SlotTimeFields::LockMinutes(CDialog& dialog, bool lock) const {
  CSpinButtonCtrl& spin = Spin(dialog, minutes_spin);
  spin.SetRange(0, lock ? 0 : 59);
  if (lock) spin.SetPos(0);
  spin.EnableWindow(!lock && dialog.GetDlgItem(minutes)->IsWindowEnabled());
}

void SlotTimeFields::Follow(CDialog& dialog, const ui::Notice& notice) const {
  if (notice.event == ui::Event::kScroll && notice.id == hours_spin) {
    LockMinutes(dialog, notice.item == kHours);
  }
  if (notice.event != ui::Event::kBlur) return;
  if (notice.id == hours) {
    const bool beyond = ReadInt(dialog.GetDlgItemText(hours)) > kHours;
    if (beyond) Spin(dialog, hours_spin).SetPos(kHours);
    LockMinutes(dialog, beyond);
  } else if (notice.id == minutes) {
    CSpinButtonCtrl& spin = Spin(dialog, minutes_spin);
    if (ReadInt(dialog.GetDlgItemText(minutes)) != spin.GetPos()) spin.SetPos(spin.GetPos());
  }
}
