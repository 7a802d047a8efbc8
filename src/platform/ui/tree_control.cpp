#include <QtWidgets/QTreeWidget>

#include "platform/ui/item_views.h"
#include "platform/ui/tree_ctrl_ex.h"

using namespace ui;

namespace {

QTreeWidgetItem* ItemOf(HTREEITEM node) { return reinterpret_cast<QTreeWidgetItem*>(node); }
HTREEITEM NodeOf(QTreeWidgetItem* item) { return reinterpret_cast<HTREEITEM>(item); }

void TellNode(Native& native, Event event, QTreeWidgetItem* item) {
  native.Tell({.event = event, .id = native.id, .node = NodeOf(item)});
}

// The widget's own drag begins with a protected call, so the plain view's template serves it too.
class TreeView : public DragView<QTreeWidget> {
 public:
  using DragView::DragView;

 protected:
  QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index,
                                                       const QEvent* event) const override {
    // A click beside the nodes leaves the chosen one: what shows it would not follow.
    return index.isValid() ? DragView::selectionCommand(index, event)
                           : QItemSelectionModel::NoUpdate;
  }
};

}  // namespace

void CTreeCtrl::MakeNative(Native& native, Native* parent, const Control& control) {
  auto* tree = new TreeView(native, parent->widget);
  tree->setHeaderHidden(true);
  tree->setColumnCount(1);
  tree->setUniformRowHeights(true);
  tree->setItemDelegate(new LabelDelegate(native, tree));
  tree->setEditTriggers(control.traits.editLabels
                            ? QAbstractItemView::SelectedClicked | QAbstractItemView::EditKeyPressed
                            : QAbstractItemView::NoEditTriggers);
  tree->setProperty("sorted", control.traits.sorted);
  native.Attach(tree, tree->viewport());
  QObject::connect(tree, &QTreeWidget::currentItemChanged, &native,
                   [&native](QTreeWidgetItem* item) { TellNode(native, Event::kSelect, item); });
  QObject::connect(tree, &QTreeWidget::itemExpanded, &native, [&native](QTreeWidgetItem* item) {
    if (item->childCount() == 0) TellNode(native, Event::kExpand, item);
  });
  QObject::connect(
      tree, &QTreeWidget::itemDoubleClicked, &native,
      [&native](QTreeWidgetItem* item) { TellNode(native, Event::kDoubleClick, item); });
}

HTREEITEM CTreeCtrl::InsertItem(const wchar_t* text, HTREEITEM parent, int image,
                                int selected_image, LPARAM data) {
  auto* tree = As<QTreeWidget>(*this);
  if (!tree) return nullptr;
  auto* item = new QTreeWidgetItem({ToQt(text)});
  item->setFlags(item->flags() | Qt::ItemIsEditable);
  item->setData(0, kData, QVariant::fromValue<qlonglong>(data));
  item->setData(0, kNode, QVariant::fromValue<void*>(item));
  QTreeWidgetItem* around = parent ? ItemOf(parent) : tree->invisibleRootItem();
  int place = around->childCount();
  if (tree->property("sorted").toBool()) {
    place =
        SortedPlace(place, item->text(0), [around](int i) { return around->child(i)->text(0); });
  }
  const QSignalBlocker silent(tree);  // the first item would become the selected one
  around->insertChild(place, item);
  SetItemImage(NodeOf(item), image, selected_image);
  return NodeOf(item);
}

void CTreeCtrl::DeleteItem(HTREEITEM item) { delete ItemOf(item); }

void CTreeCtrl::DeleteAllItems() {
  auto* tree = As<QTreeWidget>(*this);
  if (!tree) return;
  const QSignalBlocker silent(tree);
  tree->clear();
}

void CTreeCtrl::SetHasChildren(HTREEITEM item, bool has) {
  if (!item) return;
  ItemOf(item)->setChildIndicatorPolicy(has ? QTreeWidgetItem::ShowIndicator
                                            : QTreeWidgetItem::DontShowIndicatorWhenChildless);
}

QDWString CTreeCtrl::GetItemText(HTREEITEM item) const {
  return item ? FromQt(ItemOf(item)->text(0)) : QDWString();
}

void CTreeCtrl::SetItemImage(HTREEITEM item, int image, int selected_image) {
  if (!item) return;
  ItemOf(item)->setData(0, kImage, image);
  ItemOf(item)->setData(0, kSelectedImage, selected_image);
  ItemOf(item)->setIcon(0, IconOf(images_, image, selected_image));
}

int CTreeCtrl::GetItemImage(HTREEITEM item) const {
  return item ? ItemOf(item)->data(0, kImage).toInt() : -1;
}

LPARAM CTreeCtrl::GetItemData(HTREEITEM item) const {
  return item ? static_cast<LPARAM>(ItemOf(item)->data(0, kData).toLongLong()) : 0;
}

HTREEITEM CTreeCtrl::GetRootItem() const { return GetChildItem(nullptr); }

HTREEITEM CTreeCtrl::GetChildItem(HTREEITEM item) const {
  const auto* tree = As<QTreeWidget>(*this);
  if (!tree) return nullptr;
  const QTreeWidgetItem* around = item ? ItemOf(item) : tree->invisibleRootItem();
  return NodeOf(around->child(0));
}

HTREEITEM CTreeCtrl::GetNextSiblingItem(HTREEITEM item) const {
  const auto* tree = As<QTreeWidget>(*this);
  if (!tree || !item) return nullptr;
  const QTreeWidgetItem* around = ItemOf(item)->parent();
  if (!around) around = tree->invisibleRootItem();
  return NodeOf(around->child(around->indexOfChild(ItemOf(item)) + 1));
}

HTREEITEM CTreeCtrl::GetParentItem(HTREEITEM item) const {
  return item ? NodeOf(ItemOf(item)->parent()) : nullptr;
}

HTREEITEM CTreeCtrl::GetSelectedItem() const {
  const auto* tree = As<QTreeWidget>(*this);
  return tree ? NodeOf(tree->currentItem()) : nullptr;
}

void CTreeCtrl::SelectItem(HTREEITEM item) {
  if (auto* tree = As<QTreeWidget>(*this)) tree->setCurrentItem(ItemOf(item));
}

void CTreeCtrl::SelectDropTarget(HTREEITEM item) {
  auto* tree = As<QTreeWidget>(*this);
  if (!tree) return;
  for (QTreeWidgetItemIterator it(tree); *it; ++it) {
    const bool target = *it == ItemOf(item);
    const bool marked = (*it)->background(0).style() != Qt::NoBrush;
    if (target != marked) (*it)->setBackground(0, DropBrush(target));
  }
}

void CTreeCtrl::Expand(HTREEITEM item, bool open) {
  if (item) ItemOf(item)->setExpanded(open);
}

bool CTreeCtrl::IsExpanded(HTREEITEM item) const { return item && ItemOf(item)->isExpanded(); }

void CTreeCtrl::EnsureVisible(HTREEITEM item) {
  auto* tree = As<QTreeWidget>(*this);
  if (tree && item) tree->scrollToItem(ItemOf(item));
}

void CTreeCtrl::EditLabel(HTREEITEM item) {
  auto* tree = As<QTreeWidget>(*this);
  if (tree && item) tree->editItem(ItemOf(item));
}

RECT CTreeCtrl::GetItemRect(HTREEITEM item) const {
  const auto* tree = As<QTreeWidget>(*this);
  if (!tree || !item) return {};
  return FromQt(tree->visualItemRect(ItemOf(item)).translated(tree->viewport()->pos()));
}

HTREEITEM CTreeCtrl::HitTest(POINT point) const {
  const auto* tree = As<QTreeWidget>(*this);
  return tree ? NodeOf(tree->itemAt(ToQt(point) - tree->viewport()->pos())) : nullptr;
}

void CTreeCtrl::SortChildren(HTREEITEM parent) {
  auto* tree = As<QTreeWidget>(*this);
  if (!tree) return;
  (parent ? ItemOf(parent) : tree->invisibleRootItem())->sortChildren(0, Qt::AscendingOrder);
}

void CTreeCtrl::SetImageList(const CImageList& images) {
  images_ = images;
  auto* tree = As<QTreeWidget>(*this);
  if (!tree) return;
  tree->setIconSize({images.ImageSize().cx, images.ImageSize().cy});
  const QSignalBlocker silent(tree);
  for (QTreeWidgetItemIterator it(tree); *it; ++it) {
    (*it)->setIcon(
        0, IconOf(images_, (*it)->data(0, kImage).toInt(), (*it)->data(0, kSelectedImage).toInt()));
  }
}

bool CTreeCtrl::OnKeyDown(int key) {
  return Inner()->Tell(
             {.event = Event::kKey, .id = Inner()->id, .key = key, .node = GetSelectedItem()}) != 0;
}

void CTreeCtrl::OnContextMenu(POINT screen) {
  Inner()->Tell({.event = Event::kRightClick,
                 .id = Inner()->id,
                 .node = HitTest(ScreenToClient(screen)),
                 .point = screen});
}

void CTreeCtrlEx::SetItemColor(HTREEITEM item, COLORREF colour) {
  if (item) ItemOf(item)->setForeground(0, ToQt(colour));
}

void CTreeCtrlEx::DisableItem(HTREEITEM item) {
  if (item) ItemOf(item)->setDisabled(true);
}
