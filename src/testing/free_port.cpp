#include "testing/free_port.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstdio>

namespace {

constexpr int kFirstPort = 20000, kPorts = 12000;

// The socket, or -1 when somebody has the address.
template <typename Address>
int Bound(int family, const Address& address) {
  const int handle = socket(family, SOCK_STREAM | SOCK_CLOEXEC, 0);
  if (bind(handle, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return handle;
  close(handle);
  return -1;
}

bool IsUnused(int port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(static_cast<uint16_t>(port));
  const int probe = Bound(AF_INET, address);
  return probe >= 0 && close(probe) == 0;
}

// By a local socket without a file, which stays open and goes with the process.
bool Reserve(int port) {
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  std::snprintf(address.sun_path + 1, sizeof address.sun_path - 1, "meridane test port %d", port);
  return Bound(AF_UNIX, address) >= 0;
}

}  // namespace

int FreePort() {
  for (int i = 0; i < kPorts; ++i) {
    const int port = kFirstPort + (getpid() % kPorts * 16 + i) % kPorts;
    if (Reserve(port) && IsUnused(port)) return port;
  }
  return 0;
}
