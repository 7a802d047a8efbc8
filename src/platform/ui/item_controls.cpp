#include "platform/ui/item_controls.h"

#include <QtGui/QStandardItemModel>
#include <QtWidgets/QApplication>
#include <QtWidgets/QHeaderView>
#include <QtWidgets/QLineEdit>
#include <QtWidgets/QListView>
#include <QtWidgets/QStyleOptionTabWidgetFrame>
#include <QtWidgets/QStylePainter>
#include <QtWidgets/QStyledItemDelegate>
#include <QtWidgets/QTabBar>
#include <QtWidgets/QTreeView>
#include <QtWidgets/QTreeWidget>

#include "platform/ui/native.h"

using ui::Native;
using ui::ToQt;

namespace {

constexpr int kData = Qt::UserRole;
constexpr int kImage = Qt::UserRole + 1;
constexpr int kSelectedImage = Qt::UserRole + 2;

template <class T>
T* As(const CWnd& window) {
  return qobject_cast<T*>(window.Inner()->widget);
}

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

QIcon IconOf(const CImageList& images, int image, int selected_image = -1) {
  const CBitmap picture = images.Image(image);
  if (picture.IsEmpty()) return {};
  QIcon icon(ui::ToPixmap(picture));
  const CBitmap selected = selected_image < 0 ? picture : images.Image(selected_image);
  icon.addPixmap(WithEdge(ui::ToPixmap(selected)), QIcon::Selected);
  return icon;
}

// Lets the window accept or refuse an edited label.
class LabelDelegate : public QStyledItemDelegate {
 public:
  LabelDelegate(Native& native, QObject* parent) : QStyledItemDelegate(parent), native_(native) {}

  void setModelData(QWidget* editor, QAbstractItemModel* model,
                    const QModelIndex& index) const override {
    const QDWString text = ui::FromQt(static_cast<QLineEdit*>(editor)->text());
    ui::Notice notice{.event = ui::Event::kEdited,
                      .id = native_.id,
                      .item = index.row(),
                      .column = index.column(),
                      .text = text};
    notice.node = static_cast<HTREEITEM>(index.data(kNode).value<void*>());
    const QPersistentModelIndex edited(index);
    if (native_.Tell(notice) && edited.isValid()) model->setData(edited, ToQt(text));
  }

  static constexpr int kNode = Qt::UserRole + 3;

 private:
  Native& native_;
};

// --- Tabs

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

void CTabCtrl::SetItemText(int index, const wchar_t* text) {
  if (!HasWindow()) return;
  Tabs(*this)->bar->setTabText(index, ToQt(text));
  Tabs(*this)->Place();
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

// --- Lists

namespace {

// Begins a drag by telling the window, which does the rest with the mouse captured.
template <class View>
class DragView : public View {
 public:
  DragView(Native& native, QWidget* parent) : View(parent), native_(native) {
    View::setDragEnabled(true);
  }

 protected:
  void startDrag(Qt::DropActions) override {
    const QModelIndex index = View::currentIndex();
    native_.Tell({.event = ui::Event::kDrag,
                  .id = native_.id,
                  .item = index.row(),
                  .node = static_cast<HTREEITEM>(index.data(LabelDelegate::kNode).value<void*>())});
  }

 private:
  Native& native_;
};

QAbstractItemView* View(const CWnd& window) { return As<QAbstractItemView>(window); }

QStandardItemModel* Model(const CWnd& window) {
  QAbstractItemView* view = View(window);
  return view ? static_cast<QStandardItemModel*>(view->model()) : nullptr;
}

QStandardItem* CellAt(const CWnd& window, int row, int column = 0) {
  QStandardItemModel* model = Model(window);
  return model ? model->item(row, column) : nullptr;
}

void TellItem(Native& native, ui::Event event, const QModelIndex& index) {
  if (!index.isValid()) return;
  native.Tell({.event = event, .id = native.id, .item = index.row(), .column = index.column()});
}

// Each row by itself: first those that lost their selection.
void TellSelection(Native& native, const QItemSelection& selected,
                   const QItemSelection& deselected) {
  const auto tell = [&native](const QItemSelection& rows, bool now_selected) {
    for (const QModelIndex& index : rows.indexes()) {
      if (index.column() != 0) continue;
      native.Tell({.event = ui::Event::kItem,
                   .id = native.id,
                   .item = index.row(),
                   .selected = now_selected});
    }
  };
  tell(deselected, false);
  tell(selected, true);
}

}  // namespace

void CListCtrl::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  const ui::Traits& traits = control.traits;
  QAbstractItemView* view = nullptr;
  if (control.kind.look) {
    auto* icons = new DragView<QListView>(native, parent->widget);
    icons->setViewMode(QListView::IconMode);
    icons->setResizeMode(QListView::Adjust);
    icons->setMovement(QListView::Static);
    icons->setWordWrap(true);
    view = icons;
  } else {
    auto* rows = new DragView<QTreeView>(native, parent->widget);
    rows->setRootIsDecorated(false);
    rows->setAllColumnsShowFocus(true);
    rows->setUniformRowHeights(true);
    rows->setHeaderHidden(traits.noHeader);
    rows->header()->setStretchLastSection(false);
    rows->header()->setSectionsClickable(true);
    QObject::connect(rows->header(), &QHeaderView::sectionClicked, &native, [&native](int column) {
      native.Tell({.event = ui::Event::kHeader, .id = native.id, .column = column});
    });
    view = rows;
  }
  view->setModel(new QStandardItemModel(view));
  view->setItemDelegate(new LabelDelegate(native, view));
  view->setEditTriggers(traits.editLabels
                            ? QAbstractItemView::SelectedClicked | QAbstractItemView::EditKeyPressed
                            : QAbstractItemView::NoEditTriggers);
  view->setSelectionMode(traits.multiple ? QAbstractItemView::ExtendedSelection
                                         : QAbstractItemView::SingleSelection);
  view->setProperty("sorted", traits.sorted);
  native.Attach(view, view->viewport());
  for (int i = 0; i < traits.columnCount; ++i) {
    const ui::ListColumn& column = traits.columns[i];
    InsertColumn(i, ui::CaptionText(column.title), column.width, column.right);
  }
  QObject::connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, &native,
                   [&native](const QItemSelection& selected, const QItemSelection& deselected) {
                     TellSelection(native, selected, deselected);
                   });
  QObject::connect(
      view, &QAbstractItemView::doubleClicked, &native,
      [&native](const QModelIndex& index) { TellItem(native, ui::Event::kDoubleClick, index); });
}

int CListCtrl::InsertColumn(int index, const wchar_t* title, int width, bool right) {
  QStandardItemModel* model = Model(*this);
  if (!model) return -1;
  auto* header = new QStandardItem(ToQt(title));
  header->setTextAlignment((right ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
  const int place = index < 0 ? model->columnCount() : std::min(index, model->columnCount());
  model->insertColumn(place);
  model->setHorizontalHeaderItem(place, header);
  SetColumnWidth(place, width);
  return place;
}

void CListCtrl::DeleteColumn(int index) {
  if (Model(*this)) Model(*this)->removeColumn(index);
}

int CListCtrl::GetColumnCount() const { return Model(*this) ? Model(*this)->columnCount() : 0; }

void CListCtrl::SetColumnWidth(int column, int width) {
  auto* rows = As<QTreeView>(*this);
  if (!rows) return;
  rows->header()->setSectionResizeMode(column,
                                       width ? QHeaderView::Interactive : QHeaderView::Stretch);
  if (width) rows->header()->resizeSection(column, width);
}

int CListCtrl::GetColumnWidth(int column) const {
  const auto* rows = As<QTreeView>(*this);
  return rows ? rows->columnWidth(column) : 0;
}

int CListCtrl::InsertItem(int index, const wchar_t* text, int image, LPARAM data) {
  QStandardItemModel* model = Model(*this);
  if (!model) return -1;
  const QString added = ToQt(text);
  int place = index < 0 ? model->rowCount() : std::min(index, model->rowCount());
  if (View(*this)->property("sorted").toBool()) {
    place = 0;
    while (place < model->rowCount() &&
           QString::localeAwareCompare(model->item(place)->text(), added) <= 0) {
      ++place;
    }
  }
  auto* item = new QStandardItem(added);
  item->setData(QVariant::fromValue<qlonglong>(data), kData);
  item->setData(image, kImage);
  item->setIcon(IconOf(images_, image));
  if (model->columnCount() == 0) InsertColumn(0, L"", 0);
  model->insertRow(place, item);
  return place;
}

void CListCtrl::SetItemText(int row, int column, const wchar_t* text) {
  QStandardItemModel* model = Model(*this);
  if (!model || row < 0 || row >= model->rowCount()) return;
  QStandardItem* cell = model->item(row, column);
  if (!cell) {
    cell = new QStandardItem;
    cell->setTextAlignment(
        Qt::Alignment(model->headerData(column, Qt::Horizontal, Qt::TextAlignmentRole).toInt()));
    model->setItem(row, column, cell);
  }
  cell->setText(ToQt(text));
}

QDWString CListCtrl::GetItemText(int row, int column) const {
  const QStandardItem* cell = CellAt(*this, row, column);
  return cell ? ui::FromQt(cell->text()) : QDWString();
}

void CListCtrl::SetItemImage(int row, int image) {
  QStandardItem* item = CellAt(*this, row);
  if (!item) return;
  item->setData(image, kImage);
  item->setIcon(IconOf(images_, image));
}

int CListCtrl::GetItemImage(int row) const {
  const QStandardItem* item = CellAt(*this, row);
  return item ? item->data(kImage).toInt() : -1;
}

void CListCtrl::SetItemData(int row, LPARAM data) {
  if (QStandardItem* item = CellAt(*this, row)) {
    item->setData(QVariant::fromValue<qlonglong>(data), kData);
  }
}

LPARAM CListCtrl::GetItemData(int row) const {
  const QStandardItem* item = CellAt(*this, row);
  return item ? static_cast<LPARAM>(item->data(kData).toLongLong()) : 0;
}

void CListCtrl::DeleteItem(int row) {
  QAbstractItemView* view = View(*this);
  if (!view) return;
  const QSignalBlocker silent(view->selectionModel());
  const bool was_selected = IsSelected(row);
  Model(*this)->removeRow(row);
  // The toolkit would select a neighbour of the only selected row, which nobody has chosen.
  if (was_selected && view->selectionMode() == QAbstractItemView::SingleSelection) {
    view->selectionModel()->clearSelection();
  }
}

void CListCtrl::DeleteAllItems() {
  QAbstractItemView* view = View(*this);
  if (!view) return;
  const QSignalBlocker silent(view->selectionModel());
  Model(*this)->removeRows(0, Model(*this)->rowCount());
}

int CListCtrl::GetItemCount() const { return Model(*this) ? Model(*this)->rowCount() : 0; }

int CListCtrl::FindItemData(LPARAM data) const {
  for (int row = 0; row < GetItemCount(); ++row) {
    if (GetItemData(row) == data) return row;
  }
  return -1;
}

int CListCtrl::FindItem(const wchar_t* text) const {
  const QString wanted = ToQt(text);
  for (int row = 0; row < GetItemCount(); ++row) {
    if (CellAt(*this, row)->text().compare(wanted, Qt::CaseInsensitive) == 0) return row;
  }
  return -1;
}

bool CListCtrl::IsSelected(int row) const {
  return View(*this) && View(*this)->selectionModel()->isSelected(Model(*this)->index(row, 0));
}

void CListCtrl::Select(int row, bool select) {
  QAbstractItemView* view = View(*this);
  if (!view || row < 0 || row >= GetItemCount()) return;
  const bool single = view->selectionMode() == QAbstractItemView::SingleSelection;
  const auto how = !select  ? QItemSelectionModel::Deselect
                   : single ? QItemSelectionModel::ClearAndSelect
                            : QItemSelectionModel::Select;
  // The keyboard goes on from there, unless it is somewhere already.
  if (select && GetFocusedRow() < 0) SetFocusedRow(row);
  view->selectionModel()->select(Model(*this)->index(row, 0), how | QItemSelectionModel::Rows);
}

int CListCtrl::GetSelectedCount() const {
  return View(*this) ? static_cast<int>(View(*this)->selectionModel()->selectedRows().size()) : 0;
}

int CListCtrl::GetNextSelected(int after) const {
  for (int row = after + 1; row < GetItemCount(); ++row) {
    if (IsSelected(row)) return row;
  }
  return -1;
}

int CListCtrl::GetFocusedRow() const {
  return View(*this) ? View(*this)->currentIndex().row() : -1;
}

void CListCtrl::SetFocusedRow(int row) {
  if (!View(*this)) return;
  View(*this)->selectionModel()->setCurrentIndex(Model(*this)->index(row, 0),
                                                 QItemSelectionModel::NoUpdate);
}

void CListCtrl::EnsureVisible(int row) {
  if (View(*this)) View(*this)->scrollTo(Model(*this)->index(row, 0));
}

void CListCtrl::SortItems(const std::function<int(LPARAM, LPARAM)>& compare) {
  QStandardItemModel* model = Model(*this);
  if (!model) return;
  struct Row {
    LPARAM data;
    bool selected, focused;
    QList<QStandardItem*> cells;
  };
  std::vector<Row> rows;
  const QSignalBlocker silent(View(*this)->selectionModel());
  const int focused = GetFocusedRow();
  for (int i = 0; i < model->rowCount(); ++i) {
    rows.push_back({GetItemData(i), IsSelected(i), i == focused, {}});
  }
  for (Row& row : rows) row.cells = model->takeRow(0);
  std::stable_sort(rows.begin(), rows.end(),
                   [&compare](const Row& a, const Row& b) { return compare(a.data, b.data) < 0; });
  for (size_t i = 0; i < rows.size(); ++i) {
    model->appendRow(rows[i].cells);
    if (rows[i].selected) Select(static_cast<int>(i));
    if (rows[i].focused) SetFocusedRow(static_cast<int>(i));
  }
}

void CListCtrl::SetImageList(const CImageList& images) {
  images_ = images;
  if (!View(*this)) return;
  View(*this)->setIconSize({images.ImageSize().cx, images.ImageSize().cy});
  for (int row = 0; row < GetItemCount(); ++row) SetItemImage(row, GetItemImage(row));
}

void CListCtrl::SetGridLines(bool show) {
  // Rows told apart by their shade are calmer than lines.
  if (View(*this)) View(*this)->setAlternatingRowColors(show);
}

void CListCtrl::EditLabel(int row, int column) {
  if (View(*this)) View(*this)->edit(Model(*this)->index(row, column));
}

RECT CListCtrl::GetItemRect(int row) const {
  const QAbstractItemView* view = View(*this);
  if (!view) return {};
  QRect place = view->visualRect(Model(*this)->index(row, 0));
  if (As<QTreeView>(*this)) place.setRight(view->viewport()->width() - 1);
  return ui::FromQt(place.translated(view->viewport()->pos()));
}

int CListCtrl::HitTest(POINT point) const {
  const QAbstractItemView* view = View(*this);
  return view ? view->indexAt(ToQt(point) - view->viewport()->pos()).row() : -1;
}

bool CListCtrl::OnKeyDown(int key) {
  return Inner()->Tell(
             {.event = ui::Event::kKey, .id = Inner()->id, .item = GetFocusedRow(), .key = key}) !=
         0;
}

void CListCtrl::OnContextMenu(POINT screen) {
  Inner()->Tell({.event = ui::Event::kRightClick,
                 .id = Inner()->id,
                 .item = HitTest(ScreenToClient(screen)),
                 .point = screen});
}

// --- Trees

namespace {

QTreeWidgetItem* ItemOf(HTREEITEM node) { return reinterpret_cast<QTreeWidgetItem*>(node); }
HTREEITEM NodeOf(QTreeWidgetItem* item) { return reinterpret_cast<HTREEITEM>(item); }

void TellNode(Native& native, ui::Event event, QTreeWidgetItem* item) {
  native.Tell({.event = event, .id = native.id, .node = NodeOf(item)});
}

}  // namespace

void CTreeCtrl::MakeNative(Native& native, Native* parent, const ui::Control& control) {
  // The widget's own drag begins with a protected call, so the plain view's template serves it too.
  auto* tree = new DragView<QTreeWidget>(native, parent->widget);
  tree->setHeaderHidden(true);
  tree->setColumnCount(1);
  tree->setUniformRowHeights(true);
  tree->setItemDelegate(new LabelDelegate(native, tree));
  tree->setEditTriggers(control.traits.editLabels
                            ? QAbstractItemView::SelectedClicked | QAbstractItemView::EditKeyPressed
                            : QAbstractItemView::NoEditTriggers);
  tree->setProperty("sorted", control.traits.sorted);
  native.Attach(tree, tree->viewport());
  QObject::connect(
      tree, &QTreeWidget::currentItemChanged, &native,
      [&native](QTreeWidgetItem* item) { TellNode(native, ui::Event::kSelect, item); });
  QObject::connect(tree, &QTreeWidget::itemExpanded, &native, [&native](QTreeWidgetItem* item) {
    if (item->childCount() == 0) TellNode(native, ui::Event::kExpand, item);
  });
  QObject::connect(
      tree, &QTreeWidget::itemDoubleClicked, &native,
      [&native](QTreeWidgetItem* item) { TellNode(native, ui::Event::kDoubleClick, item); });
}

HTREEITEM CTreeCtrl::InsertItem(const wchar_t* text, HTREEITEM parent, int image,
                                int selected_image, LPARAM data) {
  auto* tree = As<QTreeWidget>(*this);
  if (!tree) return nullptr;
  auto* item = new QTreeWidgetItem({ToQt(text)});
  item->setFlags(item->flags() | Qt::ItemIsEditable);
  item->setData(0, kData, QVariant::fromValue<qlonglong>(data));
  item->setData(0, LabelDelegate::kNode, QVariant::fromValue<void*>(item));
  QTreeWidgetItem* around = parent ? ItemOf(parent) : tree->invisibleRootItem();
  int place = around->childCount();
  if (tree->property("sorted").toBool()) {
    place = 0;
    while (place < around->childCount() &&
           QString::localeAwareCompare(around->child(place)->text(0), item->text(0)) <= 0) {
      ++place;
    }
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

void CTreeCtrl::SetItemText(HTREEITEM item, const wchar_t* text) {
  if (item) ItemOf(item)->setText(0, ToQt(text));
}

QDWString CTreeCtrl::GetItemText(HTREEITEM item) const {
  return item ? ui::FromQt(ItemOf(item)->text(0)) : QDWString();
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

void CTreeCtrl::SetItemData(HTREEITEM item, LPARAM data) {
  if (item) ItemOf(item)->setData(0, kData, QVariant::fromValue<qlonglong>(data));
}

LPARAM CTreeCtrl::GetItemData(HTREEITEM item) const {
  return item ? static_cast<LPARAM>(ItemOf(item)->data(0, kData).toLongLong()) : 0;
}

void CTreeCtrl::SetItemBold(HTREEITEM item, bool bold) {
  if (!item) return;
  QFont font = ItemOf(item)->font(0);
  font.setBold(bold);
  ItemOf(item)->setFont(0, font);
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
    if (target != marked)
      (*it)->setBackground(0, target ? QBrush(QColor(0xC9, 0xDD, 0xF2)) : QBrush());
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
  return Inner()->Tell({.event = ui::Event::kKey,
                        .id = Inner()->id,
                        .key = key,
                        .node = GetSelectedItem()}) != 0;
}

void CTreeCtrl::OnContextMenu(POINT screen) {
  Inner()->Tell({.event = ui::Event::kRightClick,
                 .id = Inner()->id,
                 .node = HitTest(ScreenToClient(screen)),
                 .point = screen});
}
