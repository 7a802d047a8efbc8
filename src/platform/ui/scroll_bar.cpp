#include "platform/ui/scroll_bar.h"

#include <QtWidgets/QScrollBar>

#include "platform/ui/native.h"

void CScrollBar::MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) {
  constexpr int kArrowStep = 20;  // pixels
  auto* bar =
      new QScrollBar(control.kind.look == kDown ? Qt::Vertical : Qt::Horizontal, parent->widget);
  bar->setRange(0, 0);
  bar->setSingleStep(kArrowStep);
  bar->setCursor(Qt::ArrowCursor);
  native.Attach(bar);
  QObject::connect(bar, &QScrollBar::valueChanged, &native, [&native](int position) {
    native.Tell({.event = ui::Event::kScroll, .id = native.id, .item = position});
  });
}

void CScrollBar::SetRange(int whole, int in_view) {
  auto* bar = ui::As<QScrollBar>(*this);
  if (!bar) return;
  const QSignalBlocker silence(bar);
  bar->setRange(0, std::max(whole - in_view, 0));
  bar->setPageStep(std::max(in_view, 1));
}

void CScrollBar::SetPos(int position) {
  auto* bar = ui::As<QScrollBar>(*this);
  if (!bar) return;
  const QSignalBlocker silence(bar);
  bar->setValue(position);
}

int CScrollBar::GetPos() const {
  const auto* bar = ui::As<QScrollBar>(*this);
  return bar ? bar->value() : 0;
}

void ui::SetSizingCursor(CWnd& window, int across, int down) {
  if (across == 0 || down == 0)
    return window.SetCursor(across ? Cursor::kSizeAcross : Cursor::kSizeDown);
  if (!window.HasWindow()) return;
  window.Inner()->input->setCursor(across == down ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor);
}
