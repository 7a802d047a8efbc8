#include "platform/system/network/sockets.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <linux/sockios.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <deque>
#include <mutex>

namespace {

// A handle names a slot by its low bits; the rest counts the sockets that the slot has had, so that
// an old handle is told from a new one.
constexpr uint32_t kSlots = 1 << 14;

struct Slot {
  // The handle in the upper half, below it the calls that are inside and whether it is open.
  std::atomic<uint64_t> state{0};
  int descriptor = -1;  // written while nobody can be inside
  uint32_t next_free = 0;
};
constexpr uint64_t kOpen = 1;
constexpr uint64_t kOneCall = 2;

bool IsOpenAs(uint64_t state, SOCKET handle) { return state >> 32 == handle && (state & kOpen); }
bool IsLeft(uint64_t state) { return (state & 0xFFFFFFFF) == 0; }

// Neither needs construction or destruction: static objects of the program own sockets too.
constinit Slot slots[kSlots];
constinit std::mutex free_slots;  // guards all below
uint32_t never_used = 0;
// Freed slots in the order they were freed: a number comes back as late as possible.
uint32_t first_free = kSlots;
uint32_t last_free = kSlots;

// Takes over the descriptor, which is closed when no slot is left.
SOCKET NewHandle(int descriptor) {
  if (descriptor < 0) return INVALID_SOCKET;
  uint32_t index;
  {
    const std::lock_guard guard(free_slots);
    if (never_used < kSlots) {
      index = never_used++;
    } else if (first_free < kSlots) {
      index = first_free;
      first_free = slots[index].next_free;
    } else {
      close(descriptor);
      errno = EMFILE;
      return INVALID_SOCKET;
    }
  }
  Slot& slot = slots[index];
  const auto last = static_cast<uint32_t>(slot.state.load() >> 32);
  SOCKET handle = last == 0 ? kSlots + index : last + kSlots;
  if (handle < kSlots || handle == INVALID_SOCKET) handle = kSlots + index;
  slot.descriptor = descriptor;
  slot.state.store(uint64_t{handle} << 32 | kOpen);
  return handle;
}

void FreeSlot(uint32_t index) {
  const std::lock_guard guard(free_slots);
  slots[index].next_free = kSlots;
  (first_free < kSlots ? slots[last_free].next_free : first_free) = index;
  last_free = index;
}

// A call that is inside a socket. The descriptor stays its own until the last one has left.
class Inside {
 public:
  explicit Inside(SOCKET handle) : slot_(slots[handle % kSlots]), handle_(handle) {
    uint64_t state = slot_.state.load();
    while (IsOpenAs(state, handle)) {
      if (slot_.state.compare_exchange_weak(state, state + kOneCall)) {
        descriptor_ = slot_.descriptor;
        return;
      }
    }
    errno = EBADF;
  }
  Inside(const Inside&) = delete;
  Inside& operator=(const Inside&) = delete;
  ~Inside() {
    if (descriptor_ < 0) return;
    if (IsLeft(slot_.state.fetch_sub(kOneCall) - kOneCall)) {
      const int why = errno;
      close(descriptor_);
      FreeSlot(handle_ % kSlots);
      errno = why;
    }
  }

  explicit operator bool() const { return descriptor_ >= 0; }
  int operator*() const { return descriptor_; }

  // Once for each socket.
  bool Close() { return slot_.state.fetch_and(~kOpen) & kOpen; }

  // What a call gives that has ended with `result`: a failure if the socket was closed meanwhile.
  int Outcome(int64_t result) const {
    if (slot_.state.load() & kOpen) return static_cast<int>(result);
    errno = EBADF;
    return -1;
  }

 private:
  Slot& slot_;
  const SOCKET handle_;
  int descriptor_ = -1;
};

// Repeats a system call that a signal has interrupted.
template <typename Call>
auto Repeat(Call call) {
  auto result = call();
  while (result < 0 && errno == EINTR) result = call();
  return result;
}

bool SetOption(int descriptor, int level, int option, int value) {
  return setsockopt(descriptor, level, option, &value, sizeof value) == 0;
}

sockaddr_in Native(const SocketAddress& address) {
  sockaddr_in native{};
  native.sin_family = AF_INET;
  native.sin_addr.s_addr = address.address;
  native.sin_port = htons(address.port);
  return native;
}
SocketAddress FromNative(const sockaddr_in& native) {
  return {native.sin_addr.s_addr, ntohs(native.sin_port)};
}

// 1 when an event came, 0 when the time is up, -1 on failure.
int Wait(int descriptor, short events, int milliseconds) {
  using Clock = std::chrono::steady_clock;
  const auto end = Clock::now() + std::chrono::milliseconds(milliseconds);
  pollfd wanted{descriptor, events, 0};
  for (int left = milliseconds;;) {
    const int result = poll(&wanted, 1, left);
    if (result >= 0 || errno != EINTR) return result;
    if (milliseconds >= 0) {
      const auto rest = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
      left = rest > 0 ? static_cast<int>(rest) : 0;
    }
  }
}

using NameCall = int (*)(int, sockaddr*, socklen_t*);
bool ReadAddress(SOCKET socket, NameCall call, SocketAddress& address) {
  const Inside inside(socket);
  sockaddr_in native{};
  socklen_t size = sizeof native;
  if (!inside || call(*inside, reinterpret_cast<sockaddr*>(&native), &size) != 0) return false;
  address = FromNative(native);
  return true;
}

int Receive(SOCKET socket, void* buffer, int size, int flags) {
  const Inside inside(socket);
  if (!inside) return -1;
  return inside.Outcome(Repeat([&] { return recv(*inside, buffer, size, flags); }));
}

// An empty datagram counts as no bytes and would hide all behind it.
void DropEmptyDatagrams(int descriptor) {
  char byte;
  const auto peek = [&] {
    return Repeat([&] { return recv(descriptor, &byte, 1, MSG_PEEK | MSG_DONTWAIT); });
  };
  while (peek() == 0) Repeat([&] { return recv(descriptor, &byte, 1, MSG_DONTWAIT); });
}

bool IsDatagramSocket(int descriptor) {
  int type = 0;
  socklen_t size = sizeof type;
  return getsockopt(descriptor, SOL_SOCKET, SO_TYPE, &type, &size) == 0 && type == SOCK_DGRAM;
}

}  // namespace

SOCKET OpenTcpSocket() {
  const int descriptor = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  if (descriptor >= 0) {
    SetOption(descriptor, IPPROTO_TCP, TCP_NODELAY, 1);
    SetOption(descriptor, SOL_SOCKET, SO_REUSEADDR, 1);
  }
  return NewHandle(descriptor);
}

SOCKET OpenUdpSocket() {
  const int descriptor = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (descriptor >= 0) {
    SetOption(descriptor, SOL_SOCKET, SO_REUSEADDR, 1);
    SetOption(descriptor, SOL_SOCKET, SO_BROADCAST, 1);
  }
  return NewHandle(descriptor);
}

bool OpenSocketPair(SOCKET ends[2]) {
  int descriptors[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, descriptors) != 0) return false;
  for (int i = 0; i < 2; ++i) ends[i] = NewHandle(descriptors[i]);
  if (ends[0] != INVALID_SOCKET && ends[1] != INVALID_SOCKET) return true;
  closesocket(ends[0]);
  closesocket(ends[1]);
  return false;
}

bool closesocket(SOCKET socket) {
  Inside inside(socket);
  if (!inside || !inside.Close()) return false;
  // Wakes whoever waits inside.
  shutdown(*inside, SHUT_RDWR);
  return true;
}

bool BindSocket(SOCKET socket, const SocketAddress& local) {
  const Inside inside(socket);
  if (!inside) return false;
  // Or else the "free" port may be another line's, which would get none of its replies any more.
  if (local.port == 0 && IsDatagramSocket(*inside)) SetOption(*inside, SOL_SOCKET, SO_REUSEADDR, 0);
  const sockaddr_in native = Native(local);
  return bind(*inside, reinterpret_cast<const sockaddr*>(&native), sizeof native) == 0;
}

bool ListenSocket(SOCKET socket) {
  const Inside inside(socket);
  return inside && listen(*inside, SOMAXCONN) == 0;
}

SOCKET AcceptSocket(SOCKET listener) {
  const Inside inside(listener);
  if (!inside) return INVALID_SOCKET;
  const int descriptor = Repeat([&] { return accept4(*inside, nullptr, nullptr, SOCK_CLOEXEC); });
  if (descriptor >= 0) SetOption(descriptor, IPPROTO_TCP, TCP_NODELAY, 1);
  return NewHandle(descriptor);
}

bool ConnectSocket(SOCKET socket, const SocketAddress& peer, int limit_ms) {
  const Inside inside(socket);
  if (!inside) return false;
  const int flags = fcntl(*inside, F_GETFL);
  const sockaddr_in native = Native(peer);
  fcntl(*inside, F_SETFL, flags | O_NONBLOCK);
  int error = 0;
  if (connect(*inside, reinterpret_cast<const sockaddr*>(&native), sizeof native) != 0) {
    error = errno;
  }
  if (error == EINPROGRESS || error == EINTR) {
    socklen_t size = sizeof error;
    if (Wait(*inside, POLLOUT, limit_ms) <= 0) {
      error = ETIMEDOUT;
    } else if (getsockopt(*inside, SOL_SOCKET, SO_ERROR, &error, &size) != 0) {
      error = errno;
    }
  }
  fcntl(*inside, F_SETFL, flags);
  errno = error;
  return inside.Outcome(error) == 0;
}

bool ShutdownSending(SOCKET socket) {
  const Inside inside(socket);
  return inside && shutdown(*inside, SHUT_WR) == 0;
}

int WaitReadable(SOCKET socket, int milliseconds) {
  const Inside inside(socket);
  return inside ? inside.Outcome(Wait(*inside, POLLIN, milliseconds)) : -1;
}

std::vector<bool> WaitAnyReadable(std::span<const SOCKET> sockets, int milliseconds) {
  std::deque<Inside> insides;
  std::vector<pollfd> wanted;
  for (const SOCKET socket : sockets) {
    const Inside& inside = insides.emplace_back(socket);
    wanted.push_back({*inside, POLLIN, 0});
    if (!inside) milliseconds = 0;
  }
  Repeat([&] { return poll(wanted.data(), wanted.size(), milliseconds); });
  std::vector<bool> readable;
  for (const pollfd& one : wanted) readable.push_back(one.fd < 0 || one.revents != 0);
  return readable;
}

int PendingBytes(SOCKET socket) {
  const Inside inside(socket);
  int count = 0;
  if (!inside || ioctl(*inside, FIONREAD, &count) != 0) return -1;
  if (count == 0 && IsDatagramSocket(*inside)) {
    DropEmptyDatagrams(*inside);
    ioctl(*inside, FIONREAD, &count);
  }
  return count;
}

int UntakenBytes(SOCKET socket) {
  const Inside inside(socket);
  int count = 0;
  return inside && ioctl(*inside, SIOCOUTQ, &count) == 0 ? count : -1;
}

bool PeerHasEnded(SOCKET socket) {
  const Inside inside(socket);
  if (!inside) return true;
  char byte;
  const auto got = Repeat([&] { return recv(*inside, &byte, 1, MSG_PEEK | MSG_DONTWAIT); });
  return got == 0 || (got < 0 && errno != EAGAIN);
}

int ReceiveBytes(SOCKET socket, void* buffer, int size) { return Receive(socket, buffer, size, 0); }
int PeekBytes(SOCKET socket, void* buffer, int size) {
  return Receive(socket, buffer, size, MSG_PEEK);
}

int ReceiveDatagram(SOCKET socket, void* buffer, int size, SocketAddress* sender) {
  const Inside inside(socket);
  if (!inside) return -1;
  sockaddr_in native{};
  const auto got = Repeat([&] {
    socklen_t address_size = sizeof native;
    return recvfrom(*inside, buffer, size, 0, reinterpret_cast<sockaddr*>(&native), &address_size);
  });
  if (sender != nullptr && got >= 0) *sender = FromNative(native);
  return inside.Outcome(got);
}

int SendBytes(SOCKET socket, const void* bytes, int length) {
  const Inside inside(socket);
  if (!inside) return -1;
  const char* next = static_cast<const char*>(bytes);
  int sent = 0;
  do {
    const auto taken =
        Repeat([&] { return send(*inside, next + sent, length - sent, MSG_NOSIGNAL); });
    if (taken < 0) return sent > 0 ? sent : -1;
    sent += static_cast<int>(taken);
  } while (sent < length);
  return sent;
}

int SendDatagram(SOCKET socket, const void* bytes, int length, const SocketAddress& peer) {
  const Inside inside(socket);
  if (!inside) return -1;
  const sockaddr_in native = Native(peer);
  return static_cast<int>(Repeat([&] {
    return sendto(*inside, bytes, length, MSG_NOSIGNAL, reinterpret_cast<const sockaddr*>(&native),
                  sizeof native);
  }));
}

bool SetSendBuffer(SOCKET socket, int bytes) {
  const Inside inside(socket);
  return inside && SetOption(*inside, SOL_SOCKET, SO_SNDBUF, bytes);
}

bool GetLocalAddress(SOCKET socket, SocketAddress& local) {
  return ReadAddress(socket, &getsockname, local);
}
bool GetPeerAddress(SOCKET socket, SocketAddress& peer) {
  return ReadAddress(socket, &getpeername, peer);
}

bool ResolveHost(const char* host, uint32_t& address) {
  const in_addr_t dotted = inet_addr(host);
  if (dotted != INADDR_NONE) {
    address = dotted;
    return true;
  }
  addrinfo wanted{};
  wanted.ai_family = AF_INET;
  wanted.ai_socktype = SOCK_STREAM;
  addrinfo* found = nullptr;
  if (getaddrinfo(host, nullptr, &wanted, &found) != 0) return false;
  address = reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr.s_addr;
  freeaddrinfo(found);
  return true;
}

std::string DottedAddress(uint32_t address) {
  char text[INET_ADDRSTRLEN];
  return inet_ntop(AF_INET, &address, text, sizeof text);
}
