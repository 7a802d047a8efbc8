#pragma once

#include "platform/ui/controls.h"

// A box of one colour. A click, or the space bar, reaches the dialog as that of a button; its
// handler calls Choose.
class QDColorSwatch : public CButton {
 public:
  void SetColor(COLORREF colour);
  COLORREF Color() const { return colour_; }  // white at first
  // Lets the user choose; true when the colour is another one afterwards.
  bool Choose();

  bool DrawItem(CDC& dc, const RECT& content, const State& state) override;
  bool HasFrame() const override { return false; }
  int FixedHeight() const override;

 private:
  COLORREF colour_ = RGB(255, 255, 255);
};

// A box of that colour for a row of a list, an item of a combo box or a picture control. Every
// colour shows, white and the transparent one too.
CBitmap SwatchImage(COLORREF colour, SIZE size = {16, 16});

namespace ui {
constexpr Kind kSwatch{&Make<QDColorSwatch>, static_cast<int>(ButtonLook::kPush)};
}
