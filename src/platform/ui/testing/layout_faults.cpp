#include <QtGui/QFontMetrics>
#include <QtWidgets/QAbstractButton>
#include <QtWidgets/QGroupBox>
#include <QtWidgets/QLabel>

#include "platform/ui/controls.h"
#include "platform/ui/native.h"
#include "platform/ui/testing/script.h"

namespace ui {

namespace {

struct Shown {
  QWidget* widget;
  QRect place;  // in the window
  int id;
};

// The controls that a user sees, those of embedded pages too.
std::vector<Shown> ShownControls(const CWnd& window) {
  std::vector<Shown> shown;
  QWidget* root = window.Inner()->widget;
  for (QWidget* widget : root->findChildren<QWidget*>()) {
    const Native* native = Native::Of(widget);
    if (!native || native->widget != widget || !widget->isVisibleTo(root)) continue;
    shown.push_back({widget, QRect(widget->mapTo(root, QPoint()), widget->size()), native->id});
  }
  return shown;
}

// The room that a control's text needs; empty when it can scroll or wrap.
QSize TextRoom(const QWidget* widget) {
  const QFontMetrics metrics = widget->fontMetrics();
  if (const auto* label = qobject_cast<const QLabel*>(widget)) {
    if (label->text().isEmpty()) return {};
    if (label->wordWrap()) {
      return metrics.boundingRect(0, 0, label->width(), 10000, Qt::TextWordWrap, label->text())
          .size();
    }
    return metrics.size(0, label->text());
  }
  if (const auto* button = qobject_cast<const QAbstractButton*>(widget)) {
    if (button->text().isEmpty()) return {};
    const QSize text = metrics.size(Qt::TextShowMnemonic, button->text());
    const QSize icon = button->icon().isNull() ? QSize(0, 0) : button->iconSize();
    const auto* owner = dynamic_cast<const CButton*>(Native::Of(widget)->owner);
    if (!owner->HasFrame()) {  // a link: the picture stands above its caption
      return {icon.width(), icon.height() + text.height()};
    }
    const int mark = button->isCheckable() ? 20 : 8;
    return {text.width() + mark + (icon.width() ? icon.width() + 4 : 0), text.height()};
  }
  return {};
}

bool IsBehind(const QWidget* widget) {
  return qobject_cast<const QGroupBox*>(widget) || widget->inherits("QTabBar") ||
         Native::Of(widget)->is_dialog || !widget->findChildren<QWidget*>().isEmpty();
}

}  // namespace

std::vector<QDString> LayoutFaults(const CWnd& window) {
  std::vector<QDString> faults;
  const auto report = [&faults](const Shown& control, const QString& what) {
    const QString line =
        QString::number(control.id) + " \"" + WidgetText(control.widget) + "\" " + what;
    faults.emplace_back(line.toUtf8().constData());
  };
  const std::vector<Shown> shown = ShownControls(window);
  const QRect inside = window.Inner()->widget->rect();
  for (const Shown& control : shown) {
    if (!inside.contains(control.place)) report(control, QStringLiteral("leaves the window"));
    if (control.place.isEmpty()) report(control, QStringLiteral("has no room"));
    const QSize room = TextRoom(control.widget);
    if (room.width() > control.place.width() || room.height() > control.place.height()) {
      report(control, QStringLiteral("is cut: needs %1 x %2, has %3 x %4")
                          .arg(room.width())
                          .arg(room.height())
                          .arg(control.place.width())
                          .arg(control.place.height()));
    }
    for (const Shown& other : shown) {
      if (&other <= &control || control.widget->isAncestorOf(other.widget) ||
          other.widget->isAncestorOf(control.widget) || IsBehind(control.widget) ||
          IsBehind(other.widget)) {
        continue;
      }
      if (control.place.intersects(other.place)) {
        report(control, QStringLiteral("covers %1").arg(other.id));
      }
    }
  }
  return faults;
}

}  // namespace ui
