#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "platform/ui/controls.h"
#include "platform/ui/dialog.h"
#include "platform/ui/drag_image.h"
#include "platform/ui/item_controls.h"
#include "tools/xml/xml_nodes.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/list_controls.h"

// What the dialogs of this folder share: lists whose rows stand for nodes, the buttons and keys
// that go with a list, and dragging.

// Adds a row for the node, with a text for each column; returns its place.
int AddRow(CListCtrl& list, const XmlNode* node, int image, std::initializer_list<QDWString> texts);
// A row with the name, the picture and the type of a driver's node.
int AddDriverRow(CListCtrl& list, const XmlNode* driver, bool with_type = true);
XmlNode* NodeOfRow(const CListCtrl& list, int row);
// In the order of the rows.
std::vector<XmlNode*> SelectedNodes(const CListCtrl& list);
// Null unless exactly one row is selected.
XmlNode* OnlySelected(const CListCtrl& list);

// Pictures of the program, of one size, in this order.
CImageList Pictures(std::initializer_list<int> numbers, int size = 16);
CImageList DevicePictures();

// The ids of a list and of its buttons; 0 for one that it has not.
struct ListButtons {
  int list, add, modify, remove;
};
// The list in a group box, with its buttons below it.
ui::Cell ListInBox(int box, const ListButtons& buttons);

class QDListsDialog : public CDialog {
 public:
  using CDialog::CDialog;

  // The end of a dialog that keeps a flag: OK without a change is a cancel. Escape ends a drag.
  void OnOK() override;
  void OnCancel() override;
  bool OnMouseMove(POINT point, int keys) override;
  bool OnLButtonUp(POINT point, int keys) override;
  void OnCaptureChanged() override { EndDrag(); }

 protected:
  // Insert, a double click and Delete in the list press these buttons.
  void BindKeys(const ListButtons& buttons);
  // To modify takes one selected row, to remove at least one.
  void EnableButtons(const ListButtons& buttons, bool usable = true);
  // A key in such a list that is none of those; true keeps it from the list.
  virtual bool OnListKey(int /*list*/, int /*key*/) { return false; }
  CListCtrl& List(int id) const { return Item<CListCtrl>(id); }

  // Something that the user drags from one control to another.
  struct Drag {
    CBitmap picture;
    bool can_copy = false;  // with Ctrl
    // The mouse is at that point of the screen: marks what lies there if it takes the drop, and
    // says whether it does.
    std::function<bool(POINT)> hover;
    std::function<void(bool copy)> drop;  // where it hovered last
    std::function<void()> unmark;
  };
  void BeginDrag(Drag drag);

  // Not while something is dragged: Escape only ends that.
  bool IsModified() const { return modified_ && !drag_; }

  bool modified_ = false;

 private:
  void Press(int button);
  void EndDrag();

  std::optional<Drag> drag_;
  std::optional<CDragImage> dragged_;  // shows its picture
};
