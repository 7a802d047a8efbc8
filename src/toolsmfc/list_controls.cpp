#include "toolsmfc/list_controls.h"

namespace {

constexpr int kFieldId = 100;

}  // namespace

CBitmap QDListCtrl::CreateDragImageEx(POINT* origin) const {
  constexpr COLORREF kKey = RGB(0, 255, 0);
  const RECT client = GetClientRect();
  std::vector<RECT> rows;
  RECT all{client.right, client.bottom, 0, 0};
  for (int row = GetNextSelected(); row >= 0; row = GetNextSelected(row)) {
    RECT place = GetItemRect(row);
    if (place.top < 0 || place.bottom > client.bottom) continue;
    place.left = std::max(place.left, 0);
    place.right = std::min(place.right, client.right);
    rows.push_back(place);
    all = {std::min(all.left, place.left), std::min(all.top, place.top),
           std::max(all.right, place.right), std::max(all.bottom, place.bottom)};
  }
  if (rows.empty()) return {};
  if (origin) *origin = {all.left, all.top};
  const CBitmap shown = Grab();
  CBitmap image(all.Width(), all.Height(), kKey);
  for (const RECT& row : rows) {
    CDC(image).DrawBitmap(row.left - all.left, row.top - all.top, shown.Part(row));
  }
  return image.WithKey(kKey);
}

bool CEditTip::OnKeyDown(int key) {
  if (key != VK_RETURN && key != VK_ESCAPE) return false;
  list_.EndEdit(key == VK_RETURN);
  list_.SetFocus();
  return true;
}

void CEditTip::OnKillFocus() { list_.EndEdit(true); }

RECT CEditableList::GetSubItemRect(int item, int sub_item) const {
  RECT cell = GetItemRect(item);
  for (int column = 0; column < sub_item; ++column) cell.left += GetColumnWidth(column);
  cell.right = cell.left + GetColumnWidth(sub_item);
  return cell;
}

int CEditableList::ColumnAt(POINT point, int row) const {
  for (int column = 0; GetColumnWidth(column) > 0; ++column) {
    if (GetSubItemRect(row, column).Contains(point)) return column;
  }
  return -1;
}

void CEditableList::EditSubItem(int item, int sub_item, bool digits, int limit) {
  EndEdit(true);
  RECT cell = GetSubItemRect(item, sub_item);
  cell.top -= 1;
  cell.bottom += 2;
  field_.CreateChild(
      this, {kFieldId, ui::kEdit, {}, {.limit = std::max(limit, 0), .digits = digits}}, cell);
  field_.DisableContextMenu();
  field_.SetFont(GetFont());
  field_.SetWindowText(GetItemText(item, sub_item));
  field_.SetSel(0, -1);
  field_.SetFocus();
  edited_row_ = item;
  edited_column_ = sub_item;
}

void CEditableList::EndEdit(bool keep_text) {
  const int row = std::exchange(edited_row_, -1);  // first: the field loses the keyboard below
  if (row < 0) return;
  const QDWString text = field_.GetWindowText();
  field_.DestroyWindow();
  if (keep_text && TellParent({.event = ui::Event::kEdited,
                               .id = GetDlgCtrlID(),
                               .item = row,
                               .column = edited_column_,
                               .text = text})) {
    SetItemText(row, edited_column_, text);
  }
}

bool CEditableList::OnLButtonUp(POINT point, int) {
  const int row = HitTest(point);
  const int column = ColumnAt(point, row);
  if (std::exchange(active_row_, row) != row || row < 0 || column < 0) return false;
  if (!TellParent(
          {.event = ui::Event::kEdit, .id = GetDlgCtrlID(), .item = row, .column = column})) {
    EditSubItem(row, column);
  }
  return false;
}

bool CEditableList::OnKeyDown(int) {
  ui::Post(Handle(), [this] {  // once the key has moved the selection
    if (GetNextSelected() >= 0) active_row_ = GetNextSelected();
  });
  return false;
}
