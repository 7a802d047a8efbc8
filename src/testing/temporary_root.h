#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "platform/system/storage/files.h"
#include "testing/temporary_folder.h"

// A machine of its own for one test: drives, registry, serial links and local sockets lie in a new
// folder, which is gone at the end. The current folder is C:\plant\bin.
class TemporaryRoot {
 public:
  TemporaryRoot() {
    setenv("MERIDANE_ROOT", Path().c_str(), 1);
    std::filesystem::create_directories(Path() + "/drive_c/plant/bin");
    EXPECT_TRUE(SetCurrentFolder(L"C:\\plant\\bin"));
  }
  ~TemporaryRoot() { SetCurrentFolder(L"Z:\\"); }
  TemporaryRoot(const TemporaryRoot&) = delete;
  TemporaryRoot& operator=(const TemporaryRoot&) = delete;

  // The folder on the machine; C:\ is its drive_c.
  const std::string& Path() const { return folder_.Path(); }

  // A file under its stored path, with the folders it needs.
  void Write(const wchar_t* path, std::string_view bytes) const {
    const std::filesystem::path native(NativePath(path));
    std::filesystem::create_directories(native.parent_path());
    std::ofstream(native, std::ios::binary) << bytes;
  }
  std::string Read(const wchar_t* path) const {
    std::string bytes;
    EXPECT_TRUE(ReadFileBytes(path, bytes));
    return bytes;
  }

 private:
  const TemporaryFolder folder_;
};
