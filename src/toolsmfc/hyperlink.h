#pragma once

#include "platform/ui/controls.h"

// A flat link: a picture with a caption below, on the dialog's own background. A click reaches the
// dialog as that of a button. Only picture and caption take the mouse; the keyboard reaches it too.
class QDHyperlink : public CButton {
 public:
  enum Align { kTop = 4, kBottom = 8, kMiddle = 16, kLeft = 32, kRight = 64 };

  // Height and width in tenths of a point; attributes 1 bold, 2 italic, 4 underlined, 8 struck out.
  bool SetFont(const wchar_t* face, int height, int width, int attributes, int logical_resolution,
               int escapement);
  void SetImage(UINT bitmap, COLORREF key);
  void SetImage(const CBitmap& bitmap, COLORREF key);
  void SetVerticalAlign(int align);
  void SetHorizontalAlign(int align);
  void ShowText(bool show);
  // Whether the caption fits the control.
  bool TextFit() const;
  // Of picture and caption, when the control is as wide as now.
  int ContentHeight() const;

  bool DrawItem(CDC& dc, const RECT& content, const State& state) override;
  bool HasFrame() const override { return false; }
  bool OnHitTest(POINT point) override;
  bool OnMouseMove(POINT point, int keys) override;
  void OnMouseLeave() override;
  void OnDestroy() override;

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;

 private:
  struct Places {
    RECT picture, text;
  };
  Places Place() const;

  CBitmap normal_, hot_, disabled_;
  int vertical_ = kMiddle;
  int horizontal_ = kMiddle;
  bool show_text_ = true;
  bool hovered_ = false;
};

namespace ui {
constexpr Kind kHyperlink{&Make<QDHyperlink>, static_cast<int>(ButtonLook::kPush)};
}
