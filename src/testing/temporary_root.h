#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "platform/system/files.h"

// A machine of its own for one test: drives, registry, serial links and local sockets lie in a new
// folder, which is gone at the end. The current folder is C:\plant\bin.
class TemporaryRoot {
 public:
  TemporaryRoot() {
    std::string folder = testing::TempDir() + "meridane_XXXXXX";
    path_ = mkdtemp(folder.data());
    setenv("MERIDANE_ROOT", path_.c_str(), 1);
    std::filesystem::create_directories(path_ + "/drive_c/plant/bin");
    EXPECT_TRUE(SetCurrentFolder(L"C:\\plant\\bin"));
  }
  ~TemporaryRoot() {
    SetCurrentFolder(L"Z:\\");
    std::filesystem::remove_all(path_);
  }
  TemporaryRoot(const TemporaryRoot&) = delete;
  TemporaryRoot& operator=(const TemporaryRoot&) = delete;

  // The folder on the machine; C:\ is its drive_c.
  const std::string& Path() const { return path_; }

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
  std::string path_;
};
