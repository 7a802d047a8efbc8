#include "reports/ui/image_pages.h"

#include "core/ui/select_driver.h"
#include "imagelibrary/image_library_dialog.h"
#include "tools/numbers.h"
#include "tools/texts/text_id.h"
#include "toolsmfc/align_control.h"
#include "toolsmfc/image_button.h"

using namespace ui;

PicturePropertyPage::PicturePropertyPage(const PageContext& context, const Fitting& fitting,
                                         const PageControls& before, const PageControls& after,
                                         UINT edited_message)
    : PropertyPage(
          context,
          before +
              PageControls{
                  {fitting.real_size, kCheckBox, Text(32535), {.hidden = !fitting.has_real_size}},
                  {fitting.ratio, kCheckBox, Text(32534)},
                  {fitting.align_label, kLabel, Text(32638)},
                  {fitting.align, kAlignPicker},
              } +
              after,
          edited_message),
      fitting_(fitting) {
  BindAlignment();
  BindFlag(fitting.ratio, &PictureElement::keep_ratio);
  OnEdit<PictureElement>(Event::kClick, fitting.real_size, [this](PictureElement& picture) {
    picture.keep_size = IsDlgButtonChecked(fitting_.real_size);
    picture.keep_ratio |= picture.keep_size;
  });
}

void PicturePropertyPage::InitializeFields() {
  Item<QDAlignCtrl>(fitting_.align).SetType(QDAlignCtrl::kPicture);
  ShowAlignment(fitting_.align);
}

void PicturePropertyPage::ChangeVisibility() {
  const auto& picture = *Shown<PictureElement>();
  CheckDlgButton(fitting_.real_size, picture.keep_size);
  CheckDlgButton(fitting_.ratio, picture.keep_ratio);
  EnableDlgItem(fitting_.ratio, !picture.keep_size);
  // A converted report may have it set: it must be possible to take it off.
  if (picture.keep_size) ShowDlgItem(fitting_.real_size, true);
  ShowItems({fitting_.align_label, fitting_.align}, picture.keep_size || picture.keep_ratio);
}

Cell PicturePropertyPage::FittingRows() const {
  return Column{Put(fitting_.real_size), Put(fitting_.ratio), Put(fitting_.align_label),
                kLabelEditGap, Sized(-20, Put(fitting_.align))};
}

void PicturePropertyPage::BindLibrary(int search, int with_picture, int remove,
                                      int without_picture) {
  OnEdit<QDCardImage>(Event::kClick, search, [=, this](QDCardImage& image) {
    CDlgManagerImage library(this, true, image.image_id);
    if (library.DoModal() != IDOK) return false;
    const bool is_read = image.LoadOriginalImage(library.GetSelectedImageName());
    image.background = is_read ? with_picture : without_picture;
    return true;
  });
  OnEdit<QDCardImage>(Event::kClick, remove, [=](QDCardImage& image) {
    image.DeleteOriginalImage();
    image.background = without_picture;
  });
}

void PicturePropertyPage::EnableLibrary(int search, int remove) {
  const auto& image = *Shown<QDCardImage>();
  EnableDlgItem(search, image.field.IsEmpty());
  EnableDlgItem(remove, !image.image_id.IsEmpty());
}

QDCardImageProperties::QDCardImageProperties(const PageContext& context)
    : PicturePropertyPage(context,
                          {kRealSize, kRatio, kAlignLabel, kAlign, context.kind.has_real_size},
                          {
                              {kFieldLabel, kLabel, Text(32408)},
                              {kField, kComboBox},
                              {kSearch, kPushButton, Text(32411)},
                              {kRemove, kPushButton, Text(32533)},
                          }) {
  BindField({kFieldLabel, kField, 32412_text, L"image"});
  BindLibrary(kSearch, QDCardControl::kNoBackground, kRemove, PictureElement::kPlaceholder);
}

void QDCardImageProperties::ChangeVisibility() {
  PicturePropertyPage::ChangeVisibility();
  EnableLibrary(kSearch, kRemove);
}

void QDCardImageProperties::OnFieldChosen(const QDWString&) {
  Shown<QDCardImage>()->DeleteOriginalImage();
}

Cell QDCardImageProperties::Rows() const {
  return Column{LabelAbove(kFieldLabel, kField), Put(kSearch), Put(kRemove), FittingRows()};
}

QDCardDynamicImageProperties::QDCardDynamicImageProperties(const PageContext& context)
    : PicturePropertyPage(context, {kRealSize, kRatio, kAlignLabel, kAlign, true},
                          {
                              {kDeviceLabel, kLabel, Text(34230)},
                              {kDevice, kEdit, {}, {.limit = 512}},
                              {kChoose, kImageButton, {}, {.image = 1209}},
                          },
                          {{kRefresh, kImageButton, Text(34231), {.image = 1238}}}) {
  OnEdit<QDCardDynamicImage>(Event::kChange, kDevice, [this](QDCardDynamicImage& image) {
    image.device = GetDlgItemText(kDevice);
    image.CaptureImage();
  });
  OnClick(kChoose, &QDCardDynamicImageProperties::OnChoose);
  OnClick(kRefresh, &QDCardDynamicImageProperties::OnRefresh);
}

void QDCardDynamicImageProperties::InitializeFields() {
  PicturePropertyPage::InitializeFields();
  SetDlgItemText(kDevice, Shown<QDCardDynamicImage>()->device);
}

void QDCardDynamicImageProperties::OnChoose() {
  QDWString device;
  if (QDSelectDriver::Select(this, device, {L"IPCAM", L"Merdan"}, true)) {
    SetDlgItemText(kDevice, device);
  }
}

void QDCardDynamicImageProperties::OnRefresh() {
  if (auto* image = Shown<QDCardDynamicImage>()) image->CaptureImage();
  Changed(kOnlyShown);
}

Cell QDCardDynamicImageProperties::Rows() const {
  return Column{LabelAbove(kDeviceLabel, kDevice, kChoose), FittingRows(), Put(kRefresh)};
}

QDCardNullProperties::QDCardNullProperties(const PageContext& context)
    : PicturePropertyPage(context,
                          {kRealSize, kRatio, kAlignLabel, kAlign, context.kind.has_real_size},
                          {
                              {kGrid, kCheckBox, Text(32536)},
                              {kSearch, kPushButton, Text(32406)},
                              {kClear, kPushButton, Text(32407)},
                          },
                          {}, WM_BACKGROUND_EDITED) {
  BindLibrary(kSearch, QDGlobalProperties::kPaper, kClear, QDGlobalProperties::kPaper);
  OnEdit<QDCardImage>(Event::kClick, kGrid,
                      [this](QDCardImage&) { ShowGrid(IsDlgButtonChecked(kGrid)); });
}

void QDCardNullProperties::ShowGrid(bool show) {
  constexpr int kStepsAcross = 20;  // of a page that has had no grid
  QDGlobalProperties& page = context_.page();
  for (double* step : {&page.xgrid, &page.ygrid}) {
    if (*step == 0) *step = std::max(roundi(page.width / kStepsAcross), 1);
    *step = show ? std::abs(*step) : -std::abs(*step);
  }
}

void QDCardNullProperties::ChangeVisibility() {
  PicturePropertyPage::ChangeVisibility();
  EnableLibrary(kSearch, kClear);
  CheckDlgButton(kGrid, context_.page().IsGridShown());
}

Cell QDCardNullProperties::Rows() const {
  return Column{Put(kGrid), Put(kSearch), Put(kClear), FittingRows()};
}
