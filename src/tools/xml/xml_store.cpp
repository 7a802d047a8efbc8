#include "tools/xml/xml_store.h"

#include <algorithm>

#include "platform/system/text/text.h"
#include "tools/xml/xml_text.h"

void XmlMemory::GiveBack(void* block, size_t size) {
  const size_t steps = (size + kStep - 1) / kStep;
  if (steps >= free_.size()) {
    large_.erase(block);
  } else if (steps > 0) {
    free_[steps] = new (block) FreeBlock{free_[steps]};
  }
}

void* XmlMemory::TakeLarge(size_t size) {
  auto block = std::make_unique_for_overwrite<char[]>(size);
  void* address = block.get();
  large_.emplace(address, std::move(block));
  return address;
}

void XmlMemory::AddPage() {
  pages_.push_back(std::make_unique_for_overwrite<char[]>(page_size_));
  at_ = pages_.back().get();
  room_ = page_size_;
  // Most documents are small, and a few are large.
  page_size_ = std::min<size_t>(page_size_ * 2, 64 * 1024);
}

char* XmlStore::KeepSource(std::string bytes) {
  source_ = std::move(bytes);
  source_.append(XmlMemory::kStep, '\0');
  return source_.data();
}

std::string_view XmlStore::Keep(std::string_view text) {
  char* copy = static_cast<char*>(memory_.Take(text.size()));
  std::memcpy(copy, text.data(), text.size());
  return {copy, text.size()};
}

XmlTag* XmlStore::FindTag(std::string_view utf8) {
  if (const auto known = tags_.find(utf8); known != tags_.end()) return known->second;

  if (!IsCleanUtf8(utf8)) return tags_[Keep(utf8)] = FindTag(CleanUtf8(utf8));
  const std::wstring wide = Utf8ToWide(utf8);
  const size_t bytes = (wide.size() + 1) * sizeof(wchar_t);
  wchar_t* units = static_cast<wchar_t*>(memory_.Take(bytes));
  std::memcpy(units, wide.c_str(), bytes);

  std::string closing(utf8.size() * kLongestXmlEntity + 3, '<');
  closing[1] = '/';
  char* end = WriteXmlText(closing.data() + 2, utf8);
  *end++ = '>';
  const size_t closing_size = end - closing.data();
  // The opening tag is copied from its third byte on, in whole steps too.
  closing.resize(closing_size + XmlMemory::kStep);
  XmlTag* tag = new (memory_.Take(sizeof(XmlTag)))
      XmlTag{this, Keep(utf8), Keep(closing).substr(0, closing_size), QDWString(units, false)};
  tags_.emplace(tag->utf8, tag);
  return tag;
}

void XmlStore::Delete(Node* node) {
  DeleteChildren(node);
  DropText(node);
  memory_.GiveBack(node, sizeof(Node));
}

void XmlStore::DeleteChild(Node* parent, Node* child) {
  Node*& first = parent->first_child_;
  (child == first ? first : child->previous_->next_) = child->next_;
  // Who stands behind it, else the first child, knows the one before it.
  if (Node* knows = child->next_ ? child->next_ : first) knows->previous_ = child->previous_;
  Delete(child);
}

void XmlStore::DeleteChildren(Node* node) {
  for (Node* child = node->first_child_; child;) {
    Node* next = child->next_;
    Delete(child);
    child = next;
  }
  node->first_child_ = nullptr;
}

void XmlStore::CopyInto(Node* copy, const Node& node) {
  SetText(copy, {node.text_, node.text_length_});
  for (const Node* child : node.Childs()) {
    Node* child_copy = NewNode(Tag(child->tag_->utf8));
    Append(copy, child_copy);
    CopyInto(child_copy, *child);
  }
}

void XmlStore::SetText(Node* node, std::string_view utf8) {
  const std::string_view text = utf8.empty() ? std::string_view() : Keep(utf8);
  DropText(node);
  if (text.empty()) return;
  node->text_ = text.data();
  node->text_length_ = static_cast<uint32_t>(text.size());
  node->text_is_owned_ = true;
  const uint8_t classes = XmlClassesOf(text);
  node->text_is_plain_ = !(classes & kXmlTextEnd) && IsPlain(text, classes);
}

void XmlStore::DropText(Node* node) {
  if (node->text_is_owned_) {
    memory_.GiveBack(const_cast<char*>(node->text_), node->text_length_);
  }
  BorrowText(node, "", 0, 0);
}
