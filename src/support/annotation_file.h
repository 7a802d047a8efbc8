#pragma once

#include <string>
#include <string_view>

#include "support/data_file.h"
#include "tools/string.h"

// The texts of an event file's records, which lie in a file beside it. A record keeps where its
// text stands; 0 means none. Texts are never changed or removed. They are UTF-8.
//
// After a header of 16 bytes follow the texts: a length of 2 bytes, the text, and a zero that the
// length counts.
class AnnotationFile {
 public:
  // Names the file; it is opened, or created with its folders, when it is first needed.
  void SetPath(const QDWString& path, bool read_only);
  void Close() { file_.Close(); }
  // As those of EventRecordFile.
  void StoreTogether() { waits_for_disk_ = false; }
  bool Commit() { return !file_.IsOpen() || file_.Commit(); }

  // A record's text belongs there. A power cut may have taken it; no other one takes its place.
  void KeepClearOf(uint32_t place);
  // Where the text stands from now on; 0 for an empty one, and when it cannot be written. What
  // exceeds 65,534 bytes is cut off.
  uint32_t Append(std::string_view text);
  // Empty when there is none. Good until the file is used again.
  std::string_view Read(uint32_t place);

 private:
  QDWString path_;
  bool read_only_ = true;
  bool waits_for_disk_ = true;
  int64_t first_free_ = 0;
  DataFile file_;
};
