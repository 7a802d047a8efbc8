#pragma once

#include "platform/ui/wnd.h"

// A bar with which the user moves something large behind its window. It is ui::kScrollBar thick.
// What the user does is told as ui::Event::kScroll, afterwards; what the program sets is not.
class CScrollBar : public CWnd {
 public:
  enum Look { kAcross, kDown };

  // Pixels of the whole, and of what is in view; the position is brought into that.
  void SetRange(int whole, int in_view);
  void SetPos(int position);
  int GetPos() const;  // where the view begins

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;
};

namespace ui {

constexpr Kind kViewBarAcross{&Make<CScrollBar>, CScrollBar::kAcross};
constexpr Kind kViewBarDown{&Make<CScrollBar>, CScrollBar::kDown};

// The cursor for dragging a side or a corner of something: -1 is the left or top one, 1 the other,
// 0 neither.
void SetSizingCursor(CWnd& window, int across, int down);

}  // namespace ui
