#pragma once

#include <set>
#include <vector>

#include "tools/xml/xml_document.h"

// Gives things whose names become file names each a valid name of its own.
class UniqueNames {
 public:
  // Whether two valid names that differ in the case of their letters only are one name.
  enum Case { kEachCaseIsItsOwn, kAnyCaseIsTheSame };
  explicit UniqueNames(Case rule) : rule_(rule) {}

  // Of a thing that will ask later: if the name is valid, nobody else gets it meanwhile.
  void Reserve(const QDWString& name);
  // The name itself if it is valid and the first to ask for it. Else it is normalised, and numbered
  // if that is taken in any case of letters: "A/1" beside "A_1" becomes "A_1_2". Empty stays empty.
  QDWString Give(const QDWString& name);

 private:
  std::wstring KeyOf(const QDWString& name) const;

  Case rule_;
  std::set<std::wstring> given_;  // their keys
  std::set<std::wstring> taken_;  // given or reserved, in upper case
};

// Names that have changed, and the texts that follow them. A name counts at the start of a text,
// of a variable in a formula ("[") and behind a filter (":"). It ends with the text, or at the
// character that its kind of name ends at.
class Renames {
 public:
  explicit Renames(wchar_t terminator) : terminator_(terminator) {}

  // The first for an old name holds.
  void Add(const QDWString& old_name, const QDWString& new_name);
  // Null when it has not changed.
  const QDWString* Find(const QDWString& old_name) const;
  // In all texts at and below the node. Where several names fit, the longest is meant; what has
  // been renamed is not looked at again.
  void Apply(XmlNode& node) const;

 private:
  struct Pair {
    QDWString old_name, new_name;
  };
  const Pair* AtStartOf(std::wstring_view text) const;
  QDWString Applied(std::wstring_view text) const;

  wchar_t terminator_;
  std::vector<Pair> pairs_;
};
