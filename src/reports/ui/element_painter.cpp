#include "reports/ui/element_painter.h"

#include <cmath>
#include <numbers>

#include "imagesupport/image.h"
#include "reports/conditioned_element.h"
#include "reports/graph_element.h"
#include "reports/text_elements.h"

namespace {

constexpr COLORREF kOutline = RGB(200, 205, 212);  // of every element, or an empty one would hide
constexpr COLORREF kGrid = RGB(228, 234, 242);
constexpr int kClosestGrid = 4;        // pixels between two lines that are drawn
constexpr double kLargestFont = 4000;  // pixels
constexpr double kPixelsAPoint = ui::kDotsPerInch / 72.0;

int Pixels(double length) { return static_cast<int>(std::lround(length)); }

bool Overlap(const RECT& a, const RECT& b) {
  return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}

// Where something of that length begins between two edges.
double Aligned(int alignment, int from, int to, double length) {
  if (alignment == kAlignLeft || alignment == kAlignTop) return from;
  return alignment == kAlignCenter ? (from + to - length) / 2 : to - length;
}

UINT TextFlags(Alignments align) {
  UINT flags = DT_SINGLELINE | DT_NOPREFIX;
  if (align.horizontal != kAlignLeft)
    flags |= align.horizontal == kAlignRight ? DT_RIGHT : DT_CENTER;
  if (align.vertical != kAlignTop) flags |= align.vertical == kAlignBottom ? DT_BOTTOM : DT_VCENTER;
  return flags;
}

std::vector<POINT> Outline(const RECT& rect, double radius) {
  constexpr int kSteps = 8;  // of a corner
  radius = std::clamp(radius, 0.0, std::min(rect.Width(), rect.Height()) / 2.0);
  std::vector<POINT> points;
  for (int corner = 0; corner < 4; ++corner) {
    const double x = corner == 0 || corner == 3 ? rect.right - radius : rect.left + radius;
    const double y = corner < 2 ? rect.bottom - radius : rect.top + radius;
    for (int step = 0; step <= (radius > 0 ? kSteps : 0); ++step) {
      const double angle = (corner + double(step) / kSteps) * std::numbers::pi / 2;
      points.push_back(
          {Pixels(x + radius * std::cos(angle)), Pixels(y + radius * std::sin(angle))});
    }
  }
  return points;
}

void DrawTextOf(ElementPainter& painter, const QDCardLabel& label, const QDWString& text,
                const RECT& place) {
  painter.DrawText(text, label.font, label.color, label.align, place);
}

}  // namespace

POINT PageView::ToPixels(double x, double y) const {
  return {origin.x + Pixels(x * Scale()), origin.y + Pixels(y * Scale())};
}

RECT PageView::ToPixels(const PageBox& box) const {
  const POINT from = ToPixels(box.x, box.y), to = ToPixels(box.Right(), box.Bottom());
  return {from.x, from.y, to.x, to.y};
}

const CBitmap& DecodedPictures::Of(const PictureBytes& bytes) {
  if (const auto found = decoded_.find(bytes); found != decoded_.end()) return found->second;
  std::erase_if(decoded_, [](const auto& entry) { return entry.first.expired(); });
  return decoded_[bytes] = CxImage(bytes->data(), bytes->size()).MakeBitmap();
}

void ElementPainter::DrawPage(const TemplatePage& page, const RECT& visible) {
  DrawPaper(page.properties, visible);
  for (const auto& element : page.elements) {
    const RECT place = view_.ToPixels(element->box);
    if (!Overlap(place, visible)) continue;
    Draw(*element, place);
    dc_.FrameRect(place, kOutline);
  }
}

void ElementPainter::DrawPaper(const QDGlobalProperties& page, const RECT& visible) {
  const RECT paper = view_.ToPixels({0, 0, page.width, page.height});
  const COLORREF edge = ui::SystemColour(ui::Colour::kText);
  if (page.rounded > 0) {
    dc_.Polygon(Outline(paper, page.rounded * view_.Scale()), QDGlobalProperties::kPaper, edge);
    if (page.background.image) DrawPicture(page.background, paper);
  } else {
    DrawPicture(page.background, paper);
    dc_.FrameRect({paper.left - 1, paper.top - 1, paper.right + 1, paper.bottom + 1}, edge);
  }
  if (page.IsGridShown()) DrawGrid(page, paper, visible);
}

// Of a grid that is too fine for the zoom, every second or third line.
void ElementPainter::DrawGrid(const QDGlobalProperties& page, const RECT& paper,
                              const RECT& visible) {
  const auto lines = [this](double millimetres, int origin, int from, int to, const auto& draw) {
    double step = std::max(millimetres, 0.01) * view_.Scale();
    step *= std::ceil(kClosestGrid / step);
    for (double i = std::max(std::ceil((from - origin) / step), 1.0); origin + i * step < to; ++i) {
      draw(origin + Pixels(i * step));
    }
  };
  lines(page.xgrid, paper.left, visible.left, std::min(paper.right, visible.right), [&](int x) {
    dc_.FillRect({x, paper.top, x + 1, paper.bottom}, kGrid);
  });
  lines(page.ygrid, paper.top, visible.top, std::min(paper.bottom, visible.bottom), [&](int y) {
    dc_.FillRect({paper.left, y, paper.right, y + 1}, kGrid);
  });
}

void ElementPainter::Draw(const QDCardControl& element, const RECT& place) {
  if (const EditorElement* row = kind_.Element(element.Tag())) row->draw(*this, element, place);
}

void ElementPainter::ClipTo(const RECT& place) { dc_.Clip(Outline(place, 0)); }

void ElementPainter::DrawText(const QDWString& text, const TextFont& font, COLORREF color,
                              Alignments align, const RECT& place) {
  if (text.IsEmpty()) return;
  if (font_ != font) {
    const double height = font.size * kPixelsAPoint * view_.zoom * view_.font_factor;
    dc_.SetFont(CFont(font.name, -Pixels(std::clamp(height, 1.0, kLargestFont)), font.style,
                      Pixels(font.orientation * 10)));
    font_ = font;
  }
  dc_.SetTextColor(color);
  if (font.orientation != 0) return DrawTurnedText(text, font.orientation, align, place);
  RECT room = place;
  dc_.DrawText(text, room, TextFlags(align));
}

// What is aligned is the upright box around the turned text.
void ElementPainter::DrawTurnedText(const QDWString& text, double degrees, Alignments align,
                                    const RECT& place) {
  const auto [length, height] = dc_.TextSize(text);
  const double angle = degrees * std::numbers::pi / 180;
  const double cos = std::cos(angle), sin = std::sin(angle);
  const double box_width = std::abs(length * cos) + std::abs(height * sin);
  const double box_height = std::abs(length * sin) + std::abs(height * cos);
  const double x = Aligned(align.horizontal, place.left, place.right, box_width) + box_width / 2;
  const double y = Aligned(align.vertical, place.top, place.bottom, box_height) + box_height / 2;
  ClipTo(place);
  dc_.TextOut(Pixels(x - (length * cos + height * sin) / 2),
              Pixels(y - (height * cos - length * sin) / 2), text);
  dc_.Clip({});
}

void ElementPainter::DrawPicture(const PictureElement& element, const RECT& place) {
  if (element.background != QDCardControl::kNoBackground) dc_.FillRect(place, element.background);
  if (!element.image) return;
  const CBitmap& bitmap = pictures_.Of(element.image);
  if (bitmap.IsEmpty()) return dc_.FillRect(place, PictureElement::kPlaceholder);
  if (!element.keep_ratio && !element.keep_size) return dc_.StretchBitmap(place, bitmap);

  const double factor = element.keep_size ? view_.zoom
                                          : std::min(double(place.Width()) / bitmap.Width(),
                                                     double(place.Height()) / bitmap.Height());
  const double width = bitmap.Width() * factor, height = bitmap.Height() * factor;
  const double x = Aligned(element.align.horizontal, place.left, place.right, width);
  const double y = Aligned(element.align.vertical, place.top, place.bottom, height);
  ClipTo(place);
  dc_.StretchBitmap({Pixels(x), Pixels(y), Pixels(x + width), Pixels(y + height)}, bitmap);
  dc_.Clip({});
}

void DrawLabelElement(ElementPainter& painter, const QDCardControl& element, const RECT& place) {
  const auto& label = static_cast<const QDCardLabel&>(element);
  DrawTextOf(painter, label, label.text, place);
}

void DrawDateElement(ElementPainter& painter, const QDCardControl& element, const RECT& place) {
  const auto& date = static_cast<const QDCardDate&>(element);
  DrawTextOf(painter, date, date.ShownText(), place);
}

void DrawFormulaElement(ElementPainter& painter, const QDCardControl& element, const RECT& place) {
  const auto& formula = static_cast<const QDCardFormule&>(element);
  DrawTextOf(painter, formula, formula.value, place);
}

void DrawPictureElement(ElementPainter& painter, const QDCardControl& element, const RECT& place) {
  painter.DrawPicture(static_cast<const PictureElement&>(element), place);
}

void DrawConditionedElement(ElementPainter& painter, const QDCardControl& element,
                            const RECT& place) {
  const QDCardControl* child = static_cast<const QDCardConditioned&>(element).ShownChild();
  if (child) painter.Draw(*child, place);
}

// Its axes, and the name of each variable in its colour.
void DrawGraphElement(ElementPainter& painter, const QDCardControl& element, const RECT& place) {
  const auto& graph = static_cast<const QDCardReportGraph&>(element);
  CDC& dc = painter.Dc();
  if (!graph.transparent) dc.FillRect(place, graph.background);
  RECT plot = place;
  plot.Inflate(-place.Width() / 16, -place.Height() / 12);
  dc.DrawLine({plot.left, plot.top}, {plot.left, plot.bottom}, graph.color);
  dc.DrawLine({plot.left, plot.bottom}, {plot.right, plot.bottom}, graph.color);

  TextFont font = graph.font;
  font.orientation = 0;
  const int line = std::max(Pixels(font.size * 2 * painter.View().zoom), 2);
  RECT row{plot.left + line / 2, plot.top, plot.right, plot.top + line};
  for (const QDCardReportGraph::Variable& variable : graph.variables) {
    if (row.bottom > plot.bottom || row.Width() < 2 * line) break;
    dc.FillRect({row.left, row.top + line / 3, row.left + line, row.bottom - line / 3},
                variable.color);
    painter.DrawText(variable.name, font, graph.text_color, {kAlignLeft, kAlignCenter},
                     {row.left + line * 3 / 2, row.top, row.right, row.bottom});
    row.Offset(0, line);
  }
}
