#include "scada/ui/fill_area.h"

#include "reports/ui/element_painter.h"
#include "scada/flood_fill.h"

namespace {

constexpr int kTolerance = 30;  // the distance of two colours that count as one: JPEGs are noisy
constexpr double kMostPixels = 64e6;
constexpr uint32_t kInside = 0xFF000000, kOutside = 0xFFFFFFFF;

// The page with its background, in the pixels of that picture.
struct PagePicture {
  explicit PagePicture(const QDGlobalProperties& page);
  COLORREF At(int x, int y) const {
    x -= corner.x, y -= corner.y;
    const bool is_inside = x >= 0 && y >= 0 && x < picture.Width() && y < picture.Height();
    return is_inside ? picture.Pixel(x, y, QDGlobalProperties::kPaper) : QDGlobalProperties::kPaper;
  }

  CBitmap picture;
  POINT corner{};                 // of the picture
  double zoom_x = 1, zoom_y = 1;  // pixels of the screen for one of these
  int width = 0, height = 0;      // 0 when the page is too large
};

double Offset(int alignment, double room) {
  if (alignment == kAlignLeft || alignment == kAlignTop) return 0;
  return alignment == kAlignCenter ? std::trunc(room / 2) : room;
}

PagePicture::PagePicture(const QDGlobalProperties& page) {
  const QDCardImage& background = page.background;
  const double across = std::trunc(page.width * PageView::kPixelsAMillimetre);
  const double down = std::trunc(page.height * PageView::kPixelsAMillimetre);
  if (background.image)
    picture = CBitmap::Decode(background.image->data(), background.image->size());
  if (!picture.IsEmpty()) {
    if (!background.keep_size) {
      zoom_x = across / picture.Width();
      zoom_y = down / picture.Height();
      if (background.keep_ratio) zoom_x = zoom_y = std::min(zoom_x, zoom_y);
    }
    corner = {int(Offset(background.align.horizontal, across - zoom_x * picture.Width()) / zoom_x),
              int(Offset(background.align.vertical, down - zoom_y * picture.Height()) / zoom_y)};
  }
  if (across / zoom_x * down / zoom_y > kMostPixels) return;
  width = static_cast<int>(across / zoom_x);
  height = static_cast<int>(down / zoom_y);
}

bool AreAlike(COLORREF a, COLORREF b) {
  int sum = 0;
  for (const int shift : {0, 8, 16}) {
    const int difference = int(a >> shift & 0xFF) - int(b >> shift & 0xFF);
    sum += difference * difference;
  }
  return sum <= kTolerance * kTolerance;
}

// Marks the area in `mask`, a pixel for each of the page, and returns its outermost pixels.
RECT Fill(const PagePicture& page, POINT seed, std::vector<uint32_t>& mask) {
  const COLORREF wanted = page.At(seed.x, seed.y);
  RECT bounds{seed.x, seed.y, seed.x, seed.y};
  std::vector<POINT> open;
  const auto reach = [&](int x, int y) {
    if (x < 0 || y < 0 || x >= page.width || y >= page.height) return;
    uint32_t& pixel = mask[size_t(y) * page.width + x];
    if (pixel == kInside || !AreAlike(page.At(x, y), wanted)) return;
    pixel = kInside;
    open.push_back({x, y});
    bounds = {std::min(bounds.left, x), std::min(bounds.top, y), std::max(bounds.right, x),
              std::max(bounds.bottom, y)};
  };
  for (reach(seed.x, seed.y); !open.empty();) {
    const auto [x, y] = open.back();
    open.pop_back();
    reach(x - 1, y), reach(x + 1, y), reach(x, y - 1), reach(x, y + 1);
  }
  return bounds;
}

}  // namespace

bool FindFillArea(QDCardControl& element, const QDGlobalProperties& properties) {
  auto& fill = static_cast<QDCardFloodFill&>(element);
  const PagePicture page(properties);
  const double across = page.zoom_x / PageView::kPixelsAMillimetre;  // millimetres a pixel
  const double down = page.zoom_y / PageView::kPixelsAMillimetre;
  const double x = fill.hot_x / across, y = fill.hot_y / down;
  if (x < 0 || y < 0 || x >= page.width || y >= page.height) return false;

  std::vector<uint32_t> mask(size_t(page.width) * page.height, kOutside);
  const RECT area = Fill(page, {int(x), int(y)}, mask);
  const int width = int(area.Width() * page.zoom_x), height = int(area.Height() * page.zoom_y);
  if (width == 0 || height == 0) return false;
  const QDString bytes = CBitmap::FromPixels(page.width, page.height, mask.data())
                             .Part(area)
                             .Scaled(width, height, CBitmap::kNearest)
                             .Encode(CBitmap::kJpeg);
  if (bytes.IsEmpty()) return false;
  fill.mask = std::make_shared<const std::string>(bytes.View());
  fill.box = {area.left * across, area.top * down, area.Width() * across, area.Height() * down};
  return true;
}
