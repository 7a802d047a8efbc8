#include "imagesupport/image_text.h"

#include <memory>

#include "platform/system/storage/files.h"
#include "support/meridane_setup.h"
#include "tools/base64.h"

CBitmap Icon2Bitmap(unsigned icon) { return CBitmap::Load(static_cast<int>(icon)); }

bool DecodeBase64Image(const QDWString& text, CBitmap& bitmap) {
  COLORREF corner;
  return DecodeBase64Image(text, bitmap, corner);
}

bool DecodeBase64Image(const QDWString& text, CBitmap& bitmap, COLORREF& corner_colour) {
  if (text.IsEmpty()) return false;
  bitmap = {};
  const int size = DecodedBase64Size(text.Text());
  const auto bytes = std::make_unique<char[]>(size + 1);
  if (!DecodeBase64(bytes.get(), text.Text())) return false;
  const CxImage image(bytes.get(), size);
  if (!image.IsValid()) return false;
  corner_colour = image.GetPixelColor(0, image.GetHeight() - 1);
  bitmap = image.MakeBitmap();
  return true;
}

bool EncodedImage(QDString& text, CxImage& image, COLORREF transparent_colour) {
  image.SetTransColor(transparent_colour);
  // Readers detect the format; JPEG knows nothing transparent.
  const CBitmap clear = image.MakeBitmap().WithKey(transparent_colour);
  QDString bytes;
  if (!(clear.IsOpaque() ? image.Encode(bytes, CxImage::kJpeg)
                         : CxImage(clear).Encode(bytes, CxImage::kPng))) {
    return false;
  }
  EncodeBase64(text, bytes.Text(), bytes.GetLength());
  return true;
}

bool EncodedImage(QDWString& text, CxImage& image, COLORREF transparent_colour) {
  QDString narrow;
  if (!EncodedImage(narrow, image, transparent_colour)) return false;
  text.AssignWidened(narrow);
  return true;
}

namespace {

constexpr int kReducedSide = 64;

// The shorter side gets 64 pixels once a side has more.
SIZE ReducedSize(int width, int height) {
  if (width <= kReducedSide && height <= kReducedSide) return {width, height};
  if (width < height) return {kReducedSide, height * kReducedSide / width};
  return {width * kReducedSide / height, kReducedSide};
}

bool Store(const wchar_t* name, const wchar_t* extension, const QDString& bytes) {
  QDString text;
  EncodeBase64(text, bytes.Text(), bytes.GetLength());  // holds nothing that XML would escape
  QDWString path = QDMeridaneSetup::Get().ImagesPath();
  path += name;
  path += extension;
  return ReplaceFile(path, text.View());
}

void PutOnPaper(CxImage& image) {
  image.SetTransColor(RGB(255, 255, 255));
  image.IncreaseBpp();
}

}  // namespace

bool Image2XMLFile(const wchar_t* name, CxImage* image) {
  if (!SafeName(name)) return false;
  PutOnPaper(*image);
  QDString whole;
  return image->Encode(whole, CxImage::kJpeg) && Store(name, L".img", whole) &&
         StoreReducedImage(name, *image);
}

bool StoreReducedImage(const wchar_t* name, CxImage& image) {
  PutOnPaper(image);
  const SIZE size = ReducedSize(image.GetWidth(), image.GetHeight());
  CxImage copy;
  image.Resample(size.cx, size.cy, CxImage::kBest, &copy);
  QDString reduced;
  return copy.Encode(reduced, CxImage::kPng) && Store(name, L".limg", reduced);
}
