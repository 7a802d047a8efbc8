#pragma once

#include <string_view>

#include "tools/xml/xml_document.h"

// Finds elements by the paths that the document's header tells of.
class XmlPath {
 public:
  using Node = XmlDocument::XmlNode;

  struct Found {
    Node* parent;  // null when the path is the node itself
    Node* node;    // null when nothing is there
  };
  static Found Find(Node* from, std::wstring_view path);
  static Node* FindOrMake(Node* from, std::wstring_view path);

 private:
  struct Segment;
  static Node* FindChild(Node* parent, const Segment& segment);
};
