#pragma once

#include <vector>

#include "platform/ui/wnd.h"
#include "tools/xml/xml_document.h"

// The slots of a day as sectors of two clock faces: 0 to 12 o'clock at the left, 12 to 24 at the
// right. Every setter repaints.
class QDDayCtrl : public CWnd {
 public:
  struct STagSlot {
    int from, to;  // minutes of the day
    COLORREF color;
    bool operator==(const STagSlot&) const = default;
  };
  enum Style : uint8_t { kFilledRing = 1 };

  void Setup(uint8_t style);
  // The slots of a day type in the colours of their hour types, red where there is none. Either
  // element may be null.
  void Setup(const XmlNode* day, const XmlNode* hour_types);
  // A cell for each minute: runs of 0 are red slots, which a 1 ends; other values change nothing.
  void Setup(const uint8_t* cells, int count);
  void SetColor(COLORREF ring);
  void SetBkColor(COLORREF face);

  const std::vector<STagSlot>& Slots() const { return slots_; }
  // The square of the left or the right face, in client pixels.
  RECT CalcViewport(bool afternoon) const;

  void OnPaint(CDC& dc) override;

 private:
  void DrawExternCircle(CDC& dc, const RECT& viewport, int first_hour) const;

  uint8_t style_ = 0;
  COLORREF ring_ = RGB(255, 255, 255);
  COLORREF face_ = RGB(0, 255, 0);
  std::vector<STagSlot> slots_;
};

namespace ui {
constexpr Kind kDayClock{&Make<QDDayCtrl>, 0};
}
