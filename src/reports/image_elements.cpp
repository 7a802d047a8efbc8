#include "reports/image_elements.h"

#include <map>
#include <mutex>

#include "driversupport/driver_variable.h"
#include "driversupport/variable_names.h"
#include "platform/system/storage/files.h"
#include "reports/element_check.h"
#include "support/meridane_setup.h"
#include "support/value_complex.h"
#include "tools/base64.h"
#include "tools/format.h"

namespace {

constexpr wchar_t kCameraVariable[] = L".IMG";

PictureBytes ReadPicture(const wchar_t* path) {
  std::string stored;
  if (!ReadFileBytes(path, stored)) return nullptr;
  QDString text;
  Xml2Text(text, stored.c_str());
  const int size = DecodedBase64Size(text.Text());
  if (size <= 0) return nullptr;
  std::string bytes(size, '\0');
  if (!DecodeBase64(bytes.data(), text.Text())) return nullptr;
  return std::make_shared<const std::string>(std::move(bytes));
}

// A picture lives as long as an element holds it, and is read anew when its file has changed.
PictureBytes SharedPicture(const QDWString& name) {
  struct Entry {
    std::weak_ptr<const std::string> bytes;
    FileInfo file;
  };
  static std::mutex lock;
  static std::map<QDWString, Entry> cache;  // guarded by lock

  const QDWString path =
      QDFormat(L"%s%s.img", QDMeridaneSetup::Get().ImagesPath().Text(), name.Text());
  FileInfo file;
  if (!SafeName(name) || !GetFileInfo(path, file)) return nullptr;
  const std::lock_guard guard(lock);
  std::erase_if(cache, [](const auto& entry) { return entry.second.bytes.expired(); });
  Entry& entry = cache[path];
  PictureBytes bytes = entry.bytes.lock();
  if (!bytes || entry.file.size != file.size || entry.file.written != file.written) {
    bytes = ReadPicture(path);
    entry = {bytes, file};
  }
  return bytes;
}

}  // namespace

void PictureElement::Exchange(ElementFields& fields) {
  QDCardControl::Exchange(fields);
  fields.Flag(L"maintainAspectRatio", keep_ratio);
  fields.Flag(L"maintainRealSize", keep_size);
}

bool QDCardImage::LoadOriginalImage(const QDWString& name) {
  image_id = name;
  image = SharedPicture(image_id);
  return image != nullptr;
}

void QDCardImage::DeleteOriginalImage() {
  image_id.Empty();
  image.reset();
}

void QDCardImage::Exchange(ElementFields& fields) {
  PictureElement::Exchange(fields);
  fields.Text(L"image/imageId", image_id);
  align.Exchange(fields, L"image/horizontalAlign", L"image/verticalAlign");
}

void QDCardImage::LoadPictures() {
  if (LoadOriginalImage(image_id) && background == kPlaceholder) background = kNoBackground;
}

void QDCardImage::Check(ElementCheck& check) const {
  if (image_id.IsEmpty()) {
    check.Warn(kWarnNoImage);
  } else if (!SharedPicture(image_id)) {
    check.Warn(kWarnUnknownImage);
  }
}

bool QDCardDynamicImage::CaptureImage() {
  image.reset();
  QDDriverVariable variable(QDWString(device) += kCameraVariable);
  if (QDValue value; variable.Lock() && variable.ReadValue(value)) {
    const auto* picture = dynamic_cast<const QDValueComplexImageBuffer*>(value.Complex());
    if (picture) image = std::make_shared<const std::string>(picture->Image().View());
  }
  background = image ? kNoBackground : kPlaceholder;
  return image != nullptr;
}

void QDCardDynamicImage::Exchange(ElementFields& fields) {
  PictureElement::Exchange(fields);
  QDWString variable = device;
  if (!device.IsEmpty()) variable += kCameraVariable;
  fields.Text(L"variable/id", variable);
  if (QDWString code; fields.Source()) SplitDriverVariable(variable, device, code);
}
