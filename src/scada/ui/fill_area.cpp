#include "scada/ui/fill_area.h"

#include "imagesupport/page_picture.h"
#include "reports/ui/element_painter.h"
#include "scada/flood_fill.h"

namespace {

constexpr int kTolerance = 30;  // the distance of two colours that count as one: JPEGs are noisy
constexpr double kPixels = PageView::kPixelsAMillimetre;

PagePicture::Place PlaceOf(int alignment) {
  if (alignment == kAlignLeft || alignment == kAlignTop) return PagePicture::kFirst;
  return alignment == kAlignCenter ? PagePicture::kMiddle : PagePicture::kLast;
}

PagePicture PictureOf(const QDGlobalProperties& page) {
  const QDCardImage& background = page.background;
  const PictureBytes& bytes = background.image;
  return {page.width * kPixels,
          page.height * kPixels,
          bytes ? CBitmap::Decode(bytes->data(), bytes->size()) : CBitmap(),
          {background.keep_size, background.keep_ratio, PlaceOf(background.align.horizontal),
           PlaceOf(background.align.vertical)}};
}

}  // namespace

bool FindFillArea(QDCardControl& element, const QDGlobalProperties& page) {
  auto& fill = static_cast<QDCardFloodFill&>(element);
  const auto area =
      PictureOf(page).AreaAround(fill.hot_x * kPixels, fill.hot_y * kPixels, kTolerance);
  if (!area) return false;
  fill.mask = std::make_shared<const std::string>(area->mask.View());
  fill.box = {area->x / kPixels, area->y / kPixels, area->width / kPixels, area->height / kPixels};
  return true;
}
