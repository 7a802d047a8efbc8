#pragma once

#include <vector>

#include "platform/ui/controls.h"

// A group box that places a control and buttons, its siblings, inside itself at every change of its
// size. It owns none of them.
class CBorder : public CButton {
 public:
  void LinkControl(CWnd* control, bool button);
  CWnd* Control() const { return control_; }
  int Buttons() const { return static_cast<int>(buttons_.size()); }
  CWnd* Button(int index) const { return buttons_.at(index); }

  virtual void AdjustSize() = 0;
  void OnSize(int, int) override { AdjustSize(); }

 private:
  CWnd* control_ = nullptr;
  std::vector<CWnd*> buttons_;
};

// The control above a grid of buttons. New measures hold from the next change of size.
class CListBorder : public CBorder {
 public:
  void SetMargin(int pixels) { margin_ = pixels; }
  void SetButtonHeight(int pixels) { button_height_ = pixels; }
  void SetButtonsColumns(int columns) { columns_ = std::max(columns, 1); }

  void AdjustSize() override;

 private:
  int margin_ = 0;
  int button_height_ = 23;
  int columns_ = 2;
};

namespace ui {
constexpr Kind kListBorder{&Make<CListBorder>, static_cast<int>(ButtonLook::kGroup)};
}
