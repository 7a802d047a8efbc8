#include "imagelibrary/image_library_dialog.h"

#include "imagelibrary/image_preview.h"
#include "platform/ui/application.h"
#include "platform/ui/common_dialogs.h"
#include "platform/ui/menu.h"
#include "platform/ui/message_box.h"
#include "tools/identifiers.h"
#include "tools/paths.h"
#include "tools/texts/string_table.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/arrange.h"
#include "toolsmfc/image_button.h"

namespace {

using namespace ui;

enum {
  kMenuAddCategory = 1574,
  kMenuRemoveCategory = 1575,
  kMenuAddImage = 1576,
  kMenuRemoveImage = 1577,
  kBox = 5658,
  kImages = 5659,
  kCategories = 5676,
  kAddCategory = 5677,
  kRemoveCategory = 5679,
  kAddImage = 5680,
  kRemoveImage = 5682,
};
constexpr Control kKeepingControls[] = {
    {kBox, kGroupBox, Text(33125)},
    {kCategories, kTree, {}, {.sorted = true, .editLabels = true}},
    {kAddCategory, kImageButton, Text(34223), {.image = 152}},
    {kRemoveCategory, kImageButton, Text(34224), {.image = 153}},
    {kImages, kIconList, {}, {.multiple = true}},
    {kAddImage, kImageButton, Text(34226), {.image = 152}},
    {kRemoveImage, kImageButton, Text(34227), {.image = 153}},
    {IDCANCEL, kImageButton, Text(419), {.image = 95}},
};
constexpr Control kChoosingControls[] = {
    {kBox, kGroupBox, Text(33899)},
    {kCategories, kTree, {}, {.sorted = true}},
    {kImages, kIconList},
    {IDOK, kImageButton, Text(311), {.image = 73, .isDefault = true}},
    {IDCANCEL, kImageButton, Text(312), {.image = 72}},
};
constexpr Template kKeepingDialog{{520, 324}, kMaximiseFrame, kKeepingControls, Text(33124)};
constexpr Template kChoosingDialog{{480, 324}, kMaximiseFrame, kChoosingControls, Text(32089)};

enum Picture { kFolder = 103, kOpenFolder = 104, kPlaceholder = 207, kCopyCursor = 1015 };
enum Timer { kThumbnailTimer = 1234, kDragTimer };

bool AskImageFile(CWnd* parent, QDWString& path) {
  constexpr std::pair<int, const wchar_t*> kKinds[] = {
      {697_text, L"*.bmp"},
      {32123_text, L"*.jpg"},
      {32125_text, L"*.pcx"},
      {32124_text, L"*.png"},
      {32126_text, L"*.tga"},
      {32127_text, L"*.tif"},
      {32128_text, L"*.bmp;*.gif;*.jpg;*.pcx;*.png;*.tga;*.tif"},
  };
  QDWString names[std::size(kKinds)];
  std::vector<FileKind> kinds;
  for (const auto& [text, patterns] : kKinds) {
    kinds.push_back({QDLoadString(text, names[kinds.size()]), patterns});
  }
  kinds.back().chosen = true;
  return AskOpenFile(parent, QDLoadString(32411), kinds, path);
}

// What follows the mouse for a category.
CBitmap CategoryPicture(const QDWString& name) {
  CBitmap picture(CFont().TextSize(name).cx + 26, 18, SystemColour(Colour::kWindow));
  {
    CDC dc(picture);
    dc.DrawKeyed(1, 1, CBitmap::Load(kFolder));
    dc.TextOut(21, 2, name);
  }
  return picture;
}

}  // namespace

CDlgManagerImage::CDlgManagerImage(CWnd* parent, bool selection_mode, const wchar_t* initial_image)
    : CDialog(selection_mode ? kChoosingDialog : kKeepingDialog, parent),
      selection_mode_(selection_mode),
      initial_(initial_image) {
  Bind(kCategories, tree_);
  Bind(kImages, list_);
  OnSelect(kCategories, &CDlgManagerImage::UpdateImageList);
  OnItem(kImages, &CDlgManagerImage::UpdateButtons);
  OnDoubleClick(kImages, &CDlgManagerImage::OnOpenImage);
  if (!selection_mode) BindEditing();
}

void CDlgManagerImage::BindEditing() {
  using Self = CDlgManagerImage;
  for (const int id : {kAddCategory, kMenuAddCategory}) OnClick(id, &Self::AddCategory);
  for (const int id : {kRemoveCategory, kMenuRemoveCategory}) OnClick(id, &Self::RemoveCategory);
  for (const int id : {kAddImage, kMenuAddImage}) OnClick(id, &Self::AddImage);
  for (const int id : {kRemoveImage, kMenuRemoveImage}) OnClick(id, &Self::RemoveImage);
  for (const int id : {kCategories, kImages}) {
    On(Event::kKey, id, &Self::OnKey);
    On(Event::kRightClick, id, &Self::OnMenu);
    On(Event::kDrag, id, &Self::BeginDrag);
  }
  On(Event::kEdit, kCategories,
     [this](const Notice& notice) -> LRESULT { return !IsSubCategory(notice.node); });
  On(Event::kEdited, kCategories, &Self::OnCategoryEdited);
}

bool CDlgManagerImage::GetSelectedImage(CxImage& picture, QDWString& name) const {
  picture = QDImageLibrary::ReadImage(selected_);
  name = picture.IsValid() ? selected_ : QDWString();
  return picture.IsValid();
}

bool CDlgManagerImage::OnInitDialog() {
  selected_.Empty();
  CImageList folders;
  for (const int picture : {kFolder, kOpenFolder}) folders.Add(CBitmap::Load(picture));
  tree_.SetImageList(folders);
  Layout();
  HTREEITEM root = UpdateTreeNode(library_.Root(), nullptr);
  tree_.Expand(root);
  HTREEITEM found = FindImage(root, initial_);
  tree_.SelectItem(found ? found : root);
  tree_.EnsureVisible(found);
  SelectImage(initial_);
  return true;
}

void CDlgManagerImage::Layout() {
  const Cell categories = Column{Put(kCategories), Row{Put(kAddCategory), Put(kRemoveCategory)}};
  const Cell images = Column{Put(kImages), Row{Put(kAddImage), Put(kRemoveImage)}};
  Arrange(*this, Column{Box(kBox, {Row{Sized(selection_mode_ ? 30 : 40, categories), images}}),
                        OkCancel()});
  SetMinimumSize({320, 200});
}

XmlNode& CDlgManagerImage::Category(HTREEITEM item) const {
  return *reinterpret_cast<XmlNode*>(tree_.GetItemData(item));
}

HTREEITEM CDlgManagerImage::UpdateTreeNode(XmlNode& category, HTREEITEM parent) {
  const QDWString name = parent ? category.Value(L"name") : L"/";
  if (name.IsEmpty()) return nullptr;
  HTREEITEM item = tree_.InsertItem(name, parent, 0, 1, reinterpret_cast<LPARAM>(&category));
  for (XmlNode* inner : QDImageLibrary::SubCategories(category)) UpdateTreeNode(*inner, item);
  return item;
}

void CDlgManagerImage::ShowNewCategory(XmlNode& category, HTREEITEM parent) {
  HTREEITEM item = UpdateTreeNode(category, parent);
  tree_.Expand(parent);
  tree_.SelectItem(item);
}

// The category itself first, then those below it from the last to the first.
HTREEITEM CDlgManagerImage::FindImage(HTREEITEM below, const QDWString& name) const {
  if (QDImageLibrary::Lists(Category(below), name)) return below;
  HTREEITEM found = nullptr;
  for (HTREEITEM item = tree_.GetChildItem(below); item; item = tree_.GetNextSiblingItem(item)) {
    if (HTREEITEM inner = FindImage(item, name)) found = inner;
  }
  return found;
}

void CDlgManagerImage::UpdateImageList() {
  list_.DeleteAllItems();
  CImageList thumbnails(QDImageLibrary::kThumbnailSide, QDImageLibrary::kThumbnailSide);
  thumbnails.Add(CBitmap::Load(kPlaceholder));
  list_.SetImageList(thumbnails);
  if (HTREEITEM category = tree_.GetSelectedItem()) {
    for (const QDWString& name : QDImageLibrary::Images(Category(category))) {
      list_.InsertItem(-1, name, 0);
    }
  }
  thumbnails_ = 0;
  SetTimer(kThumbnailTimer, 10);
  UpdateButtons();
}

// One at a time, so that a large category shows at once.
void CDlgManagerImage::LoadNextThumbnail() {
  if (thumbnails_ >= list_.GetItemCount()) return KillTimer(kThumbnailTimer);
  const int row = thumbnails_++;
  const int image = list_.AddImage(QDImageLibrary::ReadThumbnail(list_.GetItemText(row)));
  if (image >= 0) list_.SetItemImage(row, image);
}

void CDlgManagerImage::OnTimer(int id) {
  if (id == kThumbnailTimer) return LoadNextThumbnail();
  if (!HasFocus()) return EndDrag();  // another window has come forward
  UpdateCursor(IsKeyDown(VK_CONTROL));
}

void CDlgManagerImage::UpdateButtons() {
  HTREEITEM category = tree_.GetSelectedItem();
  EnableDlgItem(IDOK, list_.GetSelectedCount() == 1);
  EnableDlgItem(kAddCategory, category);
  EnableDlgItem(kRemoveCategory, IsSubCategory(category));
  EnableDlgItem(kAddImage, category);
  EnableDlgItem(kRemoveImage, list_.GetNextSelected() >= 0);
}

void CDlgManagerImage::SelectImage(const QDWString& name) {
  const int row = list_.FindItem(name);
  list_.Select(row);
  list_.EnsureVisible(row);
}

std::vector<QDWString> CDlgManagerImage::SelectedImages() const {
  std::vector<QDWString> names;
  for (int row = list_.GetNextSelected(); row >= 0; row = list_.GetNextSelected(row)) {
    names.push_back(list_.GetItemText(row));
  }
  return names;
}

void CDlgManagerImage::OnOpenImage() {
  if (selection_mode_) return OnOK();
  const QDWString name = list_.GetItemText(list_.GetNextSelected());
  const CxImage picture = (CWaitCursor(), QDImageLibrary::ReadImage(name));
  if (picture.IsValid()) CDlgManagerImageVisualize(this, name, &picture).DoModal();
}

void CDlgManagerImage::OnOK() {
  if (!selection_mode_) return;
  selected_ = list_.GetItemText(list_.GetNextSelected());
  if (!selected_.IsEmpty()) EndDialog(IDOK);
}

void CDlgManagerImage::OnCancel() {
  if (drag_) return;
  while (!library_.Save() &&
         AfxMessageBox(61801_text, MB_RETRYCANCEL | MB_ICONWARNING, this) == IDRETRY) {
  }
  EndDialog(library_.HasChanged() ? IDOK : IDCANCEL);
}

void CDlgManagerImage::OnDestroy() {
  EndDrag();
  library_.Save();  // when the program ends it
}

void CDlgManagerImage::AddCategory() {
  HTREEITEM parent = tree_.GetSelectedItem();
  if (!parent) return;
  ShowNewCategory(library_.AddCategory(Category(parent), QDLoadString(34223)), parent);
  tree_.EditLabel(tree_.GetSelectedItem());
}

// What follows the edit waits until its field has closed.
bool CDlgManagerImage::OnCategoryEdited(const Notice& notice) {
  const QDWString name = notice.text;
  HTREEITEM item = notice.node;
  HTREEITEM parent = tree_.GetParentItem(item);
  if (name.IsEmpty() || name == Category(item).Value(L"name")) return false;
  const bool valid = IsValidId(name, true);
  if (valid && !QDImageLibrary::SubCategory(Category(parent), name)) {
    library_.RenameCategory(Category(item), name);
    Post(Handle(), [this, parent] { tree_.SortChildren(parent); });
    return true;
  }
  Post(Handle(), [this, valid, item] {
    AfxMessageBox(valid ? 34228_text : 32764_text, MB_OK | MB_ICONWARNING, this);
    if (!valid) return;
    tree_.SelectItem(item);
    tree_.EditLabel(item);
  });
  return false;
}

void CDlgManagerImage::RemoveCategory() {
  HTREEITEM item = tree_.GetSelectedItem();
  if (!IsSubCategory(item) || !Confirm(this, 34225_text)) return;
  tree_.SelectItem(tree_.GetParentItem(item));
  DeleteCategory(item);
}

void CDlgManagerImage::DeleteCategory(HTREEITEM item) {
  library_.RemoveCategory(Category(tree_.GetParentItem(item)), Category(item));
  tree_.DeleteItem(item);
}

void CDlgManagerImage::AddImage() {
  HTREEITEM category = tree_.GetSelectedItem();
  QDWString path, name, folder;
  if (!category || !AskImageFile(this, path)) return;
  ExtractNameFromPath(path, name, folder);
  if (QDImageLibrary::Exists(name) && !Confirm(this, 33842_text)) return;
  if (const int fault = (CWaitCursor(), library_.Import(path, name, Category(category)))) {
    AfxMessageBox(fault, MB_OK | MB_ICONWARNING, this);
    return;
  }
  UpdateImageList();
  SelectImage(name);
}

void CDlgManagerImage::RemoveImage() {
  if (list_.GetNextSelected() < 0 || !Confirm(this, 33898_text)) return;
  int last = 0;
  for (int row = 0; (row = list_.GetNextSelected()) >= 0; last = row) {
    library_.Unlist(Category(tree_.GetSelectedItem()), list_.GetItemText(row));
    list_.DeleteItem(row);
    if (row < thumbnails_) --thumbnails_;
  }
  list_.Select(std::min(last, list_.GetItemCount() - 1));
  UpdateButtons();
}

bool CDlgManagerImage::OnKey(const Notice& notice) {
  if (drag_) return true;
  const bool tree = notice.id == kCategories;
  if (notice.key == VK_INSERT) return OnCommand(tree ? kAddCategory : kAddImage);
  if (notice.key == VK_DELETE) return OnCommand(tree ? kRemoveCategory : kRemoveImage);
  return false;
}

void CDlgManagerImage::OnMenu(const Notice& notice) {
  CMenu menu;
  if (notice.id == kImages) {
    menu.AppendMenu(kMenuAddImage, QDLoadString(34226));
    if (list_.GetNextSelected() >= 0) menu.AppendMenu(kMenuRemoveImage, QDLoadString(34227));
  } else if (notice.node) {
    tree_.SelectItem(notice.node);
    menu.AppendMenu(kMenuAddCategory, QDLoadString(34223));
    if (IsSubCategory(notice.node)) menu.AppendMenu(kMenuRemoveCategory, QDLoadString(34224));
  }
  if (menu.GetMenuItemCount() > 0) menu.TrackPopupMenu(notice.point, this);
}

void CDlgManagerImage::BeginDrag(const Notice& notice) {
  const bool of_category = notice.id == kCategories;
  if (of_category ? !IsSubCategory(notice.node) : list_.GetNextSelected() < 0) return;
  drag_.emplace(
      of_category ? notice.node : tree_.GetSelectedItem(), of_category,
      of_category ? CategoryPicture(tree_.GetItemText(notice.node)) : list_.CreateDragImageEx());
  SetCapture();
  SetTimer(kDragTimer, 50);
}

bool CDlgManagerImage::IsInside(HTREEITEM item, HTREEITEM category) const {
  while (item && item != category) item = tree_.GetParentItem(item);
  return item;
}

bool CDlgManagerImage::OnMouseMove(POINT point, int keys) {
  if (!drag_) return false;
  drag_->image.DragMove(ClientToScreen(point));
  const POINT in_tree = tree_.ScreenToClient(ClientToScreen(point));
  if (!tree_.GetClientRect().Contains(in_tree)) {
    drag_->target = nullptr;
  } else if (HTREEITEM item = tree_.HitTest(in_tree)) {
    drag_->target = drag_->of_category && IsInside(item, drag_->source) ? nullptr : item;
  }
  tree_.SelectDropTarget(drag_->target);
  UpdateCursor(keys & MK_CONTROL);
  return true;
}

void CDlgManagerImage::UpdateCursor(bool copy) {
  if (drag_->target && copy) return SetCursor(CBitmap::Load(kCopyCursor));
  SetCursor(drag_->target ? Cursor::kArrow : Cursor::kNo);
}

bool CDlgManagerImage::OnLButtonUp(POINT, int keys) {
  if (!drag_) return false;
  const CWaitCursor busy;
  HTREEITEM source = drag_->source;
  HTREEITEM target = drag_->target;
  const auto drop =
      drag_->of_category ? &CDlgManagerImage::DropCategory : &CDlgManagerImage::DropImages;
  EndDrag();
  if (target && target != source) (this->*drop)(source, target, keys & MK_CONTROL);
  return true;
}

void CDlgManagerImage::EndDrag() {
  drag_.reset();
  KillTimer(kDragTimer);
  ReleaseCapture();
  tree_.SelectDropTarget(nullptr);
  SetCursor(Cursor::kArrow);
}

void CDlgManagerImage::DropCategory(HTREEITEM source, HTREEITEM target, bool copy) {
  if (!copy && target == tree_.GetParentItem(source)) return;
  ShowNewCategory(library_.CopyCategory(Category(source), Category(target)), target);
  if (!copy) DeleteCategory(source);
}

void CDlgManagerImage::DropImages(HTREEITEM source, HTREEITEM target, bool copy) {
  for (const QDWString& name : SelectedImages()) {
    library_.List(Category(target), name);
    if (!copy) library_.Unlist(Category(source), name);
  }
  tree_.SelectItem(target);
}
