#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "tools/string.h"
#include "xmlsupport/driver_layout_metrics.h"

class QDDateTime;

// What every description of a screen or a set-up form is made of: texts, fonts and pictures, and
// the writer that turns them into XML.

// One or several pieces of text, which the viewer shows in his language and regional settings:
//   TextId(573, 1) + L" (" + unit + L")"
class QDText {
 public:
  QDText() = default;
  // One that begins with "IDS_" is an id of the language tables.
  QDText(const wchar_t* text);                            // NOLINT: a literal is a text
  QDText(const QDWString& text) : QDText(text.Text()) {}  // NOLINT
  QDText(double value, int decimals, bool thousand_separator = false, int left_fill = 0,
         int right_fill = 0);
  explicit QDText(const QDDateTime& date);
  // A text block, such as a variable's title; or else a plain UTF-8 text.
  static QDText FromUtf8(std::string_view source);

  // A value for the next specifier of the last piece, which is an id or a literal.
  QDText& AddTextParam(const wchar_t* text);
  QDText& AddTextParam(int number);
  QDText& AddTextParam(double number);

  QDText& operator+=(const QDText& more);
  friend QDText operator+(QDText text, const QDText& more) { return std::move(text += more); }

  bool IsEmpty() const { return !has_pieces_; }
  const std::string& Xml() const { return xml_; }

 private:
  QDText& AddParameter(const char* tag, std::string_view value);

  std::string xml_;
  size_t last_piece_ = 0;    // where it begins
  bool has_pieces_ = false;  // some write nothing
};

QDText TextId(int id);
QDText TextId(int id, int parameter);

namespace screen {

enum Align { kLeft = 1, kRight = 2, kTop = 4, kBottom = 8, kCenter = 16 };
enum Style { kNormal, kBold, kItalic, kItalicBold };

// 0xBBGGRR
using Colour = uint32_t;
constexpr Colour kBlack = 0, kWhite = 0xFFFFFF, kRed = 0xFF, kYellow = 0xFFFF, kGreen = 0xFF00;

}  // namespace screen

struct STagFont {
  const char* name = "Arial";  // a literal
  double size = 100;
  int style = screen::kNormal;
  int horizontal_align = screen::kCenter;
  int vertical_align = screen::kCenter;
  screen::Colour colour = screen::kBlack;

  bool operator==(const STagFont&) const = default;
};

namespace screen {

constexpr STagFont SansSerif(int style, int horizontal_align, double size = 80) {
  return {"MS Sans serif", size, style, horizontal_align};
}
constexpr STagFont kLabelFont = SansSerif(kNormal, kLeft);
constexpr STagFont kValueFont = SansSerif(kBold, kRight);  // of bars and tabs too
constexpr STagFont kHeadingFont = SansSerif(kNormal, kRight);
constexpr STagFont kCentredFont = SansSerif(kNormal, kCenter);

// One of the program's pictures, which travels in the document, or one that the viewer has by id.
struct Picture {
  Picture(int picture_number = -1) : number(picture_number) {}  // NOLINT
  Picture(const QDWString& image_id) : id(image_id) {}          // NOLINT

  int number = -1;
  QDWString id;
};

}  // namespace screen

// One document for one viewer, as UTF-8. It begins with the XML declaration.
class QDScreenWriter {
 public:
  // Ends its element when it goes.
  class Scope {
   public:
    Scope(QDScreenWriter& writer, std::string_view tag) : writer_(writer), tag_(tag) {
      writer.Begin(tag);
    }
    ~Scope() { writer_.End(tag_); }
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    QDScreenWriter& writer_;
    const std::string_view tag_;
  };

  // The metrics outlive the writer.
  explicit QDScreenWriter(const QDDriverLayoutMetrics& metrics);

  const QDDriverLayoutMetrics& Metrics() const { return metrics_; }
  std::string_view Xml() const { return xml_; }

  [[nodiscard]] Scope Open(std::string_view tag) { return {*this, tag}; }
  void Append(std::string_view xml) { xml_ += xml; }

  // One element each.
  void Text(std::string_view tag, const wchar_t* text);
  void Word(std::string_view tag, std::string_view word);  // which needs no entities
  void Flag(std::string_view tag, bool flag) { Word(tag, flag ? "T" : "F"); }
  void Number(std::string_view tag, int number);
  void Real(std::string_view tag, double number, int decimals);
  void Colour(std::string_view tag, screen::Colour colour);
  void Date(std::string_view tag, const QDDateTime& date);
  // Empty for a code that is no alignment.
  void Align(std::string_view tag, int align);

  // "horizontalAlign" and "verticalAlign"; those without a word are empty, or left out.
  void Aligns(int horizontal, int vertical);
  void KnownAligns(int horizontal, int vertical);
  // "text", inside `around` if that is given. Nothing for an empty one.
  void Texts(const QDText& text, std::string_view around = {});
  void Font(const STagFont& font);
  // "image", inside `around` if that is given. False, and nothing written, without such a picture.
  bool Image(const screen::Picture& picture, int horizontal = screen::kCenter,
             int vertical = screen::kCenter, std::string_view around = {});
  // "variable" with its "id".
  void Variable(const wchar_t* name);

  // What the document says for a length along one axis: a share as it is, all else as millimetres
  // below 0.
  int Length(int code, bool is_gap, bool vertical);

 private:
  void Begin(std::string_view tag);
  void End(std::string_view tag);

  // A document repeats a few fonts and lengths thousands of times.
  struct KnownFont {
    STagFont font;
    std::string xml;
  };
  struct KnownLength {
    int code;
    bool is_gap, vertical;
    int millimetres;
  };

  const QDDriverLayoutMetrics& metrics_;
  std::string xml_;
  std::vector<KnownFont> fonts_;
  std::vector<KnownLength> lengths_;
};
