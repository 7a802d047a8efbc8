#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <string>
#include <string_view>

#include "remote/tcp_socket.h"
#include "testing/free_port.h"
#include "testing/processes.h"
#include "testing/temporary_folder.h"

// A lighttpd of its own for one test or measurement: an independent server on a free port of this
// machine, over a new folder that is gone at the end. Its settings name it var.folder.
class Lighttpd {
 public:
  explicit Lighttpd(std::string_view extra_settings = "") : extra_settings_(extra_settings) {}
  Lighttpd(const Lighttpd&) = delete;
  Lighttpd& operator=(const Lighttpd&) = delete;
  ~Lighttpd() { EndProcess(process_); }

  const std::string& Folder() const { return folder_.Path(); }
  void Write(const std::string& name, std::string_view bytes) const {
    std::ofstream(folder_.Path() + "/" + name, std::ios::binary) << bytes;
  }

  // True once it answers.
  bool Start() {
    // Another process may take the port before lighttpd does: then try the next one.
    for (int i = 0; i < 5; ++i) {
      port_ = FreePort();
      const std::string folder = "\"" + folder_.Path() + "\"\n";
      Write("settings", "var.folder = " + folder + "server.document-root = " + folder +
                            "server.errorlog = var.folder + \"/errors\"\nserver.bind = "
                            "\"127.0.0.1\"\nserver.port = " +
                            std::to_string(port_) + "\n" + extra_settings_);
      process_ = StartProcess({"/usr/sbin/lighttpd", "-D", "-f", folder_.Path() + "/settings"});
      if (process_ < 0) return false;
      while (waitpid(process_, nullptr, WNOHANG) == 0) {
        if (QDTcpSocket().Connect("127.0.0.1", port_)) return true;
        usleep(1000);
      }
      process_ = -1;
    }
    return false;
  }
  int Port() const { return port_; }

 private:
  const TemporaryFolder folder_;
  const std::string extra_settings_;
  int port_ = 0;
  pid_t process_ = -1;
};
