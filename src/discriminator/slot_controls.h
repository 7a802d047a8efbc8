#pragma once

#include "discriminator/tariff_elements.h"
#include "platform/ui/dialog.h"
#include "toolsmfc/arrange.h"

// The minutes of a day, a column for each hour, with one slot filled in. The user drags a new one
// in quarters of an hour, which is told as ui::Event::kScroll all the way.
class QDMinuteGrid : public CWnd {
 public:
  void SetColors(COLORREF day, COLORREF slot);
  // Minutes of the day; ignored while the user drags.
  void SetSlot(int from, int to);
  int From() const { return from_; }
  int To() const { return to_; }
  // Where the minutes from `first` up to `end`, which lie in one hour, are drawn.
  RECT MinutesRect(int first, int end) const;

  void OnPaint(CDC& dc) override;
  bool OnLButtonDown(POINT point, int keys) override;
  bool OnMouseMove(POINT point, int keys) override;
  bool OnLButtonUp(POINT point, int keys) override;

 private:
  RECT Grid() const;
  int QuarterAt(POINT point) const;  // its first minute
  void DragTo(POINT point);

  COLORREF day_colour_ = RGB(255, 255, 255);
  COLORREF slot_colour_ = RGB(255, 0, 0);
  int from_ = 0;
  int to_ = 0;
  int anchor_ = -1;  // while the user drags
};

// A time from 00:00 to 24:00 in a dialog: two edit fields, each with its spin buttons.
struct SlotTimeFields {
  int hours, hours_spin, minutes, minutes_spin;  // ids

  ui::Cell Cell() const;
  void Set(CDialog& dialog, SlotTime time) const;  // the first call also sets them up
  SlotTime Get(const CDialog& dialog) const;
  void Enable(CDialog& dialog, bool enable) const;
  // Keeps the fields within their ranges; for every notice of the dialog.
  void Follow(CDialog& dialog, const ui::Notice& notice) const;

 private:
  void LockMinutes(CDialog& dialog, bool lock) const;
};

namespace ui {
constexpr Kind kMinuteGrid{&Make<QDMinuteGrid>, 0};
}
