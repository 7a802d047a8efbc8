#pragma once

#include "tools/xml/xml_document.h"

// What elements and text styles of the form before 2.5 have in common.
namespace migration {

// The values of "horizontalAlign" and "verticalAlign".
enum AlignCode { kLeft = 1, kRight = 2, kTop = 4, kBottom = 8, kCenter = 16 };

// The node's "color"; black without one.
uint32_t ColorOf(const XmlNode& old);

}  // namespace migration

// The font of an element or a text style, which may also name a style.
class QDFontInfo {
 public:
  // Whether the node has either.
  bool Load(const XmlNode& old);
  // Appends what there is of "style" and "font".
  void Write(XmlNode& parent) const;

 private:
  QDWString name_;
  int style_ = 0;
  double size_ = 3;
  uint32_t color_ = 0;
  double orientation_ = 0;
  QDWString style_file_;
};
