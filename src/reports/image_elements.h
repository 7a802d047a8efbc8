#pragma once

#include "reports/element.h"

// The bytes of a picture file of any format. Never changed; shared by all who show it.
using PictureBytes = std::shared_ptr<const std::string>;

// A picture, and how it is fitted into its box. Stretched, unless a flag says otherwise.
class PictureElement : public QDCardControl {
 public:
  static constexpr int kPlaceholder = 0x00FFFF;  // yellow, while there is no picture

  PictureElement() { background = kPlaceholder; }
  void Exchange(ElementFields& fields) override;

  PictureBytes image;  // null: none, or not loaded
  bool keep_ratio = true;
  bool keep_size = false;
};

// A picture of the library.
class QDCardImage : public ElementOf<QDCardImage, PictureElement> {
 public:
  static constexpr wchar_t kTag[] = L"staticImage";

  // Names the picture and reads it, unless another element holds it already. False when it cannot
  // be read: the name stays. Any thread.
  bool LoadOriginalImage(const QDWString& name);
  void DeleteOriginalImage();

  void Exchange(ElementFields& fields) override;
  void LoadPictures() override;
  void Check(ElementCheck& check) const override;

  QDWString image_id;
};

// The picture that a camera gives.
class QDCardDynamicImage : public ElementOf<QDCardDynamicImage, PictureElement> {
 public:
  static constexpr wchar_t kTag[] = L"dynamicImage";

  // Takes the device's present picture as a preview; false, and none, when it has none.
  bool CaptureImage();

  void Exchange(ElementFields& fields) override;
  void LoadPictures() override { CaptureImage(); }

  QDWString device;
};
