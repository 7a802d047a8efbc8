#include "toolsmfc/hyperlink.h"

#include "platform/ui/application.h"
#include "platform/ui/frame.h"
#include "tools/texts/string_table.h"
#include "toolsmfc/layout.h"

namespace {

CFrameWnd* MainFrame() { return dynamic_cast<CFrameWnd*>(ui::MainWindow()); }

// Its lines break at blanks only: "(Modbus/TCP)" stays whole.
QDWString CaptionOf(const CWnd& link) {
  constexpr wchar_t kWordJoiner = 0x2060;
  std::wstring text(link.GetWindowText().View());
  for (size_t at = 0; (at = text.find(L'/', at)) != std::wstring::npos;) {
    text.insert(++at, 1, kWordJoiner);
  }
  return QDWString(text);
}

}  // namespace

bool QDHyperlink::SetFont(const wchar_t* face, int height, int width, int attributes,
                          int logical_resolution, int escapement) {
  if (!HasWindow()) return false;
  CWnd::SetFont(EzCreateFont(face, height, width, attributes, logical_resolution, escapement));
  return true;
}

void QDHyperlink::MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) {
  CButton::MakeNative(native, parent, control);
  if (control.traits.image) SetImage(control.traits.image, kMagenta);
}

void QDHyperlink::SetImage(UINT bitmap, COLORREF key) {
  SetImage(CBitmap::Load(static_cast<int>(bitmap)), key);
}

void QDHyperlink::SetImage(const CBitmap& bitmap, COLORREF key) {
  normal_ = bitmap.WithKey(key);
  hot_ = normal_.Darker(10);
  disabled_ = normal_.Greyed();
  SetPicture(normal_);
  Invalidate();
}

void QDHyperlink::SetVerticalAlign(int align) {
  vertical_ = align;
  Invalidate();
}

void QDHyperlink::SetHorizontalAlign(int align) {
  horizontal_ = align;
  Invalidate();
}

void QDHyperlink::ShowText(bool show) {
  if (show_text_ == show) return;
  show_text_ = show;
  Invalidate();
}

// The picture sits above the caption; both are aligned as one block.
QDHyperlink::Places QDHyperlink::Place() const {
  const RECT room = GetClientRect();
  const QDWString text = CaptionOf(*this);
  const SIZE measured = text.IsEmpty() ? SIZE{} : GetFont().TextSize(text, room.right);
  const SIZE picture{normal_.Width(), normal_.Height()};
  const int text_width = std::min(measured.cx, room.right);
  const int height = picture.cy + measured.cy;
  const int top = vertical_ == kTop      ? 0
                  : vertical_ == kBottom ? room.bottom - height
                                         : std::max((room.bottom - height) / 2, 0);
  const int text_left = horizontal_ == kLeft    ? 0
                        : horizontal_ == kRight ? room.right - text_width
                                                : (room.right - text_width) / 2;
  int left = std::max((room.right - picture.cx) / 2, 0);
  if (horizontal_ == kLeft || horizontal_ == kRight) {
    left = picture.cx < text_width ? text_left + (text_width - picture.cx) / 2
           : horizontal_ == kLeft  ? 0
                                   : room.right - picture.cx;
  }
  return {{left, top, left + picture.cx, top + picture.cy},
          {text_left, top + picture.cy, text_left + text_width, top + height}};
}

bool QDHyperlink::TextFit() const {
  const RECT room = GetClientRect();
  return Place().text.Width() < room.right && ContentHeight() < room.bottom;
}

int QDHyperlink::ContentHeight() const {
  const Places places = Place();
  return places.text.bottom - places.picture.top;
}

bool QDHyperlink::DrawItem(CDC& dc, const RECT&, const State& state) {
  const Places places = Place();
  if (show_text_) {
    const QDWString text = CaptionOf(*this);
    // In a room measured to the pixel the text might break once more.
    RECT room = places.text;
    room.left = std::max(room.left - 2, 0);
    room.right = std::min(room.right + 2, GetClientRect().right);
    using ui::Colour;
    if (state.disabled) {
      RECT below = room;
      below.Offset(1, 1);
      dc.SetTextColor(SystemColour(Colour::kLight));
      dc.DrawText(text, below, DT_WORDBREAK | DT_CENTER);
    }
    dc.SetTextColor(SystemColour(state.disabled ? Colour::kShadow
                                 : hovered_     ? Colour::kLink
                                                : Colour::kText));
    dc.DrawText(text, room, DT_WORDBREAK | DT_CENTER);
  }
  dc.DrawBitmap(places.picture.left, places.picture.top,
                state.disabled ? disabled_
                : hovered_     ? hot_
                               : normal_);
  if (state.focused) {
    RECT around{std::min(places.picture.left, places.text.left), places.picture.top,
                std::max(places.picture.right, places.text.right), places.text.bottom};
    around.Inflate(3, 2);
    dc.DrawFocusRect(around);
  }
  return true;
}

bool QDHyperlink::OnHitTest(POINT point) {
  const Places places = Place();
  return places.picture.Contains(point) || places.text.Contains(point);
}

bool QDHyperlink::OnMouseMove(POINT point, int) {
  const bool inside = OnHitTest(point);
  SetCursor(inside ? ui::Cursor::kHand : ui::Cursor::kArrow);
  if (inside == hovered_) return false;
  if (!inside) return OnMouseLeave(), false;
  hovered_ = true;
  Invalidate();
  if (CFrameWnd* frame = MainFrame()) frame->SetMessageText(QDLoadString(GetDlgCtrlID()));
  return false;
}

void QDHyperlink::OnMouseLeave() {
  if (!hovered_) return;
  hovered_ = false;
  Invalidate();
  if (CFrameWnd* frame = MainFrame()) frame->SetMessageText(L"");
}

void QDHyperlink::OnDestroy() { OnMouseLeave(); }
