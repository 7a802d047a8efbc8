#include "events/ui/element_list.h"

#include "platform/ui/application.h"
#include "tools/format.h"

ElementList::ElementList(Order order, int picture, std::vector<int> shares)
    : order_(order), picture_(picture), shares_(std::move(shares)) {}

void ElementList::OnCreate() {
  if (!picture_) return;
  CImageList images;
  images.Add(CBitmap::Load(picture_));
  SetImageList(images);
}

void ElementList::OnSize(int width, int height) {
  CListCtrl::OnSize(width, height);
  for (int column = 0; column < std::ssize(shares_); ++column) {
    if (shares_[column]) SetColumnWidth(column, std::max(width * shares_[column] / 100, 1));
  }
}

void ElementList::Show(Rows rows) {
  rows_ = std::move(rows);
  if (order_ == kNumbered) {
    for (Row& row : rows_) row.cells.insert(row.cells.begin(), QDFormat(L"%d", row.number));
  }
  SortAndFill();
}

int ElementList::Compare(const Row& a, const Row& b, int column) const {
  if (order_ == kNumbered && column == 0) return a.number - b.number;
  return column < std::ssize(a.cells) ? CompareNoCase(a.cells[column], b.cells[column]) : 0;
}

void ElementList::SortAndFill() {
  const CWaitCursor waiting;
  std::ranges::stable_sort(rows_, [this](const Row& a, const Row& b) {
    int order = Compare(a, b, sort_column_);
    if (order == 0) order = Compare(a, b, sort_column_ == 0 ? 1 : 0);
    return descending_ ? order > 0 : order < 0;
  });
  DeleteAllItems();
  for (const Row& row : rows_) {
    const int line = InsertItem(-1, row.cells[0], picture_ ? row.image : -1);
    for (int column = 1; column < std::ssize(row.cells); ++column) {
      SetItemText(line, column, row.cells[column]);
    }
  }
  TellParent({.event = ui::Event::kItem, .id = GetDlgCtrlID()});
}

bool ElementList::OnReflect(const ui::Notice& notice, LRESULT&) {
  if (notice.event != ui::Event::kHeader || order_ == kAscending) return false;
  descending_ = notice.column == sort_column_ && !descending_;
  sort_column_ = notice.column;
  SortAndFill();
  return true;
}

std::vector<QDWString> ElementList::Names() const {
  std::vector<QDWString> names;
  for (const Row& row : rows_) names.push_back(row.cells[0]);
  return names;
}

std::vector<XmlNode*> ElementList::SelectedElements() const {
  std::vector<XmlNode*> elements;
  for (int row = -1; (row = GetNextSelected(row)) >= 0;) elements.push_back(rows_[row].element);
  return elements;
}

const ElementList::Row* ElementList::OnlySelected() const {
  const int row = GetNextSelected();
  return row >= 0 && GetNextSelected(row) < 0 ? &rows_[row] : nullptr;
}

void ElementList::SelectRow(int row) {
  Select(row);
  EnsureVisible(row);
}

void ElementList::SelectElement(const XmlNode* element) {
  const auto found = std::ranges::find(rows_, element, &Row::element);
  if (found != rows_.end()) SelectRow(static_cast<int>(found - rows_.begin()));
}
