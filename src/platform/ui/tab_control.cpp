#include <QtWidgets/QStyleOptionTabWidgetFrame>
#include <QtWidgets/QStylePainter>
#include <QtWidgets/QTabBar>

#include "platform/ui/item_views.h"

using ui::IconOf;
using ui::Native;
using ui::ToQt;

namespace {

// Tabs above the edge in which the pages lie.
class TabFrame : public QWidget {
 public:
  explicit TabFrame(QWidget* parent) : QWidget(parent), bar(new QTabBar(this)) {
    setFocusProxy(bar);
    bar->setDrawBase(false);
    bar->setExpanding(false);
    bar->setUsesScrollButtons(true);
  }
  QRect Pane() const { return rect().adjusted(0, bar->sizeHint().height() - 1, 0, 0); }
  QTabBar* const bar;

 protected:
  void resizeEvent(QResizeEvent*) override { Place(); }
  void paintEvent(QPaintEvent*) override {
    QStylePainter painter(this);
    QStyleOptionTabWidgetFrame option;
    option.initFrom(this);
    option.rect = Pane();
    option.lineWidth = 1;
    option.selectedTabRect = bar->tabRect(bar->currentIndex());
    painter.drawPrimitive(QStyle::PE_FrameTabWidget, option);
  }

 private:
  void Place() {
    bar->setGeometry(0, 0, std::min(bar->sizeHint().width(), width()), bar->sizeHint().height());
    bar->raise();
  }
  friend class ::CTabCtrl;
};

TabFrame* Tabs(const CWnd& window) { return static_cast<TabFrame*>(window.Inner()->widget.data()); }

}  // namespace

void CTabCtrl::MakeNative(Native& native, Native* parent, const ui::Control&) {
  auto* frame = new TabFrame(parent->widget);
  native.Attach(frame, frame->bar);
  QObject::connect(frame->bar, &QTabBar::currentChanged, &native, [&native, frame](int index) {
    frame->update();
    native.Tell({.event = ui::Event::kSelect, .id = native.id, .item = index});
  });
}

int CTabCtrl::InsertItem(int index, const wchar_t* text, int image) {
  if (!HasWindow()) return -1;
  TabFrame* frame = Tabs(*this);
  const QSignalBlocker silent(frame->bar);
  const int place = frame->bar->insertTab(index, IconOf(images_, image), ToQt(text));
  frame->Place();
  return place;
}

void CTabCtrl::DeleteItem(int index) {
  if (!HasWindow()) return;
  const QSignalBlocker silent(Tabs(*this)->bar);
  Tabs(*this)->bar->removeTab(index);
  Tabs(*this)->Place();
}

void CTabCtrl::DeleteAllItems() {
  while (GetItemCount() > 0) DeleteItem(GetItemCount() - 1);
}

int CTabCtrl::GetItemCount() const { return HasWindow() ? Tabs(*this)->bar->count() : 0; }
int CTabCtrl::GetCurSel() const { return HasWindow() ? Tabs(*this)->bar->currentIndex() : -1; }

void CTabCtrl::SetCurSel(int index) {
  if (!HasWindow()) return;
  const QSignalBlocker silent(Tabs(*this)->bar);
  Tabs(*this)->bar->setCurrentIndex(index);
  Tabs(*this)->update();
}

void CTabCtrl::SetImageList(const CImageList& images) {
  images_ = images;
  if (HasWindow()) Tabs(*this)->bar->setIconSize({images.ImageSize().cx, images.ImageSize().cy});
}

RECT CTabCtrl::GetItemRect(int index) const {
  return HasWindow() ? ui::FromQt(Tabs(*this)->bar->tabRect(index)) : RECT{};
}

RECT CTabCtrl::PageRect() const {
  return HasWindow() ? ui::FromQt(Tabs(*this)->Pane().adjusted(2, 2, -2, -2)) : RECT{};
}
