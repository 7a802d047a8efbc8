#include <QtGui/QCursor>
#include <QtWidgets/QSystemTrayIcon>

#include "platform/ui/frame.h"
#include "platform/ui/native.h"

struct CTrayIcon::Inner {
  QSystemTrayIcon icon;
};

CTrayIcon::CTrayIcon() = default;
CTrayIcon::~CTrayIcon() = default;

bool CTrayIcon::IsAvailable() const { return QSystemTrayIcon::isSystemTrayAvailable(); }

bool CTrayIcon::Show(const CBitmap& icon, const wchar_t* tip) {
  if (!IsAvailable()) return false;
  if (!inner_) {
    inner_ = std::make_unique<Inner>();
    const auto tell = [this](auto reason) {
      // Many desktops tell no double click.
      if ((reason == QSystemTrayIcon::Trigger || reason == QSystemTrayIcon::DoubleClick) &&
          on_click) {
        on_click();
      }
      if (reason == QSystemTrayIcon::Context && on_right_click) {
        on_right_click(ui::FromQt(QCursor::pos()));
      }
    };
    // Queued, as what is told may hide the icon, which must not go while it handles the click.
    QObject::connect(&inner_->icon, &QSystemTrayIcon::activated, &inner_->icon, tell,
                     Qt::QueuedConnection);
    QObject::connect(&inner_->icon, &QSystemTrayIcon::messageClicked, [this] {
      if (on_click) on_click();
    });
  }
  inner_->icon.setToolTip(ui::ToQt(tip));
  SetIcon(icon);
  inner_->icon.show();
  return true;
}

void CTrayIcon::SetIcon(const CBitmap& icon) {
  if (inner_) inner_->icon.setIcon(QIcon(ui::ToPixmap(icon)));
}

void CTrayIcon::Hide() {
  if (inner_) inner_->icon.hide();
}

void CTrayIcon::ShowBalloon(const wchar_t* title, const wchar_t* text, bool error,
                            int milliseconds) {
  if (!inner_) return;
  inner_->icon.showMessage(ui::ToQt(title), ui::ToQt(text),
                           error ? QSystemTrayIcon::Critical : QSystemTrayIcon::Information,
                           milliseconds);
}
