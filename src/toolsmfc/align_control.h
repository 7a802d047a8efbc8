#pragma once

#include <vector>

#include "platform/ui/wnd.h"

// Posted to the parent when the user has chosen another cell: wParam is the horizontal alignment,
// lParam the vertical one.
constexpr UINT WM_ALIGN_CHANGED = WM_USER + 400;

// Three by three cells, or a row or a column of them, of which the user picks one by mouse or arrow
// keys: where a text or a picture lies in its box.
class QDAlignCtrl : public CWnd {
 public:
  enum Align { kLeft = 1, kRight = 2, kTop = 4, kBottom = 8, kCentre = 16 };
  enum Mode { kHorizontal = 1, kVertical = 16 };  // what can be chosen; both at first
  enum Type { kText = 1, kPicture = 16 };         // what the chosen cell shows

  // Each is ignored when the mode does not offer it.
  void SetHoritzontalAlign(int align, bool redraw = true);
  void SetVerticalAlign(int align, bool redraw = true);
  int HoritzontalAlign() const { return across_.align; }
  int VerticalAlign() const { return down_.align; }

  void SetType(int type, bool redraw = true);
  void SetBackgroundColor(COLORREF colour);
  // Where the grid lies in the window: top left at first.
  void SetHoritzontalControlAlign(int placement, bool redraw = true);
  void SetVerticalControlAlign(int placement, bool redraw = true);
  void SetMode(int mode, bool redraw = true);
  void Layout();

  void OnCreate() override { SetTabStop(); }
  void OnSize(int, int) override { Layout(); }
  void OnPaint(CDC& dc) override;
  bool OnMouseMove(POINT point, int keys) override;
  bool OnLButtonDown(POINT, int) override { return true; }
  bool OnLButtonUp(POINT point, int keys) override;
  bool OnKeyDown(int key) override;
  void OnSetFocus() override { Invalidate(); }
  void OnKillFocus() override { Invalidate(); }

 private:
  struct Axis {
    int cells[3];  // the alignments, in their order
    int placement;
    int align = kCentre;
    bool free = true;
    std::vector<int> lines = {0, 1};  // four around three cells, two around one

    void Place(int room, int side);
    int Cell() const;  // the chosen one
    int AlignAt(int position) const;
    int Stepped(int by) const;
  };

  RECT Grid() const;
  void Choose(int horizontal, int vertical);
  void Changed(bool redraw);

  Axis across_{{kLeft, kCentre, kRight}, kLeft};
  Axis down_{{kTop, kCentre, kBottom}, kTop};
  int type_ = kText;
  COLORREF background_ = RGB(255, 255, 255);
};

namespace ui {
constexpr Kind kAlignPicker{&Make<QDAlignCtrl>, 0};
}
