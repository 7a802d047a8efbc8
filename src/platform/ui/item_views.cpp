#include "platform/ui/item_views.h"

#include <QtCore/QCache>

namespace ui {

namespace {

constexpr int kMostIcons = 256;  // that are kept

// A picture made for a white ground, with a white edge for the colour of selected rows.
QPixmap WithEdge(const QPixmap& picture) {
  QPixmap shape = picture;
  QPainter white(&shape);
  white.setCompositionMode(QPainter::CompositionMode_SourceIn);
  white.fillRect(shape.rect(), Qt::white);
  white.end();
  QPixmap both = picture;
  both.fill(Qt::transparent);
  QPainter painter(&both);
  for (const QPoint offset : {QPoint(-1, 0), QPoint(1, 0), QPoint(0, -1), QPoint(0, 1)}) {
    painter.drawPixmap(offset, shape);
  }
  painter.drawPixmap(0, 0, picture);
  return both;
}

}  // namespace

QIcon IconOf(const CImageList& images, int image, int selected_image) {
  const CBitmap picture = images.Image(image);
  if (picture.IsEmpty()) return {};
  const CBitmap selected = selected_image < 0 ? picture : images.Image(selected_image);
  // A thousand rows have a handful of pictures. Never destroyed: pixmaps must not be, after the
  // toolkit.
  static auto& made = *new QCache<std::pair<qint64, qint64>, QIcon>(kMostIcons);
  const std::pair key(picture.Inner()->image.cacheKey(),
                      selected.IsEmpty() ? 0 : selected.Inner()->image.cacheKey());
  if (const QIcon* known = made.object(key)) return *known;
  QIcon icon(ToPixmap(picture));
  icon.addPixmap(WithEdge(ToPixmap(selected)), QIcon::Selected);
  made.insert(key, new QIcon(icon));
  return icon;
}

}  // namespace ui
