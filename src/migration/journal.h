#pragma once

#include <functional>

#include "migration/steps.h"

// Called before each file that is converted or copied. May throw, which ends the work.
using NextFile = std::function<void(const wchar_t* path)>;

// What a migration does to files outside the configuration folder, noted before it is done, so that
// it can be taken back. The history is too large to be copied. Throws a MigrationFailure.
//
// The file "journal" of its folder has three texts an entry, each ended by a zero:
//   new,   path,  nothing             there was no such file
//   kept,  path,  a file beside it    which holds what the file held
//   moved, path,  where it went
class Journal {
 public:
  // The folder ends in a backslash, and is made if need be.
  explicit Journal(const QDWString& folder);

  // Before the file is made or changed.
  void WillChange(const wchar_t* path);
  // The file need not be there. What is made in its place is taken back too.
  void Remove(const wchar_t* path);
  // In these two no target exists, and no two are the same. A file that cannot be read is not
  // copied.
  void MoveAll(std::span<const migration::Move> moves);
  void CopyAll(std::span<const migration::Move> copies, const NextFile& next);

  // Takes back all that is noted, the latest first. May itself be interrupted at any moment.
  void Undo();

 private:
  void Append(const std::string& entries);
  void CutAt(size_t length);

  QDWString folder_;
  QDWString path_;
  ScopedFile file_;
};
