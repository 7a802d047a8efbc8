#pragma once

#include "platform/ui/wnd.h"

// How high a sensor hangs, in centimetres: a scale above the floor, and beside it the sensor, which
// the user drags.
class QDParkingHeightCtrl : public CWnd {
 public:
  QDParkingHeightCtrl();

  // The maximum lies above the minimum. Neither setter repaints.
  void SetRange(double minimum, double maximum);
  void SetPos(double position) { position_ = position; }
  // It is shown without its fraction.
  double GetPos() const { return position_; }

  // Where the sensor is drawn.
  RECT PictureRect() const;

 protected:
  void OnPaint(CDC& dc) override;
  bool OnLButtonDown(POINT point, int keys) override;
  bool OnMouseMove(POINT point, int keys) override;
  bool OnLButtonUp(POINT point, int keys) override;

 private:
  RECT AxisRect() const;
  // Of a height so far above the minimum.
  int LineOf(double rise) const;
  void PaintAxis(CDC& dc) const;
  void PaintSensor(CDC& dc) const;
  void PaintFloor(CDC& dc) const;

  const CBitmap picture_;
  double minimum_ = 0, maximum_ = 100, position_ = 50;
  bool dragging_ = false;
  int drag_offset_ = 0;  // of the mouse from the sensor's centre line
};

namespace ui {
constexpr Kind kHeightCtrl{&Make<QDParkingHeightCtrl>, 0};
}
