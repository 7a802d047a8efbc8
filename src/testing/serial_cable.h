#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "testing/processes.h"
#include "testing/temporary_root.h"
#include "testing/wait_for.h"

// Joins a serial port of the test's machine with whatever socat can address: another terminal, or
// a program that talks over its input and output.
class SerialCable {
 public:
  // `far_end` is an address of socat; a program runs in the folder of the root.
  SerialCable(const TemporaryRoot& root, const std::string& port, const std::string& far_end) {
    const std::string link = root.Path() + "/serial/" + port;
    std::filesystem::create_directories(root.Path() + "/serial");
    std::string near_end = "pty,raw,echo=0,link=" + link;
    // A program begins to talk at once: opening the port would drop what it has said before.
    if (far_end.starts_with("exec:")) near_end += ",wait-slave,pty-interval=0.01";
    process_ = StartProcess({"socat", near_end, far_end}, {.folder = root.Path()});
    EXPECT_TRUE(WaitForPort(link));
  }
  SerialCable(const SerialCable&) = delete;
  SerialCable& operator=(const SerialCable&) = delete;
  ~SerialCable() { EndProcess(process_, SIGTERM); }

  // False when there is no such port after ten seconds.
  static bool WaitForPort(const std::string& link) {
    return WaitFor([&] { return access(link.c_str(), F_OK) == 0; });
  }

 private:
  pid_t process_ = -1;
};
