#pragma once

#include <vector>

#include "tools/xml/xml_document.h"

// What readers and editors do with the nodes of a document again and again.

// The node at the path; what is missing of it is made.
inline XmlNode& NodeOrNew(XmlNode& parent, const wchar_t* path) {
  if (!parent.Node(path)) parent.SetValue(path, L"");
  return *parent.Node(path);
}

// The children of the node at the path, all or those of one tag; none when there is no such node.
// The list stays as it is while the caller adds and removes.
template <typename Node>
std::vector<Node*> ChildrenAt(Node* parent, const wchar_t* path, const wchar_t* tag = nullptr) {
  std::vector<Node*> children;
  if (Node* node = parent ? parent->Node(path) : nullptr) {
    for (Node* child : node->Childs()) {
      if (!tag || child->Tag() == tag) children.push_back(child);
    }
  }
  return children;
}

// All children of a node that may be missing.
inline std::vector<const XmlNode*> ChildrenOf(const XmlNode* node) { return ChildrenAt(node, L""); }

// The first child, of that tag or of any, whose `key` has exactly that text; null when there is
// none, or no parent. Unlike a path's filter, it finds every text.
template <typename Node>
Node* ChildWith(Node* parent, const wchar_t* tag, const wchar_t* key, const wchar_t* text) {
  if (!parent) return nullptr;
  for (Node* child : parent->Childs()) {
    if ((!tag || child->Tag() == tag) && child->Value(key) == text) return child;
  }
  return nullptr;
}
inline const XmlNode* ChildWith(const XmlNode& parent, const wchar_t* key, const wchar_t* text) {
  return ChildWith(&parent, nullptr, key, text);
}

// Appends a copy of a node of any document, and returns it.
inline XmlNode& AppendCopy(XmlNode& parent, const XmlNode& node) {
  return *parent.NewChild(node.Tag()) = node;
}

// Documents write a flag as "T" or "F"; any other text, and a missing node, is false.
constexpr const wchar_t* TrueOrFalse(bool flag) { return flag ? L"T" : L"F"; }
inline bool IsTrue(const XmlNode& node, const wchar_t* path) { return node.Value(path) == L"T"; }
inline void SetFlag(XmlNode& node, const wchar_t* path, bool flag) {
  node.SetValue(path, TrueOrFalse(flag));
}
