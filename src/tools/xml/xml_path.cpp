#include "tools/xml/xml_path.h"

#include <algorithm>
#include <optional>
#include <string>

#include "tools/xml/xml_store.h"

// One step of a path: a tag, and what its filter asks of the child: that a node lies at a path
// below it, or that this node's text is a certain one.
struct XmlPath::Segment {
  std::wstring_view tag;
  std::optional<std::wstring_view> filter_path;
  std::optional<std::string> filter_value;
  bool broken = false;  // the filter is not closed

  // Takes the first segment off the path, and the slashes around it; none at the path's end.
  static std::optional<Segment> Take(std::wstring_view& path);
};

std::optional<XmlPath::Segment> XmlPath::Segment::Take(std::wstring_view& path) {
  path.remove_prefix(std::min(path.size(), path.find_first_not_of(L'/')));
  if (path.empty()) return {};

  Segment segment;
  const size_t end = std::min(path.size(), path.find_first_of(L"/?"));
  segment.tag = path.substr(0, end);
  path.remove_prefix(end);
  if (path.starts_with(L'?')) {
    const size_t close = path.find(L'?', 1);
    segment.broken = close == path.npos || (close + 1 < path.size() && path[close + 1] != L'/');
    const std::wstring_view filter = path.substr(1, std::min(close, path.size()) - 1);
    const size_t equals = filter.find(L'=');
    segment.filter_path = filter.substr(0, equals);
    if (equals != filter.npos) segment.filter_value = WideToUtf8(filter.substr(equals + 1));
    path.remove_prefix(std::min(path.size(), close == path.npos ? close : close + 1));
  }
  path.remove_prefix(std::min(path.size(), path.find_first_not_of(L'/')));
  return segment;
}

XmlPath::Node* XmlPath::FindChild(Node* parent, const Segment& segment) {
  for (Node* child : parent->Childs()) {
    if (child->tag_->wide.View() != segment.tag) continue;
    if (!segment.filter_path) return child;
    const Node* asked = Find(child, *segment.filter_path).node;
    if (asked && (!segment.filter_value ||
                  *segment.filter_value == std::string_view(asked->text_, asked->text_length_))) {
      return child;
    }
  }
  return nullptr;
}

XmlPath::Found XmlPath::Find(Node* from, std::wstring_view path) {
  Found found = {nullptr, from};
  while (const auto segment = Segment::Take(path)) {
    if (segment->broken) return {};
    found = {found.node, FindChild(found.node, *segment)};
    if (!found.node) return {};
  }
  return found;
}

XmlPath::Node* XmlPath::FindOrMake(Node* from, std::wstring_view path) {
  XmlStore& store = *from->tag_->store;
  while (const auto segment = Segment::Take(path)) {
    Node* child = segment->broken ? nullptr : FindChild(from, *segment);
    if (!child) {
      child = store.NewNode(store.Tag(WideToUtf8(segment->tag)));
      XmlStore::Append(from, child);
      // The new element is one that the same path finds.
      if (segment->filter_path) {
        Node* asked = FindOrMake(child, *segment->filter_path);
        if (segment->filter_value) store.SetText(asked, *segment->filter_value);
      }
    }
    from = child;
  }
  return from;
}
