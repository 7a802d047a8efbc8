#include "imagesupport/page_picture.h"

#include <cmath>

#include "imagesupport/image.h"

namespace {

constexpr double kMostPixels = 64e6;
constexpr COLORREF kPaper = RGB(255, 255, 255);
constexpr uint32_t kInside = 0xFF000000, kOutside = 0xFFFFFFFF;
constexpr int kMiddleGrey = 127;

bool FitsTheMemory(double width, double height) {
  return width >= 1 && height >= 1 && width * height <= kMostPixels;
}

double Offset(PagePicture::Place place, double room) {
  if (place == PagePicture::kFirst) return 0;
  return place == PagePicture::kMiddle ? std::trunc(room / 2) : room;
}

bool AreAlike(COLORREF a, COLORREF b, double tolerance) {
  int sum = 0;
  for (const int shift : {0, 8, 16}) {
    const int difference = int(a >> shift & 0xFF) - int(b >> shift & 0xFF);
    sum += difference * difference;
  }
  return std::sqrt(sum) <= tolerance;
}

}  // namespace

PagePicture::PagePicture(double width, double height, const CBitmap& picture, const Fit& fit)
    : picture_(picture) {
  width = std::trunc(width), height = std::trunc(height);
  if (!FitsTheMemory(width, height)) return;
  double shown_width = picture.Width(), shown_height = picture.Height();
  if (!picture.IsEmpty() && !fit.keep_size) {
    const double zoom = std::min(width / shown_width, height / shown_height);
    shown_width = fit.keep_ratio ? std::trunc(zoom * shown_width) : width;
    shown_height = fit.keep_ratio ? std::trunc(zoom * shown_height) : height;
    zoom_x_ = shown_width / picture.Width();
    zoom_y_ = shown_height / picture.Height();
  }
  if (zoom_x_ == 0 || zoom_y_ == 0 || !FitsTheMemory(width / zoom_x_, height / zoom_y_)) return;
  corner_ = {int(Offset(fit.across, width - shown_width) / zoom_x_),
             int(Offset(fit.down, height - shown_height) / zoom_y_)};
  width_ = int(width / zoom_x_);
  height_ = int(height / zoom_y_);
}

COLORREF PagePicture::At(int x, int y) const {
  x -= corner_.x, y -= corner_.y;
  const bool is_inside = x >= 0 && y >= 0 && x < picture_.Width() && y < picture_.Height();
  return is_inside ? picture_.Pixel(x, y, kPaper) : kPaper;
}

// Marks the area in `mask`, a pixel for each of the page, and returns the box around it.
RECT PagePicture::Fill(POINT seed, double tolerance, std::vector<uint32_t>& mask) const {
  const COLORREF wanted = At(seed.x, seed.y);
  RECT bounds{seed.x, seed.y, seed.x + 1, seed.y + 1};
  std::vector<POINT> open;
  const auto reach = [&](int x, int y) {
    if (x < 0 || y < 0 || x >= width_ || y >= height_) return;
    uint32_t& pixel = mask[size_t(y) * width_ + x];
    if (pixel == kInside || !AreAlike(At(x, y), wanted, tolerance)) return;
    pixel = kInside;
    open.push_back({x, y});
    bounds = {std::min(bounds.left, x), std::min(bounds.top, y), std::max(bounds.right, x + 1),
              std::max(bounds.bottom, y + 1)};
  };
  for (reach(seed.x, seed.y); !open.empty();) {
    const auto [x, y] = open.back();
    open.pop_back();
    reach(x - 1, y), reach(x + 1, y), reach(x, y - 1), reach(x, y + 1);
  }
  return bounds;
}

std::optional<PagePicture::Area> PagePicture::AreaAround(double x, double y,
                                                         double tolerance) const {
  x = std::trunc(x / zoom_x_), y = std::trunc(y / zoom_y_);
  if (!(x >= 0 && y >= 0 && x < width_ && y < height_)) return {};
  std::vector<uint32_t> pixels(size_t(width_) * height_, kOutside);
  const RECT box = Fill({int(x), int(y)}, tolerance, pixels);
  Area area{box.left * zoom_x_,
            box.top * zoom_y_,
            box.Width() * zoom_x_,
            box.Height() * zoom_y_,
            x * zoom_x_,
            y * zoom_y_,
            {}};
  if (area.width < 1 || area.height < 1) return {};

  CxImage mask(CBitmap::FromPixels(width_, height_, pixels.data()).Part(box));
  if (zoom_x_ != 1 || zoom_y_ != 1) {
    mask.Resample(int(area.width), int(area.height), CxImage::kBilinear);
    mask.Threshold(kMiddleGrey);
  }
  if (!mask.Encode(area.mask, CxImage::kJpeg)) return {};
  return area;
}
