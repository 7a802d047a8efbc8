#pragma once

#include <string>

#include "platform/system/storage/files.h"

// A lock between processes, and between the threads of one: whoever holds the file of that name
// below the root folder. It ends with its holder, even by a crash.
class FileLock {
 public:
  explicit FileLock(std::string_view name) : name_(name) {}

  // False when another holds it and we do not wait (errno is then EWOULDBLOCK), or when the file
  // cannot be made.
  bool Lock(bool wait = true);
  void Unlock() { file_.Close(); }
  bool IsLocked() const { return file_.IsOpen(); }

 private:
  std::string name_;
  ScopedFile file_;
};
