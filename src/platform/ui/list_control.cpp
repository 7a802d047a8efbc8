#include <QtGui/QStandardItemModel>
#include <QtWidgets/QHeaderView>
#include <QtWidgets/QListView>
#include <QtWidgets/QTreeView>

#include "platform/ui/item_views.h"

using namespace ui;

namespace {

QAbstractItemView* View(const CWnd& window) { return As<QAbstractItemView>(window); }

QStandardItemModel* Model(const CWnd& window) {
  QAbstractItemView* view = View(window);
  return view ? static_cast<QStandardItemModel*>(view->model()) : nullptr;
}

QStandardItem* CellAt(const CWnd& window, int row, int column = 0) {
  QStandardItemModel* model = Model(window);
  return model ? model->item(row, column) : nullptr;
}

void TellItem(Native& native, Event event, const QModelIndex& index) {
  if (!index.isValid()) return;
  native.Tell({.event = event, .id = native.id, .item = index.row(), .column = index.column()});
}

// Each row by itself: first those that lost their selection.
void TellSelection(Native& native, const QItemSelection& selected,
                   const QItemSelection& deselected) {
  const auto tell = [&native](const QItemSelection& rows, bool now_selected) {
    for (const QModelIndex& index : rows.indexes()) {
      if (index.column() != 0) continue;
      native.Tell(
          {.event = Event::kItem, .id = native.id, .item = index.row(), .selected = now_selected});
    }
  };
  tell(deselected, false);
  tell(selected, true);
}

}  // namespace

void CListCtrl::MakeNative(Native& native, Native* parent, const Control& control) {
  const Traits& traits = control.traits;
  QAbstractItemView* view = nullptr;
  if (control.kind.look) {
    auto* icons = new DragView<QListView>(native, parent->widget);
    icons->setViewMode(QListView::IconMode);
    icons->setResizeMode(QListView::Adjust);
    icons->setMovement(QListView::Static);
    icons->setDragEnabled(true);  // static icons have it off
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
      native.Tell({.event = Event::kHeader, .id = native.id, .column = column});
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
    const ListColumn& column = traits.columns[i];
    InsertColumn(i, CaptionText(column.title), column.width, column.right);
  }
  QObject::connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, &native,
                   [&native](const QItemSelection& selected, const QItemSelection& deselected) {
                     TellSelection(native, selected, deselected);
                   });
  QObject::connect(
      view, &QAbstractItemView::doubleClicked, &native,
      [&native](const QModelIndex& index) { TellItem(native, Event::kDoubleClick, index); });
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
    place = SortedPlace(model->rowCount(), added,
                        [model](int row) { return model->item(row)->text(); });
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
  return cell ? FromQt(cell->text()) : QDWString();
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

void CListCtrl::SelectDropTarget(int target) {
  QStandardItemModel* model = Model(*this);
  for (int row = 0; row < GetItemCount(); ++row) {
    for (int column = 0; column < model->columnCount(); ++column) {
      QStandardItem* cell = model->item(row, column);
      const bool marked = cell && cell->background().style() != Qt::NoBrush;
      if (cell && marked != (row == target)) cell->setBackground(DropBrush(!marked));
    }
  }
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
  if (auto* icons = As<QListView>(*this)) {
    icons->setGridSize(icons->iconSize() + QSize(32, 3 * icons->fontMetrics().height()));
  }
  for (int row = 0; row < GetItemCount(); ++row) SetItemImage(row, GetItemImage(row));
}

int CListCtrl::AddImage(const CBitmap& image) { return images_.Add(image); }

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
  return FromQt(place.translated(view->viewport()->pos()));
}

int CListCtrl::HitTest(POINT point) const {
  const QAbstractItemView* view = View(*this);
  return view ? view->indexAt(ToQt(point) - view->viewport()->pos()).row() : -1;
}

bool CListCtrl::OnKeyDown(int key) {
  return Inner()->Tell(
             {.event = Event::kKey, .id = Inner()->id, .item = GetFocusedRow(), .key = key}) != 0;
}

void CListCtrl::OnContextMenu(POINT screen) {
  Inner()->Tell({.event = Event::kRightClick,
                 .id = Inner()->id,
                 .item = HitTest(ScreenToClient(screen)),
                 .point = screen});
}
