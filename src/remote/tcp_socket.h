#pragma once

#include <atomic>

#include "platform/system/network/sockets.h"
#include "tools/string.h"

// One end of a TCP connection, or a listener. It owns its socket and has no buffer.
//
// One thread uses it at a time, but any thread may Close() it: a call that waits then fails.
class QDTcpSocket {
 public:
  QDTcpSocket() = default;
  QDTcpSocket(const QDTcpSocket&) = delete;
  QDTcpSocket& operator=(const QDTcpSocket&) = delete;
  ~QDTcpSocket() { Close(); }

  // The handle for the calls of platform/system/network/sockets.h.
  operator unsigned int() const { return handle_; }
  bool Valid() const { return handle_ != INVALID_SOCKET; }
  // Takes over a handle; one held before is forgotten, not closed.
  void Attach(unsigned int handle) { handle_ = handle; }
  // Forgets the handle without closing it.
  void Detach() { handle_ = INVALID_SOCKET; }

  // `host` is a dotted address or a name. Callers close first. Empty after a failure, which takes
  // 20 s when the host is silent.
  bool Connect(const char* host, int port);
  // `address` is in network byte order, 0 for every interface. Empty after a failure.
  bool Listen(int port, uint32_t address);
  // Fills this empty socket with the listener's next connection. Waits at most `milliseconds`,
  // or without limit when they are negative or 0; false, and still empty, without one.
  bool AcceptFrom(QDTcpSocket& listener, int milliseconds);

  // Waits up to 20 s for data: the bytes received, 0 when the peer has ended, -1 on failure,
  // -2 when nothing came.
  int Receive(void* buffer, int size);
  // From now on Receive gives -2 once so many milliseconds have passed, however much comes; 0 lifts
  // the limit.
  void LimitReceiving(uint32_t milliseconds);
  // Receives and drops `count` bytes; fewer when the connection ends or is silent for 20 s.
  int ReceiveDrop(int count);
  // The bytes sent, fewer than `length` when the connection broke; -1 when none.
  int Send(const void* data, int length);

  // Lets so much time pass, or less when another thread closes the socket: then false.
  bool Rest(uint32_t milliseconds);

  // While a Receive, a Send or a Rest is under way: the milliseconds that such calls have taken in
  // all since the last LimitReceiving. Else 0. Any thread may ask.
  uint32_t WaitedForPeer() const;

  // Lets the peer see the end of the data, for 5 ms, and closes. An empty socket stays empty.
  void Close();

  // Stays true after the peer has ended: see PeerHasEnded of platform/system/network/sockets.h.
  bool Connected() const;
  // The peer's dotted address; false, and `out` unchanged, without a connection.
  bool GetPeerName(QDString* out) const;
  // Tries the connection by sending a space, which the peer receives as data.
  bool IsOn();

 private:
  class Waiting;

  std::atomic<unsigned int> handle_ = INVALID_SOCKET;
  uint32_t receive_limit_ms_ = 0;
  uint32_t receive_begin_ = 0;  // ticks
  std::atomic<uint32_t> waited_ms_ = 0;
  // Within a call: the ticks at which it would have begun, had it been the only one.
  static constexpr int64_t kNotWaiting = -1;
  std::atomic<int64_t> waiting_since_ = kNotWaiting;
};
