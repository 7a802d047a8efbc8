#include "platform/ui/item_views.h"

namespace ui {

namespace {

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
  QIcon icon(ToPixmap(picture));
  const CBitmap selected = selected_image < 0 ? picture : images.Image(selected_image);
  icon.addPixmap(WithEdge(ToPixmap(selected)), QIcon::Selected);
  return icon;
}

}  // namespace ui
