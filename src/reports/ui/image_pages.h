#pragma once

#include "reports/image_elements.h"
#include "reports/ui/property_page.h"

// What the pages of pictures share: how the picture is fitted, and where it lies when it does not
// fill its box.
class PicturePropertyPage : public PropertyPage {
 protected:
  struct Fitting {
    int real_size, ratio, align_label, align;  // ids
    bool has_real_size;
  };

  PicturePropertyPage(const PageContext& context, const Fitting& fitting,
                      const PageControls& before, const PageControls& after = {},
                      UINT edited_message = WM_ELEMENT_EDITED);
  void InitializeFields() override;
  void ChangeVisibility() override;
  ui::Cell FittingRows() const;
  // For the buttons that choose a picture of the library and take it away, and the background that
  // the element has after each.
  void BindLibrary(int search, int with_picture, int remove, int without_picture);
  void EnableLibrary(int search, int remove);

 private:
  const Fitting fitting_;
};

class QDCardImageProperties : public PicturePropertyPage {
 public:
  enum { kSearch = 1420, kFieldLabel, kField, kAlignLabel, kAlign, kRemove, kRatio, kRealSize };
  explicit QDCardImageProperties(const PageContext& context);

 private:
  void ChangeVisibility() override;
  void OnFieldChosen(const QDWString& name) override;
  ui::Cell Rows() const override;
};

class QDCardDynamicImageProperties : public PicturePropertyPage {
 public:
  enum { kAlignLabel = 1423, kAlign, kRatio = 1426, kRealSize };
  enum { kDeviceLabel = 1428, kDevice, kChoose, kRefresh };
  explicit QDCardDynamicImageProperties(const PageContext& context);

 private:
  void InitializeFields() override;
  ui::Cell Rows() const override;
  void OnChoose();
  void OnRefresh();
};

// The properties of the page itself: its grid, and its background as the element.
class QDCardNullProperties : public PicturePropertyPage {
 public:
  enum { kSearch = 1320, kClear, kRealSize, kRatio, kGrid, kAlignLabel, kAlign };
  explicit QDCardNullProperties(const PageContext& context);

 private:
  void ChangeVisibility() override;
  ui::Cell Rows() const override;
  void ShowGrid(bool show);
};
