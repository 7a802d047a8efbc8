#include "tools/xml/xml_writer.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "tools/xml/xml_store.h"
#include "tools/xml/xml_text.h"

namespace {

// Most tags and texts are shorter than a step or two, which a call of memcpy would cost more than.
char* CopySteps(char* to, std::string_view text) {
  if (text.size() > 4 * XmlMemory::kStep) {
    std::memcpy(to, text.data(), text.size());
  } else {
    for (size_t i = 0; i < text.size(); i += XmlMemory::kStep) {
      std::memcpy(to + i, text.data() + i, XmlMemory::kStep);
    }
  }
  return to + text.size();
}

// There is room for kLongestXmlEntity bytes a byte, or when the text is plain, for its last step.
char* CopyText(char* to, std::string_view text, bool is_plain) {
  if (is_plain) return CopySteps(to, text);
  return WriteXmlText(to, IsAllowedXmlText(text) ? text : AllowedXmlText(text));
}

}  // namespace

void XmlWriter::Grow(size_t bytes) {
  const size_t used = at_ - bytes_.get();
  const size_t size = std::max<size_t>({used * 2, used + bytes, 4096});
  char* grown = static_cast<char*>(std::realloc(bytes_.get(), size));
  if (!grown) throw std::bad_alloc();
  static_cast<void>(bytes_.release());
  bytes_.reset(grown);
  at_ = grown + used;
  end_ = grown + size;
}

void XmlWriter::Write(std::string_view bytes) {
  Reserve(bytes.size());
  at_ = std::copy(bytes.begin(), bytes.end(), at_);
}

void XmlWriter::Write(const XmlDocument::XmlNode& node) {
  const std::string_view closing = node.tag_->closing;
  const std::string_view text(node.text_, node.text_length_);

  // The opening tag is the closing one without its slash.
  Reserve(closing.size() + XmlMemory::kStep);
  *at_ = '<';
  at_ = CopySteps(at_ + 1, closing.substr(2));
  for (const auto* child : node.Childs()) Write(*child);

  Reserve(text.size() * (node.text_is_plain_ ? 1 : kLongestXmlEntity) + closing.size() +
          2 * XmlMemory::kStep);
  at_ = CopyText(at_, text, node.text_is_plain_);
  at_ = CopySteps(at_, closing);
}

void XmlWriter::WriteForEditors(const XmlDocument::XmlNode& node, Shows shows) {
  const std::string_view closing = node.tag_->closing;
  std::string_view text(node.text_, node.first_child_ ? 0 : node.text_length_);
  if ((!node.first_child_ && text.empty()) || !shows(closing.substr(2, closing.size() - 3), text)) {
    return;
  }
  const char first = closing[2] >= 'A' && closing[2] <= 'Z' ? closing[2] - 'A' + 'a' : closing[2];

  Reserve(closing.size() + XmlMemory::kStep);
  char* const opened = at_;
  at_ = CopySteps(at_ + 1, closing.substr(2));
  opened[0] = '<';
  opened[1] = first;
  for (const auto* child : node.Childs()) WriteForEditors(*child, shows);

  Reserve(text.size() * kLongestXmlEntity + closing.size() + 2 * XmlMemory::kStep);
  at_ = CopyText(at_, text, node.text_is_plain_);
  char* const closed = at_;
  at_ = CopySteps(at_, closing);
  closed[2] = first;
}
