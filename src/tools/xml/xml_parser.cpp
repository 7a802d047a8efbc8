#include "tools/xml/xml_parser.h"

#include <string>
#include <vector>

#include "tools/xml/xml_store.h"
#include "tools/xml/xml_text.h"

namespace {

using Node = XmlDocument::XmlNode;

class Parser {
 public:
  explicit Parser(XmlStore& store) : store_(store) {}

  Node* Parse(char* at) {
    if (at[0] == '<' && at[1] == '?') {
      at = std::strstr(at, "?>");
      if (!at) return nullptr;
      at += 2;
    }
    if (*at != '<') return nullptr;
    // Each turn begins at a '<'.
    do {
      at = at[1] == '/' && !open_.empty() ? CloseElement(at + 2) : OpenElement(at + 1);
      if (!at) return nullptr;
      if (open_.empty()) return root_;
      at = ReadText(at);
    } while (*at == '<');
    return nullptr;
  }

 private:
  struct Run {
    char* text;
    size_t length;
  };
  struct Element {
    Node* node;
    std::string_view tag;  // its very bytes: the closing tag must have the same
    size_t first_run;      // in runs_
    uint8_t classes;       // of all bytes of its text
  };

  // Both begin behind the '<' or "</" and return the place behind the '>', or null.
  char* OpenElement(char* at) {
    char* end = at;
    uint8_t classes = 0;
    for (; *end != '>'; ++end) {
      if (*end == 0) return nullptr;
      classes |= XmlClassOf(*end);
    }
    std::string_view tag(at, end - at);
    const bool empty = tag.ends_with('/');
    if (empty) tag.remove_suffix(1);
    if (open_.size() == kMostXmlLevels) return nullptr;

    XmlTag* const kept = classes & kXmlAmpersand ? TagWithEntities(tag) : store_.Tag(tag);
    // As it would be written, nobody could read it again.
    if (kept->utf8.starts_with('/') || kept->utf8.ends_with('/')) return nullptr;
    Node* node = store_.NewNode(kept);
    if (open_.empty()) {
      root_ = node;
    } else {
      XmlStore::Append(open_.back().node, node);
    }
    if (!empty) open_.push_back({node, tag, runs_.size(), 0});
    return end + 1;
  }

  // Tags are written with entities, as texts are.
  XmlTag* TagWithEntities(std::string_view code) {
    std::string tag(code);
    tag.resize(ReadXmlText(tag.data(), tag.size()));
    return store_.Tag(tag);
  }

  char* CloseElement(char* at) {
    const Element& element = open_.back();
    // Stops at the terminating zero, which no tag holds.
    if (std::strncmp(at, element.tag.data(), element.tag.size()) != 0) return nullptr;
    at += element.tag.size();
    if (*at != '>') return nullptr;
    SetText(element);
    open_.pop_back();
    return at + 1;
  }

  char* ReadText(char* at) {
    char* const begin = at;
    uint8_t classes = 0;
    uint8_t last;
    do {
      last = XmlClassOf(*at++);
      classes |= last;
    } while (!(last & kXmlTextEnd));
    --at;
    if (at != begin) {
      runs_.push_back({begin, static_cast<size_t>(at - begin)});
      open_.back().classes |= classes;
    }
    return at;
  }

  // The element's text is all its runs, one behind the other.
  void SetText(const Element& element) {
    const size_t count = runs_.size() - element.first_run;
    if (count == 0) return;
    Run text = runs_[element.first_run];
    std::string joined;
    if (count > 1) {
      for (size_t i = element.first_run; i < runs_.size(); ++i) {
        joined.append(runs_[i].text, runs_[i].length);
      }
      text = {joined.data(), joined.size()};
    }
    runs_.resize(element.first_run);

    if (element.classes & kXmlMultiByte && !IsCleanUtf8({text.text, text.length})) {
      joined = CleanUtf8({text.text, text.length});
      text = {joined.data(), joined.size()};
    }
    if (element.classes & kXmlAmpersand) text.length = ReadXmlText(text.text, text.length);
    if (text.text == joined.data()) {
      store_.SetText(element.node, {text.text, text.length});
    } else {
      XmlStore::BorrowText(element.node, text.text, text.length, element.classes);
    }
  }

  XmlStore& store_;
  Node* root_ = nullptr;
  std::vector<Element> open_;
  std::vector<Run> runs_;
};

}  // namespace

Node* ParseXml(XmlStore& store, char* text) { return Parser(store).Parse(text); }
