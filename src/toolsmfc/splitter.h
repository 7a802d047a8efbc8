#pragma once

#include "platform/ui/wnd.h"

// The band between two windows side by side, which the user drags to share out the room.
class Splitter : public CWnd {
 public:
  static constexpr int kWidth = 3 * ui::kEdge;

  // Told where its middle is to be, in the client area of the window around.
  std::function<void(int x)> on_drag;

  void OnCreate() override { SetCursor(ui::Cursor::kSizeAcross); }
  bool OnMouseMove(POINT point, int keys) override {
    if (keys & MK_LBUTTON) on_drag(GetRectIn(*GetParent()).left + point.x);
    return true;
  }
  void OnPaint(CDC& dc) override {
    const RECT room = GetClientRect();
    dc.DrawEdge({0, 0, ui::kEdge, room.bottom}, CDC::kRaised, CDC::kRight);
  }
};
