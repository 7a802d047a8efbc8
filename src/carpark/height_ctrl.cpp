#include "carpark/height_ctrl.h"

#include <algorithm>

#include "tools/format.h"
#include "tools/numbers.h"

namespace {

constexpr int kSensorPicture = 1824;
constexpr COLORREF kInk = RGB(0, 0, 0);
constexpr int kScaleSteps = 3;

// Pixels.
constexpr int kBesideAxis = 2;
constexpr int kPointerRoom = 15;
constexpr int kTick = 5;
constexpr int kGround = 10;  // its depth, and the distance of its hatches

int FloorTop(const RECT& client) { return client.bottom - client.Height() / 5; }

// One line of text whose middle is at that height.
void WriteNumber(CDC& dc, double number, int left, int right, int y, UINT align) {
  const QDWString text = QDFormat(L"%d", static_cast<int>(number));
  const int height = dc.TextSize(text).cy;
  RECT place{left, y - height / 2, right, y - height / 2 + height};
  dc.DrawText(text, place, align | DT_VCENTER | DT_SINGLELINE);
}

}  // namespace

QDParkingHeightCtrl::QDParkingHeightCtrl() : picture_(CBitmap::Load(kSensorPicture)) {}

void QDParkingHeightCtrl::SetRange(double minimum, double maximum) {
  minimum_ = minimum;
  maximum_ = maximum;
}

RECT QDParkingHeightCtrl::AxisRect() const {
  const RECT client = GetClientRect();
  const int half = picture_.Height() / 2;
  return {client.left, client.top + half, client.left + client.Width() / 3,
          FloorTop(client) - half};
}

int QDParkingHeightCtrl::LineOf(double rise) const {
  const RECT axis = AxisRect();
  return axis.bottom - roundi(axis.Height() / (maximum_ - minimum_) * rise);
}

RECT QDParkingHeightCtrl::PictureRect() const {
  const int left = AxisRect().right + kBesideAxis + kPointerRoom;
  const int top = LineOf(static_cast<int>(position_) - minimum_) - picture_.Height() / 2;
  return {left, top, left + picture_.Width(), top + picture_.Height()};
}

void QDParkingHeightCtrl::OnPaint(CDC& dc) {
  dc.FillRect(GetClientRect(), ui::SystemColour(ui::Colour::kFace));
  PaintAxis(dc);
  PaintSensor(dc);
  PaintFloor(dc);
}

void QDParkingHeightCtrl::PaintAxis(CDC& dc) const {
  const RECT axis = AxisRect();
  dc.DrawLine({axis.right, axis.top}, {axis.right, axis.bottom}, kInk);
  for (int step = 0; step <= kScaleSteps; ++step) {
    const double rise = (maximum_ - minimum_) * step / kScaleSteps;
    const int y = LineOf(rise);
    dc.DrawLine({axis.right, y}, {axis.right - kTick, y}, kInk);
    WriteNumber(dc, minimum_ + rise, axis.left, axis.right - kTick - kBesideAxis, y, DT_RIGHT);
  }
}

void QDParkingHeightCtrl::PaintSensor(CDC& dc) const {
  constexpr int kArrowStrokes = 3;
  const RECT sensor = PictureRect();
  const int left = sensor.left - kPointerRoom;
  const int y = (sensor.top + sensor.bottom) / 2;
  dc.DrawKeyed(sensor.left, sensor.top, picture_);
  dc.DrawLine({sensor.left - kTick, y}, {left + 1, y}, kInk);
  for (int i = 0; i < kArrowStrokes; ++i) {
    const int x = left + kArrowStrokes + i;
    dc.DrawLine({x, y - 1 - i}, {x, y + 2 + i}, kInk);
  }
  WriteNumber(dc, position_, sensor.right + kTick, GetClientRect().right, y, DT_LEFT);
}

void QDParkingHeightCtrl::PaintFloor(CDC& dc) const {
  constexpr int kThick = 3, kBreak = 4;
  const RECT client = GetClientRect();
  const int ground = client.bottom - kGround;
  for (int x = client.left + kGround; x <= client.right; x += kGround) {
    dc.DrawLine({x, ground}, {x - kGround, client.bottom}, kInk, kThick);
  }
  dc.DrawLine({client.left, ground}, {client.right, ground}, kInk, kThick);

  // The scale does not begin at the floor: two strokes break it.
  const RECT axis = AxisRect();
  const int x = axis.right;
  const int middle = axis.bottom + (ground - axis.bottom) / 2;
  for (const auto& [end, stroke] : {std::pair(axis.bottom, middle - 2), {ground, middle + 2}}) {
    dc.DrawLine({x, end}, {x, stroke}, kInk);
    dc.DrawLine({x + kBreak, stroke - kBreak}, {x - kBreak, stroke + kBreak}, kInk);
  }
}

bool QDParkingHeightCtrl::OnLButtonDown(POINT point, int) {
  const RECT sensor = PictureRect();
  dragging_ = sensor.Contains(point);
  drag_offset_ = point.y - (sensor.top + sensor.bottom) / 2;
  return true;
}

bool QDParkingHeightCtrl::OnMouseMove(POINT point, int) {
  if (const RECT axis = AxisRect(); dragging_ && axis.Height() > 0) {
    const int y = std::clamp(point.y - drag_offset_, axis.top, axis.bottom);
    position_ = minimum_ + (maximum_ - minimum_) * (axis.bottom - y) / axis.Height();
    Invalidate();
  }
  SetCursor(PictureRect().Contains(point) ? ui::Cursor::kHand : ui::Cursor::kArrow);
  return true;
}

bool QDParkingHeightCtrl::OnLButtonUp(POINT, int) {
  dragging_ = false;
  return true;
}
