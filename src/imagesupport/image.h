#pragma once

#include "platform/ui/drawing.h"
#include "tools/string.h"

// A picture as files and screens hold it, in whole pixels. A cheap value to copy; any one thread
// may own it. Reads BMP, JPEG, GIF, PNG, ICO, TIFF, Targa and PCX.
class CxImage {
 public:
  enum Format { kPng, kJpeg };
  enum Resampling { kBilinear = 0, kNearest = 1, kBest = 2 };

  CxImage() = default;  // not valid
  CxImage(const void* bytes, size_t size);
  explicit CxImage(const wchar_t* path);
  CxImage(int width, int height, COLORREF colour);
  explicit CxImage(const CBitmap& bitmap) : bitmap_(bitmap) {}

  bool IsValid() const { return !bitmap_.IsEmpty(); }
  int GetWidth() const { return bitmap_.Width(); }
  int GetHeight() const { return bitmap_.Height(); }
  // Rows count from the bottom. What is transparent has the transparent colour.
  COLORREF GetPixelColor(int x, int y) const;
  // What shows where the picture is transparent, once it is encoded without transparency.
  void SetTransColor(COLORREF colour) { transparent_ = colour; }
  // 24 bits a pixel: nothing is transparent any more.
  void IncreaseBpp() { bitmap_ = bitmap_.Flattened(transparent_); }

  // The whole picture at another size, in place or into another.
  void Resample(int width, int height, Resampling how, CxImage* target = nullptr);
  // A larger sheet of one colour with the picture in its middle.
  void Expand(int width, int height, COLORREF colour);
  // Black where the picture is darker than `level`, white elsewhere.
  void Threshold(int level);

  // False when it could not be encoded.
  bool Encode(QDString& bytes, Format format) const;
  const CBitmap& MakeBitmap() const { return bitmap_; }

 private:
  CBitmap bitmap_;
  COLORREF transparent_ = kMagenta;
};
