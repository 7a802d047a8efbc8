#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "tools/string.h"

// The user's texts in one language, by their numbers, as a language table file (.stc) holds them.
// All numbers are big-endian:
//
//    0               2          count of records
//    2               8 a record id (2), offset of the text in the file (4), its size in bytes (2);
//                               by ascending id
//    2 + 8 * count   2          QDCRC16 of all before it
//    anywhere after             the texts in UTF-8
//
// The whole table is read at once. It may be read by any number of threads.
class QDStringTableFile {
 public:
  QDStringTableFile() = default;
  QDStringTableFile(const QDStringTableFile&) = delete;
  QDStringTableFile& operator=(const QDStringTableFile&) = delete;

  // False, and an empty table, when the file cannot be read or its checksum is wrong.
  bool SetFile(const wchar_t* path);

  // False, and `out` as it was, when the table has no such text. The narrow form is UTF-8.
  bool LoadString(QDWString& out, uint32_t id) const;
  bool LoadString(QDString& out, uint32_t id) const;

  // All texts in the table's order, for those who hand out whole tables. The text is UTF-8 and
  // lives as long as the table.
  struct Entry {
    uint32_t id;
    std::string_view text;
  };
  int Size() const { return static_cast<int>(entries_.size()); }
  const Entry& operator[](int i) const { return entries_[static_cast<size_t>(i)]; }

 private:
  const Entry* Find(uint32_t id) const;

  std::string bytes_;
  std::vector<Entry> entries_;
};

// The table of the language that the program runs in. Set once at the start, before other threads
// run; false when the file is no language table.
bool SetQDLoadStringTableFile(const wchar_t* path);
// The text of that number, or `out` as it was when there is none: fill it with a default.
QDWString& QDLoadString(uint32_t id, QDWString& out);
QDString& QDLoadString(uint32_t id, QDString& out);
// The text of that number, or an empty one.
QDWString QDLoadString(uint32_t id);
