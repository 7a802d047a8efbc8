#pragma once

#include "platform/ui/controls.h"
#include "platform/ui/item_controls.h"

// A list whose columns share its width.
class CBasicListBox : public CListCtrl {
 public:
  enum { LVCFMT_LEFT, LVCFMT_RIGHT };
  int InsertColumn(int column, const wchar_t* heading, int format) {
    return CListCtrl::InsertColumn(column, heading, 0, format == LVCFMT_RIGHT);
  }
};

// A list of which several rows are dragged at once.
class QDListCtrl : public CListCtrl {
 public:
  // The selected rows that are in sight, transparent between them, for a CDragImage; no picture
  // when there are none. `origin` becomes its corner in the list.
  CBitmap CreateDragImageEx(POINT* origin = nullptr) const;
};

class CEditableList;

// The field over a cell. Enter and the loss of the keyboard keep its text, Escape drops it.
class CEditTip : public CEdit {
 public:
  explicit CEditTip(CEditableList& list) : list_(list) {}
  bool OnKeyDown(int key) override;
  void OnKillFocus() override;

 private:
  CEditableList& list_;
};

// A click on a row that was the active one before edits the cell under the mouse. The window hears
// ui::Event::kEdit, which it may refuse, and kEdited, which it must accept for the text to stay. It
// hears of no keys.
class CEditableList : public CListCtrl {
 public:
  // A limit of 0 or less is none.
  void EditSubItem(int item, int sub_item, bool digits = false, int limit = 0);
  void EndEdit(bool keep_text);
  bool IsEditing() const { return edited_row_ >= 0; }
  RECT GetSubItemRect(int item, int sub_item) const;

  bool OnLButtonUp(POINT point, int keys) override;
  bool OnKeyDown(int key) override;

 private:
  int ColumnAt(POINT point, int row) const;

  CEditTip field_{*this};
  int active_row_ = -1;
  int edited_row_ = -1;
  int edited_column_ = -1;
};

namespace ui {
constexpr Kind kBasicList{&Make<CBasicListBox>, 0};
constexpr Kind kDragList{&Make<QDListCtrl>, 0};
constexpr Kind kEditableList{&Make<CEditableList>, 0};
}  // namespace ui
