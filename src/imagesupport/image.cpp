#include "imagesupport/image.h"

#include <algorithm>

#include "platform/system/storage/files.h"
#include "tools/pcx.h"

CxImage::CxImage(const void* bytes, size_t size) : bitmap_(CBitmap::Decode(bytes, size)) {
  PcxPicture old;
  if (IsValid() || !DecodePcx(bytes, size, old)) return;
  bitmap_ = CBitmap::FromPixels(old.width, old.height, old.pixels.data());
}

CxImage::CxImage(const wchar_t* path) {
  std::string bytes;
  if (ReadFileBytes(path, bytes)) *this = CxImage(bytes.data(), bytes.size());
}

CxImage::CxImage(int width, int height, COLORREF colour) : bitmap_(width, height, colour) {}

COLORREF CxImage::GetPixelColor(int x, int y) const {
  return bitmap_.Pixel(x, GetHeight() - 1 - y, transparent_);
}

void CxImage::Resample(int width, int height, Resampling how, CxImage* target) {
  CxImage& result = target ? *target : *this;
  result.transparent_ = transparent_;
  result.bitmap_ = bitmap_.Scaled(std::max(width, 1), std::max(height, 1),
                                  how == kNearest ? CBitmap::kNearest : CBitmap::kSmooth);
}

void CxImage::Expand(int width, int height, COLORREF colour) {
  CBitmap sheet(std::max(width, GetWidth()), std::max(height, GetHeight()), colour);
  {
    CDC dc(sheet);
    dc.DrawBitmap((sheet.Width() - GetWidth()) / 2, (sheet.Height() - GetHeight()) / 2, bitmap_);
  }
  bitmap_ = sheet;
}

void CxImage::Threshold(int level) {
  bitmap_.MapPixels(
      [](COLORREF pixel, const void* context) {
        const int grey =
            (GetRValue(pixel) * 299 + GetGValue(pixel) * 587 + GetBValue(pixel) * 114) / 1000;
        return grey < *static_cast<const int*>(context) ? RGB(0, 0, 0) : RGB(255, 255, 255);
      },
      &level, transparent_);
}

bool CxImage::Encode(QDString& bytes, Format format) const {
  const QDString encoded = format == kJpeg ? bitmap_.Flattened(transparent_).Encode(CBitmap::kJpeg)
                                           : bitmap_.Encode(CBitmap::kPng);
  if (encoded.IsEmpty()) return false;
  bytes = encoded;
  return true;
}
