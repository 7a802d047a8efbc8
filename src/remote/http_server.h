#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "remote/http_connection.h"
#include "remote/http_request.h"
#include "remote/tcp_socket.h"
#include "tools/string.h"

// The program's web server: a thread that accepts connections, and workers that hand their requests
// to a processor. It knows nothing of addresses, users or content.
//
// A connection has a worker only while it is answered. So many at once are at work; one that waits
// for its peer does not count, and another takes its place. Of the requests that wait, the next is
// that whose address has the fewest workers: one machine cannot shut out the others.
class QDHttpServer {
 public:
  // Answers a request, which has its body: writes a whole response and returns whether the
  // connection may carry another request, as QDHttpResponse::End tells. Called by several workers
  // at once.
  using Processor = bool (*)(QDTcpSocket& socket, QDHttpRequest& request);

  QDHttpServer() = default;
  QDHttpServer(const QDHttpServer&) = delete;
  QDHttpServer& operator=(const QDHttpServer&) = delete;
  ~QDHttpServer();

  // Before Start. The processor and the name ("Server:" header) serve every server of the process.
  // `connections` are answered at once, without those that are slow to take their answer.
  void Setup(Processor processor, const QDString& name, int port, int connections);
  // `address` is in network byte order, 0 for every interface. With port 0 the system chooses one:
  // see Port(). False when the port cannot be had. Without a thread of its own it serves on the
  // caller's, and returns after Stop. A running server is left as it is.
  bool Start(uint32_t address, bool own_thread);
  // Returns when every worker has ended; their connections are closed. What is answered within
  // seconds still reaches its peer. It can start again.
  void Stop();

  int Port() const { return port_; }

  static bool ProcessHttpRequest(QDTcpSocket& socket, QDHttpRequest& request);
  static const QDString& NameVersion();
  static void ReasonPhrase(int status, QDString& out);

 private:
  enum State { kStarting = 1, kRunning = 2, kStopping = 3, kStopped = 4 };

  void Work();
  // Closes the connections that hold a worker for nothing; null while enough others are at work.
  QDHttpConnection* FreeWorker();
  QDHttpConnection* NewWorker();
  // The address of each connection that has a worker.
  std::vector<uint32_t> Served() const;
  void CloseSlowest();

  int port_ = 80;
  int connections_ = 0;
  std::atomic<int> state_ = kStopped;
  QDTcpSocket listener_;
  // Both used by the listener's thread, and by Stop after that has ended.
  HttpLobby lobby_;
  std::vector<std::unique_ptr<QDHttpConnection>> workers_;
  uint32_t last_closed_ = 0;  // ticks
};
