#include "toolsmfc/image_button.h"

#include "tools/numbers.h"

SIZE CImageButton::gap_{6, 6};

void CImageButton::SetupMetrics(float millimetres) {
  const int gap = roundi(ui::kDotsPerInch / 25.4f * millimetres);
  gap_ = {gap, gap};
}

void CImageButton::MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) {
  CButton::MakeNative(native, parent, control);
  if (control.traits.image) SetImage(control.traits.image, kMagenta, false);
}

void CImageButton::SetImage(UINT bitmap, COLORREF key, bool above) {
  normal_ = CBitmap::Load(static_cast<int>(bitmap)).WithKey(key);
  position_ = above ? kAbove : kLeft;
  SetPicture(normal_);
  Invalidate();
}

void CImageButton::SetRelativePosition(int code) {
  position_ = code;
  Invalidate();
}

CImageButton::Places CImageButton::Place(const RECT& c, SIZE picture, SIZE text, int position) {
  Places places;
  if (position == kAbove) {
    const int gap = text.cy > 0 ? gap_.cy : 0;
    const int top = std::max((c.Height() - picture.cy - gap - text.cy) / 2, 0);
    places.picture = {std::max(c.left + (c.Width() - picture.cx) / 2, c.left), c.top + top};
    places.text = {c.left, places.picture.y + picture.cy + gap, c.right, c.bottom - top};
  } else {
    const int gap = text.cx > 0 ? gap_.cx : 0;
    const int left = std::max((c.Width() - picture.cx - gap - text.cx) / 2, 0);
    const int y = std::max(c.top + (c.Height() - picture.cy) / 2, c.top);
    if (position == kRight) {
      places.picture = {c.left + left + text.cx + gap, y};
      places.text = {c.left + left, c.top, c.right - picture.cx - gap - left, c.bottom};
    } else {
      places.picture = {c.left + left, y};
      places.text = {places.picture.x + picture.cx + gap, c.top, c.right - left, c.bottom};
    }
  }
  places.drawn = {std::clamp(c.right - places.picture.x, 0, picture.cx),
                  std::clamp(c.bottom - places.picture.y, 0, picture.cy)};
  return places;
}

bool CImageButton::DrawItem(CDC& dc, const RECT& content, const State& state) {
  if (normal_.IsEmpty()) return false;
  const QDWString text = GetWindowText();
  RECT measured{};
  if (!text.IsEmpty()) dc.DrawText(text, measured, DT_SINGLELINE | DT_CALCRECT);
  const SIZE picture{normal_.Width(), normal_.Height()};
  Places places = Place(content, picture, {measured.right, measured.bottom}, position_);
  const int pressed = state.pressed ? 1 : 0;
  const CBitmap shown = state.disabled ? normal_.Greyed() : normal_;
  dc.DrawBitmap(places.picture.x + pressed, places.picture.y + pressed,
                shown.Part({0, 0, places.drawn.cx, places.drawn.cy}));
  places.text.Offset(pressed, pressed);
  dc.SetTextColor(SystemColour(state.disabled ? ui::Colour::kGreyText : ui::Colour::kText));
  const bool above = position_ == kAbove;
  dc.DrawText(text, places.text, DT_SINGLELINE | DT_VCENTER | (above ? DT_CENTER : DT_LEFT));
  return true;
}
