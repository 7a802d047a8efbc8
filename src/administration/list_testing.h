#pragma once

#include "platform/system/text/text.h"
#include "platform/ui/item_controls.h"
#include "platform/ui/testing/script.h"

// For tests of the dialogs that have lists and trees.

// The first two columns of each row: "Main Arvel|Pump Arvel|".
inline std::string Rows(ui::User& user, int id) {
  const CListCtrl& list = user.Window().Item<CListCtrl>(id);
  std::string text;
  for (int row = 0; row < list.GetItemCount(); ++row) {
    const QDWString second = list.GetItemText(row, 1);
    text += WideToUtf8(Format(L"%s%s%s|", list.GetItemText(row).Text(),
                              second.IsEmpty() ? L"" : L" ", second.Text()));
  }
  return text;
}

inline void PressIn(ui::User& user, int id, int key, int modifiers = 0) {
  user.Window().GetDlgItem(id)->SetFocus();
  user.Press(key, modifiers);
}

// The item that these names lead to from the root; null when there is none.
inline HTREEITEM Node(ui::User& user, int id, const std::vector<const wchar_t*>& path) {
  const CTreeCtrl& tree = user.Window().Item<CTreeCtrl>(id);
  HTREEITEM item = tree.GetRootItem();
  for (const wchar_t* name : path) {
    item = tree.GetChildItem(item);
    while (item && tree.GetItemText(item) != name) item = tree.GetNextSiblingItem(item);
  }
  return item;
}

inline POINT Within(const RECT& row) { return {row.left + 30, (row.top + row.bottom) / 2}; }
inline POINT RowPoint(ui::User& user, int id, int row) {
  return Within(user.Window().Item<CListCtrl>(id).GetItemRect(row));
}
inline POINT NodePoint(ui::User& user, int id, const std::vector<const wchar_t*>& path) {
  return Within(user.Window().Item<CTreeCtrl>(id).GetItemRect(Node(user, id, path)));
}

// With the mouse, from a point of one control to a point of another.
inline void Drag(ui::User& user, int from, POINT start, int to, POINT end, int keys = 0) {
  CWnd& window = user.Window();
  user.MouseDown(from, start);
  for (const int step : {1, 30}) user.MouseMove(from, {start.x + step, start.y});
  const POINT target = window.ScreenToClient(window.GetDlgItem(to)->ClientToScreen(end));
  user.MouseMove(0, target, MK_LBUTTON | keys);
  user.MouseUp(0, target, keys);
}
