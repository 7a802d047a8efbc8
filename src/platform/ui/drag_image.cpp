#include "platform/ui/drag_image.h"

#include <QtWidgets/QLabel>

#include "platform/ui/native.h"

struct CDragImage::Inner : QLabel {
  Inner()
      : QLabel(nullptr, Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowTransparentForInput) {}
};

CDragImage::CDragImage(const CBitmap& picture, POINT hot_spot)
    : inner_(std::make_unique<Inner>()), hot_spot_(hot_spot) {
  inner_->setAttribute(Qt::WA_ShowWithoutActivating);
  inner_->setAttribute(Qt::WA_TranslucentBackground);
  inner_->setWindowOpacity(0.7);
  inner_->setPixmap(ui::ToPixmap(picture));
  inner_->adjustSize();
}

CDragImage::~CDragImage() = default;

void CDragImage::DragMove(POINT screen) {
  inner_->move(ui::ToQt(screen) - ui::ToQt(hot_spot_));
  inner_->show();
}
