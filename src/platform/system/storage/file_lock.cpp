#include "platform/system/storage/file_lock.h"

#include <sys/file.h>

#include <cerrno>
#include <filesystem>

bool FileLock::Lock(bool wait) {
  if (IsLocked()) return true;
  const std::string root = RootFolder();
  std::error_code failure;
  std::filesystem::create_directories(root, failure);
  const std::string path = root + '/' + name_;
  ScopedFile file(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666));
  // On a disk that has become read-only the file of earlier days serves as well.
  if (!file.IsOpen()) file = ScopedFile(open(path.c_str(), O_RDONLY | O_CLOEXEC));
  if (!file.IsOpen()) {
    if (failure) errno = failure.value();
    return false;
  }
  while (flock(file, wait ? LOCK_EX : LOCK_EX | LOCK_NB) != 0) {
    if (errno != EINTR) return false;
  }
  file_ = std::move(file);
  return true;
}
