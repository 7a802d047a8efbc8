#pragma once

#include <string>

#include "tools/xml/xml_document.h"

// "id=DATE size=50 ": the texts of a node and all below it, in order and without pictures.
inline std::string Texts(const XmlNode& node) {
  std::string out;
  const QDWString value = node.Value();
  if (!value.IsEmpty() && node.Tag() != L"image64") {
    out += WideToUtf8(node.Tag().View()) + "=" + WideToUtf8(value.View()) + " ";
  }
  for (const XmlNode* child : node.Childs()) out += Texts(*child);
  return out;
}

// The texts in pieces of XML; the pieces when they are not well-formed.
inline std::string Texts(const std::string& pieces) {
  XmlDocument document;
  return document.Parse(("<x>" + pieces + "</x>").c_str()) ? Texts(*document.Root()) : pieces;
}

// A node as it is written; empty for none.
inline std::string XmlOf(const XmlNode* node) {
  QDString text;
  if (node) node->CreateXmlCode(text);
  return text.Text();
}
