#include "platform/ui/display.h"

#include <QtGui/QGuiApplication>
#include <QtGui/QScreen>

#include "platform/ui/application.h"
#include "platform/ui/drawing.h"

DisplayMetrics MainDisplay() {
  const QScreen* screen = QGuiApplication::primaryScreen();
  if (!screen || ui::Application::IsOffscreen()) return {};
  const QSize pixels = screen->size();
  const QSizeF millimetres = screen->physicalSize();
  if (pixels.isEmpty() || millimetres.isEmpty()) return {};
  return {{pixels.width(), ui::kDotsPerInch, millimetres.width()},
          {pixels.height(), ui::kDotsPerInch, millimetres.height()}};
}
