#include "administration/lists_dialog.h"

#include "imagesupport/device_images.h"
#include "platform/ui/message_box.h"
#include "support/meridane_setup.h"
#include "system/device_nodes.h"
#include "tools/format.h"

int AddRow(CListCtrl& list, const XmlNode* node, int image,
           std::initializer_list<QDWString> texts) {
  const int row = list.InsertItem(-1, *texts.begin(), image, reinterpret_cast<LPARAM>(node));
  for (int column = 1; column < std::ssize(texts); ++column) {
    list.SetItemText(row, column, texts.begin()[column]);
  }
  return row;
}

int AddDriverRow(CListCtrl& list, const XmlNode* driver, bool with_type) {
  const int type = QDMeridaneSetup::DriverIndex(DriverTypeOf(*driver));
  const int row = AddRow(list, driver, type, {driver->Value(L"Name")});
  if (with_type) list.SetItemText(row, 1, QDMeridaneSetup::Get().DriverName(type));
  return row;
}

XmlNode* NodeOfRow(const CListCtrl& list, int row) {
  return reinterpret_cast<XmlNode*>(list.GetItemData(row));
}

std::vector<XmlNode*> SelectedNodes(const CListCtrl& list) {
  std::vector<XmlNode*> nodes;
  for (int row = -1; (row = list.GetNextSelected(row)) >= 0;) nodes.push_back(NodeOfRow(list, row));
  return nodes;
}

XmlNode* OnlySelected(const CListCtrl& list) {
  return list.GetSelectedCount() == 1 ? NodeOfRow(list, list.GetNextSelected()) : nullptr;
}

CImageList Pictures(std::initializer_list<int> numbers, int size) {
  CImageList pictures(size, size);
  for (const int number : numbers) {
    if (pictures.Add(CBitmap::Load(number)) < 0) pictures.AddEmpty();
  }
  return pictures;
}

CImageList DevicePictures() {
  CImageList pictures;
  CreateDevicesImageList(pictures);
  return pictures;
}

ui::Cell ListInBox(int box, const ListButtons& buttons) {
  using namespace ui;
  return Box(box,
             {Put(buttons.list), Row{Put(buttons.add), Put(buttons.modify), Put(buttons.remove)}});
}

void QDListsDialog::OnOK() {
  if (!drag_) EndDialog(modified_ ? IDOK : IDCANCEL);
}

void QDListsDialog::OnCancel() { drag_ ? EndDrag() : CDialog::OnCancel(); }

void QDListsDialog::Press(int button) {
  const CWnd* item = button ? GetDlgItem(button) : nullptr;
  if (item && item->IsWindowEnabled()) SendMessage(WM_COMMAND, button);
}

void QDListsDialog::BindKeys(const ListButtons& buttons) {
  On(ui::Event::kKey, buttons.list, [this, buttons](const ui::Notice& notice) -> LRESULT {
    if (notice.key != VK_INSERT && notice.key != VK_DELETE) {
      return OnListKey(buttons.list, notice.key);
    }
    Press(notice.key == VK_INSERT ? buttons.add : buttons.remove);
    return 1;
  });
  On(ui::Event::kDoubleClick, buttons.list, [this, buttons](const ui::Notice&) -> LRESULT {
    Press(buttons.modify);
    return 0;
  });
}

void QDListsDialog::EnableButtons(const ListButtons& buttons, bool usable) {
  const int selected = usable ? List(buttons.list).GetSelectedCount() : 0;
  EnableDlgItem(buttons.add, usable);
  if (buttons.modify) EnableDlgItem(buttons.modify, selected == 1);
  EnableDlgItem(buttons.remove, selected > 0);
}

void QDListsDialog::BeginDrag(Drag drag) {
  drag_ = std::move(drag);
  dragged_.emplace(drag_->picture);
  SetCapture();
}

bool QDListsDialog::OnMouseMove(POINT point, int keys) {
  constexpr int kCopyCursor = 1015;
  if (!drag_) return false;
  dragged_->DragMove(ClientToScreen(point));
  if (!drag_->hover(ClientToScreen(point))) {
    SetCursor(ui::Cursor::kNo);
  } else if (drag_->can_copy && (keys & MK_CONTROL)) {
    SetCursor(CBitmap::Load(kCopyCursor));
  } else {
    SetCursor(ui::Cursor::kArrow);
  }
  return true;
}

bool QDListsDialog::OnLButtonUp(POINT point, int keys) {
  if (!drag_) return false;
  const Drag drag = *drag_;
  const bool taken = drag.hover(ClientToScreen(point));
  EndDrag();
  if (taken) drag.drop(drag.can_copy && (keys & MK_CONTROL));
  return true;
}

void QDListsDialog::EndDrag() {
  if (!drag_) return;
  drag_->unmark();
  drag_.reset();
  ReleaseCapture();
  dragged_.reset();
  SetCursor(ui::Cursor::kArrow);
}
