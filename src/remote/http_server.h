#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "remote/http_connection.h"
#include "remote/http_request.h"
#include "remote/tcp_socket.h"
#include "tools/string.h"

// The program's web server: a thread that accepts connections and a fixed number of workers that
// hand their requests to a processor. It knows nothing of addresses, users or content.
//
// A connection gets a worker once its first head is whole. It may keep it between requests, and for
// a slow body or a slowly read answer, but only while no other waits for one.
class QDHttpServer {
 public:
  // Answers a request: reads exactly ContentLength() bytes of body from the socket, writes a whole
  // response and returns whether the connection may carry another request, as
  // QDHttpResponse::End tells. Called by several workers at once.
  using Processor = bool (*)(QDTcpSocket& socket, QDHttpRequest& request);

  QDHttpServer() = default;
  QDHttpServer(const QDHttpServer&) = delete;
  QDHttpServer& operator=(const QDHttpServer&) = delete;
  ~QDHttpServer();

  // Before Start. The processor and the name ("Server:" header) serve every server of the process.
  void Setup(Processor processor, const QDString& name, int port, int connections);
  // `address` is in network byte order, 0 for every interface. With port 0 the system chooses one:
  // see Port(). False when the port cannot be had. Without a thread of its own it serves on the
  // caller's, and returns after Stop. A running server is left as it is.
  bool Start(uint32_t address, bool own_thread);
  // Returns when every worker has ended; their connections are closed. It can start again.
  void Stop();

  int Port() const { return port_; }

  static bool ProcessHttpRequest(QDTcpSocket& socket, QDHttpRequest& request);
  static const QDString& NameVersion();
  static void ReasonPhrase(int status, QDString& out);

 private:
  enum State { kStarting = 1, kRunning = 2, kStopping = 3, kStopped = 4 };

  void Work();
  // Closes the connections that hold a worker for nothing; null when no worker is left.
  QDHttpConnection* FreeWorker();
  void AskForWorker();

  int port_ = 80;
  int connections_ = 0;
  std::atomic<int> state_ = kStopped;
  QDTcpSocket listener_;
  HttpQueue queue_;
  // Used by the listener's thread, and by Stop after that has ended.
  std::vector<std::unique_ptr<QDHttpConnection>> workers_;
};
