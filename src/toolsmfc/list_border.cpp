#include "toolsmfc/list_border.h"

namespace {

constexpr int kCaptionHeight = 13;

}  // namespace

void CBorder::LinkControl(CWnd* control, bool button) {
  if (button) {
    buttons_.push_back(control);
  } else {
    control_ = control;
  }
}

void CListBorder::AdjustSize() {
  if (!GetParent()) return;
  const int rows = (Buttons() + columns_ - 1) / columns_;
  RECT inner = GetRectIn(*GetParent());
  inner.Inflate(-(margin_ + ui::kBorder + 1), -(margin_ + ui::kBorder));
  inner.top += kCaptionHeight;
  inner.bottom -= 1 + rows * (button_height_ + margin_);
  if (Control()) Control()->MoveWindow(inner);
  const int width = (inner.Width() - columns_ * margin_) / columns_;
  for (int i = 0; i < Buttons(); ++i) {
    const int left = inner.left + i % columns_ * (width + margin_);
    const int top = inner.bottom + margin_ + i / columns_ * (button_height_ + margin_);
    const bool ends_row = i == Buttons() - 1 || i % columns_ == columns_ - 1;
    Button(i)->MoveWindow({left, top, ends_row ? inner.right : left + width, top + button_height_});
  }
}
