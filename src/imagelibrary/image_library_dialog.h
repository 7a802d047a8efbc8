#pragma once

#include <optional>

#include "imagelibrary/image_library.h"
#include "platform/ui/dialog.h"
#include "platform/ui/drag_image.h"
#include "toolsmfc/list_controls.h"

// The picture library. To choose a picture:
//
//   CDlgManagerImage dialog(this, true, present_name);
//   if (dialog.DoModal() == IDOK) Use(dialog.GetSelectedImageName());
//
// Outside the selection mode the user keeps the library, and IDOK means that it has changed.
class CDlgManagerImage : public CDialog {
 public:
  CDlgManagerImage(CWnd* parent, bool selection_mode, const wchar_t* initial_image);

  const QDWString& GetSelectedImageName() const { return selected_; }  // empty before OK
  // False, and the name empty, when that picture cannot be read.
  bool GetSelectedImage(CxImage& picture, QDWString& name) const;

  bool OnInitDialog() override;
  void OnOK() override;
  void OnCancel() override;
  void OnDestroy() override;
  void OnTimer(int id) override;
  bool OnMouseMove(POINT point, int keys) override;
  bool OnLButtonUp(POINT point, int keys) override;

 private:
  void BindEditing();
  void Layout();
  XmlNode& Category(HTREEITEM item) const;
  bool IsSubCategory(HTREEITEM item) const { return tree_.GetParentItem(item); }
  HTREEITEM UpdateTreeNode(XmlNode& category, HTREEITEM parent);
  void ShowNewCategory(XmlNode& category, HTREEITEM parent);
  HTREEITEM FindImage(HTREEITEM below, const QDWString& name) const;
  void UpdateImageList();
  void UpdateButtons();
  void LoadNextThumbnail();
  void SelectImage(const QDWString& name);
  std::vector<QDWString> SelectedImages() const;
  void OnOpenImage();

  void AddCategory();
  bool OnCategoryEdited(const ui::Notice& notice);
  void RemoveCategory();
  void DeleteCategory(HTREEITEM item);
  void AddImage();
  void RemoveImage();
  bool OnKey(const ui::Notice& notice);
  void OnMenu(const ui::Notice& notice);

  // The selected pictures of a category, or the category itself, on their way to another one.
  struct Drag {
    HTREEITEM source;
    bool of_category;
    CDragImage image;
    HTREEITEM target = nullptr;  // where a drop would go
    Drag(HTREEITEM from, bool category, const CBitmap& picture)
        : source(from), of_category(category), image(picture) {}
  };
  void BeginDrag(const ui::Notice& notice);
  bool IsInside(HTREEITEM item, HTREEITEM category) const;
  void UpdateCursor(bool copy);
  void EndDrag();
  void DropCategory(HTREEITEM source, HTREEITEM target, bool copy);
  void DropImages(HTREEITEM source, HTREEITEM target, bool copy);

  const bool selection_mode_;
  const QDWString initial_;
  QDWString selected_;
  QDImageLibrary library_;
  CTreeCtrl tree_;
  QDListCtrl list_;
  int thumbnails_ = 0;  // rows that have had their turn
  std::optional<Drag> drag_;
};
