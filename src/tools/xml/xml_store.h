#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "tools/string.h"
#include "tools/xml/xml_document.h"
#include "tools/xml/xml_text.h"

// Memory that is given back all at once, and block by block meanwhile. A block may be read and
// written up to the next multiple of 16 bytes, so that short texts are copied in whole steps.
class XmlMemory {
 public:
  static constexpr size_t kStep = 16;

  void* Take(size_t size) {
    const size_t steps = (size + kStep - 1) / kStep;
    if (steps >= free_.size()) return TakeLarge(steps * kStep);
    if (FreeBlock* block = free_[steps]) {
      free_[steps] = block->next;
      return block;
    }
    if (room_ < steps * kStep) AddPage();
    char* block = at_;
    at_ += steps * kStep;
    room_ -= steps * kStep;
    return block;
  }
  // `size` is what was asked for.
  void GiveBack(void* block, size_t size);

 private:
  struct FreeBlock {
    FreeBlock* next;
  };

  void* TakeLarge(size_t size);
  void AddPage();

  std::array<FreeBlock*, 33> free_{};  // by their size in steps
  char* at_ = nullptr;
  size_t room_ = 0;
  size_t page_size_ = 1024;
  std::vector<std::unique_ptr<char[]>> pages_;
  std::unordered_map<void*, std::unique_ptr<char[]>> large_;
};

// A tag, once for all nodes of a document that have it.
struct XmlTag {
  XmlStore* store;
  std::string_view utf8;
  std::string_view closing;  // "</tag>" as it is written
  QDWString wide;            // borrowed from the store
};

// What the nodes of a document live in. Each start of a document begins a new one.
class XmlStore {
 public:
  using Node = XmlDocument::XmlNode;

  explicit XmlStore(XmlDocument* document) : document_(document) {}
  XmlStore(const XmlStore&) = delete;
  XmlStore& operator=(const XmlStore&) = delete;

  XmlDocument& Document() const { return *document_; }

  // Keeps the text of a parsed document, from which nodes borrow. It ends in a zero byte, and
  // XmlMemory::kStep bytes behind it may be read.
  char* KeepSource(std::string bytes);

  XmlTag* Tag(std::string_view utf8) {
    XmlTag*& recent = recent_tags_[Slot(utf8)];
    if (!recent || recent->utf8 != utf8) recent = FindTag(utf8);
    return recent;
  }

  Node* NewNode(XmlTag* tag) { return new (memory_.Take(sizeof(Node))) Node(tag); }
  void DeleteChildren(Node* node);
  static void Append(Node* parent, Node* child) {
    if (Node* first = parent->first_child_) {
      first->previous_->next_ = child;
      child->previous_ = first->previous_;
      first->previous_ = child;
    } else {
      parent->first_child_ = child;
      child->previous_ = child;
    }
  }
  void DeleteChild(Node* parent, Node* child);
  // Makes the empty `copy` a copy of the node, which may belong to another document.
  void CopyInto(Node* copy, const Node& node);

  // Gives the node a text of its own, which may be the one it has.
  void SetText(Node* node, std::string_view utf8);
  void DropText(Node* node);
  // The text lies in what KeepSource keeps. `classes` are those of its bytes as they were read.
  static void BorrowText(Node* node, const char* text, size_t length, uint8_t classes) {
    node->text_ = text;
    node->text_length_ = static_cast<uint32_t>(length);
    node->text_is_owned_ = false;
    node->text_is_plain_ = IsPlain({text, length}, classes);
  }

 private:
  // Whether every writer may copy the text as it is.
  static bool IsPlain(std::string_view text, uint8_t classes) {
    if (classes & (kXmlAmpersand | kXmlSpecial | kXmlControl)) return false;
    return !(classes & kXmlMultiByte) || IsAllowedXmlText(text);
  }
  // The node and all below it; nothing links to it any more.
  void Delete(Node* node);
  static uint8_t Slot(std::string_view utf8) {
    if (utf8.empty()) return 0;
    const auto byte = [&](size_t at) { return static_cast<uint8_t>(utf8[at]); };
    return static_cast<uint8_t>(utf8.size() * 37 + byte(0) * 11 + byte(utf8.size() / 2) * 5 +
                                byte(utf8.size() - 1));
  }
  XmlTag* FindTag(std::string_view utf8);
  std::string_view Keep(std::string_view text);

  XmlDocument* document_;
  XmlMemory memory_;
  std::string source_;
  // Ordered: no choice of tags makes the search slow.
  std::map<std::string_view, XmlTag*> tags_;
  std::array<XmlTag*, 256> recent_tags_{};  // by Slot()
};
