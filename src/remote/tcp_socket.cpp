#include "remote/tcp_socket.h"

#include <cerrno>

#include "platform/system/threads.h"

namespace {

constexpr int kSilenceLimitMs = 20000;
constexpr int kFarewellMs = 5;

}  // namespace

// Counts the time of one call that depends on the peer.
class QDTcpSocket::Waiting {
 public:
  explicit Waiting(QDTcpSocket& socket)
      : socket_(socket), since_(GetTickCount() - socket.waited_ms_) {
    socket_.waiting_since_ = since_;
  }
  ~Waiting() {
    socket_.waiting_since_ = kNotWaiting;
    socket_.waited_ms_ = GetTickCount() - since_;
  }

 private:
  QDTcpSocket& socket_;
  const uint32_t since_;
};

uint32_t QDTcpSocket::WaitedForPeer() const {
  const int64_t since = waiting_since_;
  return since == kNotWaiting ? 0 : GetTickCount() - static_cast<uint32_t>(since);
}

bool QDTcpSocket::Connect(const char* host, int port) {
  handle_ = OpenTcpSocket();
  SocketAddress peer{0, static_cast<uint16_t>(port)};
  if (Valid() && ResolveHost(host, peer.address) && ConnectSocket(handle_, peer)) return true;
  Close();
  return false;
}

bool QDTcpSocket::Listen(int port, uint32_t address) {
  if (!Valid()) {
    handle_ = OpenTcpSocket();
    if (!BindSocket(handle_, {address, static_cast<uint16_t>(port)})) {
      Close();
      return false;
    }
  }
  if (ListenSocket(handle_)) return true;
  Close();
  return false;
}

bool QDTcpSocket::AcceptFrom(QDTcpSocket& listener, int milliseconds) {
  if (milliseconds > 0 && WaitReadable(listener, milliseconds) <= 0) return false;
  handle_ = AcceptSocket(listener);
  return Valid();
}

void QDTcpSocket::LimitReceiving(uint32_t milliseconds) {
  receive_limit_ms_ = milliseconds;
  receive_begin_ = GetTickCount();
  waited_ms_ = 0;
}

int QDTcpSocket::Receive(void* buffer, int size) {
  int patience = kSilenceLimitMs;
  if (receive_limit_ms_ > 0) {
    const uint32_t passed = GetTickCount() - receive_begin_;
    if (passed >= receive_limit_ms_) return -2;
    patience = static_cast<int>(std::min<uint32_t>(patience, receive_limit_ms_ - passed));
  }
  const Waiting waiting(*this);
  const int ready = WaitReadable(handle_, patience);
  if (ready <= 0) return ready == 0 ? -2 : -1;
  return ReceiveBytes(handle_, buffer, size);
}

int QDTcpSocket::ReceiveDrop(int count) {
  char dropped[1024];
  int done = 0;
  while (done < count) {
    const int got = Receive(dropped, std::min<int>(sizeof dropped, count - done));
    if (got <= 0) break;
    done += got;
  }
  return done;
}

int QDTcpSocket::Send(const void* data, int length) {
  const Waiting waiting(*this);
  return SendBytes(handle_, data, length);
}

bool QDTcpSocket::Rest(uint32_t milliseconds) {
  constexpr uint32_t kLookEveryMs = 50;
  const uint32_t waited_before = waited_ms_;
  {
    const Waiting waiting(*this);
    const uint32_t begin = GetTickCount();
    for (uint32_t passed = 0; Valid() && passed < milliseconds; passed = GetTickCount() - begin) {
      Sleep(std::min(kLookEveryMs, milliseconds - passed));
    }
  }
  waited_ms_ = waited_before;  // this waiting was not for the peer
  return Valid();
}

void QDTcpSocket::Close() {
  const unsigned int closing = handle_.exchange(INVALID_SOCKET);
  if (closing == INVALID_SOCKET) return;
  const int reason = errno;  // the caller may still want to know why it failed
  if (ShutdownSending(closing)) WaitReadable(closing, kFarewellMs);
  closesocket(closing);
  errno = reason;
}

bool QDTcpSocket::Connected() const {
  SocketAddress peer;
  return GetPeerAddress(handle_, peer);
}

bool QDTcpSocket::GetPeerName(QDString* out) const {
  SocketAddress peer;
  if (!GetPeerAddress(handle_, peer)) return false;
  *out = DottedAddress(peer.address).c_str();
  return true;
}

bool QDTcpSocket::IsOn() { return Send(" ", 1) == 1; }
