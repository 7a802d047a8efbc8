#include "toolsmfc/color_swatch.h"

#include "platform/ui/common_dialogs.h"
#include "toolsmfc/layout.h"

void QDColorSwatch::SetColor(COLORREF colour) {
  colour_ = colour;
  Invalidate();
}

bool QDColorSwatch::Choose() {
  COLORREF chosen = colour_;
  if (!ui::AskColour(GetParent(), chosen) || chosen == colour_) return false;
  SetColor(chosen);
  return true;
}

bool QDColorSwatch::DrawItem(CDC& dc, const RECT& content, const State& state) {
  using ui::Colour;
  RECT box = content;
  dc.FillRect(box, SystemColour(state.focused ? Colour::kSelection : Colour::kShadow));
  box.Inflate(-1, -1);
  dc.FillRect(box, SystemColour(Colour::kWindow));
  box.Inflate(-2, -2);
  dc.FillRect(box, state.disabled ? SystemColour(Colour::kFace) : colour_);
  return true;
}

int QDColorSwatch::FixedHeight() const { return QDLayout::charHeight + 8; }

CBitmap SwatchImage(COLORREF colour, SIZE size) {
  constexpr COLORREF kAlmostMagenta = RGB(254, 0, 255);
  CBitmap box(size.cx, size.cy, ui::SystemColour(ui::Colour::kShadow));
  CDC(box).FillRect({1, 1, size.cx - 1, size.cy - 1}, colour == kMagenta ? kAlmostMagenta : colour);
  return box;
}
