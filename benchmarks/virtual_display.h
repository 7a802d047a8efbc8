#pragma once

#include <fcntl.h>

#include <stdexcept>
#include <string>

#include "testing/processes.h"

// A display of its own (Xvfb), at whose keyboard xdotool types.
class VirtualDisplay {
 public:
  VirtualDisplay() {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error("no pipe is left");
    server_ = StartProcess({"Xvfb", "-displayfd", "1", "-nolisten", "tcp", "-noreset"},
                           {.errors = "/dev/null", .descriptors = {{ends[1], STDOUT_FILENO}}});
    close(ends[1]);
    std::string number;
    for (char digit; read(ends[0], &digit, 1) == 1 && digit != '\n';) number += digit;
    close(ends[0]);
    if (number.empty()) throw std::runtime_error("Xvfb cannot be started");
    setting_ = "DISPLAY=:" + number;
  }
  VirtualDisplay(const VirtualDisplay&) = delete;
  VirtualDisplay& operator=(const VirtualDisplay&) = delete;
  ~VirtualDisplay() { EndProcess(server_, SIGTERM); }

  // The line of the environment that brings a program here.
  const std::string& Setting() const { return setting_; }

  // Presses keys, named as xdotool does, in the window of that title.
  void Type(const std::string& title, const std::string& keys) const {
    const std::string xdotool = setting_ + " xdotool ";
    RunCommand(xdotool + "search --onlyvisible --name '" + title + "' windowfocus sleep 0.5; " +
               xdotool + "key --delay 100 " + keys);
  }

 private:
  pid_t server_ = -1;
  std::string setting_;
};
