#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>
#include <system_error>

#include "testing/wait_for.h"

// A new folder of the machine, which is gone at the end with all that lies in it.
class TemporaryFolder {
 public:
  TemporaryFolder() {
    std::string folder = std::filesystem::temp_directory_path() / "meridane_XXXXXX";
    path_ = mkdtemp(folder.data());
  }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;
  ~TemporaryFolder() {
    // A process that was just killed may have helpers that still write.
    std::error_code error;
    WaitFor([&] { return std::filesystem::remove_all(path_, error), !error; });
  }

  // Without a slash at its end.
  const std::string& Path() const { return path_; }

 private:
  std::string path_;
};
