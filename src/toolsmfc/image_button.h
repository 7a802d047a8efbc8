#pragma once

#include "platform/ui/controls.h"

// The push button of every dialog: a small picture beside its text.
class CImageButton : public CButton {
 public:
  // The room between picture and text, in millimetres; once at the start of the program.
  static void SetupMetrics(float millimetres);

  // The program's picture of that number.
  void SetImage(UINT bitmap, COLORREF key, bool above);
  // Where the picture is, seen from the text; any other value counts as left.
  enum { kLeft = 33, kRight = 18, kAbove = 67 };
  void SetRelativePosition(int code);

  // Where picture and text go inside the button's content.
  struct Places {
    POINT picture;
    SIZE drawn;  // of the picture: what there is room for
    RECT text;
  };
  static Places Place(const RECT& content, SIZE picture, SIZE text, int position);

  bool DrawItem(CDC& dc, const RECT& content, const State& state) override;

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;

 private:
  static SIZE gap_;
  CBitmap normal_;
  int position_ = kLeft;
};

namespace ui {
constexpr Kind kImageButton{&Make<CImageButton>, static_cast<int>(ButtonLook::kPush)};
}
