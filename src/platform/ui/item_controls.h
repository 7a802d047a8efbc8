#pragma once

#include "platform/ui/wnd.h"

// Controls that hold items: tabs, lists and trees.

class CTabCtrl : public CWnd {
 public:
  int InsertItem(int index, const wchar_t* text, int image = -1);
  void DeleteItem(int index);
  void DeleteAllItems();
  int GetItemCount() const;
  int GetCurSel() const;
  void SetCurSel(int index);  // tells nobody
  void SetImageList(const CImageList& images);
  RECT GetItemRect(int index) const;
  // Where the pages lie, in this control's client area: below the tabs, inside the edge.
  RECT PageRect() const;

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;

 private:
  CImageList images_;
};

// Rows with columns. Every change of a row's selection is told by itself.
class CListCtrl : public CWnd {
 public:
  // `width` in pixels; 0: the column shares what the others leave.
  int InsertColumn(int index, const wchar_t* title, int width, bool right = false);
  void SetColumnWidth(int column, int width);
  int GetColumnWidth(int column) const;

  // A sorted list puts the row in its place; returns its index.
  int InsertItem(int index, const wchar_t* text, int image = -1, LPARAM data = 0);
  void SetItemText(int row, int column, const wchar_t* text);
  QDWString GetItemText(int row, int column = 0) const;
  void SetItemImage(int row, int image);
  int GetItemImage(int row) const;
  void SetItemData(int row, LPARAM data);
  LPARAM GetItemData(int row) const;
  void DeleteItem(int row);
  void DeleteAllItems();
  int GetItemCount() const;
  int FindItemData(LPARAM data) const;
  int FindItem(const wchar_t* text) const;  // whole text without regard to case, first column

  bool IsSelected(int row) const;
  void Select(int row, bool select = true);
  int GetSelectedCount() const;
  // The first selected row after that one, -1 at the end.
  int GetNextSelected(int after = -1) const;
  int GetFocusedRow() const;
  void SetFocusedRow(int row);
  void EnsureVisible(int row);
  void SelectDropTarget(int row);  // marks where a drag would end; -1: nowhere

  // Negative when the first comes first; rows are given by their data.
  void SortItems(const std::function<int(LPARAM, LPARAM)>& compare);
  void SetImageList(const CImageList& images);
  int AddImage(const CBitmap& image);  // to the list's own copy of them; returns its index
  void SetGridLines(bool show);
  // Edits a cell in place; the end is told as ui::Event::kEdited.
  void EditLabel(int row, int column = 0);
  RECT GetItemRect(int row) const;
  int HitTest(POINT point) const;

  bool OnKeyDown(int key) override;
  void OnContextMenu(POINT screen) override;

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;

 private:
  CImageList images_;
};

class CTreeCtrl : public CWnd {
 public:
  // Below the parent (null: at the top), after the others; a sorted tree puts it in its place.
  HTREEITEM InsertItem(const wchar_t* text, HTREEITEM parent = nullptr, int image = -1,
                       int selected_image = -1, LPARAM data = 0);
  void DeleteItem(HTREEITEM item);
  void DeleteAllItems();
  // Shows that an item can be opened although it has no children yet: ui::Event::kExpand fills it.
  void SetHasChildren(HTREEITEM item, bool has);

  QDWString GetItemText(HTREEITEM item) const;
  void SetItemImage(HTREEITEM item, int image, int selected_image = -1);
  int GetItemImage(HTREEITEM item) const;
  LPARAM GetItemData(HTREEITEM item) const;

  HTREEITEM GetRootItem() const;
  HTREEITEM GetChildItem(HTREEITEM item) const;
  HTREEITEM GetNextSiblingItem(HTREEITEM item) const;
  HTREEITEM GetParentItem(HTREEITEM item) const;

  HTREEITEM GetSelectedItem() const;
  void SelectItem(HTREEITEM item);  // null: nothing selected
  void SelectDropTarget(HTREEITEM item);
  void Expand(HTREEITEM item, bool open = true);
  bool IsExpanded(HTREEITEM item) const;
  void EnsureVisible(HTREEITEM item);
  void EditLabel(HTREEITEM item);
  RECT GetItemRect(HTREEITEM item) const;
  HTREEITEM HitTest(POINT point) const;
  void SortChildren(HTREEITEM parent);
  void SetImageList(const CImageList& images);

  bool OnKeyDown(int key) override;
  void OnContextMenu(POINT screen) override;

 protected:
  void MakeNative(ui::Native& native, ui::Native* parent, const ui::Control& control) override;

 private:
  CImageList images_;
};

namespace ui {
constexpr Kind kTabs{&Make<CTabCtrl>, 0};
constexpr Kind kList{&Make<CListCtrl>, 0};
constexpr Kind kIconList{&Make<CListCtrl>, 1};  // large pictures with a caption below
constexpr Kind kTree{&Make<CTreeCtrl>, 0};
}  // namespace ui
