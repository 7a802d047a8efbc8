#pragma once

#include <memory>
#include <vector>

#include "platform/ui/types.h"
#include "tools/string.h"

// Pictures, fonts and drawing. Everything here is a cheap value to copy. Used by the GUI thread,
// except CBitmap, which any one thread may own.

namespace ui {
struct Image;
struct Painter;

// The system's colours, by what they are for.
enum class Colour {
  kFace,    // of dialogs and buttons
  kWindow,  // behind edit fields and lists
  kText,
  kGreyText,
  kShadow,     // the dark side of an edge
  kLight,      // its light side
  kSelection,  // behind selected text; also the progress bar
  kSelectedText,
  kLink,  // a link under the mouse
};
COLORREF SystemColour(Colour which);

// Metrics of the system, in pixels: fixed, so that layouts come out alike on every screen.
constexpr int kEdge = 2;           // SM_CXEDGE, SM_CYEDGE
constexpr int kBorder = 1;         // SM_CXBORDER
constexpr int kScrollBar = 17;     // SM_CXVSCROLL, SM_CYHSCROLL
constexpr int kMinimumDrag = 112;  // SM_CXMIN
constexpr int kDotsPerInch = 96;
SIZE ScreenSize();
}  // namespace ui

// A picture of whole pixels, row 0 at the top, each with a colour and an opacity.
class CBitmap {
 public:
  CBitmap();  // no picture: 0 x 0
  CBitmap(int width, int height, COLORREF colour);
  // Any encoded picture that the program reads; no picture when the bytes are none.
  static CBitmap Decode(const void* bytes, size_t size);
  // What such bytes say of its size, also when it has too many pixels to be decoded.
  static SIZE EncodedSize(const void* bytes, size_t size);
  // A picture from a file, named as the system writes it. Sharp at every scale of the screen when
  // "name@2x.ext" lies beside it.
  static CBitmap Read(const char* file);
  // From 0xAARRGGBB pixels, row 0 at the top.
  static CBitmap FromPixels(int width, int height, const uint32_t* pixels);
  // The program's picture of that number, sharp at every scale of the screen, transparent around
  // its shape. No picture when there is none of that number.
  static CBitmap Load(int number);

  bool IsEmpty() const { return Width() == 0; }
  int Width() const;
  int Height() const;
  bool IsOpaque() const;  // nothing shows through
  // The colour of a pixel; 0 outside. A transparent pixel answers what `behind` shows through it.
  COLORREF Pixel(int x, int y, COLORREF behind = kMagenta) const;
  void SetPixel(int x, int y, COLORREF colour);
  // Every pixel becomes what the function makes of its colour; transparent ones first take the
  // colour `behind`, so that the result has no transparency left.
  void MapPixels(COLORREF (*map)(COLORREF colour, const void* context), const void* context,
                 COLORREF behind = kMagenta);
  // This picture with the pixels of exactly that colour transparent.
  CBitmap WithKey(COLORREF key) const;
  // Light grey, as a picture on something disabled. Pixels of the key colour stay.
  CBitmap Greyed(COLORREF key = kMagenta) const;
  // Red, green and blue less by so many percent.
  CBitmap Darker(int percent, COLORREF key = kMagenta) const;
  // Without transparency: in front of a colour.
  CBitmap Flattened(COLORREF behind) const;
  CBitmap Part(const RECT& part) const;
  enum Quality { kSmooth, kNearest };
  CBitmap Scaled(int width, int height, Quality quality = kSmooth) const;
  // The bytes of a file of that kind; empty on failure.
  enum Format { kPng, kJpeg };
  QDString Encode(Format format) const;

  const ui::Image* Inner() const { return image_.get(); }
  explicit CBitmap(std::shared_ptr<ui::Image> image) : image_(std::move(image)) {}

 private:
  void Own();
  std::shared_ptr<ui::Image> image_;
};

class CFont {
 public:
  enum Style { kPlain = 0, kBold = 1, kItalic = 2, kUnderline = 4, kStrikeOut = 8 };

  CFont() = default;  // the font of dialogs
  // A negative height is that of the characters, a positive one that of a line of text, in pixels.
  // The width is that of an average character; 0 leaves it to the face. The angle turns to the
  // left.
  CFont(const wchar_t* face, int height, int style = kPlain, int tenths_of_degree = 0,
        int width = 0);

  const QDWString& Face() const { return face_; }
  int Height() const { return height_; }
  int Styles() const { return style_; }
  int Angle() const { return angle_; }
  int Width() const { return width_; }

  // The room that a text needs, its lines broken to that width; 0 breaks none.
  SIZE TextSize(const wchar_t* text, int width = 0) const;

 private:
  QDWString face_;
  int height_ = 0;
  int style_ = kPlain;
  int angle_ = 0;
  int width_ = 0;
};

// How DrawText places and measures.
enum : UINT {
  DT_LEFT = 0,
  DT_TOP = 0,
  DT_CENTER = 1,
  DT_RIGHT = 2,
  DT_VCENTER = 4,
  DT_BOTTOM = 8,
  DT_WORDBREAK = 0x10,
  DT_SINGLELINE = 0x20,
  DT_CALCRECT = 0x400,  // draws nothing, sets the rectangle's right and bottom to the text's
  DT_NOPREFIX = 0x800,  // & is an ampersand
  DT_END_ELLIPSIS = 0x8000,
};

// Draws into a window while it paints itself, or into a bitmap.
class CDC {
 public:
  enum Line { kSolid, kDotted };
  enum Edge { kRaised, kSunken };
  enum Side { kLeft = 1, kTop = 2, kRight = 4, kBottom = 8, kAllSides = 15 };

  explicit CDC(CBitmap& target);  // the bitmap takes what was drawn when the CDC goes
  explicit CDC(ui::Painter& painter);
  ~CDC();
  CDC(const CDC&) = delete;
  CDC& operator=(const CDC&) = delete;

  void SetFont(const CFont& font);
  void SetTextColor(COLORREF colour);  // black at first
  // Draws one line or wrapped text without background; returns its height.
  int DrawText(const wchar_t* text, RECT& rect, UINT flags);
  // From that corner on, turned around it by the font's angle.
  void TextOut(int x, int y, const wchar_t* text);
  SIZE TextSize(const wchar_t* text) const;

  void FillRect(const RECT& rect, COLORREF colour);
  void FrameRect(const RECT& rect, COLORREF colour, int width = 1, Line line = kSolid);
  void DrawLine(POINT from, POINT to, COLORREF colour, int width = 1, Line line = kSolid);
  void Ellipse(const RECT& rect, COLORREF fill, COLORREF border);
  void Polygon(const std::vector<POINT>& points, COLORREF fill, COLORREF border);
  void DrawEdge(const RECT& rect, Edge edge, int sides = kAllSides);
  void DrawFocusRect(const RECT& rect);
  void GradientFill(const RECT& rect, COLORREF from, COLORREF to, bool downwards);

  void DrawBitmap(int x, int y, const CBitmap& bitmap);
  void StretchBitmap(const RECT& to, const CBitmap& bitmap);
  // Leaves out the pixels of the key colour.
  void DrawKeyed(int x, int y, const CBitmap& bitmap, COLORREF key = kMagenta);

  // Draws only inside the polygon, or only outside it, until the next call; no points: everywhere.
  void Clip(const std::vector<POINT>& points, bool inside = true);

  ui::Painter& Inner() { return *painter_; }

 private:
  std::unique_ptr<ui::Painter> own_;
  ui::Painter* painter_;
  CFont font_;
  COLORREF text_colour_ = 0;
};

// Pictures of one size, addressed by index; -1 is none.
class CImageList {
 public:
  CImageList() = default;
  CImageList(int width, int height) : size_{width, height} {}

  // Cuts a strip into as many pictures as it holds; returns the index of the first, -1 when the
  // bitmap is empty. A missing picture can keep its place with AddEmpty.
  int Add(const CBitmap& strip, COLORREF key = kMagenta);
  int AddEmpty();
  void RemoveAll() { images_.clear(); }
  int Count() const { return static_cast<int>(images_.size()); }
  SIZE ImageSize() const { return size_; }
  // No picture for an index that is none.
  CBitmap Image(int index) const;

 private:
  SIZE size_{16, 16};
  std::vector<CBitmap> images_;
};
