#pragma once

#include <map>

#include "platform/ui/drawing.h"
#include "reports/text_style.h"
#include "reports/ui/editor_kind.h"

// Where a page lies in a window, and how large.
struct PageView {
  static constexpr double kPixelsAMillimetre = ui::kDotsPerInch / 25.4;

  double Scale() const { return zoom * kPixelsAMillimetre; }
  POINT ToPixels(double x, double y) const;
  RECT ToPixels(const PageBox& box) const;

  POINT origin;  // of the page's corner
  double zoom = 1;
  double font_factor = 1;
};

// Pictures as they are drawn; each is decoded once, and kept while an element holds its bytes.
class DecodedPictures {
 public:
  const CBitmap& Of(const PictureBytes& bytes);  // empty when they are no picture

 private:
  std::map<std::weak_ptr<const std::string>, CBitmap, std::owner_less<>> decoded_;
};

// Draws a page and its elements, once.
class ElementPainter {
 public:
  ElementPainter(CDC& dc, const EditorKind& kind, const PageView& view, DecodedPictures& pictures)
      : dc_(dc), kind_(kind), view_(view), pictures_(pictures) {}

  // Leaves out what lies outside `visible`.
  void DrawPage(const TemplatePage& page, const RECT& visible);
  void Draw(const QDCardControl& element, const RECT& place);

  // For the functions that draw a kind of element.
  CDC& Dc() const { return dc_; }
  DecodedPictures& Pictures() const { return pictures_; }
  const PageView& View() const { return view_; }
  void DrawText(const QDWString& text, const TextFont& font, COLORREF color, Alignments align,
                const RECT& place);
  void DrawPicture(const PictureElement& element, const RECT& place);

 private:
  void DrawPaper(const QDGlobalProperties& page, const RECT& visible);
  void DrawGrid(const QDGlobalProperties& page, const RECT& paper, const RECT& visible);
  void DrawTurnedText(const QDWString& text, double degrees, Alignments align, const RECT& place);
  void ClipTo(const RECT& place);

  CDC& dc_;
  const EditorKind& kind_;
  const PageView view_;
  DecodedPictures& pictures_;
  std::optional<TextFont> font_;  // that the dc has
};

// How the editor shows each kind: EditorElement::draw.
void DrawLabelElement(ElementPainter& painter, const QDCardControl& element, const RECT& place);
void DrawDateElement(ElementPainter& painter, const QDCardControl& element, const RECT& place);
void DrawFormulaElement(ElementPainter& painter, const QDCardControl& element, const RECT& place);
void DrawPictureElement(ElementPainter& painter, const QDCardControl& element, const RECT& place);
void DrawConditionedElement(ElementPainter& painter, const QDCardControl& element,
                            const RECT& place);
void DrawGraphElement(ElementPainter& painter, const QDCardControl& element, const RECT& place);
