#pragma once

#include <memory>

#include "platform/ui/drawing.h"

// A half-transparent picture that follows the mouse above all windows for as long as it lives. It
// takes no input.
class CDragImage {
 public:
  // The hot spot is where the mouse is, counted from the picture's corner.
  explicit CDragImage(const CBitmap& picture, POINT hot_spot = {-10, -14});
  ~CDragImage();

  void DragMove(POINT screen);  // it shows from the first call on

 private:
  struct Inner;
  const std::unique_ptr<Inner> inner_;
  const POINT hot_spot_;
};
