#pragma once

#include <cstdlib>
#include <memory>
#include <string_view>

#include "tools/xml/xml_document.h"

// Gathers the UTF-8 text of elements.
class XmlWriter {
 public:
  void Write(std::string_view bytes);
  void Write(const XmlDocument::XmlNode& node);
  // As remote editors read a node: each tag begins in lower case, an element has either children or
  // a text, and one with neither is left out. So is one for whose tag `shows` answers false; it may
  // also shorten the text.
  using Shows = bool (*)(std::string_view tag, std::string_view& text);
  void WriteForEditors(const XmlDocument::XmlNode& node, Shows shows);
  std::string_view Bytes() const { return {bytes_.get(), static_cast<size_t>(at_ - bytes_.get())}; }

 private:
  // Room for that many bytes behind at_, and for the last step of a copy.
  void Reserve(size_t bytes) {
    if (static_cast<size_t>(end_ - at_) < bytes) Grow(bytes);
  }
  void Grow(size_t bytes);

  struct Freed {
    void operator()(char* bytes) const { std::free(bytes); }
  };
  std::unique_ptr<char, Freed> bytes_;
  char* at_ = nullptr;
  char* end_ = nullptr;
};
