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

void AppendPixels(QByteArray& key, const CBitmap& picture) {
  if (picture.IsEmpty()) return;
  const QImage& image = picture.Inner()->image;
  key += QByteArray::number(image.width()) + ' ';
  key.append(reinterpret_cast<const char*>(image.constBits()), image.sizeInBytes());
}

}  // namespace

QIcon IconOf(const CImageList& images, int image, int selected_image) {
  const CBitmap picture = images.Image(image);
  if (picture.IsEmpty()) return {};
  const CBitmap selected = selected_image < 0 ? picture : images.Image(selected_image);
  // A thousand rows have a handful of pictures, and a window opened again has the same. Never
  // destroyed: pixmaps must not be, after the toolkit.
  static auto& made = *new QCache<QByteArray, QIcon>(kMostIcons);
  QByteArray key;
  AppendPixels(key, picture);
  AppendPixels(key, selected);
  if (const QIcon* known = made.object(key)) return *known;
  QIcon icon(ToPixmap(picture));
  icon.addPixmap(WithEdge(ToPixmap(selected)), QIcon::Selected);
  made.insert(key, new QIcon(icon));
  return icon;
}

}  // namespace ui
