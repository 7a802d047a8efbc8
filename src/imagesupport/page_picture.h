#pragma once

#include <optional>

#include "platform/ui/drawing.h"

// A white page with its background picture, in which to find areas of one colour. It works in the
// pixels of that picture, at whatever size it is shown; callers speak of the page's pixels.
class PagePicture {
 public:
  enum Place { kFirst, kMiddle, kLast };  // from the left, or from the top
  struct Fit {
    bool keep_size = true;
    bool keep_ratio = true;  // of a picture that is stretched to the page
    Place across = kMiddle;
    Place down = kMiddle;
  };
  struct Area {
    double x, y, width, height;
    double hot_x, hot_y;  // the corner of the pixel from which it was found
    QDString mask;        // a JPEG that fills the box, black where the area is
  };

  // The picture may be empty.
  PagePicture(double width, double height, const CBitmap& picture, const Fit& fit);

  // The pixels that hang together with the one at the point, and whose colour is at most
  // `tolerance` away from its. None when the point lies outside the page, the area has no width or
  // height, or the page is too large for the memory.
  std::optional<Area> AreaAround(double x, double y, double tolerance) const;

 private:
  COLORREF At(int x, int y) const;
  RECT Fill(POINT seed, double tolerance, std::vector<uint32_t>& mask) const;

  CBitmap picture_;
  POINT corner_{};                  // of the picture
  double zoom_x_ = 1, zoom_y_ = 1;  // pixels of the page for one of the picture
  int width_ = 0, height_ = 0;
};
