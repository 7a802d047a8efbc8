#pragma once

#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "platform/system/threads.h"
#include "testing/temporary_root.h"

// Joins a serial port of the test's machine with whatever socat can address: another terminal, or
// a program that talks over its input and output.
class SerialCable {
 public:
  // `far_end` is an address of socat; a program runs in the folder of the root.
  SerialCable(const TemporaryRoot& root, const std::string& port, std::string far_end) {
    const std::string link = root.Path() + "/serial/" + port;
    std::filesystem::create_directories(root.Path() + "/serial");
    std::string program = "socat";
    std::string near_end = "pty,raw,echo=0,link=" + link;
    // A program begins to talk at once: opening the port would drop what it has said before.
    if (far_end.starts_with("exec:")) near_end += ",wait-slave,pty-interval=0.01";
    char* const arguments[] = {program.data(), near_end.data(), far_end.data(), nullptr};
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addchdir_np(&actions, root.Path().c_str());
    EXPECT_EQ(posix_spawnp(&process_, "socat", &actions, nullptr, arguments, environ), 0);
    posix_spawn_file_actions_destroy(&actions);
    EXPECT_TRUE(WaitForPort(link));
  }
  SerialCable(const SerialCable&) = delete;
  SerialCable& operator=(const SerialCable&) = delete;
  ~SerialCable() {
    if (process_ <= 0) return;
    kill(process_, SIGTERM);
    waitpid(process_, nullptr, 0);
  }

  // False when there is no such port after ten seconds.
  static bool WaitForPort(const std::string& link) {
    for (int i = 0; i < 10000; ++i) {
      if (access(link.c_str(), F_OK) == 0) return true;
      Sleep(1);
    }
    return false;
  }

 private:
  pid_t process_ = 0;
};
