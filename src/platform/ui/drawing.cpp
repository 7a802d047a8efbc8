#include "platform/ui/drawing.h"

#include <QtCore/QBuffer>
#include <QtCore/QFile>
#include <QtGui/QFontDatabase>
#include <QtGui/QFontMetrics>
#include <QtGui/QGuiApplication>
#include <QtGui/QImageReader>
#include <QtGui/QPainterPath>
#include <QtGui/QPalette>
#include <QtGui/QScreen>
#include <QtWidgets/QStyle>
#include <QtWidgets/QStyleOptionFocusRect>

#include "platform/ui/native.h"
#include "tools/pictures.h"

namespace ui {

QString ToQt(const wchar_t* text) {
  int length = 0;
  while (text && text[length]) ++length;
  QString out(length, Qt::Uninitialized);
  for (int i = 0; i < length; ++i) out[i] = QChar(static_cast<char16_t>(text[i]));
  return out;
}

QDWString FromQt(const QString& text) {
  QDWString out;
  wchar_t* unit = out.GetBuffer(static_cast<int>(text.size()));
  for (QChar c : text) *unit++ = c.unicode();
  return out;
}

COLORREF SystemColour(Colour which) {
  switch (which) {
    case Colour::kFace:
      return RGB(0xF1, 0xF3, 0xF6);
    case Colour::kWindow:
      return RGB(0xFF, 0xFF, 0xFF);
    case Colour::kText:
      return RGB(0x1F, 0x29, 0x33);
    case Colour::kGreyText:
      return RGB(0x86, 0x90, 0x9C);
    case Colour::kShadow:
      return RGB(0x9A, 0xA5, 0xB1);
    case Colour::kLight:
      return RGB(0xFF, 0xFF, 0xFF);
    case Colour::kSelection:
      return RGB(0x2B, 0x6C, 0xB0);
    case Colour::kSelectedText:
      return RGB(0xFF, 0xFF, 0xFF);
    case Colour::kLink:
      return RGB(0x00, 0x00, 0xE1);
  }
  return 0;
}

SIZE ScreenSize() {
  const QScreen* screen = QGuiApplication::primaryScreen();
  if (!screen) return {};
  return {screen->availableGeometry().width(), screen->availableGeometry().height()};
}

// The faces that designs name, as those that every Debian has.
static QString Family(const QDWString& face) {
  const QString name = ToQt(face);
  const auto is = [&](const char* other) {
    return name.compare(QLatin1String(other), Qt::CaseInsensitive) == 0;
  };
  if (name.isEmpty() || is("MS Sans Serif") || is("MS Shell Dlg") || is("Tahoma")) {
    return QStringLiteral("DejaVu Sans Condensed");
  }
  if (is("Courier New") || is("Courier")) return QStringLiteral("DejaVu Sans Mono");
  if (is("Times New Roman")) return QStringLiteral("DejaVu Serif");
  if (is("Arial") || is("Verdana")) return QStringLiteral("DejaVu Sans");
  return name;
}

QFont ToQt(const CFont& font) {
  QFont out(Family(font.Face()));
  out.setStyleStrategy(QFont::PreferAntialias);
  out.setHintingPreference(QFont::PreferFullHinting);
  const int height = font.Height() == 0 ? -11 : font.Height();
  out.setPixelSize(height < 0 ? -height : height);
  if (height > 0) {  // the largest characters whose line fits
    int pixels = height;
    do out.setPixelSize(pixels);
    while (QFontMetrics(out).height() > height && --pixels > 0);
  }
  if (font.Width() > 0) {
    const int natural = std::max(QFontMetrics(out).averageCharWidth(), 1);
    out.setStretch(std::clamp(100 * font.Width() / natural, 1, 4000));
  }
  out.setBold(font.Styles() & CFont::kBold);
  out.setItalic(font.Styles() & CFont::kItalic);
  out.setUnderline(font.Styles() & CFont::kUnderline);
  out.setStrikeOut(font.Styles() & CFont::kStrikeOut);
  return out;
}

QPixmap ToPixmap(const CBitmap& bitmap) {
  return bitmap.Inner() ? QPixmap::fromImage(bitmap.Inner()->image) : QPixmap();
}

CBitmap FromQt(const QImage& image) {
  if (image.isNull()) return {};
  QImage exact = image.convertToFormat(QImage::Format_ARGB32);
  exact.setDevicePixelRatio(image.devicePixelRatio());
  return CBitmap(std::make_shared<Image>(Image{exact}));
}

}  // namespace ui

using ui::ToQt;

CBitmap::CBitmap() = default;

CBitmap::CBitmap(int width, int height, COLORREF colour)
    : image_(std::make_shared<ui::Image>(ui::Image{QImage(width, height, QImage::Format_ARGB32)})) {
  image_->image.fill(ToQt(colour));
}

CBitmap CBitmap::Decode(const void* bytes, size_t size) {
  QImage image;
  image.loadFromData(static_cast<const uchar*>(bytes), static_cast<int>(size));
  return ui::FromQt(image);
}

SIZE CBitmap::EncodedSize(const void* bytes, size_t size) {
  QByteArray data =
      QByteArray::fromRawData(static_cast<const char*>(bytes), static_cast<int>(size));
  QBuffer buffer(&data);
  const QSize told = QImageReader(&buffer).size();
  return told.isValid() ? SIZE{told.width(), told.height()} : SIZE();
}

// A picture with twice the dots, when the screen has them.
static bool IsSharp() { return qGuiApp && qGuiApp->devicePixelRatio() > 1; }
static CBitmap ReadSharp(const QString& file) {
  QImage image(file);
  image.setDevicePixelRatio(2);
  return ui::FromQt(image);
}

CBitmap CBitmap::Read(const char* file) {
  const QString plain = QString::fromUtf8(file);
  const QString doubled = QString(plain).insert(plain.lastIndexOf('.'), "@2x");
  return IsSharp() && QFile::exists(doubled) ? ReadSharp(doubled) : ui::FromQt(QImage(plain));
}

CBitmap CBitmap::FromPixels(int width, int height, const uint32_t* pixels) {
  const auto* bytes = reinterpret_cast<const uchar*>(pixels);
  return ui::FromQt(QImage(bytes, width, height, QImage::Format_ARGB32).copy());
}

CBitmap CBitmap::Load(int number) {
  const QString file = QString::fromUtf8(PicturePath(number, IsSharp() ? 2 : 1).Text());
  return IsSharp() ? ReadSharp(file) : ui::FromQt(QImage(file));
}

int CBitmap::Width() const {
  return image_ ? qRound(image_->image.width() / image_->image.devicePixelRatio()) : 0;
}

int CBitmap::Height() const {
  return image_ ? qRound(image_->image.height() / image_->image.devicePixelRatio()) : 0;
}

bool CBitmap::IsOpaque() const {
  for (int y = 0; image_ && y < image_->image.height(); ++y) {
    const auto* line = reinterpret_cast<const QRgb*>(image_->image.constScanLine(y));
    for (int x = 0; x < image_->image.width(); ++x) {
      if (qAlpha(line[x]) < 255) return false;
    }
  }
  return true;
}

static QRgb Opaque(COLORREF colour) {
  return qRgb(GetRValue(colour), GetGValue(colour), GetBValue(colour));
}

// What a pixel looks like in front of a colour.
static QRgb Over(QRgb pixel, COLORREF behind) {
  const int alpha = qAlpha(pixel);
  if (alpha == 255) return pixel;
  const auto mix = [alpha](int front, int back) {
    return (front * alpha + back * (255 - alpha)) / 255;
  };
  return qRgb(mix(qRed(pixel), GetRValue(behind)), mix(qGreen(pixel), GetGValue(behind)),
              mix(qBlue(pixel), GetBValue(behind)));
}

COLORREF CBitmap::Pixel(int x, int y, COLORREF behind) const {
  if (x < 0 || y < 0 || x >= Width() || y >= Height()) return 0;
  const qreal ratio = image_->image.devicePixelRatio();
  const QRgb pixel = Over(image_->image.pixel(int(x * ratio), int(y * ratio)), behind);
  return RGB(qRed(pixel), qGreen(pixel), qBlue(pixel));
}

void CBitmap::SetPixel(int x, int y, COLORREF colour) {
  if (x < 0 || y < 0 || x >= Width() || y >= Height()) return;
  Own();
  const int ratio = qRound(image_->image.devicePixelRatio());
  for (int j = 0; j < ratio; ++j) {
    for (int i = 0; i < ratio; ++i) {
      image_->image.setPixelColor(x * ratio + i, y * ratio + j, ToQt(colour));
    }
  }
}

void CBitmap::Own() {
  if (image_ && image_.use_count() > 1) image_ = std::make_shared<ui::Image>(*image_);
}

// Runs the function over every pixel of a picture of its own.
template <class F>
static CBitmap Changed(const CBitmap& bitmap, F change) {
  if (bitmap.IsEmpty()) return {};
  QImage image = bitmap.Inner()->image;
  for (int y = 0; y < image.height(); ++y) {
    auto* line = reinterpret_cast<QRgb*>(image.scanLine(y));
    for (int x = 0; x < image.width(); ++x) line[x] = change(line[x]);
  }
  return ui::FromQt(image);
}

void CBitmap::MapPixels(COLORREF (*map)(COLORREF, const void*), const void* context,
                        COLORREF behind) {
  *this = Changed(*this, [&](QRgb pixel) {
    const QRgb seen = Over(pixel, behind);
    return Opaque(map(RGB(qRed(seen), qGreen(seen), qBlue(seen)), context));
  });
}

CBitmap CBitmap::WithKey(COLORREF key) const {
  return Changed(*this,
                 [wanted = Opaque(key)](QRgb pixel) { return pixel == wanted ? 0u : pixel; });
}

CBitmap CBitmap::Greyed(COLORREF key) const {
  return Changed(*this, [kept = Opaque(key)](QRgb pixel) {
    const int grey = std::min(130 + qGray(pixel) / 2, 255);
    return pixel == kept ? pixel : qRgba(grey, grey, grey, qAlpha(pixel));
  });
}

CBitmap CBitmap::Darker(int percent, COLORREF key) const {
  return Changed(*this, [left = 100 - percent, kept = Opaque(key)](QRgb pixel) {
    if (pixel == kept) return pixel;
    return qRgba(qRed(pixel) * left / 100, qGreen(pixel) * left / 100, qBlue(pixel) * left / 100,
                 qAlpha(pixel));
  });
}

CBitmap CBitmap::Part(const RECT& part) const {
  if (IsEmpty()) return {};
  const qreal ratio = image_->image.devicePixelRatio();
  const QRect wanted(qRound(part.left * ratio), qRound(part.top * ratio),
                     qRound(part.Width() * ratio), qRound(part.Height() * ratio));
  return ui::FromQt(image_->image.copy(wanted));
}

CBitmap CBitmap::Flattened(COLORREF behind) const {
  return Changed(*this, [behind](QRgb pixel) { return Over(pixel, behind); });
}

CBitmap CBitmap::Scaled(int width, int height, Quality quality) const {
  if (IsEmpty()) return {};
  const qreal ratio = image_->image.devicePixelRatio();
  QImage scaled =
      image_->image.scaled(qRound(width * ratio), qRound(height * ratio), Qt::IgnoreAspectRatio,
                           quality == kSmooth ? Qt::SmoothTransformation : Qt::FastTransformation);
  scaled.setDevicePixelRatio(ratio);
  return ui::FromQt(scaled);
}

QDString CBitmap::Encode(Format format) const {
  if (IsEmpty()) return {};
  QByteArray bytes;
  QBuffer buffer(&bytes);
  buffer.open(QIODevice::WriteOnly);
  const bool good =
      format == kPng ? image_->image.save(&buffer, "PNG") : image_->image.save(&buffer, "JPEG", 90);
  return good ? QDString(bytes.constData(), static_cast<int>(bytes.size())) : QDString();
}

CFont::CFont(const wchar_t* face, int height, int style, int tenths_of_degree, int width)
    : face_(face), height_(height), style_(style), angle_(tenths_of_degree), width_(width) {}

SIZE CFont::TextSize(const wchar_t* text, int width) const {
  const QFontMetrics metrics(ToQt(*this));
  if (width <= 0) return {metrics.horizontalAdvance(ToQt(text)), metrics.height()};
  const QRect needed = metrics.boundingRect({0, 0, width, 1 << 20}, Qt::TextWordWrap, ToQt(text));
  return {needed.width(), needed.height()};
}

namespace {

// A painter on a bitmap, with the image it writes to.
struct BitmapPainter : ui::Painter {
  explicit BitmapPainter(QImage& image) : real(&image) { painter = &real; }
  QPainter real;
};

QPen Pen(COLORREF colour, int width, CDC::Line line) {
  QPen pen(ToQt(colour), width);
  pen.setCosmetic(false);
  pen.setJoinStyle(Qt::MiterJoin);
  pen.setCapStyle(Qt::FlatCap);
  if (line == CDC::kDotted) pen.setStyle(Qt::DotLine);
  return pen;
}

QPolygon ToPolygon(const std::vector<POINT>& points) {
  QPolygon polygon;
  for (const POINT& point : points) polygon << ToQt(point);
  return polygon;
}

}  // namespace

CDC::CDC(CBitmap& target) {
  // The bitmap is written to in place, so it must be nobody else's.
  if (target.IsEmpty()) target = CBitmap(1, 1, 0);
  target = ui::FromQt(target.Inner()->image.copy());
  own_ = std::make_unique<BitmapPainter>(const_cast<ui::Image*>(target.Inner())->image);
  painter_ = own_.get();
  SetFont(font_);
}

CDC::CDC(ui::Painter& painter) : painter_(&painter) { SetFont(font_); }

CDC::~CDC() = default;

void CDC::SetFont(const CFont& font) {
  font_ = font;
  painter_->painter->setFont(ToQt(font));
}

void CDC::SetTextColor(COLORREF colour) { text_colour_ = colour; }

int CDC::DrawText(const wchar_t* text, RECT& rect, UINT flags) {
  int how = flags & DT_CENTER  ? Qt::AlignHCenter
            : flags & DT_RIGHT ? Qt::AlignRight
                               : Qt::AlignLeft;
  how |= flags & DT_VCENTER ? Qt::AlignVCenter : flags & DT_BOTTOM ? Qt::AlignBottom : Qt::AlignTop;
  if (flags & DT_WORDBREAK) how |= Qt::TextWordWrap;
  if (flags & DT_SINGLELINE) how |= Qt::TextSingleLine;
  if (!(flags & DT_NOPREFIX)) how |= Qt::TextShowMnemonic;
  QString said = ToQt(text);
  if (flags & DT_END_ELLIPSIS) {
    said = painter_->painter->fontMetrics().elidedText(said, Qt::ElideRight, rect.Width());
  }
  if (flags & DT_CALCRECT) {
    const QRect room(rect.left, rect.top, flags & DT_WORDBREAK ? rect.Width() : 1 << 20, 1 << 20);
    const QRect needed =
        painter_->painter->fontMetrics().boundingRect(room, how & ~Qt::AlignHorizontal_Mask, said);
    rect.right = rect.left + needed.width();
    rect.bottom = rect.top + needed.height();
    return needed.height();
  }
  painter_->painter->setPen(ToQt(text_colour_));
  QRect drawn;
  painter_->painter->drawText(ToQt(rect), how, said, &drawn);
  return drawn.height();
}

void CDC::TextOut(int x, int y, const wchar_t* text) {
  painter_->painter->save();
  painter_->painter->setPen(ToQt(text_colour_));
  painter_->painter->translate(x, y);
  painter_->painter->rotate(-font_.Angle() / 10.0);
  painter_->painter->drawText(0, painter_->painter->fontMetrics().ascent(), ToQt(text));
  painter_->painter->restore();
}

SIZE CDC::TextSize(const wchar_t* text) const {
  const QFontMetrics metrics = painter_->painter->fontMetrics();
  return {metrics.horizontalAdvance(ToQt(text)), metrics.height()};
}

void CDC::FillRect(const RECT& rect, COLORREF colour) {
  painter_->painter->fillRect(ToQt(rect), ToQt(colour));
}

void CDC::FrameRect(const RECT& rect, COLORREF colour, int width, Line line) {
  if (width == 1 && line == kSolid && !rect.IsEmpty()) {
    // A pen would lie half outside on a screen of doubled dots.
    const auto& [left, top, right, bottom] = rect;
    for (const RECT& side :
         {RECT{left, top, right, top + 1}, RECT{left, bottom - 1, right, bottom},
          RECT{left, top, left + 1, bottom}, RECT{right - 1, top, right, bottom}}) {
      FillRect(side, colour);
    }
    return;
  }
  painter_->painter->setPen(Pen(colour, width, line));
  painter_->painter->setBrush(Qt::NoBrush);
  painter_->painter->drawRect(ToQt(rect).adjusted(0, 0, -1, -1));
}

void CDC::DrawLine(POINT from, POINT to, COLORREF colour, int width, Line line) {
  painter_->painter->setPen(Pen(colour, width, line));
  painter_->painter->drawLine(ToQt(from), ToQt(to));
}

void CDC::Ellipse(const RECT& rect, COLORREF fill, COLORREF border) {
  painter_->painter->save();
  painter_->painter->setRenderHint(QPainter::Antialiasing);
  painter_->painter->setPen(ToQt(border));
  painter_->painter->setBrush(ToQt(fill));
  painter_->painter->drawEllipse(QRectF(ToQt(rect)).adjusted(0.5, 0.5, -0.5, -0.5));
  painter_->painter->restore();
}

void CDC::Polygon(const std::vector<POINT>& points, COLORREF fill, COLORREF border) {
  painter_->painter->setPen(ToQt(border));
  painter_->painter->setBrush(ToQt(fill));
  painter_->painter->drawPolygon(ToPolygon(points), Qt::WindingFill);
}

void CDC::DrawEdge(const RECT& r, Edge edge, int sides) {
  const COLORREF light = ui::SystemColour(ui::Colour::kLight);
  const COLORREF shadow = ui::SystemColour(ui::Colour::kShadow);
  const COLORREF first = edge == kRaised ? light : shadow;
  const COLORREF second = edge == kRaised ? shadow : light;
  if (sides & kLeft) FillRect({r.left, r.top, r.left + 1, r.bottom}, first);
  if (sides & kTop) FillRect({r.left, r.top, r.right, r.top + 1}, first);
  if (sides & kRight) FillRect({r.right - 1, r.top, r.right, r.bottom}, second);
  if (sides & kBottom) FillRect({r.left, r.bottom - 1, r.right, r.bottom}, second);
}

void CDC::DrawFocusRect(const RECT& rect) {
  FrameRect(rect, ui::SystemColour(ui::Colour::kSelection), 1, kDotted);
}

void CDC::GradientFill(const RECT& rect, COLORREF from, COLORREF to, bool downwards) {
  QLinearGradient gradient(rect.left, rect.top, downwards ? rect.left : rect.right,
                           downwards ? rect.bottom : rect.top);
  gradient.setColorAt(0, ToQt(from));
  gradient.setColorAt(1, ToQt(to));
  painter_->painter->fillRect(ToQt(rect), gradient);
}

void CDC::DrawBitmap(int x, int y, const CBitmap& bitmap) {
  if (!bitmap.IsEmpty()) painter_->painter->drawImage(x, y, bitmap.Inner()->image);
}

void CDC::StretchBitmap(const RECT& to, const CBitmap& bitmap) {
  if (bitmap.IsEmpty()) return;
  painter_->painter->save();
  painter_->painter->setRenderHint(QPainter::SmoothPixmapTransform);
  painter_->painter->drawImage(ToQt(to), bitmap.Inner()->image);
  painter_->painter->restore();
}

void CDC::DrawKeyed(int x, int y, const CBitmap& bitmap, COLORREF key) {
  DrawBitmap(x, y, bitmap.WithKey(key));
}

void CDC::Clip(const std::vector<POINT>& points, bool inside) {
  if (points.empty()) {
    painter_->painter->setClipping(false);
    return;
  }
  const QRegion polygon(ToPolygon(points), Qt::WindingFill);
  const QRegion all(-(1 << 14), -(1 << 14), 1 << 15, 1 << 15);
  painter_->painter->setClipRegion(inside ? polygon : all - polygon);
}

int CImageList::Add(const CBitmap& strip, COLORREF key) {
  if (strip.IsEmpty() || size_.cx <= 0) return -1;
  const int first = Count();
  const CBitmap clear = strip.WithKey(key);
  for (int x = 0; x + size_.cx <= strip.Width() || x == 0; x += size_.cx) {
    images_.push_back(clear.Part({x, 0, x + size_.cx, size_.cy}));
  }
  return first;
}

int CImageList::AddEmpty() {
  images_.emplace_back();
  return Count() - 1;
}

CBitmap CImageList::Image(int index) const {
  return index >= 0 && index < Count() ? images_[index] : CBitmap();
}
