#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "tools/xml/xml_nodes.h"

// Carries the fields of an element from its XML node or into it, so that one list of fields serves
// files, undo, the clipboard and the viewers' layout. What a node lacks leaves the field as it is;
// writing changes no field.
class ElementFields {
 public:
  enum Purpose { kForFile, kForViewer };  // viewers get no formulas
  struct Word {
    int value;
    const wchar_t* word;
  };
  static constexpr double kLongest = 100000;  // no length is read as more, or less than minus it

  // With `only`, the path of a field or the tag of a list, that alone is carried.
  static ElementFields Reading(const XmlNode& node, std::wstring_view only = {}) {
    return {&node, nullptr, kForFile, only};
  }
  static ElementFields Writing(XmlNode& node, Purpose purpose = kForFile,
                               std::wstring_view only = {}) {
    return {nullptr, &node, purpose, only};
  }
  // One of the two is null.
  const XmlNode* Source() const { return source_; }
  XmlNode* Target() const { return target_; }
  Purpose GetPurpose() const { return purpose_; }
  // For a field that is costly to make.
  bool Carries(std::wstring_view path) const;

  void Text(const wchar_t* path, QDWString& text);
  void OptionalText(const wchar_t* path, QDWString& text);  // not written when empty
  void Formula(const wchar_t* path, QDWString& text);
  void Length(const wchar_t* path, double& length);  // two decimals
  void Number(const wchar_t* path, int& number, int least, int most);
  void Color(const wchar_t* path, uint32_t& color);
  void Flag(const wchar_t* path, bool& flag);          // "T" or "F"
  void OptionalFlag(const wchar_t* path, bool& flag);  // "T" or nothing
  void Padding(const wchar_t* path, bool& flag);       // 1 or 0; "T" and any count are read too
  // An unknown word leaves the value.
  void Choice(const wchar_t* path, int& value, std::span<const Word> words);

  // A child of that tag for each item; `each(fields, item)` lists the item's fields.
  template <typename Item, typename Each>
  void List(const wchar_t* tag, std::vector<Item>& items, Each each) {
    if (!Carries(tag)) return;
    if (source_) items.clear();
    for (const XmlNode* child : ChildrenAt(source_, L"", tag)) {
      ElementFields fields = Reading(*child);
      each(fields, items.emplace_back());
    }
    if (!target_) return;
    for (Item& item : items) {
      ElementFields fields = Writing(*target_->NewChild(tag), purpose_);
      each(fields, item);
    }
  }

 private:
  ElementFields(const XmlNode* source, XmlNode* target, Purpose purpose, std::wstring_view only)
      : source_(source), target_(target), purpose_(purpose), only_(only) {}
  bool Writes(const wchar_t* path) const { return target_ && Carries(path); }
  // True when there is a text to be read.
  bool Read(const wchar_t* path, QDWString& text) const;

  const XmlNode* source_;
  XmlNode* target_;
  Purpose purpose_;
  std::wstring_view only_;  // empty: all
};
