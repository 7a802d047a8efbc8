#pragma once

#include <atomic>

#include "platform/system/locks.h"
#include "remote/http_head.h"
#include "remote/http_lobby.h"
#include "remote/tcp_socket.h"
#include "tools/dates/date_time.h"

// While a connection waits for a worker: how long another may keep its own with a slow head, a slow
// body, an answer that it is slow to take, or one request after the other.
constexpr uint32_t kPatienceInQueueMs = 2000;

// What the server and its workers tell each other about connections that wait for a worker.
struct HttpQueue {
  // A connection waits, and no worker is free. The first worker that can give up its own does, and
  // clears this.
  std::atomic<bool> waiting = false;
  // One worker at least has become free.
  CSemaphore freed{0, 1};
};

// A worker of the web server: a thread that serves one connection at a time.
class QDHttpConnection {
 public:
  // Returns once the thread runs. The queue outlives the worker.
  explicit QDHttpConnection(HttpQueue& queue);
  QDHttpConnection(const QDHttpConnection&) = delete;
  QDHttpConnection& operator=(const QDHttpConnection&) = delete;
  // Closes the connection and returns when the thread has ended.
  ~QDHttpConnection();

  // Serves the lobby's next request, and its connection from then on. Only while it is not
  // Active().
  void Start(HttpLobby& lobby);
  // Closes the connection, which ends whatever the worker waits for.
  void Stop() { socket_.Close(); }
  // Begins the end of the thread; the destructor waits for it.
  void Leave();

  // From Start until the thread waits for another connection.
  bool Active() const { return active_; }
  // Whole seconds from the last request, or from Start, to `now` (UTC).
  int IdleSecondsSince(const QDDateTime& now) const;
  // Whether the peer has taken nothing of its answer for `milliseconds`. Asked regularly, and by
  // the server's thread only.
  bool IsStuck(uint32_t milliseconds);
  // See QDTcpSocket: of the request's body and its answer.
  uint32_t WaitedForPeer() const { return socket_.WaitedForPeer(); }

 private:
  enum State { kStarting = 1, kRunning = 2, kStopping = 3, kStopped = 4 };

  void Work();
  void Serve();
  bool Answer(const std::string& head);
  bool ReadNextHead();
  bool MustYield(uint32_t waited_ms);
  void SayFarewell();

  HttpQueue& queue_;
  CSemaphore wake_{0, 1};
  QDTcpSocket socket_;
  std::atomic<bool> active_ = false;
  std::atomic<int> state_ = kStarting;
  std::atomic<uint32_t> last_activity_;  // seconds of a QDDateTime in UTC
  std::string first_head_;
  HttpHead head_{kLongestRequestHead};
  uint32_t turn_begin_ = 0;  // when the worker began to serve this connection

  // Of the server's thread: what the peer had not taken, and since when.
  int untaken_ = 0;
  uint32_t untaken_since_ = 0;
};
