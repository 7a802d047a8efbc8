#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

// A TCP port of this machine that nobody has now. Another process may take it before the caller.
inline int FreePort() {
  const int probe = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  auto* plain = reinterpret_cast<sockaddr*>(&address);
  const bool found = bind(probe, plain, size) == 0 && getsockname(probe, plain, &size) == 0;
  close(probe);
  return found ? ntohs(address.sin_port) : 0;
}
