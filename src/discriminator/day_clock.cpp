#include "discriminator/day_clock.h"

#include <cmath>
#include <numbers>

#include "discriminator/tariff_elements.h"

namespace {

constexpr COLORREF kRed = RGB(255, 0, 0);
constexpr int kMinutesOfFace = kMinutesOfDay / 2;
constexpr int kGap = 7;      // on either side of the middle
constexpr int kMargin = 14;  // for the numbers
constexpr int kRing = 8;

POINT Centre(const RECT& viewport) {
  return {(viewport.left + viewport.right) / 2, (viewport.top + viewport.bottom) / 2};
}

POINT OnCircle(POINT centre, int radius, int minute) {
  const double angle = minute * 2 * std::numbers::pi / kMinutesOfFace;
  return {static_cast<int>(centre.x + radius * std::sin(angle)),
          static_cast<int>(centre.y - radius * std::cos(angle))};
}

std::vector<POINT> CreatePolygon(const RECT& viewport, int from, int to) {
  std::vector<POINT> points{Centre(viewport)};
  for (int minute = from; minute <= to; ++minute) {
    points.push_back(OnCircle(Centre(viewport), viewport.Width() / 2 - kRing, minute));
  }
  return points;
}

// From the end of an hour's mark to the corner of its number.
POINT NumberOffset(int hour, SIZE text) {
  const int x = hour % 6 == 0 ? -text.cx / 2 : hour < 6 ? hour == 3 : -text.cx - (hour == 9);
  const int y = hour % 6 == 3 ? -text.cy / 2 : hour > 3 && hour < 9 ? 0 : -text.cy;
  return {x, y};
}

}  // namespace

void QDDayCtrl::Setup(uint8_t style) {
  style_ = style;
  Invalidate();
}

void QDDayCtrl::Setup(const XmlNode* day, const XmlNode* hour_types) {
  slots_.clear();
  Invalidate();
  if (!day) return;
  for (const XmlNode* slot : day->Childs()) {
    if (slot->Tag() != L"slot") continue;
    const XmlNode* hour = ChildWith(hour_types, L"hour", L"id", slot->Value(L"id"));
    slots_.push_back({SlotTime::Read(slot->Value(L"from")).MinuteOfDay(),
                      SlotTime::Read(slot->Value(L"to")).MinuteOfDay(),
                      hour ? ReadColor(hour->Value(L"color")) : kRed});
  }
}

void QDDayCtrl::Setup(const uint8_t* cells, int count) {
  slots_.clear();
  Invalidate();
  int first = -1;  // of the open run
  int last = -1;
  for (int minute = 0; minute < count; ++minute) {
    if (cells[minute] == 0) {
      if (first < 0) first = minute;
      last = minute;
    } else if (cells[minute] == 1 && first >= 0) {
      slots_.push_back({std::exchange(first, -1), last + 1, kRed});
    }
  }
  if (first >= 0) slots_.push_back({first, last, kRed});
}

void QDDayCtrl::SetColor(COLORREF ring) {
  ring_ = ring;
  Invalidate();
}

void QDDayCtrl::SetBkColor(COLORREF face) {
  face_ = face;
  Invalidate();
}

RECT QDDayCtrl::CalcViewport(bool afternoon) const {
  RECT area = GetClientRect();
  const int middle = area.right / 2;
  (afternoon ? area.left : area.right) = afternoon ? middle + kGap : middle - kGap;
  area.Inflate(-kMargin, -kMargin);
  const int side = std::min(area.Width(), area.Height());
  const int left = area.left + (area.Width() - side) / 2;
  const int top = area.top + (area.Height() - side) / 2;
  return {left, top, left + side, top + side};
}

void QDDayCtrl::OnPaint(CDC& dc) {
  dc.FillRect(GetClientRect(), ui::SystemColour(ui::Colour::kFace));
  for (const int start : {0, kMinutesOfFace}) {
    const RECT viewport = CalcViewport(start > 0);
    if (viewport.Width() <= 2 * kRing) return;
    DrawExternCircle(dc, viewport, start / 60);
    for (const STagSlot& slot : slots_) {
      const int from = std::max(slot.from - start, 0);
      const int to = std::min(slot.to - start, kMinutesOfFace);
      if (from >= kMinutesOfFace || to < from || (start > 0 && to == 0)) continue;
      dc.Polygon(CreatePolygon(viewport, from, to), slot.color, slot.color);
    }
  }
}

void QDDayCtrl::DrawExternCircle(CDC& dc, const RECT& viewport, int first_hour) const {
  if (style_ & kFilledRing) dc.Ellipse(viewport, ring_, ring_);
  dc.SetFont(CFont(L"", 14));
  for (int hour = 0; hour < 12; ++hour) {
    const POINT end = OnCircle(Centre(viewport), viewport.Width() / 2, hour * 60);
    dc.DrawLine(Centre(viewport), end, RGB(0, 0, 0));
    const std::wstring number = std::to_wstring(first_hour + hour);
    const POINT offset = NumberOffset(hour, dc.TextSize(number.c_str()));
    dc.TextOut(end.x + offset.x, end.y + offset.y, number.c_str());
  }
  RECT face = viewport;
  face.Inflate(-kRing, -kRing);
  dc.Ellipse(face, face_, face_);
}
