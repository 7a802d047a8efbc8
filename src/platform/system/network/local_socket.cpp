#include "platform/system/network/local_socket.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>

namespace {

// An address has room for some hundred bytes. Naming the root folder by its descriptor makes every
// folder fit.
struct Address {
  explicit Address(const std::string& name)
      : folder(open(RootFolder().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)) {
    const std::string path = "/proc/self/fd/" + std::to_string(folder) + '/' + name;
    fits = folder.IsOpen() && path.size() < sizeof(address.sun_path);
    if (fits) memcpy(address.sun_path, path.c_str(), path.size() + 1);
  }
  const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(&address); }

  ScopedFile folder;
  sockaddr_un address = {.sun_family = AF_UNIX, .sun_path = {}};
  bool fits = false;
};

ScopedFile NewSocket() { return ScopedFile(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0)); }

}  // namespace

ScopedFile ListenLocal(const std::string& name) {
  std::error_code ignored;
  std::filesystem::create_directories(RootFolder(), ignored);
  const Address address(name);
  ScopedFile listener = NewSocket();
  if (!address.fits || !listener.IsOpen()) return ScopedFile();
  unlink(address.address.sun_path);
  if (bind(listener, address.Get(), sizeof(sockaddr_un)) != 0 || listen(listener, 16) != 0) {
    return ScopedFile();
  }
  return listener;
}

ScopedFile AcceptLocal(int listener) {
  return ScopedFile(accept4(listener, nullptr, nullptr, SOCK_CLOEXEC));
}

ScopedFile ConnectLocal(const std::string& name) {
  const Address address(name);
  ScopedFile connection = NewSocket();
  if (!address.fits || !connection.IsOpen() ||
      connect(connection, address.Get(), sizeof(sockaddr_un)) != 0) {
    return ScopedFile();
  }
  return connection;
}
