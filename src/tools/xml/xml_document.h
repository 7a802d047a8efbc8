#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <iterator>
#include <memory>
#include <string>
#include <string_view>

#include "platform/system/text/text.h"
#include "tools/string.h"

class XmlStore;
struct XmlTag;

// A document of elements that have a tag, a text and child elements, and nothing else: the form of
// every configuration file, web answer, screen and report.
//
// Paths name a node below the one that is asked: "CommSystem/COM_RS", and with a filter
// "Unit?Name=V?/Text" (the first Unit whose Name holds V) or "Unit?Name?" (the first that has a
// Name). Only the first match of a segment is followed. An empty path is the node itself.
//
// The document owns its nodes and keeps their texts as UTF-8; texts are given out as copies.
// A document has no lock; while nobody changes it, any number of threads may read it.
class XmlDocument {
 public:
  class XmlNode;

  XmlDocument();
  // A document whose root is a copy of the node; it takes the file name of the node's document.
  explicit XmlDocument(const XmlNode& node);
  XmlDocument(const XmlDocument& other);
  XmlDocument& operator=(const XmlDocument& other);
  virtual ~XmlDocument();

  // Ends every node. The file name stays.
  void Reset();
  // Starts anew with an empty root element.
  void Create(const wchar_t* tag);
  // False when the file cannot be read or is no such document: it is then empty, and still takes
  // the file name.
  bool Load(const wchar_t* path);
  // Reads a UTF-8 text. Elements nested more than 500 deep are refused.
  bool Parse(const char* text);
  // True once the document is on the disk; missing folders are made. On any failure the old file
  // is as it was, and the document stays dirty. A document without root is not saved.
  bool Save();
  bool SaveAs(const wchar_t* path);
  // The document's UTF-8 text; of a document without root only the header.
  void CreateXmlCode(QDString& out, bool with_header = true) const;
  // False when the stream did not take it all.
  bool SaveXmlCode(FILE* stream, bool with_header = true) const;

  bool IsOK() const { return root_ != nullptr; }
  // Null for an empty document.
  XmlNode* Root() { return root_; }
  const XmlNode* Root() const { return root_; }

  // Those of the root; an empty document has no node anywhere.
  XmlNode* Node(const wchar_t* path);
  const XmlNode* Node(const wchar_t* path) const;
  QDWString Value(const wchar_t* path, const wchar_t* fallback = L"") const;
  bool Erase(const wchar_t* path);

  const QDWString& FileName() const { return file_name_; }
  void SetFileName(const wchar_t* name) { file_name_ = name; }
  // For the document's users, who set it after a change. Saving and starting anew clear it.
  void SetDirty(bool dirty) { dirty_ = dirty; }
  bool Dirty() const { return dirty_; }

  // The one copy of a tag that all its nodes share; it lives until the document starts anew.
  const QDWString& Tag(const wchar_t* text, int length);

 private:
  XmlStore& Store();
  bool Parse(std::string bytes);

  std::unique_ptr<XmlStore> store_;
  XmlNode* root_ = nullptr;
  QDWString file_name_;
  bool dirty_ = false;
};

// An element. Its address is good until it is erased or its document starts anew.
class XmlDocument::XmlNode {
  // Walks the children; gives pointers to them. Erasing a child ends only iterators that stand
  // on it.
  template <typename Node, bool kReverse>
  class ChildIterator {
   public:
    using iterator_category = std::bidirectional_iterator_tag;
    using value_type = Node*;
    using difference_type = std::ptrdiff_t;
    using pointer = Node* const*;
    using reference = Node*;

    ChildIterator() = default;
    // An iterator that may change the node serves where a reading one is asked.
    template <typename Other>
    ChildIterator(const ChildIterator<Other, kReverse>& other)
        : parent_(other.parent_), at_(other.at_) {}

    Node* operator*() const { return at_; }
    ChildIterator& operator++() { return Move(!kReverse); }
    ChildIterator& operator--() { return Move(kReverse); }
    ChildIterator operator++(int) {
      ChildIterator before = *this;
      ++*this;
      return before;
    }
    ChildIterator operator--(int) {
      ChildIterator before = *this;
      --*this;
      return before;
    }
    bool operator==(const ChildIterator& other) const { return at_ == other.at_; }

   private:
    friend class XmlNode;
    template <typename, bool>
    friend class ChildIterator;
    ChildIterator(Node* parent, Node* at) : parent_(parent), at_(at) {}

    ChildIterator& Move(bool forward) {
      if (!at_) {
        at_ = kReverse ? parent_->first_child_ : parent_->LastChild();
      } else if (forward) {
        at_ = at_->next_;
      } else {
        at_ = at_ == parent_->first_child_ ? nullptr : at_->previous_;
      }
      return *this;
    }

    Node* parent_ = nullptr;
    Node* at_ = nullptr;
  };

  template <typename Iterator>
  struct Range {
    Iterator first, last;
    Iterator begin() const { return first; }
    Iterator end() const { return last; }
  };

 public:
  using Iterator = ChildIterator<XmlNode, false>;
  using ConstIterator = ChildIterator<const XmlNode, false>;
  using ReverseIterator = ChildIterator<XmlNode, true>;
  using ConstReverseIterator = ChildIterator<const XmlNode, true>;

  // An empty node for that document, which outlives it and doesn't start anew meanwhile.
  XmlNode(XmlDocument* document, const wchar_t* tag, int length = -1);
  XmlNode(const XmlNode&) = delete;
  ~XmlNode();

  // Becomes a copy of the other: tag, text and children. The other may be this very node or lie
  // below it.
  XmlNode& operator=(const XmlNode& other);

  XmlDocument& Document() const;
  const QDWString& Tag() const;

  // The node's own text.
  QDWString Value() const;
  void SetValue(const wchar_t* text);

  int Size() const;
  // for (const XmlNode* child : node->Childs()) ...
  Range<Iterator> Childs() { return {ChildsBegin(), ChildsEnd()}; }
  Range<ConstIterator> Childs() const { return {ChildsBegin(), ChildsEnd()}; }
  Iterator ChildsBegin() { return {this, first_child_}; }
  Iterator ChildsEnd() { return {this, nullptr}; }
  ConstIterator ChildsBegin() const { return {this, first_child_}; }
  ConstIterator ChildsEnd() const { return {this, nullptr}; }
  ReverseIterator ReverseChildsBegin() { return {this, LastChild()}; }
  ReverseIterator ReverseChildsEnd() { return {this, nullptr}; }
  ConstReverseIterator ReverseChildsBegin() const { return {this, LastChild()}; }
  ConstReverseIterator ReverseChildsEnd() const { return {this, nullptr}; }

  // Appends a node that was made for this document. Returns where the document now keeps it.
  XmlNode* AddChild(std::unique_ptr<XmlNode> node);
  // Appends an empty element.
  XmlNode* NewChild(const wchar_t* tag);
  // Deletes the node with all below it; does nothing when it is no child of this one.
  void RemoveChild(XmlNode* node);
  // Deletes the children. Tag and text stay.
  void Reset();

  // The node at the path, or null.
  XmlNode* Node(const wchar_t* path);
  const XmlNode* Node(const wchar_t* path) const;
  // NodeV(L"Unit?Name=%s?", name): the path is formatted first. A text put into it cannot change
  // what is looked for: with a "?" in it nothing is found.
  template <typename... Args>
  XmlNode* NodeV(const wchar_t* format, const Args&... args) {
    return Node(FormatPath(format, args...).c_str());
  }
  template <typename... Args>
  const XmlNode* NodeV(const wchar_t* format, const Args&... args) const {
    return Node(FormatPath(format, args...).c_str());
  }

  // The text of the node at the path, or the fallback when there is no such node.
  QDWString Value(const wchar_t* path, const wchar_t* fallback = L"") const;

  // Sets the text of the node at the path. What is missing of the path is made first, one element
  // a segment, with what its filter asks for.
  void SetValue(const wchar_t* path, const wchar_t* value);
  void SetValue(const wchar_t* path, const char* utf8);
  void SetValue(const wchar_t* path, int value);
  void SetValue(const wchar_t* path, double value);  // six decimals
  void SetValue(const wchar_t* path, uint32_t value);

  // Deletes the node at the path with all below it; false when there is none.
  bool Erase(const wchar_t* path);
  template <typename... Args>
  bool EraseV(const wchar_t* format, const Args&... args) {
    return Erase(FormatPath(format, args...).c_str());
  }
  // Deletes every child of that tag; always true.
  bool EraseTag(const wchar_t* tag);
  // Deletes the index-th (from 0) child of that tag; false when there is none.
  bool EraseTag(const wchar_t* tag, int index);

  // Appends the node's UTF-8 text.
  void CreateXmlCode(QDString& out) const;
  // False when the stream did not take it all.
  bool SaveXmlCode(FILE* stream) const;

 private:
  friend class XmlDocument;
  friend class XmlPath;
  friend class XmlStore;
  friend class XmlWriter;

  explicit XmlNode(XmlTag* tag) : tag_(tag) {}

  template <typename... Args>
  static std::wstring FormatPath(const wchar_t* format, const Args&... args) {
    const std::wstring path = Format(format, args...);
    const auto marks = [](std::wstring_view text) { return std::ranges::count(text, L'?'); };
    return marks(path) == marks(format) ? path : L"?";
  }

  // The first child keeps the last one in its previous_, which closes the ring backwards.
  XmlNode* LastChild() const { return first_child_ ? first_child_->previous_ : nullptr; }
  void SwapContent(XmlNode& other);

  XmlTag* tag_;
  const char* text_ = "";  // UTF-8
  uint32_t text_length_ = 0;
  bool text_is_owned_ = false;  // else it lies in the text that was parsed
  bool text_is_plain_ = true;   // has nothing that is written as an entity
  XmlNode* first_child_ = nullptr;
  XmlNode* next_ = nullptr;
  XmlNode* previous_ = nullptr;
};

using XmlNode = XmlDocument::XmlNode;

// `out` becomes the text with " & ' < > written as entities.
void Text2Xml(QDString& out, const char* text);
void Text2Xml(QDWString& out, const wchar_t* text);
// The way back. Only those five entities are known; every other & stands for itself.
void Xml2Text(QDString& out, const char* text);
void Xml2Text(QDWString& out, const wchar_t* text);
