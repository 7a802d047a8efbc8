#include "xmlsupport/screen_writer.h"

#include <charconv>
#include <set>

#include "support/text_block.h"
#include "tools/dates/date_text.h"
#include "tools/log_file.h"
#include "tools/pictures.h"
#include "tools/xml/xml_document.h"
#include "tools/xml/xml_elements.h"

namespace {

bool IsId(const wchar_t* text) { return std::wstring_view(text).starts_with(L"IDS_"); }

std::string_view AlignWord(int align) {
  switch (align) {
    case screen::kLeft:
      return "LEFT";
    case screen::kRight:
      return "RIGHT";
    case screen::kTop:
      return "TOP";
    case screen::kBottom:
      return "BOTTOM";
    case screen::kCenter:
      return "CENTER";
    default:
      return "";
  }
}

std::string_view StyleWord(int style) {
  constexpr std::string_view kWords[] = {"NORMAL", "BOLD", "ITALIC", "ITALICBOLD"};
  return style >= 0 && style < std::ssize(kWords) ? kWords[style] : "";
}

// A picture that the installation lacks is left out, and the log file says so once.
bool Encoded(int number, QDString& text) {
  if (number <= 0) return false;
  if (EncodedBmpImage(text, number)) return true;
  static std::mutex mutex;
  static std::set<int> missing;  // guarded by mutex
  const std::lock_guard lock(mutex);
  if (missing.insert(number).second) LogLine("The picture %d of a screen is missing\n", number);
  return false;
}

}  // namespace

QDText::QDText(const wchar_t* text) : has_pieces_(true) {
  AppendElement(xml_, IsId(text) ? "textId" : "textStr", text);
}

QDText::QDText(double value, int decimals, bool thousand_separator, int left_fill, int right_fill)
    : has_pieces_(true) {
  AppendFormat(xml_, "<textValue><value>%f</value><decimals>%d</decimals>", value, decimals);
  if (thousand_separator) xml_ += "<thousandSeparator>T</thousandSeparator>";
  if (left_fill > 0) AppendFormat(xml_, "<leftPadding>%d</leftPadding>", left_fill);
  if (right_fill > 0) AppendFormat(xml_, "<rightPadding>%d</rightPadding>", right_fill);
  xml_ += "</textValue>";
}

QDText::QDText(const QDDateTime& date) : has_pieces_(true) {
  if (date.Valid()) AppendElement(xml_, "textDate", DateText(date));
}

QDText QDText::FromUtf8(std::string_view source) {
  if (!source.starts_with("<text")) return Utf8ToWide(source).c_str();
  std::string block(source);
  if (!source.starts_with("<text>")) block = "<text>" + block + "</text>";
  XmlDocument document;
  if (QDWString shown; !document.Parse(block.c_str())) return ParseXMLText(QDString(source), shown);
  QDString pieces;
  for (const XmlNode* piece : document.Root()->Childs()) piece->CreateXmlCode(pieces);
  QDText text;
  text.xml_ = pieces.View();
  text.has_pieces_ = true;
  return text;
}

QDText& QDText::AddTextParam(const wchar_t* text) {
  return AddParameter(IsId(text) ? "paramId" : "paramStr", WideToUtf8(text));
}
QDText& QDText::AddTextParam(int number) {
  return AddParameter("paramInteger", std::to_string(number));
}
QDText& QDText::AddTextParam(double number) {
  return AddParameter("paramDouble", Format("%f", number));
}

QDText& QDText::AddParameter(const char* tag, std::string_view value) {
  constexpr std::string_view kBegin = "<textParams>", kEnd = "</textParams>";
  if (xml_.ends_with(kEnd)) {
    xml_.resize(xml_.size() - kEnd.size());
  } else {
    xml_.insert(last_piece_, kBegin);
  }
  AppendElement(xml_, tag, value);
  xml_ += kEnd;
  return *this;
}

QDText& QDText::operator+=(const QDText& more) {
  if (more.IsEmpty()) return *this;
  last_piece_ = xml_.size() + more.last_piece_;
  xml_ += more.xml_;
  has_pieces_ = true;
  return *this;
}

QDText TextId(int id) { return Format(L"IDS_%05d", id).c_str(); }
QDText TextId(int id, int parameter) { return std::move(TextId(id).AddTextParam(parameter)); }

QDScreenWriter::QDScreenWriter(const QDDriverLayoutMetrics& metrics)
    : metrics_(metrics), xml_(kXmlDeclaration) {}

void QDScreenWriter::Begin(std::string_view tag) { ((xml_ += '<') += tag) += '>'; }
void QDScreenWriter::End(std::string_view tag) { (((xml_ += '<') += '/') += tag) += '>'; }

void QDScreenWriter::Text(std::string_view tag, const wchar_t* text) {
  const Scope element = Open(tag);
  AppendEscaped(xml_, WideToUtf8(text));
}

void QDScreenWriter::Word(std::string_view tag, std::string_view word) {
  const Scope element = Open(tag);
  xml_ += word;
}

void QDScreenWriter::Number(std::string_view tag, int number) {
  char digits[12];
  Word(tag, {digits, std::to_chars(digits, std::end(digits), number).ptr});
}

void QDScreenWriter::Real(std::string_view tag, double number, int decimals) {
  char digits[330];  // the largest number has 309 before its point
  const auto end =
      std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, decimals);
  Word(tag, {digits, end.ptr});
}

void QDScreenWriter::Colour(std::string_view tag, screen::Colour colour) {
  const Scope element = Open(tag);
  AppendFormat(xml_, "%06X", colour);
}

void QDScreenWriter::Date(std::string_view tag, const QDDateTime& date) {
  Word(tag, DateText(date));
}

void QDScreenWriter::Align(std::string_view tag, int align) { Word(tag, AlignWord(align)); }

void QDScreenWriter::Aligns(int horizontal, int vertical) {
  Align("horizontalAlign", horizontal);
  Align("verticalAlign", vertical);
}

void QDScreenWriter::KnownAligns(int horizontal, int vertical) {
  if (!AlignWord(horizontal).empty()) Align("horizontalAlign", horizontal);
  if (!AlignWord(vertical).empty()) Align("verticalAlign", vertical);
}

void QDScreenWriter::Texts(const QDText& text, std::string_view around) {
  if (text.IsEmpty()) return;
  if (!around.empty()) Begin(around);
  Word("text", text.Xml());
  if (!around.empty()) End(around);
}

void QDScreenWriter::Font(const STagFont& font) {
  const auto known = std::ranges::find(fonts_, font, &KnownFont::font);
  if (known != fonts_.end()) return Append(known->xml);
  const size_t begin = xml_.size();
  Begin("font");
  AppendElement(xml_, "name", font.name);
  Real("size", font.size, 2);
  Word("style", StyleWord(font.style));
  Aligns(font.horizontal_align, font.vertical_align);
  Colour("color", font.colour);
  End("font");
  fonts_.push_back({font, xml_.substr(begin)});
}

bool QDScreenWriter::Image(const screen::Picture& picture, int horizontal, int vertical,
                           std::string_view around) {
  QDString encoded;
  const bool by_id = !picture.id.IsEmpty();
  if (!by_id && !Encoded(picture.number, encoded)) return false;
  if (!around.empty()) Begin(around);
  Begin("image");
  by_id ? Text("imageId", picture.id) : Word("image64", encoded.View());
  KnownAligns(horizontal, vertical);
  End("image");
  if (!around.empty()) End(around);
  return true;
}

void QDScreenWriter::Variable(const wchar_t* name) {
  const Scope variable = Open("variable");
  Text("id", name);
}

int QDScreenWriter::Length(int code, bool is_gap, bool vertical) {
  if (code >= 0) return code;
  for (const KnownLength& known : lengths_) {
    if (known.code == code && known.is_gap == is_gap && known.vertical == vertical) {
      return known.millimetres;
    }
  }
  const auto along = [vertical](QDDriverLayoutMetrics::Lengths both) {
    return vertical ? both.cy : both.cx;
  };
  const int pixels = along(is_gap ? metrics_.Gap2Pixels(code) : metrics_.Size2Pixels(code));
  lengths_.push_back({code, is_gap, vertical, along(metrics_.Pixels2Size(pixels))});
  return lengths_.back().millimetres;
}
