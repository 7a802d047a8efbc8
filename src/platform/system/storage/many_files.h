#pragma once

#include <cstdint>
#include <map>

#include "platform/system/storage/files.h"

// As _wrename in one folder, for who has listed it and found no file of the new name in any
// spelling: it does not look again. `from` is spelled as in the list.
int RenameListed(const wchar_t* folder, const wchar_t* from, const wchar_t* to);

// Many files with one wait for the disk: while this lives, what its thread hands to _commit and to
// CommitFolder only waits for Commit(). One at a time in a thread.
class CommitTogether {
 public:
  CommitTogether();
  CommitTogether(const CommitTogether&) = delete;
  CommitTogether& operator=(const CommitTogether&) = delete;
  ~CommitTogether();

  // True once all of it is on the disk.
  bool Commit();

 private:
  friend int _commit(int file);
  int Add(int file);

  std::map<uint64_t, ScopedFile> disks_;  // with a file of each
};
