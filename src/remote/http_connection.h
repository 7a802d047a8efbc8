#pragma once

#include <atomic>
#include <memory>

#include "platform/system/locks.h"
#include "remote/http_lobby.h"
#include "remote/tcp_socket.h"
#include "tools/dates/date_time.h"

// How long a connection may keep its thread with an answer that it is slow to take, while a request
// finds none.
constexpr uint32_t kPatienceInQueueMs = 2000;

// A worker of the web server: a thread that serves one connection at a time.
class QDHttpConnection {
 public:
  // Returns once the thread runs. The lobby outlives the worker.
  explicit QDHttpConnection(HttpLobby& lobby);
  QDHttpConnection(const QDHttpConnection&) = delete;
  QDHttpConnection& operator=(const QDHttpConnection&) = delete;
  // Closes the connection and returns when the thread has ended.
  ~QDHttpConnection();

  // Answers a whole request, and those that follow it at once; then the lobby has the connection
  // back. Only while it is not Active().
  void Start(std::unique_ptr<HttpVisitor> visitor);
  // Closes the connection, which ends whatever the worker waits for.
  void Stop() { socket_.Close(); }
  // Begins the end of the thread; the destructor waits for it.
  void Leave();

  // False when the system gave it no thread.
  bool HasThread() const { return state_ != kStopped; }
  // From Start until the thread waits for another connection.
  bool Active() const { return active_; }
  // Whether it only waits for its peer, or lets him wait: no other request has to wait for that.
  bool IsResting() const { return is_leaving_ || WaitedForPeer() >= kShortWaitMs; }
  // The peer's, of the last Start.
  uint32_t Address() const { return address_; }
  // Whole seconds from the last request, or from Start, to `now` (UTC).
  int IdleSecondsSince(const QDDateTime& now) const;
  // Whether the peer has taken nothing of its answer for `milliseconds`. Asked regularly, and by
  // the server's thread only.
  bool IsStuck(uint32_t milliseconds);
  // See QDTcpSocket: of its answer.
  uint32_t WaitedForPeer() const { return socket_.WaitedForPeer(); }

 private:
  static constexpr uint32_t kShortWaitMs = 20;

  enum State { kStarting = 1, kRunning = 2, kStopping = 3, kStopped = 4 };

  void Work();
  void Serve();
  bool Answer();
  HttpHead::State ReceiveNext();
  void SayFarewell();

  HttpLobby& lobby_;
  CSemaphore wake_{0, 1};
  // The connection's own while the worker has it: any thread may close it.
  QDTcpSocket socket_;
  std::unique_ptr<HttpVisitor> visitor_;
  std::atomic<bool> active_ = false;
  std::atomic<bool> is_leaving_ = false;  // has had all its answers
  std::atomic<int> state_ = kStarting;
  std::atomic<uint32_t> last_activity_;  // seconds of a QDDateTime in UTC
  uint32_t turn_begin_ = 0;              // when the worker began to serve this connection

  // Of the server's thread: the peer, what it had not taken, and since when.
  uint32_t address_ = 0;
  int untaken_ = 0;
  uint32_t untaken_since_ = 0;
};
