#pragma once

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <vector>

#include "platform/system/network/sockets.h"

// A port of this machine that answers no connect, like a host without power: a listener whose queue
// is full.
class SilentHost {
 public:
  SilentHost() {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* const any = reinterpret_cast<sockaddr*>(&address);
    if (bind(listener_, any, size) != 0 || getsockname(listener_, any, &size) != 0 ||
        listen(listener_, 0) != 0) {
      return;
    }
    port_ = ntohs(address.sin_port);
    do {
      queue_.push_back(OpenTcpSocket());
    } while (ConnectSocket(queue_.back(), {address.sin_addr.s_addr, port_}, 100));
  }
  SilentHost(const SilentHost&) = delete;
  SilentHost& operator=(const SilentHost&) = delete;
  ~SilentHost() {
    for (const SOCKET socket : queue_) closesocket(socket);
    close(listener_);
  }

  // 0 when the system refuses one.
  uint16_t Port() const { return port_; }

 private:
  const int listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  uint16_t port_ = 0;
  std::vector<SOCKET> queue_;
};
