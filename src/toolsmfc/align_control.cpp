#include "toolsmfc/align_control.h"

#include <algorithm>

namespace {

constexpr int kMargins = 4;
constexpr COLORREF kBlack = RGB(0, 0, 0);

void DrawSample(CDC& dc, RECT cell) {
  dc.SetFont(CFont(L"MS Sans Serif", cell.Height() / 2));
  cell.Inflate(-1, -1);
  dc.DrawText(L"Abc", cell, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
}

void DrawPictureSymbol(CDC& dc, RECT box) {
  constexpr COLORREF kRed = RGB(255, 0, 0);
  constexpr COLORREF kGreen = RGB(0, 255, 0);
  const auto shrink = [&box] {
    box.Inflate(-std::max(box.Width() / 10, 1), -std::max(box.Height() / 10, 1));
  };
  shrink();
  dc.FillRect(box, RGB(192, 192, 192));
  dc.FrameRect(box, kBlack);
  shrink();
  const int size = 2 * std::min(box.Width(), box.Height()) / 3;
  dc.Ellipse({box.left, box.top, box.left + size, box.top + size}, kRed, kRed);
  const POINT corner{box.right - 1, box.bottom - 1};
  dc.Polygon({corner, {corner.x - size, corner.y}, {corner.x - size / 2, corner.y - size}}, kGreen,
             kGreen);
}

}  // namespace

void QDAlignCtrl::Axis::Place(int room, int side) {
  const int cell = side / 3;
  const int start = placement == cells[2]  ? room - (free ? side : cell)
                    : placement == kCentre ? (room - side) / 2 + (free ? 0 : cell)
                                           : 0;
  lines = {start, start + cell};
  if (free) lines.insert(lines.end(), {start + side - cell, start + side - 1});
}

int QDAlignCtrl::Axis::Cell() const {
  if (lines.size() < 4) return 0;
  return align == cells[0] ? 0 : align == cells[2] ? 2 : 1;
}

int QDAlignCtrl::Axis::AlignAt(int position) const {
  if (lines.size() < 4) return align;
  return cells[position <= lines[1] ? 0 : position <= lines[2] ? 1 : 2];
}

int QDAlignCtrl::Axis::Stepped(int by) const {
  return lines.size() < 4 || by == 0 ? align : cells[std::clamp(Cell() + by, 0, 2)];
}

void QDAlignCtrl::Changed(bool redraw) {
  if (!redraw) return;
  Layout();
  Invalidate();
}

void QDAlignCtrl::SetHoritzontalAlign(int align, bool redraw) {
  if (across_.free) across_.align = align;
  Changed(redraw);
}

void QDAlignCtrl::SetVerticalAlign(int align, bool redraw) {
  if (down_.free) down_.align = align;
  Changed(redraw);
}

void QDAlignCtrl::SetType(int type, bool redraw) {
  type_ = type;
  Changed(redraw);
}

void QDAlignCtrl::SetBackgroundColor(COLORREF colour) {
  background_ = colour;
  Invalidate();
}

void QDAlignCtrl::SetHoritzontalControlAlign(int placement, bool redraw) {
  across_.placement = placement;
  Changed(redraw);
}

void QDAlignCtrl::SetVerticalControlAlign(int placement, bool redraw) {
  down_.placement = placement;
  Changed(redraw);
}

void QDAlignCtrl::SetMode(int mode, bool redraw) {
  across_.free = mode & kHorizontal;
  down_.free = mode & kVertical;
  Changed(redraw);
}

void QDAlignCtrl::Layout() {
  const int width = GetClientRect().right - kMargins;
  const int height = GetClientRect().bottom - kMargins;
  if (width <= 0 || height <= 0) return;
  across_.Place(width, std::min(width, height));
  down_.Place(height, std::min(width, height));
}

RECT QDAlignCtrl::Grid() const {
  return {across_.lines.front(), down_.lines.front(), across_.lines.back(), down_.lines.back()};
}

void QDAlignCtrl::OnPaint(CDC& dc) {
  const RECT grid = Grid();
  dc.FillRect(grid, background_);
  for (size_t i = 0; i + 1 < across_.lines.size(); ++i) {
    dc.FillRect({across_.lines[i], grid.top, across_.lines[i] + 1, grid.bottom}, kBlack);
  }
  for (size_t i = 0; i + 1 < down_.lines.size(); ++i) {
    dc.FillRect({grid.left, down_.lines[i], grid.right, down_.lines[i] + 1}, kBlack);
  }
  dc.DrawEdge(grid, CDC::kSunken);
  if (HasFocus()) dc.FrameRect(grid, ui::SystemColour(ui::Colour::kSelection));
  const int column = across_.Cell();
  const int row = down_.Cell();
  const RECT cell{across_.lines[column], down_.lines[row], across_.lines[column + 1],
                  down_.lines[row + 1]};
  type_ == kPicture ? DrawPictureSymbol(dc, cell) : DrawSample(dc, cell);
}

bool QDAlignCtrl::OnMouseMove(POINT point, int) {
  SetCursor(Grid().Contains(point) ? ui::Cursor::kHand : ui::Cursor::kArrow);
  return true;
}

void QDAlignCtrl::Choose(int horizontal, int vertical) {
  if (horizontal == across_.align && vertical == down_.align) return;
  across_.align = horizontal;
  down_.align = vertical;
  if (GetParent()) GetParent()->PostMessage(WM_ALIGN_CHANGED, horizontal, vertical);
  Invalidate();
}

bool QDAlignCtrl::OnLButtonUp(POINT point, int) {
  if (Grid().Contains(point)) Choose(across_.AlignAt(point.x), down_.AlignAt(point.y));
  return true;
}

bool QDAlignCtrl::OnKeyDown(int key) {
  const int right = (key == VK_RIGHT) - (key == VK_LEFT);
  const int down = (key == VK_DOWN) - (key == VK_UP);
  Choose(across_.Stepped(right), down_.Stepped(down));
  return right || down;
}
